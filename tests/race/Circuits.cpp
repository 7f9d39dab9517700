// Both circuits as a race finds them: where a cursor is on the road, what lies under it, and how bikes stand at the start.

#include "RaceDay.h"
#include "race/track/RecordFiles.h"

#include <cmath>

using Circuits = RaceDay;

/// A walk along the road, a step of a metre at a time; negative steps go backwards.
struct Walk
{
    const Track& track;
    double at = 0; ///< points from the first one
    float across = 0;

    /// The road from one point to the next bends, so the place is found between their crosswise lines.
    Vector3 Place() const
    {
        const int from = int(std::floor(at));
        const float t = float(at - std::floor(at));
        const auto crosswise = [&](int i)
        {
            const TrackSplinePoint& point = track.points[size_t(track.PointAt(i))];
            const Vector3 right = Vec3Normalise({-point.direction.z, 0, point.direction.x});
            return point.position + right * (across * (across > 0 ? point.rightEdge : -point.leftEdge));
        };
        return crosswise(from) * (1 - t) + crosswise(from + 1) * t;
    }
};

TEST_F(Circuits, CursorCountsLapsAndSectorsBothWays)
{
    for (const int number : openTracks)
        for (const float across : {-0.95f, 0.0f, 0.95f})
            for (const int direction : {1, -1})
            {
                SCOPED_TRACE(std::string(tracks[size_t(number)].filename) +
                             (direction < 0 ? " backwards" : " forwards"));
                const Track track(tracks[size_t(number)]);
                const double step = direction * double(track.points.size()) / track.length;
                ASSERT_EQ(track.sectors.size(), 2u);

                Walk walk{track, track.startPoint + 20.0, across};
                TrackCursor cursor;
                EXPECT_FALSE(cursor.Locate(track, walk.Place())) << "there was no place to look on from";
                int sectorLines = 0, lapLines = 0;
                for (double metres = 0; metres < 2 * double(track.length); ++metres)
                {
                    const LapPlace before = track.FromStart(cursor.place);
                    const int lap = cursor.lap;
                    walk.at += step;
                    ASSERT_TRUE(cursor.Locate(track, walk.Place()));
                    const LapPlace now = track.FromStart(cursor.place);
                    ASSERT_LT(std::abs(int16_t(now - before)), 65536 * 4 / track.length)
                        << "the cursor leaps " << metres << " metres on";
                    ASSERT_NEAR(cursor.across, across, 0.03f) << metres << " metres on";
                    const int way = -1000 * direction;
                    ASSERT_NEAR(cursor.LapsTo(track, LapPlace(now + way)) * 65536, way, 2)
                        << "over the line as well";
                    for (const LapPlace line : track.sectors)
                        sectorLines += (before < line) != (now < line) && std::abs(now - before) < 0x4000;
                    lapLines += cursor.lap != lap;
                    ASSERT_TRUE(cursor.lap == lap || now < 0x100 || now > 0xFF00)
                        << "a lap ends only at the line";
                }
                EXPECT_EQ(cursor.lap, 2 * direction);
                EXPECT_EQ(cursor.highestLap, direction > 0 ? 2 : 1);
                EXPECT_EQ(lapLines, 2);
                EXPECT_EQ(sectorLines, 4);
            }
}

TEST_F(Circuits, SectorsEndWhereTheTrackSays)
{
    for (const int number : openTracks)
    {
        const Track track(tracks[size_t(number)]);
        const auto sectorAt = [&](double point)
        {
            TrackCursor cursor;
            cursor.Locate(track, Walk{track, point}.Place());
            return FindTimingSector(track, cursor.place);
        };
        for (const int line : ReadRecordFile<int>(track.base + "spline_splits"))
            EXPECT_EQ(sectorAt(line + 0.5), sectorAt(line - 0.5) + 1) << track.base << line;
    }
}

static void ExpectGround(const Track& track, const Vector3& place)
{
    const auto hit = track.ground->SegmentTest(place + Vector3{0, 3, 0}, place - Vector3{0, 3, 0});
    ASSERT_TRUE(hit) << "there is a hole at " << place.x << ", " << place.z;
    ASSERT_NEAR(hit->point.y, place.y, 0.35f) << "at " << place.x << ", " << place.z;
}

TEST_F(Circuits, GroundLiesUnderEveryMetreOfRoadAndPitLane)
{
    for (const int number : openTracks)
    {
        SCOPED_TRACE(tracks[size_t(number)].filename.Text());
        const Track track(tracks[size_t(number)]);
        const double step = double(track.points.size()) / track.length;
        for (const float across : {-1.0f, -0.5f, 0.0f, 0.5f, 1.0f})
            for (double metres = 0; metres < double(track.length); ++metres)
                ASSERT_NO_FATAL_FAILURE(ExpectGround(track, Walk{track, metres * step, across}.Place()));

        const Vector3 lane = track.pitEnd - track.pitStart;
        ASSERT_GT(Vec3Length(lane), 100);
        for (float metres = 0; metres < Vec3Length(lane); ++metres)
            ASSERT_NO_FATAL_FAILURE(ExpectGround(track, track.pitStart + Vec3Normalise(lane) * metres));
    }
}

