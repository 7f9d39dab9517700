#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr float rowDepth = 0.82f, rowRise = 0.44f; ///< of the steps
constexpr float frontWall = 1.5f;                  ///< height of the first row
constexpr float peopleRepeat = 10.4f;              ///< metres that the picture of a row shows
constexpr float peopleTop = 1 / 64.0f;             ///< the picture repeats: above it come shoes
constexpr double bayLength = 9;                    ///< from mast to mast

/// A stand in bays. Frames lead along it, x away from the road.
struct Stand
{
    Scene& scene;
    const Livery& livery;
    const int rows;
    const float top = frontWall + rowRise * float(rows), back = rowDepth * float(rows) + 1.6f;
    const float roofHeight = top + 3.4f;

    void AddTerrace(const std::vector<Frame>& way);
    void AddPeople(const std::vector<Frame>& way, double along);
    void AddRoof(const std::vector<Frame>& way);
    void AddCheek(const Frame& frame, bool atEnd);
};
}

/// Front wall, steps, a walkway behind them and the outer wall with its stripe.
void Stand::AddTerrace(const std::vector<Frame>& way)
{
    const Tint &main = livery.main, &light = livery.light;
    const float low = 0.33f * top, high = 0.45f * top, out = back + 0.2f;
    const Tint white = light * 0.8f; // it faces the sun, and would burn out
    AddSweep(scene.Add("concrete"), way,
             {{0, -1.5f, main},
              {0, frontWall - 0.25f, main},
              {0, frontWall - 0.25f, white},
              {0, frontWall + 0.9f, white},
              {0.12f, frontWall + 0.9f, white},
              {0.12f, frontWall, concrete}},
             4);
    Shape& shell = scene.Add("plain");
    AddSweep(shell, way, {{back - 1.5f, top, concrete}, {back, top, concrete}});
    AddSweep(shell, way,
             {{back, top, light},
              {back, top + 1.2f, light},
              {out, top + 1.2f, light},
              {out, high, light},
              {out, high, main},
              {out, low, main},
              {out, low, light},
              {out, -2, light}});

    std::vector<OutlinePoint> stair{{0.12f, frontWall, concrete * 0.92f}};
    for (int row = 1; row <= rows; ++row)
    {
        const float x = 0.12f + rowDepth * float(row), y = frontWall + rowRise * float(row);
        stair.push_back({x, y - rowRise, concrete * 0.92f});
        stair.push_back({x, y, concrete * 0.8f});
    }
    AddSweep(scene.Add("plain", Layer::Opaque, Near | Middle), way, stair);
}

/// Row by row, with the seats below them; from far away one picture of all.
void Stand::AddPeople(const std::vector<Frame>& way, double along)
{
    // Those who cheer for the same rider sit together.
    const Tint fans[] = {{},
                         Mix({}, livery.main * 1.9f, 0.25f),
                         {},
                         Mix({}, livery.accent * 1.25f, 0.28f),
                         Mix({}, livery.warning * 1.4f, 0.1f)};
    const Tint& block = fans[int(Chance(int(along / 27), 2, 32) * 4.99f)];
    const auto addStrip = [&](Shape& strip, const Vector3& low, const Vector3& high, float shift, float tall)
    {
        strip.casts = false;
        float run = 0;
        for (size_t i = 0; i < way.size(); ++i)
        {
            run += i ? Vec3Length(way[i].origin - way[i - 1].origin) : 0;
            for (const bool upper : {false, true})
                strip.Add({.place = way[i].Place(upper ? high : low),
                           .normal = Vec3Normalise(way[i].Way({-0.8f, 0.6f, 0})),
                           .texture = {(float(along) + run + shift) / peopleRepeat, upper ? peopleTop : tall},
                           .light = {},
                           .tint = block * 0.82f}); // or white shirts in the sun would burn out
            if (const int last = 2 * int(i); i)
                strip.Quad(last - 2, last - 1, last + 1, last);
        }
    };
    for (int row = 0; row < rows; ++row)
    {
        const float x = 0.12f + rowDepth * (float(row) + 0.62f), y = frontWall + rowRise * float(row);
        Shape& seats = scene.Add("seats", Layer::EmptySeats, Near | Middle);
        addStrip(seats, {x, y, 0}, {x, y + 0.9f, 0}, 0, 1);
        Shape& people = scene.Add("people", Layer::Crowd, Near | Middle);
        addStrip(people, {x, y, 0}, {x, y + 1.3f, 0}, Chance(row, int(along), 31) * peopleRepeat, 1);
        seats.lighting = people.lighting = Lighting::Foliage;
    }
    const float depth = rowDepth * float(rows), rise = rowRise * float(rows);
    addStrip(scene.Add("people far", Layer::Opaque, Far), {0.12f, frontWall + 0.45f, 0},
             {0.12f + depth, frontWall + 0.45f + rise, 0}, 0, float(rows) / 8);
}

