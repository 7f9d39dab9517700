#include "ui/Shapes.h"

#include "core/Random.h"
#include "core/TweakVariables.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <vector>

static FloatTweakVariable cornerCutIn{"ui/round_boxes/corner_cut_in", 0.01f, 0, 0.1f};
static IntTweakVariable cornerSegments{"ui/round_boxes/num_corner_segs", 6, 1, 23};

void SlantCorners(Point2 (&corners)[4], uint32_t flags)
{
    auto& [topLeft, topRight, bottomRight, bottomLeft] = corners;
    const float slant = (bottomLeft.y - topLeft.y) * SlantSlope;
    if (flags & LeftCutIn)
        topLeft.x += slant;
    else if (flags & LeftReachOut)
        bottomLeft.x -= slant;
    else if (flags & LeftStraddle)
        topLeft.x += slant / 2, bottomLeft.x -= slant / 2;

    if (flags & RightCutIn)
        bottomRight.x -= slant;
    else if (flags & RightReachOut)
        topRight.x += slant;
    else if (flags & RightStraddle)
        topRight.x += slant / 2, bottomRight.x -= slant / 2;
}

/// Colour a over the first part of a box with any ends, then from a to b.
static void DrawFilledCorners(const Point2 (&corners)[4], uint32_t a, uint32_t b, float fill)
{
    const auto& [topLeft, topRight, bottomRight, bottomLeft] = corners;
    const Point2 top = {topLeft.x + (topRight.x - topLeft.x) * fill, topLeft.y};
    const Point2 bottom = {bottomLeft.x + (bottomRight.x - bottomLeft.x) * fill, bottomLeft.y};
    if (fill > 0)
        DrawFlatQuad({topLeft, top, bottom, bottomLeft}, {a, a, a, a});
    if (fill < 1)
        DrawFlatQuad({top, topRight, bottomRight, bottom}, {a, b, b, a});
}

void DrawSlantedBar(const Box2& box, const Colour& a, const Colour& b, float fill, uint32_t endFlags)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    Point2 corners[4] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
    SlantCorners(corners, endFlags);
    DrawFilledCorners(corners, VertexColour(a), VertexColour(b), fill);
}

void DrawBoxOutline(const Box2& box, const Colour& colour, float t)
{
    const auto& [min, max] = box;
    DrawRectangle({{min.x - t, min.y - t}, {max.x + t, min.y}}, colour);
    DrawRectangle({{min.x - t, max.y}, {max.x + t, max.y + t}}, colour);
    DrawRectangle({{min.x - t, min.y}, {min.x, max.y}}, colour);
    DrawRectangle({{max.x, min.y}, {max.x + t, max.y}}, colour);
}

void DrawGradientBar(const Box2& box, const Box2& clip, const Colour& left, const Colour& right, float fill)
{
    Box2 part = box;
    if (!ClipRect(part, clip) || !Enter2DMode(Mode2D::Flat))
        return;
    const auto colourAt = [&](float x) { return LerpColor(right, left, (x - box.min.x) / box.Width()); };
    const Point2 corners[4] = {part.min, {part.max.x, part.min.y}, part.max, {part.min.x, part.max.y}};
    DrawFilledCorners(corners, VertexColour(colourAt(part.min.x)), VertexColour(colourAt(part.max.x)), fill);
}

void DrawRoundedBox(const Box2& box, const Colour& colour, uint32_t flags)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    const auto& [min, max] = box;
    const float c = cornerCutIn;
    const uint32_t packed = VertexColour(colour);
    const auto fill = [&](float x0, float y0, float x1, float y1) {
        DrawFlatQuad({{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}}, {packed, packed, packed, packed});
    };

    const float leftInset = flags & SquareLeft ? 0 : c, rightInset = flags & SquareRight ? 0 : c;
    fill(min.x + c, min.y, max.x - c, max.y);
    fill(min.x, min.y + leftInset, min.x + c, max.y - leftInset);
    fill(max.x - c, min.y + rightInset, max.x, max.y - rightInset);

    const struct
    {
        Point2 centre;
        float start; ///< degrees
        uint32_t squared;
    } corners[] = {{{min.x + c, min.y + c}, 0, SquareLeft},
                   {{min.x + c, max.y - c}, 270, SquareLeft},
                   {{max.x - c, min.y + c}, 90, SquareRight},
                   {{max.x - c, max.y - c}, 180, SquareRight}};
    const int segments = cornerSegments;
    for (const auto& corner : corners)
    {
        if (flags & corner.squared)
            continue;
        const auto vertex = [&](int i)
        {
            const float angle =
                (corner.start + 90.0f * float(i) / float(segments)) * std::numbers::pi_v<float> / 180;
            const Point2 p = corner.centre - Point2{std::cos(angle), std::sin(angle)} * c;
            return BatchVertex16{{p.x, p.y, Ui2DDepth}, packed};
        };
        for (int i = 0; i < segments; ++i)
            QueueColouredTriangle(
                {{{corner.centre.x, corner.centre.y, Ui2DDepth}, packed}, vertex(i), vertex(i + 1)});
    }
}

