#pragma once
// What benchmarks need of the built game.

#include "platform/Window.h"
#include "render/Batch.h"
#include "render/Device.h"

#include <filesystem>

/// The build folder, above that of the benchmarks; "game/" in it has the game's data.
inline std::filesystem::path BuildFolder(const char* program)
{
    return std::filesystem::absolute(program).parent_path().parent_path();
}

/// For benchmarks that draw; false without a graphics card. There are no shaders yet, so the driver gets vertices
/// but no draws, and the time is ours.
inline bool OpenBenchWindow()
{
    if (!platform::OpenWindow("bench"))
        return false;
    vmode.windowed = true;
    ChooseVideoMode();
    CreateBatchBuffers();
    return true;
}
