// A race bike's tick: timing, falls and what a replay keeps of it.

#include "RaceDay.h"
#include "core/Random.h"
#include "files/AlignedStream.h"
#include "gamedata/PlayerProfile.h"
#include "input/PlayerInput.h"
#include "physics/Instances.h"
#include "race/bike/ReplayFrame.h"

#include <cstring>

struct Bikes : RaceDay
{
    ~Bikes() override { PlayerInputs[0].Clear(); }

    static void Tick(Race& race, int count = 1)
    {
        for (; count > 0; --count)
        {
            race.Advance();
            race.FinishTick();
        }
    }
    /// Until the start signal has been given.
    static void Start(Race& race)
    {
        while (race.clock < 0 || race.start.step < StartStep::Racing)
            Tick(race);
    }
    /// Returns after how many ticks the fallen bike is back.
    static int WaitForRecovery(Race& race, RaceBike& bike)
    {
        const int jumps = bike.jumps;
        int ticks = 0, darkest = 0;
        while (bike.jumps == jumps && ++ticks < 900)
        {
            Tick(race);
            darkest = std::max(darkest, bike.recovery);
        }
        EXPECT_EQ(darkest, 255) << "nobody sees the jump";
        return ticks;
    }
    /// The first bike belongs to a player, who rides it through PlayerInputs[0].
    Race& StartWithPlayer(int riders)
    {
        StartRace(FindTrackByName("lemans_2004"), riders);
        bikeGameData[0].type = BikeType::Human;
        bikeGameData[0].playerNumber = 0;
        race.reset();
        race = std::make_unique<Race>(tracks[size_t(raceSetup.track)]);
        return *race;
    }
};

TEST_F(Bikes, TheControlsWaitForTheStart)
{
    Race& race = StartWithPlayer(2);
    RaceBike& bike = *race.bikes[0];
    Input& thumbs = PlayerInputs[0];
    const auto press = [&]
    {
        thumbs.steer = 100;
        thumbs.throttle = 200;
        thumbs.pressed = thumbs.buttons = ButtonShiftUp | ButtonPause;
        Tick(race);
    };
    for (const auto& [step, throttle, steer] :
         {std::tuple{StartStep::Grid, 0, 0}, {StartStep::Lights, 200, 0}, {StartStep::Racing, 200, 100}})
    {
        race.start = {.step = step};
        race.clock = step == StartStep::Racing ? 100 : -100;
        press();
        EXPECT_EQ(bike.controls.throttle, throttle);
        EXPECT_EQ(bike.controls.steer, steer);
        EXPECT_EQ(bool(bike.controls.pressed & ButtonShiftUp), step == StartStep::Racing);
        EXPECT_TRUE(bike.controls.pressed & ButtonPause);
    }
    renderCheats[Cheat::MirrorTrack] = true;
    press();
    EXPECT_EQ(bike.controls.steer, -100) << "left is right";
    renderCheats[Cheat::MirrorTrack] = false;
    bike.cursor.highestLap = bike.laps + 1;
    thumbs.steer = 17;
    thumbs.throttle = 3;
    Tick(race, 30);
    EXPECT_GT(bike.controls.throttle, 100) << "the computer rides on";
    bike.data.manualGears = true;
    bike.ApplySetup();
    Tick(race, 240);
    EXPECT_GT(bike.physics->body.gearbox.currentGear, 1) << "and changes gear";
}

TEST_F(Bikes, NamesFromRecordingsOpenOnlyFilesOfTheGame)
{
    StartRace(2, 1);
    const std::string known = bikeGameData[0].FindModel();
    EXPECT_EQ(known, "rudoz_2004/bikes/" + std::string(bikeGameData[0].meshName));
    for (const char* const name : {"gp_of_another_version", "../../tracks/x"})
    {
        bikeGameData[0].meshName.Set(name);
        race.reset();
        race = std::make_unique<Race>(tracks[2]); // a file that isn't there would end the program
    }
}

