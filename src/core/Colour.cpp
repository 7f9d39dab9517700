#include "core/Colour.h"

#include <algorithm>
#include <cmath>

HsvColour RgbToHsv(const Colour& colour)
{
    const float red = colour.red / 255.0f, green = colour.green / 255.0f, blue = colour.blue / 255.0f;
    const float maximum = std::max({red, green, blue});
    const float delta = maximum - std::min({red, green, blue});
    if (delta == 0)
        return {0, 0, maximum};

    float sixths;
    if (red == maximum)
        sixths = (green - blue) / delta;
    else if (green == maximum)
        sixths = (blue - red) / delta + 2;
    else
        sixths = (red - green) / delta + 4;
    return {sixths * 60 + (sixths < 0 ? 360 : 0), delta / maximum, maximum};
}

Colour HsvToRgb(const HsvColour& colour)
{
    const float saturation = colour.saturation;
    const auto value = uint8_t(colour.value * 255);
    if (saturation == 0)
        return {value, value, value};

    float hue = std::fmod(colour.hue, 360.0f);
    if (hue < 0)
        hue += 360;
    const float sixths = hue / 60;
    const int sector = int(sixths);
    const float fraction = sixths - float(sector);
    const auto low = uint8_t((1 - saturation) * value);
    const auto falling = uint8_t((1 - fraction * saturation) * value);
    const auto rising = uint8_t((1 - (1 - fraction) * saturation) * value);
    switch (sector)
    {
    case 1:
        return {falling, value, low};
    case 2:
        return {low, value, rising};
    case 3:
        return {low, falling, value};
    case 4:
        return {rising, low, value};
    case 5:
        return {value, low, falling};
    default: // 0, and 6 for a hue just below 0
        return {value, rising, low};
    }
}
