#pragma once
// How a player's rider and bike look: styles, colours and decals. The record is copied whole between the
// editor, profiles, races, ghosts, replays and network players, and is stored as it lies in memory.
//
// Its numbers may come from another machine, or from a version that has more to choose from. So they stay as they are,
// and whoever uses one checks that it exists: an unknown style, helmet or design counts as the first, an unknown
// picture or kind of decal shows nothing.

#include "core/Colour.h"

#include <array>
#include <cstdint>
#include <string>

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
    char text[8] = {'T', 'a', 'r', 'v', 'e', 'x'}; ///< Latin-1; not terminated when all eight are used

    std::string GetText() const;
    /// Keeps the first eight characters.
    void SetText(const std::string& newText);
};
static_assert(sizeof(LogoLayer) == 20);

using LogoLayers = std::array<LogoLayer, 8>; ///< one over the other

struct RiderAppearance
{
    static constexpr Colour red{255, 0, 10, 255}, white{255, 255, 255, 255}, blue{0, 130, 195, 255};

    uint32_t riderStyle = 0; ///< number of the rider livery
    uint32_t helmet = 0;     ///< number of the helmet
    uint32_t bikeStyle = 0;  ///< number of the design among those of the bike's livery, 0 to 8
    std::array<Colour, 3> bikeColours{red, white, blue};
    std::array<Colour, 3> riderColours{red, white, blue};
    LogoLayers bikeLogos;       ///< on both sides of the bike
    LogoLayers riderFrontLogos; ///< on the leathers
    LogoLayers riderBackLogos;
    LogoLayers riderEmblem; ///< the rider's own logo, shown by layers of kind Emblem
};
static_assert(sizeof(RiderAppearance) == 676);

/// Some of a look's logos: `look.*bank`.
using LogoBank = LogoLayers RiderAppearance::*;
