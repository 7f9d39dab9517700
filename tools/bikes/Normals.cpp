#include "Normals.h"

#include "common/Parallel.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <unordered_map>

static float AngleBetween(const Vector3& a, const Vector3& b)
{
    return std::acos(std::clamp(Dot(a, b), -1.0f, 1.0f));
}

/// Whether a solid has an edge where two triangles meet. A bend grows with the distance between two places,
/// the turn at an edge does not.
static bool IsEdge(const Solid& solid, const Vector3& middle, const Vector3& oneWay, const Vector3& otherWay)
{
    constexpr float distance = 0.0018f, least = 0.14f; // metres; radians
    const auto turn = [&](float far)
    {
        return AngleBetween(NormalAt(solid, middle + oneWay * far, 0.0008f),
                            NormalAt(solid, middle + otherWay * far, 0.0008f));
    };
    const float near = turn(distance);
    return near > least && 2 * near - turn(2 * distance) > least;
}

namespace
{
/// Numbers in groups: all that were joined find the same one.
class Groups
{
public:
    explicit Groups(size_t count) : next(count) { std::iota(next.begin(), next.end(), 0u); }
    uint32_t Find(uint32_t i)
    {
        while (next[i] != i)
            i = next[i] = next[next[i]];
        return i;
    }
    void Join(uint32_t a, uint32_t b) { next[Find(a)] = Find(b); }

private:
    std::vector<uint32_t> next;
};
}

std::vector<std::array<Vector3, 3>> FindNormals(const Polygons& surface,
                                                const std::vector<SculptedPart>& parts)
{
    const size_t count = surface.triangles.size();
    const auto solidOf = [&](size_t t) -> const Solid& { return parts[surface.parts[t]].solid; };

    std::vector<std::array<Vector3, 3>> normals(count);
    std::vector<Vector3> middles(count);
    ForAll(count,
           [&](size_t t)
           {
               const auto& [a, b, c] = surface.triangles[t];
               const Vector3 &p = surface.points[a], &q = surface.points[b], &r = surface.points[c];
               const Vector3 flat = Vec3Normalise(Cross(q - p, r - p));
               middles[t] = (p + q + r) * (1 / 3.0f);
               for (size_t i = 0; i < 3; ++i)
               {
                   // A little inside the triangle, so that it belongs to one side of an edge
                   const Vector3 point = surface.points[surface.triangles[t][i]], way = middles[t] - point;
                   const float inside = std::min(0.35f, 0.004f / std::max(Vec3Length(way), 1e-6f));
                   const Vector3 normal = NormalAt(solidOf(t), point + way * inside, 0.0015f);
                   normals[t][i] = Dot(normal, flat) < 0.3f ? flat : normal;
               }
           });

    struct Edge
    {
        uint32_t points[2], triangles[2];
        bool smooth = false;
    };
    std::vector<Edge> edges;
    std::unordered_map<uint64_t, uint32_t> open; // edges with one triangle so far
    for (uint32_t t = 0; t < count; ++t)
        for (int i = 0; i < 3; ++i)
        {
            const uint32_t a = surface.triangles[t][i], b = surface.triangles[t][(i + 1) % 3];
            const auto [place, isFirst] =
                open.try_emplace(uint64_t(std::min(a, b)) << 32 | std::max(a, b), t);
            if (!isFirst)
                edges.push_back({{a, b}, {place->second, t}});
        }
    ForAll(edges.size(),
           [&](size_t i)
           {
               Edge& edge = edges[i];
               const auto [one, other] = edge.triangles;
               const Vector3 middle =
                   (surface.points[edge.points[0]] + surface.points[edge.points[1]]) * 0.5f;
               edge.smooth = !IsEdge(solidOf(one), middle, Vec3Normalise(middles[one] - middle),
                                     Vec3Normalise(middles[other] - middle));
           });

    Groups groups(3 * count);
    for (const Edge& edge : edges)
        for (const uint32_t point : edge.points)
        {
            const auto cornerAt = [&](uint32_t t)
            {
                const auto& triangle = surface.triangles[t];
                return 3 * t +
                       uint32_t(std::find(triangle.begin(), triangle.end(), point) - triangle.begin());
            };
            if (edge.smooth)
                groups.Join(cornerAt(edge.triangles[0]), cornerAt(edge.triangles[1]));
        }
    std::vector<Vector3> sums(3 * count);
    for (uint32_t corner = 0; corner < 3 * count; ++corner)
        sums[groups.Find(corner)] += normals[corner / 3][corner % 3];
    for (uint32_t corner = 0; corner < 3 * count; ++corner)
        normals[corner / 3][corner % 3] = Vec3Normalise(sums[groups.Find(corner)]);
    return normals;
}
