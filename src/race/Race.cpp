#include "race/Race.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "physics/Instances.h"
#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "race/computer/AiSettings.h"

#include <algorithm>

Race* race;

static const TrackData& MakeWorld(const TrackData& data)
{
    raceConditions = {.legendaryRiders = raceSettings.aiDifficulty == AIDifficulty::Legend};
    InitPhysicsWorld();
    return data;
}

Race::Race(const TrackData& data) : track(MakeWorld(data))
{
    race = this;
    SetTrackCollision(*track.ground);
    LoadTrackInstances(data.filename);
    LoadAiParams(track);
    for (int i = 0; i < maxRaceBikes; ++i)
        if (bikeGameData[size_t(i)].type != BikeType::Off)
            bikes.push_back(std::make_unique<RaceBike>(*this, bikeGameData[size_t(i)], i));
    for (const auto& bike : bikes)
        order.push_back(bike.get());
    SeatRiders(*this);
    Reset();
    if (const TutorialData* lesson = GetTutorial(raceSettings.tutorial);
        raceSettings.mode == GameMode::Tutorial && lesson)
        school = std::make_unique<TutorialManager>(*this, *lesson, raceSettings.tutorialMode);
    if (raceSettings.mode == GameMode::Training && !bikes.empty())
        challenge = MakeChallenge(*this);
}

Race::~Race()
{
    InitPhysicsWorld(); // it must not keep what is being destroyed
    race = nullptr;
}

RaceBike* Race::FindBike(int index) const
{
    for (const auto& bike : bikes)
        if (bike->index == index)
            return bike.get();
    return nullptr;
}

RaceBike* Race::FindPlayer(int player) const
{
    for (const auto& bike : bikes)
        if (bike->IsLocalPlayer() && bike->data.LocalPlayer() == player)
            return bike.get();
    return nullptr;
}

void Race::End(AfterRace next)
{
    if (!Ends())
        afterRace = next;
}

void Race::Reset()
{
    afterRace = AfterRace::None;
    isPaused = false;
    clock = lastClock = hostClock = INT_MIN;
    start = {};
    wipe = {};
    announcedLap = 1;
    if (raceSettings.mode != GameMode::ExtremeQualify)
        AdvanceStart(*this); // in that mode a page first waits for all players
    bestSectors.fill({-1, LapTimes::none});
    for (const auto& bike : bikes)
        bike->Reset(true);
    PlaceBikesAtStart(*this);
    UpdatePositions(*this);
    ResetRiders(*this);
    track.ClearSplitBests();
    SetUpComputerRiders(*this);
    ResetWorldInstances();
    if (school)
        school->Continue();
    if (challenge)
        challenge->Reset();
    replay.Reset(*this);
}

void Race::Advance()
{
    ++ticks;
    cues.clear();
    raceConditions.clock = clock;
    raceConditions.slowDown = challenge && challenge->state == Challenge::State::Succeeded;
    raceConditions.noCollisions = raceSettings.noCollisions;
    raceConditions.turbo = replay.isPlaying ? recordedRace.turbo : renderCheats[Cheat::Turbo];
    raceConditions.startSignal = start.step >= StartStep::Racing || start.step == StartStep::DemoLap;
    for (const auto& bike : bikes)
        bike->physics->body.ClearTickRecords();
    computerRiders.road.Update(track);
    StepPhysicsWorld(1.0f / 60);
    for (const auto& bike : bikes)
        bike->Update();
    UpdatePositions(*this);
    if (!replay.isPlaying)
        UpdateStuntScores(*this);
    for (const auto& bike : bikes)
        if (bike->rider)
            UpdateRider(*bike->rider);
    wipe.Update();
}

/// Recorded states are rounded here and there, and saving one rounds the live state as well. So bikes and loose objects
/// end every tick as if a keyframe had been written: then writing one changes nothing.
static void RoundStates(const Race& race)
{
    for (const auto& bike : race.bikes)
    {
        bike->physics->body.SaveState();
        bike->physics->skin.SaveState();
    }
    SettleWorldInstances();
}

void Race::FinishTick()
{
    RoundStates(*this);
    UpdateCatchUp(*this);
    if (challenge)
        challenge->Update();
    if (school)
        school->Update();
    if (Ends())
        return;
    AdvanceClock(*this);
    UpdateStart(*this);
    replay.Record(*this);
}
