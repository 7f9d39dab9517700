#pragma once
// Untextured shapes in screen units, and the colours of the livery editor's palette.

#include "ui/Draw2D.h"

/// How the ends of a bar or sprite are cut. Every slant leans the same way, its top more to the right.
enum EndFlag : uint32_t
{
    LeftCutIn = 0x1,
    LeftReachOut = 0x2,
    LeftStraddle = 0x4,
    RightCutIn = 0x8,
    RightReachOut = 0x10,
    RightStraddle = 0x20,
};
/// Sideways for each unit of height.
constexpr float SlantSlope = 0.54980874f;
/// Moves the corners of a box (top left, top right, bottom right, bottom left) as the flags say.
void SlantCorners(Point2 (&corners)[4], uint32_t endFlags);

/// Colour `a` up to the fraction `fill`, then a gradient from `a` to `b`.
void DrawSlantedBar(const Box2& box, const Colour& a, const Colour& b, float fill = 0, uint32_t endFlags = 0);
inline void DrawRectangle(const Box2& box, const Colour& colour)
{
    DrawSlantedBar(box, colour, colour);
}
/// Four strips just outside the box.
void DrawBoxOutline(const Box2& box, const Colour& colour, float thickness);
/// A bar whose gradient stays in place when it is clipped.
void DrawGradientBar(const Box2& box, const Box2& clip, const Colour& left, const Colour& right, float fill);

enum RoundedBoxFlag : uint32_t
{
    SquareLeft = 0x1,
    SquareRight = 0x2
};
void DrawRoundedBox(const Box2& box, const Colour& colour, uint32_t flags = 0);
/// A thin rounded frame around a palette's cell.
void DrawRoundedOutline(const Box2& box, const Colour& colour, const Colour& outer, const Colour& inner);

// Lines. `closed` joins the last point to the first. At most 512 points.

constexpr int MaxLinePoints = 512;
void DrawThickPolyline(std::span<const Point2> points, float halfWidth, const Colour& colour,
                       bool closed = false);
void DrawThickLine(const Point2& a, const Point2& b, float halfWidth, const Colour& colour);
/// With a soft edge on both sides: the minus side lies to the left of the line's direction on the screen.
struct OutlineStyle
{
    float halfWidth = 0, outlineWidth = 0;
    Colour colour, minusSide, plusSide;
};
void DrawOutlinedPolyline(std::span<const Point2> points, const OutlineStyle& style, bool closed = false);
void DrawOutlinedLine(const Point2& a, const Point2& b, const OutlineStyle& style);

// Clipping. An edge of the clip box on the screen's own edge never clips. False: nothing is left.

bool ClipRect(Box2& box, const Box2& clip);
bool ClipQuadWithUV(Box2& box, Box2& places, const Box2& clip);

// Colours

Colour ColorScaleAlpha(const Colour& colour, float factor);
/// `a` at t = 1, `b` at t = 0.
Colour LerpColor(const Colour& a, const Colour& b, float t);

constexpr int PaletteRows = 10, PaletteColumns = 16;
Colour PaletteColor(int row, int column);
Colour PickRandomPaletteColor();
void FindNearestPaletteColor(const Colour& colour, int& row, int& column);
void DrawColorPalette(const Point2& topLeft, float size, int selectedRow, int selectedColumn);
