#pragma once
// What has happened in the race, told to each player in a line that hangs from the top of the view. One message shows
// at a time, the others wait.

#include "hud/RaceDisplay.h"

/// To one player's view; -1: to all. At most a few wait: a race moves on.
void ShowRaceMessage(const RaceMessage& message, int view = -1);

void ResetRaceMessages();
/// Once a tick: looks at what has happened, and to whom it matters.
void UpdateRaceMessages();
/// Returns where the message ends; 0 without one.
float DrawRaceMessages(int view, const View& place);
