#include <gtest/gtest.h>

#include "WholeRace.h"
#include "files/AlignedStream.h"
#include "input/PlayerInput.h"
#include "physics/CollisionMesh.h"
#include "physics/Surfaces.h"
#include "race/bike/ReplayFrame.h"
#include "race/rider/RiderMoves.h"
#include "race/track/StartPlacement.h"

#include <algorithm>
#include <cmath>
#include <optional>

/// How far hands, feet and head may move within a tick: a hand's length.
constexpr float hand = 0.19f;
constexpr float thrownLimb = 0.45f; ///< of a body that tumbles
constexpr size_t ends[] = {5, 12, 13, 20, 21};

class RiderMoves : public testing::Test
{
protected:
    static void SetUpTestSuite() { LoadGame(std::getenv("BUILD_DIR")); }
    ~RiderMoves() override
    {
        race.reset();
        ClearGrid();
    }
    /// A rider at speed.
    Rider& RideAlong()
    {
        RideOff(2);
        return *race->bikes[0]->rider;
    }
    /// Ten seconds into a race.
    void RideOff(int riders)
    {
        race = MakeRace({.bikes = riders});
        while (race->clock < 600)
            Tick(*race);
    }
    static std::array<Vector3, 5> EndsOf(const Rider& rider)
    {
        const auto bones = rider.pose.WorldMatrices();
        std::array<Vector3, 5> places;
        for (size_t i = 0; i < places.size(); ++i)
            places[i] = (bones[ends[i]].translation - bones[0].translation) * rider.frame.rotation;
        return places;
    }
    /// One in which he slides along the ground.
    static const RiderClip& FindSlide(const Rider& rider)
    {
        return *std::ranges::find_if(rider.assets.played, [](const RiderClip& clip)
                                     { return clip.handler == &Fall && clip.root == RootMode::OnGround; });
    }
    /// By way of the movements that lead to it.
    static void FallInto(Rider& rider, const RiderClip& clip)
    {
        if (clip.from != CrashOnBike)
        {
            const auto& table = rider.assets.played;
            const auto before = std::find_if(table.begin(), table.end(),
                                             [&](const RiderClip& other)
                                             { return other.handler == &Fall && other.to == clip.from; });
            ASSERT_NE(before, table.end());
            FallInto(rider, *before);
            while (!rider.player.HasEnded())
                UpdateRider(rider);
        }
        SetClip(rider, &clip);
    }

    /// Of his neck, above the ground.
    float HeightOfHead(const Rider& rider) const
    {
        constexpr size_t head = 5;
        const Vector3 place =
            Vec3TransformByMatrix(rider.pose.WorldMatrices()[head].translation, rider.frame);
        return place.y - race->track.Ground(place).y;
    }

    std::unique_ptr<Race> race;

    /// The farthest that a hand, foot or head moves in one of the next ticks, seen from the rider's place.
    static float LargestStep(Rider& rider, int ticks)
    {
        float largest = 0;
        rider.PoseBones();
        std::array<Vector3, 5> before = EndsOf(rider);
        for (int tick = 0; tick < ticks; ++tick)
        {
            UpdateRider(rider);
            rider.PoseBones();
            const std::array<Vector3, 5> now = EndsOf(rider);
            for (size_t i = 0; i < now.size(); ++i)
                largest = std::max(largest, Vec3Length(now[i] - before[i]));
            before = now;
        }
        return largest;
    }
};

TEST_F(RiderMoves, NothingJumps)
{
    Rider& rider = RideAlong();
    ASSERT_EQ(rider.clip->Kind(), ClipRiding);
    for (const auto* const table : {&rider.assets.poses, &rider.assets.played})
        for (const RiderClip& clip : *table)
        {
            const bool falls = clip.handler == &Fall;
            rider.bike.physics->body.crashed = falls;
            if (falls)
                FallInto(rider, clip);
            else
                SetClip(rider, &clip);
            EXPECT_LT(LargestStep(rider, 400), falls ? thrownLimb : hand) << clip.name;
            if (!falls)
                continue;
            rider.bike.physics->body.crashed = false;
            rider.Reset(); // his bike stands on the road again
            LargestStep(rider, 100);
        }
}

