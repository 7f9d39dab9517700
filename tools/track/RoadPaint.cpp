#include "RoadPaint.h"

#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

/// Above the ground: resurfaced patches, paint, tyre marks over both, and letters on grass.
constexpr float repairLift = 0.021f, paintLift = 0.026f, markLift = 0.031f, besideLift = 0.07f;

SceneVertex RoadPaint::Corner(const RoadPoint& point, const CrossSection& cut, int sector,
                              const TexturePoint& texture, float lift) const
{
    SceneVertex corner;
    corner.place = cut.At(point.right) + Vector3{0, lift, 0};
    corner.normal = {0, 1, 0};
    corner.texture = texture;
    corner.light = {cut.LightTexel(point.right) / lightMapSize, land.LightRow(point.along, sector)};
    return corner;
}

Shape& RoadPaint::ShapeOf(const char* material, int sector, uint8_t levels)
{
    Shape*& shape = shapes[{material, sector, levels}];
    if (!shape)
    {
        shape = &scene.Add(material, Layer::Alpha, levels);
        shape->lighting = Lighting::Map;
        shape->casts = false;
        shape->sector = sector;
    }
    return *shape;
}

void RoadPaint::AddLine(const Line& line, float lift)
{
    const auto& [way, width, low, high] = line;
    for (size_t i = 0; i + 1 < way.size(); ++i)
    {
        const int sector = land.SectorOf((way[i].along + way[i + 1].along) / 2);
        SceneVertex corners[4];
        for (int end = 0; end < 2; ++end)
        {
            // Square to the line's own direction, so that it keeps its width wherever it leads.
            const size_t at = i + size_t(end);
            const RoadPoint &before = way[at ? at - 1 : 0], &after = way[std::min(at + 1, way.size() - 1)];
            const double ahead = after.along - before.along, aside = after.right - before.right,
                         length = std::hypot(ahead, aside);
            const float part = float(at) / float(way.size() - 1), v = low.v + (high.v - low.v) * part;
            for (const int side : {-1, 1})
            {
                const RoadPoint edge{way[at].along - side * width / 2 * aside / length,
                                     way[at].right + side * width / 2 * ahead / length};
                corners[end == 0 ? (side < 0 ? 0 : 3) : (side < 0 ? 1 : 2)] =
                    Corner(edge, land.Cut(edge.along), sector, {side < 0 ? low.u : high.u, v}, lift);
            }
        }
        ShapeOf("marks", sector, Near).Quad(corners[0], corners[1], corners[2], corners[3]);
    }
}

/// Whether the boxes around them overlap.
bool RoadPaint::Meet(const Line& a, const Line& b) const
{
    struct Box
    {
        RoadPoint middle, half;
    };
    const auto around = [](const Line& line)
    {
        RoadPoint from = line.way[0], to = from;
        for (const RoadPoint& point : line.way)
        {
            from = {std::min(from.along, point.along), std::min(from.right, point.right)};
            to = {std::max(to.along, point.along), std::max(to.right, point.right)};
        }
        return Box{{(from.along + to.along) / 2, (from.right + to.right) / 2},
                   {(to.along - from.along + line.width) / 2, (to.right - from.right + line.width) / 2}};
    };
    const Box first = around(a), second = around(b);
    return std::fabs(std::remainder(first.middle.along - second.middle.along, land.course.Length())) <
               first.half.along + second.half.along &&
           std::fabs(first.middle.right - second.middle.right) < first.half.right + second.half.right;
}

void RoadPaint::AddLines(std::vector<Line> lines)
{
    constexpr float layer = 0.0005f;
    for (float lift = markLift; !lines.empty(); lift += layer)
    {
        std::vector<Line> here, above;
        for (Line& line : lines)
        {
            const bool isFree =
                std::none_of(here.begin(), here.end(), [&](const Line& other) { return Meet(line, other); });
            (isFree ? here : above).push_back(std::move(line));
        }
        for (const Line& line : here)
            AddLine(line, lift);
        lines = std::move(above);
    }
}

