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
static uint32_t previousFlags = 0;

uint32_t GetGameStateFlags()
{
    return stateFlags;
}
uint32_t GetPreviousGameStateFlags()
{
    return previousFlags;
}

void SetGameStateFlags(uint32_t flags)
{
    if (flags == stateFlags)
        return;
    previousFlags = stateFlags;
    stateFlags = flags;
}

void AddGameStateFlags(uint32_t flags)
{
    SetGameStateFlags(stateFlags | flags);
}

void ClearGameStateFlags(uint32_t flags)
{
    SetGameStateFlags(stateFlags & ~flags);
}
