#pragma once
// A design in a player's colours. Designs are stored in blocks of 4 x 4 pixels with two colours each, whose hue is a
// place on a circle where the player's three colours stand; what lies between two of them is mixed.

#include "core/Colour.h"
#include "render/BikeSettings.h"
#include "render/SourceTexture.h"
#include "render/Texture.h"

#include <array>
#include <span>
#include <string_view>
#include <vector>

using LiveryColours = std::array<Colour, 3>;

/// The colours as the settings want them on bikes or riders.
LiveryColours TintColours(const LiveryColours& colours, const LiverySettings::Tint& tint);

/// A digit on a livery, in pixels of the largest level.
struct Digit
{
    const SourceTexture* picture = nullptr;
    int x = 0, y = 0, width = 0, height = 0;
    int turns = 0; ///< quarters
    bool isMirrored = false;
};

/// Where the digits of a number go that is centred on a place; `shift` is how many times everything is halved.
std::vector<Digit> LayOutNumber(std::string_view number, std::span<const SourceTexture> digits, int x, int y,
                                int turns, bool isMirrored, int shift);

/// Fills all levels of a texture that is as large as the design. Without colours the design keeps its own. Digits are
/// filled with the first colour and edged with the third.
void PaintDesign(Texture& texture, const SourceTexture& design, const LiveryColours* colours,
                 std::span<const Digit> digits = {});
