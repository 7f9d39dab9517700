// From the finished scene to the screen.

#include "PictureTest.h"

#include "core/Cheats.h"
#include "render/Bloom.h"
#include "render/LightSetup.h"
#include "render/PictureCheats.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/TextHook.h"

struct PostEffects : PictureTest
{
    PostEffects()
    {
        bloomDraw = true;
        SetScreen(MultisampleSpecial);
        CreatePostEffectTargets();
        CreateSharedTargets();
        bloomDraw = false;
        SetGameStateFlags(InRace);
    }
    ~PostEffects() override
    {
        bloomDraw = true;
        viewCount = 1;
        SetGameStateFlags(0);
        PrintTextHook = nullptr;
        for (int i = 0; i < cheatCount; ++i)
            renderCheats[Cheat(i)] = false;
        LightSetup::Instance().Reset();
        postEffectTargets = {};
        sharedTargets = {};
        SetScreen(MultisampleNone);
    }

    static void SetScreen(MULTISAMPLE_TYPE type)
    {
        vmode.multisamples = type;
        EXPECT_TRUE(SetVideoMode());
    }
    static void Fill(float x, float y, float width, float height, uint32_t colour)
    {
        BindDrawTextures({}, 0, NoCulling | NoDepth, SHADER_GOURAUD);
        FillRectangle(x, y, width, height, colour);
    }
};

TEST_F(PostEffects, ThePictureArrivesPixelForPixel)
{
    for (const bool shaders : {true, false})
        for (const bool anySize : {true, false}) // false: the target is larger than the picture
        {
            dx.pixelShader = shaders;
            dx.nonPow2Conditional = anySize;
            vmode.width = 48;
            SetScreen(MultisampleSpecial);
            Draw(
                []
                {
                    SetOrthographicProjection(0, 48, 0, 64, 0, 1);
                    Fill(0, 0, 48, 64, 0xFF204060);
                    Fill(47, 63, 1, 1, 0xFFFFFFFF);
                    Fill(10, 20, 1, 1, 0x00FF8040); // its alpha is not the screen's
                });
            EXPECT_COLOUR(47, 63, 0xFFFFFF);
            EXPECT_COLOUR(46, 63, 0x204060);
            EXPECT_COLOUR(10, 20, 0xFF8040);
            EXPECT_COLOUR(11, 20, 0x204060);
            EXPECT_COLOUR(0, 0, 0x204060);
        }
    vmode.width = Size;
    dx.pixelShader = true;
    dx.nonPow2Conditional = true;
}

/// Two views: the upper one gets other colours, the lower one keeps half of the frame before, without what
/// was drawn over it.
TEST_F(PostEffects, ViewsAreTintedAndMixedWithTheFrameBefore)
{
    static uint32_t colour;
    const auto drawViews = []
    {
        viewCount = 2;
        ViewPassRecord& upper = AddViewPassRecord();
        upper.height = 0.5f;
        upper.red = 0.5f;
        upper.green = 5; // as much as there is
        ViewPassRecord& lower = AddViewPassRecord();
        lower.y = lower.height = 0.5f;
        lower.blur = 128;
        Fill(0, 0, 64, 64, colour);
        RenderPostEffects();
        SetOrthographicProjection(0, 64, 0, 64, 0, 1);
        Fill(40, 0, 24, 64, 0xFFFFFFFF);
    };
    for (const bool shaders : {true, false})
    {
        dx.pixelShader = shaders;
        Draw([] { Fill(0, 0, 64, 64, 0xFFFFFFFF); });
        colour = 0xFF0000FF;
        Draw(drawViews);
        EXPECT_COLOUR(30, 32, 0x0000FF) << "the first one has none before it";
        colour = 0x4080400F;
        Draw(drawViews);
        EXPECT_COLOUR(30, 31, 0x40800F);
        EXPECT_COLOUR(30, 32, 0x402087);
        EXPECT_COLOUR(50, 32, 0xFFFFFF);
        colour = 0xFF000000;
        Draw(drawViews);
        EXPECT_COLOUR(30, 32, 0x201043);
        Draw(
            []
            {
                AddViewPassRecord().blur = 128;
                Fill(0, 0, 64, 64, 0xFF000000);
            });
        EXPECT_COLOUR(50, 62, 0x100822) << "nothing is left of the white";
        ResetDevice();
        colour = 0xFF80C040;
        Draw(drawViews);
        EXPECT_COLOUR(30, 32, 0x80C040) << "the frame before went with the device";
        EXPECT_TRUE(GetViewPassRecords().empty());
    }
    dx.pixelShader = true;
}