/// Laps, sectors and splits end in the tick in which the bike crosses their line.
TEST_F(Bikes, TimesAreRightToTheTick)
{
    Race& race = StartRace(FindTrackByName("lemans_2004"), 3);
    Start(race);
    RaceBike& bike = *race.bikes[0];
    const int sectors = int(race.track.sectors.size()) + 1;
    int lapStart = 0, sectorEnds = 0, laps = 0;
    uint32_t best = LapTimes::none;
    std::array<uint32_t, 4> bestSectors = bike.times.bestSectors;
    while (!bike.HasFinished() && race.clock < 60 * 60 * 12)
    {
        const int sector = FindTimingSector(race.track, bike.cursor.place), lap = bike.cursor.lap;
        Tick(race);
        const int clock = race.clock - 1; // the tick's own
        lapStart -= bike.isPenalised;
        if (FindTimingSector(race.track, bike.cursor.place) != sector && bike.cursor.lap >= 1 && lap >= 1)
        {
            ++sectorEnds;
            EXPECT_EQ(bike.times.lastSector % sectors, sector);
            EXPECT_EQ(bike.times.sectorTime, uint32_t(clock - lapStart));
            uint32_t& bestHere = bestSectors[size_t(sector)];
            bestHere = std::min(bestHere, bike.times.sectorTime);
            EXPECT_EQ(bike.times.bestSectors[size_t(sector)], bestHere);
        }
        if (!bike.crossedLine)
            continue;
        ++laps;
        EXPECT_EQ(bike.times.lastLapShown, uint32_t(clock - lapStart));
        best = std::min(best, bike.times.lastLap);
        EXPECT_EQ(bike.times.bestLap, best);
        lapStart = clock;
    }
    EXPECT_EQ(laps, bike.laps);
    EXPECT_GE(sectorEnds, laps * sectors - 1);
    EXPECT_GT(best, 60 * 60u);
    EXPECT_FALSE(bike.times.running);
    const uint32_t total = bike.times.race;
    Tick(race, 10);
    EXPECT_EQ(bike.times.race, total) << "the clock stops when the race is over";
}

TEST_F(Bikes, AFallenBikeStandsOnTheRoadAgain)
{
    Race& race = StartWithPlayer(1);
    Start(race);
    RaceBike& bike = *race.bikes[0];
    PlayerInputs[0].throttle = 255;
    Tick(race, 200);
    PlayerInputs[0].Clear();
    for (const bool isFarAway : {false, true})
    {
        bike.physics->body.RequestCrash(CrashKind::Hit);
        bike.wantsRecovery = isFarAway;
        const float side = bike.cursor.across;
        EXPECT_EQ(WaitForRecovery(race, bike) > 150, !isFarAway);
        Tick(race, 60);
        EXPECT_FALSE(bike.physics->body.crashed);
        EXPECT_EQ(bike.recovery, 0);
        EXPECT_GT(bike.pose.up.y, 0.95f);
        EXPECT_LT(std::fabs(bike.cursor.across), 1.1f);
        EXPECT_GT(bike.cursor.across * side, 0) << "nobody is carried across the road";
        EXPECT_EQ(bike.damageTarget, isFarAway ? bike.damageTarget : 1);
    }
}

TEST_F(Bikes, WhoeverFallsInThePitLaneGoesOnAlongIt)
{
    Race& race = StartWithPlayer(1);
    Start(race);
    RaceBike& bike = *race.bikes[0];
    PlaceBikeInPitLane(bike);
    Tick(race, 10);
    bike.physics->body.RequestCrash(CrashKind::Hit);
    WaitForRecovery(race, bike);
    EXPECT_GT(std::fabs(bike.cursor.across), 1.5f);
    EXPECT_GT(Dot(bike.pose.heading, bike.cursor.direction), 0.95f);
}

TEST_F(Bikes, LeavingTheRoadCostsTime)
{
    Race& race = StartWithPlayer(1);
    Start(race);
    RaceBike& bike = *race.bikes[0];
    TrackCursor road;
    road.Locate(race.track, race.track.points[300].position);
    for (const float across : {0.5f, 1.5f})
    {
        PlaceBike(bike, {race.track.Ground(road.PointAcross(across)), road.direction, {0, 1, 0}});
        Tick(race, 30);
        const int lapStart = bike.times.lapStart;
        Tick(race, 60);
        const int lost = lapStart - bike.times.lapStart;
        EXPECT_EQ(lost > 0, across > 1);
    }
}

/// He is told so in every race; others pass through his bike only where the rules say so.
TEST_F(Bikes, RidingTheWrongWayIsNoticed)
{
    for (const bool isRule : {false, true})
    {
        Race& race = StartWithPlayer(1);
        raceSettings.noBackwardRiders = isRule;
        Start(race);
        RaceBike& bike = *race.bikes[0];
        Tick(race, 410);
        EXPECT_FALSE(bike.ridesBackwards);
        bike.pose.heading = -bike.pose.heading;
        TeleportBikeBody(*bike.physics);
        PlayerInputs[0].throttle = 160;
        for (int ticks = 0; ticks < 600 && !bike.ridesBackwards; ++ticks)
            Tick(race);
        EXPECT_TRUE(bike.ridesBackwards);
        EXPECT_EQ(bike.wrongWay, isRule);
        bike.Respawn();
        Tick(race);
        EXPECT_FALSE(bike.ridesBackwards) << "it looks along the road again";
        PlayerInputs[0].Clear();
    }
    raceSettings.noBackwardRiders = false;
}

