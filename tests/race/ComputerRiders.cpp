#include <gtest/gtest.h>

#include "Spectator.h"
#include "WholeRace.h"
#include "input/PlayerInput.h"
#include "race/computer/AiSettings.h"
#include "race/track/StartPlacement.h"

#include <cstdlib>
#include <functional>

class ComputerRiderTest : public testing::Test
{
protected:
    static void SetUpTestSuite() { LoadGame(std::getenv("BUILD_DIR")); }
    ~ComputerRiderTest() override
    {
        ApplyRaceSettings();
        ClearGrid();
        PlayerInputs[0].Clear();
    }
};

/// What somebody beside the road expects: in every weather all arrive, few fall, places change, nobody dawdles.
TEST_F(ComputerRiderTest, RacesAreWorthWatching)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
        for (const Weather weather : {Weather::Sunny, Weather::Cloudy, Weather::Rainy})
        {
            SCOPED_TRACE(track + std::string(" ") + weatherNames[size_t(weather)]);
            const auto race =
                MakeRace({.track = track, .weather = weather, .difficulty = AIDifficulty::Hard, .laps = 2});
            Spectator spectator(*race);
            while (!spectator.IsOver() && race->clock < 60 * 400)
            {
                Tick(*race);
                spectator.Watch();
            }
            const int bikes = int(race->bikes.size());
            EXPECT_TRUE(spectator.IsOver());
            EXPECT_LE(spectator.Sum(&Spectator::Bike::falls), bikes / 5);
            EXPECT_LE(spectator.Sum(&Spectator::Bike::hardKnocks), bikes / 4);
            EXPECT_GE(spectator.overtakes, bikes / 2);
            EXPECT_LT(spectator.Sum(&Spectator::Bike::crawling), 5);
            EXPECT_LT(spectator.Sum(&Spectator::Bike::offRoad), float(bikes));
            const std::vector<float> laps = spectator.BestLaps();
            ASSERT_FALSE(laps.empty());
            EXPECT_LT(laps.back(), laps.front() * 1.15f) << "nobody is lapped at once";
        }
}

/// The best lap of the few fastest riders, seconds.
static float RideBestLap(const char* track, AIDifficulty difficulty)
{
    const auto race = MakeRace({.track = track, .difficulty = difficulty, .laps = 3, .bikes = 6});
    Spectator spectator(*race);
    while (!spectator.IsOver() && race->clock < 60 * 400)
    {
        Tick(*race);
        spectator.Watch();
    }
    const std::vector<float> laps = spectator.BestLaps();
    return laps.empty() ? 0 : laps.front();
}

/// Each difficulty is a few percent faster than the one before; the easiest riders are a twelfth slower than the best.
TEST_F(ComputerRiderTest, HarderRidersAreFaster)
{
    for (const char* track : {"lemans_2004", "tokyoex_2004"})
    {
        SCOPED_TRACE(track);
        std::vector<float> laps;
        for (const AIDifficulty difficulty :
             {AIDifficulty::Easy, AIDifficulty::Normal, AIDifficulty::Hard, AIDifficulty::Legend})
            laps.push_back(RideBestLap(track, difficulty));
        ASSERT_GT(laps.back(), 60);
        for (size_t i = 1; i < laps.size(); ++i)
            EXPECT_LT(laps[i], laps[i - 1] * 0.995f) << i;
        EXPECT_GT(laps.front() / laps.back(), 1.05f);
        EXPECT_LT(laps.front() / laps.back(), 1.12f);
    }
}

TEST_F(ComputerRiderTest, SomeReactFasterToTheLightsThanOthers)
{
    const auto race = MakeRace({});
    while (race->clock < 3)
        Tick(*race);
    const auto waiting =
        std::ranges::count_if(race->bikes, [](const auto& bike) { return bike->controls.throttle == 0; });
    EXPECT_GT(waiting, 0);
    EXPECT_LT(waiting, int(race->bikes.size()));
}

/// A player is still on the grid after a minute.
TEST_F(ComputerRiderTest, OnlyGentleRidersWait)
{
    const auto ride = [](AIDifficulty difficulty, bool catchUp)
    {
        const auto race = MakeRace({.difficulty = difficulty, .bikes = 8, .player = 7});
        raceSettings.aiCatchUp = catchUp;
        while (race->clock < 60 * 60)
            Tick(*race);
        return race->order.front()->RaceDistance();
    };
    EXPECT_LT(ride(AIDifficulty::Normal, true), ride(AIDifficulty::Normal, false));
    EXPECT_GE(ride(AIDifficulty::Hard, true), ride(AIDifficulty::Hard, false));
}

