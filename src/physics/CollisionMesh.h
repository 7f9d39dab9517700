#pragma once
// The solid surface of a track: triangles in a tree of boxes, read from its ".collision" file and never
// changed. Shapes are swept against it, and everybody else asks it for the ground.

#include "physics/CollisionSkin.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

class Loader;

/// A triangle is where the face plane meets the inner side of its three edge planes.
struct alignas(32) MeshTriangle
{
    /// The four planes component by component, so that a point is tested against all of them at once: the face,
    /// whose normal looks out of the ground, then the edges, whose normals look away from the inside.
    float nx[4], ny[4], nz[4], distance[4];
    Bounds box;
    int material = 0; ///< 0 to 13
    int bump = 0;     ///< 0 to 5

    Vector3 Normal(int i) const { return {nx[i], ny[i], nz[i]}; }
    Plane Face() const { return {Normal(0), distance[0]}; }
    /// How far the point lies on the outer side of each plane.
    std::array<float, 4> Distances(const Vector3& p) const
    {
        std::array<float, 4> d;
        for (int i = 0; i < 4; ++i)
            d[i] = nx[i] * p.x + ny[i] * p.y + nz[i] * p.z + distance[i];
        return d;
    }

    // Quick answers before the exact tests. They allow for sums that are rounded differently.

    /// Whether nothing within `radius` of a point comes near the triangle.
    bool IsFarFrom(const Vector3& p, float radius) const
    {
        const auto [face, edge0, edge1, edge2] = Distances(p);
        return std::max(std::max(face, edge0), std::max(edge1, edge2)) > radius + near;
    }
    /// Whether a box stands clear of the ground that the triangle belongs to.
    bool IsClearOf(const Bounds& b) const
    {
        const Vector3 middle = (b.min + b.max) * 0.5f, half = (b.max - b.min) * 0.5f;
        const float reach = std::fabs(nx[0]) * half.x + std::fabs(ny[0]) * half.y + std::fabs(nz[0]) * half.z;
        return nx[0] * middle.x + ny[0] * middle.y + nz[0] * middle.z + distance[0] > reach + near;
    }
    static constexpr float near = 0.05f; ///< metres; more than contacts look ahead
};

/// Where a segment crosses the surface.
struct SegmentHit
{
    float fraction = 0; ///< 0 at the first end, 1 at the second
    Vector3 point;
    Plane plane; ///< of the face
};

/// How a swept sphere touches a triangle.
struct SphereHit
{
    float depth = 0;        ///< overlap at the end of the sweep
    float depthAtStart = 0; ///< overlap at its beginning
    Plane plane;            ///< points from the triangle towards the sphere
};

class cCollSkinMesh : public cCollSkin
{
public:
    /// The nodes are in the order of a walk through the tree, so that a query is one loop over them.
    struct Node
    {
        Bounds box;
        int next; ///< the node after all that hang below this one
        int firstTriangle;
        int triangleCount; ///< 0 unless this is a leaf
    };

    /// The caller has checked every index.
    cCollSkinMesh(SkinType type, std::vector<MeshTriangle> triangles, std::vector<Node> nodes);

    /// Calls visit(triangle) for the triangles of every leaf that the box overlaps.
    template <class Visit>
    void VisitLeaves(const Bounds& box, Visit&& visit) const
    {
        int leavesLeft = maxLeaves;
        for (size_t i = 0; i < nodes.size() && leavesLeft > 0;)
        {
            const Node& node = nodes[i];
            if (!box.Overlaps(node.box))
            {
                i = node.next;
                continue;
            }
            for (int t = 0; t < node.triangleCount; ++t)
                visit(triangles[node.firstTriangle + t]);
            leavesLeft -= node.triangleCount > 0;
            ++i;
        }
    }

    /// The triangles around something that moves. They stand in for the whole tree until it leaves their box.
    struct Surroundings
    {
        struct Place ///< seen from above
        {
            float minX, maxX, minZ, maxZ;
        };
        const cCollSkinMesh* mesh = nullptr;
        Bounds box;
        std::vector<Place> places;                  ///< in their order in the tree
        std::vector<const MeshTriangle*> triangles; ///< in the same order
        std::vector<const MeshTriangle*> found;     ///< room for the answer
    };
    /// Calls visit(triangle) in the same order for those of them that the box may overlap. It moves with `velocity`.
    template <class Visit>
    void VisitSurroundings(const Bounds& box, const Vector3& velocity, Surroundings& around,
                           Visit&& visit) const
    {
        if (around.mesh != this || !around.box.Contains(box))
            FindSurroundings(box, velocity, around);
        // All are compared without a branch, since no answer can be predicted.
        size_t count = 0;
        for (size_t i = 0; i < around.places.size(); ++i)
        {
            const auto& [minX, maxX, minZ, maxZ] = around.places[i];
            around.found[count] = around.triangles[i];
            count +=
                size_t((minX <= box.max.x) & (box.min.x <= maxX) & (minZ <= box.max.z) & (box.min.z <= maxZ));
        }
        for (size_t i = 0; i < count; ++i)
            visit(*around.found[i]);
    }

    /// The first hit in tree order, which need not be the nearest.
    std::optional<SegmentHit> SegmentTest(const Vector3& from, const Vector3& to) const;

    const std::vector<MeshTriangle> triangles;
    const std::vector<Node> nodes;

private:
    void FindSurroundings(const Bounds& box, const Vector3& velocity, Surroundings& around) const;

    static constexpr int maxLeaves = 128; ///< a query that finds more ignores the rest
};

/// Sweeps a sphere against a triangle. `allowEdge` lets it touch an edge from the side; `tolerance`, in
/// radii, is how far behind the face it may have started.
bool SweptSphereTriangle(const MeshTriangle& triangle, const Vector3& previousCentre,
                         const Vector3& currentCentre, float radius, SphereHit& hit, bool allowEdge = false,
                         float tolerance = 1);

/// Sweeps a wheel against a triangle: a disc about a unit axle with a round edge, like a tyre. `touching` is
/// the point of the tyre that touches, seen from the hub.
bool SweptDiscTriangle(const MeshTriangle& triangle, const Vector3& previousHub, const Vector3& currentHub,
                       const Vector3& axle, float discRadius, float halfWidth, SphereHit& hit,
                       Vector3& touching);

/// Reads a ".collision" file. A broken one is refused by its path's rule; without a mesh the ground is flat.
std::unique_ptr<cCollSkinMesh> LoadTrackCollision(Loader& loader);
/// One large horizontal triangle of tarmac at height 0.
std::unique_ptr<cCollSkinMesh> MakeFlatGround();

// Questions about the ground of the world. Without a track nothing is hit.

std::optional<SegmentHit> SegmentHitsWorld(const Vector3& from, const Vector3& to);
/// The point moved up or down to the ground, up to 100 metres; the point itself where there is none.
Vector3 DropPointToGround(const Vector3& point);
/// The shift that frees a sphere from the ground, or nothing when it touches none.
std::optional<Vector3> SphereOverlapTest(const Vector3& centre, float radius);
