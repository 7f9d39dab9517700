#pragma once
// What the physics must know about the race around it. The race brings it up to date before every step; tests
// and benchmarks set what they need.

struct RaceConditions
{
    int clock = 0; ///< ticks since the start; negative before it
    /// The start sequence lets the bikes engage a gear although the clock is negative.
    bool startSignal = false;
    bool slowDown = false;        ///< a challenge asks all bikes to roll to a halt
    bool noCollisions = false;    ///< movable objects pass through each other
    bool turbo = false;           ///< time runs at "cheats/turbo_amount"
    bool hover = false;           ///< bikes bob above the road
    bool legendaryRiders = false; ///< computer riders at their best
};
extern RaceConditions raceConditions;
