#pragma once
// The 2D modes: what is being collected in the draw batch, and where it goes on the screen.

#include "core/Colour.h"
#include "render/Batch.h"

#include <span>

class Texture;

struct Point2
{
    float x = 0, y = 0;

    constexpr Point2 operator+(const Point2& p) const { return {x + p.x, y + p.y}; }
    constexpr Point2 operator-(const Point2& p) const { return {x - p.x, y - p.y}; }
    constexpr Point2 operator*(float s) const { return {x * s, y * s}; }
    constexpr bool operator==(const Point2&) const = default;
};

/// From its top left to its bottom right.
struct Box2
{
    Point2 min, max;
    constexpr float Width() const { return max.x - min.x; }
    constexpr float Height() const { return max.y - min.y; }
    constexpr bool operator==(const Box2&) const = default;
};

enum class Mode2D : uint8_t
{
    None,
    Flat,
    Textured
};

/// Units of the screen: x 0..1 and y 0..0.75, with more at the sides of a wide picture.
void SetUiProjection();
/// The same without the sides: the box is stretched over any picture.
void SetUiProjectionFixed();
/// Left and right end of the screen.
float ScreenLeft();
float ScreenRight();
/// Side by side, 1 or 3. The middle one shows what is drawn in these units.
int ScreenCount();
constexpr float ScreenBottom = 0.75f;

void Set2DMode(Mode2D mode);
/// Draws what is left and leaves 2D drawing.
void End2D();
/// Makes a mode current before a draw of its kind; false when Ui2DLock keeps another one.
bool Enter2DMode(Mode2D mode);

/// While set, draws of another mode than the current one are dropped.
extern bool Ui2DLock;
/// The depth of every vertex.
extern float Ui2DDepth;
/// Fades everything that is drawn.
extern float UiAlpha;

/// The texture of the quads that follow; null: none.
void Bind2DTexture(Texture* texture);

/// A colour for a vertex, with UiAlpha in its alpha.
uint32_t VertexColour(const Colour& colour);

/// The corners in the order top left, top right, bottom right, bottom left.
void DrawFlatQuad(const Point2 (&corners)[4], const uint32_t (&colours)[4]);
void DrawTexturedQuad(const Point2 (&corners)[4], const Point2 (&places)[4], const Colour& colour);
/// A strip over pairs of vertices.
void DrawPairStrip(std::span<const BatchVertex16> vertices);
