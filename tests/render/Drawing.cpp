#include "PictureTest.h"

#include "render/Buffers.h"

struct Drawing : PictureTest
{
    static void BindPlain(uint32_t word) { BindDrawTextures({}, 0, NoCulling | word, SHADER_GOURAUD); }
};

TEST_F(Drawing, RectanglesCoverTheirPixelsAndNoOthers)
{
    Draw(
        []
        {
            BindPlain(NoDepth);
            FillRectangle(10, 20, 5, 3, 0xFF4080C0);
        });
    EXPECT_COLOUR(10, 20, 0x4080C0);
    EXPECT_COLOUR(14, 22, 0x4080C0);
    EXPECT_COLOUR(9, 20, 0);
    EXPECT_COLOUR(15, 20, 0);
    EXPECT_COLOUR(10, 19, 0);
    EXPECT_COLOUR(10, 23, 0);
}

/// 0x40804020 (alpha, red, green, blue) over 0x804080C0.
TEST_F(Drawing, BlendModes)
{
    constexpr uint32_t expected[BLEND_COUNT] = {
        0x40804020, // Opaque
        0x70507098, // XLU: a quarter of the source, three quarters of the target
        0x906090C8, // Add
        0x20202018, // Mul
        0x40404030, // Mul2
        0xA0B0A0B0, // AMul
        0xA0A0A0C8, // Screen
        0x602060A8, // IMul
        0x702070B8, // Sub
        0x400040A0, // Subs
        0x00000020, // DSub
        0x00000040, // DMulSub
        0x40504040, // DAlpha
        0x50705048, // the source's share and the target's the other way round
        0x60906050, 0x804080C0, 0x40804020, 0x40804020, 0xA080A0D0,
    };
    Draw(
        []
        {
            platform::Clear({.clearColour = true, .colour = 0x804080C0});
            for (int mode = 0; mode < BLEND_COUNT; ++mode)
            {
                BindPlain(NoDepth | Blended(BLEND_MODE(mode)));
                FillRectangle(float(mode * 3), 0, 3, 10, 0x40804020);
                FlushBatch();
            }
        });
    for (int mode = 0; mode < BLEND_COUNT; ++mode)
        EXPECT_TRUE(ColoursAgree(Pixel(mode * 3 + 1, 5), expected[mode], 1)) << "blend mode " << mode;
}

/// A strip of red at depth 0.5, then green in front of it, at the same depth and behind it; a last look at
/// depth 0.6 shows what was written.
TEST_F(Drawing, DepthModes)
{
    struct Row
    {
        RenderStateBit mode;
        const char* visible; ///< of green in front, equal, behind
        const char* written; ///< whether it left its depth, as far as the look at 0.6 can tell
    };
    constexpr Row rows[7] = {{DepthTestAndWrite, "yyn", "---"},  {NoDepth, "yyy", "---"},
                             {DepthTestOnly, "yyn", "---"},      {DepthWriteOnly, "yyy", "--y"},
                             {DepthEqual, "nyn", "---"},         {DepthBehind, "nny", "--y"},
                             {DepthBehindTestOnly, "nny", "---"}};
    Draw(
        [&]
        {
            platform::Clear({.clearColour = true, .clearDepth = true});
            BindPlain(DepthWriteOnly);
            FillRectangle(0, 0, 64, 64, 0xFFFF0000, 0.5f);
            FlushBatch();
            for (int mode = 0; mode < 7; ++mode)
            {
                BindPlain(rows[mode].mode);
                for (int i = 0; i < 3; ++i)
                    FillRectangle(float(i * 10), float(mode * 8), 10, 8, 0xFF00FF00, 0.25f + 0.25f * i);
                FlushBatch();
            }
            BindPlain(DepthTestOnly);
            FillRectangle(0, 0, 64, 4, 0xFF00FF00, 1.0f);
            FlushBatch();
            // Seen at 0.6 only where something farther away has been written.
            for (int mode = 0; mode < 7; ++mode)
                FillRectangle(0, float(mode * 8 + 4), 30, 4, 0xFF0000FF, 0.6f);
        });
    for (int mode = 0; mode < 7; ++mode)
        for (int i = 0; i < 3; ++i)
        {
            EXPECT_COLOUR(i * 10 + 5, mode * 8 + 1, rows[mode].visible[i] == 'y' ? 0x00FF00 : 0xFF0000)
                << "depth mode " << mode << ", place " << i;
            const bool blue = (Pixel(i * 10 + 5, mode * 8 + 6) & 0xFFFFFF) == 0x0000FF;
            EXPECT_EQ(blue, rows[mode].written[i] == 'y') << "depth mode " << mode << ", place " << i;
        }
}