/// A beginner brakes, dawdles and swerves on the racing line; the field goes by without a pile-up.
TEST_F(ComputerRiderTest, APlayerInTheWayIsPassed)
{
    const auto stop = [](const RaceBike& player)
    {
        PlayerInputs[0].throttle = PlayerInputs[0].brake = 0;
        PlayerInputs[0].frontBrake = PlayerInputs[0].backBrake = player.physics->body.speed > 1 ? 160 : 0;
    };
    const struct
    {
        const char* name;
        std::function<void(const RaceBike& player, int second)> disturb;
    } beginners[] = {
        {"stands for half a minute",
         [&](const RaceBike& player, int second)
         {
             if (second >= 8 && second < 38)
                 stop(player);
         }},
        {"stops again and again",
         [&](const RaceBike& player, int second)
         {
             if (second >= 6 && second % 12 < 5)
                 stop(player);
         }},
        {"never dares to ride fast",
         [](const RaceBike& player, int)
         {
             if (player.physics->body.speed > 14)
                 PlayerInputs[0].throttle = 0;
         }},
        {"swerves",
         [](const RaceBike&, int second)
         {
             const int steer = PlayerInputs[0].steer + (second % 4 < 2 ? 30 : -30);
             PlayerInputs[0].steer = int8_t(std::clamp(steer, -127, 127));
         }},
    };
    int allFalls = 0, allAhead = 0;
    constexpr int races = 4 * int(std::size(beginners));
    for (int i = 0; i < races; ++i)
    {
        const auto& beginner = beginners[i / 4];
        const uint64_t seed = uint64_t(i % 4) + 1;
        SCOPED_TRACE(beginner.name + std::string(", seed ") + std::to_string(seed));
        const auto race = MakeRace({.difficulty = AIDifficulty::Hard, .laps = 2, .seed = seed, .player = 0});
        RaceBike& player = *race->bikes[0];
        ComputerRider chauffeur;
        int falls = 0;
        while (race->clock < 60 * 80)
        {
            chauffeur.Ride(player, PlayerInputs[0]);
            beginner.disturb(player, race->clock / 60);
            Tick(*race);
            for (const auto& bike : race->bikes)
                falls += bike->pose.crashStarted;
        }
        for (const auto& bike : race->bikes)
            allAhead += bike->RaceDistance() > player.RaceDistance();
        EXPECT_LE(falls, 2) << "a pile-up";
        allFalls += falls;
    }
    EXPECT_LE(allFalls, 3);
    EXPECT_GE(allAhead, races * 18)
        << "of 19: once in a hundred races a swerving leader holds up half the field";
}

/// The racing line runs along the left edge, and somebody rides there already.
TEST_F(ComputerRiderTest, NobodyLeansOnTheRiderBeside)
{
    const auto race = MakeRace({.bikes = 2, .player = 2});
    while (race->clock < 1)
        Tick(*race);
    RaceBike &bike = *race->bikes[0], &onTheRight = *race->bikes[1], &player = *race->bikes[2];
    const TrackCursor start = bike.cursor;
    ASSERT_LT(start.lineOffset, -0.7f);
    const auto ride = [&](RaceBike& other, float across)
    {
        other.cursor = start;
        other.cursor.across = across;
        other.physics->body.linearVelocity = start.direction * 60;
        other.physics->body.speed = 60;
    };
    for (const float right : {-0.41f, -0.2f, 0.8f})
    {
        SCOPED_TRACE(right);
        ride(bike, -0.48f);
        ride(player, -0.53f);
        player.cursor.place =
            LapPlace(start.place - int(1.8f / race->track.length * 65536)); // beside his rear wheel
        ride(onTheRight, right);
        ComputerRider rider;
        rider.manoeuvre = ComputerRider::Riding;
        Input controls;
        for (int i = 0; i < 120; ++i)
            rider.Ride(bike, controls);
        const float target = start.lineOffset + rider.lateralTarget;
        EXPECT_GT(target, player.cursor.across);
        EXPECT_LT(target, onTheRight.cursor.across);
    }
    player.physics->physObj.simulated = onTheRight.physics->physObj.simulated = false;
    ComputerRider rider;
    rider.manoeuvre = ComputerRider::Riding;
    rider.Ride(bike, bike.controls);
    EXPECT_NEAR(rider.lateralTarget, 0, 0.01f) << "players who are away are in nobody's way";
}

/// Those behind him steer round him; at most they brush past.
TEST_F(ComputerRiderTest, RidersWhoStayOnTheGridAreNotPushedAlong)
{
    for (const int place : {0, 3, 9, 15})
    {
        SCOPED_TRACE(place);
        const auto race = MakeRace({.player = place});
        const RaceBike& player = *race->bikes[size_t(place)];
        float fastest = 0;
        while (race->clock < 60 * 8)
        {
            Tick(*race);
            fastest = std::max(fastest, Vec3Length(player.physics->body.linearVelocity));
        }
        EXPECT_LT(fastest, 5);
        for (const auto& bike : race->bikes)
            EXPECT_GE(bike->RaceDistance(), player.RaceDistance()) << "waits behind him";
    }
}

