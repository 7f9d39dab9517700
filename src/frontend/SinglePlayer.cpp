#include "frontend/SinglePlayer.h"

#include "frontend/Frontend.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MainMenu.h"
#include "frontend/PreRace.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Ghosts.h"
#include "ui/UiTexts.h"

using namespace look;

/// What follows from a race's options: the race, more options, or the menu before.
static void ShowRaceOptions(const std::shared_ptr<GameModeOptionsScreen>& page,
                            const std::vector<PreRaceRow>& moreOptions, std::function<void()> start)
{
    GoToScreen(page,
               [=, page = page.get()](int result)
               {
                   if (result == 0)
                       return start();
                   if (result == Screen::Extra)
                       return ShowPreRaceOptions(page->player, page->choices, moreOptions);
                   frontendGameType = FrontendGameType::None;
                   GoBack();
               });
}

/// There are none yet.
class MinigameScreen : public MenuScreen
{
public:
    using MenuScreen::MenuScreen;

protected:
    std::vector<Hint> Hints() const override
    {
        return {{'u', LookupText(textMove)}, {'B', LookupText(textBack)}};
    }
};

static void ShowQuickRaceOptions(PlayerProfile& player)
{
    frontendGameType = FrontendGameType::QuickRace;
    ShowRaceOptions(MakeQuickRaceOptions(player),
                    {PreRaceRow::Laps, PreRaceRow::BikeSetup, PreRaceRow::SkillPoints, PreRaceRow::EditRider,
                     PreRaceRow::PlayerOptions},
                    [&player]
                    {
                        SetUpQuickRace(player);
                        EnterRace();
                    });
}

/// With the ghost that the player wants to ride against.
static void StartTimeTrial(PlayerProfile& player)
{
    SetUpTimeTrial(player);
    loadedGhost = {.buffer = loadedGhost.buffer};
    if (player.record.timeTrialOption == ProfileRecord::NoGhost)
        return EnterRace(); // the best lap is kept all the same
    const auto begin = [](const PackedBike* ghost)
    {
        AddGhostRacers(ghost);
        EnterRace();
    };
    if (player.record.timeTrialOption == ProfileRecord::OwnBestLap)
        LoadBuiltInGhost(GhostSource::Player, player.Folder(), raceSetup.track, loadedGhost, begin);
    else
        begin(nullptr);
}

static void ShowTimeTrialOptions(PlayerProfile& player)
{
    frontendGameType = FrontendGameType::TimeTrial;
    ShowRaceOptions(MakeTimeTrialOptions(player),
                    {PreRaceRow::BikeSetup, PreRaceRow::SkillPoints, PreRaceRow::EditRider, PreRaceRow::Ghost,
                     PreRaceRow::LoadGhost, PreRaceRow::PlayerOptions},
                    [&player] { StartTimeTrial(player); });
}

void ShowSinglePlayerMenu(Way way)
{
    enum
    {
        QuickRace,
        Career,
        TimeTrial,
        RidingSchool,
        Minigames
    };
    PlayerProfile& player = *ActivePlayers().front();
    const auto menu = std::make_shared<FirstMenu>(
        LookupText(textSinglePlayer),
        std::vector<MenuItem>{{LookupText(textQuickRace)},
                              {.text = LookupText(textCareer), .disabled = true},
                              {LookupText(textTimeTrial)},
                              {.text = LookupText(textRidingSchool), .disabled = true}});
    menu->subtitle = player.record.name;
    menu->lockReason = LookupText(textNotAvailable); // career and riding school
    if (unlockSettings.minigames)
        menu->items.push_back({LookupText(textMinigames)});
    GoToScreen(
        menu,
        [&player](int row)
        {
            if (row == QuickRace)
                ShowQuickRaceOptions(player);
            else if (row == TimeTrial)
                ShowTimeTrialOptions(player);
            else if (row == RidingSchool)
                ShowTutorials(player);
            else if (row == Minigames)
                GoToScreen(
                    std::make_shared<MinigameScreen>(LookupText(textMinigames), std::vector<MenuItem>()));
            else if (row == Screen::Back)
                GoBack();
        },
        -1, way);
}