TEST_F(Drawing, TexelsLandOnTheirPixels)
{
    Texture texture(MakePicture(4, {0xFF010203, 0xFF102030, 0xFF405060, 0xFF708090, //
                                    0xFFA0B0C0, 0xFFD0E0F0, 0xFF00FF00, 0xFFFF0000}));
    Draw(
        [&]
        {
            BindSingleTexture(&texture);
            ApplyRenderStateBits(NoCulling | NoDepth);
            FillTextured(20, 30, 4, 2);
        });
    EXPECT_COLOUR(20, 30, 0x010203);
    EXPECT_COLOUR(21, 30, 0x102030);
    EXPECT_COLOUR(22, 30, 0x405060);
    EXPECT_COLOUR(23, 30, 0x708090);
    EXPECT_COLOUR(20, 31, 0xA0B0C0);
    EXPECT_COLOUR(21, 31, 0xD0E0F0);
    EXPECT_COLOUR(22, 31, 0x00FF00);
    EXPECT_COLOUR(23, 31, 0xFF0000);
    EXPECT_COLOUR(24, 31, 0);
    EXPECT_COLOUR(20, 32, 0);
}

TEST_F(Drawing, AlphaTest)
{
    Draw(
        []
        {
            const uint32_t words[] = {AlphaAtLeast(128), AlphaAtLeast(128) | AlphaBelow, AlphaBelow};
            for (int row = 0; row < 3; ++row)
            {
                BindPlain(NoDepth | words[row]);
                for (int i = 0; i < 3; ++i)
                    FillRectangle(float(i * 10), float(row * 10), 10, 10, uint32_t(127 + i) << 24 | 0xFFFFFF);
                FlushBatch();
            }
        });
    const char* const seen[] = {"nyy", "ynn", "yyy"}; // a reference of 0 tests nothing
    for (int row = 0; row < 3; ++row)
        for (int i = 0; i < 3; ++i)
            EXPECT_COLOUR(i * 10 + 5, row * 10 + 5, seen[row][i] == 'y' ? 0xFFFFFF : 0) << row << " " << i;
}

TEST_F(Drawing, FogGrowsWithDepth)
{
    Draw(
        []
        {
            ApplyFogState(0.25f, 0.75f);
            SetFogColour(0, 0, 255);
            BindPlain(NoDepth);
            for (int i = 0; i < 5; ++i)
                FillRectangle(float(i * 10), 0, 10, 10, 0xFFFF0000, i * 0.25f);
            FlushBatch();
            BindPlain(NoDepth | NoFog);
            FillRectangle(0, 10, 10, 10, 0xFFFF0000, 1);
            FlushBatch();
            BindPlain(NoDepth); // from the very front to the very back
            AddBatchQuad16({{{0, 20, 0}, 0xFFFF0000},
                            {{64, 20, 1}, 0xFFFF0000},
                            {{64, 30, 1}, 0xFFFF0000},
                            {{0, 30, 0}, 0xFFFF0000}});
        });
    EXPECT_COLOUR(5, 5, 0xFF0000);
    EXPECT_COLOUR(15, 5, 0xFF0000);
    EXPECT_COLOUR(25, 5, 0x800080);
    EXPECT_COLOUR(35, 5, 0x0000FF);
    EXPECT_COLOUR(45, 5, 0x0000FF);
    EXPECT_COLOUR(5, 15, 0xFF0000);
    EXPECT_COLOUR(15, 25, 0xFF0000) << "clear up to where fog begins, although the far end lies in it";
    EXPECT_COLOUR(32, 25, 0x800080);
    EXPECT_COLOUR(50, 25, 0x0000FF);
}

TEST_F(Drawing, CullingAndWriteMasks)
{
    Draw(
        []
        {
            // The corners of a rectangle go round clockwise.
            const uint32_t words[] = {0, CullClockwise, NoCulling, NoCulling | NoColourWrite,
                                      NoCulling | NoAlphaWrite};
            for (int i = 0; i < 5; ++i)
            {
                BindDrawTextures({}, 0, NoDepth | words[i], SHADER_GOURAUD);
                FillRectangle(float(i * 10), 0, 10, 10, 0x80FFFFFF);
                FlushBatch();
            }
            SetOrthographicProjection(Size, 0, 0, Size, -1, 1);
            BindDrawTextures({}, 0, NoDepth, SHADER_GOURAUD);
            FillRectangle(0, 20, 10, 10, 0x80FFFFFF);
            FlushBatch();
        });
    const uint32_t expected[] = {0x80FFFFFF, 0xFF000000, 0x80FFFFFF, 0x80000000, 0xFFFFFFFF};
    for (int i = 0; i < 5; ++i)
        EXPECT_PIXEL(i * 10 + 5, 5, expected[i]);
    EXPECT_PIXEL(Size - 5, 25, 0x80FFFFFF) << "a mirrored picture shows the same sides";
}

