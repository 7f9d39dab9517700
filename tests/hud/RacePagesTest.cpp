// What the pages of a race lead to, steered by the buttons of its player.

#include <gtest/gtest.h>

#include "race/RaceDay.h"

#include "core/GameState.h"
#include "core/Heap.h"
#include "gamedata/Profiles.h"
#include "hud/Hud.h"
#include "input/PlayerInput.h"
#include "platform/Devices.h"
#include "ui/Screen.h"
#include "view/cameras/Camera.h"

class RacePagesTest : public RaceDay
{
protected:
    RacePagesTest()
    {
        OpenInput(); // the keyboard is the first player's
        BeginHeapScope(GetGlobalHeap());
        InitScreens();
        StartRace(2, 4, GameMode::QuickRace, 1);
        cameras.resize(1);
        cameras[0].target = race->FindPlayer(0);
        GetPlayerProfile(0).signedIn = true;
        SetGameStateFlags(InRace);
    }
    ~RacePagesTest() override
    {
        cameras.clear();
        EndHeapScope(GetGlobalHeap());
        GetPlayerProfile(0).signedIn = false;
        platform::CloseDevices();
        SetGameStateFlags(0);
    }

    static void Step(uint32_t buttons = 0)
    {
        PlayerInputs[0].buttons = buttons;
        PlayerInputs[0].UpdateEdges(false);
        UpdateScreens();
    }
    static void Press(std::initializer_list<uint32_t> presses)
    {
        const auto settle = []
        {
            for (int i = 0; i < 25; ++i)
                Step();
        };
        settle();
        for (const uint32_t buttons : presses)
        {
            Step(buttons);
            settle();
        }
    }
    static uint32_t Flags() { return GetGameStateFlags() & (Leaving | Restarting); }
};

TEST_F(RacePagesTest, ThePauseLeadsEverywhere)
{
    const struct
    {
        const char* what;
        std::initializer_list<uint32_t> presses;
        uint32_t flags;
        bool isOpen;
    } cases[] = {
        {"ride on", {ButtonSelect}, 0, false},
        {"back", {ButtonBack}, 0, false},
        {"again", {ButtonDown, ButtonSelect}, Leaving | Restarting, false},
        {"options, and back", {ButtonDown, ButtonDown, ButtonSelect, ButtonBack}, 0, true}, // no replay yet
        {"leave, after all not",
         {ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonSelect},
         0,
         true},
        {"leave, and back",
         {ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonBack},
         0,
         true},
        {"leave",
         {ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonSelect},
         Leaving,
         false},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.what);
        ShowPauseMenu(0);
        EXPECT_TRUE(IsScreenShown(Screen::PausesRace));
        Press(c.presses);
        EXPECT_EQ(Flags(), c.flags);
        EXPECT_EQ(CurrentScreen(2) != nullptr, c.isOpen);
        EXPECT_FALSE(CurrentScreen(4));
        SetGameStateFlags(InRace);
        InitScreens();
    }
}

TEST_F(RacePagesTest, OptionsOfThePauseHoldAtOnce)
{
    PlayerProfile& player = GetPlayerProfile(0);
    RaceBike& bike = *race->FindPlayer(0);
    ShowPauseMenu(0);
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonSelect}); // the bike's set-up
    player.record.manualGears = 1;
    player.setup.frontSuspension = 10;
    const float before = bike.entry.suspensionFront;
    Press({ButtonBack});
    EXPECT_TRUE(bike.entry.manualGears);
    EXPECT_GT(bike.entry.suspensionFront, before);
    player.Reset();
}

TEST_F(RacePagesTest, TheGridWaitsForThePlayer)
{
    raceSettings.phases.startingGrid = true;
    race->Reset();
    ASSERT_EQ(race->start.step, StartStep::Grid);
    ShowRaceStartScreen();
    Press({ButtonBack});
    EXPECT_EQ(race->start.step, StartStep::Grid);
    Press({ButtonSelect});
    EXPECT_GT(race->start.step, StartStep::Grid);
    EXPECT_FALSE(CurrentScreen(2));
}

TEST_F(RacePagesTest, EverybodyIsWaitedFor)
{
    std::vector<std::string> missing = {"Lotte", "Ole"};
    ShowWaitingForPlayers([&] { return missing; },
                          [&](const std::string& name) { std::erase(missing, name); });
    const StartStep before = race->start.step;
    Press({ButtonDown, ButtonSelect, ButtonSelect}); // the answer that removes nobody is chosen
    EXPECT_EQ(missing.size(), 2u);
    Press({ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_EQ(missing, std::vector<std::string>{"Lotte"});
    EXPECT_EQ(race->start.step, before);
    missing.clear();
    Press({});
    EXPECT_GT(race->start.step, before);
    EXPECT_FALSE(CurrentScreen(2));
}

TEST_F(RacePagesTest, ResultsComeSoonBehindTheLine)
{
    race->start.step = StartStep::PlayersFinished;
    int steps = 0;
    for (; !CurrentScreen(2) && steps < 600; ++steps)
        UpdateRacePages();
    EXPECT_GT(steps, 60) << "the rider has just crossed the line";
    EXPECT_LT(steps, 300);
    Press({ButtonSelect});
    EXPECT_EQ(Flags(), uint32_t(Leaving));
}

TEST_F(RacePagesTest, ALostControllerIsAskedForUntilItIsBack)
{
    ActivePads = {0};
    PlayerInputs[0].Reset(3); // no device
    UpdateRacePages();
    ASSERT_TRUE(CurrentScreen(4));
    EXPECT_TRUE(IsScreenShown(Screen::PausesRace));
    CloseLayer(4, true);
    UpdateRacePages();
    EXPECT_TRUE(CurrentScreen(4));
}
