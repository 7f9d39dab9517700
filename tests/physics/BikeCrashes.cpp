// When a rider stays on, and when not.

#include "BikeStand.h"
#include "physics/InstanceTweaks.h"
#include "physics/Instances.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>

static const char* const model = "hayatori_h5r";

/// Sets the bike rolling along its heading.
static void Push(BikePhysics& bike, float kmh)
{
    bike.body.SetMomenta(bike.body.rotation.row[2] * (kmh / 3.6f * bike.body.mass), {});
}

static void Tick(BikeStand& stand, int ticks)
{
    for (int i = 0; i < ticks; ++i)
        stand.Tick();
}

/// A wall 4 metres high across the way at z = 0, facing towards lower z.
static Ground WithWall()
{
    constexpr float w = 200, h = 4;
    Ground ground{.size = 400};
    ground.more = {{{{-w, 0, 0}, {-w, h, 0}, {w, h, 0}}, 10}, {{{-w, 0, 0}, {w, h, 0}, {w, 0, 0}}, 10}};
    return ground;
}

TEST(BikeCrashes, AWallThrowsTheRiderByTheSpeedTowardsIt)
{
    const struct
    {
        float kmh, degrees; ///< from straight on
        bool falls;
    } cases[] = {{15, 0, false}, {40, 0, true},    {120, 0, true},
                 {250, 0, true}, {100, 85, false}, {100, 50, true}};
    for (const auto& [kmh, degrees, falls] : cases)
    {
        SCOPED_TRACE(testing::Message() << kmh << " km/h at " << degrees << " degrees");
        BikeStand stand(WithWall());
        const float angle = degrees / 57.2958f;
        BikePhysics& bike = stand.Add(model, {0, 0, -1.5f}, {std::sin(angle), 0, std::cos(angle)});
        Push(bike, kmh);
        float furthest = -10;
        for (int i = 0; i < 60; ++i)
        {
            stand.Tick();
            furthest = std::max(furthest, bike.body.position.z);
        }
        EXPECT_EQ(bike.body.crashed, falls);
        EXPECT_LT(furthest, 0.5f) << "no wall lets a bike through";
    }
}

TEST(BikeCrashes, LosingTheBalanceThrowsTheRider)
{
    struct Case
    {
        const char* what;
        std::function<void(GPBike&)> upset;
        bool falls;
    };
    const auto slide = [](float speed)
    { return [speed](GPBike& b) { b.SetMomenta(b.rotation.row[2] * 30 + b.rotation.row[0] * speed, {}); }; };
    const auto lean = [](float degrees, float speed)
    {
        return [=](GPBike& b)
        {
            b.Teleport({0, 0.45f, 0}, RotationAboutZ(degrees / 57.2958f));
            b.SetMomenta({0, 0, speed}, {});
        };
    };
    const Case cases[] = {
        {"a small slide", slide(3), false},
        {"spinning like a top",
         [](GPBike& b) {
             b.SetMomenta({0, 0, 20}, {0, 4, 0});
         },
         true},
        {"rolling backwards",
         [](GPBike& b) {
             b.SetMomenta({0, 0, -5}, {});
         },
         true},
        {"leaned while riding", lean(40, 20), false},
        {"leaned while standing, with a foot down", lean(40, 0), false},
        {"lying down while standing", lean(60, 0), true},
        {"lying down while riding", lean(80, 20), true},
    };
    for (const Case& test : cases)
    {
        SCOPED_TRACE(test.what);
        BikeStand stand({.size = 800});
        BikePhysics& bike = stand.Add(model);
        Tick(stand, 30);
        test.upset(bike.body);
        Tick(stand, 90);
        EXPECT_EQ(bike.body.crashed, test.falls);
    }

    // Short slides don't add up.
    BikeStand stand({.size = 4000});
    GPBike& bike = stand.Add(model).body;
    Tick(stand, 30);
    for (int i = 0; i < 10; ++i)
        for (const float speed : {12.0f, 0.0f})
        {
            bike.SetMomenta(bike.rotation.row[2] * 30 + bike.rotation.row[0] * speed, {});
            Tick(stand, speed > 0 ? 6 : 20);
        }
    EXPECT_FALSE(bike.crashed);
}