TEST_F(ComputerRiderTest, RidersThrownIntoThePitLaneAreSoonBackOnTheRoad)
{
    const auto race = MakeRace({.bikes = 1});
    while (race->clock < 60 * 8)
        Tick(*race);
    RaceBike& bike = *race->bikes[0];
    PlaceBikeInPitLane(bike);
    EXPECT_GT(std::fabs(bike.cursor.across), 2);
    for (int i = 0; i < 60; ++i)
        Tick(*race);
    EXPECT_LT(std::fabs(bike.cursor.across), 1.1f);
}

TEST_F(ComputerRiderTest, RidersWhoStartInThePitLaneRideOutOfIt)
{
    const auto race = MakeRace({});
    raceSettings.forcePitStart = true;
    race->Reset();
    raceSettings.forcePitStart = false;
    const int jumps = race->bikes[0]->jumps;
    while (race->clock < 60 * 30)
        Tick(*race);
    for (const auto& bike : race->bikes)
    {
        EXPECT_LT(std::fabs(bike->cursor.across), 1.1f) << bike->index;
        EXPECT_EQ(bike->jumps, jumps) << "nobody is put back on the road";
    }
}

/// The leaders aim at a place among the riders behind them, not at one on the road, however many of those are people.
TEST_F(ComputerRiderTest, LeadersKeepTheirPaceAllRoundTheLap)
{
    for (const int people : {0, 2, 4, 8})
    {
        const auto race = MakeRace({.bikes = 8});
        int rank = 0;
        for (const auto& bike : race->bikes)
        {
            const bool isPerson = bike->index < people;
            if (isPerson)
                bike->entry.rider = BikeEntry::Rider::HumanNet;
            bike->data.wantedFinishPosition.SetClamped(isPerson ? -1 : rank++);
        }
        race->Reset();
        RaceBike& leader = *race->bikes[size_t(std::min(people, 7))];
        leader.entry.rider = BikeEntry::Rider::Computer; // the last of eight people has left

        std::vector<float> paces;
        for (const int place : {0x2000, 0x6000, 0xA000, 0xE000})
        {
            for (const auto& bike : race->bikes)
                bike->cursor.place = LapPlace(race->track.startPlace + place - 100 * bike->index);
            UpdateCatchUp(*race);
            paces.push_back(leader.computer.speedFactor);
        }
        const auto [slowest, fastest] = std::ranges::minmax(paces);
        EXPECT_NEAR(slowest, fastest, 0.001f) << people << " people";
    }
}

TEST_F(ComputerRiderTest, AStretchIsSlowAsSoonAsItIsSet)
{
    const auto race = MakeRace({.bikes = 1});
    RoadAhead& road = race->computerRiders.road;
    road.Update(race->track);
    const float before = road.SafeSpeed(0);
    SpeedOverride& stretch = aiSettings.speed.overrides[0];
    stretch.point.SetClamped(10);
    stretch.speed.SetClamped(30);
    road.Update(race->track);
    EXPECT_LT(road.SafeSpeed(0), before);
    stretch.Clear();
    road.Update(race->track);
    EXPECT_EQ(road.SafeSpeed(0), before);
}

/// Settings files may hold anything within the ranges. Riders may become slow, but what they do stays a number, and
/// they ride again when the settings are good.
TEST_F(ComputerRiderTest, NoSettingLeadsThemAstray)
{
    const auto race = MakeRace({.laps = 9, .bikes = 4});
    const auto ride = [&](int ticks)
    {
        for (int i = 0; i < ticks; ++i)
            Tick(*race);
        for (const auto& bike : race->bikes)
        {
            const ComputerRider& rider = bike->computer;
            for (const float value :
                 {rider.throttle, rider.brake, rider.turn, rider.weight, rider.lateralTarget,
                  rider.speedFactor, rider.accelerationFactor, bike->pose.position.x})
                ASSERT_TRUE(std::isfinite(value));
        }
    };
    ride(600);
    for (TweakVariable* const setting : AllTweakVariables())
    {
        if (std::string_view(setting->key).substr(0, 3) != "ai/")
            continue;
        SCOPED_TRACE(setting->key);
        const std::string usual = setting->GetValueText();
        const auto tryEnds = [&](auto& number)
        {
            for (const auto end : {number.minimum, number.maximum})
            {
                number.SetClamped(end);
                ExecuteConfigLine("ai/speed/update = true");
                ride(20);
            }
        };
        if (auto* const number = dynamic_cast<FloatTweakVariable*>(setting))
            tryEnds(*number);
        else if (auto* const count = dynamic_cast<IntTweakVariable*>(setting))
            tryEnds(*count);
        else if (auto* const list = dynamic_cast<FloatTweakListWorker*>(setting))
        {
            list->SetValues({});
            ExecuteConfigLine("ai/speed/update = true");
            ride(20);
        }
        ExecuteConfigLine((std::string(setting->key) + " = " + usual).c_str());
    }
    ExecuteConfigLine("ai/speed/update = true");
    const int before = race->bikes[0]->RaceDistance();
    ride(60 * 60);
    EXPECT_GT(race->bikes[0]->RaceDistance() - before, 65536 / 4);
}
