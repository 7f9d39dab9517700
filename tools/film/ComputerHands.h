#pragma once

#include "core/Cheats.h"
#include "input/PlayerInput.h"
#include "race/Race.h"

/// Holds a player's controls for this step as a computer rider would.
inline void HoldAsComputer(Race& race, int player)
{
    RaceBike* const bike = race.FindPlayer(player);
    if (!bike)
        return;
    ComputerRider rider = bike->computer;
    Input controls = bike->controls;
    rider.Ride(*bike, controls);
    PCJoystickInput& input = PlayerInputs[size_t(player)];
    input.steer = renderCheats[Cheat::MirrorTrack] ? int8_t(-controls.steer) : controls.steer;
    input.rider = controls.rider;
    input.throttle = controls.throttle;
    input.brake = controls.brake;
    input.frontBrake = controls.frontBrake;
    input.backBrake = controls.backBrake;
    input.idleSteps = 0; // these hands have taken up the player's device
}