void RoadPaint::AddPatch(const char* material, RoadPoint from, RoadPoint to, TexturePoint topLeft,
                         TexturePoint bottomRight, uint8_t levels, const Tint& tint)
{
    // The road is flat from side to side, but not the ground beside it.
    const bool isBeside = std::max(-from.right, to.right) > land.course.At(from.along).width / 2;
    const float lift = isBeside ? besideLift : std::string_view(material) == "marks" ? repairLift : paintLift;
    const double longest = isBeside ? 2 : 4, widest = isBeside ? 0.8 : 5;
    const int rows = std::max(int(std::ceil((to.along - from.along) / longest)), 1),
              columns = std::max(int(std::ceil((to.right - from.right) / widest)), 1);
    for (int row = 0; row < rows; ++row)
    {
        const double ends[] = {from.along + (to.along - from.along) * row / rows,
                               from.along + (to.along - from.along) * (row + 1) / rows};
        const CrossSection cuts[] = {land.Cut(ends[0]), land.Cut(ends[1])};
        const int sector = land.SectorOf((ends[0] + ends[1]) / 2);
        for (int column = 0; column < columns; ++column)
        {
            SceneVertex corners[4];
            for (int k = 0; k < 4; ++k)
            {
                const int ahead = k == 1 || k == 2, aside = k >= 2;
                const double across = double(column + aside) / columns, along = double(row + ahead) / rows;
                corners[k] =
                    Corner({ends[ahead], from.right + (to.right - from.right) * across}, cuts[ahead], sector,
                           {topLeft.u + (bottomRight.u - topLeft.u) * float(across),
                            bottomRight.v + (topLeft.v - bottomRight.v) * float(along)},
                           lift);
                corners[k].tint = tint;
            }
            ShapeOf(material, sector, levels).Quad(corners[0], corners[1], corners[2], corners[3]);
        }
    }
}

void RoadPaint::AddTriangle(const char* material, const std::array<RoadPoint, 3>& corners, uint8_t levels)
{
    const int sector = land.SectorOf(corners[0].along);
    Shape& shape = ShapeOf(material, sector, levels);
    int numbers[3];
    for (int i = 0; i < 3; ++i)
        numbers[i] =
            shape.Add(Corner(corners[i], land.Cut(corners[i].along), sector,
                             {float(corners[i].right / 2), float(-corners[i].along / 2)}, paintLift));
    shape.Triangle(numbers[0], numbers[1], numbers[2]);
}

// What every road has

/// Columns and fields of MakeMarks()
constexpr TexturePoint tyre[2][2] = {{{0.002f, 0}, {0.123f, 1}}, {{0.127f, 0}, {0.248f, 1}}};
constexpr TexturePoint seal[2] = {{0.252f, 0}, {0.373f, 1}}, joint[2] = {{0.377f, 0}, {0.498f, 1}};
constexpr TexturePoint repair[2] = {{0.505f, 0.005f}, {0.995f, 0.495f}},
                       stain[2] = {{0.505f, 0.505f}, {0.995f, 0.995f}};

/// Of single tyres: braking leaves the most, then thrust out of slow corners.
static void AddTyreMarks(std::vector<RoadPaint::Line>& lines, const Land& land, const RacingLine& line)
{
    const auto add = [&](int seed, double from, double length, double beside, double drift)
    {
        std::vector<RoadPoint> way;
        for (double at = 0;;)
        {
            const double along = from + at, room = land.course.At(along).width / 2 - 0.5,
                         right = line.At(along).right + beside + drift * at / length;
            // Whoever would leave the road rode further inside: not all of them along its very edge.
            way.push_back({along, right - std::copysign(2 * std::max(std::fabs(right) - room, 0.0), right)});
            if (at >= length)
                break;
            at = std::min(
                at + std::clamp(std::sqrt(0.2 / std::max(std::fabs(line.At(along).bend), 1e-4)), 1.2, 6.0),
                length);
        }
        const auto& picture = tyre[Chance(seed, 6, 90) < 0.3f];
        lines.push_back({way, 0.13 + 0.08 * Chance(seed, 7, 90), picture[0], picture[1]});
    };
    for (double along = 0; along < land.course.Length(); along += 2)
    {
        const double effort = line.At(along).effort;
        const double likely = effort < -4 ? 0.42 : effort > 4.5 ? 0.17 : 0.03;
        const int seed = int(along * 4);
        if (Chance(seed, 0, 90) < likely)
            add(seed, along, 9 + 34 * Chance(seed, 1, 90),
                3.2 * (Chance(seed, 2, 90) + Chance(seed, 3, 90) - 1), 0.8 * (Chance(seed, 4, 90) - 0.5));
    }
    // Where wheels spun at the start.
    for (int i = 0; i < 2 * gridPlaces; ++i)
    {
        const double from = land.start - gridFirst - gridGap * (i / 2) - 1.2 + 0.6 * Chance(i, 1, 100);
        add(i, from, 7 + 12 * Chance(i, 3, 100),
            GridSide(i / 2) + 0.3 * (Chance(i, 2, 100) - 0.5) - line.At(from).right,
            0.4 * (Chance(i, 4, 100) - 0.5));
    }
}

