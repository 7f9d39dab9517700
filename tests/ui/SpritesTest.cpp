#include "UiPictureTest.h"

#include "ui/Look.h"

#include <numbers>

/// A picture of four colours: red, green, blue and white, row by row.
class SpritesTest : public UiPictureTest
{
protected:
    static constexpr int side = 32;
    static constexpr uint32_t red = 0xFF0000, green = 0x00FF00, blue = 0x0000FF, white = 0xFFFFFF;

    SpritesTest()
    {
        std::vector<uint32_t> pixels;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x)
                pixels.push_back(0xFF000000 | (y < side / 2   ? x < side / 2 ? red : green
                                               : x < side / 2 ? blue
                                                              : white));
        platform::Surface surface = CreateDeviceTexture(side, side, 1, platform::PixelFormat::A8R8G8B8);
        surface.Write(std::as_bytes(std::span(pixels)));
        picture = std::make_unique<Texture>(std::move(surface));
    }

    using Quarters = std::array<uint32_t, 4>;
    /// The colours in the quarters of the box.
    Quarters Seen() const
    {
        Quarters seen;
        for (int i = 0; i < 4; ++i)
        {
            const float x = box.min.x + box.Width() * (i % 2 ? 0.75f : 0.25f),
                        y = box.min.y + box.Height() * (i / 2 ? 0.75f : 0.25f);
            const float unit = float(screenWidth) / (ScreenRight() - ScreenLeft());
            seen[size_t(i)] = Pixel(int((x - ScreenLeft()) * unit), int(y * unit)) & 0xFFFFFF;
        }
        return seen;
    }

    std::unique_ptr<Texture> picture;
    const Box2 box{{0.2f, 0.2f}, {0.6f, 0.6f}};
};

TEST_F(SpritesTest, PicturesAreMirroredTurnedAndCut)
{
    const Point2 centre = (box.min + box.max) * 0.5f;
    const auto half = std::numbers::pi_v<float>;
    const Quarters plain{red, green, blue, white}, mirrored{green, red, white, blue};
    const struct
    {
        const char* what;
        std::function<void()> draw;
        Quarters seen;
    } cases[] = {
        {"plain", [&] { DrawSpriteFull(picture.get(), box); }, plain},
        {"mirrored", [&] { DrawSpriteFull(picture.get(), box, NeutralTint, SpriteMirrored); }, mirrored},
        {"turned by nothing", [&] { DrawRotatedSprite(picture.get(), WholeTexture, box, centre, 0); }, plain},
        {"upside down",
         [&] { DrawRotatedSprite(picture.get(), WholeTexture, box, centre, half); },
         {white, blue, green, red}},
        {"a quarter clockwise",
         [&] { DrawRotatedSprite(picture.get(), WholeTexture, box, centre, half / 2); },
         {blue, red, white, green}},
        {"its right half",
         [&] {
             DrawSpriteClipped(picture.get(), WholeTexture, box, {{centre.x, 0}, {1, 0.75f}});
         },
         {0, green, 0, white}},
        {"nothing",
         [&] {
             DrawSpriteClipped(picture.get(), WholeTexture, box, {{0.7f, 0}, {1, 0.75f}});
         },
         {}},
        {"banded on a usual screen", [&] { DrawSpriteFull(picture.get(), box, NeutralTint, SpriteBanded); },
         plain},
        {"no picture", [&] { DrawSpriteFull(nullptr, box); }, {}},
    };
    for (const auto& test : cases)
    {
        DrawUi(test.draw);
        EXPECT_EQ(Seen(), test.seen) << test.what;
    }
    SetScreen(1280, 720, true);
    DrawUi([&] { DrawSpriteFull(picture.get(), box, NeutralTint, SpriteBanded | SpriteMirrored); });
    EXPECT_EQ(Seen(), mirrored) << "banded";
}

TEST_F(SpritesTest, ALabelIsCutWithItsLetters)
{
    look::pictures.ellipse = picture.get();
    const float middle = (box.min.x + box.max.x) / 2;
    DrawUi([&] { look::DrawEllipseLabelClipped(box, {{middle, 0}, {1, 0.75f}}, "MMM"); });
    look::pictures.ellipse = nullptr;
    EXPECT_NEAR(Ink().min.x, middle, 0.01f);
    EXPECT_NEAR(Ink().max.x, box.max.x, 0.01f);
}

TEST_F(SpritesTest, DrawsOfAnotherModeAreDroppedWhileItIsLocked)
{
    DrawUi(
        [&]
        {
            Set2DMode(Mode2D::Flat);
            Ui2DLock = true;
            DrawSpriteFull(picture.get(), box);
            Ui2DLock = false;
        });
    EXPECT_EQ(Seen(), Quarters{});
}

TEST_F(SpritesTest, SheetsShowOneFrame)
{
    TextureAtlas sheet;
    sheet.texture = std::move(picture);
    sheet.frames = {{}, {.left = 0.5f, .top = 0, .right = 1, .bottom = 1}}; // the second: green over white
    DrawUi([&] { DrawSheetSprite(sheet, 1, box); });
    EXPECT_EQ(Seen(), (Quarters{green, green, white, white}));
    const Point2 centre = (box.min + box.max) * 0.5f;
    DrawUi([&] { DrawRotatedSheetSprite(sheet, 1, box, centre, std::numbers::pi_v<float>); });
    EXPECT_EQ(Seen(), (Quarters{white, white, green, green}));
}
