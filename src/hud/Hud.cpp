#include "hud/Hud.h"

#include "core/GameState.h"

void LoadRaceDisplay() {}
void ResetRaceDisplay() {}
void UpdateRaceDisplay() {}
void DrawRaceDisplay() {}

void ShowRaceStartScreen(bool /*restarting*/) {}
void ShowPauseMenu(int /*player*/)
{
    ShowRaceExitScreen();
}
void ShowRaceExitScreen()
{
    AddGameStateFlags(Leaving);
}
void ShowReplayPanel() {}
