#include "race/StartSequence.h"

#include "gamedata/RaceSettings.h"
#include "race/Race.h"

#include <algorithm>

static bool IsWanted(StartStep step)
{
    const RaceSettings::Phases& phases = raceSettings.phases;
    switch (step)
    {
    case StartStep::DemoLap:
        return phases.demoLap;
    case StartStep::Grid:
        return phases.startingGrid;
    case StartStep::UmbrellaGirls:
        return phases.umbrellaGirls;
    case StartStep::SpinCamera:
        return phases.spinCamera;
    case StartStep::Lights:
        return phases.startingLights;
    default:
        return true;
    }
}

static StartStep Following(StartStep step)
{
    return StartStep(int(step) + 1);
}

/// In a session's qualifying, each machine's players set off when they want to.
static bool IsOpenStart(const Race& race)
{
    return race.start.step == StartStep::Lights && race.isShared && raceSettings.scoring == Scoring::Qualify;
}

void AdvanceStart(Race& race)
{
    // Until the session's time starts, its clocks are still finding each other: whoever set off now would stay ahead.
    if (race.start.WaitsForPlayers() && race.clock < 0)
    {
        race.start.isTimed = true; // until 0
        return;
    }
    const int interval = 60 * raceSettings.startSequenceInterval;
    StartStep next = race.start.request != StartStep::None ? race.start.request : Following(race.start.step);
    while (!IsWanted(next))
        next = Following(next);

    if (IsOpenStart(race)) // they set off now, whatever the clock says
        for (const auto& bike : race.bikes)
            if (bike->IsLocalPlayer())
                bike->times.Reset(*bike, false);
    race.start = {.step = next};
    const auto endAfter = [&](int ticks)
    {
        race.start.isTimed = true;
        race.start.deadline = race.clock + ticks;
    };
    if (next == StartStep::Grid && raceSettings.mode == GameMode::Demo)
        endAfter(interval); // nobody is there to close its page
    else if (next == StartStep::UmbrellaGirls || next == StartStep::SpinCamera)
    {
        endAfter(interval);
        race.start.isWipePending = true;
    }
    else if (next == StartStep::Lights)
    {
        race.clock = -interval;
        if (!IsOpenStart(race))
            endAfter(interval);
    }
    else if (next >= StartStep::Racing)
        race.clock = std::max(race.clock, 0);
}

/// Nobody rides on for a player who has left a qualifying, or is off the road when its time is up.
static bool StaysAway(const RaceBike& bike)
{
    return raceSettings.scoring == Scoring::Qualify && bike.entry.IsRemote() && bike.isAway &&
           bike.race.clock >= bike.times.timeLimit;
}

StartStep FindRaceStep(const Race& race)
{
    const auto stillRides = [&](auto isOfKind)
    {
        return std::any_of(race.bikes.begin(), race.bikes.end(),
                           [&](const auto& bike)
                           { return !bike->HasFinished() && !StaysAway(*bike) && isOfKind(*bike); });
    };
    const auto& bikes = race.bikes;
    if (!stillRides([](const RaceBike&) { return true; }))
        return StartStep::AllFinished;
    if (std::none_of(bikes.begin(), bikes.end(), [](const auto& bike) { return bike->HasFinished(); }))
        return StartStep::Racing;
    if (stillRides([](const RaceBike& bike) { return bike.data.type == BikeType::Human; }))
        return StartStep::SomeFinished;
    if (stillRides([](const RaceBike& bike) { return bike.data.type == BikeType::HumanNet; }))
        return StartStep::PlayersFinished;
    return StartStep::PeopleFinished;
}

void UpdateStart(Race& race)
{
    StartSequence& start = race.start;
    if (!start.isTimed)
    {
        if (start.step >= StartStep::Racing)
            start.step = FindRaceStep(race);
        return;
    }
    if (start.isWipePending && race.clock - start.deadline > -LogoWipe::TicksToCut())
    {
        race.wipe.Start();
        start.isWipePending = false;
    }
    if (race.clock < start.deadline)
        return;
    if (IsOpenStart(race) && race.clock >= raceSettings.timeLimit * 60)
        start.isTimed = false; // too late to set off: their page comes back
    else
        AdvanceStart(race);
}

void SkipToLights(Race& race)
{
    StartSequence& start = race.start;
    start.request = StartStep::Lights;
    const int wipe = LogoWipe::TicksToCut();
    if (start.isTimed && start.deadline - race.clock < wipe)
        return; // it ends just as soon
    start.isTimed = start.isWipePending = true;
    start.deadline = race.clock + wipe - 1;
}

/// The lights go out at the same time for all players: whoever was there first waits for the session's clock, as long
/// as there is one.
static bool IsAhead(const Race& race)
{
    constexpr int silence = 30;
    return race.start.step == StartStep::Lights && race.clock > race.hostClock + 2 &&
           race.ticks - race.hostHeardAt < silence;
}

void AdvanceClock(Race& race)
{
    if (IsAhead(race))
        return;
    ++race.clock;
    if (race.hostClock > race.clock + 2 && race.clock != 0)
        ++race.clock;
    if (race.hostClock > race.clock + 60)
    {
        const bool wouldMissSignal = race.clock <= 0 && race.hostClock > 0 && !IsOpenStart(race);
        race.clock = wouldMissSignal ? 0 : race.hostClock;
    }
}
