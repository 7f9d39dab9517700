// Landmarks of a town by the water that shine at night.

#include "Scenery.h"
#include "common/Noise.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

static void Shine(Shape& shape, float strength)
{
    for (SceneVertex& vertex : shape.vertices)
    {
        vertex.glow = 1;
        vertex.tint = vertex.tint * strength;
    }
}

/// "wheel left at 200 away 60 high 64": a ferris wheel whose spokes change their colour on the way round.
void Scenery::BuildWheel(const Thing& thing)
{
    Frame ground = Facing(From(thing), thing.side, Away(thing, From(thing), 60)).Turned(0.5f);
    ground.origin.y = std::max(ground.origin.y, 0.0f); // the lowest cabins stay above the sea
    const float high = float(thing.Number("high", 60)), radius = high / 2 - 3;
    constexpr int spokes = 24;
    Shape& steelwork = scene.Add("plain");
    Shape& light = scene.Add("plain");
    steelwork.casts = light.casts = false;
    const Frame hub = ground.At({0, radius + 6, 0});
    for (const float z : {-3.4f, 3.4f})
        for (const float x : {-0.42f, 0.42f})
            AddPost(steelwork, ground.Place({x * radius, -2, z * 1.8f}), hub.Place({0, 0, z}), 0.55f, 0.4f, 5,
                    Hex(0xB9C0D8));
    for (const float z : {-2.0f, 2.0f})
        AddPost(steelwork, hub.origin, hub.Place({0, 0, z}), radius * 0.12f, radius * 0.12f, 12,
                Hex(0xB9C0D8));
    const auto at = [&](float i, float away, float z)
    {
        const float angle = 2 * pi * i / spokes;
        return hub.Place({away * std::sin(angle), away * std::cos(angle), z});
    };
    for (int i = 0; i < spokes; ++i)
    {
        const float turn = 0.5f + 0.5f * std::sin(2 * pi * float(i) / spokes);
        const Tint colour = circuit.night ? Mix(Hex(0x25C8FF), Hex(0xFF3FB0), turn) : livery.light,
                   paints[] = {livery.main, livery.accent, livery.warning, livery.light};
        const float spoke = float(i);
        for (const float z : {-1.6f, 1.6f})
            AddPost(light, at(spoke, radius * 0.12f, z), at(spoke, radius, z), 0.12f, 0.12f, 3,
                    colour * 0.75f, false);
        for (const float from : {spoke, spoke + 0.5f})
        {
            for (const float z : {-1.6f, 1.6f})
                AddPost(light, at(from, radius, z), at(from + 0.5f, radius, z), 0.22f, 0.22f, 3, colour,
                        false);
            AddPost(light, at(from, radius * 0.62f, 0), at(from + 0.5f, radius * 0.62f, 0), 0.14f, 0.14f, 3,
                    Hex(0xFFF3DA), false);
        }
        const Frame cabin{at(spoke, radius + 1.2f, 0), hub.right, {0, 1, 0}, hub.ahead};
        AddBox(steelwork, cabin, {-1.2f, -2.9f, -1.2f}, {1.2f, -0.3f, 1.2f},
               circuit.night ? colour * 0.7f : paints[i % 4], 0.25f);
        if (circuit.night) // windows all around
            AddBox(light, cabin, {-1.35f, -1.9f, -1.35f}, {1.35f, -0.9f, 1.35f}, Hex(0xFFDFA6), 0.25f);
    }
    if (!circuit.night)
        return;
    for (SceneVertex& vertex : steelwork.vertices)
        vertex.glow = 0.55f;
    Shine(light, 1.75f);
}

