#include "frontend/Frontend.h"

#include "core/Format.h"
#include "frontend/Backdrop.h"
#include "frontend/FrontendTexts.h"
#include "frontend/MainMenu.h"
#include "frontend/Multiplayer.h"
#include "frontend/SignOn.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "net/NetGame.h"
#include "platform/Graphics.h"
#include "sound/Sound.h"
#include "ui/MenuScreen.h"
#include "ui/TimeFormats.h"

#include <utility>

using namespace look;

// Back from a race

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
    AnnounceNewBestLaps();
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
        layer = 8;
        fadeIn = FadeSteps(20);
    }
    void Shown() override { left(); }
    void Draw(float /*progress*/, bool /*hasFocus*/) override { DrawRectangle(WholeScreen(), {0, 0, 0}); }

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
