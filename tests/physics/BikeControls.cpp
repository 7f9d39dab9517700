// What the rider's hands, the race and the garage do to a bike, and how the drawn bike follows.

#include "BikeStand.h"
#include "core/TweakVariables.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>

static const char* const model = "hayatori_h5r";

static void Tick(BikeStand& stand, int ticks)
{
    for (int i = 0; i < ticks; ++i)
        stand.Tick();
}

TEST(BikeControls, SpeedLimitersHoldTheBike)
{
    const struct
    {
        bool pitLane;
        int slowdown;
        float kmh;
    } cases[] = {{true, -1, 60.5f * 1.609f}, {false, 80, 80}, {false, 0, 30}, {true, 50, 50}};
    for (const auto& [pitLane, slowdown, kmh] : cases)
    {
        SCOPED_TRACE(testing::Message() << "limit " << kmh);
        BikeStand stand({.size = 3000});
        BikePhysics& bike = stand.Add(model, {0, 0, -1400});
        bike.owner.input.throttle = 255;
        Tick(stand, 240);
        bike.owner.inPitLane = pitLane;
        bike.owner.slowdownSpeed = slowdown;
        Tick(stand, 900);
        EXPECT_NEAR(bike.owner.pose.speed * 1.609f, kmh, 4) << "by its speedometer";
        EXPECT_FALSE(bike.body.crashed);
    }
}

TEST(BikeControls, TheBrakeReversesAStandingBikeWhenPressedAgain)
{
    for (const bool byHand : {false, true})
    {
        SCOPED_TRACE(byHand ? "gears by hand" : "automatic");
        BikeStand stand({.size = 1000});
        BikeEntry entry;
        entry.manualGears = byHand;
        BikePhysics& bike = stand.Add(model, {}, {0, 0, 1}, entry);
        bike.owner.input.throttle = 255;
        Tick(stand, 60);
        bike.owner.input = {.brake = 255};
        Tick(stand, 240);
        EXPECT_EQ(bike.body.linearVelocity, Vector3{}) << "holding it on only stops the bike";
        bike.owner.input = {};
        Tick(stand, 10);
        bike.owner.input = {.brake = 255};
        Tick(stand, 180);
        EXPECT_LT(bike.body.ForwardSpeed(), -1);
        EXPECT_GT(bike.body.ForwardSpeed(), -3);
        bike.owner.input = {.throttle = 255};
        Tick(stand, 180);
        EXPECT_GT(bike.body.ForwardSpeed(), 15);
        EXPECT_FALSE(bike.body.crashed);
    }
}

TEST(BikeControls, GearsChangeByThemselvesOrByHand)
{
    BikeStand stand({.size = 3000});
    BikeEntry byHand;
    byHand.manualGears = true;
    BikePhysics& automatic = stand.Add(model, {0, 0, -1400});
    BikePhysics& manual = stand.Add(model, {5, 0, -1400}, {0, 0, 1}, byHand);
    automatic.owner.input.throttle = manual.owner.input.throttle = 255;
    Tick(stand, 420);
    EXPECT_GE(automatic.body.gearbox.currentGear, 4);
    EXPECT_EQ(manual.body.gearbox.currentGear, 1);
    EXPECT_LT(manual.body.ForwardSpeed(), automatic.body.ForwardSpeed() - 10);

    manual.owner.input.shiftUp = true;
    Tick(stand, 1);
    manual.owner.input.shiftUp = false;
    Tick(stand, 30);
    EXPECT_EQ(manual.body.gearbox.currentGear, 2);
    manual.owner.input.shiftDown = true;
    Tick(stand, 1);
    manual.owner.input.shiftDown = false;
    Tick(stand, 30);
    EXPECT_EQ(manual.body.gearbox.currentGear, 1);

    raceConditions.legendaryRiders = true;
    EXPECT_GT(stand.Add(model).body.gearbox.shiftTime, 0) << "only the computer's riders become legends";
}

TEST(BikeControls, ManualGearsPullAwayWhereTyresSpin)
{
    BikeStand stand({.size = 3000});
    BikeEntry entry;
    entry.manualGears = entry.wetWeather = true;
    BikePhysics& bike = stand.Add(model, {0, 0, -1400}, {0, 0, 1}, entry);
    bike.owner.input = {.throttle = 255, .shiftUp = true};
    Tick(stand, 2);
    bike.owner.input.shiftUp = false;
    Tick(stand, 180);
    EXPECT_EQ(bike.body.gearbox.currentGear, 2);
    EXPECT_GT(bike.body.ForwardSpeed(), 10);
}

