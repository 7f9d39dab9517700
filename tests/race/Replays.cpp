#include <gtest/gtest.h>

#include "RaceDay.h"
#include "core/GameState.h"
#include "core/Random.h"
#include "core/SettingsLines.h"
#include "files/AlignedStream.h"
#include "gamedata/ReplayFiles.h"
#include "input/PlayerInput.h"

#include <map>
#include <set>
#include <tuple>

/// All of a race that its riders can feel.
static uint64_t Hash(Race& race)
{
    uint64_t hash = uint64_t(race.clock);
    const auto add = [&](const void* data, size_t size)
    {
        for (size_t i = 0; i < size; ++i)
            hash = (hash ^ static_cast<const unsigned char*>(data)[i]) * 1099511628211u;
    };
    for (const auto& bike : race.bikes)
    {
        const cBody& body = bike->physics->body;
        add(&body.position, sizeof body.position);
        add(&body.orientation, sizeof body.orientation);
        add(&body.linearMomentum, sizeof body.linearMomentum);
        add(&body.angularMomentum, sizeof body.angularMomentum);
        const int places[] = {bike->position, bike->result, bike->laps, bike->cursor.highestLap,
                              bike->cursor.point};
        add(places, sizeof places);
    }
    return hash;
}

class ReplayTest : public RaceDay
{
protected:
    /// Rides on with a player who does this and that, and notes each tick.
    void Ride(Race& race, int ticks)
    {
        Input& player = PlayerInputs[0];
        for (int i = 0; i < ticks; ++i)
        {
            player.throttle = uint8_t(i % 700 < 500 ? 200 : 0);
            player.brake = uint8_t(i % 700 > 600 ? 160 : 0);
            player.steer = int8_t(i / 50 % 5 * 20 - 40);
            player.buttons = i % 100 == 50 ? uint32_t(ButtonShiftUp) : 0;
            player.UpdateEdges(true);
            race.replay.PrepareTick(race);
            race.Advance();
            race.FinishTick();
            ticksSeen[race.clock] = Hash(race);
        }
    }
    /// Plays on, and returns the tick of the race's clock from which the race differs; -1 when it never does.
    int FindDifference(Race& race, int ticks)
    {
        for (int i = 0; i < ticks; ++i)
        {
            race.replay.PrepareTick(race);
            if (race.isPaused)
                return -1;
            race.Advance();
            race.FinishTick();
            if (ticksSeen[race.clock] != Hash(race))
                return race.clock;
        }
        return -1;
    }

    Race& StartWithPlayer() { return StartRace(2, 20, GameMode::QuickRace, 7); }

    std::map<int, uint64_t> ticksSeen;
};

/// Rides a minute of a race that is drawn `pictures` times a tick. Returns whom to watch, and all that a keyframe would
/// hold.
static std::pair<int, std::vector<std::byte>> StateAfterMinute(Race& race, int pictures)
{
    for (int tick = 0; tick < 3602; ++tick)
    {
        race.Advance();
        for (int i = 0; i < pictures; ++i, ++FrameCounter)
            for (const auto& bike : race.bikes)
                bike->rider->PoseBones();
        race.FinishTick();
    }
    std::vector<std::byte> state(replayStreamSize);
    AlignedStream stream(state);
    WriteRaceState(stream, race);
    state.resize(stream.Position());
    return {race.replay.target, state};
}

TEST_F(ReplayTest, ARaceIsTheSameHoweverOftenItIsDrawn)
{
    const auto seen = StateAfterMinute(StartRace(2, 20), 3);
    EXPECT_GE(seen.first, 0);
    Race& race = StartRace(2, 20);
    EXPECT_TRUE(StateAfterMinute(race, 0) == seen);
    race.Reset();
    EXPECT_TRUE(StateAfterMinute(race, 1) == seen) << "from its start again";
}

TEST_F(ReplayTest, RecordingChangesNothing)
{
    Ride(StartWithPlayer(), 3600);
    const auto recorded = std::exchange(ticksSeen, {});
    EXPECT_GT(recordedRace.size, 0u);
    raceSettings.storeReplay = false;
    Ride(StartWithPlayer(), 3600);
    EXPECT_EQ(ticksSeen, recorded);
}

