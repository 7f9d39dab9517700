#include "UiPictureTest.h"

#include "ui/Shapes.h"

constexpr Colour red{255, 0, 0, 255}, blue{0, 0, 255, 255}, white{255, 255, 255, 255};

class ShapesTest : public UiPictureTest
{
protected:
    /// The colour at a place in screen units.
    uint32_t At(float x, float y) const { return Pixel(int(x * 640), int(y * 640)) & 0xFFFFFF; }
    /// How wide the ink is in a row.
    float WidthAt(float y) const
    {
        int count = 0;
        for (int x = 0; x < screenWidth; ++x)
            count += (Pixel(x, int(y * 640)) & 0xFFFFFF) != 0;
        return float(count) / 640;
    }
};

constexpr float pixel = 1.01f / 640;

TEST_F(ShapesTest, BarsFillAndFade)
{
    const Box2 box{{0.2f, 0.2f}, {0.6f, 0.3f}};
    DrawUi([&] { DrawSlantedBar(box, red, blue, 0.5f); });
    EXPECT_EQ(At(0.21f, 0.25f), 0xFF0000u);
    EXPECT_EQ(At(0.39f, 0.25f), 0xFF0000u);
    EXPECT_TRUE(ColoursAgree(At(0.5f, 0.25f), 0x800080, 3));

    DrawUi([&] { DrawGradientBar(box, {{0, 0}, {0.4f, 0.7f}}, red, blue, 0); });
    EXPECT_TRUE(ColoursAgree(At(0.3f, 0.25f), 0xC00040, 3)) << "a clipped gradient stays in its place";
    EXPECT_NEAR(Ink().max.x, 0.4f, pixel);
}

TEST_F(ShapesTest, EndsLeanToTheRight)
{
    const float slant = 0.1f * SlantSlope;
    const struct
    {
        uint32_t flags;
        float topLeft, topRight, bottomRight, bottomLeft; ///< how far the corners move
    } cases[] = {
        {LeftCutIn | RightCutIn, slant, 0, -slant, 0},
        {LeftReachOut | RightReachOut, 0, slant, 0, -slant},
        {LeftStraddle | RightStraddle, slant / 2, slant / 2, -slant / 2, -slant / 2},
        {LeftCutIn | LeftReachOut | LeftStraddle, slant, 0, 0, 0}, // the first one counts
    };
    for (const auto& test : cases)
    {
        Point2 corners[4] = {{0.2f, 0.2f}, {0.6f, 0.2f}, {0.6f, 0.3f}, {0.2f, 0.3f}};
        SlantCorners(corners, test.flags);
        EXPECT_FLOAT_EQ(corners[0].x, 0.2f + test.topLeft) << test.flags;
        EXPECT_FLOAT_EQ(corners[1].x, 0.6f + test.topRight) << test.flags;
        EXPECT_FLOAT_EQ(corners[2].x, 0.6f + test.bottomRight) << test.flags;
        EXPECT_FLOAT_EQ(corners[3].x, 0.2f + test.bottomLeft) << test.flags;
    }
}

TEST_F(ShapesTest, CornersAreRoundOrSquare)
{
    const Box2 box{{0.2f, 0.2f}, {0.6f, 0.4f}};
    for (const uint32_t flags : {0u, uint32_t(SquareLeft), uint32_t(SquareLeft | SquareRight)})
    {
        DrawUi([&] { DrawRoundedBox(box, white, flags); });
        for (const float y : {0.2f, 0.4f - pixel / 2})
        {
            EXPECT_EQ(At(0.2f, y) != 0, (flags & SquareLeft) != 0) << flags;
            EXPECT_EQ(At(0.6f - pixel / 2, y) != 0, (flags & SquareRight) != 0) << flags;
        }
        EXPECT_NEAR(WidthAt(0.3f), 0.4f, pixel);
    }
}

