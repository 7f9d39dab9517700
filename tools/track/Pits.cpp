#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float bayWidth = 6.2f, depth = 15;           ///< of a garage
constexpr float doorHeight = 3.3f, floorHeight = 4.4f; ///< the lounges' floor
constexpr float ceiling = 8;
constexpr Tint teams[] = {Hex(0xC9281E), Hex(0x1D5FA8), Hex(0xE7A11A), Hex(0x2B7D4F),
                          Hex(0x3A3F46), Hex(0xE4E1D8), Hex(0x6B2C83), Hex(0xE86A1E)};
constexpr Tint plaster = Hex(0xE5E3DC), window = Hex(0x5D7C93);
}

// The pits: garages below, lounges above. x runs along the building, z towards the road.

static void AddGarage(Scene& scene, const Livery& livery, const Frame& frame, const Tint& team)
{
    constexpr float half = bayWidth / 2, open = half - 0.45f, high = doorHeight, deep = -8;
    const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
    Shape& shell = scene.Add("plain");
    AddBox(shell, frame, {-half, -0.5f, -0.6f}, {-open, high, 0}, livery.light, 0, 4);
    AddBox(shell, frame, {open, -0.5f, -0.6f}, {half, high, 0}, livery.light, 0, 4);
    AddClosedBox(shell, frame, {-half, high, -0.6f}, {half, floorHeight, 0.05f}, livery.light, 0, 3);
    AddBox(shell, frame, {-open + 0.3f, high + 0.22f, 0}, {open - 0.3f, floorHeight - 0.25f, 0.12f}, team,
           0.02f);
    // A tidy room with a coloured back wall.
    AddFace(shell, at(open, high, deep), at(-open, high, deep), at(-open, 0, deep), at(open, 0, deep),
            team * 0.9f, 4);
    AddFace(shell, at(-open, high, deep), at(-open, high, -0.3f), at(-open, 0, -0.3f), at(-open, 0, deep),
            plaster, 4);
    AddFace(shell, at(open, high, -0.3f), at(open, high, deep), at(open, 0, deep), at(open, 0, -0.3f),
            plaster, 4);
    AddFace(shell, at(open, 0.02f, deep), at(-open, 0.02f, deep), at(-open, 0.02f, -0.2f),
            at(open, 0.02f, -0.2f), Hex(0x8E9196), 4);
    AddFace(shell, at(open, high, -0.3f), at(-open, high, -0.3f), at(-open, high, deep), at(open, high, deep),
            livery.light, 4);
    Shape& things = scene.Add("plain", Layer::Opaque, Near);
    AddBox(things, frame, {-open + 0.3f, 0, -7.6f}, {-open + 1.9f, 1.0f, -6.9f}, team, 0.03f);
    AddBox(things, frame, {open - 2.2f, 0, -7.7f}, {open - 0.4f, 1.9f, -7.1f}, dark, 0.03f);
    AddBox(things, frame, {open - 0.8f, 0, -3.4f}, {open - 0.2f, 1.1f, -2.0f}, team * 0.9f, 0.03f);
}

/// Each team works in a box in front of its garage; bikes pass between two long lines.
static void PaintLane(Scene& scene, const Frame& frame)
{
    constexpr float half = bayWidth / 2, box = 4.6f, lane = 9.6f, wide = 0.12f, high = 0.012f;
    Shape& paint = scene.Add("plain", Layer::Opaque, Near | Middle);
    paint.casts = false;
    const auto line = [&](float left, float right, float back, float front)
    {
        const auto at = [&](float x, float z) { return frame.Place({x, high, z}); };
        AddFace(paint, at(right, back), at(left, back), at(left, front), at(right, front), Hex(0xF2F1EC), 4);
    };
    line(-half, half, box, box + wide);
    line(-half, half, lane, lane + wide);
    line(-half, -half + wide, 1.2f, box);
}