/// A wing that hangs from a mast behind the stand.
void Stand::AddRoof(const std::vector<Frame>& way)
{
    constexpr float edge = 0.5f;
    const float middle = back * 0.5f, behind = back + 1.2f, over = roofHeight;
    const Tint &main = livery.main, &light = livery.light;
    Shape& roof = scene.Add("plain");
    AddSweep(roof, way,
             {{behind, over, light}, {middle, over + 0.75f, light, false}, {edge, over + 1.7f, light}});
    AddSweep(roof, way, {{edge, over + 1.25f, main}, {edge, over + 1.7f, main}});
    AddSweep(roof, way,
             {{edge, over + 1.25f, light},
              {middle, over + 0.4f, light, false},
              {behind, over - 0.3f, light},
              {behind, over, light}});

    // Purlins along the wing; ribs and masts at the joints of the bays.
    for (const float x : {middle, 0.5f * (middle + edge)})
    {
        const float y = over + 0.4f + 0.85f * (middle - x) / (middle - edge);
        AddSweep(scene.Add("plain", Layer::Opaque, Near | Middle), way,
                 {{x - 0.12f, y, steel},
                  {x - 0.12f, y - 0.22f, steel},
                  {x + 0.12f, y - 0.22f, steel},
                  {x + 0.12f, y, steel}});
    }
    Shape& mast = scene.Add("plain", Layer::Opaque, Near | Middle);
    const auto at = [&](float x, float y) { return way.front().Place({x, y, 0}); };
    AddPost(mast, at(behind, over - 0.4f), at(middle, over + 0.3f), 0.22f, 0.18f, 6, steel, false);
    AddPost(mast, at(middle, over + 0.3f), at(edge, over + 1.2f), 0.18f, 0.08f, 6, steel, false);
    AddPost(mast, at(back + 0.7f, 0), at(back + 0.7f, over + 2.6f), 0.16f, 0.11f, 6, steel);
    AddPost(mast, at(back + 0.7f, over + 2.5f), at(edge + 2.5f, over + 1.45f), 0.05f, 0.05f, 4, steel, false);
    AddPost(mast, at(back + 0.7f, over - 2.4f), at(middle, over + 0.2f), 0.11f, 0.09f, 5, steel, false);
}

/// Closes an end: concrete below a painted parapet.
void Stand::AddCheek(const Frame& frame, bool atEnd)
{
    Shape& cheek = scene.Add("plain");
    const auto addFace =
        [&](float x0, float x1, float low0, float low1, float high0, float high1, const Tint& tint)
    {
        const Vector3 a = frame.Place({x0, high0, 0}), b = frame.Place({x1, high1, 0}),
                      c = frame.Place({x1, low1, 0}), d = frame.Place({x0, low0, 0});
        const bool looksAhead = Dot(Cross(c - a, b - a), frame.ahead) > 0;
        looksAhead == atEnd ? AddFace(cheek, a, b, c, d, tint) : AddFace(cheek, b, a, d, c, tint);
    };
    const auto addWall = [&](float x0, float x1, float high0, float high1)
    {
        constexpr float painted = 1.1f;
        addFace(x0, x1, -1.5f, -1.5f, high0 - painted, high1 - painted, concrete * 0.8f);
        addFace(x0, x1, high0 - painted, high1 - painted, high0, high1, livery.main);
    };
    const auto parapet = [](int row) { return frontWall + 0.9f + rowRise * float(row); };
    const auto depth = [](int row) { return row ? 0.12f + rowDepth * float(row) : 0; };
    for (int row = 0; row < rows; row += 4)
    {
        const int next = std::min(row + 4, rows);
        addWall(depth(row), depth(next), parapet(row), parapet(next));
    }
    addWall(depth(rows), back + 0.2f, top + 1.2f, top + 1.2f);
}

/// "stand left from 130 to 420 rows 20": straight, unless "follow 1" bends it along the barrier.
void Scenery::BuildStand(const Thing& thing)
{
    const double from = From(thing), to = To(thing), middle = (from + to) / 2;
    const auto barrier = [&](double along) { return Away(thing, along, 5); };
    const bool follows = thing.Number("follow", 0) > 0;
    double furthest = 0; // a straight one stands clear of the barrier everywhere
    for (double along = from; along <= to; along += 5)
        furthest = std::max(furthest, barrier(along));
    const std::function<double(double)> away = [&](double along)
    { return follows ? barrier(along) : furthest; };
    const float floor = Beside(middle, thing.side, away(middle)).origin.y; // one for all bays

    Stand stand{scene, livery, int(thing.Number("rows", 16))};
    const int bays = std::max(int(std::lround((to - from) / bayLength)), 1);
    for (int i = 0; i < bays; ++i)
    {
        const double begin = from + (to - from) * i / bays, end = from + (to - from) * (i + 1) / bays;
        std::vector<Frame> way = Way(begin, end, thing.side, away, bayLength);
        for (Frame& frame : way)
            frame.origin.y = floor;
        stand.AddTerrace(way);
        stand.AddPeople(way, begin);
        if (thing.Number("roof", 1) > 0)
            stand.AddRoof(way);
        if (i == 0)
            stand.AddCheek(way.front(), false);
        if (i + 1 == bays)
            stand.AddCheek(way.back(), true);
    }
}

/// People who stand on a bank, in groups.
void Scenery::BuildSpectators(const Thing& thing)
{
    const int rows = int(thing.Number("rows", 4));
    for (int row = 0; row < rows; ++row)
        for (double along = From(thing); along < To(thing); along += 0.8)
        {
            const int seed = int(along * 5) + 7919 * row;
            if (Noise(along / 14, row * 0.7, 431) < -0.15 || Chance(seed, 2, 430) < 0.3f)
                continue;
            const double away = Away(thing, along, 4) + 1.8 * (row + Chance(seed, 3, 430));
            const Frame frame =
                Facing(along, thing.side, away).Turned(thing.side == Side::Left ? 1.0f : -1.0f);
            const float kind = Chance(seed, 4, 430);
            AddPerson(frame.origin, kind < 0.7f    ? Spectator + int(kind * 5.7f)
                                    : kind < 0.85f ? Guest
                                                   : LastGuest);
            // All come to races, some to qualifying. Pictures of crowds don't turn to the viewer, so they look towards
            // the riders.
            Shape& person = scene.shapes.back();
            person.layer = Chance(seed, 5, 430) < 0.35f ? Layer::Crowd : Layer::MoreCrowd;
            person.twoSided = true;
            for (SceneVertex& vertex : person.vertices)
                vertex.place += frame.right * std::exchange(vertex.sideways, 0.0f);
        }
}
