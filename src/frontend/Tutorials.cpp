// The riding school's list of lessons, up to the one that the player has reached.

#include "frontend/Frontend.h"
#include "frontend/FrontendTexts.h"
#include "frontend/PreRace.h"
#include "frontend/SinglePlayer.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/RaceSetup.h"
#include "race/Ghosts.h"
#include "race/lessons/Lessons.h"

static FloatTweakVariable menuFont{"frontend/tutorials/menu_font", 15.6821f, 10, 30};
static FloatTweakVariable menuY{"frontend/tutorials/menu_y", 0.0545f, 0, 0.75f}; ///< below the title
static FloatTweakVariable menuWidth{"frontend/tutorials/menu_maxwidth", 0.5f, 0, 1};

class TutorialsScreen : public MenuScreen
{
public:
    using MenuScreen::MenuScreen;

protected:
    void DrawContent(bool /*hasFocus*/) override
    {
        ListWidget list{.items = items,
                        .selection = selection,
                        .cursor = cursor,
                        .at = {look::margin, look::topBarBottom + menuY},
                        .size = menuFont,
                        .shortest = 0.25f,
                        .longest = menuWidth};
        DrawListWidget(list);
    }
};

/// The lesson is ridden where it was laid out, on the guide's bike, and the guide's lap comes with the game.
static void StartTutorial(PlayerProfile& player, int number)
{
    const TutorialData& lesson = *GetTutorial(number);
    const BuiltInRiderData* const guide = GetBuiltInRider(FindRiderByName(lesson.riderName));
    if (!guide)
        return;
    SetUpTutorial(player, number, Weather(lesson.weather), FindTrackByName(lesson.trackName),
                  AddComputerRacer(1, *guide));
    LoadBuiltInGhost(GhostSource::Lesson, player.Folder(), raceSetup.track, loadedGhost,
                     [](const PackedBike* ghost)
                     {
                         AddGhostRacers(ghost);
                         EnterRace();
                     });
}

void ShowTutorials(PlayerProfile& player)
{
    constexpr int maxLessons = 8;
    std::vector<MenuItem> lessons;
    for (int i = 0; i < maxLessons && GetTutorial(i); ++i)
        lessons.push_back({.text = GetTutorial(i)->name.Text(), .disabled = i > player.record.tutorial});
    const auto menu = std::make_shared<TutorialsScreen>(LookupText(textRidingSchool), std::move(lessons));
    menu->subtitle = player.record.name;
    menu->extra = LookupText(textMoreOptions);
    menu->Select(player.record.tutorial);
    frontendGameType = FrontendGameType::Tutorials;
    GoToScreen(menu,
               [&player](int row)
               {
                   if (row >= 0)
                       return StartTutorial(player, row);
                   if (row == Screen::Extra)
                       return ShowPreRaceOptions(player, player.record.quickRace,
                                                 {PreRaceRow::PlayerOptions});
                   frontendGameType = FrontendGameType::None;
                   GoBack();
               });
}
