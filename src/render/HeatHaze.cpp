#include "render/HeatHaze.h"

#include "core/Random.h"
#include "render/SceneSettings.h"

#include <algorithm>
#include <cmath>

constexpr int strips = 8, cells = 24; ///< of the grid, from top to bottom and from left to right

template <class Vertex>
static void AddCorners(const ScreenQuad& quad)
{
    Vertex corners[4];
    for (int i = 0; i < 4; ++i)
    {
        corners[i].position = quad[i].position;
        corners[i].colour = quad[i].colour;
        std::copy_n(quad[i].texture, std::size(corners[i].texture), corners[i].texture);
    }
    AddBatchQuad(corners);
}

void DrawScreenQuad(const ScreenQuad& quad)
{
    AddCorners<BatchVertex24>(quad);
}
void DrawScreenQuad2(const ScreenQuad& quad)
{
    AddCorners<BatchVertex32>(quad);
}
void DrawScreenQuad3(const ScreenQuad& quad)
{
    AddCorners<BatchVertex40>(quad);
}

static BatchVertex40 Mix(const BatchVertex40& a, const BatchVertex40& b, float share)
{
    BatchVertex40 mixed = a;
    mixed.position += (b.position - a.position) * share;
    for (int i = 0; i < 3; ++i)
    {
        mixed.texture[i].u += (b.texture[i].u - a.texture[i].u) * share;
        mixed.texture[i].v += (b.texture[i].v - a.texture[i].v) * share;
    }
    return mixed;
}

/// From -1 to 1. The game's own random numbers belong to the race.
static float NextShake()
{
    static uint64_t state = 1;
    return float((NextRandom(state) & 0xFF) - 128) / 128;
}

static void Shake(TexturePoint& place, float strength)
{
    place.u += NextShake() * scene.haze.wobbleX * strength;
    place.v += NextShake() * scene.haze.wobbleY * strength;
}

static void Heat(BatchVertex40& vertex, float strength)
{
    const int alpha = int(vertex.colour >> 24);
    const int left = std::clamp(int(255 - float(scene.haze.blur) * strength), 0, alpha);
    vertex.colour = (vertex.colour & 0xFFFFFF) | uint32_t(left) << 24;
    if (scene.haze.currentFrame)
        Shake(vertex.texture[0], strength);
    if (scene.haze.prevFrame)
        Shake(vertex.texture[1], strength);
}

struct GridRow
{
    std::array<BatchVertex40, cells + 1> vertices;
    bool isHot = false;
};

static GridRow MakeRow(const HeatHaze& haze, const ScreenQuad& quad, float down)
{
    const BatchVertex40 left = Mix(quad[0], quad[3], down), right = Mix(quad[1], quad[2], down);
    const float weight = std::max(0.0f, 1 - haze.focus * std::abs(down - haze.horizon));
    GridRow row{.vertices = {}, .isHot = weight > 0};
    for (int i = 0; i <= cells; ++i)
    {
        const float across = float(i) / cells;
        const float envelope = 1 - 2 * std::abs(across - 0.5f); // the edges stand still
        row.vertices[i] = Mix(left, right, across);
        if (row.isHot && envelope > 0)
            Heat(row.vertices[i], haze.strength * envelope * weight);
    }
    return row;
}

static void Darken(ScreenQuad& quad)
{
    for (BatchVertex40& corner : quad)
        corner.colour = (corner.colour & 0xFF000000) | (corner.colour >> 1 & 0x7F7F7F);
}

void DrawThroughHaze(const HeatHaze& haze, const ScreenQuad& quad, ScreenQuadFunction draw)
{
    if (haze.strength <= 0)
        return draw(quad);

    GridRow above = MakeRow(haze, quad, 0);
    for (int strip = 0; strip < strips; ++strip)
    {
        const GridRow below = MakeRow(haze, quad, float(strip + 1) / strips);
        const int step = above.isHot || below.isHot ? 1 : cells;
        for (int i = 0; i < cells; i += step)
        {
            ScreenQuad cell{above.vertices[i], above.vertices[i + step], below.vertices[i + step],
                            below.vertices[i]};
            if (scene.haze.showGrid && (strip + i) % 2)
                Darken(cell);
            draw(cell);
        }
        above = below;
    }
}