TEST_F(ReplayTest, TheTimeIsUpInAReplayToo)
{
    raceSettings.raceEnd = RaceEndCondition::TimeLimit;
    Race& race = StartWithPlayer();
    Ride(race, 60 * 40);
    EXPECT_EQ(race.replay.Clocks(), std::pair(0, race.clock));
    Keyframe last;
    std::memcpy(&last, &recordedRace.buffer[recordedRace.last.Offset()], sizeof last);
    raceSettings.timeLimit = int(last.clock) / 60;
    race.Reset();
    Ride(race, 60 * 40);
    ASSERT_TRUE(race.replay.Watch(race));
    race.replay.Ask(ReplayRequest::Play);
    EXPECT_EQ(FindDifference(race, 60 * 40), -1);
}

TEST_F(ReplayTest, ARecordedBikeMayBeOfAnotherClassThanTheTrack)
{
    ReadErrorHook = [](ChannelError, const std::string& path)
    { ADD_FAILURE() << path; }; // would end the game
    PackedBike bike = PackBikeGameData(AddComputerRacer(0, *GetBuiltInRider(30)));
    bike.type = uint8_t(BikeType::Human);
    for (const int track : openTracks)
    {
        ClearGrid();
        AddReplayRacer(0, bike);
        race.reset();
        race = std::make_unique<Race>(tracks[size_t(track)]);
    }
    ReadErrorHook = nullptr;
}

TEST_F(ReplayTest, TheSameRaceIsRiddenAgainFromEveryKeyframe)
{
    Race& race = StartWithPlayer();
    Ride(race, 60 * 60);
    race.bikes[3]->laps = 1; // as if the winner had lapped it
    ASSERT_TRUE(race.replay.Watch(race));
    const uint64_t present = Hash(race);
    const std::vector<int> passed = race.bikes[1]->pointClocks;
    race.replay.Ask(ReplayRequest::Play);
    EXPECT_EQ(FindDifference(race, 60 * 60), -1);
    EXPECT_TRUE(race.replay.hasEnded);
    race.replay.Ask(ReplayRequest::Play);
    EXPECT_EQ(FindDifference(race, 600), -1);
    EXPECT_LE(race.clock, 600) << "from its start again";
    EXPECT_FALSE(race.replay.hasEnded);
    for (const ReplayRequest way : {ReplayRequest::End, ReplayRequest::Back, ReplayRequest::Back,
                                    ReplayRequest::Forward, ReplayRequest::Rewind, ReplayRequest::Forward})
    {
        race.replay.Ask(way);
        race.replay.Ask(ReplayRequest::Play);
        EXPECT_EQ(FindDifference(race, 600), -1) << int(way);
    }
    race.replay.Ask(ReplayRequest::End);
    race.replay.Ask(ReplayRequest::Loop);
    for (int tick = 0; tick < 1000; ++tick)
    {
        race.replay.PrepareTick(race);
        race.Advance();
        race.FinishTick();
    }
    EXPECT_LT(race.clock, 1000) << "from its start again";
    race.replay.Ask(ReplayRequest::Step);
    for (const bool stands : {false, true})
    {
        race.replay.PrepareTick(race);
        EXPECT_EQ(race.isPaused, stands) << "after a single step";
    }
    race.replay.Ask(ReplayRequest::SlowMotion);
    int ridden = 0;
    for (int step = 0; step < 40; ++step, ++StepCounter)
    {
        race.replay.PrepareTick(race);
        ridden += !race.isPaused;
    }
    EXPECT_GT(ridden, 0);
    EXPECT_LE(ridden, 20) << "slowly";
    race.replay.Ask(ReplayRequest::Leave);
    race.replay.PrepareTick(race);
    EXPECT_EQ(Hash(race), present);
    EXPECT_EQ(race.bikes[1]->pointClocks, passed) << "gaps are read from them";
    race.Reset();
    EXPECT_FALSE(race.replay.Watch(race)) << "it was another race";
}