/// Behind glass, with a balcony under a roof that reaches out.
static void AddLounge(Scene& scene, const Livery& livery, const Frame& frame)
{
    constexpr float half = bayWidth / 2, low = floorHeight + 0.35f;
    const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
    Shape& shell = scene.Add("plain");
    AddClosedBox(shell, frame, {-half, floorHeight, 0.1f - depth}, {half, low, 1.1f}, livery.light, 0, 4);
    AddFace(shell, at(half, ceiling, -5), at(-half, ceiling, -5), at(-half, low, -5), at(half, low, -5),
            Hex(0xD9CDB6), 4);
    AddClosedBox(shell, frame, {-half, ceiling, -depth}, {half, ceiling + 0.5f, 2.4f}, livery.light, 0, 4);
    AddBox(shell, frame, {-half, ceiling + 0.08f, 2.4f}, {half, ceiling + 0.42f, 2.46f}, livery.main, 0, 4);
    const auto addBack = [&](Shape& shape, float from, float to, const Tint& tint)
    {
        AddFace(shape, at(-half, to, -depth), at(half, to, -depth), at(half, from, -depth),
                at(-half, from, -depth), tint, 4);
    };
    Shape& wall = scene.Add("concrete");
    const Tint white = livery.light * 0.8f; // it faces the sun, and would burn out
    addBack(wall, -1, low + 1, white);
    addBack(shell, low + 1, ceiling - 0.8f, window);
    addBack(wall, ceiling - 0.8f, ceiling, white);
    Shape& glass = scene.Add("glass", Layer::Glass);
    glass.casts = false;
    AddFace(glass, at(half, ceiling, -0.9f), at(-half, ceiling, -0.9f), at(-half, low, -0.9f),
            at(half, low, -0.9f), window, 8);
    for (const float x : {-half, 0.0f})
        AddBox(shell, frame, {x - 0.05f, low, -0.95f}, {x + 0.05f, ceiling, -0.78f}, livery.light);
    Shape& rail = scene.Add("plain", Layer::Opaque, Near | Middle);
    AddBox(rail, frame, {-half, low + 0.95f, 1.02f}, {half, low + 1.01f, 1.08f}, steel);
    for (float x = -half; x < half - 0.1f; x += bayWidth / 4)
        AddBox(rail, frame, {x, low, 1.03f}, {x + 0.05f, low + 0.95f, 1.07f}, steel);
}

static void AddControlTower(Scene& scene, const Livery& livery, const Frame& frame)
{
    Shape& shaft = scene.Add("plain");
    AddBox(shaft, frame, {-4.5f, -1, -4.5f}, {4.5f, 14, 4.5f}, livery.light, 0.15f, 4);
    AddBox(shaft, frame, {-1.2f, 1, 4.5f}, {1.2f, 13.2f, 4.62f}, livery.main, 0, 4);
    AddBox(shaft, frame, {-5.6f, 14, -5.6f}, {5.6f, 14.5f, 5.6f}, livery.light, 0.08f, 6);
    AddBox(scene.Add("glass", Layer::Glass), frame, {-5.2f, 14.5f, -5.2f}, {5.2f, 17.4f, 5.2f}, window, 0,
           12);
    for (float x = -5.2f; x < 5.3f; x += 2.6f)
        for (const float side : {-5.25f, 5.25f})
            for (const auto& [px, pz] : {std::pair(x, side), std::pair(side, x)})
                AddPost(shaft, frame.Place({px, 14.5f, pz}), frame.Place({px, 17.4f, pz}), 0.07f, 0.07f, 4,
                        livery.light, false);
    AddBox(shaft, frame, {-6.2f, 17.4f, -6.2f}, {6.2f, 18, 6.2f}, livery.light, 0.12f, 6);
    AddPost(shaft, frame.Place({0, 18, 0}), frame.Place({0, 25, 0}), 0.09f, 0.03f, 5, steel);
}

/// Where a team watches from the pit wall: a roof over three screens.
static void AddPitStand(Scene& scene, const Livery& livery, const Frame& frame, const Tint& team)
{
    Shape& stand = scene.Add("plain", Layer::Opaque, Near | Middle);
    AddBox(stand, frame, {-1.7f, 0, -0.9f}, {1.7f, 0.55f, 0.9f}, Hex(0x8E9196), 0.03f);
    AddClosedBox(stand, frame, {-1.7f, 2.5f, -1.0f}, {1.7f, 2.62f, 1.3f}, team, 0.03f);
    for (const float x : {-1.62f, 1.62f})
        AddPost(stand, frame.Place({x, 0.5f, -0.8f}), frame.Place({x, 2.5f, -0.8f}), 0.05f, 0.05f, 4, steel,
                false);
    AddBox(stand, frame, {-1.5f, 1.35f, 0.5f}, {1.5f, 1.45f, 0.95f}, livery.light, 0.02f);
    for (const float x : {-1.0f, 0.0f, 1.0f})
        AddBox(stand, frame, {x - 0.28f, 1.45f, 0.6f}, {x + 0.28f, 1.82f, 0.68f}, dark);
}

