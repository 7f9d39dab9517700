#pragma once
// Rays through a scene: how much light gets from one place to another.

#include "Scene.h"
#include "common/RayTree.h"

class RayCaster
{
public:
    explicit RayCaster(const Scene& scene);

    /// The part of the light that arrives from a direction: 0 behind something solid, some of it behind
    /// leaves.
    float LightFrom(const Vector3& place, const Vector3& direction, float furthest = 1e9f) const;

    /// What all lamps together throw onto a surface.
    Tint LampLight(const Vector3& place, const Vector3& normal) const;

private:
    /// A triangle, or a ball of leaves when `density` is above 0.
    struct Item
    {
        RayTriangle triangle; ///< leaves: centre, radius in first.x
        float density = 0;
    };
    RayTree tree;
    std::vector<Item> items; ///< in the tree's order
    std::vector<Lamp> lamps;
};