TEST_F(ReplayTest, TheCameraTurnsToWhoeverFellLast)
{
    Race& race = StartRace(2, 4);
    race.start.step = StartStep::Racing;
    race.clock = 0;
    race.replay.Record(race);
    for (const int faller : {1, 3, 2})
    {
        race.bikes[size_t(faller)]->events.crash = true;
        race.bikes[0]->hasNewSetup = true; // needs a keyframe
        race.replay.Record(race);
        EXPECT_EQ(race.replay.target, faller);
    }
}

/// Riders look back and change gear again as they did, and nobody twitches at a keyframe. Falls may end elsewhere.
TEST_F(ReplayTest, RidersMoveAgainAsTheyDid)
{
    Race& race = StartWithPlayer();
    std::map<std::pair<int, int>, std::vector<Transform>> seen; ///< by clock and bike
    const auto bonesOf = [](Rider& rider)
    {
        rider.PoseBones();
        return std::vector(rider.bones.begin(), rider.bones.end());
    };
    for (int tick = 0; tick < 60 * 40; ++tick)
    {
        Ride(race, 1);
        for (const auto& bike : race.bikes)
            seen[{race.clock, bike->index}] = bonesOf(*bike->rider);
    }
    ASSERT_TRUE(race.replay.Watch(race));
    race.replay.Ask(ReplayRequest::Play);
    float farthest = 0;
    std::set<const RaceBike*> fallen;
    for (race.replay.PrepareTick(race); !race.isPaused; race.replay.PrepareTick(race))
    {
        race.Advance();
        race.FinishTick();
        for (const auto& bike : race.bikes)
        {
            if (bike->physics->body.crashed)
                fallen.insert(bike.get());
            if (fallen.contains(bike.get()))
                continue;
            const std::vector<Transform> bones = bonesOf(*bike->rider),
                                         &before = seen[{race.clock, bike->index}];
            for (size_t i = 0; i < bones.size(); ++i)
                farthest = std::max(farthest, Vec3Length(bones[i].translation - before[i].translation));
        }
    }
    EXPECT_LT(fallen.size(), 5u);
    EXPECT_LT(farthest, 0.03f);
}

/// A player who rides well: a computer rider holds the pad, whom nobody else notices.
class Chauffeur
{
public:
    void Ride(Race& race, RaceBike& bike)
    {
        const auto pedals = race.computerRiders.pedals;
        const uint32_t previous = PlayerInputs[0].previous;
        rider.Ride(bike, PlayerInputs[0]);
        PlayerInputs[0].previous = previous; // or nothing would count as pressed
        PlayerInputs[0].UpdateEdges(true);
        race.computerRiders.pedals = pedals;
    }

private:
    ComputerRider rider;
};

struct Result
{
    int index, place, laps;
    bool operator==(const Result&) const = default;
};
static std::vector<Result> ResultsOf(const Race& race)
{
    std::vector<Result> results;
    for (const auto& bike : race.bikes)
        results.push_back({bike->index, bike->result, bike->cursor.highestLap});
    return results;
}

