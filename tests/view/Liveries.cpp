// What players paint: designs in their colours, race numbers and logos.

#include "gamedata/Liveries.h"
#include "PictureTest.h"
#include "core/Scripts.h"
#include "files/DataFiles.h"
#include "render/DisplaySettings.h"
#include "render/PostEffects.h"
#include "ui/Font.h"
#include "view/bikes/LiveryPainter.h"
#include "view/bikes/LogoLayers.h"

struct Liveries : PictureTest
{
    Liveries()
    {
        [[maybe_unused]] static const bool isLoaded = Load();
        CreateSharedTargets();
        Draw([] {}); // a race loads after the menus' frames
    }

    static bool Load()
    {
        LoadBikeModels(*OpenScript("bikes"));
        const auto script = OpenScript("liveries");
        LoadLiveryTables(*script);
        LoadPixelLogoTable(*script);
        LoadFont("fonts/small_eurostile_bold_26pt");
        return true;
    }

    /// As the card shows it, whatever its format.
    void Look(Texture& texture)
    {
        RenderTarget target({.width = 512, .height = 512});
        {
            const DrawInto into(target);
            DrawTargetPass(texture, STAGE_COLOUR | STAGE_VERTEX_ALPHA);
        }
        Keep(target.surface);
    }
    static LogoLayer Layer(int kind, int x, int y, int size, uint32_t colour)
    {
        LogoLayer layer;
        layer.kind = uint8_t(kind);
        layer.x = int8_t(x);
        layer.y = int8_t(y);
        layer.width = layer.height = uint8_t(size);
        layer.red = uint8_t(colour >> 16);
        layer.green = uint8_t(colour >> 8);
        layer.blue = uint8_t(colour);
        return layer;
    }
    /// Pixels that are nearly of a colour, in a part of the picture.
    int Count(uint32_t colour, int left, int top, int right, int bottom) const
    {
        int count = 0;
        for (int y = top; y < bottom; ++y)
            for (int x = left; x < right; ++x)
            {
                const uint32_t pixel = Pixel(x, y);
                int apart = 0;
                for (const int shift : {0, 8, 16})
                    apart = std::max(apart, std::abs(int(pixel >> shift & 255) - int(colour >> shift & 255)));
                count += apart < 24;
            }
        return count;
    }
    static LogoSide WholePicture()
    {
        LogoSide side;
        side.place = {{{{Size, 0, 0}, {0, Size, 0}, {0, 0, 1}}}, {Size / 2, Size / 2, 0}};
        return side;
    }
};

TEST_F(Liveries, EveryBikeTakesThePlayersColoursAndNumber)
{
    LiveryPainter painter;
    RiderAppearance look;
    look.bikeColours = {Colour{0, 200, 0}, Colour{240, 240, 240}, Colour{0, 0, 220}};
    constexpr uint32_t green = 0x00B800, blue = 0x0000CA; // a little darker, as bikes are
    for (int livery = 0; livery < bikeLiveryCount; ++livery)
        for (look.bikeStyle = 0; look.bikeStyle < 3; ++look.bikeStyle)
        {
            Look(*painter.PaintBike(livery, 38, look));
            EXPECT_GT(Count(green, 0, 0, 512, 512), 10000) << livery << " " << look.bikeStyle;
            EXPECT_GT(Count(blue, 0, 0, 512, 512), 5000) << livery << " " << look.bikeStyle;
            const OverlayLayout& front = bikeLiveries[size_t(livery)].overlayLayout[0];
            const int x = front.x / 2, y = front.y / 2;
            EXPECT_GT(Count(blue, x - 30, y - 20, x + 30, y + 20), 100) << "the edge of the number";
        }
    look.bikeStyle = 900;
    Look(*painter.PaintBike(-5, -7, look));
    EXPECT_GT(Count(green, 0, 0, 512, 512), 10000) << "what does not exist gives way";
}

TEST_F(Liveries, NumbersShrinkWithTheirBike)
{
    const auto countEdge = [this]
    {
        RiderAppearance look;
        look.bikeColours = {Colour{0, 200, 0}, Colour{240, 240, 240}, Colour{0, 0, 220}};
        Look(*LiveryPainter().PaintBike(0, 38, look));
        const OverlayLayout& front = bikeLiveries[0].overlayLayout[0];
        const int x = front.x / 2, y = front.y / 2;
        return Count(0x0000CA, x - 60, y - 40, x + 60, y + 40);
    };
    const int usual = countEdge(), largest = textureSettings.maxsize;
    textureSettings.maxsize = 512;
    EXPECT_NEAR(countEdge(), usual, usual / 10);
    textureSettings.maxsize = largest;
}

