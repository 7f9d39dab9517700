#pragma once
// Files that are written only when they change, so that the build doesn't remake what is made from them.

#include "common/ReadFiles.h"
#include "common/Save.h"

#include <algorithm>

/// Since the program began.
inline int changedFiles = 0;

inline void SaveChange(const std::filesystem::path& path, std::span<const std::byte> bytes)
{
    if (exists(path) && std::ranges::equal(ReadBytes(path), bytes))
        return;
    Save(path, bytes);
    ++changedFiles;
}