TEST_F(ReplayTest, ASetupThatChangesOnTheWayDoesSoAgain)
{
    Race& race = StartWithPlayer();
    RaceBike& player = *race.FindPlayer(0);
    Chauffeur chauffeur;
    std::map<int, Vector3> seen;
    for (int tick = 0; tick < 60 * 60; ++tick)
    {
        if (tick == 60 * 40)
        {
            player.data.ClampSetup({.frontTyre = 2,
                                    .rearSuspension = 9,
                                    .gearRatios = {-1, 0.6f, 0.7f, 0.8f, 0.9f, 1, 1.1f},
                                    .gearRatioMultiplier = 30});
            player.data.manualGears = true;
            player.ApplySetup();
            EXPECT_EQ(player.physics->body.gearbox.mode, GearMode::Manual);
        }
        chauffeur.Ride(race, player);
        race.Advance();
        race.FinishTick();
        seen[race.clock] = player.pose.position;
    }
    ASSERT_TRUE(race.replay.Watch(race));
    race.replay.Ask(ReplayRequest::Play);
    float farthest = 0;
    for (race.replay.PrepareTick(race); !race.isPaused; race.replay.PrepareTick(race))
    {
        race.Advance();
        race.FinishTick();
        farthest = std::max(farthest, Vec3Length(player.pose.position - seen[race.clock]));
    }
    EXPECT_LT(farthest, 0.1f);
    race.replay.Ask(ReplayRequest::Rewind);
    race.replay.PrepareTick(race);
    EXPECT_FALSE(player.data.manualGears);
    race.replay.Ask(ReplayRequest::Leave);
    race.replay.PrepareTick(race);
    EXPECT_TRUE(player.data.manualGears);
    EXPECT_EQ(player.data.GetSetup().rearSuspension, 9);
}

TEST_F(ReplayTest, AWholeRaceIsSavedAndEndsAgainAsItDid)
{
    ExecuteConfigLine("load/do_load = true");
    ExecuteConfigLine("load/do_save = true");
    for (const int track : openTracks)
    {
        SCOPED_TRACE(tracks[size_t(track)].key.Text());
        raceSettings.numLaps = 2;
        SetRaceConditions(Weather::Sunny, track);
        renderCheats[Cheat::Turbo] = track == openTracks[0]; // not chosen when it is watched
        Race& ridden = StartRace(track, 20, GameMode::QuickRace, 7);
        Chauffeur chauffeur;
        while (ridden.start.step != StartStep::AllFinished && ridden.clock < 60 * 600)
        {
            chauffeur.Ride(ridden, *ridden.bikes[7]);
            ridden.Advance();
            ridden.FinishTick();
            ticksSeen[ridden.clock] = Hash(ridden);
        }
        EXPECT_EQ(ridden.start.step, StartStep::AllFinished);
        EXPECT_EQ(ListStandings(ridden).size(), ridden.bikes.size());
        const std::vector<Result> results = ResultsOf(ridden);
        ASSERT_TRUE(SaveReplay("of a test", recordedRace));
        race.reset();
        recordedRace = {.buffer = recordedRace.buffer};
        renderCheats[Cheat::Turbo] = false;

        bool isLoaded = false;
        LoadReplay("of a test", recordedRace, [&](bool loaded) { isLoaded = loaded; });
        EXPECT_TRUE(DeleteReplay("of a test"));
        ASSERT_TRUE(isLoaded && raceSetup.isReplay);
        race = std::make_unique<Race>(tracks[size_t(raceSetup.track)]);
        ASSERT_TRUE(race->replay.Watch(*race));
        race->replay.Ask(ReplayRequest::Play);
        EXPECT_EQ(FindDifference(*race, 60 * 600), -1);
        EXPECT_EQ(ResultsOf(*race), results);
        ticksSeen.clear();
    }
    ExecuteConfigLine("load/do_load = false");
    ExecuteConfigLine("load/do_save = false");
}

TEST_F(ReplayTest, DamagedRecordingsEndOrRideSomewhereElse)
{
    Race& ridden = StartWithPlayer();
    Ride(ridden, 1500);
    const std::vector<std::byte> sound(recordedRace.buffer.begin(), recordedRace.buffer.end());
    const auto last = size_t(recordedRace.last.Offset());
    uint64_t random = 1;
    for (int round = 0; round < 60; ++round)
    {
        std::copy(sound.begin(), sound.end(), recordedRace.buffer.begin());
        for (int i = 0; i < 20; ++i) // after the links, which are checked when a file is loaded
            recordedRace.buffer[sizeof(Keyframe) + size_t(NextRandom(random)) % (last / 2)] ^=
                std::byte(1 << round % 8);
        if (!HasValidLinks(recordedRace))
            continue;
        ASSERT_TRUE(ridden.replay.Watch(ridden));
        ridden.replay.Ask(ReplayRequest::Play);
        for (int tick = 0; tick < 200 && !ridden.replay.hasEnded; ++tick)
        {
            ridden.replay.PrepareTick(ridden);
            ridden.Advance();
            ridden.FinishTick();
        }
        ridden.replay.Ask(ReplayRequest::Leave);
        ridden.replay.PrepareTick(ridden);
        for (const auto& bike : ridden.bikes)
            ASSERT_TRUE(IsSane(bike->physics->body.position));
    }
}

