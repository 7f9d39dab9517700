#include "PictureTest.h"

#include "core/Log.h"
#include "render/Buffers.h"

struct Stages : PictureTest
{
    /// The first two textures of a draw, each one colour: base 0x604020,
    /// over it 0x80FF40 with half its alpha.
    static inline std::unique_ptr<Texture> base, over;

    Stages()
    {
        base = std::make_unique<Texture>(MakePicture(1, {0xFF604020}));
        over = std::make_unique<Texture>(MakePicture(1, {0x8080FF40}));
    }
    ~Stages() override
    {
        base.reset();
        over.reset();
        dx.pixelShader = true;
        dx.multitexture = 4;
        dx.modulate2x = true;
        BuildColourTable();
    }

    static void DrawStages(uint32_t stageBytes, float x, float y)
    {
        Texture* const textures[] = {base.get(), over.get(), over.get()};
        BindDrawTextures(textures, stageBytes, NoCulling | NoDepth, SHADER_GOURAUD);
        BatchVertex40 corners[4];
        const Vector3 places[] = {{x, y, 0}, {x + 8, y, 0}, {x + 8, y + 8, 0}, {x, y + 8, 0}};
        for (int i = 0; i < 4; ++i)
            corners[i].position = places[i];
        AddBatchQuad40(corners);
        FlushBatch();
    }
};

struct Combination
{
    const char* name;
    uint32_t bytes;
    uint32_t expected;
};

/// Worked out from the two colours above; the vertex colour is neutral.
constexpr Combination combinations[] = {
    {"texture", 0x01, 0x604020},
    {"multiply", 0x0201, 0x304008},
    {"multiply twice", 0x0301, 0x608010},
    {"screen", 0x0401, 0x718038},
    {"add", 0x0501, 0xA0C040},
    {"dim and add", 0x0701, 0xB0FF50},
    {"over", 0x0101, 0x70A030},
    {"shadow", 0x0C01, 0x304008},
    {"multiply twice, add", 0x050301, 0xA0FF30},
    {"multiply, multiply", 0x020201, 0x184002},
};

/// One draw with pixel shaders, several without: the picture is the same.
TEST_F(Stages, CombineAlikeOnEveryPath)
{
    struct Path
    {
        const char* name;
        bool pixelShader;
        int multitexture;
        bool modulate2x;
    };
    for (const Path& path : {Path{"pixel shaders", true, 4, true},
                             {"two textures at once", false, 4, true},
                             {"one texture at once", false, 1, true},
                             {"doubled colours", true, 4, false}})
    {
        dx.pixelShader = path.pixelShader;
        dx.multitexture = path.multitexture;
        dx.modulate2x = path.modulate2x;
        BuildColourTable();
        Draw(
            []
            {
                for (size_t i = 0; i < std::size(combinations); ++i)
                    DrawStages(combinations[i].bytes, float(i % 8 * 8), float(i / 8 * 8));
            });
        for (size_t i = 0; i < std::size(combinations); ++i)
            EXPECT_COLOUR(int(i % 8 * 8 + 4), int(i / 8 * 8 + 4), combinations[i].expected)
                << path.name << ": " << combinations[i].name;
    }
}

TEST_F(Stages, AMissingTextureChangesNothingBelow)
{
    Draw(
        []
        {
            over.reset();
            for (int i = 0; i < 7; ++i)
                DrawStages(combinations[i].bytes, float(i * 8), 0);
        });
    for (int i = 0; i < 7; ++i)
        EXPECT_COLOUR(i * 8 + 4, 4, 0x604020) << combinations[i].name;
}

TEST_F(Stages, AnUnknownCombinationFallsBackAndIsLoggedOnce)
{
    static int lines;
    lines = 0;
    LogSink = [](const char* text) { lines += std::strstr(text, "No pixel program") != nullptr; };
    for (int i = 0; i < 3; ++i)
        Draw([] { DrawStages(0x06060601, 0, 0); });
    LogSink = nullptr;
    EXPECT_EQ(lines, 1);
    EXPECT_COLOUR(4, 4, 0x808080) << "the plain vertex colour";
}