TEST_F(RiderMoves, RidersWhoFlinchWhileBrakingSitUpSlowly)
{
    Rider& rider = RideAlong();
    const auto headAfterSecond = [&]
    {
        LargestStep(rider, 60);
        return rider.pose.WorldMatrices()[ends[0]].translation.y;
    };
    const float before = headAfterSecond();
    rider.bike.controls.brake = 255;
    EXPECT_GT(headAfterSecond(), before + 0.05f) << "he sits up";
    ASSERT_TRUE(ChooseMovement(rider, ClipNearHit, CrashAny, NearHard));
    LargestStep(rider, 5);
    EXPECT_LT(LargestStep(rider, 120), 0.1f);
    EXPECT_EQ(rider.clip, rider.assets.extreme);
}

/// Whoever wants to ride backwards looks there first.
TEST_F(RiderMoves, RidersWhoLookBackPutTheirFeetDownWhenTheyStop)
{
    Rider& rider = RideAlong();
    ASSERT_TRUE(ChooseMovement(rider, ClipLookStart | ClipLow));
    rider.look.timer = 1000;
    rider.bike.pose.frameMove = {};
    UpdateRider(rider);
    EXPECT_EQ(rider.clip->Kind(), ClipStopping);
}

TEST_F(RiderMoves, KneesAndElbowsStaySteadyInCorners)
{
    RideOff(8);
    constexpr size_t joints[] = {10, 11, 18, 19};
    struct Past
    {
        std::array<Vector3, 4> place, move;
        int steady = 0; ///< ticks of plain riding
    };
    std::vector<Past> riders(race->bikes.size());
    for (int tick = 0; tick < 2500; ++tick)
    {
        Tick(*race);
        for (const auto& bike : race->bikes)
        {
            Rider& rider = *bike->rider;
            Past& past = riders[size_t(&bike - race->bikes.data())];
            rider.PoseBones();
            past.steady = rider.clip == rider.assets.extreme ? past.steady + 1 : 0;
            for (size_t i = 0; i < std::size(joints); ++i)
            {
                const Vector3 place = rider.pose.WorldMatrices()[joints[i]].translation,
                              move = place - past.place[i];
                const float jolt = past.steady > 30 ? Vec3Length(move - past.move[i]) : 0;
                EXPECT_LT(jolt, 0.07f)
                    << "bone " << joints[i] << " of rider " << bike->index << " at " << race->clock;
                past.place[i] = place;
                past.move[i] = move;
            }
        }
    }
}

/// While he rides anything may begin; a gesture is cut short by a donut, and a look or a celebration also when he
/// stops.
static bool MayCutShort(const RiderClip& first, const RiderClip& second)
{
    const bool isDonut = second.handler == &Donut || second.handler == &Powerslide;
    const bool endsWithStop = first.handler == &Idle || first.handler == &LookAround;
    return first.handler == &Ride || isDonut || (endsWithStop && second.handler == &Stop);
}

TEST_F(RiderMoves, NothingIsCutShortWithAJump)
{
    Rider& rider = RideAlong();
    for (const auto* const table : {&rider.assets.poses, &rider.assets.played})
        for (const RiderClip& first : *table)
            for (const auto* const next : {&rider.assets.poses, &rider.assets.played})
                for (const RiderClip& second : *next)
                {
                    if (first.handler == &Fall || second.handler == &Fall || !MayCutShort(first, second))
                        continue;
                    SetClip(rider, &first);
                    LargestStep(rider, 25);
                    SetClip(rider, &second);
                    EXPECT_LT(LargestStep(rider, 15), hand) << first.name << " to " << second.name;
                }
}

TEST_F(RiderMoves, EveryFallGoesOnAsTheRulesAllow)
{
    Rider& rider = RideAlong();
    const std::vector<RiderClip>& table = rider.assets.played;
    for (const RiderClip& first : table)
        for (const RiderClip& second : table)
        {
            if (first.handler != &Fall || second.handler != &Fall || second.from != first.to)
                continue;
            rider.Reset();
            LargestStep(rider, 30);
            rider.bike.physics->body.crashed = true;
            FallInto(rider, first);
            while (rider.clip == &first && !rider.player.HasEnded())
                UpdateRider(rider);
            SetClip(rider, &second);
            ASSERT_LT(LargestStep(rider, 20), thrownLimb) << first.name << " to " << second.name;
            rider.bike.physics->body.crashed = false;
        }
}