/// "span left from 0 to 700 away 380 high 76": a bridge over the bay, hung from two towers.
void Scenery::BuildSpan(const Thing& thing)
{
    const auto end = [&](double along)
    {
        Vector3 place = Beside(along, thing.side, Away(thing, along, 300)).origin;
        place.y = 0;
        return place;
    };
    const Vector3 a = end(From(thing)), way = end(To(thing)) - a, ahead = Vec3Normalise(way);
    const Frame frame{a, {-ahead.z, 0, ahead.x}, {0, 1, 0}, ahead};
    const float length = Vec3Length(way), high = float(thing.Number("high", 76)), deck = high * 0.34f;
    Shape& body = scene.Add("plain");
    Shape& light = scene.Add("plain");
    body.casts = light.casts = false;
    AddBox(body, frame, {-6, deck - 2.4f, -length * 0.3f}, {6, deck, length * 1.3f}, Hex(0x59627E), 0, 120);
    const float towers[] = {length * 0.2f, length * 0.8f};
    for (const float z : towers)
    {
        for (const float x : {-6.5f, 6.5f})
            AddPost(body, frame.Place({x * 1.25f, -6, z}), frame.Place({x, high, z}), 2.6f, 1.8f, 6,
                    Hex(0xBFD2FF));
        for (const float y : {deck - 5, high * 0.62f, high - 4})
            AddBox(body, frame, {-6.5f, y, z - 1.2f}, {6.5f, y + 3, z + 1.2f}, Hex(0xBFD2FF));
    }
    for (SceneVertex& vertex : body.vertices)
        vertex.glow = 0.62f;
    // The cable hangs from tower to tower and down to both shores.
    const auto cable = [&](float z)
    {
        const float middle = length / 2, half = towers[1] - middle, t = std::fabs(z - middle) / half;
        return t < 1 ? deck + 3 + (high - deck - 3) * t * t
                     : std::max(high - (high - deck) * (t - 1) / 0.85f, deck);
    };
    constexpr int parts = 56;
    for (int i = 0; i < parts; ++i)
    {
        const float z0 = length * (1.5f * float(i) / parts - 0.25f),
                    z1 = length * (1.5f * float(i + 1) / parts - 0.25f);
        for (const float x : {-6.4f, 6.4f})
        {
            AddPost(light, frame.Place({x, cable(z0), z0}), frame.Place({x, cable(z1), z1}), 0.45f, 0.45f, 3,
                    Hex(0x8FB8FF), false);
            if (cable(z0) > deck + 4)
                AddPost(light, frame.Place({x, deck, z0}), frame.Place({x, cable(z0), z0}), 0.13f, 0.13f, 3,
                        Hex(0x42558A), false);
            AddBox(light, frame, {x - 0.5f, deck + 0.5f, z0 - 0.9f}, {x + 0.5f, deck + 1.5f, z0 + 0.9f},
                   Hex(0xFFD08A));
        }
    }
    Shine(light, 1.5f);
}

/// "cranes left from 0 to 200 count 3 away 20 high 48": they load ships, and are lit from below.
void Scenery::BuildCranes(const Thing& thing)
{
    const int count = int(thing.Number("count", 3));
    const float high = float(thing.Number("high", 46)), beam = high * 0.66f;
    for (int i = 0; i < count; ++i)
    {
        const double along = From(thing) + (To(thing) - From(thing)) * (i + 0.5) / count;
        Frame frame = Beside(along, thing.side, Away(thing, along, 18));
        frame.origin.y =
            std::max(frame.origin.y, land.course.At(along).place.y); // above the sea, with its quay
        Shape& crane = scene.Add("plain");
        crane.casts = false;
        const Tint paint = i % 2 ? Hex(0xE9503A) : Hex(0xF1F3F6), white = Hex(0xF2F0E9);
        AddBox(crane, frame, {-10, -6, -16}, {34, 0.1f, 16}, Hex(0x6A6D75), 0, 20); // the quay below it
        for (const float z : {-9.0f, 9.0f})
        {
            for (const float x : {-6.0f, 8.0f})
                AddPost(crane, frame.Place({x, 0, z}), frame.Place({x * 0.7f, beam, z * 0.85f}), 0.9f, 0.7f,
                        5, paint);
            AddPost(crane, frame.Place({-6, beam * 0.4f, z}), frame.Place({8, beam * 0.4f, z}), 0.6f, 0.6f, 5,
                    paint, false);
            AddPost(crane, frame.Place({-4, beam, z * 0.8f}), frame.Place({3, high, 0}), 0.6f, 0.5f, 5, paint,
                    false);
        }
        const bool isUp = i % 3 == 1;
        for (const float z : {-2.2f, 2.2f})
        {
            AddBox(crane, frame, {-14, beam, z - 0.5f}, {8, beam + 2, z + 0.5f}, paint, 0, 30);
            AddPost(crane, frame.Place({8, beam + 1, z}),
                    frame.Place({isUp ? 22.0f : 44.0f, isUp ? high + 12 : beam + 1.5f, z}), 0.8f, 0.6f, 4,
                    paint);
            AddPost(crane, frame.Place({3, high, z * 0.2f}),
                    frame.Place({isUp ? 18.0f : 34.0f, isUp ? high + 4 : beam + 2, z}), 0.14f, 0.14f, 3,
                    white, false);
        }
        AddBox(crane, frame, {-12, beam + 2, -3.5f}, {-4, beam + 6, 3.5f}, white, 0.2f, 30);
        for (SceneVertex& vertex : crane.vertices)
            vertex.glow = std::max(vertex.glow, 0.34f);
        Shape& lamps = scene.Add("plain");
        lamps.casts = false;
        for (const Vector3& place :
             {Vector3{-6, beam * 0.4f, -9}, Vector3{-6, beam * 0.4f, 9}, Vector3{3, high, 0},
              Vector3{isUp ? 22.0f : 44.0f, isUp ? high + 12 : beam + 1.5f, 0}})
            AddBox(lamps, frame.At(place), {-0.55f, 0.4f, -0.55f}, {0.55f, 1.5f, 0.55f},
                   place.y > beam ? Hex(0xFF3A28) : Hex(0xFFF0D4));
        Shine(lamps, 1.8f);
    }
}

