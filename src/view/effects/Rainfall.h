#pragma once
// The rain itself: streaks in the air around the viewer, as long as they are fast to him. All of them are one
// draw, and the card moves them.

#include "view/cameras/Camera.h"

/// With the race; there is none when it is dry.
void LoadRainfall();
/// In the view, behind everything solid. `seconds` of the race.
void DrawRainfall(const Camera& camera, float seconds);
