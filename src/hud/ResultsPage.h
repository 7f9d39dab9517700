#pragma once
// The end of a race: who came in when, the player's own laps, and where to go from there.

#include "ui/Screen.h"

/// Notes the laps of this machine's players for the results. Once a tick.
void NoteLaps();
void ForgetLaps();

std::shared_ptr<Screen> MakeResultsPage();
/// The best laps of a qualifying, while it goes on and behind it.
std::shared_ptr<Screen> MakeQualifyingPage();
