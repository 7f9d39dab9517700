#include "app/RaceMode.h"

#include "app/RaceControl.h"
#include "core/Cheats.h"
#include "core/Heap.h"
#include "core/Random.h"
#include "frontend/Multiplayer.h"
#include "frontend/Splash.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "hud/Hud.h"
#include "net/NetGame.h"
#include "platform/Graphics.h"
#include "race/Race.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "ui/Screen.h"
#include "ui/Shapes.h"
#include "view/ControlsDisplay.h"
#include "view/LogoWipes.h"
#include "view/View.h"
#include "view/sounds/EnginePanel.h"
#include "view/sounds/RaceSounds.h"

#include <algorithm>

static BoolTweakVariable fastMode{"camera/fast", false};             ///< fast forward, as in a replay
static IntTweakVariable fastTicks{"camera/fast_speed", 1, 1, 10};    ///< ticks per step while it is on
static BoolTweakVariable showPages{"overlays/screens/render", true}; ///< off: pages are there, but not seen

// From the grid to the first step

/// Each player at this machine has a view; a race without players has one.
static void CountViews()
{
    const auto isHere = [](const BikeGameData& entry) { return entry.type == BikeType::Human; };
    viewCount.SetClamped(std::max(1, int(std::ranges::count_if(bikeGameData, isHere))));
}

/// Before practice a rider leads around the track.
static void FollowDemoLap()
{
    if (race->start.step != StartStep::DemoLap || !race->FindBike(1))
        return;
    cameras[0].pendingTarget = race->FindBike(1);
    cameras[0].requestedMode = CameraFrontWheel;
}

static void SetUpRace()
{
    ResetInitCheats();
    CountViews();
    ApplyTrackWeatherTweaks(tracks[raceSetup.track]);
    NewInScope<Race>(tracks[raceSetup.track]);
    JoinRaceToSession();
    InitScreens();
    LoadView();
    LoadRaceSounds();
    LoadRaceDisplay();
    ResetRaceControl();
    FollowDemoLap();
    if (raceSetup.isReplay && race->replay.Watch(*race))
        ShowReplayPanel();
    else
        ShowRaceStartScreen();
}

void RestartRace()
{
    if (!raceSetup.isReplay)
        raceSetup.seed = globalRandomState; // computer riders ride differently this time
    race->Reset();
    if (session)
        session->RestartRace();
    ResetView();
    ResetRaceDisplay();
    ResetRaceSounds();
    ResetRaceControl();
    ShowRaceStartScreen();
}

// A step

/// False when the race was left.
static bool Tick()
{
    if (!ControlRace())
        return false;
    race->replay.PrepareTick(*race);
    if (race->isPaused)
    {
        UpdatePausedCameras();
        return true;
    }
    // While the others ride on, a page that would pause the race takes its player off the road.
    race->handsOff = !race->replay.isPlaying && (IsScreenShown(Screen::HandsOff) ||
                                                 (race->isShared && IsScreenShown(Screen::PausesRace)));
    race->Advance();
    UpdateView();
    UpdateRaceDisplay();
    race->FinishTick();
    PlayCues();
    return true;
}

static void UpdateRace()
{
    const bool isFast = fastMode || (race->replay.isPlaying && race->replay.pace == ReplayRequest::Fast);
    for (int ticks = isFast ? int(fastTicks) : 1; ticks > 0; --ticks)
        if (!Tick())
            return;
    raceFade.Update();
    UpdateRaceSounds(raceFade.Brightness());
    if (raceSettings.mode == GameMode::Demo)
        UpdateTimedCaption();
    UpdateRacePages();
    UpdateSessionPages();
    UpdateScreens();
}

// A frame

static void DrawFade()
{
    if (raceFade.level > 0)
        DrawRectangle({{0, 0}, {1, ScreenBottom}}, {0, 0, 0, uint8_t(raceFade.level)});
}

/// With three views the fourth corner stays black.
static void DrawDividers()
{
    const int views = int(ShownCameras().size());
    constexpr Colour black{0, 0, 0, 255};
    constexpr float thin = 0.001f;
    const float thinAcross = thin / ((ScreenRight() - ScreenLeft()) * float(ScreenCount()));
    for (int i = 0; i < (views == 3 ? 4 : views); ++i)
    {
        const ViewportRect view = LayOutView(i, views, settings.splitSideBySide);
        const Point2 from{view.x, view.y * ScreenBottom},
            to = from + Point2{view.width, view.height * ScreenBottom};
        if (i == views)
            DrawRectangle({from, to}, black);
        if (view.x > 0)
            DrawRectangle({{from.x - thinAcross, from.y}, {from.x + thinAcross, to.y}}, black);
        if (view.y > 0)
            DrawRectangle({{from.x, from.y - thin}, {to.x, from.y + thin}}, black);
    }
}

static void DrawViews()
{
    for (Camera& camera : ShownCameras())
        DrawView(camera);
    RenderPostEffects();
    for (Camera& camera : ShownCameras())
        DrawLens(camera);

    SetViewportRect(0, 0, 1, 1);
    SetUiProjectionFixed();
    DrawDividers();
    End2D();
    DrawSharedLogoWipe();
    SetUiProjectionFixed();
    DrawFade();
    End2D();
}

static void DrawRace()
{
    platform::Clear({.clearColour = true, .clearDepth = true, .clearStencil = true});
    if (raceFade.level < 255)
        DrawViews();
    DrawRaceDisplay();
    if (showPages)
        DrawScreens();
    if (raceSettings.mode == GameMode::Demo)
        DrawTimedCaption();
    End2D();
    if (const RaceBike* const bike = cameras[0].target)
        DrawBikeTelemetryBars(*bike->physics);
    DrawEnginePanel();
    raceFade.CountFrame();
}

const MainMode raceFunctions{SetUpRace, UpdateRace, DrawRace, InRace};
