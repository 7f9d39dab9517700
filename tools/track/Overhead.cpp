#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>

void Scenery::BuildGantry(const Thing& thing)
{
    const double along = From(thing);
    const CoursePoint road = land.course.At(along);
    const float half = float(road.width / 2);
    const float left = -half - float(land.roadside.At(along, Side::Left).barrier) - 0.9f,
                right = half + float(land.roadside.At(along, Side::Right).barrier) + 0.9f;
    // Looks back at oncoming riders: x runs to their left.
    const Frame frame{road.place, -road.Right(), {0, 1, 0}, -road.ahead};
    const Frame from{road.place, road.Right(), {0, 1, 0}, road.ahead};
    constexpr float low = 6.3f, high = 7.9f;
    Shape& steelwork = scene.Add("plain");
    for (const float x : {left, right})
    {
        for (const float dx : {-0.5f, 0.5f})
            for (const float dz : {-0.5f, 0.5f})
                AddPost(steelwork, from.Place({x + dx, -1, dz}), from.Place({x + dx, high, dz}), 0.09f, 0.09f,
                        6, livery.light);
        for (int i = 0; i < 6; ++i)
            for (const float dz : {-0.5f, 0.5f})
                AddPost(steelwork, from.Place({x + (i % 2 ? 0.5f : -0.5f), 0.2f + 1.25f * float(i), dz}),
                        from.Place({x + (i % 2 ? -0.5f : 0.5f), 1.45f + 1.25f * float(i), dz}), 0.04f, 0.04f,
                        4, livery.light, false);
    }
    for (const float dz : {-0.5f, 0.5f})
        AddTruss(steelwork, from.Place({left, low, dz}), from.Place({right, low, dz}), {0, high - low, 0},
                 1.6f, 0.08f, livery.light);
    // The name across the whole width, and the lamps under it.
    Shape& sign = scene.Add("boards");
    const float wide = half + 1.5f;
    const int row = int(thing.Number("board", 0));
    for (const Frame& face : {frame, from})
        AddSign(sign, face, 0, wide, low - 0.1f, high + 0.35f, 0.72f, row);
    AddClosedBox(steelwork, frame, {-wide, low - 0.1f, -0.7f}, {wide, high + 0.35f, 0.7f}, livery.main,
                 0.03f);
    if (thing.Number("lamps", 1) < 1)
        return;
    Shape& panel = scene.Add("plain");
    AddBox(panel, frame, {-2.7f, low - 1.35f, 0.1f}, {2.7f, low - 0.15f, 0.45f}, dark, 0.05f);
    for (int i = 0; i < 5; ++i)
        for (int k = 0; k < 2; ++k)
        {
            const Vector3 lamp =
                frame.Place({-2.1f + 1.05f * float(i), low - 0.47f - 0.55f * float(k), 0.45f});
            AddPost(panel, lamp, lamp + frame.ahead * 0.12f, 0.23f, 0.24f, 12, Hex(0x16181B), false);
            Shape& light = scene.Add("plain");
            AddPost(light, lamp, lamp + frame.ahead * 0.03f, 0.19f, 0.19f, 12, Hex(0x7E1510));
            for (SceneVertex& vertex : light.vertices)
                vertex.glow = 0.75f;
        }
}

