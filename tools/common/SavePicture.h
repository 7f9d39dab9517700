#pragma once

#include <filesystem>

namespace platform
{
class Surface;
}

/// Saves what a surface shows as a PNG file.
void SavePicture(const std::filesystem::path& path, const platform::Surface& surface);
