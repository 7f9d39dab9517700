#pragma once
// Writes down what would be heard, step by step.

#include "common/ByteWriter.h"
#include "common/Save.h"
#include "sound/Output.h"

#include <algorithm>
#include <cmath>
#include <string>

class Recorder
{
public:
    /// The game has started its sound; from here on nobody else asks for it.
    void TakeOver()
    {
        platform::CloseSoundDevice();
        bus.resize(size_t(2 * OutputFormat().frames));
    }
    void Begin(const std::filesystem::path& newPath)
    {
        End();
        path = newPath;
    }
    /// Once a step: a block lasts as long.
    void Add()
    {
        if (bus.empty())
            return;
        MixBlock(bus);
        if (!path.empty())
            for (const float value : bus)
                samples.U16(uint16_t(std::lrint(std::clamp(value, -32768.0f, 32767.0f))));
    }
    void End()
    {
        if (path.empty())
            return;
        const uint32_t size = uint32_t(samples.bytes.size()), rate = uint32_t(OutputFormat().rate);
        ByteWriter file;
        const auto name = [&](std::string_view text) { file.Put(std::as_bytes(std::span(text))); };
        name("RIFF");
        file.U32(36 + size);
        name("WAVEfmt ");
        file.U32(16);
        file.U16(1); // plain samples,
        file.U16(2); // left and right
        file.U32(rate);
        file.U32(rate * 4);
        file.U16(4);
        file.U16(16);
        name("data");
        file.U32(size);
        file.Put(samples.bytes);
        Save(path, file.bytes);
        samples.bytes.clear();
        path.clear();
    }

private:
    std::filesystem::path path;
    std::vector<float> bus;
    ByteWriter samples;
};
