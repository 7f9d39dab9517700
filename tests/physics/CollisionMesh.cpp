#include "physics/CollisionFile.h"
#include "physics/Surfaces.h"

#include "TestWorld.h"

#include <cstring>
#include <random>

namespace
{
/// Hills of 30 x 30 cells, 2 metres each, whose material changes with the row.
std::vector<SurfaceTriangle> Hills()
{
    const auto point = [](int x, int z) {
        return Vector3{x * 2.0f, 3 * std::sin(x * 0.4f) * std::cos(z * 0.3f), z * 2.0f};
    };
    std::vector<SurfaceTriangle> triangles;
    for (int x = 0; x < 30; ++x)
        for (int z = 0; z < 30; ++z)
        {
            const Vector3 a = point(x, z), b = point(x, z + 1), c = point(x + 1, z + 1), d = point(x + 1, z);
            triangles.push_back({{a, b, c}, z % 14, z % 6});
            triangles.push_back({{a, c, d}, z % 14, z % 6});
        }
    return triangles;
}
}

TEST(CollisionMesh, SegmentsHitTheGroundWhereItIs)
{
    const auto mesh = ParseCollisionFile(BuildCollisionFile(Hills()));
    ASSERT_TRUE(mesh);
    std::mt19937 random(3);
    for (int i = 0; i < 2000; ++i)
    {
        const float x = 0.5f + float(random() % 590) / 10, z = 0.5f + float(random() % 590) / 10;
        const auto hit = mesh->SegmentTest({x, 10, z}, {x, -10, z});
        ASSERT_TRUE(hit) << "a gap at " << x << " " << z;
        EXPECT_NEAR(hit->point.y, 3 * std::sin(x * 0.2f) * std::cos(z * 0.15f), 0.15f);
        EXPECT_NEAR(hit->fraction, (10 - hit->point.y) / 20, 1e-4f);
        EXPECT_GT(hit->plane.normal.y, 0.5f);
        EXPECT_FALSE(mesh->SegmentTest({x, 10, z}, {x, hit->point.y + 0.01f, z}));
    }
}

/// Triangles of any size, far from the middle of the world.
TEST(CollisionMesh, NothingFallsBetweenTwoTriangles)
{
    std::mt19937 random(5);
    for (const float size : {5.0f, 80.0f, 400.0f})
    {
        const auto corner = [size](int x, int z) {
            return Vector3{1500 + x * size, size / 20 * float((x * 7 + z * 5) % 4), z * size - 1900};
        };
        std::vector<SurfaceTriangle> triangles;
        for (int x = 0; x < 6; ++x)
            for (int z = 0; z < 6; ++z)
            {
                triangles.push_back({{corner(x, z), corner(x, z + 1), corner(x + 1, z + 1)}});
                triangles.push_back({{corner(x, z), corner(x + 1, z + 1), corner(x + 1, z)}});
            }
        const auto mesh = ParseCollisionFile(BuildCollisionFile(triangles));
        for (int i = 0; i < 3000; ++i)
        {
            const int x = 1 + int(random() % 4), z = 1 + int(random() % 4), way = int(random() % 3);
            const Vector3 from = corner(x, z), to = corner(x + (way != 0), z + (way != 1));
            const Vector3 centre = from + (to - from) * (float(random() % 1000) / 1000);
            Bounds box;
            box.Add(centre, 0.15f);
            bool touches = false;
            mesh->VisitLeaves(box,
                              [&](const MeshTriangle& triangle)
                              {
                                  SphereHit hit;
                                  touches |= SweptSphereTriangle(triangle, centre, centre, 0.15f, hit);
                              });
            ASSERT_TRUE(touches) << size << " at " << centre.x << " " << centre.z;
        }
    }
}

