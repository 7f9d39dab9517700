#pragma once
// How much daylight reaches a place between other things: rays go out from it, and those that get away count.

#include "Polygons.h"
#include "common/RayTree.h"

class Daylight
{
public:
    explicit Daylight(const Polygons& things);

    /// 0 to 1: the share of the sky, as far as it lies in front of the surface. Things farther away than
    /// `reach` metres don't count.
    float At(const Vector3& point, const Vector3& normal, float reach = 0.5f) const;
    /// Whether anybody outside can see the triangle at all.
    bool IsSeen(const Vector3& a, const Vector3& b, const Vector3& c) const;
    /// Whether nothing lies that way, as far as `reach`.
    bool IsFree(const Vector3& from, const Vector3& way, float reach) const;

private:
    /// The distance to the nearest hit, at most `reach`.
    float Hit(const Vector3& from, const Vector3& way, float reach) const;

    RayTree tree;
    std::vector<RayTriangle> triangles; ///< in the tree's order
};

/// What nobody can see costs nothing.
Polygons DropHidden(const Polygons& surface, const Daylight& daylight);
