// The land around the road: triangles between the borders of the road's own ground and points further out.

#include "Delaunay.h"
#include "Land.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

class LandMesh
{
public:
    explicit LandMesh(const Land& land) : land(land), rowCount(int(land.rows.size()))
    {
        AddBorders();
        AddFields();
        triangles = Triangulate(points);
        FindLand();
    }
    void Build(Shape& shape, std::vector<SurfaceTriangle>& surfaces) const;

private:
    void Add(const Vector3& place)
    {
        points.push_back({place.x, place.z});
        places.push_back(place);
    }
    void AddBorders();
    void AddFields();
    bool IsWanted(const Vector3& place, double size) const;
    bool IsBorder(int a, int b) const;
    void FindLand();
    std::vector<Vector3> FindNormals() const;

    const Land& land;
    const int rowCount;
    std::vector<PlanePoint> points;
    std::vector<Vector3> places;
    int borderPoints = 0; ///< the first ones: the left border, then the right one
    std::vector<PlaneTriangle> triangles;
    std::vector<char> isLand; ///< by triangle
};

/// Point by point as the rows of the road have them.
void LandMesh::AddBorders()
{
    for (const int rail : {LeftBorder, RightBorder})
        for (const double along : land.rows)
            Add(land.Cut(along).place[rail]);
    borderPoints = int(points.size());
}

constexpr double coarsest = 128, finest = 8; ///< metres between points

/// Grids that are laid over one another, the finer ones where they are wanted.
void LandMesh::AddFields()
{
    constexpr double around = 1500;
    double low[2] = {1e9, 1e9}, high[2] = {-1e9, -1e9};
    for (const PlanePoint& point : points)
        for (const int axis : {0, 1})
        {
            low[axis] = std::min(low[axis], (axis ? point.z : point.x) - around);
            high[axis] = std::max(high[axis], (axis ? point.z : point.x) + around);
        }
    const auto isOn = [](double place, double grid) { return std::fmod(std::fabs(place), grid) == 0; };
    for (double size = coarsest; size >= finest; size /= 2)
        for (double x = std::floor(low[0] / size) * size; x < high[0]; x += size)
            for (double z = std::floor(low[1] / size) * size; z < high[1]; z += size)
            {
                if (size < coarsest && isOn(x, 2 * size) && isOn(z, 2 * size))
                    continue; // the coarser grid has had it
                const int seed = int(size);
                Vector3 place{float(x + size * 0.3 * (Chance(int(x), int(z), seed) - 0.5)), 0,
                              float(z + size * 0.3 * (Chance(int(z), int(x), seed) - 0.5))};
                if (!IsWanted(place, size))
                    continue;
                place.y = float(land.Height(place));
                Add(place);
            }
}

/// Points are close together beside the road and on the beach. None comes so close to a border that it would
/// break one of its edges.
bool LandMesh::IsWanted(const Vector3& place, double size) const
{
    constexpr double minGap = 4.5, seaward = 160;
    const Course::Nearest road = land.course.Find(place);
    const Margin margin = land.roadside.At(road.along, road.right < 0 ? Side::Left : Side::Right);
    const double beyond = road.distance - land.course.At(road.along).width / 2 - margin.border;
    const double inland = land.FromSea(place);
    // Hills far away need a round outline.
    const double hilly = land.circuit.city || land.NaturalHeight(place) < 14 ? 1e9 : 60;
    const double wanted = std::min({7 + 0.22 * beyond, 9 + 0.5 * std::fabs(inland - 15), hilly});
    return beyond > minGap && inland > -seaward && (size == coarsest || size >= wanted);
}

bool LandMesh::IsBorder(int a, int b) const
{
    const int gap = std::abs(a - b);
    return a < borderPoints && b < borderPoints && a / rowCount == b / rowCount &&
           (gap == 1 || gap == rowCount - 1);
}

/// What is connected without crossing a border; the road's own ground is left out.
void LandMesh::FindLand()
{
    isLand.resize(triangles.size());
    std::vector<int> open;
    const auto take = [&](int triangle)
    {
        if (!isLand[triangle])
            open.push_back(triangle);
        isLand[triangle] = true;
    };
    for (size_t i = 0; i < triangles.size(); ++i)
        for (const int corner : triangles[i].corners)
            if (corner >= borderPoints)
                take(int(i));
    while (!open.empty())
    {
        const PlaneTriangle triangle = triangles[open.back()];
        open.pop_back();
        for (int k = 0; k < 3; ++k)
            if (triangle.neighbours[k] >= 0 && !IsBorder(triangle.corners[k], triangle.corners[(k + 1) % 3]))
                take(triangle.neighbours[k]);
    }
}

std::vector<Vector3> LandMesh::FindNormals() const
{
    std::vector<Vector3> normals(places.size());
    for (size_t i = 0; i < triangles.size(); ++i)
        if (isLand[i])
        {
            const auto& [a, b, c] = triangles[i].corners;
            const Vector3 up = Cross(places[c] - places[a], places[b] - places[a]);
            for (const int corner : triangles[i].corners)
                normals[corner] += up.y < 0 ? -up : up;
        }
    return normals;
}

void LandMesh::Build(Shape& shape, std::vector<SurfaceTriangle>& surfaces) const
{
    constexpr float seaFloor = -3;                // deeper ground is never seen
    constexpr double ridden = 130;                // metres from the road that a bike may get to
    const float tile = land.circuit.city ? 4 : 8; // metres of paving and of grass
    const std::vector<Vector3> normals = FindNormals();
    for (size_t i = 0; i < places.size(); ++i)
    {
        const float sand = float(land.Sand(places[i]));
        shape.Add({.place = places[i],
                   .normal = Vec3Normalise(normals[i]),
                   .texture = {places[i].x / tile, places[i].z / tile},
                   .light = {},
                   .tint = Mix(land.Colour(places[i], land.course.Find(places[i])), {}, sand),
                   .alpha = sand});
    }
    for (size_t i = 0; i < triangles.size(); ++i)
    {
        const auto& [a, b, c] = triangles[i].corners;
        if (!isLand[i] || std::max({places[a].y, places[b].y, places[c].y}) < seaFloor)
            continue;
        shape.Triangle(a, b, c);
        if (land.course.Find(places[a]).distance < ridden)
            AddSurface(surfaces, shape.vertices[a].alpha > 0.5f ? "Sand" : "Grass", places[a], places[b],
                       places[c]);
    }
}

void Land::BuildLand(Scene& scene, std::vector<SurfaceTriangle>& surfaces) const
{
    LandMesh(*this).Build(scene.Add(circuit.city ? "plaza" : "land"), surfaces);
}
