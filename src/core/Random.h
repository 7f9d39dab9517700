#pragma once
// The game's one kind of random number. Replays re-simulate races, so every draw must come from here, and the
// order of draws is part of the game's rules.

#include <cstdint>

/// The shared stream. The frame tick adds its step count to it once a tick.
inline constinit uint64_t globalRandomState = 0; // drawn from before main() by static tables

/// Advances a stream and returns 31 bits of it.
constexpr int32_t NextRandom(uint64_t& state)
{
    state = state * 6364136223846793005u + 1;
    return int32_t((state >> 21) & 0x7FFFFFFF);
}

/// A draw from the shared stream in [0, 1], both ends included.
inline float RandomUnit()
{
    return float(NextRandom(globalRandomState) & 0xFFFF) / 65535.0f;
}
/// In [0, x].
inline float RandomScaled(float x)
{
    return RandomUnit() * x;
}
/// In [-x, x].
inline float RandomSigned(float x)
{
    return RandomUnit() * (2.0f * x) - x;
}
