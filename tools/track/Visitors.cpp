// What visitors bring along: cars, vans and tents on the meadows, and the screens that they look at.

#include "Scenery.h"
#include "common/Noise.h"

#include <numbers>

static constexpr Tint paints[] = {Hex(0xF2F0EA), Hex(0xC9CDD2), Hex(0x2F4A6E), Hex(0xB8352A), Hex(0x34383E),
                                  Hex(0x6E97B8), Hex(0xD9B24A), Hex(0x8E9A8C), Hex(0xE9E3D4), Hex(0x4F7F86)};

/// About 4.2 metres, looking along z.
void Scenery::AddCar(const Frame& frame, int seed)
{
    const Tint& paint = paints[int(Chance(seed, 1, 170) * 9.99f)];
    const bool isVan = Chance(seed, 2, 170) < 0.18f;
    const float half = 0.86f, back = -2.05f, front = isVan ? 2.3f : 2.1f, belt = isVan ? 1.15f : 0.92f,
                roof = isVan ? 2.1f : 1.46f;
    Shape& body = scene.Add("plain", Layer::Opaque, Near | Middle);
    AddBox(body, frame, {-half, 0.28f, back}, {half, belt, front}, paint, 0, 9);
    // The cabin leans in on all sides.
    const float inset = 0.2f, foot0 = isVan ? back + 0.05f : back + 0.35f,
                foot1 = isVan ? front - 0.7f : front - 1.0f, top0 = foot0 + (isVan ? 0.08f : 0.5f),
                top1 = foot1 - (isVan ? 0.5f : 0.85f);
    const Vector3 low[] = {{-half + 0.06f, belt, foot0},
                           {half - 0.06f, belt, foot0},
                           {half - 0.06f, belt, foot1},
                           {-half + 0.06f, belt, foot1}},
                  high[] = {{-half + inset, roof, top0},
                            {half - inset, roof, top0},
                            {half - inset, roof, top1},
                            {-half + inset, roof, top1}};
    body.twoSided = true;
    for (int i = 0; i < 4; ++i)
    {
        const int k = (i + 1) % 4;
        AddFace(body, frame.Place(high[i]), frame.Place(high[k]), frame.Place(low[k]), frame.Place(low[i]),
                isVan && i % 2 ? paint : Hex(0x5F7686), 9);
    }
    AddFace(body, frame.Place(high[0]), frame.Place(high[1]), frame.Place(high[2]), frame.Place(high[3]),
            paint, 9);
    for (const float z :
         {back + 0.65f, front - 0.7f}) // an axle with its wheels, of which one sees the lower half
        AddBox(body, frame, {-half + 0.02f, 0, z - 0.27f}, {half - 0.02f, 0.34f, z + 0.27f}, Hex(0x1C1D1F), 0,
               9);
    if (!circuit.night)
        return;
    const size_t first = body.vertices.size();
    for (const float x : {-0.6f, 0.6f})
        AddBox(body, frame, {x - 0.2f, 0.62f, back - 0.03f}, {x + 0.2f, 0.74f, back}, Hex(0xFF2A1E));
    for (size_t i = first; i < body.vertices.size(); ++i)
        body.vertices[i].glow = 1;
}

/// "cars left from 0 to 200 rows 4 away 20": side by side, with gaps.
void Scenery::BuildCars(const Thing& thing)
{
    const int rows = int(thing.Number("rows", 3));
    for (int row = 0; row < rows; ++row)
        for (double along = From(thing); along < To(thing); along += 2.9)
        {
            const int seed = int(along * 10) + 811 * row;
            const double away = Away(thing, along, 20) + 9.5 * (row / 2) + 5.2 * (row % 2);
            Frame frame = Facing(along, thing.side, away);
            if (Chance(seed, 3, 170) < 0.14f || Chance(int(along / 30), row, 171) < 0.12f ||
                !IsFree(frame.origin, 2))
                continue;
            AddCar(frame.Turned(std::numbers::pi_v<float> * float(seed & 1) +
                                0.06f * (Chance(seed, 4, 170) - 0.5f)),
                   seed);
        }
}

