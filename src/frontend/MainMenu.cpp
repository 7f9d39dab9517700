#include "frontend/MainMenu.h"

#include "core/Format.h"
#include "frontend/Extras.h"
#include "frontend/FrontendTexts.h"
#include "frontend/Multiplayer.h"
#include "frontend/OptionPages.h"
#include "frontend/SignOn.h"
#include "frontend/SinglePlayer.h"
#include "gamedata/Profiles.h"
#include "platform/Window.h"
#include "ui/TimeFormats.h"

void ShowQuitConfirm()
{
    enum
    {
        Stay,
        ChooseProfile,
        Quit
    };
    std::vector<std::string> buttons = {LookupText(textStay), LookupText(textChangeProfile),
                                        LookupText(textQuit)};
    ShowAlert(LookupText(textQuitQuestion), buttons,
              [](int button)
              {
                  if (button == Quit)
                      platform::RequestClose();
                  else if (button == ChooseProfile)
                      QuitToSignOn(SignInRule::AnyNumber, [] { ShowMainMenu(); });
              },
              {.mayGoBack = true});
}

/// Several players share the machine, but each has options of their own.
static void ChooseWhoseOptions()
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    if (players.size() == 1)
        return ShowPlayerOptions(players.front()->pad);
    std::vector<MenuItem> names;
    for (const PlayerProfile* const player : players)
        names.push_back({player->record.name});
    GoToScreen(std::make_shared<MenuWithRider>(LookupText(textPlayerOptionsTitle), std::move(names)),
               [players](int row)
               {
                   if (row >= 0)
                       ShowPlayerOptions(players[size_t(row)]->pad);
                   else
                       GoBack();
               });
}

MainMenuRow lastMainMenuRow = MainMenuRow::SinglePlayer;

static void FollowMainMenu(int row)
{
    if (row >= 0)
        lastMainMenuRow = MainMenuRow(row);
    switch (MainMenuRow(row))
    {
    case MainMenuRow::SinglePlayer:
        if (ActivePlayers().size() == 1)
            return ShowSinglePlayerMenu();
        return QuitToSignOn(SignInRule::OnePlayer, [] { ShowSinglePlayerMenu(Way::Sideways); });
    case MainMenuRow::Multiplayer:
        return ShowMultiplayerMenu();
    case MainMenuRow::Options:
        return ChooseWhoseOptions();
    case MainMenuRow::Extras:
        return ShowExtras();
    default:
        ShowQuitConfirm();
    }
}

/// One after the other, over the main menu.
static void AnnounceNewBestLaps()
{
    const std::optional<NewBestLap> lap = TakeNewBestLap();
    if (!lap)
        return;
    const char* const track = tracks[size_t(lap->track)].locationName;
    const std::string time = FormatTimeFormat(lap->time, 2);
    ShowAlert(ActivePlayers().size() > 1 ? FormatText("%(%s%s%s)s", lap->player->record.name, track, time,
                                                      LookupText(textPlayerNewBestLap))
                                         : FormatText("%(%s%s)s", track, time, LookupText(textNewBestLap)),
              {}, [](int) { AnnounceNewBestLaps(); });
}

void ShowMainMenu(MainMenuRow selection)
{
    std::vector<MenuItem> items = {{LookupText(textSinglePlayer)},
                                   {LookupText(textMultiplayer)},
                                   {LookupText(textOptions)},
                                   {LookupText(textExtras)},
                                   {LookupText(textQuit)}};
    const auto menu = std::make_shared<FirstMenu>("", std::move(items));
    menu->skin = look::Skin::Neutral;
    menu->back = LookupText(textQuit);
    menu->Select(int(selection));
    GoToScreen(menu, FollowMainMenu, -1, Way::Sideways);
    AnnounceNewBestLaps();
}
