#pragma once

#include <cstdint>

namespace platform
{
/// A clock that only runs forward, in ticks. Its rate is part of the game's timing:
/// a step is a whole number of ticks.
constexpr int64_t TicksPerSecond = 10'000'000;
int64_t Ticks();

/// Milliseconds since some start; wraps after 49 days, so only differences mean anything.
uint32_t Milliseconds();

/// Sleeps until the clock reaches a time, to within a fraction of a millisecond.
void SleepUntil(int64_t ticks);
}
