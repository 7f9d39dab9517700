#include "physics/CollisionFile.h"

#include "physics/Surfaces.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>

// The file: the number of triangles, the triangles, the number of nodes, the nodes. Node 0 is the root.

namespace
{
#pragma pack(push, 1)
struct PlaneRecord
{
    uint16_t magnitude[3]; ///< of the normal's components, 65536ths
    float distance;
};
#pragma pack(pop)
struct TriangleRecord
{
    PlaneRecord planes[4]; ///< the face, then the edges
    Bounds box;
    uint32_t surface; ///< material in the low 4 bits, bump in the next 4
    uint16_t signs;   ///< of the normals: bit 9 is x of the face, bit 6 x of the first edge, and so on
    uint16_t padding;
};
struct NodeRecord
{
    int32_t children[4]; ///< -1 for none
    int32_t triangleCount;
    int32_t firstTriangle;
    Bounds box;
};
static_assert(sizeof(TriangleRecord) == 72 && sizeof(NodeRecord) == 48);

constexpr float boxMargin = 0.03f;
constexpr float edgeOverlap = 0.002f; ///< metres, so that nothing slips through between two triangles
constexpr size_t leafSize = 10;
}

static int SignBit(int plane, int axis)
{
    return 1 << (9 - 3 * plane + axis);
}

// Writing

/// Stores a plane through the outermost of the points: no point of the triangle must end up beyond an edge
/// because its normal was rounded.
static void EncodePlane(TriangleRecord& triangle, int index, const Vector3& normal,
                        std::initializer_list<Vector3> points)
{
    PlaneRecord& plane = triangle.planes[index];
    Vector3 rounded;
    for (int axis = 0; axis < 3; ++axis)
    {
        plane.magnitude[axis] = uint16_t(std::min(std::fabs(normal[axis]), 1.0f) * 65535);
        rounded[axis] = plane.magnitude[axis] * (1 / 65536.0f);
        if (normal[axis] < 0)
        {
            triangle.signs |= SignBit(index, axis);
            rounded[axis] = -rounded[axis];
        }
    }
    float distance = INFINITY; // a local one, since the record's own is not aligned
    for (const Vector3& point : points)
        distance = std::min(distance, -Dot(rounded, point));
    plane.distance = distance;
}

static TriangleRecord EncodeTriangle(const SurfaceTriangle& source, const Vector3& normal)
{
    TriangleRecord triangle{};
    const auto& [a, b, c] = source.corners;
    EncodePlane(triangle, 0, normal, {(a + b + c) * (1 / 3.0f)});
    for (int i = 0; i < 3; ++i)
    {
        const Vector3 &from = source.corners[i], &to = source.corners[(i + 1) % 3];
        EncodePlane(triangle, i + 1, Vec3Normalise(Cross(to - from, normal)), {from, to});
        triangle.planes[i + 1].distance -= edgeOverlap;
        triangle.box.Add(from, boxMargin);
    }
    triangle.surface = uint32_t(source.material) | uint32_t(source.bump) << 4;
    return triangle;
}

static int LongestAxis(const Vector3& extent)
{
    if (extent.z > extent.x && extent.z > extent.y)
        return 2;
    return extent.y > extent.x ? 1 : 0;
}

static Bounds BoxOf(std::span<const TriangleRecord> triangles)
{
    Bounds box;
    for (const TriangleRecord& triangle : triangles)
        box.Add(triangle.box);
    return box;
}

/// Orders triangles by where they lie along the longest side of their common box.
static void SortAlongBox(std::span<TriangleRecord> triangles)
{
    const Bounds box = BoxOf(triangles);
    const int axis = LongestAxis(box.max - box.min);
    const auto centre = [axis](const TriangleRecord& t) { return t.box.min[axis] + t.box.max[axis]; };
    std::stable_sort(triangles.begin(), triangles.end(),
                     [&](const auto& a, const auto& b) { return centre(a) < centre(b); });
}

/// Makes the node of all.subspan(first, count) and those below it; returns its index.
static int AddNode(std::vector<NodeRecord>& nodes, std::span<TriangleRecord> all, size_t first, size_t count)
{
    const std::span<TriangleRecord> triangles = all.subspan(first, count);
    const int index = int(nodes.size());
    nodes.push_back({{-1, -1, -1, -1}, 0, 0, BoxOf(triangles)});
    if (count <= leafSize)
    {
        nodes[index].triangleCount = int(count);
        nodes[index].firstTriangle = int(first);
        return index;
    }
    const size_t half = count / 2;
    SortAlongBox(triangles);
    SortAlongBox(triangles.first(half));
    SortAlongBox(triangles.subspan(half));
    const size_t ends[] = {0, half / 2, half, half + (count - half) / 2, count};
    for (int i = 0; i < 4; ++i)
    {
        const int child = AddNode(nodes, all, first + ends[i], ends[i + 1] - ends[i]);
        nodes[index].children[i] = child;
    }
    return index;
}

