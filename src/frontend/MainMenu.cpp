#include "frontend/MainMenu.h"

#include "frontend/FrontendTexts.h"
#include "frontend/SignOn.h"
#include "frontend/SinglePlayer.h"
#include "gamedata/Profiles.h"
#include "platform/Window.h"

void ShowQuitConfirm()
{
    enum
    {
        Stay,
        ChooseProfile,
        Quit
    };
    std::vector<std::string> buttons = {LookupText(textStay), LookupText(textChooseProfile),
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

static void FollowMainMenu(int row)
{
    switch (MainMenuRow(row))
    {
    case MainMenuRow::SinglePlayer:
        if (ActivePlayers().size() == 1)
            return ShowSinglePlayerMenu();
        return QuitToSignOn(SignInRule::OnePlayer, [] { ShowSinglePlayerMenu(Way::Sideways); });
    case MainMenuRow::Multiplayer:
    case MainMenuRow::Options:
    case MainMenuRow::Extras:
        return;
    default:
        ShowQuitConfirm();
    }
}

void ShowMainMenu(MainMenuRow selection)
{
    std::vector<MenuItem> items = {{LookupText(textSinglePlayer)},
                                   {.text = LookupText(textMultiplayer), .disabled = true},
                                   {.text = LookupText(textOptions), .disabled = true},
                                   {.text = LookupText(textExtras), .disabled = true},
                                   {LookupText(textQuit)}};
    const auto menu = std::make_shared<FirstMenu>("", std::move(items));
    menu->skin = look::Skin::Neutral;
    menu->Select(int(selection));
    GoToScreen(menu, FollowMainMenu, -1, Way::Sideways);
}
