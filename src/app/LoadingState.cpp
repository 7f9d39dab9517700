#include "app/LoadingState.h"

#include "app/FrameTick.h"
#include "app/Presence.h"
#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Heap.h"
#include "core/Log.h"
#include "files/Archives.h"
#include "files/Channels.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"
#include "net/NetGame.h"
#include "platform/Clock.h"
#include "platform/Window.h"
#include "render/Device.h"
#include "render/Shaders.h"
#include "render/VideoPlayer.h"
#include "sound/Sound.h"
#include "ui/LoadingPicture.h"

#include <algorithm>

constexpr int fadeStep = 24;

static MainMode target;
static uint32_t startTime = 0; ///< milliseconds
static int fadeLevel = 0;      ///< 0 to 255
static bool fadingIn = false;
static bool loadPending = false;

/// Keeps the picture moving while the load reads its files, however many reads there are: 60 times a second or, where
/// drawing is slow, for at most half of the time.
static void RedrawDuringLoad()
{
    static uint32_t begun = 0, taken = 0; // milliseconds
    constexpr uint32_t shortest = 17;
    const uint32_t now = platform::Milliseconds();
    if (now - begun < std::max(shortest, 2 * taken))
        return;
    begun = now;
    platform::KeepResponsive();
    UpdateNetwork(CurrentPeerState()); // others wait for us
    BeginRenderFrame(false);
    taken = platform::Milliseconds() - begun;
}

static void Load()
{
    loadPending = false;
    PresentFrame();

    FileReadHook = RedrawDuringLoad;
    CloseArkArchive();
    EndHeapScope(GetGlobalHeap());
    BeginHeapScope(GetGlobalHeap());
    AutoSaveSettingsAndProfiles();
    if (target.load)
        target.load();
    if (target.flags == InRace)
        PrepareRacePrograms();
    FileReadHook = nullptr;
    RestartFrameSchedule(platform::Ticks()); // the picture fades out from here, however long that took
}

static void UpdateLoading()
{
    if (fadingIn)
    {
        fadeLevel = std::min(fadeLevel + fadeStep, 255);
        fadingIn = fadeLevel < 255;
    }
    else if (loadPending)
        Load();
    else if ((fadeLevel -= fadeStep) <= 0)
    {
        fadeLevel = 0;
        CurrentUpdate = target.update;
        CurrentDraw = target.draw;
        SetGameStateFlags(target.flags);
        if (target.flags == InRace)
            ResetRenderCheats();
    }
}

static void DrawLoading()
{
    DrawLoadingPicture(platform::Milliseconds() - startTime, fadeLevel, target.flags != 0);
    DeviceFlags |= PresentNow;
}

/// Most tracks are only in the lists: a race there would end the program at its first file.
static bool IsRaceWithoutRoad(const MainMode& mode)
{
    if (!raceMode.load || mode.load != raceMode.load || IsOpenTrack(raceSetup.track))
        return false;
    LogPrintf("There is no road for a race on track %d\n", raceSetup.track);
    return true;
}

static void Enter(const MainMode& mode)
{
    if (IsRaceWithoutRoad(mode))
        return Enter(frontendMode);
    StopSounds(RaceSounds | MusicAndSpeech);
    CloseVideo();
    ResetCheatFlags();
    target = mode;
    startTime = platform::Milliseconds();
    fadeLevel = 0;
    fadingIn = loadPending = true;
    CurrentUpdate = UpdateLoading;
    CurrentDraw = DrawLoading;
    SetGameStateFlags(mode.flags == InRace ? InLoading | LoadingRace : InLoading);
}

void InstallLoadingState()
{
    EnterLoadingState = Enter;
}
