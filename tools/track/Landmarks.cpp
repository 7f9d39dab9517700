#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

void Scenery::BuildLighthouse(const Thing& thing)
{
    const Frame frame = Facing(From(thing), thing.side, Away(thing, From(thing), 40));
    const float height = float(thing.Number("high", 34));
    Shape& tower = scene.Add("plain");
    const Tint white = Hex(0xF3F0E8), red = Hex(0xC9321F);
    std::vector<OutlinePoint> outline{{4.4f, -2, Hex(0xA79F92)}, {4.2f, 1.6f, Hex(0xA79F92)}};
    constexpr int bands = 5;
    for (int i = 0; i < bands; ++i)
    {
        const float low = 1.6f + (height - 1.6f) * float(i) / bands,
                    high = 1.6f + (height - 1.6f) * float(i + 1) / bands;
        const auto radius = [&](float y) { return 3.6f - 1.4f * y / height; };
        outline.push_back({radius(low), low, i % 2 ? red : white});
        outline.push_back({radius((low + high) / 2), (low + high) / 2, i % 2 ? red : white});
        outline.push_back({radius(high), high, i % 2 ? red : white});
    }
    outline.insert(outline.end(), {{3.1f, height + 0.7f, white},
                                   {3.1f, height + 1.1f, white},
                                   {1.5f, height + 1.1f, dark},
                                   {1.5f, height + 1.6f, red}});
    AddTurned(tower, frame, outline, 20);
    Shape& glass = scene.Add("glass", Layer::Glass);
    AddTurned(glass, frame, {{1.5f, height + 1.6f, Hex(0xA9C4CF)}, {1.5f, height + 3.8f, Hex(0xA9C4CF)}}, 12);
    AddTurned(tower, frame,
              {{1.95f, height + 3.8f, red},
               {1.2f, height + 4.9f, red},
               {0.25f, height + 5.5f, red},
               {0.1f, height + 6.8f, red}},
              16);
    for (int i = 0; i < 16; ++i)
    {
        const float angle = float(i) * pi / 8;
        const Vector3 foot = frame.Place({3 * std::sin(angle), height + 1.1f, 3 * std::cos(angle)});
        const Vector3 next =
            frame.Place({3 * std::sin(angle + pi / 8), height + 2.1f, 3 * std::cos(angle + pi / 8)});
        AddPost(tower, foot, foot + Vector3{0, 1, 0}, 0.04f, 0.04f, 4, white, false);
        AddPost(tower, foot + Vector3{0, 1, 0}, next, 0.04f, 0.04f, 4, white, false);
    }
    // The keeper's house.
    AddBox(tower, frame, {5, -1, -4}, {15, 3.4f, 4}, white, 0.05f);
    const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
    const Tint slate = Hex(0x59626E);
    AddFace(tower, at(15.4f, 6, 0), at(4.6f, 6, 0), at(4.6f, 3.2f, 4.4f), at(15.4f, 3.2f, 4.4f), slate);
    AddFace(tower, at(4.6f, 6, 0), at(15.4f, 6, 0), at(15.4f, 3.2f, -4.4f), at(4.6f, 3.2f, -4.4f), slate);
    for (const float x : {5.0f, 15.0f})
    {
        SceneVertex a{.place = at(x, 3.4f, -4),
                      .normal = frame.Way({x < 10 ? -1.0f : 1.0f, 0, 0}),
                      .texture = {},
                      .light = {},
                      .tint = white},
            b = a, c = a;
        b.place = at(x, 3.4f, 4);
        c.place = at(x, 5.95f, 0);
        tower.Triangle(tower.Add(a), tower.Add(b), tower.Add(c));
    }
    for (const float x : {7.0f, 10.0f, 13.0f})
        AddBox(tower, frame, {x - 0.5f, 1, 4}, {x + 0.5f, 2.5f, 4.06f}, Hex(0x2F6FA5));
}