/// Pulls away and corners hard. Returns the speed after four seconds and the pull into the corner.
static std::pair<float, float> Measure(const BikeEntry& entry, int material = SurfaceTrack)
{
    BikeStand stand({.size = 3000, .material = [=](float, float) { return material; }});
    BikePhysics& bike = stand.Add(model, {0, 0, -1000}, {0, 0, 1}, entry);
    bike.owner.input.throttle = 255;
    Tick(stand, 240);
    const float speed = bike.body.ForwardSpeed();
    bike.owner.input = {.steer = 127, .throttle = 100};
    Tick(stand, 90);
    return {speed, -bike.body.groundAngularVelocity.y * bike.body.ForwardSpeed()};
}

TEST(BikeControls, SkillGroundAndWeatherCount)
{
    const auto [speed, pull] = Measure({});
    BikeEntry master;
    master.cornering = master.throttle = master.transmission = 100;
    EXPECT_GT(Measure(master).first, speed);
    EXPECT_GT(Measure(master).second, pull);
    BikeEntry wet;
    wet.wetWeather = true;
    EXPECT_LT(Measure(wet).first, speed);
    const int grass = 5, gravel = 8;
    EXPECT_LT(Measure({}, grass).first, speed * 0.9f);
    EXPECT_LT(Measure({}, gravel).first, Measure({}, grass).first);
}

TEST(BikeControls, EachChoiceOfTheSetUpReachesItsPart)
{
    BikeStand stand({.size = 400});
    const GPBike& standard = stand.Add(model).body;
    const auto with = [&](const BikeEntry& entry) -> const GPBike& {
        return stand.Add(model, {}, {0, 0, 1}, entry).body;
    };
    BikeEntry rear, front, trail, gears;
    rear.suspensionRear = 1;
    front.suspensionFront = 1;
    trail.rakeTrail = 1;
    gears.gearRatioMultiplier = 25;
    gears.gearRatios = {-1, 0.6f, 0.7f, 0.8f, 0.9f, 1, 1.1f};
    for (const int i : {0, 1})
    {
        const GPBike &own = with(i == 0 ? front : rear), &other = with(i == 0 ? rear : front);
        EXPECT_GT(own.wheels[size_t(i)].stiffness, standard.wheels[size_t(i)].stiffness);
        EXPECT_EQ(other.wheels[size_t(i)].stiffness, standard.wheels[size_t(i)].stiffness);
    }
    EXPECT_GT(with(trail).handling.wheelbase, standard.handling.wheelbase);
    EXPECT_FLOAT_EQ(with(gears).gearbox.gears[3].ratio, 1 / 0.8f);
}

TEST(BikeControls, RidersLiftAWheelByTheirWeight)
{
    BikeStand stand({.size = 3000});
    BikePhysics& bike = stand.Add(model, {0, 0, -1400});
    bike.owner.input = {.rider = -127, .throttle = 255};
    Tick(stand, 120);
    EXPECT_TRUE(bike.owner.pose.wheelie);
    EXPECT_GT(bike.body.rotation.row[2].y, 0.15f);
    bike.owner.input = {.throttle = 255};
    Tick(stand, 120);
    EXPECT_FALSE(bike.owner.pose.wheelie) << "the front comes down again";
    bike.owner.input = {.rider = 127, .frontBrake = 255};
    Tick(stand, 70);
    EXPECT_TRUE(bike.owner.pose.stoppie);
    EXPECT_FALSE(bike.body.crashed);
}

TEST(BikeControls, AnotherMachineDecidesWhenItsBikeFalls)
{
    BikeStand stand({.size = 1000});
    BikeEntry remote;
    remote.rider = BikeEntry::Rider::HumanNet;
    BikePhysics& bike = stand.Add(model, {}, {0, 0, 1}, remote);
    bike.body.RequestCrash(CrashKind::Hit);
    EXPECT_FALSE(bike.body.crashed);
    bike.body.StartCrash(CrashKind::Reported);
    EXPECT_TRUE(bike.body.crashed);
}