/// Nobody rides into the garages, nor past them into the paddock: rails lead to the building, `building` metres long,
/// from the barriers of the lanes in and out. Those begin a little behind the ends of the pit wall.
void Scenery::ClosePitLane(const Thing& thing, double building)
{
    const double reach = 3.5 * land.course.Step(), from = From(thing) - reach, to = To(thing) + reach;
    const double rails = (to - from - building) / 2;
    const auto edge = [&](double along)
    {
        constexpr double front = Roadside::pitWall + Roadside::pitLane + 0.5;
        const double before = along - from, behind = to - along;
        const double barrier = land.roadside.At(before < behind ? from : to, thing.side).barrier;
        return std::lerp(barrier, front, std::min(std::min(before, behind) / reach, 1.0));
    };
    AddWall("CrashBarrier", Way(from, to, thing.side, edge, 3), 1.6f);
    for (const double begin : {from, to - rails})
    {
        const std::vector<Frame> way = Way(begin, begin + rails, thing.side, edge, 3);
        AddRails(scene, way, way);
    }
}

void Scenery::BuildPits(const Thing& thing)
{
    const double from = From(thing) + 14, to = To(thing) - 14;
    const auto inLane = [&](double along)
    { return Beside(along, thing.side, Roadside::pitWall + 10).origin; };
    const Vector3 lane = inLane(to) - inLane(from);
    Frame base = Facing((from + to) / 2, thing.side, Roadside::pitWall + Roadside::pitLane + 0.8);
    base.right.y = lane.y / Dot(lane, base.right); // it slopes as the lane does
    const int bays = int((to - from) / bayWidth);
    const float half = float(bays) / 2 * bayWidth;
    for (int i = 0; i < bays; ++i)
    {
        Frame frame = base.At({(float(i) + 0.5f) * bayWidth - half, 0, 0});
        PaintLane(scene, frame);
        frame.right.y = 0; // the building goes down in steps
        AddGarage(scene, livery, frame, teams[i % std::size(teams)]);
        AddLounge(scene, livery, frame);
        AddGroup(frame.At({0, 0.03f, 0.2f}), 2 + i % 2, Mechanic, LastMechanic, i, 2.3f);
        AddGroup(frame.At({0, 4.78f, 0.1f}), i % 3, Manager, LastGuest, i + 100, 1.0f);
    }
    // From each end of the wall a line leads to the edge of the road, before the asphalt beside it ends.
    for (const double way : {-1.0, 1.0})
    {
        const double end = way < 0 ? From(thing) : To(thing), inside = end - 15 * way,
                     outside = end + 0.8 * Roadside::pitEntryLength * way;
        const auto away = [&](double along)
        { return Roadside::pitWall * (1 - SmoothStep(end * way, outside * way, along * way)); };
        const std::vector<Frame> line =
            Way(std::min(inside, outside), std::max(inside, outside), thing.side, away, 3);
        // Thicker in its middle: seen from afar, what is flat falls apart into dots.
        const float wide = 0.2f * float(int(thing.side));
        const Vector3 across[] = {{wide, 0.03f, 0}, {wide / 2, 0.06f, 0}, {0, 0.03f, 0}};
        Shape& paint = scene.Add("plain", Layer::Opaque, Near | Middle);
        paint.casts = false;
        const size_t first = paint.vertices.size();
        for (size_t i = 0; i + 1 < line.size(); ++i)
            for (const int k : {0, 1})
                AddFace(paint, line[i].Place(across[k]), line[i].Place(across[k + 1]),
                        line[i + 1].Place(across[k + 1]), line[i + 1].Place(across[k]), Hex(0xF2F1EC), 4);
        for (size_t i = first; i < paint.vertices.size(); ++i)
            paint.vertices[i].normal = {0, 1, 0}; // or half of it would lie in the shade
    }
    ClosePitLane(thing, 2 * half);
    const auto at = [&](float x, float y, float z) { return base.Place({x, y, z}); };
    Shape& ends = scene.Add("concrete");
    AddFace(ends, at(-half, ceiling, 0), at(-half, ceiling, -depth), at(-half, -1, -depth), at(-half, -1, 0),
            livery.light * 0.8f, 4);
    AddFace(ends, at(half, ceiling, -depth), at(half, ceiling, 0), at(half, -1, 0), at(half, -1, -depth),
            livery.light * 0.8f, 4);
    AddControlTower(scene, livery, base.At({half + 6.5f, 0, -5}));
    for (double along = from; along < to; along += 5.6)
    {
        Shape& sign = scene.Add("boards");
        sign.casts = false;
        AddSign(sign, Facing(along, thing.side, Roadside::pitWall), 0, 2.6f, 0.34f, 1.0f, 0.02f,
                int(Chance(int(along / 17), 1, 179) * 7.99f));
    }
    for (double along = from + 8; along < to - 8; along += 13)
    {
        const Frame stand = Facing(along, thing.side, Roadside::pitWall + 1.6);
        const int number = int(along / 13);
        AddPitStand(scene, livery, stand, teams[number % std::size(teams)]);
        AddPerson(stand.Place({-0.8f, 0.55f, -0.2f}), Mechanic + number % 4);
        AddPerson(stand.Place({0.7f, 0.55f, 0}), number % 3 ? Mechanic + (number + 1) % 4 : Manager);
    }
}

