#include "UiPictureTest.h"

#include "ui/Shapes.h"
#include "ui/Text.h"
#include "ui/TimeFormats.h"

class TextTest : public UiPictureTest
{
};

/// How far ink may lie from where a box ends: the empty border of a letter and the edge of a pixel.
constexpr float letterBorder = 0.004f;

TEST_F(TextTest, EveryAlignmentReachesItsEdge)
{
    const Box2 box{{0.2f, 0.2f}, {0.8f, 0.5f}};
    const struct
    {
        uint32_t flag;
        int row, column; ///< 0 start, 1 centre, 2 end
    } cases[] = {{0, 0, 0},
                 {AlignTop, 0, 1},
                 {AlignTopRight, 0, 2},
                 {AlignLeft, 1, 0},
                 {AlignCentre, 1, 1},
                 {AlignRight, 1, 2},
                 {AlignBottomLeft, 2, 0},
                 {AlignBottom, 2, 1},
                 {AlignBottomRight, 2, 2}};
    const TextStyle style(20);
    const float width = MeasureTextWidth("HELIX", style), height = GetFontTextureHeight(style);
    for (const auto& test : cases)
    {
        DrawUi([&] { PrintText("HELIX", style, box, test.flag); });
        const Box2 ink = Ink();
        const float left = box.min.x + (box.Width() - width) * float(test.column) / 2;
        EXPECT_NEAR(ink.min.x, left, letterBorder) << "flag " << test.flag;
        EXPECT_NEAR(ink.max.x, left + width, letterBorder) << "flag " << test.flag;
        const float top = box.min.y + (box.Height() - height) * float(test.row) / 2;
        EXPECT_GE(ink.min.y, top - letterBorder) << "flag " << test.flag;
        EXPECT_LE(ink.max.y, top + height + letterBorder) << "flag " << test.flag;
    }
}

TEST_F(TextTest, LongTextsAreWrappedShortenedOrSqueezed)
{
    const TextStyle style(16);
    const char* const text = "The quick brown fox jumps over the lazy dog";
    const float width = MeasureTextWidth(text, style);

    const TextState wrapped = WrapTextLines(text, style, width / 3, 1);
    ASSERT_GE(wrapped.lines.size(), 3u);
    std::string joined;
    for (const TextState::Line& line : wrapped.lines)
    {
        EXPECT_LE(line.width, width / 3);
        joined += (joined.empty() ? "" : " ") + line.text;
    }
    EXPECT_EQ(joined, text) << "a break takes the place of one space";
    EXPECT_EQ(WrapTextLines("one\xC2\x85two", style, 1, 1).lines.size(), 2u);
    for (const TextState::Line& line : WrapTextLines("My Donaudampfschifffahrt", style, 0.1f, 1).lines)
        EXPECT_LE(line.width, 0.1f) << "a word that is longer than a line: " << line.text;

    DrawUi([&] { PrintText(text, style, {{0.1f, 0.1f}, {0.1f + width / 2, 0.2f}}, 0); });
    EXPECT_LE(Ink().max.x, 0.1f + width / 2) << "shortened";
    EXPECT_GT(Ink().max.x, 0.1f + width / 2 - 0.05f);
    DrawUi([&] { PrintText(text, style, {{0.1f, 0.1f}, {0.1f + width / 2, 0.2f}}, TextSqueeze); });
    EXPECT_NEAR(Ink().max.x, 0.1f + width / 2 * 0.99f, letterBorder) << "squeezed";
    DrawUi([&] { PrintTextBlock(text, {{0.15f, 0}, {0.2f, 0.7f}}, {{0.1f, 0.1f}, {1, 0.2f}}, style, 0); });
    EXPECT_NEAR(Ink().min.x, 0.15f, letterBorder) << "clipped";
    EXPECT_NEAR(Ink().max.x, 0.2f, letterBorder);
}

TEST_F(TextTest, IconsAreDrawnOnce)
{
    const char* const text = "\xDD\x81\xDD\x82"; // two keys
    const Box2 box{{0.2f, 0.2f}, {0.8f, 0.5f}};
    DrawUi([&] { PrintText(text, TextStyle(18), box, AlignLeft); });
    const Box2 plain = Ink();
    EXPECT_NEAR(plain.min.x, 0.2f, letterBorder);
    EXPECT_NEAR(plain.max.x, 0.28f, letterBorder);
    DrawUi([&] { PrintText(text, TextStyle(18), box, AlignLeft | TextOutline); });
    EXPECT_EQ(Ink(), plain) << "an outline is for letters";
    DrawUi([&] { PrintText(text, TextStyle(18), box, AlignRight); });
    EXPECT_NEAR(Ink().max.x, 0.8f, letterBorder);
}

