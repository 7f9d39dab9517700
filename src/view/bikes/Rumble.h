#pragma once
// What a player feels of the ride in the pad's two motors: revs at the start, skids, brakes, the road, blows.

/// Once a tick, for every player at this machine.
void UpdateRumble();