/// A sign on the right is smeared, without a gap, as far as it moves in a frame; its upper end is far away.
TEST_F(PostEffects, AtSpeedThingsBesideTheRoadAreSmeared)
{
    const auto light = [&](int x, int y) { return Pixel(x, y) & 0xFF; };
    static Smear smear;
    const auto drawSign = []
    {
        ViewPassRecord& view = AddViewPassRecord();
        view.blur = 1;
        view.smear = smear;
        Fill(0, 0, 64, 64, 0xFF000000);
        Fill(48, 0, 4, 64, 0xFFFFFFFF);
        FlushBatch();
        SetViewportRect(0, 0.375f, 1, 0.625f);
        platform::Clear({.clearDepth = true, .depth = 0.5f});
    };
    for (const bool smooth : {false, true})
    {
        smoothsInSoftware = smooth;
        SetScreen(MultisampleSpecial);
        smear = {.ahead = {0.5f, 0.5f}, .length = 1, .infiniteDepth = 1, .approach = 2};
        Draw(drawSign);
        for (int x = 50; x < 58; ++x)
            EXPECT_GT(light(x, 31), 20) << x;
        EXPECT_EQ(light(44, 31), 0);
        EXPECT_COLOUR(50, 12, 0xFFFFFF) << "far away";
        EXPECT_COLOUR(54, 12, 0x000000);
        EXPECT_COLOUR(50, 60, 0xFFFFFF) << "the road";
        EXPECT_COLOUR(54, 60, 0x000000);
        smear.length = 3, smear.approach = 0.6f;
        Draw(drawSign);
        EXPECT_LT(light(48, 31), 128) << "a sharp sign in the middle of the drawn out one";
        Draw([] { Fill(0, 0, 64, 64, 0xFF000000), Fill(48, 0, 4, 64, 0xFFFFFFFF); });
        EXPECT_COLOUR(54, 31, 0x000000) << "the next one stands still";
    }
    smoothsInSoftware = false;
}

TEST_F(PostEffects, WhatIsDrawnOverTheFinishedPictureStays)
{
    Draw(
        []
        {
            Fill(0, 0, 64, 64, 0xFF00FF00);
            AddViewPassRecord().red = 0;
            RenderPostEffects();
            SetOrthographicProjection(0, 64, 0, 64, 0, 1);
            Fill(0, 0, 32, 64, 0xFFFF0000);
        });
    EXPECT_COLOUR(10, 10, 0xFF0000);
    EXPECT_COLOUR(40, 10, 0x00FF00);
}

// Haze

static std::vector<ScreenQuad> drawn;
static void CollectQuad(const ScreenQuad& quad)
{
    drawn.push_back(quad);
}

TEST_F(PostEffects, HotAirShakesThePictureAroundItsHorizon)
{
    ScreenQuad quad;
    for (int i = 0; i < 4; ++i)
    {
        const float right = i == 1 || i == 2, down = i >= 2;
        quad[i] = {{right, down, 0}, 0xC0808080, {{right, down}, {right, down}, {}}};
    }
    const auto draw = [&](const HeatHaze& haze)
    {
        drawn.clear();
        DrawThroughHaze(haze, quad, CollectQuad);
        return drawn.size();
    };
    EXPECT_EQ(draw({.strength = 0, .horizon = 0.5f, .focus = 8}), 1u);

    // Only the middle row of the grid is hot: two strips of 24 pieces touch it.
    ASSERT_EQ(draw({.strength = 0.5f, .horizon = 0.5f, .focus = 8}), 6u + 2 * 24);
    int hot = 0;
    for (const ScreenQuad& piece : drawn)
        for (const BatchVertex40& corner : piece)
        {
            const float u = corner.position.x, v = corner.position.y;
            const float share = v == 0.5f ? 0.5f * (1 - 2 * std::abs(u - 0.5f)) : 0.0f;
            EXPECT_EQ(corner.colour >> 24, std::min(0xC0u, uint32_t(255 - 128 * share)));
            EXPECT_LE(std::abs(corner.texture[0].u - u), 0.005f * share + 1e-6f);
            EXPECT_LE(std::abs(corner.texture[0].v - v), 0.01f * share + 1e-6f);
            EXPECT_FLOAT_EQ(corner.texture[1].u, u);
            hot += corner.texture[0].v != v;
        }
    EXPECT_GT(hot, 60);

    // More haze than a picture can take leaves the frame before.
    draw({.strength = 4, .horizon = 0.5f, .focus = 0});
    EXPECT_EQ(drawn[12 + 4 * 24][0].colour >> 24, 0u);
}

