#pragma once
// From solids to triangles.

#include "common/Box3.h"

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

/// See Solids.h.
using Solid = std::function<float(const Vector3&)>;

/// The corners of a triangle run clockwise as seen from outside.
struct Polygons
{
    std::vector<Vector3> points;
    std::vector<std::array<uint32_t, 3>> triangles;
    std::vector<uint32_t> parts; ///< for each triangle the part that it belongs to; may be empty

    /// Adds what belongs to one part.
    void Append(const Polygons& more, uint32_t part);
};

/// The surface of a solid, in cells of a size. Edges stay sharp. A box that begins at x = 0 gives the left
/// half of something symmetrical, open along the middle.
Polygons Polygonise(const Solid& solid, const Box3& box, float cell);

/// The direction that leads out of the surface at a point.
Vector3 NormalAt(const Solid& solid, const Vector3& point, float step = 0.001f);
