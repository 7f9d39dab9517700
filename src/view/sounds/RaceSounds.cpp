#include "view/sounds/RaceSounds.h"

#include "core/GameState.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Race.h"
#include "race/lessons/Challenges.h"
#include "ui/Screen.h"
#include "view/cameras/Camera.h"
#include "view/sounds/Engines.h"
#include "view/sounds/Surroundings.h"

#include <algorithm>

static FloatTweakVariable musicAfterFall{"sound/stream/fade/on_crash", 0.0f, 0.0f, 1.0f};
static FloatTweakVariable musicReturn{"sound/stream/fade/recover_rate", 0.03f, 0.0f, 1.0f}; ///< a step

static int lastClock = 0;
static int silentTicks = 0; ///< left after a break
static bool hasMusic = false;
static float musicPresence = 1; ///< a fall interrupts it

static bool IsPaused()
{
    return (GetGameStateFlags() & Paused) || IsScreenShown(Screen::PausesRace);
}

/// Whether the race's own sounds rest: a replay is heard only as fast as it was, a challenge until it is won.
static bool RaceRests()
{
    if (IsPaused() || !race)
        return true;
    const ReplayRequest pace = race->replay.pace;
    const bool isOddReplay =
        (GetGameStateFlags() & ShowingReplay) && pace != ReplayRequest::Play && pace != ReplayRequest::Loop;
    return isOddReplay || (race->challenge && race->challenge->state == Challenge::State::Succeeded);
}

SoundScene WhatIsHeard()
{
    const uint32_t flags = GetGameStateFlags();
    const bool inRace = flags & InRace, justBack = FocusLossCountdown > 0;
    const bool musicRests =
        (flags & Paused) ||
        (inRace && (IsPaused() || justBack || IsScreenShown(Screen::SilencesMusic, true)));
    return {.race = inRace && !RaceRests() && !justBack,
            .music = !musicRests || (flags & ShowingReplay),
            .musicMayReturn = !inRace || !(flags & Leaving),
            .musicStays = IsScreenShown(Screen::KeepsMusic)};
}

void LoadRaceSounds()
{
    LoadEngineSounds(*race);
    ResetRaceSounds();
}

/// Nothing of what sounds now fits any more.
static void BreakOff()
{
    constexpr int breakTicks = 3; // bikes may still be on their way to their places
    StopSounds(RaceSounds);
    ForgetSurroundings();
    ForgetHeardBikes();
    lastClock = race->clock;
    silentTicks = breakTicks;
}

void ResetRaceSounds()
{
    BreakOff();
    hasMusic = false;
    musicPresence = 1;
    if (raceSettings.mode != GameMode::Training)
        StopAllStreams();
}

static void UpdateMusic()
{
    const bool waits = race->clock < 0 || (raceSettings.mode == GameMode::Tutorial && race->clock == 0);
    if (waits || hasMusic || IsStreamPlaying(StreamKind::Music))
        return;
    StartRaceMusic(raceSetup.track);
    hasMusic = true;
}

static void UpdateFaders(float brightness)
{
    const uint32_t flags = GetGameStateFlags();
    const bool isOver = (flags & PlayersFinished) && !(flags & ShowingReplay);
    soundFaders.effects = brightness * (isOver ? 0.75f : 1);
    soundFaders.speech = soundFaders.effects;
    soundFaders.music = soundFaders.effects * musicPresence;
    musicPresence = std::min(musicPresence + musicReturn, 1.0f);
    const RaceBike* const bike = cameras.size() == 1 ? cameras.front().target : nullptr;
    if (bike && bike->pose.crashTimer > 0 && bike->recovery == 0)
        musicPresence = musicAfterFall;
}

void UpdateRaceSounds(float brightness)
{
    UpdateMusic();
    UpdateFaders(brightness);
    const int clock = race->clock;
    if (clock < lastClock ||
        clock > std::max(lastClock + 2, 0)) // a replay has jumped, or the race begins anew
        BreakOff();
    lastClock = clock;
    if (silentTicks > 0)
        --silentTicks;
    else if (!RaceRests())
    {
        UpdateHeardBikes(*race);
        UpdateSurroundings(*race);
    }
}
