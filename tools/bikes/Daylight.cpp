#include "Daylight.h"

#include "common/Parallel.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

Daylight::Daylight(const Polygons& things)
{
    std::vector<Box3> boxes;
    for (const auto& triangle : things.triangles)
    {
        Box3& box = boxes.emplace_back();
        for (const uint32_t corner : triangle)
            box.Add(things.points[corner]);
    }
    tree = RayTree(boxes);
    for (const uint32_t i : tree.Order())
    {
        const auto& [a, b, c] = things.triangles[i];
        triangles.push_back(
            {things.points[a], things.points[b] - things.points[a], things.points[c] - things.points[a]});
    }
}

float Daylight::Hit(const Vector3& from, const Vector3& way, float reach) const
{
    float nearest = reach;
    tree.Follow(from, way, reach,
                [&](uint32_t i, float& left)
                {
                    if (const float far = HitTriangle(triangles[i], from, way); far > 1e-5f && far < left)
                        nearest = left = far;
                    return true;
                });
    return nearest;
}

bool Daylight::IsFree(const Vector3& from, const Vector3& way, float reach) const
{
    bool free = true;
    tree.Follow(from, way, reach,
                [&](uint32_t i, float)
                {
                    const float far = HitTriangle(triangles[i], from, way);
                    free = !(far > 1e-5f && far < reach);
                    return free;
                });
    return free;
}

/// The i-th of `count` rays, spread over the half sphere above a surface, more of them where they count more.
static Vector3 RayOf(int i, int count, const Vector3& normal)
{
    uint32_t bits = uint32_t(i);
    bits = bits << 16 | bits >> 16;
    bits = (bits & 0x55555555) << 1 | (bits >> 1 & 0x55555555);
    bits = (bits & 0x33333333) << 2 | (bits >> 2 & 0x33333333);
    bits = (bits & 0x0F0F0F0F) << 4 | (bits >> 4 & 0x0F0F0F0F);
    bits = (bits & 0x00FF00FF) << 8 | (bits >> 8 & 0x00FF00FF);
    const float turn = 2 * pi * float(bits) * 2.3283064e-10f,
                flat = std::sqrt((float(i) + 0.5f) / float(count));
    const Vector3 side =
        Vec3Normalise(std::fabs(normal.x) < 0.8f ? Cross(normal, {1, 0, 0}) : Cross(normal, {0, 0, 1}));
    return side * (flat * std::cos(turn)) + Cross(normal, side) * (flat * std::sin(turn)) +
           normal * std::sqrt(1 - flat * flat);
}

float Daylight::At(const Vector3& point, const Vector3& normal, float reach) const
{
    constexpr int rays = 40;
    const Vector3 from = point + normal * 0.003f;
    float light = 0;
    for (int i = 0; i < rays; ++i)
    {
        const Vector3 way = RayOf(i, rays, normal);
        const float free = Hit(from, way, reach) / reach;
        // The road below the bike lies in its shadow.
        const float road = way.y < 0 ? from.y / -way.y : 1e9f;
        const Vector3 there = from + way * road;
        const bool shaded = road < 2 && std::fabs(there.x) < 0.30f && there.z > -1.75f && there.z < 0.3f;
        light += free * free * (shaded ? 0.45f : 1.0f);
    }
    return light / rays;
}

bool Daylight::IsSeen(const Vector3& a, const Vector3& b, const Vector3& c) const
{
    const Vector3 u = b - a, v = c - a, normal = Vec3Normalise(Cross(u, v));
    constexpr int rays = 40;
    constexpr float grid = 0.03f; // metres; if less than this of a triangle shows, nobody misses it
    const int steps =
        std::clamp(int(std::max({Vec3Length(u), Vec3Length(v), Vec3Length(c - b)}) / grid) + 1, 2, 10);
    for (int i = 0; i < steps; ++i)
        for (int j = 0; i + j < steps; ++j)
        {
            const Vector3 place = a + u * ((float(i) + 0.33f) / float(steps)) +
                                  v * ((float(j) + 0.33f) / float(steps)) + normal * 0.002f;
            for (int k = 0; k < rays; ++k)
                if (IsFree(place, RayOf(k, rays, normal), 3))
                    return true;
        }
    return false;
}

Polygons DropHidden(const Polygons& surface, const Daylight& daylight)
{
    std::vector<char> seen(surface.triangles.size());
    ForAll(seen.size(),
           [&](size_t t)
           {
               const auto& [a, b, c] = surface.triangles[t];
               seen[t] = daylight.IsSeen(surface.points[a], surface.points[b], surface.points[c]);
           });
    // Without the hidden triangles between visible ones there would be holes, and bright things would glitter through.
    std::vector<char> isSeen(surface.points.size());
    for (size_t t = 0; t < seen.size(); ++t)
        for (const uint32_t corner : surface.triangles[t])
            isSeen[corner] |= seen[t];
    Polygons kept{surface.points, {}, {}};
    for (size_t t = 0; t < seen.size(); ++t)
        if (std::ranges::all_of(surface.triangles[t], [&](uint32_t corner) { return isSeen[corner]; }))
        {
            kept.triangles.push_back(surface.triangles[t]);
            kept.parts.push_back(surface.parts[t]);
        }
    return kept;
}