// Bloom and grain

TEST_F(PostEffects, BrightPlacesGlow)
{
    bloomDraw = true;
    scene.bloom.blurAmount = 1; // all thirteen places count the same
    Draw([] { Fill(0, 0, 32, 64, 0xFFFFFFFF); });
    // In the quarter picture the places lie 2 texels apart: the share of white ones falls by half a place for each
    // texel, from 6 of 13 before texel 9. They glow with (1 - 0.5) x 0.75 / (1 - 0.5).
    EXPECT_COLOUR(38, 30, 0x010101 * int(255 * 0.75f * (6 - 0.625f / 2) / 13));
    EXPECT_COLOUR(42, 30, 0x010101 * int(255 * 0.75f * (6 - 1.625f / 2) / 13));

    // What is smaller than the distance between two places glows without gaps.
    Draw([] { Fill(28, 0, 4, 64, 0xFFFFFFFF); });
    for (int x = 34; x < 50; x += 4)
        EXPECT_COLOUR(x, 30, 0x010101 * int(255 * 0.75f * 0.5f / 13));

    // Alpha glows by itself: a quarter of it as "alpha_scale" says.
    // Glow fills up what is missing to full light.
    scene.bloom.alphaScale = 0.5f;
    const auto dim = []
    {
        Fill(0, 0, 64, 64, 0xFF404040);
        const Matrix4 camera = GetTransforms().projection;
        DrawScreenShade();
        EXPECT_EQ(GetTransforms().projection, camera) << "the shade puts the camera back";
    };
    Draw(dim);
    EXPECT_COLOUR(30, 30, 0x585858) << "0.25 + 0.125 x 0.75";

    viewCount = 2;
    Draw(dim);
    EXPECT_COLOUR(30, 30, 0x404040) << "only a single view glows";
    scene.bloom.alphaScale = 0;
    scene.bloom.blurAmount = 0.75f;
}

TEST_F(PostEffects, FlaresReachAlongTheirAngle)
{
    bloomDraw = true;
    scene.bloom.flarePasses = 1;
    scene.bloom.flareAmount = 1;
    scene.bloom.flareDistance = 1;
    scene.bloom.blurAmount = 0;
    const auto bright = [] { Fill(28, 28, 8, 8, 0xFFFFFFFF); };
    Draw(bright);
    EXPECT_GT(Pixel(46, 31) & 0xFF, 8u);
    EXPECT_LT(Pixel(31, 46) & 0xFF, 3u);
    scene.bloom.flareAngle = 90;
    Draw(bright);
    EXPECT_LT(Pixel(46, 31) & 0xFF, 3u);
    EXPECT_GT(Pixel(31, 46) & 0xFF, 8u);
    scene.bloom.flarePasses = 0;
    scene.bloom.flareAmount = 0.5f;
    scene.bloom.flareDistance = 8;
    scene.bloom.flareAngle = 0;
    scene.bloom.blurAmount = 0.75f;
}

TEST_F(PostEffects, FilmGrain)
{
    Texture texture(MakePicture(2, {0xFF404040, 0xFFC0C0C0}));
    const auto draw = [&]
    {
        AddViewPassRecord().grain = {&texture, {0, 0}, {1, 1}, 0.5f, 0.25f};
        Fill(0, 0, 64, 64, 0xFF606060);
    };
    for (const bool bloom : {false, true})
    {
        bloomDraw = bloom;
        Draw(draw);
        EXPECT_COLOUR(4, 30, 0x383838) << "0x60 x (0.25 x 2 x 0.5 + 0.5) - 0.25 x 0.25";
        EXPECT_COLOUR(60, 30, 0x888888) << "0x60 x (0.75 x 2 x 0.5 + 0.5) + 0.25 x 0.25";
    }
    SetGameStateFlags(InFrontend);
    Draw(draw);
    EXPECT_COLOUR(4, 30, 0x606060);
}

