#pragma once
// The ".collision" file: triangles as four quantised planes each, in a tree of boxes. The game reads it, and
// the tools that make tracks write it; both do so here.

#include "physics/CollisionMesh.h"

#include <cstddef>
#include <span>

/// A piece of ground as a person models it: counter-clockwise seen from outside.
struct SurfaceTriangle
{
    Vector3 corners[3];
    int material = 0; ///< 0 to 13
    int bump = 0;     ///< 0 to 5
};

/// Triangles without an area are left out.
std::vector<std::byte> BuildCollisionFile(std::span<const SurfaceTriangle> triangles);

/// Null when the bytes are not a valid file. Unknown materials and bumps become 0.
std::unique_ptr<cCollSkinMesh> ParseCollisionFile(std::span<const std::byte> file,
                                                  SkinType type = SkinType::Track);