void DrawRoundedOutline(const Box2& box, const Colour& colour, const Colour& outer, const Colour& inner)
{
    constexpr float radius = 0.003f, diagonal = radius * 0.70710678f;
    const auto& [min, max] = box;
    const Point2 centres[4] = {{min.x + radius, min.y + radius},
                               {max.x - radius, min.y + radius},
                               {max.x - radius, max.y - radius},
                               {min.x + radius, max.y - radius}};
    const Point2 out[4][3] = {{{-radius, 0}, {-diagonal, -diagonal}, {0, -radius}},
                              {{0, -radius}, {diagonal, -diagonal}, {radius, 0}},
                              {{radius, 0}, {diagonal, diagonal}, {0, radius}},
                              {{0, radius}, {-diagonal, diagonal}, {-radius, 0}}};
    std::array<Point2, 12> points;
    for (int corner = 0; corner < 4; ++corner)
        for (int i = 0; i < 3; ++i)
            points[corner * 3 + i] = centres[corner] + out[corner][i];
    DrawOutlinedPolyline(points, {0.002f, 0.002f, colour, outer, inner}, true); // clockwise
}

/// The normal of the line at each point: that of the segment that leaves it. Repeated points keep the one before.
static std::vector<Point2> LineNormals(std::span<const Point2> points, bool closed)
{
    std::vector<Point2> normals(points.size());
    Point2 normal;
    for (size_t i = 0; i < points.size(); ++i)
    {
        const bool last = i + 1 == points.size();
        const Point2 along = points[last ? 0 : i + 1] - points[i];
        const float length = std::hypot(along.x, along.y);
        if ((!last || closed) && length > 0)
            normal = {-along.y / length, along.x / length};
        normals[i] = normal;
    }
    return normals;
}

/// One band along a line, from `near` to `far` normals away from it.
struct Band
{
    float near, far;
    Colour nearColour, farColour;
};

static void DrawBands(std::span<const Point2> points, std::span<const Band> bands, bool closed)
{
    const size_t count = points.size() + (closed ? 1 : 0);
    if (points.size() < 2 || count > MaxLinePoints || !Enter2DMode(Mode2D::Flat))
        return;
    const std::vector<Point2> normals = LineNormals(points, closed);
    std::vector<BatchVertex16> vertices(count * 2);
    for (const Band& band : bands)
    {
        const uint32_t near = VertexColour(band.nearColour), far = VertexColour(band.farColour);
        for (size_t i = 0; i < count; ++i)
        {
            const Point2 point = points[i % points.size()], normal = normals[i % points.size()];
            const Point2 a = point + normal * band.near, b = point + normal * band.far;
            vertices[i * 2] = {{a.x, a.y, Ui2DDepth}, near};
            vertices[i * 2 + 1] = {{b.x, b.y, Ui2DDepth}, far};
        }
        DrawPairStrip(vertices);
    }
}

void DrawThickPolyline(std::span<const Point2> points, float halfWidth, const Colour& colour, bool closed)
{
    const Band band[] = {{halfWidth, -halfWidth, colour, colour}};
    DrawBands(points, band, closed);
}

void DrawThickLine(const Point2& a, const Point2& b, float halfWidth, const Colour& colour)
{
    const Point2 points[] = {a, b};
    DrawThickPolyline(points, halfWidth, colour);
}

