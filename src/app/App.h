#pragma once
// The program itself: its window and main loop, start-up and shut-down, and the loading state that leads from
// one main mode to the next.
//
// Rules of the house:
// - StartUp.cpp is the one list of what starts in which order; each subsystem has its line there.
// - All of the game runs on the main thread, inside the main loop: 60 steps a second, each frame drawn once.

/// Runs the game from its first line to its last and returns the exit code. The log tells which `build` it was.
int RunGame(int argumentCount, char** arguments, const char* build);
