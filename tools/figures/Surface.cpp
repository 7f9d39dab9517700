#include "Surface.h"

#include "common/Parallel.h"

#include <algorithm>
#include <meshoptimizer.h>
#include <unordered_map>

// Polygons: the space is cut into cells. Each cell that the surface passes gets a point, and each edge between
// cells that it crosses gets a quad of the four points around.

namespace
{
class Grid
{
public:
    Grid(const Body& body, float cell);
    Surface Make();

private:
    static constexpr int blockSide = 4; ///< cells that are skipped together when the surface is far

    size_t Index(int x, int y, int z) const
    {
        return (size_t(z) * size_t(height) + size_t(y)) * size_t(width) + size_t(x);
    }
    Vector3 Place(int x, int y, int z) const
    {
        return body.minimum + Vector3{float(x), float(y), float(z)} * cell;
    }
    void Measure(int layer);
    /// Of a corner near the surface, even if its block was skipped.
    float At(int x, int y, int z)
    {
        float& distance = distances[Index(x, y, z)];
        if (std::isnan(distance))
            distance = body.Distance(Place(x, y, z));
        return distance;
    }
    uint32_t PointIn(int x, int y, int z);

    const Body& body;
    const float cell;
    int width, height, depth;
    std::vector<float> distances; ///< at the corners of the cells; NaN far from the surface
    std::unordered_map<size_t, uint32_t> pointOf;
    Surface surface;
};
}

Grid::Grid(const Body& body, float cell) : body(body), cell(cell)
{
    const Vector3 size = (body.maximum - body.minimum) * (1 / cell);
    const auto corners = [](float side) { return (int(side) / blockSide + 2) * blockSide + 1; };
    width = corners(size.x);
    height = corners(size.y);
    depth = corners(size.z);
    distances.assign(size_t(width) * size_t(height) * size_t(depth), NAN);
    ForAll(size_t(depth / blockSide), [this](size_t layer) { Measure(int(layer)); });
}

void Grid::Measure(int layer)
{
    const float reach = cell * blockSide * 1.9f;
    for (int y = 0; y + 1 < height; y += blockSide)
        for (int x = 0; x + 1 < width; x += blockSide)
        {
            const int z = layer * blockSide;
            const Vector3 middle =
                (Place(x, y, z) + Place(x + blockSide, y + blockSide, z + blockSide)) * 0.5f;
            if (std::fabs(body.Distance(middle)) > reach)
                continue;
            // The last corners belong to the next block too, which measures them again when it is near.
            for (int k = 0; k <= blockSide; ++k)
                for (int j = 0; j <= blockSide; ++j)
                    for (int i = 0; i <= blockSide; ++i)
                    {
                        float& distance = distances[Index(x + i, y + j, z + k)];
                        if (k < blockSide || z + blockSide == depth - 1)
                            distance = body.Distance(Place(x + i, y + j, z + k));
                    }
        }
}