TEST(BikeCrashes, AFallenBikeSlidesToRestAndRidesAgainAfterATeleport)
{
    BikeStand stand({.size = 2000});
    BikePhysics& bike = stand.Add(model, {0, 0, -500});
    Tick(stand, 30);
    bike.body.Teleport(bike.body.position, RotationAboutZ(0.3f));
    Push(bike, 150);
    bike.body.StartCrash(CrashKind::Hit);
    bike.body.StartCrash(CrashKind::Roll);
    EXPECT_EQ(bike.body.crashKind, CrashKind::Hit) << "the first cause counts";
    Tick(stand, 60 * 12);
    EXPECT_EQ(bike.body.linearVelocity, Vector3{});
    EXPECT_GT(bike.body.position.z, -480);
    EXPECT_LT(bike.body.position.z, -300);
    EXPECT_LT(std::fabs(bike.body.rotation.row[1].y), 0.6f) << "it lies on its side";

    bike.owner.pose.position = bike.body.position;
    bike.owner.pose.heading = {0, 0, 1};
    bike.owner.pose.up = {0, 1, 0};
    TeleportBikeBody(bike);
    PlaceBikeOnGround(bike);
    bike.owner.input.throttle = 255;
    Tick(stand, 180);
    EXPECT_FALSE(bike.body.crashed);
    EXPECT_GT(bike.body.ForwardSpeed(), 25);
}

/// Whatever has happened to a bike, it starts afresh wherever it is put: to the bit, or races could not be
/// repeated.
TEST(BikeCrashes, ABikeThatIsPutBackRidesLikeANewOne)
{
    BikeStand stand({.size = 2000});
    BikePhysics& bike = stand.Add(model);
    const auto start = [&]
    {
        bike.owner.pose = {};
        bike.owner.input = {};
        TeleportBikeBody(bike);
        raceConditions.clock = 0;
    };
    const auto ride = [&]
    {
        for (int i = 0; i < 300; ++i)
        {
            bike.owner.input = {.steer = int8_t(i > 120 ? 60 : 0), .throttle = uint8_t(i < 200 ? 255 : 90)};
            stand.Tick();
        }
        return bike.body.SaveState();
    };
    start();
    const GPBikeState fresh = ride();
    const std::function<void()> lives[] = {
        [&] { bike.owner.input = {.steer = 127, .throttle = 255}; },      // leaned
        [&] { bike.owner.input = {.throttle = 255, .frontBrake = 255}; }, // spinning
        [&] { bike.body.StartCrash(CrashKind::Hit); },                    // lying
        [&] {
            bike.body.Teleport({0, 0.45f, 0}, RotationAboutZ(0.9f));
        }, // falling over
        [&] {
            bike.body.Teleport({0, 3, 0}, RotationAboutZ(0.5f));
        }}; // in the air
    for (const auto& live : lives)
    {
        start();
        live();
        Tick(stand, 40);
        start();
        const GPBikeState again = ride();
        EXPECT_EQ(std::memcmp(&again, &fresh, sizeof fresh), 0) << &live - lives;
    }
}

