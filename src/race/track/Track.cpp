#include "race/track/Track.h"

#include "core/Cheats.h"
#include "core/Log.h"
#include "files/DataFiles.h"
#include "gamedata/RaceSettings.h"
#include "physics/CollisionFile.h"
#include "race/track/RecordFiles.h"
#include "race/track/TrackCursor.h"

#include <algorithm>

constexpr int maxGrid = 26, maxSectors = 3, maxSplits = 45, maxTurnName = 59;
constexpr float longestGap = 10; ///< metres; a longer one counts as none

static Vector3 ReadVector(Loader& loader)
{
    Vector3 v;
    v.x = loader.ReadFloat();
    v.y = loader.ReadFloat();
    v.z = loader.ReadFloat();
    return v;
}
static Vector3 ReadVectorFile(const std::string& path)
{
    Loader loader(path);
    return ReadVector(loader);
}

static bool IsReversed()
{
    return initCheats[Cheat::ReverseTrack];
}

// Boxes

bool TrackBox::Contains(const Vector3& point) const
{
    const Vector3 d = point - centre;
    const auto isWithin = [&](const Vector3& axis, float size)
    { return std::fabs(Dot(d, axis)) < Dot(axis, axis) * (size / 2); };
    return isWithin(u, sizeU) && isWithin(v, sizeV) && isWithin(Cross(u, v), sizeW);
}

bool ContainsAny(const std::vector<TrackBox>& boxes, const Vector3& point)
{
    return std::any_of(boxes.begin(), boxes.end(), [&](const TrackBox& box) { return box.Contains(point); });
}

// The road

/// How much a path turns at `at`, seen from above: 0 straight to 1.
static float BendBetween(const Vector3& before, const Vector3& at, const Vector3& after)
{
    const auto level = [](const Vector3& way) { return Vec3Normalise({way.x, 0, way.z}); };
    const Vector3 a = level(at - before), b = level(after - at);
    const float lengths = Vec3Length(a) + Vec3Length(b);
    return lengths > 1 ? std::min(std::fabs(a.z * b.x - b.z * a.x) / lengths, 1.0f) : 0;
}

int Track::PointAt(int point) const
{
    const int count = int(points.size());
    return (point % count + count) % count;
}

float Track::BendAt(int point, int reach) const
{
    return BendBetween(points[size_t(PointAt(point - reach))].linePosition,
                       points[size_t(PointAt(point))].linePosition,
                       points[size_t(PointAt(point + reach))].linePosition);
}

Vector3 Track::Ground(const Vector3& point) const
{
    // A vertical line may slip through between two triangles; its neighbours don't.
    constexpr Vector3 way{0, 100, 0};
    for (const Vector3& aside : {Vector3{}, Vector3{0.01f, 0, 0}, Vector3{0.01f, 0, 0.01f}})
        if (const auto hit = ground->SegmentTest(point + aside + way, point + aside - way))
            return {point.x, hit->point.y, point.z};
    return point;
}

static void ReversePoints(std::vector<TrackSplinePoint>& points)
{
    std::reverse(points.begin(), points.end());
    for (TrackSplinePoint& point : points)
    {
        point.direction = -point.direction;
        point.lineDirection = -point.lineDirection;
        point.lineOffset = -point.lineOffset;
        point.lap = 1 - point.lap;
        const float left = point.leftEdge;
        point.leftEdge = -point.rightEdge;
        point.rightEdge = -left;
        std::swap(point.sides[0], point.sides[1]);
        std::swap(point.sides[2], point.sides[3]);
    }
}

static void LoadSpline(Track& track)
{
    constexpr int neighbours = 5;
    Loader loader(track.base + "spline");
    track.length = loader.ReadFloat();
    track.points =
        ReadRecords<TrackSplinePoint>(loader, size_t(loader.BytesLeft()) / sizeof(TrackSplinePoint));
    if (track.points.size() < 2 * neighbours)
    {
        loader.Fail();
        track.points.resize(2 * neighbours);
    }
    if (IsReversed())
        ReversePoints(track.points);

    const int count = int(track.points.size());
    std::vector<float> bends(size_t(count), 0);
    for (int i = 0; i < count; ++i)
        bends[size_t(i)] = track.BendAt(i, neighbours);
    for (int i = 0; i < count; ++i)
    {
        track.bends.push_back((bends[size_t(i)] + bends[size_t(track.PointAt(i - 1))]) / 2);
        const float gap = Vec3Length(track.points[size_t(track.PointAt(i + 1))].linePosition -
                                     track.points[size_t(i)].linePosition);
        track.gaps.push_back(gap > longestGap ? 0 : gap);
    }
}

// Places on it

struct NamedPoint
{
    char name[32];
    Vector3 position;
};

static void LoadPoints(Track& track)
{
    track.startLine = track.points[0].position;
    for (const NamedPoint& point : ReadRecordFile<NamedPoint>(track.base + "points"))
    {
        const std::string_view name(point.name, strnlen(point.name, sizeof point.name));
        if (name == "start")
            track.startLine = point.position;
        else if (name == "pit_start")
            track.pitStart = point.position;
        else if (name == "pit_end")
            track.pitEnd = point.position;
    }
    TrackCursor cursor;
    cursor.Locate(track, track.startLine);
    track.startPoint = std::max(cursor.point, 0);
    track.startPlace = cursor.place;
}