/// A rider who hits one at full speed would be behind it a tick later. The pit wall has two sides, and must not throw
/// him to and fro between them.
TEST_F(RiderMoves, WallsStopRidersAtFullSpeed)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        race.reset(); // one at a time
        race = MakeRace({.track = track, .bikes = 1});
        while (race->start.step < StartStep::Racing)
            Tick(*race);
        RaceBike& bike = *race->bikes[0];
        GPBike& body = bike.physics->body;
        const TrackSplinePoint& road = race->track.points[40];
        const Vector3 middle = road.position + Vector3{0, 0.5f, 0};
        for (const float side : {-1.0f, 1.0f})
        {
            const Vector3 aside = Vec3Normalise(Cross({0, 1, 0}, road.direction)) * side;
            std::optional<SegmentHit> wall;
            for (float reach = 1; !wall && reach < 60; ++reach)
                wall = SegmentHitsWorld(middle, middle + aside * reach);
            ASSERT_TRUE(wall);
            for (const float slant : {0.0f, 1.0f})
                for (float metres = 5; metres < 6.5f; metres += 0.1f)
                {
                    const Vector3 way = Vec3Normalise(aside + road.direction * slant);
                    PlaceBike(bike, {race->track.Ground(wall->point - way * metres), way, {0, 1, 0}});
                    body.SetMomenta(way * (body.mass * 80), {});
                    for (int tick = 0; tick < 20; ++tick)
                        Tick(*race);
                    ASSERT_TRUE(body.crashed);
                    const auto toWall = [&]
                    { return Dot(bike.rider->Hips() - wall->point, wall->plane.normal); };
                    const float before = toWall();
                    Tick(*race);
                    EXPECT_GT(before, -1) << track << ", from " << metres << " metres";
                    EXPECT_NEAR(toWall(), before, 0.5f) << track << ", from " << metres << " metres";
                }
        }
    }
}

/// Where he turns over, the next movement may begin high above the road.
TEST_F(RiderMoves, RidersComeDownOnTheRoadAndNotThroughIt)
{
    Rider& rider = RideAlong();
    rider.bike.physics->body.crashed = true;
    FallInto(rider, FindSlide(rider));
    Vector3& root = rider.frame.translation;
    root.y += 2;
    for (int tick = 0; tick < 30; ++tick)
    {
        UpdateRider(rider);
        EXPECT_GT(root.y, race->track.Ground(root).y - 0.1f) << tick;
    }
}

TEST_F(RiderMoves, RidersWhoLandOnTheirHeadsStayOutOfTheRoad)
{
    Rider& rider = RideAlong();
    rider.bike.physics->body.crashed = true;
    FallInto(rider, FindSlide(rider));
    LargestStep(rider, 5);
    const Vector3 up = Vec3Normalise({0.2f, -1, 0});
    rider.frame.rotation = {{Cross(up, {0, 0, 1}), up, {0, 0, 1}}};
    const auto height = [&] { return rider.Hips().y - race->track.Ground(rider.Hips()).y; };
    rider.frame.translation.y += 0.4f - height();
    for (int tick = 0; tick < 30; ++tick)
    {
        UpdateRider(rider);
        EXPECT_GT(height(), 0.2f) << tick;
    }
}

TEST_F(RiderMoves, RidersDontStayUnderTheirBikes)
{
    Rider& rider = RideAlong();
    BikePose& bike = rider.bike.pose;
    rider.bike.physics->body.crashed = true;
    UpdateRider(rider);
    bike.position = race->track.Ground(bike.position) + Vector3{0, 1, 0};
    bike.heading = Vec3Normalise({bike.heading.x, 0, bike.heading.z});
    bike.up = {0, -1, 0};
    for (int tick = 0; tick < 30; ++tick)
    {
        UpdateRider(rider);
        EXPECT_GT(HeightOfHead(rider), 0) << tick;
    }
}

TEST_F(RiderMoves, HeadsStayOutOfTheRoadWhenBikesGoOverTheirFrontWheel)
{
    race = MakeRace({.bikes = 1, .player = 0});
    while (race->clock < 0)
        Tick(*race);
    Rider& rider = *race->bikes[0]->rider;
    GPBike& body = rider.bike.physics->body;
    Input& player = PlayerInputs[0];
    player.brake = player.frontBrake = 255;
    player.rider = 127;
    int ticksOver = 0;
    for (size_t point = 5; point < race->track.points.size(); point += 60)
    {
        const TrackSplinePoint& road = race->track.points[point];
        PlaceBike(rider.bike, {race->track.Ground(road.position), road.direction, {0, 1, 0}});
        body.SetMomenta(road.direction * (body.mass * 55), {});
        for (int tick = 0; tick < 300; ++tick)
        {
            Tick(*race);
            if (!body.crashed)
                continue;
            ticksOver += rider.clip && rider.clip->flags & ClipEndo;
            EXPECT_GT(HeightOfHead(rider), -0.05f) << "at " << point;
        }
    }
    EXPECT_GT(ticksOver, 50);
    player = {};
}

