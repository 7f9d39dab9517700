#include "app/RaceMode.h"

#include "core/Cheats.h"
#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Riders.h"
#include "hud/Hud.h"
#include "platform/Graphics.h"
#include "race/Race.h"
#include "render/PostEffects.h"
#include "ui/Draw2D.h"
#include "ui/Screen.h"
#include "view/View.h"
#include "view/sounds/RaceSounds.h"

static void SetUpRace()
{
    ResetInitCheats();
    ApplyTrackWeatherTweaks(tracks[raceSetup.track]);
    NewInScope<Race>(tracks[raceSetup.track]);
    InitScreens();
    LoadView();
    LoadRaceSounds();
    LoadRaceDisplay();
}

static void UpdateRace()
{
    race->replay.Obey();
    race->Advance();
    UpdateView();
    UpdateRaceDisplay();
    race->Conclude();
    UpdateRaceSounds();
    UpdateScreens();
}

static void DrawRace()
{
    platform::Clear({.clearColour = true, .clearDepth = true, .clearStencil = true});
    for (Camera& camera : cameras)
        DrawView(camera);
    RenderPostEffects();
    for (Camera& camera : cameras)
        DrawLens(camera);
    SetViewportRect(0, 0, 1, 1);
    DrawRaceDisplay();
    DrawScreens();
    End2D();
}

const MainMode raceFunctions{SetUpRace, UpdateRace, DrawRace, InRace};

/// A guest's quick race, with the choices that a new profile has.
void EnterFirstRace()
{
    PlayerProfile& guest = GetPlayerProfile(0);
    guest.signedIn = true;
    if (*raceSettings.track)
        guest.record.quickRace.Track() = raceSetup.track;
    SetUpQuickRace(guest);
    EnterLoadingState(raceMode);
}
