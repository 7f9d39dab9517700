// The country around, which nobody has to describe: hedges between fields, straw, woods on the hills far away, and long
// grass at the foot of the barriers.

#include "Scenery.h"
#include "Trees.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

/// A dense edge of a wood above, 40 metres long, and 12 metres of a hedge below.
Picture MakeWoodPictures(const Picture& plants)
{
    constexpr int width = 512, wood = 192, hedge = 64;
    Picture picture(width, wood + hedge, {Hex(0x44562C), 0});
    const auto stamp =
        [&](int column, int row, float x, float foot, float size, float shade, int top, int bottom)
    {
        for (int dy = 0; dy < int(size); ++dy)
            for (int dx = 0; dx < int(size); ++dx)
            {
                const int px = int(x - size / 2) + dx, py = int(foot - size) + dy;
                const Pixel& from = plants.At(column * 256 + int(float(dx) * 256 / size),
                                              row * 256 + int(float(dy) * 256 / size));
                if (px < 0 || px >= width || py < top || py >= bottom || from.alpha < 0.5f)
                    continue;
                picture.At(px, py) = {from.colour * shade, 1};
            }
    };
    for (int line = 0; line < 3; ++line) // the far ones first, in the shade of the others
        for (int i = 0; i < 13; ++i)
        {
            const int seed = i + 20 * line;
            const float size = (145 + 40 * Chance(seed, 1, 130)) * (1 - 0.08f * float(2 - line));
            stamp(seed % 4, seed / 4 % 2, 40 + 36 * float(i) + 14 * Chance(seed, 2, 130), wood - 1, size,
                  0.62f + 0.19f * float(line), 0, wood);
        }
    for (int i = 0; i < 90; ++i) // undergrowth closes the gaps between the trunks
    {
        const float x = 26 + 460 * Chance(i, 3, 130), high = 14 + 34 * Chance(i, 4, 130);
        for (float y = 0; y < high; y += 5)
            picture.Dot(x + 9 * (Chance(i, int(y), 131) - 0.5f), wood - 2 - y, 7,
                        Mix(Hex(0x2B3A1E), Hex(0x55693A), y / 48 * Chance(i, 5, 130)));
    }
    for (int i = 0; i < 420; ++i)
    {
        const float x = 12 + 488 * Chance(i, 6, 130), up = Chance(i, 7, 130),
                    high = 44 + 9 * Noise(x / 40, 0.5, 132);
        picture.Dot(x, wood + hedge - 2 - up * high, 5 + 3 * Chance(i, 8, 130),
                    Mix(Hex(0x34461F), Mix(Hex(0x70863F), Hex(0x98A05A), Chance(i, 9, 130)), up));
    }
    return picture;
}

void Scenery::BuildCountry()
{
    Vector3 low{1e9f, 0, 1e9f}, high = -low;
    for (int i = 0; i < land.course.Count(); ++i)
        for (const int axis : {0, 2})
        {
            low[axis] = std::min(low[axis], land.course[i].place[axis]);
            high[axis] = std::max(high[axis], land.course[i].place[axis]);
        }
    constexpr float around = 1500, step = 46;
    for (float x = low.x - around; x < high.x + around; x += step)
        for (float z = low.z - around; z < high.z + around; z += step)
        {
            const int seed = int(x) * 31 + int(z);
            Vector3 place{x + 30 * (Chance(seed, 1, 133) - 0.5f), 0, z + 30 * (Chance(seed, 2, 133) - 0.5f)};
            // More woods the higher the land is.
            const float wooded = Noise(place.x / 210, place.z / 210, 134) +
                                 float(SmoothStep(18, 60, land.NaturalHeight(place))) * 0.5f;
            const double road = land.course.Find(place).distance;
            if (road < 330 || wooded < 0.12f || land.FromSea(place) < 90)
                continue;
            place.y = float(land.Height(place)) - 1.5f;
            const float size = 0.85f + 0.35f * Chance(seed, 3, 133);
            AddCard("woods", place, 52 * size, 17 * size, {0.01f, 0.004f}, {0.99f, 0.745f}, AllLevels);
        }

    // Hedges follow the borders of the fields near the road.
    constexpr float gap = 11, seen = 300;
    for (float x = low.x - seen; x < high.x + seen; x += gap)
        for (float z = low.z - seen; z < high.z + seen; z += gap)
        {
            const int field = land.Field({x, 0, z}), east = land.Field({x + gap, 0, z}),
                      north = land.Field({x, 0, z + gap}), seed = int(x) * 37 + int(z);
            Vector3 place{x, 0, z};
            const bool isBorder = field != east || field != north;
            const bool isStraw =
                !isBorder && int(Chance(field, 0, 16) * 4.99f) % 3 == 0 && Chance(seed, 4, 135) < 0.04f;
            if (!isBorder && !isStraw)
                continue;
            const double road = land.course.Find(place).distance;
            if (road < 55 || road > seen || land.FromSea(place) < 60 || !IsFree(place, 5))
                continue;
            place.y = float(land.Height(place));
            if (isStraw)
                AddBale(place, seed);
            else if (Chance(field + east + north, 1, 135) < 0.55f)
                AddHedge(place, field != east ? Vector3{0, 0, gap} : Vector3{gap, 0, 0}, seed);
        }
}

