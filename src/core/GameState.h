#pragma once
// What the program is doing. A state is a pair of functions, one to step it 60 times a second and one to draw
// it; the main loop in src/app/ calls them, and everybody may ask which one runs.

#include <cstdint>

using StateFunction = void (*)();

extern StateFunction CurrentUpdate;
extern StateFunction CurrentDraw;
/// CurrentDraw as it was when the last step ran: a new state is not drawn before its first step.
extern StateFunction LastUpdatedDraw;

/// Whether the window has the keyboard focus; without it the game stands still.
extern bool ActiveFlag;
/// Called when the graphics device is lost or comes back, which counts as losing or gaining the focus.
extern void (*SetActive)(bool active);

extern int32_t StepCounter;  ///< steps since the start; seeds and replays depend on it
extern int32_t FrameCounter; ///< frames really drawn
/// Steps until the game's sound may come back after the window lost the focus.
extern int32_t FocusLossCountdown;

/// The mode word. At most one of InRace, InFrontend and InLoading is set.
enum GameStateFlag : uint32_t
{
    InRace = 1,
    InFrontend = 2,
    InLoading = 4,
    LoadingRace = 8, ///< together with InLoading
};

/// One of the program's main modes.
struct MainMode
{
    StateFunction load = nullptr; ///< builds it out of files, which may take seconds
    StateFunction update = nullptr;
    StateFunction draw = nullptr;
    uint32_t flags = 0; ///< the mode word while it runs: InRace, InFrontend or 0
};
/// Leaves the running mode by way of the loading screen (src/app/). Everything that it made with NewInScope ends.
extern void (*EnterLoadingState)(const MainMode& mode);
/// The modes that lead to each other; src/app/ fills them in.
extern MainMode frontendMode, raceMode;

uint32_t GetGameStateFlags();
void SetGameStateFlags(uint32_t flags);
