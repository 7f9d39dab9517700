#include "view/sounds/RaceSounds.h"

#include "core/GameState.h"
#include "ui/Screen.h"

SoundScene WhatIsHeard()
{
    const uint32_t flags = GetGameStateFlags();
    const bool inRace = flags & InRace, paused = flags & Paused;
    const bool justBack = FocusLossCountdown > 0; // the window had lost its attention
    const bool stands = paused || IsScreenShown(Screen::PausesRace);
    const bool musicRests =
        paused || (inRace && (stands || justBack || IsScreenShown(Screen::SilencesMusic, true)));
    return {.race = inRace && !stands && !justBack,
            .music = !musicRests || (flags & ShowingReplay),
            .musicMayReturn = !inRace || !IsScreenShown(Screen::KeepsMusicDown),
            .musicStays = IsScreenShown(Screen::KeepsMusic)};
}

void LoadRaceSounds() {}
void ResetRaceSounds() {}
void UpdateRaceSounds() {}
