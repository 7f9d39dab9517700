// The small files beside the model. Numbers are little-endian, places in metres.

#include "CameraPlaces.h"
#include "TrackFiles.h"

#include "common/ByteWriter.h"

#include <algorithm>
#include <cmath>

namespace fs = std::filesystem;

static void PutText(ByteWriter& file, std::string text, size_t size)
{
    text.resize(size);
    file.Put(std::as_bytes(std::span(text)));
}

/// How loud the spectators of one side are: as close as the nearest stand is.
static int Crowd(const Circuit& circuit, const Course& course, double along, Side side)
{
    double loudest = 0;
    for (const Thing& thing : circuit.things)
        if (thing.kind == "stand" && thing.side == side)
        {
            const double from = course.Along(thing, thing.from), to = course.Along(thing, thing.to);
            const double away = std::max({from - along, along - to, 0.0});
            loudest = std::max(loudest, 1 - away / 120);
        }
    return int(255 * loudest);
}

static ByteWriter MakeSpline(const Circuit& circuit, const Course& course, const RacingLine& line)
{
    ByteWriter file;
    file.Float(float(course.Length()));
    const auto ridden = [&](int i) { return course[i].place + course[i].Right() * float(line[i].right); };
    for (int i = 0; i < course.Count(); ++i)
    {
        const CoursePoint& point = course[i];
        Put(file, point.place);
        Put(file, Vec3Normalise(course[i + 1].place - course[i - 1].place));
        file.Float(float(-point.width / 2));
        file.Float(float(point.width / 2));
        Put(file, ridden(i));
        Put(file, Vec3Normalise(ridden(i + 1) - ridden(i - 1)));
        file.Float(float(line[i].right / (point.width / 2)));
        file.Float(float(i) / float(course.Count()));
        file.Float(0);
        const int left = Crowd(circuit, course, i * course.Step(), Side::Left),
                  right = Crowd(circuit, course, i * course.Step(), Side::Right);
        for (const int value : {left, right, left, right})
            file.U8(uint32_t(value));
        file.U32(0); // no tunnel
    }
    return file;
}

static ByteWriter MakePoints(const Land& land, double start)
{
    Roadside::Pits pits = land.roadside.pits;
    const bool hasPits = pits.side != Side::Over;
    if (!hasPits) // bikes wait at the edge of the road then, behind the line
        pits = {Side::Right, start - 180, start + 10};
    const auto lane = [&](double along)
    {
        const double edge = land.course.At(along).width / 2;
        return land.Ground(along,
                           int(pits.side) *
                               (hasPits ? edge + Roadside::pitWall + Roadside::pitLane * 0.55 : edge - 1.2));
    };
    const std::pair<const char*, Vector3> points[] = {{"start", land.course.Place(start, 0)},
                                                      {"pit_start", lane(pits.from + 20)},
                                                      {"pit_end", lane(pits.to - 20)}};
    ByteWriter file;
    file.U32(3);
    for (const auto& [name, place] : points)
    {
        PutText(file, name, 32);
        Put(file, place);
    }
    return file;
}

static ByteWriter MakeGrid(const Course& course, double start)
{
    ByteWriter file;
    file.U32(gridPlaces);
    for (int i = 0; i < gridPlaces; ++i)
    {
        const double along = start - gridFirst - gridGap * i;
        Put(file, course.Place(along, GridSide(i)));
        Put(file, course.At(along).ahead);
        Put(file, {0, 1, 0});
    }
    return file;
}

static ByteWriter MakeTurns(const Circuit& circuit, const Course& course)
{
    ByteWriter file;
    uint32_t count = 0;
    for (const Piece& piece : circuit.pieces)
        count += piece.turn != 0;
    file.U32(count);
    for (size_t i = 0; i < circuit.pieces.size(); ++i)
        if (circuit.pieces[i].turn != 0)
        {
            const std::string name = circuit.pieces[i].name.substr(0, 59);
            PutText(file, name, name.size() + 1);
            file.U32(uint32_t((course.Begin(int(i)) + course.PieceLength(int(i)) / 2) / course.Step()));
        }
    return file;
}

/// Three parts of the lap, counted from the start line: where times are taken, and which points have a best
/// time of their own.
struct Sectors
{
    static constexpr int count = 3;
    const int points, start; ///< of the spline, and the one at the start line

    uint32_t Begin(int i) const { return uint32_t((start + points * i / count) % points); }
    ByteWriter MakeTimes() const
    {
        ByteWriter file;
        file.U32(count - 1);
        for (int i = 1; i < count; ++i)
            file.U32(Begin(i));
        return file;
    }
    ByteWriter MakeSplits() const
    {
        ByteWriter file;
        file.U32(count);
        for (int i = 0; i < count; ++i)
            for (const uint32_t number :
                 {Begin(i), (Begin(i + 1) + uint32_t(points) - 1) % uint32_t(points), uint32_t(i)})
                file.U32(number);
        return file;
    }
};