/// A row of bushes: one long card would turn with whoever looks at it from the air.
void Scenery::AddHedge(const Vector3& middle, const Vector3& way, int seed)
{
    constexpr int bushes = 4;
    for (int i = 0; i < bushes; ++i)
    {
        const int number = seed * bushes + i;
        const Vector3 place = middle + way * ((float(i) + 0.3f * Chance(number, 1, 139)) / bushes - 0.5f);
        const float high = 2.0f + 1.2f * Chance(number, 2, 139);
        const float kind = float(number & 1);
        AddCard("plants", {place.x, float(land.Height(place)) - 0.25f, place.z}, 1.7f * high, high,
                {(kind + 0.01f) / 4, 0.505f}, {(kind + 0.99f) / 4, 0.748f}, AllLevels,
                Tint{0.78f, 0.84f, 0.7f} * (0.9f + 0.2f * Chance(number, 3, 139)));
    }
}

/// Straw, rolled up.
void Scenery::AddBale(const Vector3& place, int seed)
{
    const float angle = Chance(seed, 1, 136) * 6.28f;
    const Vector3 way{std::cos(angle), 0, std::sin(angle)}, middle = place + Vector3{0, 0.7f, 0};
    Shape& bale = scene.Add("plain", Layer::Opaque, Near | Middle);
    const int sides = 8;
    AddPost(bale, middle - way * 0.65f, middle + way * 0.65f, 0.75f, 0.75f, sides, Hex(0xD9BC78));
    AddPost(bale, middle - way * 0.6f, middle - way * 0.65f, 0.75f, 0.75f, sides, Hex(0xC7A866));
}

/// Where no mower gets: at the foot of rails and cushions.
void Scenery::BuildEdgeGrass()
{
    for (const Side side : {Side::Left, Side::Right})
        for (double along = 0; along < land.course.Length(); along += 1.3)
        {
            const int seed = int(along * 10) + int(side);
            const Margin margin = land.roadside.At(along, side);
            if (margin.pits > 0 || Chance(seed, 1, 137) < 0.25f ||
                Noise(along / 30, int(side) * 3.5, 138) < -0.25)
                continue;
            const double away =
                margin.barrier + (Chance(seed, 2, 137) < 0.5f ? -0.5 : 0.7) + 0.25 * Chance(seed, 3, 137);
            const Vector3 foot = Beside(along, side, away).origin - Vector3{0, 0.05f, 0};
            const float size = 0.28f + 0.4f * Chance(seed, 4, 137);
            AddCard("plants", foot, 1.5f * size, size, {(2.01f + float(seed & 1)) / 4, 0.505f},
                    {(2.99f + float(seed & 1)) / 4, 0.748f}, Near,
                    Tint{0.52f, 0.61f, 0.37f} * (0.85f + 0.3f * Chance(seed, 5, 137)));
        }
}
