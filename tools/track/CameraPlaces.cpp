#include "CameraPlaces.h"

#include <algorithm>
#include <cmath>

enum CameraFlag : uint32_t
{
    Follows = 0x1,      ///< turns with the bike
    KeepsFraming = 0x2, ///< zooms so that the bike stays as large
    Shakes = 0x40,
    ShowsHaze = 0x80,
};

void Put(ByteWriter& file, const Vector3& place)
{
    for (int axis = 0; axis < 3; ++axis)
        file.Float(place[axis]);
}

bool CameraPlaces::Sees(const Vector3& from, const Vector3& to) const
{
    const Vector3 way = to - from;
    const float length = Vec3Length(way);
    return length < 1 || rays.LightFrom(from, way * (1 / length), length - 0.5f) > 0.6f;
}

double CameraPlaces::Overlooks(const Vector3& place, double from, double to) const
{
    constexpr float rider = 1;
    int seen = 0, all = 0;
    for (double along = from; along <= to; along += 6, ++all)
        seen += Sees(place, course.Place(along, 0) + Vector3{0, rider, 0});
    return double(seen) / all;
}

// Beside the road

/// On the outside of a bend where that can be; higher and farther places only where lower ones see less.
CameraPlaces::View CameraPlaces::ChooseBeside(double entry, double exit, double height, Side outside) const
{
    View best;
    for (const Side side : {Side::Left, Side::Right})
        for (const double part : {0.5, 0.35, 0.65, 0.8})
            for (const double away : {2.2, 1.2, 4.5})
                for (const double higher : {0.0, 1.5, 3.5, 6.0})
                {
                    const double along = entry + part * (exit - entry);
                    const double right = int(side) * (land.roadside.BarrierFromCentre(along, side) + away);
                    const Vector3 place = land.Ground(along, right) + Vector3{0, float(height + higher), 0};
                    const double score = 10 * Overlooks(place, entry, exit) + (side == outside ? 1.2 : 0) -
                                         0.25 * higher - std::fabs(part - 0.5) - 0.1 * away;
                    if (score > best.score)
                        best = {place, score};
                }
    return best;
}

ByteWriter CameraPlaces::MakeChain(double gap, double height) const
{
    const int count = std::max(int(course.Length() / gap), 2);
    ByteWriter file;
    for (const int word : {count, 0, 0})
        file.U32(uint32_t(word));
    for (int i = 0; i < count; ++i)
    {
        const double entry = course.Length() * i / count, exit = course.Length() * (i + 1) / count;
        double bend = 0;
        for (double along = entry; along < exit; along += 5)
            bend += course.At(along).bend;
        const Side outside = bend > 0.02    ? Side::Left
                             : bend < -0.02 ? Side::Right
                             : i % 2        ? Side::Left
                                            : Side::Right;
        const Vector3 place = ChooseBeside(entry, exit, height, outside).place;
        const Vector3 look = course.Place(entry + gap / 4, 0) - place;
        file.U32(0);
        file.U32(Follows | KeepsFraming | Shakes | (std::fabs(bend) < 0.02 ? uint32_t(ShowsHaze) : 0));
        Put(file, place);
        Put(file, Vec3Normalise(look));
        Put(file, {0, 1, 0});
        file.Float(0.55f);
        file.Float(Vec3Length(look));
        Put(file, course.Place(entry, 0));
        Put(file, {});
        Put(file, course.Place(exit, 0));
        file.U32(0);
        file.U32(60); // thousandths of the way to the wanted view, each tick
        for (int index = 0; index < 4; ++index)
            file.U32(0);
    }
    return file;
}

// In the air

/// Behind the bikes and above them, with a free look at the road and up to the sky.
CameraPlaces::View CameraPlaces::ChooseAbove(double along, Side wanted) const
{
    View best;
    for (const double aside : {24.0, 12.0, 0.0, -12.0, -24.0})
        for (const double behind : {45.0, 30.0, 18.0})
            for (const double high : {26.0, 34.0, 44.0})
            {
                const Vector3 place =
                    course.Place(along - behind, int(wanted) * aside) + Vector3{0, float(high), 0};
                const double score = 10 * Overlooks(place, along - 25, along + 45) +
                                     3 * Sees(place, place + Vector3{0, 300, 0}) -
                                     std::fabs(aside - 24) / 24 - std::fabs(behind - 45) / 30 -
                                     (high - 26) / 20;
                if (score > best.score)
                    best = {place, score};
            }
    return best;
}

/// Between houses it keeps to the streets; its points lie close together there, since it flies curves through them.
ByteWriter CameraPlaces::MakeFlight() const
{
    const int count = std::max(int(course.Length() / (circuit.city ? 30 : 220)), 4);
    ByteWriter file;
    for (const int word : {0, count, 0})
        file.U32(uint32_t(word));
    for (int i = 0; i < count; ++i)
    {
        const double along = course.Length() * i / count;
        const Vector3 look = course.Place(along, 0);
        const Vector3 place = circuit.city ? course.Place(along - 26, 0) + Vector3{0, 20, 0}
                                           : ChooseAbove(along, i % 2 ? Side::Left : Side::Right).place;
        file.U32(0);
        file.U32(0);
        Put(file, place);
        Put(file, Vec3Normalise(look - place));
        file.Float(0.28f);
        file.Float(Vec3Length(look - place));
        file.Float(0.4f);
    }
    return file;
}

ByteWriter CameraPlaces::MakeShots() const
{
    constexpr int count = 6;
    ByteWriter file;
    for (const int word : {0, 0, count})
        file.U32(uint32_t(word));
    for (int i = 0; i < count; ++i)
    {
        const double along = course.Length() * (i + 0.5) / count;
        View best;
        for (const double aside : {30.0, 18.0, 9.0, 0.0, -9.0, -18.0, -30.0})
            for (const double high : {12.0, 18.0, 7.0})
            {
                const Vector3 place =
                    course.Place(along, (i % 2 ? -1 : 1) * aside) + Vector3{0, float(high), 0};
                const double score =
                    10 * Overlooks(place, along + 20, along + 130) - std::fabs(aside - 30) / 30;
                if (score > best.score)
                    best = {place, score};
            }
        Put(file, best.place);
        Put(file, Vec3Normalise(course.Place(along + 90, 0) - best.place));
        Put(file, {0, 1, 0});
        file.Float(0.9f);
    }
    return file;
}
