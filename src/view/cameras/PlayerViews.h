#pragma once
// What makes a player's view change: the buttons for the next view and the look back, a fall, the start, the finish.

/// Once a tick, before the cameras.
void ChooseViews();
/// The race starts again, on the grid.
void ResetViews();
