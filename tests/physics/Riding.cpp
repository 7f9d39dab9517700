// Whether the bikes of the game ride like motorcycles: every model, with its own parameter file.

#include "BikeStand.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <numbers>
#include <string>

struct ModelClass
{
    const char* folder;
    float topSpeedMin, topSpeedMax, slalomSpeed; ///< km/h
};
static const ModelClass classes[] = {
    {"rudoz_2004/", 275, 305, 65},
    {"bikes_extreme/", 215, 265, 55},
};

/// Calls test(model) for every parameter file of a class that is a model's.
template <class Test>
static void ForEachModelOf(const ModelClass& models, const Test& test)
{
    int count = 0;
    for (const auto& file :
         std::filesystem::directory_iterator(std::string("assets/handling/pcdata/") + models.folder))
    {
        const std::string name = file.path().stem();
        if (file.path().extension() != ".params" || name == "generic" || name == "ai")
            continue;
        SCOPED_TRACE(name);
        test(name.c_str());
        ++count;
    }
    EXPECT_GE(count, 3);
}

static float Kmh(const BikePhysics& bike)
{
    return bike.body.ForwardSpeed() * 3.6f;
}

/// Full throttle in a straight line. Returns the seconds it took.
static float Accelerate(BikeStand& stand, BikePhysics& bike, float kmh)
{
    bike.owner.input = {.throttle = 255};
    int ticks = 0;
    while (Kmh(bike) < kmh && ++ticks < 60 * 60)
        stand.Tick();
    return float(ticks) / 60;
}

/// Calls test(stand, bike) for a new bike of every model, on open tarmac.
template <class Test>
static void ForEachModel(const Test& test)
{
    for (const ModelClass& models : classes)
        ForEachModelOf(models,
                       [&](const char* model)
                       {
                           BikeStand stand({}, models.folder);
                           test(stand, stand.Add(model, {0, 0, -1900}), models);
                       });
}

TEST(Riding, EveryModelIsFast)
{
    ForEachModel(
        [](BikeStand& stand, BikePhysics& bike, const ModelClass& models)
        {
            const float time = Accelerate(stand, bike, 100);
            EXPECT_GT(time, 1.9f);
            EXPECT_LT(time, 3);
            for (int i = 0; i < 60 * 60 && bike.body.position.z < 1900; ++i)
                stand.Tick();
            EXPECT_GT(Kmh(bike), models.topSpeedMin);
            EXPECT_LT(Kmh(bike), models.topSpeedMax);
            EXPECT_NEAR(bike.body.position.x, 0, 1) << "it goes straight on";
        });
}

TEST(Riding, ACamberedStraightSteersNobody)
{
    for (const ModelClass& models : classes)
        ForEachModelOf(models,
                       [&](const char* model)
                       {
                           BikeStand stand({.height = [](float x, float) { return x / 20; }}, models.folder);
                           BikePhysics& bike = stand.Add(model, {0, 0.1f, -1900});
                           Accelerate(stand, bike, 150);
                           EXPECT_NEAR(bike.body.position.x, 0, 0.5f);
                       });
}

/// Power alone lifts the front of the strongest models; then it comes down again, and the rider stays on. Their front
/// brake still lifts the rear.
TEST(Riding, StrongModelsStandOnEitherWheel)
{
    for (const auto& [model, folder] :
         {std::pair{"goshawk", "bikes_extreme/"}, {"corvanti_c4", "rudoz_2004/"}})
    {
        BikeStand stand({}, folder);
        BikePhysics& bike = stand.Add(model, {0, 0, -1900});
        bike.owner.input = {.throttle = 255};
        int ticksInTheAir = 0;
        for (int i = 0; i < 900; ++i)
        {
            stand.Tick();
            ticksInTheAir += !bike.body.wheels[0].onGround;
        }
        EXPECT_GT(ticksInTheAir, 30) << model;
        EXPECT_TRUE(bike.body.wheels[0].onGround) << model;
        EXPECT_FALSE(bike.body.crashed) << model;

        bike.owner.input = {.rider = 127, .frontBrake = 224};
        for (ticksInTheAir = 0; !bike.body.crashed && bike.body.ForwardSpeed() > 5;)
        {
            stand.Tick();
            ticksInTheAir += !bike.body.wheels[1].onGround;
        }
        EXPECT_GT(ticksInTheAir, 30) << model;
    }
}