TEST_F(ReplayTest, GhostsRideOnlyLapsThatCount)
{
    raceSettings.storeReplay = false;
    raceSettings.ghostBike = true;
    Race& race = StartRace(2, 1, GameMode::QuickRace, 0);
    RaceBike& player = *race.bikes[0];
    race.start.step = StartStep::Racing;
    player.times.running = true;
    race.replay.Record(race);
    player.crossedLine = true;
    for (const auto& [lap, counts, best] :
         {std::tuple(6000u, true, 6000), {5000u, false, 6000}, {5500u, true, 5500}})
    {
        player.times.lastLapShown = lap;
        player.times.lastLap = counts ? lap : LapTimes::none;
        race.replay.Record(race);
        EXPECT_EQ(race.replay.ghosts.BestLap().lapTime, best);
        EXPECT_EQ(race.cues.back(), int(lap) == best ? Cue::Success : Cue::Lap);
    }
}

TEST_F(ReplayTest, TheBestLapRidesAlong)
{
    ApplyRaceSettings();
    raceSettings.storeReplay = false;
    raceSettings.ghostBike = true;
    raceSettings.raceEnd = RaceEndCondition::Never;
    raceSettings.pitLaneStart = true;
    raceSetup.track = 2;
    raceSetup.seed = 1;
    ClearGrid();
    AddAIRacers(1, 0);
    bikeGameData[0].type = BikeType::Human;
    bikeGameData[0].playerNumber = 0;
    AddGhostRacers(nullptr);
    GetPlayerProfile(0).signedIn = true; // ghosts ride for somebody
    race = std::make_unique<Race>(tracks[2]);

    Chauffeur chauffeur;
    std::vector<Vector3> lap, best;
    float farthest = 0;
    int ridden = 0, bestLap = 0, ghostTime = -1;
    for (int laps = 0; laps < 4 && race->clock < 60 * 600;)
    {
        RaceBike& player = *race->bikes[0];
        const bool isRecorded = race->start.step == StartStep::Racing;
        chauffeur.Ride(*race, player);
        for (const bool pauses : {true, false}) // the ghost waits as well
        {
            race->isPaused = pauses;
            race->replay.PrepareTick(*race);
        }
        race->Advance();
        race->FinishTick();
        const RaceBike& ghost = *race->bikes[2];
        if (player.crossedLine)
        {
            ++laps;
            EXPECT_FALSE(race->cues.empty()) << "the player hears it";
            if (const int time = race->replay.ghosts.BestLap().lapTime;
                std::exchange(ghostTime, time) != time)
                best = lap;
            lap.clear();
            if (laps == 3)
            {
                bestLap = int(player.times.bestLap);
                EXPECT_EQ(playerGameData[0].bestLap, bestLap) << "his profile takes it from there";
                race->Reset();
            }
        }
        else if (isRecorded)
        {
            lap.push_back(player.pose.position);
            if (laps >= 2 && ghost.hasRecording && lap.size() <= best.size()) // it rides a flying lap
            {
                farthest = std::max(farthest, Vec3Length(ghost.pose.position - best[lap.size() - 1]));
                ++ridden;
            }
        }
    }
    GetPlayerProfile(0).signedIn = false;
    EXPECT_GT(ridden, 60 * 120);
    EXPECT_EQ(farthest, 0);
    for (const char* const when : {"after the ride", "after another start"})
    {
        EXPECT_TRUE(race->replay.ghosts.isWorthSaving) << when;
        EXPECT_EQ(race->replay.ghosts.BestLap().lapTime, bestLap) << when;
        race->Reset();
    }
}
