#pragma once
// Reads what other tools have made. Throws the name of a file that can't be read.

#include "render/Image.h"

#include <filesystem>

std::vector<std::byte> ReadBytes(const std::filesystem::path& path);
/// The first level of a texture file, in plain colours.
Image ReadTexture(const std::filesystem::path& path);
/// One without transparency, as it is before it is compressed.
Image ReadOpaqueTexture(const std::filesystem::path& path);