/// Seams that opened and were filled with tar, joints across the road, and patches that were resurfaced.
static void AddRepairs(RoadPaint& paint, std::vector<RoadPaint::Line>& lines, const Land& land)
{
    for (double along = 15; along < land.course.Length() - 60; along += 21)
    {
        const int seed = int(along);
        const double half = land.course.At(along).width / 2 - 0.6;
        const float kind = Chance(seed, 1, 92);
        std::vector<RoadPoint> way;
        if (kind < 0.14f)
        {
            // Along one of the seams between the lanes.
            const double seam = 0.4 + 4.2 * (int(Chance(seed, 2, 92) * 3) - 1),
                         length = 12 + 30 * Chance(seed, 3, 92);
            for (double at = 0; at <= length; at += 2)
                way.push_back({along + at, seam + 0.11 * Noise((along + at) / 5, seed, 93)});
            lines.push_back({way, 0.06, seal[0], {seal[1].u, float(length / 12)}});
        }
        else if (kind < 0.45f)
        {
            for (int i = 0; i <= 8; ++i)
                way.push_back({along + 0.12 * Noise(i * 0.9, seed, 94), half * (i / 4.0 - 1)});
            lines.push_back({way, 0.07, joint[0], {joint[1].u, 1}});
        }
        else if (kind < 0.62f)
        {
            const double wide = Chance(seed, 4, 92) < 0.4f ? 4.2 : 2 + 1.5 * Chance(seed, 5, 92),
                         from = std::max(0.4 + 4.2 * (int(Chance(seed, 6, 92) * 3) - 1), -half);
            paint.AddPatch("marks", {along, from},
                           {along + 5 + 16 * Chance(seed, 7, 92), std::min(from + wide, half)}, repair[0],
                           repair[1], Near | Middle);
        }
    }
    for (int i = 0; i < gridPlaces; ++i)
        if (Chance(i, 1, 95) < 0.7f)
        {
            const double along = land.start - gridFirst - gridGap * i - 1 - Chance(i, 2, 95),
                         size = 0.5 + 0.5 * Chance(i, 3, 95),
                         right = GridSide(i) + 0.3 * (Chance(i, 4, 95) - 0.5);
            paint.AddPatch("marks", {along - size, right - size / 2}, {along + size, right + size / 2},
                           stain[0], stain[1], Near);
        }
}

void Scenery::BuildRoadPaint()
{
    RoadPaint paint(land, scene);
    std::vector<RoadPaint::Line> lines;
    AddRepairs(paint, lines, land);
    AddTyreMarks(lines, land, line);
    paint.AddLines(std::move(lines));
    for (const Thing& thing : circuit.things)
        if (thing.kind == "letters")
        {
            // Beside the road, stretched so that oncoming riders can read them.
            const double along = From(thing), wide = thing.Number("wide", 6),
                         near = land.course.At(along).width / 2 + thing.Number("away", 1.3),
                         first = thing.side == Side::Left ? -near - wide : near;
            const int row = int(thing.Number("board", 0));
            paint.AddPatch("signs", {along, first}, {along + 0.6 * wide, first + wide},
                           {0, (float(row) + 0.02f) / 8}, {1, (float(row) + 0.98f) / 8}, Near | Middle);
        }
}