/// "tower mill": a windmill; otherwise the white mast of a signal station.
void Scenery::BuildTower(const Thing& thing)
{
    const Frame frame = Facing(From(thing), thing.side, Away(thing, From(thing), 10));
    Shape& tower = scene.Add("plain");
    const Tint white = Hex(0xF1EDE3), slate = Hex(0x59626E), wood = Hex(0x6B5540);
    if (thing.text == "mill")
    {
        AddTurned(tower, frame,
                  {{3.6f, -1.5f, Hex(0xB8AD9C)},
                   {3.5f, 1, Hex(0xB8AD9C)},
                   {3.45f, 1, white},
                   {3.0f, 5, white},
                   {2.7f, 9, white}},
                  18);
        AddTurned(tower, frame, {{3.0f, 8.8f, slate}, {1.5f, 11.2f, slate}, {0.05f, 12.2f, slate}}, 18);
        const Frame hub = frame.At({0, 9.3f, 3.5f});
        AddPost(tower, frame.Place({0, 9.3f, 1}), hub.Place({0, 0, 0.4f}), 0.22f, 0.22f, 8, wood);
        for (int i = 0; i < 4; ++i)
        {
            const float angle = 0.35f + float(i) * pi / 2;
            const Vector3 out = hub.Way({std::sin(angle), std::cos(angle), 0}),
                          across = hub.Way({std::cos(angle), -std::sin(angle), 0});
            AddPost(tower, hub.origin, hub.origin + out * 7.6f, 0.13f, 0.07f, 4, wood);
            for (int k = 0; k < 11; ++k)
                AddPost(tower, hub.origin + out * (1.5f + 0.58f * float(k)),
                        hub.origin + out * (1.5f + 0.58f * float(k)) + across * 1.5f, 0.035f, 0.035f, 3, wood,
                        false);
            AddPost(tower, hub.origin + out * 1.5f + across * 1.5f, hub.origin + out * 7.3f + across * 1.5f,
                    0.04f, 0.04f, 3, wood, false);
        }
        AddBox(tower, frame, {-0.6f, 0, 3.2f}, {0.6f, 2.1f, 3.55f}, Hex(0x2F6FA5));
        return;
    }
    AddTurned(tower, frame,
              {{3.2f, -1.5f, white},
               {3.0f, 4, white},
               {2.6f, 9, white},
               {2.5f, 13, white},
               {3.4f, 14, white},
               {3.4f, 14.5f, white},
               {2.4f, 14.5f, dark},
               {2.4f, 15.1f, white}},
              20);
    Shape& glass = scene.Add("glass", Layer::Glass);
    AddTurned(glass, frame, {{2.4f, 15.1f, Hex(0x7E9DB0)}, {2.6f, 17.2f, Hex(0x7E9DB0)}}, 16);
    AddTurned(tower, frame,
              {{3.1f, 17.2f, livery.main}, {2.9f, 17.7f, livery.main}, {0.1f, 18.6f, livery.main}}, 20);
    AddPost(tower, frame.Place({0, 18.5f, 0}), frame.Place({0, 27, 0}), 0.12f, 0.05f, 6, white);
    AddPost(tower, frame.Place({-2.4f, 23.5f, 0}), frame.Place({2.4f, 23.5f, 0}), 0.05f, 0.05f, 4, white);
}

/// It hangs over the circuit with a board on its side.
void Scenery::BuildAirship(const Thing& thing)
{
    Frame frame = Facing(From(thing), thing.side, Away(thing, From(thing), 100)).Turned(0.35f);
    frame.origin.y += float(thing.Number("high", 75));
    // Its length lies along x, so an outline turned about z is laid down.
    const Frame lying{frame.origin, frame.ahead, frame.right, frame.up};
    constexpr float length = 38, radius = 5.2f;
    std::vector<OutlinePoint> outline;
    constexpr int parts = 14;
    for (int i = 0; i <= parts; ++i)
    {
        const float t = float(i) / parts,
                    round = std::pow(std::max(std::sin(pi * std::pow(t, 0.82f)), 0.0f), 0.72f);
        outline.push_back({std::max(radius * round, 0.02f), length * (t - 0.5f),
                           t < 0.16f || t > 0.86f ? livery.main : livery.light});
    }
    Shape& hull = scene.Add("plain");
    hull.twoSided = true;
    AddTurned(hull, lying, outline, 18);
    AddBox(hull, frame, {-3, -radius - 1.5f, -1}, {4, -radius + 0.2f, 1}, livery.main, 0.3f);
    for (int i = 0; i < 4; ++i)
    {
        const float angle = pi / 4 + float(i) * pi / 2, y = std::cos(angle), z = std::sin(angle);
        const auto at = [&](float x, float out) { return frame.Place({x, y * out, z * out}); };
        AddFace(hull, at(-length * 0.36f, 2.8f), at(-length * 0.40f, 7.2f), at(-length * 0.49f, 7.2f),
                at(-length * 0.49f, 1.2f), livery.accent);
    }
    Shape& sign = scene.Add("boards");
    for (const Frame& side : {frame, frame.Turned(pi)})
        AddSign(sign, side, &side == &frame ? 1.0f : -1.0f, 9.5f, -1.35f, 1.05f, radius + 0.05f,
                int(thing.Number("board", 4)));
}

