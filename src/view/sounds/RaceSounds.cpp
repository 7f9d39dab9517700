#include "view/sounds/RaceSounds.h"

#include "core/GameState.h"
#include "race/Race.h"
#include "ui/Screen.h"
#include "view/sounds/Engines.h"
#include "view/sounds/Surroundings.h"

#include <algorithm>

static int lastClock = 0;
static int silentTicks = 0; ///< left after a break

/// Pages and pauses make the race stand still.
static bool RaceStands()
{
    return (GetGameStateFlags() & Paused) || IsScreenShown(Screen::PausesRace);
}

SoundScene WhatIsHeard()
{
    const uint32_t flags = GetGameStateFlags();
    const bool inRace = flags & InRace, justBack = FocusLossCountdown > 0;
    const bool musicRests =
        (flags & Paused) ||
        (inRace && (RaceStands() || justBack || IsScreenShown(Screen::SilencesMusic, true)));
    return {.race = inRace && !RaceStands() && !justBack,
            .music = !musicRests || (flags & ShowingReplay),
            .musicMayReturn = !inRace || !IsScreenShown(Screen::KeepsMusicDown),
            .musicStays = IsScreenShown(Screen::KeepsMusic)};
}

void LoadRaceSounds()
{
    LoadEngineSounds(*race);
    ResetRaceSounds();
}

void ResetRaceSounds()
{
    constexpr int breakTicks = 3; // bikes may still be on their way to their places
    StopSounds(RaceSounds);
    ForgetSurroundings();
    ForgetHeardBikes();
    lastClock = race->clock;
    silentTicks = breakTicks;
}

void UpdateRaceSounds()
{
    const int clock = race->clock;
    if (clock < lastClock ||
        clock > std::max(lastClock + 2, 0)) // a replay has jumped, or the race begins anew
        ResetRaceSounds();
    lastClock = clock;
    if (silentTicks > 0)
        --silentTicks;
    else if (!RaceStands())
    {
        UpdateHeardBikes(*race);
        UpdateSurroundings(*race);
    }
}
