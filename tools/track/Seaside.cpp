#include "Scenery.h"
#include "common/Noise.h"

#include <cmath>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

void Scenery::BuildBoats(const Thing& thing)
{
    const int count = int(thing.Number("count", 8));
    for (int i = 0; i < count; ++i)
    {
        const double along = From(thing) + (To(thing) - From(thing)) * (i + 0.7 * Chance(i, 1, 40)) / count;
        Frame frame = Facing(along, thing.side, Away(thing, along, 200) * (1 + 1.6 * Chance(i, 2, 40)));
        for (int further = 0; further < 12 && land.FromSea(frame.origin) > -90; ++further)
            frame.origin -= frame.ahead * 45.0f;
        if (land.FromSea(frame.origin) > -90)
            continue; // there is no sea that way
        frame.origin.y = 0;
        frame = frame.Turned(pi / 2 * (Chance(i, 3, 40) > 0.5f ? 1.0f : -1.0f) +
                             0.7f * (Chance(i, 4, 40) - 0.5f));
        const float size = 0.8f + 0.7f * Chance(i, 5, 40), heel = 0.12f + 0.12f * Chance(i, 6, 40);
        frame.up = Vec3Normalise(frame.up + frame.right * heel);
        frame.right = Vec3Normalise(frame.right - frame.up * Dot(frame.right, frame.up));
        const auto at = [&](float x, float y, float z) { return frame.Place(Vector3{x, y, z} * size); };
        Shape& boat = scene.Add("plain");
        boat.twoSided = true;
        const Tint hull = Chance(i, 7, 40) < 0.6f   ? Hex(0xF4F2EC)
                          : Chance(i, 7, 40) < 0.8f ? livery.main
                                                    : Hex(0xB9321F);
        const float stations[][3] = {
            {-4.5f, 1.1f, 0.9f}, {-1, 1.5f, 0.85f}, {2.5f, 1.1f, 1.0f}, {5.2f, 0.05f, 1.25f}};
        for (int s = 0; s < 3; ++s)
            for (const float side : {-1.0f, 1.0f})
            {
                const auto &a = stations[s], &b = stations[s + 1];
                AddFace(boat, at(side * a[1], a[2], a[0]), at(side * b[1], b[2], b[0]),
                        at(side * b[1] * 0.5f, -0.3f, b[0] * 0.93f), at(side * a[1] * 0.6f, -0.3f, a[0]),
                        hull);
                AddFace(boat, at(side * a[1], a[2], a[0]), at(side * b[1], b[2], b[0]), at(0, b[2], b[0]),
                        at(0, a[2], a[0]), Hex(0xD9C7A2));
            }
        AddPost(boat, at(0, 0.8f, 0.8f), at(0, 13, 0.3f), 0.08f, 0.05f, 4, steel);
        const auto sail = [&](const Vector3& a, const Vector3& b, const Vector3& c, const Tint& cloth)
        {
            const Vector3 belly = frame.Way({0.5f * size, 0, 0});
            const Vector3 middle = (a + b + c) * (1 / 3.0f) + belly;
            const Vector3 corners[] = {a, b, c};
            for (int k = 0; k < 3; ++k)
                AddFace(boat, corners[k], corners[(k + 1) % 3], middle, middle, cloth);
        };
        const Tint canvas = Chance(i, 8, 40) < 0.7f ? Hex(0xFBF8F0) : Hex(0xD2452A);
        sail(at(0, 12.6f, 0.2f), at(0, 1.7f, 0.5f), at(0.4f, 1.7f, -4), canvas);
        sail(at(0, 11, 0.5f), at(0, 1.4f, 5), at(0.35f, 1.5f, 0.9f), canvas);
    }
}