/// "houses left from 0 to 200 away 60 deep 80": a village of white walls under slate.
void Scenery::BuildHouses(const Thing& thing)
{
    const double gap = thing.Number("gap", 19), deep = thing.Number("deep", 70);
    for (double out = 0; out < deep; out += gap)
        for (double along = From(thing); along < To(thing); along += gap)
        {
            const int seed = int(along * 11 + out * 977);
            const Frame spot = Facing(along + 9 * (Chance(seed, 1, 560) - 0.5), thing.side,
                                      Away(thing, along, 30) + out + 9 * Chance(seed, 2, 560));
            if (Chance(seed, 3, 560) < 0.15f || !IsFree(spot.origin, 7))
                continue;
            const Frame frame =
                spot.Turned(0.5f * pi * float(seed & 1) + 0.3f * (Chance(seed, 4, 560) - 0.5f));
            const float halfLength = 4.5f + 2.5f * Chance(seed, 5, 560), wide = 3.4f,
                        eaves = Chance(seed, 6, 560) < 0.3f ? 5.4f : 2.9f, ridge = eaves + 2.7f;
            const Tint wall = Mix(Hex(0xF6F3EA), Hex(0xEDE0C6), Chance(seed, 7, 560)),
                       roof = Chance(seed, 8, 560) < 0.7f ? Hex(0x5B6572) : Hex(0xB7623F);
            const Tint shutter = Chance(seed, 9, 560) < 0.6f ? Hex(0x3F7FB5) : Hex(0x4C8A6A);
            Shape& house = scene.Add("plain");
            AddBox(house, frame, {-halfLength, -1, -wide}, {halfLength, eaves, wide}, wall, 0, 5);
            const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
            AddFace(house, at(halfLength + 0.3f, ridge, 0), at(-halfLength - 0.3f, ridge, 0),
                    at(-halfLength - 0.3f, eaves - 0.2f, wide + 0.35f),
                    at(halfLength + 0.3f, eaves - 0.2f, wide + 0.35f), roof);
            AddFace(house, at(-halfLength - 0.3f, ridge, 0), at(halfLength + 0.3f, ridge, 0),
                    at(halfLength + 0.3f, eaves - 0.2f, -wide - 0.35f),
                    at(-halfLength - 0.3f, eaves - 0.2f, -wide - 0.35f), roof);
            for (const float x : {-halfLength, halfLength})
            {
                SceneVertex a{.place = at(x, eaves, -wide),
                              .normal = frame.Way({x, 0, 0}) * (1 / halfLength),
                              .texture = {},
                              .light = {},
                              .tint = wall},
                    b = a, c = a;
                b.place = at(x, eaves, wide);
                c.place = at(x, ridge - 0.1f, 0);
                house.Triangle(house.Add(a), house.Add(b), house.Add(c));
            }
            AddBox(house, frame, {halfLength * 0.5f - 0.4f, eaves + 1, -0.5f},
                   {halfLength * 0.5f + 0.4f, ridge + 0.9f, 0.5f}, wall);
            Shape& details = scene.Add("plain", Layer::Opaque, Near | Middle);
            for (const float z : {-wide, wide})
                for (const float x : {-halfLength * 0.55f, 0.0f, halfLength * 0.55f})
                    AddBox(details, frame, {x - 0.5f, 1, z - 0.05f}, {x + 0.5f, 2.2f, z + 0.05f}, shutter);
            built.push_back({frame.origin, 7});
        }
}