// Boxes

/// A level box, with its length along `way`. `size` is its length, height and width.
static void PutBox(ByteWriter& file, const Vector3& middle, const Vector3& way, const Vector3& size)
{
    Put(file, middle);
    Put(file, way);
    Put(file, {0, 1, 0});
    for (const float extent : {size.z, size.y, size.x}) // across, upwards, along
        file.Float(extent);
}

/// Whoever rides into the sea is put back on the road: a box behind each piece of the shore that is in no road's way.
static ByteWriter MakeResets(const Circuit& circuit, const Land& land)
{
    constexpr float ashore = 8, deep = 240;
    ByteWriter boxes;
    uint32_t count = 0;
    for (size_t i = 0; i + 1 < circuit.coast.size(); ++i)
    {
        const Vector3 from = WorldPlace(circuit.coast[i]), to = WorldPlace(circuit.coast[i + 1]);
        const Vector3 way = Vec3Normalise(to - from), middle = (from + to) * 0.5f;
        Vector3 out{-way.z, 0, way.x};
        if (land.FromSea(middle + out * 20) > 0)
            out = -out;
        const Vector3 centre = middle + out * (ashore + deep / 2);
        const float length = Vec3Length(to - from);
        const auto isInside = [&](const Vector3& place)
        {
            const Vector3 d = place - centre;
            return std::fabs(Dot(d, way)) < length / 2 + 20 && std::fabs(Dot(d, out)) < deep / 2 + 20;
        };
        bool isFree = true;
        for (int point = 0; point < land.course.Count(); ++point)
            isFree &= !isInside(land.course[point].place);
        if (!isFree)
            continue;
        PutBox(boxes, centre, way, {length, 60, deep});
        ++count;
    }
    ByteWriter file;
    file.U32(count);
    file.Put(boxes.bytes);
    return file;
}

/// Nobody races along the pit lane.
static ByteWriter MakeSlowZones(const Land& land)
{
    constexpr uint32_t kmh = 60;
    const Roadside::Pits& pits = land.roadside.pits;
    ByteWriter file;
    file.U32(pits.side != Side::Over);
    if (pits.side == Side::Over)
        return file;
    const double middle = (pits.from + pits.to) / 2;
    const CoursePoint& road = land.course.At(middle);
    const double right = int(pits.side) * (road.width / 2 + Roadside::pitWall + Roadside::pitLane / 2);
    PutBox(file, land.Ground(middle, right), road.ahead,
           {float(pits.to - pits.from), 12, float(Roadside::pitLane)});
    file.U32(kmh);
    return file;
}

void WriteRaceFiles(const fs::path& folder, const std::string& name, const Circuit& circuit, const Land& land,
                    const RacingLine& line, const RayCaster& rays)
{
    const Course& course = land.course;
    const auto write = [&](const char* kind, const ByteWriter& file)
    { Save(folder / (name + "." + kind), file.bytes); };
    const auto words = [](std::initializer_list<uint32_t> numbers)
    {
        ByteWriter file;
        for (const uint32_t number : numbers)
            file.U32(number);
        return file;
    };
    const double start = StartLine(circuit, course);
    const Sectors sectors{course.Count(), int(start / course.Step())};

    write("offset", words({0, 0, 0}));
    write("spline", MakeSpline(circuit, course, line));
    write("points", MakePoints(land, start));
    write("spline_turns", MakeTurns(circuit, course));
    write("start", MakeGrid(course, start));
    write("qualstart", words({0}));
    write("spline_splits", sectors.MakeTimes());
    const CameraPlaces cameras(circuit, land, line, rays);
    constexpr double photographers[] = {1.5, 5}, masts[] = {4, 8};
    write("trackcams", cameras.MakeChain(CameraPlaces::FirstCamera::FilmsStart, 4.5, photographers, 2.3));
    write("tolmcams", cameras.MakeChain(CameraPlaces::FirstCamera::FilmsLaps, 6, masts, 3.6));
    write("helicams", cameras.MakeFlight());
    write("orvelcams", cameras.MakeShots());
    write("resets", MakeResets(circuit, land));
    write("slow", MakeSlowZones(land));
    write("screens", words({0}));
    write("map", sectors.MakeSplits());

    ByteWriter sun;
    Put(sun, -SunDirection(circuit));
    write("sun", sun);
    WriteCones(folder / (name + ".instances"), circuit, land);
    Save(folder / "startlights.params", {}); // the display knows no settings for them yet
}