/// "camp left from 0 to 100 deep 30": tents, vans and those who sleep there, around their flags.
void Scenery::BuildCamp(const Thing& thing)
{
    const double deep = thing.Number("deep", 30);
    const Tint cloths[] = {livery.accent,  livery.main,   Hex(0xE9E3D4),
                           livery.warning, Hex(0x4F9AA6), Hex(0xE98A3C)};
    for (double out = 0; out < deep; out += 7)
        for (double along = From(thing); along < To(thing); along += 7)
        {
            const int seed = int(along * 9 + out * 523);
            const Frame frame = Facing(along + 4 * (Chance(seed, 1, 172) - 0.5), thing.side,
                                       Away(thing, along, 9) + out + 3 * Chance(seed, 2, 172))
                                    .Turned(6.28f * Chance(seed, 3, 172));
            const float kind = Chance(seed, 4, 172);
            if (kind < 0.16f || !IsFree(frame.origin, 2.5))
                continue;
            if (kind < 0.72f)
            {
                Shape& tent = scene.Add("plain", Layer::Opaque);
                const Tint cloth = cloths[int(Chance(seed, 5, 172) * 5.99f)];
                AddTurned(
                    tent, frame,
                    {{1.55f, -0.1f, cloth * 0.9f}, {1.15f, 0.95f, cloth}, {0.05f, 1.42f, cloth * 1.05f}}, 6);
            }
            else
                AddCar(frame, seed);
            if (Chance(seed, 6, 172) < 0.45f)
                AddGroup(frame.At({0, 0, 3}), 2, Spectator, LastSpectator, seed, 1.4f);
            if (Chance(seed, 7, 172) < 0.14f)
            {
                Shape& flag = scene.Add("plain", Layer::Opaque, Near | Middle);
                flag.twoSided = true;
                const Vector3 top = frame.Place({0, 5.5f, -2});
                AddPost(flag, frame.Place({0, 0, -2}), top, 0.03f, 0.02f, 4, steel, false);
                AddFace(flag, top, top + Vector3{1.5f, -0.1f, 0.4f}, top + Vector3{1.5f, -1.0f, 0.5f},
                        top - Vector3{0, 0.95f, 0}, cloths[int(Chance(seed, 8, 172) * 5.99f)]);
            }
        }
}

/// "screen left at 40 away 10": shows the race to those who sit opposite, and is seen by riders from far away.
void Scenery::BuildScreen(const Thing& thing)
{
    const Frame frame = Facing(From(thing), thing.side, Away(thing, From(thing), 6))
                            .Turned(float(thing.Number("turn", 0)) * 0.01745f);
    constexpr float half = 5.6f, low = 3.6f, high = 9.2f;
    Shape& body = scene.Add("plain");
    AddClosedBox(body, frame, {-half - 0.25f, low - 0.25f, -0.9f}, {half + 0.25f, high + 0.25f, 0},
                 Hex(0x23262C), 0.06f, 20);
    AddBox(body, frame, {-half - 0.25f, high + 0.25f, -0.9f}, {half + 0.25f, high + 1.25f, 0.05f},
           livery.main, 0.04f, 20);
    for (const float x : {-4.6f, 4.6f})
        AddBox(body, frame, {x - 0.3f, -1, -0.8f}, {x + 0.3f, low - 0.25f, -0.2f}, steel, 0.05f, 20);
    constexpr float ahead = 0.15f; // less can't be told apart from far away, and the picture would flicker
    Shape& picture = scene.Add("screen");
    picture.casts = false;
    for (const Frame& face :
         {frame, frame.At({0, 0, -0.9f}).Turned(std::numbers::pi_v<float>)}) // those behind see it as well
        AddPicture(picture, face.Place({half, high, ahead}), face.Place({-half, high, ahead}),
                   face.Place({-half, low, ahead}), face.Place({half, low, ahead}), {0.002f, 0.004f},
                   {0.998f, 0.996f}, Tint{} * 1.25f, 1);
    if (circuit.night)
        scene.lamps.push_back({frame.Place({0, 6, 2}), {40, 52, 70}, 40});
}
