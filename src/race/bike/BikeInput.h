#pragma once
// Who moves a bike's controls in this tick: the player, the computer, a recording or another machine.

class PCJoystickInput;
class RaceBike;

/// Whether nobody else plays at this machine: then the bike's player may pick up any device.
bool PlaysAlone(const RaceBike& bike);
/// What the bike's player has in hand: their own device, or while they play alone the one that was used last.
PCJoystickInput& InputInUse(const RaceBike& bike);
/// Fills `controls`, as far as the start sequence lets them through. Other machines and recordings have
/// filled them already.
void UpdateControls(RaceBike& bike);
/// Hands them to the physics.
void ApplyControls(RaceBike& bike);
