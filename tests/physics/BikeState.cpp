// What must hold whatever riders and settings do: the same inputs give the same bits,
// and no number leaves the numbers.

#include "BikeStand.h"
#include "core/SettingsLines.h"
#include "core/TweakVariables.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

using Random = std::minstd_rand;

static int Draw(Random& random, int low, int high)
{
    return low + int(random() % uint32_t(high - low + 1));
}

/// Keeps each control where it is for a while, as people do.
static void RideAtRandom(BikeInput& input, Random& random)
{
    const auto change = [&](int oneIn) { return Draw(random, 1, oneIn) == 1; };
    input.shiftUp = input.shiftDown = false;
    if (change(40))
        input.steer = int8_t(Draw(random, -128, 127));
    if (change(50))
        input.throttle = uint8_t(std::min(Draw(random, 0, 500), 255));
    if (change(60))
        input.brake = uint8_t(std::max(Draw(random, -500, 255), 0));
    if (change(90))
        input.frontBrake = uint8_t(std::max(Draw(random, -500, 255), 0));
    if (change(90))
        input.backBrake = uint8_t(std::max(Draw(random, -500, 255), 0));
    if (change(70))
        input.rider = int8_t(Draw(random, -128, 127));
    if (change(100))
        (change(2) ? input.shiftUp : input.shiftDown) = true;
}

static Ground Hills(float size)
{
    return {.size = size,
            .cell = 20,
            .height = [](float x, float z) { return 3 * std::sin(x / 40) * std::cos(z / 50); },
            .material = [](float x, float z)
            { return x * z > 0 ? SurfaceTrack : SurfaceGrass + int(std::fabs(x)) % 4; },
            .bump = 3};
}

/// The whole numbers in a state are small, and read as finite floats too.
template <class State>
static bool IsFinite(const State& state)
{
    for (size_t i = 0; i < sizeof state; i += 4)
    {
        float value;
        std::memcpy(&value, reinterpret_cast<const char*>(&state) + i, 4);
        if (!std::isfinite(value))
            return false;
    }
    return true;
}

/// Stands a fallen bike up where it lies.
static void PutBack(BikePhysics& bike)
{
    BikePose& pose = bike.owner.pose;
    pose.position = bike.body.position;
    pose.heading = Vec3Normalise({bike.body.groundFrame.row[2].x, 0, bike.body.groundFrame.row[2].z});
    pose.up = {0, 1, 0};
    pose.blendCount = 10;
    TeleportBikeBody(bike);
    PlaceBikeOnGround(bike);
}

struct Saved
{
    GPBikeState body;
    CollSkinGPBikeState skin;
    BikeOwner owner;
    int tractionLimit;
};