TEST_F(Drawing, StencilCountsAndMasks)
{
    using platform::Compare;
    using enum platform::StencilOperation;
    Draw(
        []
        {
            platform::Clear({.clearStencil = true});
            BindPlain(NoDepth | StencilTest | NoColourWrite | NoAlphaWrite);
            SetStencilMode(Compare::Always, 0, Keep, Keep, Increment, 0xFF, 0xFF);
            FillRectangle(0, 0, 20, 10, 0);
            FlushBatch();
            FillRectangle(10, 0, 20, 10, 0);
            FlushBatch();
            for (uint8_t count = 0; count < 3; ++count)
            {
                BindPlain(NoDepth | StencilTest);
                SetStencilMode(Compare::Equal, count, Keep, Keep, Keep, 0x1F, 0);
                FillRectangle(0, 0, 64, 10, 0xFF000000 | 0x7F << 8 * count);
                FlushBatch();
            }
        });
    EXPECT_COLOUR(5, 5, 0x007F00);  // once
    EXPECT_COLOUR(15, 5, 0x7F0000); // twice
    EXPECT_COLOUR(25, 5, 0x007F00);
    EXPECT_COLOUR(35, 5, 0x00007F); // never
}

TEST_F(Drawing, LinesFollowQuadsInTheBatch)
{
    const int64_t before = platform::graphicsCounters.draws;
    Draw(
        []
        {
            BindPlain(NoDepth);
            FillRectangle(0, 0, 10, 10, 0xFFFF0000);
            FillRectangle(10, 0, 10, 10, 0xFF00FF00);
            QueueLine({{{0, 30, 0}, 0xFFFFFFFF}, {{40, 30, 0}, 0xFFFFFFFF}});
        });
    EXPECT_EQ(platform::graphicsCounters.draws - before, 2);
    EXPECT_COLOUR(5, 5, 0xFF0000);
    EXPECT_COLOUR(15, 5, 0x00FF00);
    EXPECT_COLOUR(20, 30, 0xFFFFFF);
}

/// More than the buffers hold: 4,096 vertices of a format and 16,384 indices.
TEST_F(Drawing, TheBatchTakesAnyNumberOfShapes)
{
    Draw(
        []
        {
            BindPlain(NoDepth | Blended(BLEND_ADD));
            for (int i = 0; i < 10 * Size * Size; ++i)
                FillRectangle(float(i % Size), float(i / Size % Size), 1, 1, 0xFF0A1401);
        });
    for (int y = 0; y < Size; y += 7)
        for (int x = 0; x < Size; x += 7)
            EXPECT_COLOUR(x, y, 0x64C80A);
}

/// A mesh file may hold vertices that its shader expects more of.
TEST_F(Drawing, WhatVerticesLackIsNotReadFromTheirNeighbours)
{
    const Vector3 corners[] = {{0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {10, 10, 0}};
    const platform::Buffer buffer = CreateDeviceVertexBuffer(std::as_bytes(std::span(corners)));
    Draw(
        [&]
        {
            platform::Clear({.clearColour = true, .colour = 0xFFFFFFFF});
            SetStreams(buffer, sizeof(Vector3), nullptr);
            BindPlain(NoDepth);
            DrawTriangleStrip(0, 2);
        });
    EXPECT_COLOUR(5, 5, 0);
    EXPECT_COLOUR(15, 5, 0xFFFFFF);
}

/// A particle shows one of four pictures, turned and enlarged by a random number, which is its alpha.
TEST_F(Drawing, ParticlesLieAroundTheirPlace)
{
    struct Particle
    {
        Vector3 place, velocity;
        uint32_t colour;
        float birth;
    };
    const Particle particles[] = {
        {{10, 10, 0}, {}, 0xFF808080, 0}, {{30, 10, 0}, {}, 0x00808080, 0}, {{0, 40, 0}, {}, 0xFF008000, 0}};
    const platform::Buffer buffer = CreateDeviceVertexBuffer(std::as_bytes(std::span(particles)));
    constexpr uint32_t red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF;
    Texture quarters(MakePicture(4, {red, red, green, green, red, red, green, green, blue, blue, white, white,
                                     blue, blue, white, white}));
    Draw(
        [&]
        {
            const Vector4 life[] = {
                {}, {}, {}, {}, {}, {0, 0, 0, 1}, {0, 0, 0, 1}, {0, 0, 0, 8}, {64, 0, 0, 0}, {}};
            SetVertexConstants(RegisterParticles, life);
            Texture* const textures[] = {&quarters};
            SetStreams(buffer, sizeof(Particle), nullptr);
            BindDrawTextures(textures, STAGE_POINT | STAGE_VERTEX_ALPHA, NoDepth, SHADER_PARTICLES);
            DrawPoints(0, 3);
        });
    EXPECT_COLOUR(12, 10, 0xFFFFFF);
    EXPECT_COLOUR(10, 7, 0xFFFFFF);
    EXPECT_COLOUR(18, 10, 0);
    EXPECT_COLOUR(10, 2, 0);
    EXPECT_GT(Pixel(29, 9) & 0xFF0000, 0x800000u) << "another random number, another picture";
    EXPECT_LT(Pixel(29, 9) & 0x00FF00, 0x008000u);
    EXPECT_COLOUR(3, 40, 0x00FF00) << "the half of one whose middle lies on the edge";
}
