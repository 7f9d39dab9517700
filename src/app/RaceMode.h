#pragma once
// The race as a mode of the program: set up from the grid, stepped 60 times a second, drawn, and left.

#include "core/GameState.h"

/// For `raceMode`.
extern const MainMode raceFunctions;
/// A race at once, as "debug/start_mode = game" wants it.
void EnterFirstRace();
/// The same race from its start, with everything that was loaded.
void RestartRace();
