#pragma once
// The end of a race: who came in when, the player's own laps, and where to go from there.

#include "ui/MenuList.h"
#include "ui/Screen.h"

/// Notes the laps of this machine's players for the results. Once a tick.
void NoteLaps();
void ForgetLaps();

/// Both have a few choices beside the table; the result is the number of the chosen one.
std::shared_ptr<Screen> MakeResultsPage(std::vector<MenuItem> choices);
/// The best laps in qualifying, during it and afterwards.
std::shared_ptr<Screen> MakeQualifyingPage(std::vector<MenuItem> choices);
bool IsQualifyingPageShown();