/// A bike without its rider falls on its side, even one that came to a halt exactly upright.
TEST(BikeCrashes, ARiderlessBikeDoesNotStand)
{
    const std::function<void(GPBike&)> falls[] = {
        [](GPBike&) {}, // on its wheels
        [](GPBike& b) {
            b.Teleport({0, 0.9f, -5}, RotationFromAxisAngle({1, 0, 0}, 1));
        }, // on its nose
        [](GPBike& b) {
            b.Teleport({0, 1.4f, -5}, RotationFromAxisAngle({1, 0, 0}, -1.4f));
        }, // on its tail
        [](GPBike& b) {
            b.SetMomenta({0, 0, 60}, {});
        }}; // against a wall
    for (const auto& fall : falls)
    {
        SCOPED_TRACE(&fall - falls);
        BikeStand stand(WithWall());
        BikePhysics& bike = stand.Add(model, {0, 0, -30});
        Tick(stand, 30);
        fall(bike.body);
        bike.body.StartCrash(CrashKind::Hit);
        Tick(stand, 240);
        EXPECT_EQ(bike.body.linearVelocity, Vector3{});
        EXPECT_GT(std::fabs(bike.body.rotation.row[0].y), 0.8f);
        EXPECT_LT(bike.body.position.y, 0.4f);
    }
}

TEST(BikeCrashes, JumpsAndBumpsAreNotCrashes)
{
    // A ramp of 1.2 metres that ends in the air.
    const Ground ramp{.size = 1200, .cell = 10, .height = [](float, float z) {
                          return z > -60 && z <= 0 ? (z + 60) * 0.02f : 0.0f;
                      }};
    const Ground bumps{.size = 1200, .bump = 4};
    for (const Ground* ground : {&ramp, &bumps})
    {
        BikeStand stand(*ground);
        BikePhysics& bike = stand.Add(model, {0, 0, -200});
        Tick(stand, 30);
        Push(bike, 120);
        float airTime = 0;
        for (int i = 0; i < 60 * 6; ++i)
        {
            bike.owner.input.throttle = 120;
            stand.Tick();
            airTime = std::max(airTime, bike.body.wheels[1].airTime);
        }
        EXPECT_FALSE(bike.body.crashed);
        EXPECT_EQ(airTime > 0.2f, ground == &ramp);
        EXPECT_GT(bike.body.rotation.row[1].y, 0.95f);
    }
}

/// A tyre beside the seam of two triangles must not take it for a wall.
TEST(BikeCrashes, TheSeamsOfTheGroundAreNotFelt)
{
    BikeStand stand({.size = 2000, .cell = 8});
    BikePhysics& bike = stand.Add(model, {0, 0, -800});
    Tick(stand, 30);
    Push(bike, 180);
    for (int i = 0; i < 60 * 10; ++i)
    {
        const bool slow = bike.body.ForwardSpeed() < 50;
        bike.owner.input = {.steer = -105, .throttle = uint8_t(slow ? 200 : 60)};
        stand.Tick();
        ASSERT_EQ(bike.body.hardestHit, 0) << "after " << i << " ticks";
    }
    EXPECT_GT(bike.body.leanAngle, 35);
}

/// Nor does a wheel that a landing has pressed into the ground right beside a seam.
TEST(BikeCrashes, SeamsUnderTheWheelsAreGround)
{
    BikeStand stand({.size = 400, .cell = 8});
    BikePhysics& bike = stand.Add(model);
    for (const float beside : {-0.03f, -0.02f, -0.01f, 0.0f, 0.01f, 0.02f, 0.03f})
        for (const float deep : {0.02f, 0.05f, 0.08f, 0.12f})
        {
            bike.owner.pose.position = {beside, -deep, 1};
            TeleportBikeBody(bike);
            stand.Tick();
            EXPECT_GT(bike.body.groundFrame.row[1].y, 0.999f) << beside << " " << deep;
        }
}