template <class Record>
static void Append(std::vector<std::byte>& file, const std::vector<Record>& records)
{
    const int32_t count = int32_t(records.size());
    const size_t position = file.size();
    file.resize(position + sizeof count + count * sizeof(Record));
    std::memcpy(&file[position], &count, sizeof count);
    if (count)
        std::memcpy(&file[position + sizeof count], records.data(), count * sizeof(Record));
}

std::vector<std::byte> BuildCollisionFile(std::span<const SurfaceTriangle> source)
{
    std::vector<TriangleRecord> triangles;
    triangles.reserve(source.size());
    for (const SurfaceTriangle& triangle : source)
    {
        const auto& [a, b, c] = triangle.corners;
        if (const Vector3 normal = PlaneFromPoints(a, c, b).normal; normal != Vector3{})
            triangles.push_back(EncodeTriangle(triangle, normal));
    }
    std::vector<NodeRecord> nodes;
    AddNode(nodes, triangles, 0, triangles.size());

    std::vector<std::byte> file;
    Append(file, triangles);
    Append(file, nodes);
    return file;
}

// Reading

static MeshTriangle DecodeTriangle(const TriangleRecord& record)
{
    MeshTriangle triangle;
    for (int i = 0; i < 4; ++i)
    {
        const auto component = [&](int axis)
        {
            const float magnitude = record.planes[i].magnitude[axis] * (1 / 65536.0f);
            return record.signs & SignBit(i, axis) ? -magnitude : magnitude;
        };
        triangle.nx[i] = component(0);
        triangle.ny[i] = component(1);
        triangle.nz[i] = component(2);
        triangle.distance[i] = record.planes[i].distance;
    }
    triangle.box = record.box;
    triangle.material = record.surface & 15;
    triangle.bump = record.surface >> 4 & 15;
    if (triangle.material >= int(materialTable.size()))
        triangle.material = 0;
    if (triangle.bump >= int(bumpTable.size()))
        triangle.bump = 0;
    return triangle;
}

static bool IsSane(const TriangleRecord& record)
{
    return std::all_of(std::begin(record.planes), std::end(record.planes),
                       [](const PlaneRecord& plane) { return std::isfinite(plane.distance); });
}

/// Takes the records of one kind, with their count, off the front of the file.
template <class Record>
static bool Take(std::span<const std::byte>& file, std::vector<Record>& records)
{
    int32_t count;
    if (file.size() < sizeof count)
        return false;
    std::memcpy(&count, file.data(), sizeof count);
    file = file.subspan(sizeof count);
    if (count < 0 || size_t(count) > file.size() / sizeof(Record))
        return false;
    records.resize(count);
    if (count)
        std::memcpy(records.data(), file.data(), count * sizeof(Record));
    file = file.subspan(count * sizeof(Record));
    return true;
}

/// Lists the nodes in the order of a walk from the root, each with the place where the walk goes on after
/// it. False when they don't form a tree, or name triangles that don't exist or more than there are.
static bool FlattenTree(std::span<const NodeRecord> records, size_t triangleCount,
                        std::vector<cCollSkinMesh::Node>& nodes)
{
    struct Visit
    {
        int record;
        int parent; ///< in `nodes`
    };
    std::vector<bool> seen(records.size());
    std::vector<Visit> pending{{0, -1}};
    std::vector<int> parents;
    size_t named = 0;
    while (!pending.empty())
    {
        const auto [index, parent] = pending.back();
        pending.pop_back();
        if (index < 0 || size_t(index) >= records.size() || seen[index])
            return false;
        seen[index] = true;

        const NodeRecord& record = records[index];
        if (record.triangleCount < 0 || record.firstTriangle < 0 ||
            size_t(record.firstTriangle) + record.triangleCount > triangleCount ||
            (named += size_t(record.triangleCount)) > triangleCount)
            return false;
        const int place = int(nodes.size());
        nodes.push_back({record.box, place + 1, record.firstTriangle, record.triangleCount});
        parents.push_back(parent);
        for (int i = 4; i-- > 0;)
            if (record.children[i] != -1)
                pending.push_back({record.children[i], place});
    }
    // A node ends where its last descendant does.
    for (size_t i = nodes.size(); i-- > 1;)
        nodes[parents[i]].next = std::max(nodes[parents[i]].next, nodes[i].next);
    return true;
}

std::unique_ptr<cCollSkinMesh> ParseCollisionFile(std::span<const std::byte> file, SkinType type)
{
    std::vector<TriangleRecord> triangles;
    std::vector<NodeRecord> records;
    std::vector<cCollSkinMesh::Node> nodes;
    if (!Take(file, triangles) || !Take(file, records) ||
        !std::all_of(triangles.begin(), triangles.end(), IsSane) ||
        !FlattenTree(records, triangles.size(), nodes))
        return nullptr;
    std::vector<MeshTriangle> decoded(triangles.size());
    std::transform(triangles.begin(), triangles.end(), decoded.begin(), DecodeTriangle);
    return std::make_unique<cCollSkinMesh>(type, std::move(decoded), std::move(nodes));
}
