#pragma once
// The pace of the game: steps of 1/60 s, as many as real time asks for, then one frame.

#include <cstdint>

/// Forgets the time that has passed, after a pause that nobody wants to catch up with.
void RestartFrameSchedule(int64_t now);

/// Waits for the next step, runs all that are due and draws.
void FrameTick();

/// The steps that are due at a time; six at most, the rest of a longer delay is dropped.
void RunDueSteps(int64_t now);