/// Coming back from the grass, it climbs a kerb instead of being pressed down by the edge above its lowest point.
TEST(BikeCrashes, WheelsClimbKerbs)
{
    BikeStand stand(
        {.size = 16, .cell = 0.2f, .height = [](float x, float) { return std::fabs(x) < 0.1f ? 0.06f : 0; }});
    BikePhysics& bike = stand.Add(model);
    for (const float heading : {0.3f, 0.8f, 1.57f})
        for (float beside = -0.3f; beside < 0.3f; beside += 0.01f)
            for (const float deep : {0.0f, 0.05f, 0.08f})
            {
                bike.owner.pose.position = {beside, -deep, 0};
                bike.owner.pose.heading = {std::sin(heading), 0, std::cos(heading)};
                TeleportBikeBody(bike);
                stand.Tick();
                EXPECT_GT(bike.body.groundFrame.row[1].y, 0.7f) << heading << " " << beside << " " << deep;
            }
}

TEST(BikeCrashes, BikesTouchAndCollide)
{
    for (const float difference : {8.0f, 90.0f})
    {
        SCOPED_TRACE(testing::Message() << difference << " km/h faster");
        BikeStand stand({.size = 2000});
        BikePhysics &ahead = stand.Add(model), &behind = stand.Add(model, {0, 0, -4});
        Tick(stand, 30);
        Push(ahead, 60);
        Push(behind, 60 + difference);
        float closest = 10;
        for (int i = 0; i < 180; ++i)
        {
            ahead.owner.input.throttle = behind.owner.input.throttle = 90;
            stand.Tick();
            closest = std::min(closest, Vec3Length(ahead.body.position - behind.body.position));
        }
        EXPECT_GT(closest, 0.5f) << "they don't ride through each other";
        EXPECT_EQ(ahead.body.crashed || behind.body.crashed, difference > 50);
    }

    // Ghosted bikes pass on either side, and so do those who ride the wrong way, where that is the rule.
    for (const bool ghosted : {true, false})
        for (const float beside : {-0.1f, 0.1f})
        {
            BikeStand stand({.size = 2000});
            BikePhysics& ahead = stand.Add(model);
            BikeEntry entry;
            entry.ghosted = ghosted;
            BikePhysics& passing = stand.Add(model, {beside, 0, -4}, {0, 0, 1}, entry);
            passing.owner.wrongWay = !ghosted;
            Tick(stand, 30);
            Push(passing, 100);
            Tick(stand, 60);
            EXPECT_GT(passing.body.position.z, ahead.body.position.z + 5);
            EXPECT_EQ(ahead.body.hardestHit, 0);
        }
}

/// The first cone of the test ground, as the build has made it.
TEST(BikeCrashes, ConesFlyOutOfTheWay)
{
    BikeStand stand;
    const std::string data = std::string(std::getenv("BUILD_DIR")) + "/game/pcdata";
    RegisterChannel(std::make_unique<FolderFactory>("", data.c_str(), 1024));
    instanceTweaks.fileName.Set("");
    ASSERT_TRUE(LoadTrackInstances("testground"));
    ASSERT_EQ(WorldInstances().size(), 5u);
    const WorldInstance& cone = *WorldInstances()[0];

    BikePhysics& bike = stand.Add(model);
    for (const float kmh : {30.0f, 80.0f, 130.0f, 250.0f})
        for (const float beside : {-0.3f, -0.1f, 0.0f, 0.1f, 0.3f})
        {
            SCOPED_TRACE(testing::Message() << kmh << " km/h, " << beside << " metres beside its middle");
            ResetWorldInstances();
            bike.owner.pose = {};
            bike.owner.pose.position = {cone.placedPosition.x + beside, 0, cone.placedPosition.z - 3};
            TeleportBikeBody(bike);
            Tick(stand, 30);
            Push(bike, kmh);
            float before = 0;
            for (int i = 0; i < 60 && cone.body.IsAsleep(); ++i)
            {
                before = bike.body.speed;
                stand.Tick();
            }
            EXPECT_GT(bike.body.speed, 0.95f * before);
            Tick(stand, 360);
            EXPECT_FALSE(bike.body.crashed);
            EXPECT_TRUE(cone.body.IsAsleep());
            EXPECT_GT(Vec3Length(cone.body.position - cone.placedPosition), 1);
        }
}
