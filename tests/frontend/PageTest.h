#pragma once
// A fixture for pages of the menus, operated by a player who is signed in.

#include "core/Heap.h"
#include "gamedata/Profiles.h"
#include "input/PlayerInput.h"
#include "ui/Font.h"
#include "ui/Screen.h"

#include "PictureTest.h"
#include "race/WholeRace.h"

class PageTest : public PictureTest
{
protected:
    PageTest()
    {
        static const bool isLoaded = []
        {
            LoadGame(std::getenv("BUILD_DIR"));
            LoadMessageFile("", 0);
            LoadFont("fonts/eurostile_bold_26pt");
            return true;
        }();
        EXPECT_TRUE(isLoaded);
        BeginHeapScope(GetGlobalHeap());
        InitScreens();
        player.Reset();
        player.signedIn = true;
        Step(0); // makes him an active player
    }
    ~PageTest() override
    {
        EndHeapScope(GetGlobalHeap());
        player.Reset();
        for (Input& input : PlayerInputs)
            input.Clear();
    }

    static void Step(uint32_t buttons, int steps = 1)
    {
        for (int i = 0; i < steps; ++i)
        {
            PlayerInputs[0].buttons = buttons;
            PlayerInputs[0].UpdateEdges(false);
            UpdateScreens();
        }
    }
    /// One after another, each when the page and its highlight have come to rest.
    static void Press(std::initializer_list<uint32_t> buttons)
    {
        Step(0, 40);
        for (const uint32_t button : buttons)
        {
            Step(button);
            Step(0, 40);
        }
    }
    /// Nobody begins with this one.
    static const RiderData* ChooseLastRider(PlayerProfile& player)
    {
        player.SelectBike(ListSelectableRiders(player.ChoiceSource(), 0, AllRidersUnlocked).back());
        return player.ChoiceForClass(0).rider;
    }
    std::vector<uint32_t> DrawPages()
    {
        Draw([] { DrawScreens(); });
        return Pixels(0, 0, Size, Size);
    }

    PlayerProfile& player = GetPlayerProfile(0);
};