uint32_t Grid::PointIn(int x, int y, int z)
{
    const auto [found, isNew] = pointOf.try_emplace(Index(x, y, z), uint32_t(surface.points.size()));
    if (!isNew)
        return found->second;
    Vector3 sum;
    int crossings = 0;
    static constexpr int edges[12][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                         {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};
    const auto corner = [&](int i) { return std::array{x + (i & 1), y + (i >> 1 & 1), z + (i >> 2)}; };
    for (const auto& [first, second] : edges)
    {
        const auto [ax, ay, az] = corner(first);
        const auto [bx, by, bz] = corner(second);
        const float a = At(ax, ay, az), b = At(bx, by, bz);
        if ((a < 0) == (b < 0))
            continue;
        const Vector3 from = Place(ax, ay, az), to = Place(bx, by, bz);
        sum += from + (to - from) * (a / (a - b));
        ++crossings;
    }
    SurfacePoint point;
    point.position = sum * (1.0f / float(std::max(crossings, 1)));
    surface.points.push_back(point);
    return found->second;
}

Surface Grid::Make()
{
    for (int z = 1; z + 1 < depth; ++z)
        for (int y = 1; y + 1 < height; ++y)
            for (int x = 1; x + 1 < width; ++x)
            {
                const float here = distances[Index(x, y, z)];
                if (std::isnan(here))
                    continue;
                const auto cross = [&](int x1, int y1, int z1, const auto& points)
                {
                    const bool isNear = std::fabs(here) < 4 * cell;
                    const float there = isNear ? At(x1, y1, z1) : distances[Index(x1, y1, z1)];
                    if (std::isnan(there) || (there < 0) == (here < 0))
                        return;
                    std::array<uint32_t, 4> quad = points();
                    if (here < 0)
                        std::reverse(quad.begin(), quad.end());
                    surface.corners.insert(surface.corners.end(),
                                           {quad[0], quad[1], quad[2], quad[0], quad[2], quad[3]});
                };
                cross(x + 1, y, z,
                      [&]
                      {
                          return std::array{PointIn(x, y - 1, z - 1), PointIn(x, y, z - 1), PointIn(x, y, z),
                                            PointIn(x, y - 1, z)};
                      });
                cross(x, y + 1, z,
                      [&]
                      {
                          return std::array{PointIn(x - 1, y, z - 1), PointIn(x - 1, y, z), PointIn(x, y, z),
                                            PointIn(x, y, z - 1)};
                      });
                cross(x, y, z + 1,
                      [&]
                      {
                          return std::array{PointIn(x - 1, y - 1, z), PointIn(x, y - 1, z), PointIn(x, y, z),
                                            PointIn(x - 1, y, z)};
                      });
            }
    return std::move(surface);
}

// What each point knows

/// The share of the sky, which is everywhere around, that is not hidden by the body close by.
static float LightAt(const Body& body, const Vector3& place, const Vector3& normal)
{
    const Vector3 side =
        Vec3Normalise(Cross(normal, std::fabs(normal.y) < 0.7f ? Vector3{0, 1, 0} : Vector3{1, 0, 0}));
    const Vector3 other = Cross(normal, side);
    const Vector3 directions[] = {normal, normal + side, normal - side, normal + other, normal - other};
    float light = 0;
    for (const Vector3& towards : directions)
    {
        const Vector3 way = Vec3Normalise(towards);
        float open = 1;
        for (const float far : {0.012f, 0.03f, 0.07f})
            open = std::min(open, std::max(body.Distance(place + way * far), 0.0f) /
                                      (far * Dot(way, normal)) * 1.15f);
        light += open;
    }
    return light / float(std::size(directions));
}

Surface MakeSurface(const Body& body, float cell)
{
    Surface surface = Grid(body, cell).Make();
    ForAll(surface.points.size(),
           [&](size_t i)
           {
               SurfacePoint& point = surface.points[i];
               for (int step = 0; step < 3; ++step)
                   point.position -=
                       body.Normal(point.position) * std::clamp(body.Distance(point.position), -cell, cell);
               point.normal = body.Normal(point.position);
               point.light = LightAt(body, point.position, point.normal);
               point.weights = body.WeightsAt(point.position);
           });
    return surface;
}

/// Only the points that triangles use, in the order of their use.
static Surface Pack(const Surface& surface, std::vector<uint32_t> corners)
{
    Surface packed;
    std::unordered_map<uint32_t, uint32_t> kept;
    for (uint32_t& corner : corners)
    {
        const auto [found, isNew] = kept.try_emplace(corner, uint32_t(packed.points.size()));
        if (isNew)
            packed.points.push_back(surface.points[corner]);
        corner = found->second;
    }
    packed.corners = std::move(corners);
    return packed;
}

Surface Uncovered(Surface surface, const Body& cover, float depth)
{
    std::vector<bool> hidden;
    for (const SurfacePoint& point : surface.points)
        hidden.push_back(cover.Distance(point.position) < -depth);
    std::vector<uint32_t> corners;
    for (size_t i = 0; i < surface.corners.size(); i += 3)
        if (!hidden[surface.corners[i]] || !hidden[surface.corners[i + 1]] || !hidden[surface.corners[i + 2]])
            corners.insert(corners.end(), &surface.corners[i], &surface.corners[i] + 3);
    return Pack(surface, std::move(corners));
}

Surface Simplify(const Surface& surface, size_t triangles)
{
    // Limbs are straight along their length, but they bend and carry pictures. Waves that only the simplifier sees
    // keep points there, most where two bones meet.
    const float strength = std::min(float(triangles) / 2500, 1.0f); // a few triangles have enough to do
    std::vector<Vector3> places;
    for (const SurfacePoint& point : surface.points)
    {
        constexpr float perMetre = 90;
        const Vector3& p = point.position;
        const float bends = 1 - *std::max_element(point.weights.begin(), point.weights.end());
        const float wave = std::sin(p.x * perMetre) * std::sin(p.y * perMetre) + std::sin(p.z * perMetre);
        places.push_back(p + point.normal * (wave * strength * (0.0016f + 0.004f * bends)));
    }
    std::vector<uint32_t> corners(surface.corners.size());
    float error = 0;
    const size_t count = meshopt_simplify(corners.data(), surface.corners.data(), surface.corners.size(),
                                          &places[0].x, places.size(), sizeof(Vector3),
                                          std::min(triangles * 3, corners.size()), 1.0f, 0, &error);
    corners.resize(count);
    return Pack(surface, std::move(corners));
}