/// Striped cabins on the beach.
void Scenery::BuildCabins(const Thing& thing)
{
    const Tint paints[] = {Hex(0x2E6FB0), Hex(0xD2452A), Hex(0xE8B02A), Hex(0x3E9C8F), Hex(0xE98A3C)};
    const double gap = thing.Number("gap", 3.4);
    int number = 0;
    for (double along = From(thing); along < To(thing); along += gap, ++number)
    {
        if (number % 9 == 8)
            continue;
        const Frame frame = Facing(along, thing.side, Away(thing, along, 7));
        Shape& cabin = scene.Add("plain");
        const Tint& paint = paints[number % 5];
        const auto at = [&](float x, float y, float z) { return frame.Place({x, y, z}); };
        constexpr int stripes = 6;
        for (int i = 0; i < stripes; ++i)
        {
            const float x = -1 + 2.0f * float(i) / stripes;
            AddBox(cabin, frame, {x, -0.4f, -1}, {x + 2.0f / stripes, 2.0f, 1}, i % 2 ? livery.light : paint,
                   0, 3);
        }
        for (const float z : {-1.0f, 1.0f})
        {
            SceneVertex a{.place = at(-1, 2, z),
                          .normal = frame.Way({0, 0, z}),
                          .texture = {},
                          .light = {},
                          .tint = paint},
                b = a, c = a;
            b.place = at(1, 2, z);
            c.place = at(0, 2.8f, z);
            cabin.Triangle(cabin.Add(a), cabin.Add(b), cabin.Add(c));
        }
        AddFace(cabin, at(0, 2.9f, -1.25f), at(0, 2.9f, 1.25f), at(-1.25f, 1.85f, 1.25f),
                at(-1.25f, 1.85f, -1.25f), livery.light);
        AddFace(cabin, at(0, 2.9f, 1.25f), at(0, 2.9f, -1.25f), at(1.25f, 1.85f, -1.25f),
                at(1.25f, 1.85f, 1.25f), livery.light);
    }
}

/// Where waves run up the beach.
void Scenery::BuildSurf()
{
    if (circuit.coast.size() < 2)
        return;
    constexpr double step = 9;
    std::vector<std::array<Vector3, 3>> rows;
    double run = 0;
    Shape* surf = nullptr;
    for (size_t i = 0; i + 1 < circuit.coast.size(); ++i)
    {
        const MapPoint way = circuit.coast[i + 1] - circuit.coast[i];
        const double length = std::hypot(way.east, way.north);
        const Vector3 out = Vec3Normalise(WorldPlace({way.north, -way.east}));
        for (double at = 0; at < length; at += step, run += step)
        {
            const Vector3 start = WorldPlace(circuit.coast[i] + way * (at / length));
            // The shore itself is ragged: look for it on both sides of the line.
            double shore = 0, least = 1e9;
            for (double side = -16; side <= 16; side += 1)
                if (const double sea = std::fabs(land.FromSea(start + out * float(side))); sea < least)
                {
                    least = sea;
                    shore = side;
                }
            if (least > 3)
                continue;
            const float toSea = land.FromSea(start + out * float(shore + 4)) < 0 ? 1.0f : -1.0f;
            if (!surf || surf->vertices.size() > 60)
            {
                Shape* const before = surf;
                surf = &scene.Add("surf", Layer::Alpha);
                surf->casts = false;
                surf->twoSided = true;
                if (before)
                    surf->vertices.assign(before->vertices.end() - 2, before->vertices.end());
            }
            for (const float beyond : {-2.5f, 17.0f})
            {
                Vector3 place = start + out * (float(shore) + toSea * beyond);
                place.y = beyond < 0 ? 0.22f : 0.04f;
                surf->Add({.place = place,
                           .normal = {0, 1, 0},
                           .texture = {float(run / 60), beyond < 0 ? 0.0f : 1.0f},
                           .light = {}});
            }
            if (const int last = int(surf->vertices.size()) - 1; last >= 3)
                surf->Quad(last - 3, last - 2, last, last - 1);
        }
    }
}