/// An arch of two ribs that carries a footway.
void Scenery::BuildBridge(const Thing& thing)
{
    const double along = From(thing);
    const CoursePoint road = land.course.At(along);
    const float half = float(road.width / 2);
    const float left = -half - float(land.roadside.At(along, Side::Left).barrier) - 3.5f,
                right = half + float(land.roadside.At(along, Side::Right).barrier) + 3.5f;
    const Frame frame{road.place, road.Right(), {0, 1, 0}, road.ahead},
        seen{road.place, -road.Right(), {0, 1, 0}, -road.ahead};
    constexpr float deck = 6.2f, under = deck - 1, width = 1.7f;
    Shape& shape = scene.Add("plain");
    constexpr int parts = 20;
    const float span = right - left, rise = 4.6f;
    const auto height = [&](float x)
    {
        const float t = 2 * (x - left) / span - 1;
        return deck + rise * (1 - t * t) - 0.6f;
    };
    for (int i = 0; i < parts; ++i)
    {
        const float x0 = left + span * float(i) / parts, x1 = left + span * float(i + 1) / parts;
        for (const float z : {-width, width})
        {
            AddPost(shape, frame.Place({x0, height(x0), z}), frame.Place({x1, height(x1), z}), 0.24f, 0.24f,
                    8, livery.accent, false);
            if (i % 2 == 0 && i)
                AddPost(shape, frame.Place({x0, deck, z}), frame.Place({x0, height(x0), z}), 0.04f, 0.04f, 4,
                        livery.light, false);
        }
    }
    AddClosedBox(shape, frame, {left, under, -width}, {right, deck, width}, livery.light, 0.04f, 4);
    for (const float x : {left, right})
        AddBox(shape, frame, {x - 0.7f, -2, -width - 0.2f}, {x + 0.7f, deck - 0.45f, width + 0.2f}, concrete,
               0.12f, 3);
    Shape& sign = scene.Add("boards");
    const float wide = std::min(span / 2 - 2, 11.0f), middle = (left + right) / 2;
    AddSign(sign, frame, middle, wide, under, deck + 1.5f, width + 0.06f, int(thing.Number("board", 1)));
    AddSign(sign, seen, -middle, wide, under, deck + 1.5f, width + 0.06f, int(thing.Number("board", 1)));
    for (const float z : {-width + 0.05f, width - 0.05f})
        AddBox(shape, frame, {left, deck, z - 0.03f}, {right, deck + 1.15f, z + 0.03f}, livery.light, 0, 4);
}

/// Advertising behind the barrier.
void Scenery::BuildBoards(const Thing& thing)
{
    constexpr double length = 8.4;
    const int first = int(thing.Number("board", -1));
    int number = 0;
    for (double along = From(thing); along + length <= To(thing); along += length, ++number)
    {
        const std::vector<Frame> way = Way(
            along, along + length, thing.side, [&](double at) { return Away(thing, at, 0.7); }, length);
        const Frame& barrier = way.front();
        const Frame frame{(barrier.origin + way.back().origin) * 0.5f,
                          barrier.ahead * (thing.side == Side::Right ? 1.0f : -1.0f), barrier.up,
                          -barrier.right};
        const int row = first >= 0 ? first : 2 + int(Chance(int(along), number, 33) * 5.99f);
        Shape& sign = scene.Add("boards");
        AddSign(sign, frame, 0, 4, 0.85f, 1.85f, 0.05f, row);
        Shape& back = scene.Add("plain", Layer::Opaque, Near | Middle);
        // Well behind the sign: a kilometre from the origin, single precision would show it instead.
        AddBox(back, frame, {-4, 0.85f, -0.05f}, {4, 1.85f, -0.01f}, Hex(0xC8C6BF));
        for (const float x : {-3.4f, 0.0f, 3.4f})
            AddPost(back, frame.Place({x, -0.3f, -0.1f}), frame.Place({x, 1.7f, -0.1f}), 0.05f, 0.05f, 4,
                    steel, false);
    }
}

/// Tall flags on both sides of an entrance, or along a stand.
void Scenery::BuildFlags(const Thing& thing)
{
    const Tint cloths[] = {livery.main, livery.light, livery.accent, livery.warning};
    const double gap = thing.Number("gap", 9);
    int number = 0;
    for (double along = From(thing); along <= To(thing); along += gap, ++number)
    {
        const Frame frame = Facing(along, thing.side, Away(thing, along, 2.5));
        Shape& flag = scene.Add("plain", Layer::Opaque, Near | Middle);
        flag.twoSided = true;
        AddPost(flag, frame.origin, frame.Place({0, 7.2f, 0}), 0.05f, 0.03f, 5, steel);
        const Tint& cloth = cloths[number % 4];
        // The wind comes from the sea, along the road.
        constexpr int folds = 5;
        for (int i = 0; i < folds; ++i)
        {
            const auto at = [&](int k, float y)
            {
                const float t = float(k) / folds;
                return frame.Place(
                    {0.05f + 1.25f * t, y - 0.25f * t * t, 0.22f * std::sin(t * 7 + float(number)) * t});
            };
            AddFace(flag, at(i, 7.1f), at(i + 1, 7.1f), at(i + 1, 3.6f), at(i, 3.6f), cloth);
        }
    }
}
