// The tool that writes the physics' files, by what it has made of the test ground and by what it says.

#include "RunTool.h"
#include "TestFolder.h"
#include "TestWorld.h"
#include "physics/Surfaces.h"

struct TestGround : TestFolder
{
    TestGround()
    {
        std::filesystem::copy_file(BuildPath("game/pcdata/tracks/testground/testground.collision"),
                                   base / "pcdata/ground");
        Loader loader("data|ground");
        mesh = LoadTrackCollision(loader);
        InitPhysicsWorld();
        SetTrackCollision(*mesh);
    }
    ~TestGround() override { InitPhysicsWorld(); }

    std::unique_ptr<cCollSkinMesh> mesh;
};

TEST_F(TestGround, IsWhatItsSourceDescribes)
{
    ASSERT_EQ(readErrors, 0);
    EXPECT_NEAR(mesh->triangles.size(), 20000, 1000);
    struct
    {
        const char* what;
        float x, y;
        const char* material;
    } const cases[] = {{"the runway", 0, 0, "Track"},        {"a kerb", 6.7f, 0.05f, "Kerb"},
                       {"the grass", 20, 0, "Grass"},        {"the gravel", -20, 0, "Gravel"},
                       {"the apron", 80, 0, "Track"},        {"the hill", 165, 6.17f, "Track"},
                       {"the concrete", -80, 0, "Concrete"}, {"the sand", -180, 0, "Sand"}};
    for (const auto& c : cases)
        for (const float z : {-290.0f, 0.0f, 123.4f, 290.0f})
        {
            const Vector3 ground = DropPointToGround({c.x, 5, z});
            EXPECT_NEAR(ground.y, c.y, 0.01f) << c.what;
            Bounds here;
            here.Add(ground, 0.01f);
            const char* material = nullptr;
            mesh->VisitLeaves(here,
                              [&](const MeshTriangle& triangle)
                              {
                                  const auto [above, a, b, edge] = triangle.Distances(ground);
                                  if (std::fabs(above) < 0.01f && a <= 0 && b <= 0 && edge <= 0)
                                      material = materialNames[triangle.material];
                              });
            EXPECT_STREQ(material, c.material) << c.what;
        }
}

TEST_F(TestGround, IsWalledIn)
{
    for (const Vector3& direction : {Vector3{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}})
    {
        const Vector3 start{direction.x > 0 ? 195.0f : 0.0f, direction.x > 0 ? 13.0f : 1.0f, 3};
        const auto wall = SegmentHitsWorld(start, start + direction * 400);
        ASSERT_TRUE(wall);
        EXPECT_LT(Dot(wall->plane.normal, direction), -0.99f) << "it looks inwards";
    }
}

using ShapeTool = TestFolder;

TEST_F(ShapeTool, SaysWhereASourceIsWrong)
{
    struct
    {
        const char *kind, *source, *complaint;
    } const cases[] = {
        {"ground", "v 0 0 0\nv 0 0 1\nv 1 0 0 # a corner\n\nusemtl Kerb None\nf 1/1 2/2 -1/3\n", ""},
        {"ground", "usemtl Gras\n", ":1: unknown material \"Gras\""},
        {"ground", "# nothing\n\nv 1 2\n", ":3: a coordinate must be a number"},
        {"ground", "v 1 2 x\n", ":1: a coordinate must be a number, not \"x\""},
        {"ground", "usemtl Grass\nf 1 2 3\n", ":2: there is no corner \"1\""},
        {"ground", "v 0 0 0\nv 0 0 1\nv 1 0 0\nf 1 2 3\n",
         ":4: the ground needs a material first: usemtl NAME"},
        {"ground", "", ":0: the ground has no triangle"},
        {"ground", "usemtl Sand\npatch 0 0 0 along 1 0 0 across 0 0 1 cells 0 1\n",
         ":2: the number of cells must be a whole number from 1 to 10000"},
        {"objects", "cone 1 2 3 45\npost 0 0 0 0\ncone 2 2 2 0\n", ""},
        {"objects", "cone 1 2 3 45 6\n", ":1: unexpected \"6\""},
        {"spheres", "0 1 0 0.5\n0 2 0 0.5\n", ""},
        {"spheres", "0 1 0 0.5 3\n0 2 0 0.5\n", ":2: either every sphere has the number of a bone, or none"},
    };
    const std::string source = base / "source", result = base / "result";
    for (const auto& c : cases)
    {
        Write("source", std::string_view(c.source));
        const std::string wanted = *c.complaint ? source + c.complaint + "\n" : "";
        EXPECT_EQ(RunTool(std::string("collision ") + c.kind + " " + source + " " + result), wanted)
            << c.source;
    }
    EXPECT_EQ(RunTool("collision ground nowhere " + result), "nowhere: can't be read\n");
}
