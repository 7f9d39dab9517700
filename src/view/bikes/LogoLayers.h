#pragma once
// Draws the decals that players make: eight layers of shapes, texts and pictures, one over the other. They lie on a
// square canvas, x and y from 0 to 1 downwards, which the current target shows.

#include "core/Maths.h"
#include "gamedata/RiderAppearance.h"
#include "view/bikes/LogoPictures.h"

#include <span>

/// What they are drawn on.
struct LogoSide
{
    Transform place;                   ///< of the canvas' middle, and how it is turned
    bool readsMirrored = false;        ///< texts are mirrored, so that the side's own mirror sets them right
    bool isOutline = false;            ///< only the edges of shapes, as the editor shows what is chosen
    Colour tint{255, 255, 255};        ///< of all layers; in an outline their colour
    std::span<const LogoLayer> emblem; ///< what layers of kind Emblem show
};

/// Bikes show their logos turned by quarters, and mirrored.
LogoSide MakeBikeLogoSide(int turns, bool isMirrored, bool isLeft);
LogoSide MakeRiderLogoSide();

void DrawLogoLayer(const LogoLayer& layer, const LogoSide& side, LogoPictures& pictures);
void DrawLogoLayers(std::span<const LogoLayer> layers, const LogoSide& side, LogoPictures& pictures);