TEST_F(PostEffects, BikesMirrorTheSceneSoFar)
{
    Draw(
        []
        {
            Fill(0, 0, 64, 32, 0xFF406080);
            CaptureReflection();
            Fill(0, 0, 64, 64, 0xFF102030);
        });
    EXPECT_COLOUR(30, 30, 0x102030);
    Keep(sharedTargets.sceneCopy->surface);
    EXPECT_COLOUR(30, 60, 0x406080); // 64 x 128
    EXPECT_COLOUR(30, 68, 0);
}

// Cheats

TEST_F(PostEffects, CheatsRedrawThePicture)
{
    const auto stripes = []
    {
        for (int i = 0; i < 8; ++i)
            Fill(float(i * 8), 0, 8, 64, i % 2 ? 0xFF205080 : 0xFFFF8000);
    };
    renderCheats[Cheat::KillColour] = true;
    Draw(stripes);
    EXPECT_COLOUR(4, 30, 0x979797); // 0.299 x 255 + 0.587 x 128
    EXPECT_COLOUR(12, 30, 0x474747);
    renderCheats[Cheat::KillColour] = false;

    renderCheats[Cheat::GrowColour] = true;
    Draw(stripes);
    EXPECT_COLOUR(4, 30, 0xFF5200); // three times as far from grey
    renderCheats[Cheat::GrowColour] = false;

    // The others have no right values, but none of them leaves the picture as it is, or black.
    for (const Cheat cheat : {Cheat::Toon, Cheat::Sketch, Cheat::Emboss, Cheat::PopVideo, Cheat::Mosaic,
                              Cheat::Edged, Cheat::Kaleidoscope})
    {
        renderCheats[cheat] = true;
        Draw(stripes);
        int changed = 0, black = 0;
        for (int i = 0; i < 64; ++i)
        {
            changed += !ColoursAgree(Pixel(i, 30) | 0xFF000000, i / 8 % 2 ? 0xFF205080 : 0xFFFF8000, 8);
            black += (Pixel(i, 30) & 0xFFFFFF) == 0;
        }
        EXPECT_GT(changed, 10) << "cheat " << int(cheat);
        EXPECT_LT(black, 40) << "cheat " << int(cheat);
        renderCheats[cheat] = false;
    }
}

TEST_F(PostEffects, SketchesOfARaceAreMadeFromASmallScene)
{
    Texture strokes(MakePicture(1, {0xFFFFFFFF}));
    cheatTextures.sketch = &strokes;
    renderCheats[Cheat::Sketch] = true;
    Draw(
        []
        {
            ASSERT_TRUE(SketchIsDrawnSmall());
            ViewPassRecord& record = AddViewPassRecord();
            record.width = record.height = 0.5f;
            Fill(0, 0, 64, 64, 0xFF000000);
            Fill(0, 0, 16, 32, 0xFFFFFFFF);
        });
    EXPECT_GT(Pixel(16, 50) & 0xFF, 0xD0u);
    EXPECT_LT(Pixel(48, 50) & 0xFF, 0x90u);
    cheatTextures.sketch = nullptr;
}

TEST_F(PostEffects, ANoticeNamesCheatsThatCantBeShown)
{
    static int notices;
    PrintTextHook = [](const PrintedText& text) { notices += text.text != nullptr; };
    const struct
    {
        Cheat cheat;
        bool ownTarget, shaders;
        int notices;
    } cases[] = {
        {Cheat::Mosaic, true, true, 0}, {Cheat::Mosaic, false, true, 1}, {Cheat::Mosaic, true, false, 1},
        {Cheat::Toon, false, true, 0},  {Cheat::Toon, false, false, 1},  {Cheat::Turbo, false, false, 0},
    };
    for (const auto& c : cases)
    {
        notices = 0;
        renderCheats[c.cheat] = true;
        dx.pixelShader = c.shaders;
        SetScreen(c.ownTarget ? MultisampleSpecial : MultisampleNone);
        Draw([] { Fill(0, 0, 64, 64, 0xFFFFFFFF); });
        EXPECT_EQ(notices, c.notices) << int(c.cheat) << c.ownTarget << c.shaders;
        EXPECT_EQ((Pixel(32, 55) & 0xFFFFFF) == 0, c.notices == 1) << "the box under the text";
        renderCheats[c.cheat] = false;
    }
    dx.pixelShader = true;
}
