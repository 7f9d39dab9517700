#include "physics/CollisionMesh.h"

#include "files/Channels.h"
#include "physics/CollisionFile.h"
#include "physics/Physics.h"
#include "physics/Surfaces.h"

#include <cmath>

constexpr float contactMargin = 0.03f; ///< metres; a sphere this close to a triangle touches it

cCollSkinMesh::cCollSkinMesh(SkinType type, std::vector<MeshTriangle> triangles, std::vector<Node> nodes)
    : cCollSkin(type), triangles(std::move(triangles)), nodes(std::move(nodes))
{
    if (!this->nodes.empty())
        bounds = this->nodes[0].box;
}

static std::optional<SegmentHit> SegmentTest(const MeshTriangle& triangle, const Vector3& from,
                                             const Vector3& to)
{
    const Plane face = triangle.Face();
    const float a = Dot(face.normal, from) + face.distance;
    const float b = Dot(face.normal, to) + face.distance;
    if ((a >= 0) == (b >= 0) || std::fabs(b - a) < 0.000001f)
        return {};
    const float fraction = a / (a - b);
    const Vector3 point = from + (to - from) * fraction;
    const auto [onFace, edge0, edge1, edge2] = triangle.Distances(point);
    if (edge0 > 0 || edge1 > 0 || edge2 > 0)
        return {};
    return SegmentHit{fraction, point, face};
}

void cCollSkinMesh::FindSurroundings(const Bounds& box, const Vector3& velocity, Surroundings& around) const
{
    constexpr float margin = 1, ahead = 0.1f; // metres, seconds
    around.mesh = this;
    around.box = box;
    around.box.Translate(velocity * ahead);
    around.box.Add(box);
    around.box.min -= {margin, margin, margin};
    around.box.max += {margin, margin, margin};
    around.places.clear();
    around.triangles.clear();
    VisitLeaves(around.box,
                [&](const MeshTriangle& triangle)
                {
                    if (!around.box.Overlaps(triangle.box))
                        return;
                    const auto& [min, max] = triangle.box;
                    around.places.push_back({min.x, max.x, min.z, max.z});
                    around.triangles.push_back(&triangle);
                });
    around.found.resize(around.triangles.size());
}

std::optional<SegmentHit> cCollSkinMesh::SegmentTest(const Vector3& from, const Vector3& to) const
{
    Bounds box;
    box.Add(from, 0);
    box.Add(to, 0);
    for (size_t i = 0; i < nodes.size();)
    {
        const Node& node = nodes[i];
        const Bounds& b = node.box;
        if (b.min.x > box.max.x || box.min.x > b.max.x || b.min.y > box.max.y || box.min.y > b.max.y ||
            b.min.z > box.max.z || box.min.z > b.max.z)
        {
            i = node.next;
            continue;
        }
        for (int t = 0; t < node.triangleCount; ++t)
            if (const auto hit = ::SegmentTest(triangles[node.firstTriangle + t], from, to))
                return hit;
        ++i;
    }
    return {};
}

/// A sphere beside one edge of a triangle touches it where the edge is nearest.
static bool TouchesEdge(const MeshTriangle& triangle, const std::array<float, 4>& distances, int edge,
                        const Vector3& centre, float radius, SphereHit& hit)
{
    const Vector3 fromEdge = triangle.Normal(0) * distances[0] + triangle.Normal(edge) * distances[edge];
    const float length = Vec3Length(fromEdge);
    if (length > radius)
        return false;
    const Vector3 point = centre - fromEdge;
    const Bounds& box = triangle.box;
    if (point.x <= box.min.x || point.x > box.max.x || point.y <= box.min.y || point.y > box.max.y ||
        point.z <= box.min.z || point.z > box.max.z)
        return false;
    const std::array<float, 4> atPoint = triangle.Distances(point);
    for (int other = 1; other < 4; ++other)
        if (other != edge && atPoint[other] > 0)
            return false;
    hit.depth = radius - length;
    hit.plane = triangle.Face();
    if (length > 0.000001f)
    {
        hit.plane.normal = fromEdge * (1 / length);
        hit.plane.distance = -Dot(hit.plane.normal, point);
    }
    return true;
}