TEST(BikeControls, TheDrawnBikeFollowsItsBody)
{
    BikeStand stand({.size = 3000});
    BikePhysics& bike = stand.Add(model, {0, 0, -1400});
    BikePose& pose = bike.owner.pose;
    bike.owner.input.throttle = 255;
    bike.owner.showsKmh = true;
    Tick(stand, 180);
    EXPECT_NEAR(pose.displaySpeed, pose.speed * 1.609344f, 0.1f);
    EXPECT_NEAR(pose.position.y, 0, 0.1f) << "on the road";
    EXPECT_NEAR(pose.speed, bike.body.ForwardSpeed() * mphPerMetre * 1.15f, 2) << "speedometers flatter";
    for (const Vector3& wheel : pose.wheelPoints)
    {
        const Vector3 side = Cross(pose.up, pose.heading);
        const Vector3 centre = pose.position + side * wheel.x + pose.up * wheel.y + pose.heading * wheel.z;
        EXPECT_NEAR(centre.y, 0.3f, 0.03f) << "a radius above the road, however the bike dips";
    }

    // After a jump it catches up in equal steps.
    pose.blendCount = 10;
    bike.body.SetPose(bike.body.position + Vector3{5, 0, 0}, bike.body.orientation);
    for (int i = 0; i < 10; ++i)
    {
        const float before = pose.position.x;
        stand.Tick();
        EXPECT_NEAR(pose.position.x - before, 0.5f, 0.01f) << i;
    }
    EXPECT_NEAR(pose.position.x, bike.body.position.x, 0.01f);

    // A hit may not have happened on the machine that rides the bike: the drawn one doesn't leap.
    BikeEntry remote;
    remote.rider = BikeEntry::Rider::HumanNet;
    BikePhysics& other = stand.Add(model, {50, 0, -1400}, {0, 0, 1}, remote);
    stand.Tick();
    other.body.SetPose(other.body.position + Vector3{1, 0, 0}, other.body.orientation);
    stand.Tick();
    EXPECT_LT(other.owner.pose.position.x, 50.3f);
}

/// Counts its respawns and, like the race, places the bike again at a spot of its own.
struct RespawningOwner : BikeOwner
{
    void Respawn() override
    {
        ++respawns;
        pose.position = spot;
        pose.heading = {0, 0, 1};
        pose.up = {0, 1, 0};
        TeleportBikeBody(*physics);
        PlaceBikeOnGround(*physics);
    }
    BikePhysics* physics = nullptr;
    Vector3 spot;
    int respawns = 0;
};

TEST(BikeControls, ABikeWithoutGroundRespawnsOnce)
{
    BikeStand stand({.size = 400});
    stand.Add(model); // reads the settings
    for (const Vector3& spot : {Vector3{0, 5, 0}, Vector3{5000, 0, 0}})
    {
        RespawningOwner owner;
        BikePhysics bike(owner);
        owner.physics = &bike;
        owner.spot = spot;
        owner.pose.position = {2000, 0, 0};
        TeleportBikeBody(bike);
        PlaceBikeOnGround(bike);
        EXPECT_EQ(owner.respawns, 1);
        EXPECT_FALSE(bike.respawning);
        EXPECT_NEAR(bike.body.position.x, spot.x, 1);
        EXPECT_NEAR(bike.body.position.y, 0.5f, spot.x == 0 ? 0.1f : 2.0f);
    }
}

/// A value that only some bikes set would stay for the next one, and a misspelt key would do nothing.
TEST(BikeParameters, TheGenericFileSetsWhatAnyBikeSets)
{
    const std::regex line(R"(^([^#=\s]+)\s*=)");
    for (const char* folder : {"assets/handling/pcdata/rudoz_2004", "assets/handling/pcdata/bikes_extreme"})
    {
        std::map<std::string, std::string> keys; // and a file that sets each
        for (const auto& entry : std::filesystem::directory_iterator(folder))
        {
            std::ifstream file(entry.path());
            std::smatch match;
            for (std::string text; std::getline(file, text);)
                if (std::regex_search(text, match, line))
                {
                    const std::string key = match[1];
                    const bool isCamera = key.starts_with("bike/cameras/"); // this test has no cameras
                    EXPECT_TRUE(isCamera || FindTweakVariable(key.c_str())) << entry.path() << ": " << key;
                    keys[key] += entry.path().stem().string() + " ";
                }
        }
        EXPECT_GT(keys.size(), 150u);
        for (const auto& [key, files] : keys)
            EXPECT_NE((" " + files).find(" generic "), std::string::npos)
                << folder << ": " << key << " in " << files;
    }
}

/// The game ends when a file is missing.
TEST(BikeParameters, EveryBikeOfTheGameHasAFile)
{
    std::ifstream script("assets/scripts/bikes.lua");
    const std::string text{std::istreambuf_iterator<char>(script), {}};
    const std::regex bike(R"re((\w+) = (gp|ex\w+) \{[^}]*params = "(\w+)")re");
    int count = 0;
    for (std::sregex_iterator match(text.begin(), text.end(), bike), end; match != end; ++match, ++count)
    {
        const std::string folder = (*match)[2] == "gp" ? "rudoz_2004/" : "bikes_extreme/";
        const std::string path = "assets/handling/pcdata/" + folder + (*match)[3].str() + ".params";
        EXPECT_TRUE(std::filesystem::exists(path)) << path;
    }
    EXPECT_EQ(count, 28);
}
