#pragma once
// What is written over a race, and the pages that a race opens: pause, results, replay panel.

/// With the race.
void LoadRaceDisplay();
void ResetRaceDisplay();
/// Once a tick.
void UpdateRaceDisplay();
void DrawRaceDisplay();
