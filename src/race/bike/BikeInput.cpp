#include "race/bike/BikeInput.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "input/PlayerInput.h"
#include "race/Race.h"

#include <algorithm>

constexpr uint32_t shiftButtons = ButtonShiftUp | ButtonShiftDown;

bool PlaysAlone(const RaceBike& bike)
{
    const auto isOther = [&](const auto& other) { return other->IsLocalPlayer() && other.get() != &bike; };
    return ActivePads.size() <= 1 && std::ranges::none_of(bike.race.bikes, isOther);
}

PCJoystickInput& InputInUse(const RaceBike& bike)
{
    return PlaysAlone(bike) ? LastUsedInput() : PlayerInputs[size_t(bike.data.LocalPlayer())];
}

static void ReadPlayer(const RaceBike& bike, Input& controls)
{
    const int player = bike.data.LocalPlayer();
    if (player < 0)
        return;
    // Otherwise a worn stick that nobody holds would steer the bike into the next wall.
    constexpr int idleLimit = 120; ///< steps after the one in hand was used
    const int latest = InputInUse(bike).idleSteps;
    const bool isAlone = PlaysAlone(bike);
    Input input;
    for (int i = 0; i < InputCount; ++i)
        if (const Input& one = PlayerInputs[size_t(i)];
            (isAlone || i == player) && one.idleSteps < latest + idleLimit)
        {
            MergeInput(input, one);
            input.pressed |= one.pressed;
            input.previous |= one.previous;
        }
    CopyInputRecord(input, controls);
    if (renderCheats[Cheat::MirrorTrack])
        controls.steer = int8_t(std::min(-controls.steer, 127));
}

/// Whoever is thrown into the pit lane is put back on the road; only those who start there find a way out.
static void LetComputerRide(RaceBike& bike)
{
    bike.computer.Ride(bike, bike.controls);
    const bool startsThere = bike.computer.manoeuvre == ComputerRider::LeavingGrid;
    if (bike.inPitLane && !startsThere && !bike.pose.crashTimer && !bike.recovery)
        bike.wantsRecovery = true;
}

/// Before the race starts nobody can steer or shift, and the throttle only works under the lights.
static void HoldBack(StartStep step, Input& controls)
{
    if (step == StartStep::DemoLap || step >= StartStep::Racing)
        return;
    if (step < StartStep::Lights)
        controls.throttle = controls.brake = controls.frontBrake = controls.backBrake = controls.analogue4 =
            0;
    controls.buttons &= ~shiftButtons;
    controls.pressed &= ~shiftButtons;
    controls.repeated &= ~shiftButtons;
    controls.steer = controls.rider = 0;
}

void UpdateControls(RaceBike& bike)
{
    Race& race = bike.race;
    Input& controls = bike.controls;
    const bool isPlayer = bike.IsLocalPlayer() && !race.replay.isPlaying;
    const bool isRecorded = bike.entry.IsGhost();
    if (!isRecorded && !(bike.IsLocalPlayer() && race.replay.isPlaying))
        bike.previousControls = controls;
    if (isRecorded && !bike.hasRecording && !bike.isGuide)
        controls.Clear();

    const bool brakes = race.challenge && race.challenge->state != Challenge::State::Running;
    if (!brakes && (bike.entry.rider == BikeEntry::Rider::Computer || bike.isGuide ||
                    (isPlayer && bike.HasFinished()))) // the computer rides on after the finish
        LetComputerRide(bike);
    else
    {
        if (brakes)
        {
            controls.Clear();
            controls.frontBrake = 128;
            controls.backBrake = 255;
        }
        else if (isPlayer && race.handsOff)
            controls.UpdateEdges(false);
        else if (isPlayer)
            ReadPlayer(bike, controls);
        Input unused; // the computer keeps thinking, ready to take over
        bike.computer.Ride(bike, unused);
    }
    HoldBack(race.start.step, controls);
}

static BikeInput ForPhysics(const Input& controls)
{
    return {.steer = controls.steer,
            .rider = controls.rider,
            .throttle = controls.throttle,
            .brake = controls.brake,
            .frontBrake = controls.frontBrake,
            .backBrake = controls.backBrake,
            .shiftUp = (controls.pressed & ButtonShiftUp) != 0,
            .shiftDown = (controls.pressed & ButtonShiftDown) != 0};
}

void ApplyControls(RaceBike& bike)
{
    bike.previousInput = ForPhysics(bike.previousControls);
    bike.input = ForPhysics(bike.controls);
    UpdateBikeInputs(*bike.physics);
}