/// "viaduct at 120 high 9": an elevated road across the street, on columns behind the walls.
void Scenery::BuildViaduct(const Thing& thing)
{
    const double along = From(thing);
    const CoursePoint road = land.course.At(along);
    const Frame frame = Frame{road.place, road.Right(), {0, 1, 0}, road.ahead}.Turned(
        float(thing.Number("turn", 0)) * pi / 180);
    const float deck = float(thing.Number("high", 8.5)), half = 5.5f, reach = 120;
    Shape& body = scene.Add("plain");
    AddBox(body, frame, {-reach, deck, -half}, {reach, deck + 1.5f, half}, Hex(0x8B8F9C), 0, 7);
    // The underside, which boxes don't have.
    for (float x = -reach; x < reach; x += 12)
        AddFace(body, frame.Place({x, deck, -half}), frame.Place({x + 12, deck, -half}),
                frame.Place({x + 12, deck, half}), frame.Place({x, deck, half}), Hex(0x777B88), 6);
    for (const float z : {-half, half})
        AddBox(body, frame, {-reach, deck + 1.5f, z - 0.15f}, {reach, deck + 2.7f, z + 0.15f}, Hex(0x9DA2B2),
               0, 10);
    const float edge = float(road.width / 2);
    for (float x = -reach + 10; x < reach; x += 22)
    {
        const float barrier = edge + float(land.roadside.At(along, x < 0 ? Side::Left : Side::Right).barrier);
        if (std::fabs(x) < barrier + 2.5f)
            continue;
        AddBox(body, frame, {x - 1, -1, -1.2f}, {x + 1, deck - 1.2f, 1.2f}, Hex(0x8B8F9C), 0.2f, 4);
        AddBox(body, frame, {x - 1.4f, deck - 1.3f, -half + 0.4f}, {x + 1.4f, deck, half - 0.4f},
               Hex(0x8B8F9C), 0.2f, 4);
    }
    Shape& light = scene.Add("plain");
    light.casts = false;
    for (const float z : {-half - 0.08f, half + 0.08f})
        AddBox(light, frame, {-reach, deck + 0.35f, z - 0.08f}, {reach, deck + 0.55f, z + 0.08f},
               Hex(0x35C9FF), 0, 40);
    for (const float x : {-edge * 0.55f, edge * 0.55f})
    {
        AddFace(light, frame.Place({x - 0.2f, deck - 0.06f, -2.5f}),
                frame.Place({x + 0.2f, deck - 0.06f, -2.5f}), frame.Place({x + 0.2f, deck - 0.06f, 2.5f}),
                frame.Place({x - 0.2f, deck - 0.06f, 2.5f}), Hex(0xFFF0D4));
        scene.lamps.push_back({frame.Place({x, deck - 0.5f, 0}), {80, 76, 66}, 30});
    }
    Shine(light, 1.6f);
    // A sign for the everyday traffic.
    Shape& sign = scene.Add("boards");
    const Frame seen{frame.origin, -frame.right, frame.up, -frame.ahead};
    AddSign(sign, seen, 0, 7.5f, deck + 0.7f, deck + 2.55f, half + 0.35f, int(thing.Number("board", 1)));
    for (SceneVertex& vertex : sign.vertices)
        vertex.glow = 0.8f;
}

/// The other side of the bay.
void Scenery::BuildFarShore()
{
    if (circuit.coast.empty())
        return;
    constexpr float step = 52;
    constexpr double around = 1700;
    Vector3 middle;
    for (int i = 0; i < land.course.Count(); ++i)
        middle += land.course[i].place * (1 / float(land.course.Count()));
    for (double x = middle.x - around; x < middle.x + around; x += step)
        for (double z = middle.z - around; z < middle.z + around; z += step)
        {
            const Vector3 place{float(x), 1, float(z)};
            const int seed = int(x) * 13 + int(z) * 5;
            const double out = -land.FromSea(place);
            if (out < 950 || out > 1110 || Chance(seed, 1, 160) < 0.15f)
                continue;
            const float tall =
                18 + 90 * float(SmoothStep(-0.1, 0.7, Noise(x / 240, z / 240, 161))) * Chance(seed, 2, 160);
            AddHouse({place, {1, 0, 0}, {0, 1, 0}, {0, 0, -1}}, 30 + 16 * Chance(seed, 3, 160), 26,
                     std::round(tall / 3.5f) * 3.5f, seed, AllLevels);
        }
}
