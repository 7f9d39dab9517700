#pragma once
// Drawings that stand in space: every shape becomes a solid with rounded edges, to be seen from both sides. What is
// painted later stands out further.

#include "Drawing.h"

#include <cstddef>

/// A mesh file (render/MeshFile.h) around the drawing's middle, `width` wide.
std::vector<std::byte> MakeSolid(const std::vector<Drawing::Shape>& shapes, float width);
