#pragma once
// Who moves a bike's controls in this tick: the player, the computer, a recording or another machine.

class RaceBike;

/// Fills `controls`, as far as the start sequence lets them through. Other machines and recordings have
/// filled them already.
void UpdateControls(RaceBike& bike);
/// Hands them to the physics.
void ApplyControls(RaceBike& bike);
