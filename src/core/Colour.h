#pragma once
// Colours of 8 bits a channel, as files, palettes and pictures hold them.

#include <cstdint>

struct Colour
{
    uint8_t red = 0, green = 0, blue = 0, alpha = 255;
    constexpr bool operator==(const Colour&) const = default;
};

struct HsvColour
{
    float hue = 0; ///< degrees
    float saturation = 0, value = 0;
};

HsvColour RgbToHsv(const Colour& colour);
/// Any hue will do; alpha becomes 255.
Colour HsvToRgb(const HsvColour& colour);
