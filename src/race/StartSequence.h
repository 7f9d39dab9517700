#pragma once
// What happens before the start signal, step by step, and how far the race has come after it.

struct Race;

enum class StartStep
{
    None,
    DemoLap,
    Grid,
    UmbrellaGirls,
    SpinCamera,
    Lights,
    Racing,          ///< nobody has finished
    SomeFinished,    ///< but a player of this machine still rides
    PlayersFinished, ///< and one of another machine still rides
    PeopleFinished,  ///< only computer riders are left
    AllFinished
};

struct StartSequence
{
    StartStep step = StartStep::None;
    StartStep request{}; ///< the step to go to next; None: the following one
    bool isTimed = false, isWipePending = false;
    int deadline = 0; ///< of a timed step, on the race's clock

    /// In a session's qualifying, until this machine's players want to set off.
    bool WaitsForPlayers() const { return step == StartStep::Lights && !isTimed; }
};

/// To the next step that the settings want. Timed steps go on by themselves, the others wait for this call: the
/// demonstration lap's end, the page with the starting grid, the page that waits for players, the qualifying monitor.
void AdvanceStart(Race& race);
/// Once a tick, when the clock has advanced.
void UpdateStart(Race& race);
/// How far the race has come, by the laps that its bikes still have to ride.
StartStep FindRaceStep(const Race& race);
/// Cuts to the starting lights soon: somebody has pressed a button.
void SkipToLights(Race& race);
/// Once a tick. Follows a session's clock.
void AdvanceClock(Race& race);
