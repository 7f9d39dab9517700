#include "view/sounds/RaceSounds.h"

void LoadRaceSounds() {}
void ResetRaceSounds() {}
void UpdateRaceSounds() {}
