#include "race/track/StartPlacement.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"

#include <algorithm>

/// Finds the bike on the road, with no lap ridden yet.
static void StartLap(RaceBike& bike)
{
    const Track& track = bike.race.track;
    TrackCursor& cursor = bike.cursor;
    cursor.Locate(track, bike.pose.position, false, !bike.entry.IsComputer());
    // The line lies beside the pit lane: whoever starts beyond it will not cross it in the first lap.
    cursor.lap = raceSettings.pitLaneStart && track.FromStart(cursor.place) < 0x7FFF ? 1 : 0;
    cursor.highestLap = 1;
}

/// As fast as the next stretch allows.
static void StartRiding(RaceBike& bike)
{
    constexpr float fastest = 26.816668f; // 60 miles an hour
    cBody& body = bike.physics->body;
    const float speed = std::min(bike.cursor.SafeSpeedAhead(bike.race.track), fastest);
    body.SetMomenta(bike.pose.heading * (body.mass * speed), {});
    body.previousLinearVelocity = body.linearVelocity;
}

void PlaceBike(RaceBike& bike, const StartPoint& start, bool riding)
{
    bike.pose.position = start.position;
    bike.pose.heading = start.direction;
    bike.pose.up = start.up;
    bike.pose.frameMove = {};
    bike.pose.headingChange = 0;
    StartLap(bike);
    TeleportBikeBody(*bike.physics);
    if (riding)
        StartRiding(bike);
    BlendBikeTowardsPose(*bike.physics);
}

void PlaceBikeOnGrid(RaceBike& bike)
{
    const std::vector<StartPoint>& grid = bike.race.track.grid;
    const size_t place = size_t(std::max(int(bike.data.position), 0));
    PlaceBike(bike, grid[std::min(place, grid.size() - 1)]);
}

void PlaceBikeInPitLane(RaceBike& bike)
{
    constexpr float gap = 0.05f; ///< of the lane, between two bikes
    const Track& track = bike.race.track;
    const bool reversed = initCheats[Cheat::ReverseTrack];
    const Vector3& front = reversed ? track.pitStart : track.pitEnd;
    const Vector3& back = reversed ? track.pitEnd : track.pitStart;

    StartPoint start;
    start.position = track.Ground(front + (back - front) * (float(int(bike.data.position)) * gap));
    start.direction = Vec3Normalise(front - back);
    start.up = {0, 1, 0};
    bike.StopLoopingSounds();
    PlaceBike(bike, start);
}

/// Random numbers of their own, so that a start never changes what comes after it.
struct ScatterNumbers
{
    uint32_t state = 123456789;
    float Next()
    {
        constexpr uint32_t range = 1u << 30;
        state = (state * 31415821 + 1) % range;
        return float(state) / float(range);
    }
};

/// The first point of the road, from this one on, that has ground under the racing line.
static StartPoint FindRoadAt(const Track& track, int point)
{
    for (size_t tried = 0; tried < track.points.size(); ++tried, ++point)
    {
        const TrackSplinePoint& road = track.points[size_t(track.PointAt(point))];
        const Vector3 above = road.linePosition + Vector3{0, 200, 0},
                      below = road.linePosition - Vector3{0, 1, 0};
        if (const auto hit = track.ground->SegmentTest(above, below))
            return {hit->point, road.direction, {0, 1, 0}};
    }
    const TrackSplinePoint& road = track.points[size_t(track.PointAt(point))];
    return {road.linePosition, road.direction, {0, 1, 0}};
}

/// All but the first are riding already, spread along the lap; the second one comes from the end of the grid.
static void ScatterBikes(Race& race)
{
    ScatterNumbers numbers;
    const Track& track = race.track;
    const float count = float(race.bikes.size()), points = float(track.points.size());
    for (size_t i = 1; i < race.bikes.size(); ++i)
    {
        const float lap = 0.2f * numbers.Next() - 0.1f + float(i) / count;
        const StartPoint onRoad = FindRoadAt(track, int(lap * points * 0.9f));
        PlaceBike(*race.bikes[i], i == 1 ? track.grid.back() : onRoad, true);
    }
}

void PlaceBikesAtStart(Race& race)
{
    const bool fromPits = raceSettings.forcePitStart || raceSettings.pitLaneStart;
    const GameMode mode = raceSettings.mode;
    const bool others =
        mode == GameMode::GPQualify || mode == GameMode::Practice || mode == GameMode::Preview;
    for (size_t i = 0; i < race.bikes.size(); ++i)
    {
        RaceBike& bike = *race.bikes[i];
        if (!fromPits)
            PlaceBikeOnGrid(bike);
        else if (i == 0 || !others)
            PlaceBikeInPitLane(bike);
    }
    if (fromPits && others)
        ScatterBikes(race);
}