TEST(Riding, EveryModelStopsInTime)
{
    ForEachModel(
        [](BikeStand& stand, BikePhysics& bike, const ModelClass&)
        {
            Accelerate(stand, bike, 200);
            const float from = bike.body.position.z;
            bike.owner.input = {.brake = 255};
            for (int i = 0; i < 60 * 8; ++i)
                stand.Tick();
            EXPECT_FALSE(bike.body.crashed);
            EXPECT_GT(bike.body.position.z - from, 80);
            EXPECT_LT(bike.body.position.z - from, 130);
            EXPECT_EQ(bike.body.linearVelocity, Vector3{}) << "a stopped bike stands still";
        });
}

TEST(Riding, LeaningTurnsTheBike)
{
    ForEachModel(
        [](BikeStand& stand, BikePhysics& bike, const ModelClass&)
        {
            Accelerate(stand, bike, 100);
            for (const int side : {1, -1})
            {
                for (int i = 0; i < 120; ++i)
                {
                    const bool slow = Kmh(bike) < 100;
                    bike.owner.input = {.steer = int8_t(-127 * side), .throttle = uint8_t(slow ? 140 : 40)};
                    stand.Tick();
                }
                const GPBike& body = bike.body;
                const float pull = body.groundAngularVelocity.y * body.ForwardSpeed() * float(side);
                EXPECT_GT(body.leanAngle * float(side), 44);
                EXPECT_LT(body.leanAngle * float(side), 65);
                EXPECT_GT(pull, 10) << "metres per second squared into the corner";
                EXPECT_LT(pull, 22);
                EXPECT_LT(std::fabs(body.groundVelocity.x), 1.5f) << "without sliding";
            }
        });
}

/// Two quick openings of the throttle in a corner swing the rear out. It stays out while the throttle is held,
/// and comes back when the rider stands the bike up.
TEST(Riding, SlidesCanBeHeld)
{
    ForEachModel(
        [](BikeStand& stand, BikePhysics& bike, const ModelClass&)
        {
            Accelerate(stand, bike, 90);
            float widest = 0;
            for (int i = 0; i < 300; ++i)
            {
                const bool tap = i >= 66 && i < 72;
                const uint8_t hold = Kmh(bike) < 90 ? 200 : 40;
                bike.owner.input = {.steer = int8_t(i < 200 ? 127 : 0),
                                    .throttle = uint8_t(i < 60 ? hold
                                                        : tap  ? 0
                                                               : 255)};
                stand.Tick();
                widest = std::max(widest, std::fabs(bike.body.groundVelocity.x));
            }
            EXPECT_FALSE(bike.body.crashed);
            EXPECT_GT(widest, 2);
            EXPECT_LT(widest, 8) << "metres a second, sideways";
            EXPECT_LT(std::fabs(bike.body.groundVelocity.x), 0.3f);
            EXPECT_LT(std::fabs(bike.body.leanAngle), 3);
        });
}

/// Tyre forces at unequal heights would turn a bike that only rolls into its lean.
TEST(Riding, NobodySwervesOutBeforeACorner)
{
    ForEachModel(
        [](BikeStand& stand, BikePhysics& bike, const ModelClass&)
        {
            Accelerate(stand, bike, 180);
            float widest = 0;
            for (int i = 0; i < 60; ++i)
            {
                bike.owner.input = {.steer = 127, .throttle = 100};
                stand.Tick();
                widest = std::max(widest, bike.body.position.x);
            }
            EXPECT_LT(widest, 0.05f) << "metres to the left";
        });
}

/// A recording that rides along may be of another class, whose files are read after the player's.
TEST(Riding, NobodyRidesByTheNumbersOfAnotherClass)
{
    const auto ride = [](bool withAnother)
    {
        BikeStand stand;
        BikeEntry entry;
        entry.wetWeather = true;
        BikePhysics& bike = stand.Add("hayatori_h5r", {}, {0, 0, 1}, entry);
        BikeOwner other;
        other.entry.folder = "bikes_extreme/";
        other.entry.params = "goshawk";
        if (withAnother)
            LoadGenericBikeParams("", other);
        for (int i = 0; i < 600; ++i)
        {
            bike.owner.input = {.steer = int8_t(i > 300 ? 100 : 0), .throttle = 255};
            stand.Tick();
        }
        return bike.body.position;
    };
    EXPECT_EQ(ride(true), ride(false));
}