TEST_F(RiderMoves, HeadsStayOutOfTheRoadWhenBikesSlipAwayInCorners)
{
    RideOff(8);
    int ticksDown = 0, ticksInside = 0;
    for (int tick = 0; tick < 3000; ++tick)
    {
        Tick(*race);
        for (const auto& bike : race->bikes)
        {
            GPBike& body = bike->physics->body;
            if (std::fabs(body.leanAngle) > 40)
                body.StartCrash(CrashKind::Slide);
            const Rider& rider = *bike->rider;
            if (!rider.clip || !(rider.clip->flags & ClipLowside))
                continue;
            ++ticksDown;
            ticksInside += rider.pose.RootPosition().x * body.leanAngle > 0;
            EXPECT_GT(HeightOfHead(rider), -0.05f) << "rider " << bike->index << " at " << race->clock;
        }
    }
    EXPECT_GT(ticksDown, 300);
    EXPECT_GT(ticksInside, ticksDown * 9 / 10) << "nobody falls over his bike";
}

TEST_F(RiderMoves, RidersSlideUpAndDownHills)
{
    Rider& rider = RideAlong();
    const auto above = [&]
    { return rider.Hips().y - race->track.Ground(rider.Hips()).y - rider.pose.RootPosition().y; };
    for (const size_t hill : {614, 350})
    {
        rider.bike.physics->body.crashed = true;
        FallInto(rider, FindSlide(rider));
        UpdateRider(rider);
        rider.frame.rotation = {};
        const auto& points = race->track.points;
        Vector3& root = rider.frame.translation;
        root = race->track.Ground(points[hill].position);
        rider.move = Vec3Normalise(points[hill + 8].position - points[hill].position);
        for (int tick = 0; tick < 30; ++tick)
        {
            UpdateRider(rider);
            EXPECT_NEAR(above(), 0, 0.05f) << tick;
        }
        root.y += 1;
        rider.move = {};
        const Vector3 before = rider.Hips();
        for (int tick = 0; tick < 30; ++tick)
            UpdateRider(rider);
        EXPECT_LT(std::hypot(rider.Hips().x - before.x, rider.Hips().z - before.z), 0.1f)
            << "thrown downhill by coming down";
    }
}

/// Another machine's bike may turn up far away, and its rider hits nothing on the way there.
TEST_F(RiderMoves, RidersWhoLeapWithTheirBikeStayWithIt)
{
    race = MakeRace({.track = "tokyoex_2004", .bikes = 2});
    while (race->clock < 600)
        Tick(*race);
    const RaceBike& bike = *race->bikes[0];
    GPBike& body = bike.physics->body;
    body.SetPose(race->track.Ground(race->track.points[300].position) + Vector3{0, 0.6f, 0},
                 body.orientation);
    bike.physics->skin.Setup(body.position, body.rotation);
    race->bikes[0]->pose.blendCount = 4;
    body.StartCrash(CrashKind::Reported);
    for (int tick = 0; tick < 10; ++tick)
        Tick(*race);
    EXPECT_LT(Vec3Length(bike.rider->Hips() - body.position), 5);
}

/// A replay may go back from one fall to the moment before another.
TEST_F(RiderMoves, RidersWhoLeapInAReplayStayWithTheirBike)
{
    race = MakeRace({.track = "tokyoex_2004", .bikes = 2});
    while (race->clock < 600)
        Tick(*race);
    RaceBike& bike = *race->bikes[0];
    GPBike& body = bike.physics->body;
    const auto fall = [&]
    {
        body.StartCrash(CrashKind::Slide);
        for (int tick = 0; tick < 60; ++tick)
            Tick(*race);
    };
    std::vector<std::byte> bytes(8192);
    AlignedStream writer(bytes);
    WriteBikeFrame(writer, bike);
    const Vector3 pace = bike.rider->move;
    const TrackSplinePoint& elsewhere = race->track.points[300];
    PlaceBike(bike, {race->track.Ground(elsewhere.position), elsewhere.direction, {0, 1, 0}});
    fall();
    AlignedStream reader(bytes);
    ASSERT_TRUE(ReadBikeFrame(reader, bike));
    ++bike.jumps;
    EXPECT_LT(Vec3Length(bike.rider->move - pace), 0.05f) << "he may be thrown off at once";
    fall();
    EXPECT_LT(Vec3Length(bike.rider->Hips() - body.position), 20);
}