TEST(BikeState, ARecordedMinuteRidesTheSameWayFromItsMiddle)
{
    constexpr int bikeCount = 6, ticks = 3600;
    const auto make = []
    {
        auto stand = std::make_unique<BikeStand>(Hills(3000));
        for (int i = 0; i < bikeCount; ++i)
        {
            BikeEntry entry;
            entry.manualGears = i == 1;
            entry.wetWeather = i == 2;
            entry.tyresRear = entry.tyresFront = float(i % 3 - 1);
            const float x = float(i) * 3, z = float(i % 2) * 4;
            stand->Add("falkenried_fr4", {x, 3 * std::sin(x / 40) * std::cos(z / 50) + 0.2f, z}, {0, 0, 1},
                       entry);
        }
        return stand;
    };
    std::vector<std::array<BikeInput, bikeCount>> inputs(ticks);
    Random random(7);
    for (int tick = 1; tick < ticks; ++tick)
    {
        inputs[tick] = inputs[tick - 1];
        for (BikeInput& input : inputs[tick])
            RideAtRandom(input, random);
    }
    const auto play = [&](BikeStand& stand, int from, int to)
    {
        for (int tick = from; tick < to; ++tick)
        {
            for (int i = 0; i < bikeCount; ++i)
                stand.bikes[i]->owner.input = inputs[tick][i];
            stand.Tick();
            for (auto& bike : stand.bikes)
                if (bike->owner.pose.crashTimer > 60)
                    PutBack(*bike);
        }
    };
    const auto save = [](BikeStand& stand)
    {
        std::vector<Saved> saved;
        for (auto& bike : stand.bikes)
            saved.push_back(
                {bike->body.SaveState(), bike->skin.SaveState(), bike->owner, bike->tractionLimit});
        return saved;
    };

    // Saved in the air, in a slide or lying down: wherever the bikes are.
    for (const int middle : {600, 1800, 3000})
    {
        auto stand = make();
        play(*stand, 0, middle);
        const std::vector<Saved> saved = save(*stand);
        play(*stand, middle, ticks);
        const std::vector<Saved> end = save(*stand);
        stand.reset();

        stand = make();
        raceConditions.clock = middle;
        for (int i = 0; i < bikeCount; ++i)
        {
            BikePhysics& bike = *stand->bikes[i];
            ASSERT_TRUE(bike.body.LoadState(saved[i].body));
            ASSERT_TRUE(bike.skin.LoadState(saved[i].skin));
            bike.owner = saved[i].owner;
            bike.tractionLimit = saved[i].tractionLimit;
        }
        play(*stand, middle, ticks);
        const std::vector<Saved> again = save(*stand);
        int moved = 0;
        for (int i = 0; i < bikeCount; ++i)
        {
            EXPECT_EQ(std::memcmp(&end[i].body, &again[i].body, sizeof(GPBikeState)), 0)
                << "bike " << i << " from tick " << middle;
            moved += Vec3Length(end[i].body.vehicle.body.position - saved[i].body.vehicle.body.position) > 20;
        }
        EXPECT_GE(moved, 4);
    }
}

TEST(BikeState, AForeignStateLeavesTheBikeAsItWas)
{
    BikeStand stand({.size = 400});
    GPBike& bike = stand.Add("falkenried_fr4").body;
    const GPBikeState good = bike.SaveState();
    GPBikeState endless = good, unknown = good, racing = good;
    endless.leanAngle = INFINITY;
    unknown.crashKind = CrashKind(6);
    racing.wheels[1].wheel.angularSpeed = 1e30f;
    for (GPBikeState* bad : {&endless, &unknown, &racing})
    {
        bad->vehicle.body.position = {9, 9, 9};
        EXPECT_FALSE(bike.LoadState(*bad));
        const GPBikeState now = bike.SaveState();
        EXPECT_EQ(std::memcmp(&now, &good, sizeof now), 0);
    }
    GPBikeState silent = good;
    silent.misfireCounter = INT32_MIN + 5;
    EXPECT_TRUE(bike.LoadState(silent));
    EXPECT_EQ(bike.misfireCounter, 0) << "the engine runs again";
}

TEST(BikeState, TenMinutesOfNonsenseStayFinite)
{
    BikeStand stand(Hills(600));
    Random random(1);
    const auto somewhere = [&] {
        return Vector3{float(Draw(random, -250, 250)), 4, float(Draw(random, -250, 250))};
    };
    for (int i = 0; i < 20; ++i)
    {
        BikeEntry entry;
        entry.rider = i < 12 ? BikeEntry::Rider::Human : BikeEntry::Rider::Computer;
        entry.manualGears = i % 5 == 0;
        entry.wetWeather = i % 7 == 0;
        entry.handling = entry.collision = entry.offroad = float(i % 3) * 0.5f;
        stand.Add("shiranami_sr", somewhere(), {0, 0, 1}, entry);
    }
    int crashes = 0;
    for (int tick = 0; tick < 60 * 600; ++tick)
    {
        for (auto& bike : stand.bikes)
        {
            RideAtRandom(bike->owner.input, random);
            BikePose& pose = bike->owner.pose;
            crashes += pose.crashStarted;
            if (pose.crashTimer < 180 && bike->body.position.y > -50)
                continue;
            pose.position = somewhere();
            pose.up = {0, 1, 0};
            pose.heading = {1, 0, 0};
            pose.blendCount = 10;
            TeleportBikeBody(*bike);
            PlaceBikeOnGround(*bike);
        }
        stand.Tick();
        if (tick % 60 == 0)
            for (auto& bike : stand.bikes)
            {
                ASSERT_TRUE(IsFinite(bike->body.SaveState())) << tick;
                ASSERT_TRUE(IsFinite(bike->owner.pose.position) && IsFinite(bike->owner.pose.heading))
                    << tick;
            }
    }
    EXPECT_GT(crashes, 10);
}

