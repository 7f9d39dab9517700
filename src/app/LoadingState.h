#pragma once
// The way from one main mode to the next: the loading picture fades in, the next mode loads behind it,
// and the picture fades away.

/// Makes EnterLoadingState (core/GameState.h) work.
void InstallLoadingState();