TEST_F(ShapesTest, LinesKeepTheirWidth)
{
    const Point2 withRepeats[] = {{0.3f, 0.2f}, {0.3f, 0.2f}, {0.3f, 0.4f}, {0.3f, 0.4f}, {0.3f, 0.6f}};
    DrawUi([&] { DrawThickPolyline(withRepeats, 0.01f, white); });
    for (const float y : {0.22f, 0.4f, 0.58f})
        EXPECT_NEAR(WidthAt(y), 0.02f, pixel);
    const std::vector<Point2> tooMany(MaxLinePoints + 1, {0.5f, 0.5f});
    DrawUi([&] { DrawThickPolyline(tooMany, 0.01f, white); });

    const OutlineStyle soft{0.01f, 0.02f, white, red, blue};
    DrawUi([&] { DrawOutlinedLine({0.2f, 0.3f}, {0.8f, 0.3f}, soft); });
    EXPECT_EQ(At(0.5f, 0.3f), 0xFFFFFFu);
    EXPECT_TRUE(ColoursAgree(At(0.5f, 0.28f), 0xFF8080, 20)) << "left of its direction";
    EXPECT_TRUE(ColoursAgree(At(0.5f, 0.32f), 0x8080FF, 20));
}

TEST_F(ShapesTest, ClipsAtEveryEdgeButTheScreens)
{
    const Box2 box{{0.1f, 0.1f}, {0.5f, 0.5f}};
    const struct
    {
        Box2 clip;
        bool left;
        Box2 box, places; ///< the places of the whole box being 0 to 1
    } cases[] = {
        {{{0.2f, 0.2f}, {0.4f, 0.3f}}, true, {{0.2f, 0.2f}, {0.4f, 0.3f}}, {{0.25f, 0.25f}, {0.75f, 0.5f}}},
        {{{0, 0}, {1, 0.75f}}, true, box, {{0, 0}, {1, 1}}},
        {{{0.5f, 0.2f}, {0.9f, 0.3f}}, false, {}, {}},
        {{{0.3f, 0.2f}, {0.2f, 0.3f}}, false, {}, {}},
    };
    for (const auto& test : cases)
    {
        Box2 part = box, places{{0, 0}, {1, 1}};
        ASSERT_EQ(ClipQuadWithUV(part, places, test.clip), test.left);
        if (!test.left)
            continue;
        EXPECT_EQ(part, test.box);
        EXPECT_NEAR(places.min.x, test.places.min.x, 1e-5f);
        EXPECT_NEAR(places.max.y, test.places.max.y, 1e-5f);
    }
    Box2 beyond{{-0.1f, 0.1f}, {0.5f, 0.5f}};
    EXPECT_TRUE(ClipRect(beyond, {{0, 0}, {1, 0.75f}}));
    EXPECT_EQ(beyond.min.x, -0.1f) << "the screen's own edge does not clip";
    SetScreen(1280, 720, true);
    EXPECT_TRUE(ClipRect(beyond, {{0, 0}, {1, 0.75f}}));
    EXPECT_EQ(beyond.min.x, 0) << "a wide one has more room at its sides";
}

TEST(PaletteTest, Colours)
{
    EXPECT_EQ(LerpColor(red, blue, 0.25f), (Colour{63, 0, 191, 255}));
    EXPECT_EQ(PaletteColor(9, 15), white);
    EXPECT_EQ(PaletteColor(5, 3), (Colour{255, 0, 10, 255}));
    for (int row = 1; row < PaletteRows; ++row)
        for (int column = 0; column < PaletteColumns; ++column)
        {
            int nearestRow = -1, nearestColumn = -1;
            FindNearestPaletteColor(PaletteColor(row, column), nearestRow, nearestColumn);
            EXPECT_EQ(PaletteColor(nearestRow, nearestColumn), PaletteColor(row, column));
        }
}

TEST_F(ShapesTest, PaletteFramesTheChosenCell)
{
    constexpr int row = 5, column = 9;
    constexpr float size = 0.64f, cell = size / PaletteColumns;
    const Point2 corner{0.1f, 0.1f};
    DrawUi([&] { DrawColorPalette(corner, size, row, column); });

    const auto centre = [&](int r, int c)
    { return At(corner.x + (float(c) + 0.5f) * cell, corner.y + (float(r) + 0.5f) * cell); };
    for (const auto& [r, c] : {std::pair(0, 0), {2, 3}, {row, column}, {9, 14}, {9, 15}})
    {
        const Colour wanted = PaletteColor(r, c);
        EXPECT_TRUE(ColoursAgree(centre(r, c), PackColour(wanted.red, wanted.green, wanted.blue, 0), 2))
            << r << ", " << c;
    }
    const float left = corner.x + column * cell, middle = corner.y + (row + 0.5f) * cell;
    const Colour inside = PaletteColor(row, column);
    EXPECT_FALSE(
        ColoursAgree(At(left + 0.001f, middle), PackColour(inside.red, inside.green, inside.blue, 0), 20))
        << "the frame lies on the cell's edge";
}