/// A value as a careless or malicious file may hold it. None has brackets, which would change the range too.
static std::string Senseless(Random& random)
{
    static const char* const values[] = {
        "0",    "1",   "-1", "0.000001", "1e30",     "-1e30",   "nan",     "0 0 0",   "1 0",
        "-5 5", "yes", "",   "1e-30",    "99999999", "0 1e9 0", "1, 2, 3", "0.5 0.5", "1 2 3 4 5 6 7 8 9 10"};
    if (Draw(random, 0, 1))
        return values[random() % std::size(values)];
    return std::to_string(float(Draw(random, -1000, 20000)) / float(Draw(random, 1, 1000)));
}

/// Puts settings back as they were, to the bit: their texts are rounded.
class KeepSettings
{
public:
    explicit KeepSettings(const std::vector<TweakVariable*>& variables)
    {
        for (TweakVariable* variable : variables)
            if (auto* number = dynamic_cast<FloatTweakVariable*>(variable))
                Keep([number, value = float(*number)] { *number = value; });
            else if (auto* whole = dynamic_cast<IntTweakVariable*>(variable))
                Keep([whole, value = int(*whole)] { *whole = value; });
            else if (auto* flag = dynamic_cast<BoolTweakVariable*>(variable))
                Keep([flag, value = bool(*flag)] { *flag = value; });
            else if (auto* vector = dynamic_cast<VectorTweakVariable*>(variable))
                Keep([vector, v = Vector3{vector->x, vector->y, vector->z}]
                     { vector->x = v.x, vector->y = v.y, vector->z = v.z; });
            else if (auto* list = dynamic_cast<FloatTweakListWorker*>(variable))
                Keep([list, values = std::vector(list->Values().begin(), list->Values().end())]
                     { list->SetValues(values); });
            else
                ADD_FAILURE() << variable->key;
    }
    ~KeepSettings()
    {
        for (const auto& restore : restores)
            restore();
    }

private:
    void Keep(std::function<void()> restore) { restores.push_back(std::move(restore)); }
    std::vector<std::function<void()>> restores;
};

TEST(BikeState, SenselessSettingsKeepStatesFinite)
{
    std::vector<TweakVariable*> variables;
    for (TweakVariable* variable : AllTweakVariables())
        for (const char* group : {"bike/", "kelpa/", "material/", "bump/"})
            if (std::string_view(variable->key).starts_with(group))
                variables.push_back(variable);
    const KeepSettings keep(variables);
    ASSERT_GT(variables.size(), 400u);

    for (int seed = 1; seed <= 200; ++seed)
    {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Random random(seed);
        BikeStand stand(Hills(200));
        BikeOwner owner;
        owner.entry.params = "shiranami_sr";
        LoadGenericBikeParams("", owner);
        // Some files are wrong in a few places, some everywhere.
        const int share = Draw(random, 1, 30);
        for (TweakVariable* variable : variables)
            if (Draw(random, 1, share) == 1)
                ApplyTweakText(*variable, Senseless(random).c_str(), false);
        InitPhysicsWorld();
        SetTrackCollision(*stand.track);

        for (int i = 0; i < 3; ++i)
            stand.AddFromSettings({float(i) * 2, 3, 0});
        for (int tick = 0; tick < 600; ++tick)
        {
            for (auto& bike : stand.bikes)
                RideAtRandom(bike->owner.input, random);
            stand.Tick();
            if (tick == 300)
                PlaceBikeOnGround(*stand.bikes[0]);
        }
        for (auto& bike : stand.bikes)
        {
            EXPECT_TRUE(IsFinite(bike->body.SaveState()));
            EXPECT_TRUE(IsFinite(bike->owner.pose.position) && IsFinite(bike->owner.pose.speed));
        }
    }
}