/// Leans a bike fully to the right and holds its speed.
static void EnterCorner(BikeStand& stand, BikePhysics& bike, float kmh)
{
    Accelerate(stand, bike, kmh);
    for (int i = 0; i < 90; ++i)
    {
        bike.owner.input = {.steer = 127, .throttle = uint8_t(Kmh(bike) < kmh ? 200 : 40)};
        stand.Tick();
        ASSERT_FALSE(bike.body.crashed);
    }
}

/// The push into the corner while the rider does this for a second, in metres per second squared.
static float CorneringForce(BikeStand& stand, BikePhysics& bike, const BikeInput& input)
{
    float sum = 0;
    for (int i = 0; i < 60; ++i)
    {
        const Vector3 before = bike.body.linearVelocity;
        bike.owner.input = input;
        stand.Tick();
        const Vector3& now = bike.body.linearVelocity;
        sum += (before.z * now.x - before.x * now.z) / Vec3Length(now);
    }
    return -sum;
}

/// A rear wheel that spins or locks is no way to turn harder.
TEST(Riding, CornersAreTakenOnGrippingTyres)
{
    BikeEntry entry;
    entry.wetWeather = true;
    for (const ModelClass& models : classes)
        ForEachModelOf(models,
                       [&](const char* model)
                       {
                           const auto force = [&](const BikeInput& input)
                           {
                               BikeStand stand({}, models.folder);
                               BikePhysics& bike = stand.Add(model, {0, 0, -1900}, {0, 0, 1}, entry);
                               EnterCorner(stand, bike, 150);
                               return CorneringForce(stand, bike, input);
                           };
                           const float most = force({.steer = 127, .throttle = 100}) * 1.3f;
                           EXPECT_LT(force({.steer = 127, .throttle = 255}), most);
                           EXPECT_LT(force({.steer = 127, .backBrake = 255}), most);
                       });
}

/// Whoever brakes too late with the brake for both wheels only runs wide.
TEST(Riding, GrabbingTheFrontBrakeAloneInACornerLaysTheBikeDown)
{
    for (const bool frontAlone : {false, true})
        ForEachModel(
            [&](BikeStand& stand, BikePhysics& bike, const ModelClass&)
            {
                EnterCorner(stand, bike, 120);
                for (int i = 0; i < 50; ++i)
                {
                    bike.owner.input = {.steer = 127,
                                        .brake = uint8_t(frontAlone ? 0 : 255),
                                        .frontBrake = uint8_t(frontAlone ? 255 : 0)};
                    stand.Tick();
                }
                EXPECT_EQ(bike.body.crashed, frontAlone);
            });
}

/// A lap of 1250 metres that swings eight metres to either side, twelve times.
TEST(Riding, EveryModelRidesALapOfSlaloms)
{
    const auto course = [](float angle)
    {
        const float radius = 200 + 8 * std::sin(12 * angle);
        return Vector3{radius * std::cos(angle) - 200, 0, radius * std::sin(angle)};
    };
    for (const ModelClass& models : classes)
        ForEachModelOf(models,
                       [&](const char* model)
                       {
                           BikeStand stand({.size = 1000}, models.folder);
                           BikePhysics& bike = stand.Add(model);
                           constexpr float round = 2 * std::numbers::pi_v<float>;
                           float angle = 0, widest = 0;
                           int ticks = 0;
                           while (angle < round && !bike.body.crashed && ++ticks < 60 * 95)
                           {
                               const Vector3 fromCentre{bike.body.position.x + 200, 0, bike.body.position.z};
                               angle += std::remainder(std::atan2(fromCentre.z, fromCentre.x) - angle, round);
                               const float wanted = Vec3Length(course(angle) + Vector3{200, 0, 0});
                               widest = std::max(widest, std::fabs(Vec3Length(fromCentre) - wanted));
                               RideTowards(bike, course(angle + 0.08f), models.slalomSpeed);
                               stand.Tick();
                           }
                           EXPECT_FALSE(bike.body.crashed);
                           EXPECT_GE(angle, round);
                           EXPECT_LT(widest, 5.5f) << "metres off the line";
                       });
}