TEST_F(Circuits, ThePitLaneLeadsBackToTheRoadAlone)
{
    for (const int number : openTracks)
    {
        const Track track(tracks[size_t(number)]);
        if (track.slowZones.empty()) // there are no pits
            continue;
        constexpr float ways = 35, wall = 15, width = 14, height = 0.8f;
        const Vector3 lane = track.pitEnd - track.pitStart, way = Vec3Normalise(lane);
        const Vector3 right{-way.z * width, 0, way.x * width};
        const Vector3 toRoad = Dot(right, track.startLine - track.pitStart) > 0 ? right : -right;
        for (float metres = -ways; metres < Vec3Length(lane) + ways; ++metres)
        {
            const Vector3 place = track.Ground(track.pitStart + way * metres) + Vector3{0, height, 0};
            const bool hasWall = metres > -wall && metres < Vec3Length(lane) + wall;
            EXPECT_TRUE(track.ground->SegmentTest(place, place - toRoad)) << metres;
            EXPECT_TRUE(!hasWall || track.ground->SegmentTest(place, place + toRoad)) << metres;
        }
    }
}

/// The first second at the lights: nobody falls, rolls away, sinks or stands in another's place.
static void ExpectStandingField(Race& race)
{
    std::vector<Vector3> places;
    for (const auto& bike : race.bikes)
        places.push_back(bike->pose.position);
    for (int tick = 0; tick < 60; ++tick)
        race.Advance();
    for (size_t i = 0; i < places.size(); ++i)
    {
        SCOPED_TRACE("place " + std::to_string(i));
        const RaceBike& bike = *race.bikes[i];
        EXPECT_FALSE(bike.physics->body.crashed);
        EXPECT_LT(Vec3Length(bike.pose.position - places[i]), 0.5f);
        EXPECT_GT(bike.pose.up.y, 0.98f);
        EXPECT_GT(Dot(bike.pose.heading, bike.cursor.direction), 0.98f);
        for (size_t other = 0; other < i; ++other)
            EXPECT_GT(Vec3Length(places[i] - places[other]), 2.5f) << "beside " << other;
    }
}

TEST_F(Circuits, BikesStandOnEveryStartPlace)
{
    for (const int number : openTracks)
    {
        SCOPED_TRACE(tracks[size_t(number)].filename.Text());
        Race& field = StartRace(number, maxRaceBikes);
        ASSERT_EQ(field.bikes.size(), size_t(maxRaceBikes));
        for (const auto& bike : field.bikes)
        {
            EXPECT_GT(field.track.FromStart(bike->cursor.place), 0xC000)
                << "the first lap must begin at the line";
            EXPECT_LT(std::fabs(bike->cursor.across), 0.9f);
            EXPECT_EQ(bike->cursor.lap, 0);
            EXPECT_EQ(bike->cursor.highestLap, 1);
        }
        ExpectStandingField(field);
        RaceBike& best = *field.bikes[5]; // of a qualifying
        best.data.position.SetClamped(0);
        PlaceBikeOnGrid(best);
        EXPECT_LT(Vec3Length(best.pose.position - field.track.grid[0].position), 0.5f);
    }
}

TEST_F(Circuits, BikesStandInThePitLane)
{
    for (const int number : openTracks)
    {
        SCOPED_TRACE(tracks[size_t(number)].filename.Text());
        raceSettings.pitLaneStart = true;
        Race& field = StartRace(number, maxRaceBikes);
        for (const auto& bike : field.bikes)
            EXPECT_EQ(bike->cursor.lap, field.track.FromStart(bike->cursor.place) < 0x7FFF ? 1 : 0);
        ExpectStandingField(field);
        for (const auto& bike : field.bikes)
        {
            EXPECT_EQ(bike->inPitLane, !field.track.slowZones.empty()) << bike->index;
            EXPECT_EQ(bike->slowdownSpeed > 0, bike->inPitLane);
        }
    }
}

TEST_F(Circuits, InPracticeTheOthersAreAlreadyRiding)
{
    for (const int number : openTracks)
    {
        SCOPED_TRACE(tracks[size_t(number)].filename.Text());
        raceSettings.forcePitStart = true;
        Race& field = StartRace(number, maxRaceBikes, GameMode::Practice);
        EXPECT_EQ(field.bikes[0]->physics->body.speed, 0);
        EXPECT_LT(Vec3Length(field.bikes[1]->pose.position - field.track.grid.back().position), 1);
        std::vector<Vector3> places;
        for (size_t i = 2; i < field.bikes.size(); ++i)
        {
            const RaceBike& bike = *field.bikes[i];
            const float lap = float(bike.cursor.place) / 65536, middle = 0.9f * float(i) / maxRaceBikes;
            EXPECT_NEAR(lap, middle, 0.095f) << i;
            EXPECT_GT(bike.physics->body.speed, 10) << i;
            places.push_back(bike.pose.position);
        }
        field.Reset();
        for (size_t i = 0; i < places.size(); ++i)
            EXPECT_LT(Vec3Length(places[i] - field.bikes[i + 2]->pose.position), 1e-4f);
    }
}

TEST_F(Circuits, ReversedTracksAreOrdinaryOnes)
{
    for (const int number : openTracks)
    {
        SCOPED_TRACE(tracks[size_t(number)].filename.Text());
        const Track forward(tracks[size_t(number)]);
        initCheats[Cheat::ReverseTrack] = true;
        Race& field = StartRace(number, maxRaceBikes);
        const Track& track = field.track;
        ASSERT_EQ(track.points.size(), forward.points.size());
        for (const TrackSplinePoint& point : track.points)
            EXPECT_TRUE(point.leftEdge < 0 && point.rightEdge > 0 && point.lap >= 0 && point.lap <= 1);
        for (const auto& bike : field.bikes)
            EXPECT_GT(track.FromStart(bike->cursor.place), 0xC000);
        ExpectStandingField(field);
        initCheats[Cheat::ReverseTrack] = false;
    }
}
