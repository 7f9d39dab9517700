// The real game, in whose races everything goes wrong that can go wrong between the first second and the last.

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/MainLoop.h"
#include "app/Presence.h"
#include "app/RaceControl.h"
#include "app/RaceMode.h"
#include "app/StartUp.h"
#include "core/GameState.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "hud/Hud.h"
#include "input/KeyRing.h"
#include "net/SessionData.h"
#include "platform/Clock.h"
#include "platform/Graphics.h"
#include "platform/Window.h"
#include "race/Race.h"
#include "render/Device.h"
#include "ui/Screen.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <malloc.h>

static int64_t now = 0;

static void Step()
{
    platform::Event event;
    while (platform::PollEvent(event))
        HandleInputEvent(event);
    now = std::max(now, platform::Ticks()) + platform::TicksPerSecond / 60;
    RunDueSteps(now);
    static int steps = 0;
    if (++steps % 200 == 0 || raceFade.IsBlack()) // only the change behind a black picture waits for frames
        BeginRenderFrame(true);
}

template <class Condition>
static void StepUntil(const char* what, Condition isTrue)
{
    for (int i = 0; i < 60 * 60; ++i)
    {
        if (isTrue())
            return;
        Step();
    }
    std::cerr << "It never happens that " << what << "\n";
    std::_Exit(1);
}

static bool RaceRuns()
{
    return GetGameStateFlags() & InRace;
}

static void StartGame(char* weather)
{
    char windowed[] = "vmode/windowed=true", width[] = "vmode/width=320", height[] = "vmode/height=200",
         start[] = "debug/start_mode=game", bikes[] = "game/max_bikes=4";
    char* const words[] = {windowed, width, height, start, bikes, weather};
    ParseCommandLine(words);
    InitGame(std::filesystem::absolute(std::getenv("BUILD_DIR")) / "game");
    now = platform::Ticks();
    RestartFrameSchedule(now);
}

static void Wait(int steps)
{
    for (; steps > 0; --steps)
        Step();
}

/// Everybody from an entry on has finished, as far as rules and pages can tell.
static void LetFinish(size_t first)
{
    for (size_t i = first; i < race->bikes.size(); ++i)
        race->bikes[i]->cursor.highestLap = race->bikes[i]->laps + 1;
}

static void ReachStep(StartStep step)
{
    StepUntil("the start goes on", [=] { return race->start.step >= step; });
    Wait(20);
}

/// How far a race has come when something happens to it.
static const std::pair<const char*, void (*)()> phases[] = {
    {"first picture", [] {}},
    {"grid", [] { ReachStep(StartStep::UmbrellaGirls); }},
    {"turning camera", [] { ReachStep(StartStep::SpinCamera); }},
    {"lights", [] { ReachStep(StartStep::Lights); }},
    {"first bends", [] { ReachStep(StartStep::Racing), Wait(300); }},
    {"pause",
     []
     {
         ReachStep(StartStep::Racing);
         race->isShared = true; // in a session the others ride on
         ShowPauseMenu(0);
         Wait(40);
         if (race->isPaused || CurrentPeerState() != PeerState::PageInRace)
             std::_Exit(4);
         race->isShared = false;
         Wait(2);
     }},
    {"replay on the way",
     []
     {
         ReachStep(StartStep::Racing);
         Wait(60);
         ShowPauseMenu(0);
         Wait(30);
         ShowReplayPanel();
         Wait(100);
     }},
    {"others at the finish",
     []
     {
         ReachStep(StartStep::Racing);
         LetFinish(1);
         Wait(60);
     }},
    {"results",
     []
     {
         ReachStep(StartStep::Racing);
         LetFinish(0);
         StepUntil("there are results", [] { return CurrentScreen(PageLayer) != nullptr; });
         Wait(60);
     }},
    {"replay behind the results",
     []
     {
         ReachStep(StartStep::Racing);
         LetFinish(0);
         StepUntil("there are results", [] { return CurrentScreen(PageLayer) != nullptr; });
         ShowReplayPanel();
         Wait(100);
     }},
};

