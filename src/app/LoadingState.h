#pragma once
// The way from one main mode to the next: the screen fades to the loading picture, the next mode loads behind it,
// and the picture fades away.

#include "core/GameState.h"

/// A main mode of the game. `load` builds it and may take seconds.
struct MainMode
{
    StateFunction load = nullptr;
    StateFunction update = nullptr;
    StateFunction draw = nullptr;
    uint32_t flags = 0; ///< the mode word while it runs: InRace, InFrontend or 0
};

/// Leaves the running mode. Everything that it made with NewInScope ends.
void EnterLoadingState(const MainMode& mode);