TEST_F(Liveries, ANewNumberShowsAtOnceAndInItsPlace)
{
    LiveryPainter painter;
    const OverlayLayout& front = bikeLiveries[0].overlayLayout[0];
    const auto paint = [&](int number)
    {
        Look(painter.PreviewBike(0, number, {}));
        return Pixels(front.x / 2 - 50, front.y / 2 - 50, front.x / 2 + 50, front.y / 2 + 50);
    };
    const std::vector<uint32_t> before = paint(38), after = paint(88);
    int changed[2] = {}; // left and right of the place
    for (size_t i = 0; i < before.size(); ++i)
        changed[i % 100 >= 50] += before[i] != after[i];
    EXPECT_GT(changed[0], 20);
    EXPECT_LT(changed[1], changed[0] / 5);
}

TEST_F(Liveries, LogosLieOnBothSidesAndNowhereElse)
{
    LiveryPainter painter;
    RiderAppearance look;
    Look(*painter.PaintBike(0, 7, look));
    const auto above = [&] { return Pixels(0, 0, 512, 60); };
    const std::vector<uint32_t> before = above();
    look.riderEmblem[0] = Layer(LogoLayer::Circle, 0, 0, 120, 0x00FFFF);
    look.riderEmblem[1] = Layer(LogoLayer::Emblem, 0, 0, 120, 0xFFFFFF); // shows nothing in an emblem
    look.bikeLogos[0] = Layer(LogoLayer::Rectangle, 0, 0, 250, 0xFF00FF);
    look.bikeLogos[1] = Layer(LogoLayer::Text, 0, -60, 200, 0xFFFFFF);
    look.bikeLogos[2] = Layer(LogoLayer::Emblem, -60, 60, 60, 0xFFFFFF);
    look.bikeLogos[3] = Layer(LogoLayer::Picture, 60, 60, 90, 0xFFFF00);
    look.bikeLogos[4] = Layer(LogoLayer::Picture, 0, 0, 90, 0xFFFF00);
    look.bikeLogos[4].picture = 250; // there is none
    for (const bool isPreview : {true, false})
    {
        std::unique_ptr<Texture> own;
        if (!isPreview)
            own = painter.PaintBike(0, 7, look);
        Look(own ? *own : painter.PreviewBike(0, 7, look));
        for (const int top : {0, 256})
        {
            EXPECT_GT(Count(0xFF00FF, 0, top, 512, top + 256), 8000);
            EXPECT_GT(Count(0x00FFFF, 0, top, 512, top + 256), 300);
        }
    }
    EXPECT_TRUE(above() == before) << "above the logos the paint stays as it was";
}

TEST_F(Liveries, LayersHaveAWidthAndAHeight)
{
    LogoPictures pictures;
    LogoLayer layer = Layer(LogoLayer::Rectangle, 0, 0, 200, 0xFF0000);
    layer.height = 60;
    Draw([&] { DrawLogoLayer(layer, WholePicture(), pictures); });
    EXPECT_COLOUR(10, Size / 2, 0xFF0000);
    EXPECT_COLOUR(Size / 2, 10, 0);
}

TEST_F(Liveries, AnOutlineHidesNothingOfItsLayer)
{
    LogoPictures pictures;
    LogoSide side = WholePicture();
    side.isOutline = true;
    side.tint = {200, 200, 200};
    for (int kind = LogoLayer::Text; kind <= LogoLayer::Picture; ++kind)
    {
        Draw([&] { DrawLogoLayer(Layer(kind, 0, 0, 200, 0xFF0000), side, pictures); });
        EXPECT_GT(Count(0xC8C8C8, 0, 0, Size, Size), 80) << kind;
        EXPECT_EQ(Count(0, 28, 34, 36, 37), 8 * 3) << kind;
    }
}

TEST_F(Liveries, LeathersAreSewnInTheirColours)
{
    LiveryPainter painter;
    RiderAppearance look;
    look.riderFrontLogos[0] = Layer(LogoLayer::Circle, 0, 0, 200, 0xFF00FF);
    look.riderBackLogos[0] = Layer(LogoLayer::Circle, 0, 0, 200, 0x00FFFF);
    for (size_t style = 0; style < RiderLiveries().size() + 1; ++style)
    {
        look.riderStyle = uint32_t(style);
        Look(*painter.PaintRider(look));
        EXPECT_GT(Count(0xFF00FF, 0, 0, 512, 512), 500) << style;
        EXPECT_GT(Count(0x00FFFF, 0, 0, 512, 512), 500) << style;
    }
    Look(painter.PreviewRider(look));
    const std::vector<uint32_t> before = Pixels(0, 0, 512, 512);
    look.riderColours[0] = {0, 200, 0};
    Look(painter.PreviewRider(look));
    EXPECT_TRUE(Pixels(0, 0, 512, 512) != before) << "the editor shows a colour as soon as it is chosen";
}
