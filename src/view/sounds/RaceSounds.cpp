#include "view/sounds/RaceSounds.h"

#include "core/GameState.h"
#include "core/Language.h"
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
static float musicPresence = 1; ///< a player's fall interrupts it

static bool IsPaused()
{
    return race->isPaused || IsScreenShown(Screen::PausesRace);
}

/// Whether the race's own sounds rest: a replay is heard only at normal speed, a challenge only until it is won.
static bool RaceIsSilent()
{
    if (IsPaused())
        return true;
    const ReplayRequest pace = race->replay.pace;
    const bool isReplayAtOddSpeed =
        race->replay.isPlaying && pace != ReplayRequest::Play && pace != ReplayRequest::Loop;
    return isReplayAtOddSpeed || (race->challenge && race->challenge->state == Challenge::State::Succeeded);
}

SoundScene GetSoundScene()
{
    const bool inRace = race && GetGameStateFlags() & InRace, justRegainedFocus = FocusLossCountdown > 0;
    const bool musicIsSilent =
        inRace && !race->replay.isPlaying &&
        (IsPaused() || justRegainedFocus || IsScreenShown(Screen::SilencesMusic, true));
    return {.race = inRace && !RaceIsSilent() && !justRegainedFocus,
            .music = !musicIsSilent,
            .musicMayReturn = !inRace || !race->Ends(),
            .musicStays = IsScreenShown(Screen::KeepsMusic)};
}

void LoadRaceSounds()
{
    LoadEngineSounds(*race);
    ResetRaceSounds();
    if (race->school && race->school->lesson) // it is explained
        StartStream(StreamKind::Speech,
                    std::string(race->school->lesson->data.tutorialName) + GetLanguageName());
}

/// None of what is playing now fits any more.
static void CutRaceSounds()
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
    CutRaceSounds();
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
    const bool isReplay = race->replay.isPlaying;
    const bool isOver = race->start.step >= StartStep::PlayersFinished && !isReplay;
    soundFaders.effects = brightness * (isOver ? 0.75f : 1);
    soundFaders.speech = brightness;
    soundFaders.music = brightness * musicPresence;
    musicPresence = std::min(musicPresence + musicReturn, 1.0f);
    const RaceBike* const bike = cameras.size() == 1 ? cameras.front().target : nullptr;
    const bool rides = bike && bike->IsLocalPlayer() && !bike->HasFinished() && !isReplay;
    if (rides && bike->pose.crashTimer > 0 && bike->recovery == 0)
        musicPresence = musicAfterFall;
}

void PlayCues()
{
    constexpr Sample samples[] = {Sample::Lap, Sample::BetterLap, Sample::WorseLap, Sample::StepDone,
                                  Sample::Refused};
    for (const Cue cue : race->cues)
        PlaySound(samples[size_t(cue)]);
}

void UpdateRaceSounds(float brightness)
{
    UpdateMusic();
    UpdateFaders(brightness);
    const int clock = race->clock;
    if (clock < lastClock ||
        clock > std::max(lastClock + 2, 0)) // a replay has jumped, or the race starts again
        CutRaceSounds();
    lastClock = clock;
    if (silentTicks > 0)
        --silentTicks;
    else if (!RaceIsSilent())
    {
        UpdateHeardBikes(*race);
        UpdateSurroundings(*race);
    }
}