bool SweptSphereTriangle(const MeshTriangle& triangle, const Vector3& previousCentre,
                         const Vector3& currentCentre, float radius, SphereHit& hit, bool allowEdge,
                         float tolerance)
{
    const float reach = radius + contactMargin;
    const std::array<float, 4> distances = triangle.Distances(currentCentre);
    if (distances[0] > reach || distances[1] > reach || distances[2] > reach || distances[3] > reach)
        return false;
    const float before = Dot(triangle.Normal(0), previousCentre) + triangle.distance[0];
    if (before < -tolerance * radius - contactMargin)
        return false;

    hit.depthAtStart = radius - before;
    int outside = 0;
    for (int edge = 1; edge < 4; ++edge)
        if (distances[edge] > 0)
        {
            if (outside || !allowEdge)
                return false;
            outside = edge;
        }
    if (outside)
        return TouchesEdge(triangle, distances, outside, currentCentre, radius, hit);
    hit.depth = std::max(radius - distances[0], 0.0f);
    hit.plane = triangle.Face();
    return true;
}

bool SweptDiscTriangle(const MeshTriangle& triangle, const Vector3& previousHub, const Vector3& currentHub,
                       const Vector3& axle, float discRadius, float halfWidth, SphereHit& hit,
                       Vector3& touching)
{
    if (triangle.IsFarFrom(currentHub, discRadius + halfWidth))
        return false;
    // The point of the rim that is lowest over the face stands for the whole wheel.
    const Vector3 normal = triangle.Normal(0);
    const Vector3 rim = Vec3Normalise(normal - axle * Dot(normal, axle)) * -discRadius;
    if (!SweptSphereTriangle(triangle, previousHub + rim, currentHub + rim, halfWidth, hit, true,
                             discRadius / halfWidth))
        return false;
    // But an edge above that point, as a kerb has, would press the wheel down instead of being climbed.
    if (Dot(hit.plane.normal, normal) < 0)
        return false;
    touching = rim - hit.plane.normal * halfWidth;
    return true;
}

std::unique_ptr<cCollSkinMesh> MakeFlatGround()
{
    const SurfaceTriangle ground{{{-2000, 0, -2000}, {0, 0, 2000}, {2000, 0, -2000}}, SurfaceTrack, 0};
    return ParseCollisionFile(BuildCollisionFile({&ground, 1}));
}

std::unique_ptr<cCollSkinMesh> LoadTrackCollision(Loader& loader)
{
    std::vector<std::byte> file(std::max(loader.BytesLeft(), 0));
    loader.Read(file.data(), file.size());
    if (auto mesh = ParseCollisionFile(file))
        return mesh;
    if (loader.IsOpen())
        loader.Fail();
    return MakeFlatGround();
}

std::optional<SegmentHit> SegmentHitsWorld(const Vector3& from, const Vector3& to)
{
    if (!physicsWorld.track)
        return {};
    return physicsWorld.track->SegmentTest(from, to);
}

Vector3 DropPointToGround(const Vector3& point)
{
    // A vertical line may slip through between two triangles; its neighbours don't.
    constexpr Vector3 up{0, 100, 0};
    for (const Vector3& offset : {Vector3{}, Vector3{0.01f, 0, 0}, Vector3{0.01f, 0, 0.01f}})
        if (const auto hit = SegmentHitsWorld(point + offset - up, point + offset + up))
            return {point.x, hit->point.y, point.z};
    return point;
}

std::optional<Vector3> SphereOverlapTest(const Vector3& centre, float radius)
{
    if (!physicsWorld.track)
        return {};
    Bounds box;
    box.Add(centre, radius);
    std::optional<Vector3> push;
    float deepest = 0;
    physicsWorld.track->VisitLeaves(
        box,
        [&](const MeshTriangle& triangle)
        {
            SphereHit hit;
            if (!SweptSphereTriangle(triangle, centre, centre, radius, hit, true) || hit.depth <= deepest)
                return;
            deepest = hit.depth;
            push = hit.plane.normal * hit.depth;
        });
    return push;
}
