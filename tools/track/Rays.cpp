#include "Rays.h"

#include "common/Noise.h"

#include <algorithm>
#include <cmath>

RayCaster::RayCaster(const Scene& scene) : lamps(scene.lamps)
{
    std::vector<Item> all;
    std::vector<Box3> boxes;
    for (const Shape& shape : scene.shapes)
        if (shape.casts && shape.levels & Near)
            for (size_t i = 0; i + 2 < shape.corners.size(); i += 3)
            {
                const auto corner = [&](size_t k) { return shape.vertices[shape.corners[i + k]].place; };
                const Vector3 a = corner(0);
                all.push_back({{a, corner(1) - a, corner(2) - a}});
                Box3& box = boxes.emplace_back();
                for (const size_t k : {0, 1, 2})
                    box.Add(corner(k));
            }
    for (const Crown& crown : scene.crowns)
    {
        all.push_back({{crown.centre, {crown.radius, 0, 0}, {}}, crown.density});
        boxes.push_back(Box3{crown.centre, crown.centre}.Grown(crown.radius));
    }
    tree = RayTree(boxes);
    for (const uint32_t i : tree.Order())
        items.push_back(all[i]);
}

Tint RayCaster::LampLight(const Vector3& place, const Vector3& normal) const
{
    Tint sum{0, 0, 0};
    for (const Lamp& lamp : lamps)
    {
        const Vector3 way = lamp.place - place;
        const float squared = Dot(way, way), distance = std::sqrt(squared);
        if (squared > lamp.reach * lamp.reach)
            continue;
        const float facing = 0.12f + 0.88f * std::max(Dot(way, normal) / distance, 0.0f),
                    end = 1 - distance / lamp.reach;
        sum = sum + lamp.colour * (facing * end / (squared + 2));
    }
    return sum;
}

/// What a ball of leaves lets through.
static float LightThrough(const RayTriangle& crown, float density, const Vector3& place,
                          const Vector3& direction, float furthest)
{
    const Vector3 from = place - crown.corner;
    const float radius = crown.first.x, along = -Dot(from, direction);
    const float squared = radius * radius - (Dot(from, from) - along * along);
    if (squared <= 0)
        return 1;
    const float half = std::sqrt(squared),
                way = std::min(along + half, furthest) - std::max(along - half, 0.0f);
    if (way <= 0)
        return 1;
    // Needles grow in tufts, with gaps between them.
    const Vector3 tuft = (place + direction * along) * (2.3f / radius);
    const float gaps =
        Chance(int(std::floor(tuft.x)), int(std::floor(tuft.y)), int(std::floor(tuft.z))) < 0.42f ? 0.08f
                                                                                                  : 1.9f;
    return std::exp(-density * gaps * way / radius);
}

float RayCaster::LightFrom(const Vector3& place, const Vector3& direction, float furthest) const
{
    float light = 1;
    tree.Follow(place, direction, furthest,
                [&](uint32_t i, float)
                {
                    const auto& [triangle, density] = items[i];
                    if (density > 0)
                        light *= LightThrough(triangle, density, place, direction, furthest);
                    else if (const float far = HitTriangle(triangle, place, direction);
                             far > 0.003f && far < furthest)
                        light = 0;
                    if (light < 0.02f)
                        light = 0;
                    return light > 0;
                });
    return light;
}
