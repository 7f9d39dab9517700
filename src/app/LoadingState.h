#pragma once
// The way from one main mode to the next: the screen fades to the loading picture, the next mode loads behind it,
// and the picture fades away.

/// Makes EnterLoadingState (core/GameState.h) work.
void InstallLoadingState();