TEST(CollisionMesh, SegmentsOnTheFlatGround)
{
    const auto ground = MakeFlatGround();
    struct
    {
        Vector3 from, to;
        float fraction; ///< -1 for no hit
    } const cases[] = {
        {{0, 5, 0}, {0, 1, 0}, -1},                  // above
        {{0, 1, 0}, {0, -3, 0}, 0.25f},              // down
        {{0, -1, 0}, {0, 3, 0}, 0.25f},              // up
        {{0, 1, 0}, {0, 0, 0}, -1},                  // ends on it
        {{0, 0, 0}, {0, -1, 0}, 0},                  // begins on it
        {{-5, 1, 0}, {5, 1, 0}, -1},                 // along it
        {{1900, 1, 0}, {1900, -1, 0}, -1},           // beside it
        {{1000, 2, -1990}, {1000, -2, -1990}, 0.5f}, // in a corner
        {{0, 1, -1000}, {100, -1, -1000}, 0.5f},
    };
    for (const auto& c : cases)
    {
        const auto hit = ground->SegmentTest(c.from, c.to);
        SCOPED_TRACE(c.from.x * 1000 + c.from.y);
        ASSERT_EQ(hit.has_value(), c.fraction >= 0);
        if (hit)
        {
            EXPECT_NEAR(hit->fraction, c.fraction, 1e-5f);
            EXPECT_GT(hit->plane.normal.y, 0.9999f);
        }
    }
}

TEST(CollisionMesh, QueriesFindEveryTriangleInTheBox)
{
    const auto mesh = ParseCollisionFile(BuildCollisionFile(Hills()));
    ASSERT_EQ(mesh->triangles.size(), 1800u);
    std::mt19937 random(4);
    for (int i = 0; i < 200; ++i)
    {
        Bounds box;
        box.Add({float(random() % 60), float(random() % 6) - 3, float(random() % 60)}, 1.5f);
        std::vector<const MeshTriangle*> found, all;
        mesh->VisitLeaves(box,
                          [&](const MeshTriangle& triangle)
                          {
                              if (box.Overlaps(triangle.box))
                                  found.push_back(&triangle);
                          });
        for (const MeshTriangle& triangle : mesh->triangles)
            if (box.Overlaps(triangle.box))
                all.push_back(&triangle);
        std::sort(found.begin(), found.end());
        EXPECT_EQ(found, all);
    }
}

TEST(CollisionMesh, SpheresTouchFacesAndEdges)
{
    // One triangle on the ground with its right angle at the origin.
    const SurfaceTriangle source{{{0, 0, 0}, {0, 0, 4}, {4, 0, 0}}, 5, 1};
    const auto mesh = ParseCollisionFile(BuildCollisionFile({&source, 1}));
    const MeshTriangle& triangle = mesh->triangles[0];
    EXPECT_EQ(triangle.material, 5);
    EXPECT_EQ(triangle.bump, 1);
    struct
    {
        const char* what;
        Vector3 previous, current;
        bool allowEdge;
        float depth; ///< -1 for no touch
        float depthAtStart;
    } const cases[] = {
        {"rests on the face", {1, 0.5f, 1}, {1, 0.4f, 1}, false, 0.1f, 0},
        {"is near enough", {1, 0.6f, 1}, {1, 0.52f, 1}, false, 0, -0.1f},
        {"is above", {1, 0.6f, 1}, {1, 0.54f, 1}, true, -1, 0},
        {"has gone through", {1, 1, 1}, {1, -1, 1}, false, 1.5f, -0.5f},
        {"has long been behind", {1, -0.6f, 1}, {1, -0.7f, 1}, false, -1, 0},
        {"is beside an edge", {-0.3f, 0, 1}, {-0.3f, 0, 1}, true, 0.2f, 0.5f},
        {"is beside an edge that doesn't count", {-0.3f, 0, 1}, {-0.3f, 0, 1}, false, -1, 0},
        {"is out of an edge's reach", {-0.4f, 0.4f, 1}, {-0.4f, 0.4f, 1}, true, -1, 0},
        {"is beside a corner", {-0.1f, 0, -0.1f}, {-0.1f, 0, -0.1f}, true, -1, 0},
    };
    for (const auto& c : cases)
    {
        SphereHit hit;
        const bool touches = SweptSphereTriangle(triangle, c.previous, c.current, 0.5f, hit, c.allowEdge);
        ASSERT_EQ(touches, c.depth >= 0) << c.what;
        if (touches)
        {
            EXPECT_NEAR(hit.depth, c.depth, 3e-3f) << c.what;
            EXPECT_NEAR(hit.depthAtStart, c.depthAtStart, 1e-4f) << c.what;
        }
    }

    SphereHit hit;
    ASSERT_TRUE(SweptSphereTriangle(triangle, {-0.3f, 0, 1}, {-0.3f, 0, 1}, 0.5f, hit, true));
    EXPECT_NEAR(hit.plane.normal.x, -1, 1e-4f) << "an edge pushes sideways";
}

