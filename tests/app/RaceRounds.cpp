// The real game, in whose races everything goes wrong that can go wrong between the first second and the last.

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/MainLoop.h"
#include "app/RaceControl.h"
#include "app/StartUp.h"
#include "core/GameState.h"
#include "gamedata/RaceSettings.h"
#include "input/KeyRing.h"
#include "platform/Clock.h"
#include "platform/Graphics.h"
#include "platform/Window.h"
#include "race/Race.h"
#include "render/Device.h"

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

static bool IsRacing()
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

static void RideFiftyRounds()
{
    char sunny[] = "game/weather=sunny";
    StartGame(sunny);
    constexpr int rounds = 50;
    std::vector<size_t> used; ///< when a race has begun, in bytes
    for (int round = 0; round < rounds; ++round)
    {
        StepUntil("the race begins", IsRacing);
        const int moment = round * 37 % 500; // from the first picture to the first bends
        for (int i = 0; i < moment; ++i)
            Step();
        if (round % 3 == 0)
        {
            SetWindowActive(false);
            SetWindowActive(true);
            for (int i = 0; i < 20; ++i)
                Step();
        }
        if (round % 5 != 4)
        {
            SetGameStateFlags(InRace | Restarting | Leaving); // as the pause menu does
            StepUntil("the race begins anew", [] { return !(GetGameStateFlags() & Leaving); });
            if (race->start.step != StartStep::Lights || race->bikes[0]->cursor.highestLap != 1)
                std::_Exit(2);
            continue;
        }
        SetGameStateFlags(InRace | ToNextRace | Leaving);
        StepUntil("the race is left", [] { return !race || GetGameStateFlags() & InLoading; });
        StepUntil("the next one begins", IsRacing);
        used.push_back(mallinfo2().uordblks);
    }
    // Music may be decoding, so the least of several races counts. The first one is smaller than all others.
    const auto middle = used.begin() + used.size() / 2;
    const size_t before = *std::min_element(used.begin() + 1, middle);
    const size_t after = *std::min_element(middle, used.end());
    if (after > before + 3'000'000)
    {
        std::cerr << after - before << " bytes are lost\n";
        std::_Exit(3);
    }
    ShutDown();
    std::_Exit(0);
}

TEST(RaceRounds, CanBeLeftAndBegunAnewAtAnyMoment)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a process of its own
    EXPECT_EXIT(RideFiftyRounds(), testing::ExitedWithCode(0), "");
}

/// Frames that wait for the driver would falter at the first spray.
static void RideInTheRain()
{
    char rainy[] = "game/weather=rainy";
    StartGame(rainy);
    StepUntil("the race begins", IsRacing);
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
