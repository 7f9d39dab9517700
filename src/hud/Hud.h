#pragma once
// What is written over a race, and the pages that a race opens: pause, results, replay panel.

/// With the race.
void LoadRaceDisplay();
void ResetRaceDisplay();
/// Once a tick.
void UpdateRaceDisplay();
void DrawRaceDisplay();

// Pages. What players choose there they write into the mode word (core/GameState.h); app/ does it.

/// The race begins, or begins anew.
void ShowRaceStartScreen(bool restarting);
/// For the player at this machine who has asked for it, 0 to 3.
void ShowPauseMenu(int player);
/// Asks whether the race shall be left.
void ShowRaceExitScreen();
/// Steers a recording that is watched.
void ShowReplayPanel();