TEST_F(TextTest, MenuLettersAreSharpOnASmallScreen)
{
    DrawUi([] { PrintText("HHHHHHHHHH", TextStyle(18), {{0.1f, 0.1f}, {0.9f, 0.2f}}, 0); });
    int white = 0, grey = 0;
    for (int y = 0; y < screenHeight; ++y)
        for (int x = 0; x < screenWidth; ++x)
            if (const uint32_t blue = Pixel(x, y) & 0xFF; blue)
                ++(blue >= 0xF0 ? white : grey);
    EXPECT_GT(float(white), 0.75f * float(grey));
}

/// For the eye: SAVE_PICTURES=1 keeps it.
TEST_F(TextTest, PageOfEverything)
{
    const auto page = []
    {
        const Colour white{255, 255, 255, 255}, orange{255, 140, 20, 255}, grey{60, 66, 78, 255};
        DrawRectangle({{ScreenLeft(), 0}, {ScreenRight(), ScreenBottom}}, {24, 28, 36, 255});
        DrawSlantedBar({{ScreenLeft(), 0.03f}, {0.6f, 0.1f}}, orange, {180, 60, 0, 255}, 0.4f, RightCutIn);
        PrintText("TARVEX KVR 3", TextStyle(26), {{0.03f, 0.03f}, {0.6f, 0.1f}}, AlignLeft | TextShadow);
        const Box2 box{{0.05f, 0.14f}, {0.95f, 0.34f}};
        DrawRoundedBox(box, grey);
        for (const uint32_t flag : {0u, 0x8u, 0x10u, 0x20u, 0x40u, 0x80u, 0x100u, 0x200u, 0x400u})
            PrintText("Grand Prix", TextStyle(14), box, flag);
        PrintText("A rider who brakes late, leans early and opens the throttle before the others do wins "
                  "this race.",
                  TextStyle(14), {{0.05f, 0.37f}, {0.45f, 0.55f}}, TextWrap);
        PrintText("Outline", TextStyle(30, orange), {{0.5f, 0.36f}, {0.95f, 0.44f}},
                  AlignCentre | TextOutline);
        PrintText("Shadow", TextStyle(30, white), {{0.5f, 0.45f}, {0.95f, 0.53f}}, AlignCentre | TextShadow);
        PrintText("àáâäèéêëìíîïòóôöùúûüýÿçßñæ ÀÁÂÄÈÉÊËÌÍÎÏÒÓÔÖÙÚÛÜÝŸÇßÑÆ", TextStyle(14),
                  {{0.05f, 0.56f}, {0.95f, 0.6f}}, TextSqueeze);
        PrintText("0123456789 1:05.25 +0.75 '-+=!,()&;", TextStyle(14), {{0.05f, 0.61f}, {0.95f, 0.65f}}, 0);
        PrintText("\xDD\x81 Select   \xDD\x82 Back   \xDD\xB5 Move   \xDD\xAC Change", TextStyle(14, white),
                  {{0.05f, 0.68f}, {0.95f, 0.72f}}, AlignLeft);
        DrawOutlinedLine({0.05f, 0.665f}, {0.95f, 0.665f},
                         {0.001f, 0.003f, orange, {255, 140, 20, 0}, {255, 140, 20, 0}});
    };
    DrawUi(page);
    EXPECT_GT(Ink().Width(), 0.9f);
    if (std::getenv("SAVE_PICTURES"))
    {
        SavePictureAs("page640");
        SetScreen(1280, 960, false);
        DrawUi(page);
        SavePictureAs("page1280");
        SetScreen(1280, 720, true);
        DrawUi(page);
        SavePictureAs("pageWide");
    }
}

TEST(TimeFormatsTest, Times)
{
    EXPECT_EQ(FormatTimeFormat(3915, 2), "1:05.25");
    EXPECT_EQ(FormatTimeFormat(0, 0), "0:00");
    EXPECT_EQ(FormatTimeFormat(-1, 3), "--:--.---");
    EXPECT_EQ(FormatTimeFormat(60, 2, true), "--:--.--");
    EXPECT_EQ(FormatTimeFormat(3569, 0), "0:59");
    EXPECT_EQ(FormatTimeFormat(3599, 0), "0:59") << "a second lasts 60 ticks";
    EXPECT_EQ(FormatTimeFormat(3599, 1), "0:59.9");
    EXPECT_EQ(FormatTimeFormat(3599, 3), "0:59.983");
    EXPECT_EQ(FormatNumberFormat(750, 2), "12.50");
    EXPECT_EQ(FormatNumberFormat(3600, 2), "60.00");
    EXPECT_EQ(FormatNumberFormat(3601, 2), "1:00.02");
    EXPECT_EQ(FormatSignedTimeFormat(45, 2), "+0.75");
    EXPECT_EQ(FormatSignedTimeFormat(-3750, 2), "-1:02.50");
    EXPECT_EQ(FormatSignedTimeFormat(0, 2), " 0.00");
    EXPECT_EQ(FormatSignedTimeFormat(0, 2, ZeroSign::Plus), "+0.00");
}