static void LoadTurns(Track& track)
{
    Loader loader(track.base + "spline_turns");
    for (uint32_t left = loader.ReadU32(); left > 0 && loader.BytesLeft() > 0; --left)
    {
        TrackTurn& turn = track.turns.emplace_back();
        for (char letter = char(loader.ReadU8()); letter; letter = char(loader.ReadU8()))
            if (int(turn.name.size()) < maxTurnName)
                turn.name += letter;
        turn.value = int(loader.ReadU32());
    }
    if (track.turns.empty())
        track.turns.push_back({"test turn", 0});
}

static void LoadSectors(Track& track)
{
    for (const int point : ReadRecordFile<int>(track.base + "spline_splits"))
        if (track.sectors.size() < maxSectors)
        {
            TrackCursor cursor;
            cursor.Locate(track, track.points[size_t(track.PointAt(point))].position);
            track.sectors.push_back(track.FromStart(cursor.place));
        }
}

static void LoadSplits(Track& track)
{
    struct Record
    {
        int first, last, value;
    };
    Loader loader(track.base + "map");
    const std::vector<Record> records = ReadCountedRecords<Record>(loader, maxSplits);
    const int count = int(records.size());
    track.splits.resize(records.size());
    for (int i = 0; i < count; ++i)
    {
        auto [first, last, value] = records[size_t(i)];
        if (IsReversed())
            std::tie(first, last) = std::pair(track.PointAt(-last - 1), track.PointAt(-first - 1));
        const int place = IsReversed() && i < count - 1 ? count - i - 2 : i;
        track.splits[size_t(place)] = {
            .first = track.PointAt(first), .last = track.PointAt(last), .value = value};
    }
}

/// On a reversed track, moves a place as far beyond the line as it was before it, and to the other side of the road.
static Vector3 MirrorStart(const Track& track, const Vector3& position, TrackCursor& cursor)
{
    const float across = cursor.across;
    const Vector3 mirrored =
        position + cursor.direction * (2 * Dot(track.startLine - position, cursor.direction));
    cursor.Locate(track, mirrored, false);
    return cursor.PointAcross(-across);
}

static std::vector<StartPoint> LoadGrid(const Track& track, const std::string& path)
{
    Loader loader(path);
    std::vector<StartPoint> grid = ReadCountedRecords<StartPoint>(loader, maxGrid);
    if (grid.empty())
    {
        TrackCursor cursor;
        cursor.Locate(track, {});
        return {{cursor.position, cursor.direction, {0, 1, 0}}};
    }
    for (StartPoint& start : grid)
    {
        TrackCursor cursor;
        cursor.Locate(track, start.position);
        if (IsReversed())
            start.position = MirrorStart(track, start.position, cursor);
        if (raceSettings.startPointFlags & 1 || start.direction == Vector3{})
            start.direction = cursor.direction;
        start.position = track.Ground(start.position);
        start.up = {0, 1, 0};
    }
    return grid;
}

static void LoadSkidpan(Track& track)
{
    track.skidpan = ReadRecordFile<TrackBox>(track.base + "skidpan");
    const auto firstPoint = [&](const char* kind)
    {
        const std::vector<NamedPoint> points = ReadRecordFile<NamedPoint>(track.base + kind);
        return points.empty() ? Vector3{} : points[0].position;
    };
    TrackCursor cursor;
    cursor.Locate(track, firstPoint("skidpan_entrance"));
    track.skidpanEntrance = std::max(cursor.point, 0);
    track.skidpanCentre = firstPoint("skidpan_center");
}

Track::Track(const TrackData& data)
    : data(data), base("tracks/" + std::string(data.filename) + "/" + std::string(data.filename) + ".")
{
    offset = ReadVectorFile(base + "offset") * -0.01f;
    LoadSpline(*this);
    {
        Loader loader(base + "collision");
        ground = LoadTrackCollision(loader);
    }
    LoadPoints(*this);
    LoadTurns(*this);
    grid = LoadGrid(*this,
                    *raceSettings.startPointFile ? std::string(raceSettings.startPointFile) : base + "start");
    qualifyGrid = LoadGrid(*this, base + "qualstart");
    LoadSectors(*this);
    sun = ReadVectorFile(base + "sun");
    screens = ReadRecordFile<TrackBox>(base + "screens");
    resets = ReadRecordFile<TrackBox>(base + "resets");
    slowZones = ReadRecordFile<SlowZone>(base + "slow");
    if (data.hasSkidCams)
        LoadSkidpan(*this);
    LoadSplits(*this);
    LoadTweakFile("(noassert)|tracks/" + std::string(data.filename) + "/startlights.params");
}

Track::~Track() = default;

// Splits

int Track::FindSplit(int point) const
{
    for (size_t i = 0; i < splits.size(); ++i)
    {
        const auto& [first, last, value, bike, time] = splits[i];
        if (first < last ? first <= point && point <= last
                         : first > last && (point >= first || point <= last))
            return int(i);
    }
    return 0;
}

void Track::RecordSplitBest(int split, uint32_t time, int bike, bool isShared)
{
    if (split < 0 || split >= int(splits.size()))
        return;
    TrackSplit& best = splits[size_t(split)];
    if (time < best.bestTime || (isShared && time == best.bestTime && bike < best.bestBike))
    {
        best.bestTime = time;
        best.bestBike = bike;
    }
}

void Track::ClearSplitBests()
{
    for (TrackSplit& split : splits)
    {
        split.bestBike = -1;
        split.bestTime = UINT32_MAX;
    }
}
