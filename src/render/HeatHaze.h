#pragma once
// Hot air: a picture shakes around its horizon, and some of the previous frame stays in it.

#include "render/Batch.h"

#include <array>

struct HeatHaze
{
    float strength = 0; ///< 0: none
    float horizon = 0;  ///< where it is strongest, from 0 at the top of the picture to 1 at the bottom
    float focus = 0;    ///< how fast it fades away from there; 8 leaves an eighth of the picture on each side
};

/// A rectangle of the screen under up to three textures: top left, top right, bottom right, bottom left.
using ScreenQuad = std::array<BatchVertex40, 4>;
using ScreenQuadFunction = void (*)(const ScreenQuad& quad);

/// Into the batch, with one, two or three textures.
void DrawScreenQuad(const ScreenQuad& quad);
void DrawScreenQuad2(const ScreenQuad& quad);
void DrawScreenQuad3(const ScreenQuad& quad);

/// Gives the rectangle to `draw`, in many small pieces where the air is hot. The first texture shakes, the
/// second one when "display/haze/prev_frame" is on.
void DrawThroughHaze(const HeatHaze& haze, const ScreenQuad& quad, ScreenQuadFunction draw);
