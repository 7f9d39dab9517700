#include "core/Colour.h"

#include <gtest/gtest.h>

TEST(Colour, HueGoesRoundFromRedThroughGreenAndBlue)
{
    const struct
    {
        Colour rgb;
        float hue, saturation, value;
    } cases[] = {
        {{255, 0, 0}, 0, 1, 1},     {{255, 255, 0}, 60, 1, 1},         {{0, 255, 0}, 120, 1, 1},
        {{0, 255, 255}, 180, 1, 1}, {{0, 0, 255}, 240, 1, 1},          {{255, 0, 255}, 300, 1, 1},
        {{51, 51, 51}, 0, 0, 0.2f}, {{204, 153, 102}, 30, 0.5f, 0.8f}, {{0, 0, 0}, 0, 0, 0},
    };
    for (const auto& c : cases)
    {
        const HsvColour hsv = RgbToHsv(c.rgb);
        EXPECT_NEAR(hsv.hue, c.hue, 1e-3f);
        EXPECT_NEAR(hsv.saturation, c.saturation, 1e-5f);
        EXPECT_NEAR(hsv.value, c.value, 1e-5f);
    }
}

TEST(Colour, ChannelsAreCutNotRounded)
{
    EXPECT_EQ(HsvToRgb({30, 0.5f, 0.75f}), (Colour{191, 143, 95})); // 191.25, 143.25, 95.5
    EXPECT_EQ(HsvToRgb({-90, 1, 1}), HsvToRgb({270, 1, 1}));
    EXPECT_EQ(HsvToRgb({-1e-9f, 1, 1}), (Colour{255, 0, 0}));
    EXPECT_EQ(HsvToRgb({123, 0, 0.5f}), (Colour{127, 127, 127}));
}