TEST(CollisionMesh, WheelsTouchWithTheirLowestPoint)
{
    const auto ground = MakeFlatGround();
    const MeshTriangle& triangle = ground->triangles[0];
    struct
    {
        float lean; ///< degrees
        float height;
        float depth;
    } const cases[] = {
        {0, 0.3f, 0}, {0, 0.25f, 0.05f}, {0, 0.34f, -1}, {45, 0.2f, 0.0275f}, {90, 0.04f, 0.01f}};
    for (const auto& c : cases)
    {
        // A tyre 0.1 wide on a disc of 0.25, rolling along +z.
        const float lean = c.lean * 0.01745329f;
        const Vector3 axle{std::cos(lean), std::sin(lean), 0}, hub{3, c.height, 5};
        SphereHit hit;
        Vector3 touching;
        const bool touches = SweptDiscTriangle(triangle, hub, hub, axle, 0.25f, 0.05f, hit, touching);
        ASSERT_EQ(touches, c.depth >= 0) << c.lean;
        if (!touches)
            continue;
        EXPECT_NEAR(hit.depth, c.depth, 1e-3f) << c.lean;
        EXPECT_NEAR(hub.y + touching.y, -hit.depth, 1e-3f) << "the touching point is the tyre's lowest";
        EXPECT_NEAR(touching.z, 0, 1e-3f);
    }
}

TEST(CollisionMesh, UnknownSurfacesCountAsNone)
{
    SurfaceTriangle source{{{0, 0, 0}, {0, 0, 4}, {4, 0, 0}}, 15, 9};
    const auto mesh = ParseCollisionFile(BuildCollisionFile({&source, 1}));
    EXPECT_EQ(mesh->triangles[0].material, 0);
    EXPECT_EQ(mesh->triangles[0].bump, 0);
}

TEST(CollisionMesh, FilesWithBrokenTreesAreRefused)
{
    const std::vector<std::byte> valid = BuildCollisionFile(Hills());
    const size_t nodes = 4 + 1800 * 72 + 4;
    struct
    {
        const char* what;
        size_t offset;
        int32_t value;
    } const cases[] = {
        {"a node below itself", nodes, 0},
        {"a node below two others", nodes + 4, 1},
        {"a child that isn't there", nodes, 1000000},
        {"a negative child", nodes, -2},
        {"triangles that aren't there", nodes + 16, 1801},
        {"a negative first triangle", nodes + 20, -1},
        {"more triangles than bytes", 0, 0x7FFFFFFF},
        {"a negative count", 0, -1},
        {"a plane at no distance", 4 + 6, 0x7FC00000},
    };
    for (const auto& c : cases)
    {
        std::vector<std::byte> broken = valid;
        std::memcpy(&broken[c.offset], &c.value, 4);
        EXPECT_FALSE(ParseCollisionFile(broken)) << c.what;
    }
    std::vector<std::byte> shared = valid;
    const int32_t all = 1800, first = 0;
    std::memcpy(&shared[nodes + 16], &all, 4);
    std::memcpy(&shared[nodes + 20], &first, 4);
    EXPECT_FALSE(ParseCollisionFile(shared)) << "triangles that other nodes have as well";
}

using GroundQueries = TestWorld;

TEST_F(GroundQueries, AskTheWorldsTrack)
{
    EXPECT_EQ(DropPointToGround({3, 42, 5}), (Vector3{3, 0, 5}));
    EXPECT_EQ(DropPointToGround({3, -42, 5}), (Vector3{3, 0, 5}));
    EXPECT_EQ(DropPointToGround({3, 142, 5}), (Vector3{3, 142, 5})) << "too far";
    ASSERT_TRUE(SphereOverlapTest({0, 0.3f, 0}, 0.5f));
    EXPECT_NEAR(SphereOverlapTest({0, 0.3f, 0}, 0.5f)->y, 0.2f, 1e-4f);
    EXPECT_FALSE(SphereOverlapTest({0, 0.6f, 0}, 0.5f));

    InitPhysicsWorld();
    EXPECT_FALSE(SegmentHitsWorld({0, 1, 0}, {0, -1, 0}));
    EXPECT_EQ(DropPointToGround({3, 42, 5}), (Vector3{3, 42, 5}));
}