TEST_F(Stages, MaterialsMayLeaveGapsAmongTheStages)
{
    Draw(
        []
        {
            const auto material = [](StageTable& table)
            {
                table.textures[3] = std::exchange(table.textures[1], nullptr);
                table.operations = {STAGE_TEXTURE, 0, 0, 0x5B};
            };
            Texture* const textures[] = {base.get(), over.get()};
            BindMeshTextures(textures, 0x0101, 0, SHADER_GOURAUD, material);
            EXPECT_EQ(nextDraw.textures[1], nullptr);
            EXPECT_EQ(nextDraw.textures[3], &over->surface);
            BindDrawTextures(textures, 0x0101, 0, SHADER_GOURAUD);
            EXPECT_EQ(nextDraw.textures[1], &over->surface) << "shapes between meshes are drawn as they are";
        });
}

TEST_F(Stages, SamplersFollowTheSettings)
{
    Texture texture(CreateDeviceTexture(4, 4, 3, platform::PixelFormat::A8R8G8B8), 2 | TextureWrapU);
    Texture* const textures[] = {&texture};
    struct Case
    {
        uint32_t word;
        int filter;
        int anisotropy;
        platform::Filter levels;
    };
    textureSettings.anisotropy = 3;
    for (const Case& c : {Case{0, 0, 1, platform::Filter::Point},
                          {FullMipFilter, 0, 1, platform::Filter::Linear},
                          {0x200000, 0, 2, platform::Filter::Point},
                          {0x600000, 0, 3, platform::Filter::Point},
                          {0x600000, -1, 1, platform::Filter::Point}})
    {
        BindDrawTextures(textures, STAGE_TEXTURE, c.word, SHADER_GOURAUD, {c.filter});
        EXPECT_EQ(nextDraw.samplers[0].anisotropy, c.anisotropy) << std::hex << c.word;
        EXPECT_EQ(nextDraw.samplers[0].levels, c.levels) << std::hex << c.word;
        EXPECT_TRUE(nextDraw.samplers[0].wrapU);
        EXPECT_FALSE(nextDraw.samplers[0].wrapV);
    }
    textureSettings.anisotropy = 16;

    ApplyRenderStateBits(0x600000);
    BindSingleTexture(base.get());
    EXPECT_EQ(nextDraw.samplers[0].levels, platform::Filter::None)
        << "a texture without levels needs no filter";
    EXPECT_EQ(nextDraw.samplers[0].anisotropy, 1);
}

// Lit and skinned things

struct SkinnedVertex
{
    Vector3 position, normal;
    uint32_t colour, bones;
    TexturePoint place;
    uint32_t tangent;
};

/// A strip of two triangles whose left edge hangs on bone 0 and whose right edge on bone 1.
TEST_F(Stages, BonesMoveTheirVertices)
{
    const auto corner = [](float x, float y, uint32_t bones) {
        return SkinnedVertex{{x, y, 0}, {0, 0, -1}, 0xFF808080, bones, {}, 0xFF8080FF};
    };
    // Red and green are two bones, blue the weight of the first.
    const SkinnedVertex vertices[] = {corner(0, 0, 0xFF0001FF), corner(10, 0, 0xFF0100FF),
                                      corner(0, 10, 0xFF0001FF), corner(10, 10, 0xFF0100FF)};
    const platform::Buffer buffer = CreateDeviceVertexBuffer(std::as_bytes(std::span(vertices)));
    Draw(
        [&]
        {
            const Vector4 bones[] = {{1, 0, 0, 10}, {0, 1, 0, 0},  {0, 0, 1, 0},  // 10 to the right
                                     {1, 0, 0, 30}, {0, 1, 0, 20}, {0, 0, 1, 0}}; // 30 to the right, 20 down
            SetVertexConstants(RegisterBones, bones);
            SetDirectionalLight({0, 0, 1}, {1, 1, 1}, {});
            SetStreams(buffer, sizeof(SkinnedVertex), nullptr);
            Texture* const textures[] = {base.get()};
            BindDrawTextures(textures, STAGE_TEXTURE, NoCulling | NoDepth, SHADER_SKINNED);
            DrawTriangleStrip(0, 2);
        });
    const auto isDrawn = [&](int x, int y) { return (Pixel(x, y) & 0xFFFFFF) != 0; };
    EXPECT_TRUE(isDrawn(11, 5));
    EXPECT_TRUE(isDrawn(25, 15));
    EXPECT_TRUE(isDrawn(38, 25));
    EXPECT_FALSE(isDrawn(5, 5));
    EXPECT_FALSE(isDrawn(38, 5));
    EXPECT_FALSE(isDrawn(11, 20));
}

