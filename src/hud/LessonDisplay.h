#pragma once
// What a riding lesson or a challenge tells its rider: advice beside the road, warnings, the time that is left, and at
// the end how it went.

/// Once a step.
void UpdateLessonPages();
void DrawLessonDisplay();
