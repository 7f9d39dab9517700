#pragma once
// How a player's rider and bike look: styles, colours and decals. The record is copied whole between the
// editor, profiles, races, ghosts, replays and network players, and is stored as it lies in memory.

#include "core/Colour.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

/// One decal of the player's own making. Lengths are in 1/256 of the logo canvas.
struct LogoLayer
{
    enum Kind : uint8_t
    {
        Empty,
        Text,
        Rectangle,
        Circle,
        HalfCircle,
        Triangle,
        Picture,
        Emblem, ///< the layers of RiderAppearance::riderEmblem in its place
        KindMask = 0x3F,
        MirrorUpDown = 0x40,
        MirrorLeftRight = 0x80
    };

    uint8_t red = 255, green = 255, blue = 255;
    uint8_t picture = 0; ///< number of the logo, for Picture
    uint8_t width = 64, height = 64;
    uint8_t rotation = 0;                          ///< in 1/256 of a turn
    int8_t shearX = 0, shearY = 0;                 ///< x gains -shearX/128 of y, y gains -shearY/128 of x
    int8_t x = 0, y = 0;                           ///< from the middle of the canvas
    uint8_t kind = Empty;                          ///< with the mirror flags
    char text[8] = {'T', 'a', 'r', 'v', 'e', 'x'}; ///< not terminated when all eight are used

    std::string GetText() const;
    /// Keeps the first eight characters.
    void SetText(std::string_view newText);
};
static_assert(sizeof(LogoLayer) == 20);

struct RiderAppearance
{
    static constexpr Colour red{255, 0, 10, 255}, white{255, 255, 255, 255}, blue{0, 130, 195, 255};

    uint32_t riderStyle = 0; ///< number of the rider livery
    uint32_t helmet = 0;     ///< number of the helmet
    uint32_t bikeStyle = 0;  ///< number of the design among those of the bike's livery, 0 to 8
    std::array<Colour, 3> bikeColours{red, white, blue};
    std::array<Colour, 3> riderColours{red, white, blue};
    std::array<LogoLayer, 8> bikeLogos;       ///< on both sides of the bike
    std::array<LogoLayer, 8> riderFrontLogos; ///< on the leathers
    std::array<LogoLayer, 8> riderBackLogos;
    std::array<LogoLayer, 8> riderEmblem; ///< the rider's own logo, shown by layers of kind Emblem

    /// Puts what came from a file or from another machine into its ranges.
    void Check();
};
static_assert(sizeof(RiderAppearance) == 676);
