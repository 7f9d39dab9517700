#pragma once
// What is heard around a race: the field on the grid, a helicopter, the crowd, rain.

struct Race;

/// Once a tick.
void UpdateSurroundings(const Race& race);
/// When all sounds of the race have been stopped.
void ForgetSurroundings();