/// Another race that takes over a bike's frame goes on in the same way; damaged frames are refused, whatever is wrong.
TEST_F(Bikes, AFrameHoldsAllThatTheNextTickDependsOn)
{
    std::vector<std::byte> recording(20000);
    const auto end = [](Race& race) { return race.bikes[0]->physics->body.SaveState(); };
    for (const bool falls : {true, false})
    {
        Race& race = StartRace(FindTrackByName("lemans_2004"), 1);
        Start(race);
        Tick(race, 900);
        if (falls)
        {
            race.bikes[0]->physics->body.StartCrash(CrashKind::Slide);
            Tick(race, 250);
            ASSERT_GT(race.bikes[0]->restTicks, 0);
        }
        AlignedStream writer(recording);
        WriteBikeFrame(writer, *race.bikes[0]);
        ASSERT_FALSE(writer.Overflowed());
        const Input controls = race.bikes[0]->controls;
        const int clock = race.clock;
        const ComputerRiders::Pedals pedals = race.computerRiders.pedals; // the frame of the race holds them
        Tick(race, 600);
        const GPBikeState expected = end(race);

        Race& other = StartRace(FindTrackByName("lemans_2004"), 1);
        Start(other);
        Tick(other, 100);
        AlignedStream reader(recording);
        ASSERT_TRUE(ReadBikeFrame(reader, *other.bikes[0]));
        EXPECT_EQ(reader.Position(), writer.Position());
        other.bikes[0]->controls = controls;
        other.clock = clock;
        other.computerRiders.pedals = pedals;
        Tick(other, 600);
        const GPBikeState again = end(other);
        EXPECT_EQ(std::memcmp(&expected, &again, sizeof again), 0);

        for (size_t at = 0; at < writer.Position(); at += 4)
        {
            std::vector<std::byte> damaged = recording;
            std::fill_n(damaged.begin() + long(at), 4, std::byte(0xFF));
            AlignedStream stream(damaged);
            ReadBikeFrame(stream, *other.bikes[0]);
            Tick(other);
            ASSERT_TRUE(IsSane(other.bikes[0]->pose.position)) << at;
            AlignedStream cut({recording.data(), at});
            ASSERT_FALSE(ReadBikeFrame(cut, *other.bikes[0])) << at;
        }
    }
}

TEST_F(Bikes, SpeedsOfOthersShowInTheViewersUnit)
{
    PlayerProfile& onlyPlayer = GetPlayerProfile(1); // with a pad
    onlyPlayer.signedIn = true;
    onlyPlayer.record.showKilometres = 0;
    const bool showsKmh = StartRace(FindTrackByName("lemans_2004"), 1).bikes[0]->showsKmh;
    onlyPlayer.Reset();
    EXPECT_FALSE(showsKmh);
}

TEST_F(Bikes, ARestartedRaceIsTheSameRace)
{
    Race& race = StartRace(FindTrackByName("lemans_2004"), 6);
    const auto ride = [&]
    {
        Start(race);
        Tick(race, 1200);
        std::vector<GPBikeState> ends;
        for (const auto& bike : race.bikes)
            ends.push_back(bike->physics->body.SaveState());
        return ends;
    };
    const uint64_t seed = globalRandomState;
    const std::vector<GPBikeState> first = ride();
    globalRandomState = seed;
    race.track.RecordSplitBest(0, 1, 0, false);
    race.bikes[0]->grass = race.bikes[0]->damage = 1;
    WorldInstances()[0]->body.SetPose({}, {0, 0, 0, 1});
    race.Reset();
    EXPECT_EQ(race.track.splits[0].bestBike, -1);
    EXPECT_EQ(race.bikes[0]->grass + race.bikes[0]->damage, 0);
    EXPECT_NE(WorldInstances()[0]->body.position, Vector3{});
    const std::vector<GPBikeState> second = ride();
    for (size_t i = 0; i < first.size(); ++i)
        EXPECT_EQ(std::memcmp(&first[i], &second[i], sizeof first[i]), 0) << i;
}