/// As pages do it.
static void End(AfterRace next)
{
    race->End(next);
    CloseLayer(PageLayer);
}

/// The three ways out of a race, each of which leads into another one.
static void GoOn(int way)
{
    if (way == 0)
    {
        const auto before = raceSetup.seed; // the others ride differently next time
        End(AfterRace::SameRace);
        StepUntil("the race begins anew", [] { return !race->Ends(); });
        if (race->start.step != StartStep::Lights || race->bikes[0]->cursor.highestLap != 1 ||
            raceSetup.seed == before)
            std::_Exit(2);
        return;
    }
    End(way == 1 ? AfterRace::NextRace : AfterRace::Menus);
    if (way == 2)
    {
        StepUntil("the menus are back", [] { return !race && GetGameStateFlags() & InFrontend; });
        Wait(30);
        EnterFirstRace();
    }
    StepUntil("the race is left", [] { return !race || GetGameStateFlags() & InLoading; });
    StepUntil("the next one begins", RaceRuns);
}

/// Each phase with each way out, with and without a switch to another window first.
static void RideSixtyRounds()
{
    setenv("LP_NUM_THREADS", "0", 1); // a driver whose own threads are late keeps more of what they draw
    char sunny[] = "game/weather=sunny";
    StartGame(sunny);
    StepUntil("the race begins", RaceRuns);
    constexpr int ways = 3, rounds = 2 * ways * int(std::size(phases));
    std::vector<size_t> used; ///< bytes, each time a race has begun from the menus
    for (int round = 0; round < rounds; ++round)
    {
        const auto& [phase, reach] = phases[size_t(round) % std::size(phases)];
        const int way = round % ways;
        std::cerr << "round " << round << ": " << phase << ", way " << way << "\n";
        reach();
        if (round % 2 == round / (rounds / 2)) // the second time for those that went without the first time
        {
            SetWindowActive(false);
            Wait(5);
            SetWindowActive(true);
            Wait(20);
            if (race->start.step >= StartStep::Lights &&
                !CurrentScreen(PageLayer)) // he comes back to a pause
                std::_Exit(5);
        }
        // A race that is restarted skips the show before it.
        raceSettings.phases.umbrellaGirls = raceSettings.phases.spinCamera.SetValidated(true);
        GoOn(way);
        if (way == 2)
            used.push_back(mallinfo2().uordblks);
    }
    // A leak goes on growing; a picture that is needed for the first time is kept, and adds once. Music may be decoding,
    // so the least of several races counts.
    const auto leastOf = [&](int quarter)
    {
        const auto races = std::ptrdiff_t(used.size() / 4), begin = races * quarter;
        return *std::min_element(used.begin() + begin, used.begin() + begin + races);
    };
    const size_t second = leastOf(1), third = leastOf(2), last = leastOf(3);
    std::cerr << second << " bytes in use, then " << third << ", then " << last << "\n";
    constexpr size_t tolerance = 200'000;
    if (third > second + tolerance && last > third + tolerance)
        std::_Exit(3);
    ShutDown();
    std::_Exit(0);
}

TEST(RaceRounds, CanBeLeftAndRestartedAtAnyMoment)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a process of its own
    EXPECT_EXIT(RideSixtyRounds(), testing::ExitedWithCode(0), "");
}

/// Frames that wait for the driver would falter at the first spray.
static void RideInTheRain()
{
    char rainy[] = "game/weather=rainy";
    StartGame(rainy);
    StepUntil("the race begins", RaceRuns);
    const int64_t linked = platform::graphicsCounters.programsLinked;
    for (int i = 0; i < 1500; ++i)
    {
        Step();
        if (i % 15 == 0)
            BeginRenderFrame(true);
    }
    std::cerr << platform::graphicsCounters.programsLinked - linked
              << " programs were linked during the race\n";
    std::_Exit(platform::graphicsCounters.programsLinked != linked);
}

TEST(RaceRounds, ProgramsAreLinkedBehindTheLoadingPicture)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(RideInTheRain(), testing::ExitedWithCode(0), "");
}
