#include "frontend/Frontend.h"

#include "frontend/Backdrop.h"
#include "frontend/MainMenu.h"
#include "frontend/Multiplayer.h"
#include "frontend/SignOn.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "net/NetGame.h"
#include "platform/Graphics.h"
#include "sound/Sound.h"
#include "ui/Screen.h"

/// Settings first: they know who played last.
static void ShowFirstPage()
{
    StartMenuMusic();
    if (ActivePlayers().empty())
        return ShowFirstSignOn();
    if (session)
        ReturnToLobby();
    else
        ShowMainMenu(lastMainMenuRow);
    frontendGameType = FrontendGameType::None;
}

// The mode

static void LoadFrontend()
{
    InitScreens();
    LoadBackdrop();
    LoadSettingsFile(ShowFirstPage);
}

static void UpdateFrontend()
{
    UpdateBackdrop();
    UpdateSessionPages();
    UpdateScreens();
}

static void DrawFrontend()
{
    platform::Clear({.clearColour = true, .clearDepth = true, .clearStencil = true});
    DrawMenuBackdrop();
    DrawScreens();
    DrawSessionNews();
    End2D();
}

const MainMode menuMode{LoadFrontend, UpdateFrontend, DrawFrontend, InFrontend};

// Onwards

/// Black over everything, for good.
class GoAwayScreen : public Screen
{
public:
    explicit GoAwayScreen(std::function<void()> left) : left(std::move(left))
    {
        layer = BlackLayer;
        fadeIn = FadeSteps(20);
    }
    void Shown() override { left(); }
    void Draw(float /*progress*/, bool /*hasFocus*/) override { DrawRectangle(look::WholeScreen(), {0, 0, 0}); }

private:
    const std::function<void()> left;
};

void LeaveMenus(std::function<void()> left)
{
    GoToScreen(std::make_shared<GoAwayScreen>(std::move(left)));
}

void EnterRace()
{
    LeaveMenus([] { EnterLoadingState(raceMode); });
}
