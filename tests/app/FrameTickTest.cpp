#include "app/FrameTick.h"
#include "app/CommandLine.h"
#include "core/GameState.h"
#include "core/SettingsLines.h"
#include "core/TweakVariables.h"
#include "input/PlayerInput.h"
#include "platform/Clock.h"
#include "platform/Window.h"
#include "view/cameras/Camera.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include "race/RaceDay.h"

constexpr int64_t step = platform::TicksPerSecond / 60;

static int updates = 0;

class FrameTickTest : public testing::Test
{
protected:
    void SetUp() override
    {
        RestartFrameSchedule(0);
        CurrentUpdate = [] { ++updates; };
        updates = 0;
        StepCounter = 0;
    }
    void TearDown() override
    {
        CurrentUpdate = nullptr;
        for (const char* line : {"run/go = true", "run/step = 0", "run/grab = 0", "run/speed = 1"})
            ExecuteConfigLine(line);
    }

    static int StepsUntil(int64_t now)
    {
        updates = 0;
        RunDueSteps(now);
        return updates;
    }
};

TEST_F(FrameTickTest, StepsFollowTheClockAndDropAPause)
{
    EXPECT_EQ(StepsUntil(1), 1);
    EXPECT_EQ(StepsUntil(step), 0);
    EXPECT_EQ(StepsUntil(3 * step), 2);
    EXPECT_EQ(StepsUntil(60 * step), 6) << "a pause is caught up with six steps";
    EXPECT_EQ(StepsUntil(61 * step), 1) << "and then the pace is the usual one";
    EXPECT_EQ(StepCounter, 10);
}

TEST_F(FrameTickTest, SpeedStretchesTheStep)
{
    ExecuteConfigLine("run/speed = 0.5");
    EXPECT_EQ(StepsUntil(4 * step), 2);
    RestartFrameSchedule(0);
    ExecuteConfigLine("run/speed = 2");
    EXPECT_EQ(StepsUntil(2 * step), 4);
    RestartFrameSchedule(0);
    ExecuteConfigLine("run/speed = 1e30 (-1e30, 1e30)");
    EXPECT_EQ(StepsUntil(step), 6) << "as fast as it can, rather than never";
    ExecuteConfigLine("run/speed = 1 (0.01, 10)");
}

TEST_F(FrameTickTest, AStoppedGameRunsSingleSteps)
{
    ExecuteConfigLine("run/go = false");
    EXPECT_EQ(StepsUntil(2 * step), 0);
    ExecuteConfigLine("run/step = 3");
    EXPECT_EQ(StepsUntil(7 * step), 3);
}

TEST_F(FrameTickTest, AStoppedRaceIsSeenFromAllSides)
{
    ExecuteConfigLine("run/go = false");
    for (const uint32_t where : {InFrontend, InRace})
    {
        SetGameStateFlags(where);
        cameras.assign(1, {});
        cameras[0].requestedMode = CameraFree;
        RestartFrameSchedule(0);
        EXPECT_EQ(StepsUntil(1), 0);
        EXPECT_EQ(cameras[0].mode == CameraFree, where == InRace);
    }
    cameras.clear();
    SetGameStateFlags(0);
}

TEST_F(RaceDay, AMouseSteersFromTheStartOn)
{
    ExecuteConfigLine("PCcontrol/0/controller0/portion0 = 1864182624"); // the mouse
    platform::OpenWindow("menus");
    SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT); // what other tests have left
    OpenInput();
    const auto steeringAfterwards = []
    {
        SDL_Event moved{};
        moved.type = SDL_MOUSEMOTION;
        moved.motion.xrel = 100;
        SDL_PushEvent(&moved);
        for (platform::Event event; platform::PollEvent(event);)
            ;
        RestartFrameSchedule(0);
        RunDueSteps(1);
        EXPECT_EQ(PlayerInputs[0].steer, 100);
        RunDueSteps(step + 1);
        return int(PlayerInputs[0].steer);
    };
    EXPECT_EQ(steeringAfterwards(), 0) << "in menus: the next race would begin like this";
    StartRace(2, 1, GameMode::QuickRace, 0);
    for (const int clock : {-1, 0})
    {
        race->clock = clock;
        EXPECT_EQ(steeringAfterwards(), clock < 0 ? 0 : 100);
    }

    ExecuteConfigLine("PCcontrol/0/controller0/portion0 = 1864182625");
    OpenInput();
    platform::CloseDevices();
}

TEST_F(FrameTickTest, AGrabbedFrameHasOneStep)
{
    ExecuteConfigLine("run/grab = 2");
    EXPECT_EQ(StepsUntil(5 * step), 1);
    EXPECT_EQ(StepsUntil(5 * step), 1);
    EXPECT_EQ(StepsUntil(6 * step), 4) << "after the last picture the game goes on as usual";
}

TEST(CommandLineTest, WordsAreSwitchesOrLockedSettings)
{
    static IntTweakVariable laps{"test/command_line/laps", 1, 0, 100};
    const char* words[] = {
        "test/command_line/laps = 7", "-port", "4000", "-connect", "192.168.0.9", "-unknown", "-host"};
    ParseCommandLine({const_cast<char* const*>(words), std::size(words)});
    EXPECT_EQ(laps, 7);
    EXPECT_EQ(commandLine.port, "4000");
    EXPECT_EQ(commandLine.connect, "192.168.0.9");
    EXPECT_TRUE(commandLine.host);
    EXPECT_EQ(commandLine.unknown, std::vector<std::string>{"-unknown"});

    ExecuteConfigLine("test/command_line/laps = 9", true);
    EXPECT_EQ(laps, 7) << "a settings file can't change what the command line has set";
}