void DrawOutlinedPolyline(std::span<const Point2> points, const OutlineStyle& style, bool closed)
{
    const float w = style.halfWidth, edge = style.halfWidth + style.outlineWidth;
    const Band bands[] = {{w, -w, style.colour, style.colour},
                          {-w, -edge, style.colour, style.minusSide},
                          {edge, w, style.plusSide, style.colour}};
    DrawBands(points, bands, closed);
}

void DrawOutlinedLine(const Point2& a, const Point2& b, const OutlineStyle& style)
{
    const Point2 points[] = {a, b};
    DrawOutlinedPolyline(points, style);
}

/// Cuts one axis of a box and, in proportion, of its places in a texture.
static bool ClipAxis(float& min, float& max, float& placeMin, float& placeMax, float clipMin, float clipMax,
                     float screenMin, float screenMax)
{
    const float from = min, size = max - min, place = placeMin, places = placeMax - placeMin;
    if (clipMin > screenMin)
    {
        if (max <= clipMin)
            return false;
        if (min < clipMin)
            placeMin = place + (clipMin - from) / size * places, min = clipMin;
    }
    if (clipMax < screenMax)
    {
        if (from >= clipMax)
            return false;
        if (max > clipMax)
            placeMax = place + (clipMax - from) / size * places, max = clipMax;
    }
    return min < max;
}

bool ClipQuadWithUV(Box2& box, Box2& places, const Box2& clip)
{
    return ClipAxis(box.min.x, box.max.x, places.min.x, places.max.x, clip.min.x, clip.max.x, ScreenLeft(),
                    ScreenRight()) &&
           ClipAxis(box.min.y, box.max.y, places.min.y, places.max.y, clip.min.y, clip.max.y, 0,
                    ScreenBottom);
}

bool ClipRect(Box2& box, const Box2& clip)
{
    Box2 places;
    return ClipQuadWithUV(box, places, clip);
}

Colour ColorScaleAlpha(const Colour& colour, float factor)
{
    return {colour.red, colour.green, colour.blue,
            uint8_t(std::clamp(float(colour.alpha) * factor, 0.0f, 255.0f))};
}

Colour LerpColor(const Colour& a, const Colour& b, float t)
{
    t = std::clamp(t, 0.0f, 1.0f);
    const auto channel = [t](uint8_t x, uint8_t y) { return uint8_t(float(x) * t + float(y) * (1 - t)); };
    return {channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue),
            channel(a.alpha, b.alpha)};
}

Colour PaletteColor(int row, int column)
{
    if (column == PaletteColumns - 1)
        return HsvToRgb({0, 0, float(row) * 0.11111111f});
    const float hue = (float(column) * 0.0625f - 1) * 360 + 290;
    if (row > 5)
        return HsvToRgb({hue, 1 - float(row - 5) * 0.18181818f, 1});
    const float value = float(row + 1) * 0.16666667f * 0.75f + 0.25f;
    return HsvToRgb({hue, 1, value * value});
}

Colour PickRandomPaletteColor()
{
    NextRandom(globalRandomState);
    const int value = NextRandom(globalRandomState);
    return PaletteColor(value % PaletteRows, value % PaletteColumns);
}

void FindNearestPaletteColor(const Colour& colour, int& row, int& column)
{
    int best = 768;
    for (int r = 0; r < PaletteRows; ++r)
        for (int c = 0; c < PaletteColumns; ++c)
        {
            const Colour cell = PaletteColor(r, c);
            const int distance = std::abs(cell.red - colour.red) + std::abs(cell.green - colour.green) +
                                 std::abs(cell.blue - colour.blue);
            if (distance < best)
                best = distance, row = r, column = c;
        }
}

void DrawColorPalette(const Point2& topLeft, float size, int selectedRow, int selectedColumn)
{
    const float cell = size / PaletteColumns;
    const auto box = [&](int row, int column)
    {
        const Point2 corner = topLeft + Point2{float(column), float(row)} * cell;
        return Box2{corner, corner + Point2{cell, cell}};
    };
    for (int row = 0; row < PaletteRows; ++row)
        for (int column = 0; column < PaletteColumns; ++column)
            DrawRectangle(box(row, column), PaletteColor(row, column));
    DrawRoundedOutline(box(selectedRow, selectedColumn), {0, 0, 0, 100}, {255, 255, 0, 178},
                       {127, 127, 127, 255});
}