struct LitVertex
{
    Vector3 position, normal;
    TexturePoint place;
};

TEST_F(Stages, TheSunLightsWhatFacesIt)
{
    LitVertex vertices[12];
    const Vector3 normals[] = {{0, 0, -1}, {0, 0.8f, -0.6f}, {0, 0, 1}};
    for (int i = 0; i < 12; ++i)
        vertices[i] = {{float(i / 4 * 10 + i % 2 * 10), float(i % 4 / 2 * 10), 0}, normals[i / 4], {}};
    const platform::Buffer buffer = CreateDeviceVertexBuffer(std::as_bytes(std::span(vertices)));
    Texture white(MakePicture(1, {0xFFFFFFFF}));
    const auto scene = [&]
    {
        SetDirectionalLight({0, 0, 2}, {0.5f, 0.5f, 0.5f}, {0.25f, 0, 0});
        SetStreams(buffer, sizeof(LitVertex), nullptr);
        Texture* const textures[] = {&white};
        BindDrawTextures(textures, STAGE_TEXTURE, NoCulling | NoDepth, SHADER_LIT);
        for (int i = 0; i < 3; ++i)
            DrawTriangleStrip(i * 4, 2);
    };
    for (bool doubled : {false, true})
    {
        dx.modulate2x = !doubled;
        Draw(scene);
        EXPECT_COLOUR(5, 5, 0xBF8080) << doubled;
        EXPECT_COLOUR(15, 5, 0x8C4D4D) << doubled;
        EXPECT_COLOUR(25, 5, 0x400000) << doubled;
    }
}

/// The viewer stands where the light comes from.
TEST_F(Stages, HighlightsAreAddedWhereTheWordAsksForThem)
{
    LitVertex vertices[4];
    for (int i = 0; i < 4; ++i)
        vertices[i] = {{float(i % 2 * 10), float(i / 2 * 10), 0}, {0, 0, -1}, {}};
    const platform::Buffer buffer = CreateDeviceVertexBuffer(std::as_bytes(std::span(vertices)));
    Texture black(MakePicture(1, {0xFF000000}));
    Draw(
        [&]
        {
            SetCameraView({5, 5, -1000}, {5, 5, 0}, {0, 1, 0});
            SetViewMatrix({});
            SetDirectionalLight({0, 0, 1}, {1, 0.5f, 0}, {});
            SetStreams(buffer, sizeof(LitVertex), nullptr);
            Texture* const textures[] = {&black};
            for (uint32_t highlights : {0u, uint32_t(SpecularOn)})
            {
                SetWorldFromFrame({{}, {highlights ? 20.0f : 0.0f, 0, 0}});
                BindDrawTextures(textures, STAGE_TEXTURE, NoCulling | NoDepth | highlights, SHADER_SPECULAR);
                DrawTriangleStrip(0, 2);
            }
        });
    EXPECT_COLOUR(5, 5, 0);
    EXPECT_COLOUR(25, 5, 0xFF8000);
}
