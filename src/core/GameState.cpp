#include "core/GameState.h"

StateFunction CurrentUpdate = nullptr;
StateFunction CurrentDraw = nullptr;
StateFunction LastUpdatedDraw = nullptr;

bool ActiveFlag = true;
void (*SetActive)(bool active) = [](bool active) { ActiveFlag = active; };

void (*EnterLoadingState)(const MainMode& mode) = nullptr;
MainMode frontendMode, raceMode;

int32_t StepCounter = 0;
int32_t FrameCounter = 0;
int32_t FocusLossCountdown = 0;

static uint32_t stateFlags = 0;

uint32_t GetGameStateFlags()
{
    return stateFlags;
}
void SetGameStateFlags(uint32_t flags)
{
    stateFlags = flags;
}
