#pragma once
// Files that are written only when they change, so that the build doesn't make anew what is made of them.

#include "common/Save.h"

#include <algorithm>
#include <vector>

/// Since the program began.
inline int changedFiles = 0;

inline void SaveChange(const std::filesystem::path& path, std::span<const std::byte> bytes)
{
    std::ifstream file(path, std::ios::binary);
    std::vector<char> old(std::istreambuf_iterator<char>(file), {});
    if (file && std::ranges::equal(std::as_bytes(std::span(old)), bytes))
        return;
    Save(path, bytes);
    ++changedFiles;
}
