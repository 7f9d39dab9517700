#pragma once
// The shape through which an object touches others, and its box,
// by which the world finds out who is near whom.

#include "core/Maths.h"

#include <algorithm>

/// A box along the world's axes; empty until something is put in.
struct Bounds
{
    Vector3 min{9e30f, 9e30f, 9e30f};
    Vector3 max{-9e30f, -9e30f, -9e30f};

    void Add(const Bounds& b)
    {
        min = {std::min(min.x, b.min.x), std::min(min.y, b.min.y), std::min(min.z, b.min.z)};
        max = {std::max(max.x, b.max.x), std::max(max.y, b.max.y), std::max(max.z, b.max.z)};
    }
    void Add(const Vector3& centre, float radius)
    {
        const Vector3 r{radius, radius, radius};
        Add({centre - r, centre + r});
    }
    void Translate(const Vector3& offset) { min += offset, max += offset; }

    bool Contains(const Bounds& b) const
    {
        return min.x <= b.min.x && b.max.x <= max.x && min.y <= b.min.y && b.max.y <= max.y &&
               min.z <= b.min.z && b.max.z <= max.z;
    }
    /// Boxes that only touch overlap when this one is the upper of the two.
    bool Overlaps(const Bounds& b) const
    {
        return min.x < b.max.x && b.min.x <= max.x && min.z < b.max.z && b.min.z <= max.z &&
               min.y < b.max.y && b.min.y <= max.y;
    }
};

/// The kinds of shape, in the order of the pair table.
enum class SkinType : int
{
    Bike = 2,
    Spheres = 3,
    ObjectMesh = 6,
    Track = 7,
    Convex = 9,
    Object = 12,
    Rider = 13,
};
constexpr int skinTypeCount = 14;

class cCollSkin
{
public:
    explicit cCollSkin(SkinType type) : type(type) {}
    virtual ~cCollSkin() = default;
    cCollSkin(const cCollSkin&) = delete;
    cCollSkin& operator=(const cCollSkin&) = delete;

    /// Puts the shape somewhere, as if it had always been there.
    virtual void Setup(const Vector3&, const Matrix3&) {}
    /// Moves the shape there; tests sweep it along the way.
    virtual void Place(const Vector3&, const Matrix3&) {}
    /// Corrects the last Place: the sweep still begins where it began.
    virtual void PlaceSwept(const Vector3&, const Matrix3&) {}
    virtual void Translate(const Vector3&) {}

    const SkinType type;
    Bounds bounds; ///< of the whole sweep
};

/// Makes the contacts of two shapes and returns how many; 0 for shapes that never meet.
int CollidePair(cCollSkin& a, cCollSkin& b);