TEST_F(RiderMoves, RidersGetUpWhenTheyNoLongerSlide)
{
    Rider& rider = RideAlong();
    rider.bike.physics->body.crashed = true;
    const RiderClip& slide = FindSlide(rider);
    for (const float speed : {0.5f, 0.0f})
    {
        FallInto(rider, slide);
        for (int tick = 0; rider.clip == &slide && tick < 600; ++tick)
        {
            rider.move = {speed, 0, 0};
            UpdateRider(rider);
        }
        EXPECT_EQ(rider.clip->Kind() == ClipRecover, speed == 0);
    }
}

/// On the ground he may still roll over; once off it he stays up.
TEST_F(RiderMoves, NobodyHopsWhileGettingUp)
{
    Rider& rider = RideAlong();
    rider.bike.physics->body.crashed = true;
    for (const RiderClip& clip : rider.assets.played)
    {
        if (clip.Kind() != ClipRecover)
            continue;
        FallInto(rider, clip);
        float highest = 0;
        for (int tick = 0; !rider.player.HasEnded(); ++tick)
        {
            UpdateRider(rider);
            const float height = rider.pose.RootPosition().y;
            highest = std::max(highest, height);
            ASSERT_TRUE(highest < 0.5f || height > highest - 0.16f) << clip.name << ", " << tick;
        }
    }
}

/// Where he lies is no wall, even if it slopes towards one.
TEST_F(RiderMoves, SlopingGroundHidesNoWall)
{
    Rider& rider = RideAlong();
    rider.bike.physics->body.crashed = true;
    LargestStep(rider, 5);
    const Vector3 place = rider.frame.translation, slope = Vec3Normalise({-0.2f, 1, 0});
    rider.skin.contacts = {{SurfaceTrack, 0.01f, slope, place},
                           {SurfaceCrashBarrier, 0.1f, {1, 0, 0}, place}};
    ResolveContacts(rider);
    EXPECT_NEAR(rider.frame.translation.x, place.x + 0.1f, 1e-3f);
}

TEST_F(RiderMoves, HardBlowsThrowRidersBackHard)
{
    Rider& rider = RideAlong();
    rider.bike.physics->body.crashed = true;
    for (const auto& [speed, kind] : {std::pair(0.4f, ClipRebound), std::pair(0.1f, ClipSlowRebound)})
    {
        FallInto(rider, FindSlide(rider));
        rider.reboundWait = 0;
        rider.move = {-speed, 0, 0};
        rider.skin.contacts = {{SurfaceCrashBarrier, 0.1f, {1, 0, 0}, rider.Hips()}};
        ResolveContacts(rider);
        EXPECT_EQ(rider.clip->Kind(), uint32_t(kind)) << speed;
    }
}

TEST_F(RiderMoves, RecordingsBringRidersBack)
{
    Rider& rider = RideAlong();
    for (const bool falls : {false, true})
    {
        rider.bike.physics->body.crashed = falls;
        for (int i = 0; i < 50; ++i)
            UpdateRider(rider);
        std::vector<std::byte> bytes(4096);
        AlignedStream writer(bytes);
        WriteRider(writer, rider);
        ASSERT_FALSE(writer.Overflowed());
        const size_t size = writer.Position();

        const RiderClip* const clip = rider.clip;
        const Vector3 root = rider.frame.translation;
        for (int i = 0; i < 30; ++i)
            UpdateRider(rider);
        AlignedStream reader(bytes);
        ASSERT_TRUE(ReadRider(reader, rider));
        EXPECT_EQ(reader.Position(), size);
        EXPECT_EQ(rider.clip, clip);
        if (falls)
        {
            EXPECT_EQ(rider.frame.translation, root);
        }

        // Damaged ones are refused, or give something that goes on.
        for (size_t length = 0; length < size; ++length)
        {
            AlignedStream cut(std::span<std::byte>(bytes.data(), length));
            EXPECT_FALSE(ReadRider(cut, rider)) << length;
        }
        for (size_t i = 0; i < size; ++i)
        {
            std::vector<std::byte> damaged = bytes;
            damaged[i] ^= std::byte(0xFF);
            AlignedStream stream(damaged);
            if (ReadRider(stream, rider))
                UpdateRider(rider);
        }
    }
}