// The paddock

static void AddLorry(Scene& scene, const Livery& livery, const Frame& frame, const Tint& team)
{
    Shape& lorry = scene.Add("plain");
    AddBox(lorry, frame, {-1.25f, 1.0f, -12}, {1.25f, 3.95f, 0}, team);
    AddBox(lorry, frame, {-1.26f, 1.9f, -11.5f}, {1.26f, 2.3f, -0.5f}, livery.light);
    AddBox(lorry, frame, {-1.1f, 0.55f, -7.5f}, {1.1f, 1.0f, -2.5f}, dark);
    AddBox(lorry, frame, {-1.2f, 0.45f, 0.6f}, {1.2f, 2.9f, 2.9f}, team * 0.95f, 0.16f);
    AddBox(lorry, frame, {-1.15f, 2.85f, 0.6f}, {1.15f, 3.7f, 2.2f}, team, 0.22f);
    AddBox(lorry, frame, {-1.05f, 1.75f, 2.8f}, {1.05f, 2.7f, 2.92f}, Hex(0x33424F));
    for (const float z : {-11.0f, -9.8f, 1.7f})
        AddBox(lorry, frame, {-1.2f, 0, z - 0.42f}, {1.2f, 0.9f, z + 0.42f}, Hex(0x1C1D1F), 0, 9);
}

/// Cloth that is drawn up to a peak.
static void AddTent(Scene& scene, const Frame& frame, const Tint& cloth)
{
    constexpr float half = 3, eaves = 2.6f, peak = 5.4f;
    constexpr float corners[4][2] = {{-half, half}, {half, half}, {half, -half}, {-half, -half}};
    const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
    Shape& tent = scene.Add("plain");
    for (int i = 0; i < 4; ++i)
    {
        const auto& [ax, az] = corners[i];
        const auto& [bx, bz] = corners[(i + 1) % 4];
        const Vector3 a = at(ax, eaves, az), b = at(bx, eaves, bz);
        const Vector3 upperA = at(ax * 0.4f, 3.5f, az * 0.4f), upperB = at(bx * 0.4f, 3.5f, bz * 0.4f);
        AddFace(tent, upperB, upperA, a, b, cloth);
        AddFace(tent, at(0, peak, 0), at(0, peak, 0), upperA, upperB, cloth);
        AddFace(tent, b, a, at(ax, eaves - 0.35f, az), at(bx, eaves - 0.35f, bz), cloth);
        AddPost(tent, at(ax, 0, az), a, 0.05f, 0.05f, 4, steel, false);
    }
}

/// "tents right from 120 to 400 rows 3 away 62": lorries in the colours of the teams, and tents between their
/// rows.
void Scenery::BuildTents(const Thing& thing)
{
    const int rows = int(thing.Number("rows", 2));
    for (int row = 0; row < rows; ++row)
        for (double along = From(thing); along < To(thing); along += row % 2 ? 9 : 10.5)
        {
            const int seed = int(along) * 7 + row;
            const double away = Away(thing, along, 30) + 21 * row;
            const Frame frame = Facing(along, thing.side, away);
            if (row % 2)
                AddTent(scene, frame, Chance(seed, 2) < 0.75f ? livery.light : livery.main);
            else
                AddLorry(scene, livery, frame, teams[int(Chance(seed, 1) * 5.99f)]);
            if (Chance(seed, 3) < 0.6f)
                AddGroup(frame.At({3.6f, 0, 4}), 3, row % 2 ? Manager : Mechanic,
                         row % 2 ? LastGuest : LastMechanic, seed, 2.2f);
        }
}
