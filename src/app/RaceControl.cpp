#include "app/RaceControl.h"

#include "app/RaceMode.h"
#include "frontend/Splash.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "hud/Hud.h"
#include "input/PlayerInput.h"
#include "race/Race.h"
#include "race/bike/BikeInput.h"
#include "sound/Sound.h"
#include "ui/Screen.h"
#include "view/cameras/Camera.h"

#include <algorithm>

RaceFade raceFade;

static bool demoLapEnds = false; ///< it fades out

constexpr int framesAtBlack = 3; ///< before the picture may change for good
constexpr uint32_t skipButtons = ButtonSelect | ButtonStart | ButtonPause;

void RaceFade::Update()
{
    constexpr int step = 8;
    level = std::clamp(level + std::clamp(target - level, -step, step), 0, 255);
}

void ResetRaceControl()
{
    demoLapEnds = false;
    raceFade = {};
}

// Buttons

/// Whether anybody has pressed one of them; nothing else reacts to that press.
static bool TakePress(uint32_t buttons)
{
    for (Input& input : PlayerInputs)
        if (input.pressed & buttons)
        {
            input.buttons &= ~buttons;
            input.pressed &= ~buttons;
            return true;
        }
    return false;
}

/// Before the starting lights anybody may cut the show short.
static void ControlSkipping()
{
    const StartStep step = race->start.step;
    const bool isShow = step == StartStep::UmbrellaGirls || step == StartStep::SpinCamera;
    if (!isShow || !race->IsUnderWay() || raceSettings.mode == GameMode::Demo || race->isShared ||
        !TakePress(skipButtons))
        return;
    PlaySound(Sample::MenuPage);
    SkipToLights(*race);
}

// Pages

static void ControlPausing()
{
    if (!race->Ends() && !race->isShared)
        race->isPaused = IsScreenShown(Screen::PausesRace);
}

static bool AsksForPause(const RaceBike& bike)
{
    const auto asks = [](const Input& input) { return input.pressed & ButtonPause; };
    return PlaysAlone(bike) ? std::any_of(PlayerInputs.begin(), PlayerInputs.end(), asks)
                            : asks(PlayerInputs[size_t(bike.data.LocalPlayer())]);
}

/// When a player asks for it, or turns to another window.
static void ControlPauseMenu()
{
    if (!race->IsUnderWay() || race->start.step < StartStep::Lights || raceSettings.mode == GameMode::Demo ||
        CurrentScreen(PageLayer))
        return;
    for (int player = 0; player < maxLocalPlayers; ++player)
        if (const RaceBike* const bike = race->FindPlayer(player);
            bike && (AsksForPause(*bike) || FocusLossCountdown > 0 || !ActiveFlag))
            return ShowPauseMenu(player);
}

// The end

/// The player's best lap rides along as a ghost next time.
static void SaveBestLap()
{
    const Ghosts& ghosts = race->replay.ghosts;
    const RaceBike& rider = *race->bikes[0];
    if (const int player = rider.data.LocalPlayer(); player >= 0 && ghosts.isWorthSaving)
        SaveGhost(GetPlayerProfile(player).Folder(), race->track.data.index, ghosts.BestLap(), rider.data);
}

void SaveRaceResults()
{
    const bool gaveUp =
        std::any_of(race->bikes.begin(), race->bikes.end(),
                    [](const auto& bike) { return bike->IsLocalPlayer() && !bike->HasFinished(); });
    RecordRace(*race, gaveUp);
    SaveBestLap();
}

static void LeaveRace()
{
    SaveRaceResults();
    if (race->afterRace == AfterRace::TitleCards)
        ReturnToTitle();
    else
        EnterLoadingState(race->afterRace == AfterRace::NextRace ? raceMode : frontendMode);
}

/// Only once nobody can see the change.
static bool ControlLeaving()
{
    if (!raceFade.IsBlack() || raceFade.blackFrames <= framesAtBlack)
        return true;
    if (race->afterRace == AfterRace::SameRace)
    {
        // Whoever has seen the show once need not see it again.
        for (BoolTweakVariable* const phase :
             {&raceSettings.phases.umbrellaGirls, &raceSettings.phases.spinCamera,
              &raceSettings.phases.startingGrid})
            phase->SetValidated(false);
        RecordBestTimes(*race);
        RestartRace();
        return true;
    }
    LeaveRace();
    return false;
}

// Races that nobody rides

/// The lap that shows the track before practice.
static void ControlDemoLap()
{
    const GameMode mode = raceSettings.mode;
    if ((mode == GameMode::Practice || mode == GameMode::Preview) && race->start.step == StartStep::DemoLap &&
        !demoLapEnds && !CurrentScreen(PageLayer))
    {
        const RaceBike* const guide = race->FindBike(1);
        if (TakePress(skipButtons) || !guide || guide->cursor.highestLap >= 2)
        {
            if (mode == GameMode::Preview)
                race->End();
            demoLapEnds = true;
            raceSettings.phases.demoLap.SetValidated(false);
            raceFade.target = 255;
        }
    }
    if (demoLapEnds && raceFade.IsBlack())
    {
        demoLapEnds = false;
        cameras[0].pendingTarget = race->bikes[0].get();
        AdvanceStart(*race);
    }
}

static void ControlDemoRace()
{
    if (raceSettings.mode != GameMode::Demo)
        return;
    const bool isPressed = TakePress(skipButtons | ButtonBack);
    if (isPressed)
        PlaySound(Sample::MenuPage);
    if (isPressed || float(race->clock) > raceSettings.demoTime * 60)
        race->End(AfterRace::TitleCards);
}

/// Whoever has seen enough of a lesson's guide takes the handlebars.
static void ControlLesson()
{
    if (!race->school || !race->school->lesson || IsPageShown() ||
        race->school->lesson->phase != Tutorial::Phase::Demonstration)
        return;
    if (TakePress(ButtonSelect | ButtonStart))
        race->school->lesson->EndDemonstration();
    else if (TakePress(ButtonBack))
        ShowRaceExitScreen();
}

static void ControlIdling()
{
    if (raceSettings.inGameTimeout && raceSettings.mode != GameMode::Demo &&
        float(GetInputIdleFrames()) > raceSettings.demoTimeout * 60)
        race->End();
}

bool ControlRace()
{
    ControlSkipping();
    ControlPausing();
    ControlPauseMenu();
    raceFade.target = race->Ends() || demoLapEnds ? 255 : 0;
    if (race->Ends())
        return ControlLeaving();
    ControlDemoLap();
    ControlDemoRace();
    ControlLesson();
    ControlIdling();
    return true;
}
