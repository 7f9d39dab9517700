#pragma once
// Photographs in drawings: PNG files, which the game's own engine has taken (tools/photo).

#include "Canvas.h"

#include <filesystem>

/// Throws when the file can't be read.
Canvas ReadPhoto(const std::filesystem::path& path);

/// Lays a photograph over a picture; `toPhoto` leads from the picture's pixels to the photograph's.
PaintAt MakePhotoPaint(const Canvas& photo, const Matrix& toPhoto);
