#include "frontend/SinglePlayer.h"

#include "frontend/Frontend.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MainMenu.h"
#include "frontend/RaceOptions.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"

using namespace look;

/// Career and riding school are there, but not open yet; the page says so.
class SinglePlayerMenu : public FirstMenu
{
public:
    using FirstMenu::FirstMenu;

protected:
    void DrawContent(bool hasFocus) override
    {
        FirstMenu::DrawContent(hasFocus);
        const float y = ContentMiddle() + 0.115f, icon = 0.018f;
        DrawSpriteFull(startUpIcons.padlock, {{x, y - icon / 2}, {x + icon, y + icon / 2}},
                       {110, 110, 110, 200});
        Print(LookupText(textNotInDemo), {x + icon + 0.008f, y}, label, steel, Left, 0.35f);
    }
};

static void ShowQuickRaceOptions(PlayerProfile& player)
{
    frontendGameType = FrontendGameType::QuickRace;
    ShowRaceOptions(MakeQuickRaceOptions(player),
                    [&player]
                    {
                        SetUpQuickRace(player);
                        EnterRace();
                    });
}

static void ShowTimeTrialOptions(PlayerProfile& player)
{
    frontendGameType = FrontendGameType::TimeTrial;
    ShowRaceOptions(MakeTimeTrialOptions(player),
                    [&player]
                    {
                        SetUpTimeTrial(player);
                        EnterRace();
                    });
}

void ShowSinglePlayerMenu(Way way)
{
    enum
    {
        QuickRace,
        Career,
        TimeTrial,
        RidingSchool
    };
    PlayerProfile& player = *ActivePlayers().front();
    const auto menu = std::make_shared<SinglePlayerMenu>(
        LookupText(textSinglePlayer),
        std::vector<MenuItem>{{LookupText(textQuickRace)},
                              {.text = LookupText(textCareer), .disabled = true},
                              {LookupText(textTimeTrial)},
                              {.text = LookupText(textRidingSchool), .disabled = true}});
    menu->subtitle = player.record.name;
    GoToScreen(
        menu,
        [&player](int row)
        {
            if (row == QuickRace)
                ShowQuickRaceOptions(player);
            else if (row == TimeTrial)
                ShowTimeTrialOptions(player);
            else if (row == Screen::Back)
                GoBack();
        },
        -1, way);
}
