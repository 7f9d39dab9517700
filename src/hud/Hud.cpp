#include "hud/Hud.h"

void LoadRaceDisplay() {}
void ResetRaceDisplay() {}
void UpdateRaceDisplay() {}
void DrawRaceDisplay() {}
