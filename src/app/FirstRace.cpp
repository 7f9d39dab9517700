// The race of "debug/start_mode=game": the game begins with it, without menus.

#include "app/RaceMode.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"

#include <algorithm>
#include <string>

/// A lesson, or a challenge, on the track of the settings.
static void SetUpSchool(PlayerProfile& guest, GameMode mode, int track, Weather weather)
{
    const int lesson = raceSettings.tutorial, part = raceSettings.tutorialMode;
    if (mode == GameMode::Tutorial)
    {
        SetUpTutorial(guest, lesson, weather, track, bikeGameData[0]);
        AddGhostRacers(nullptr);
        raceSettings.tutorialMode.SetClamped(part);
    }
    else
    {
        raceSettings.maxBikes.SetClamped(1);
        SetUpQuickRace(guest);
        raceSettings.mode = mode;
        raceSettings.raceEnd = RaceEndCondition::Never;
        SetRaceConditions(weather, track);
    }
}

/// A guest's quick race, with the choices that a new profile has. Only weather, track, difficulty and the grid's file
/// come from the settings.
void EnterFirstRace()
{
    const std::string grid = raceSettings.startPointFile.Text();
    const int gridFlags = raceSettings.startPointFlags;
    PlayerProfile& guest = GetPlayerProfile(0);
    guest.signedIn = true;
    RaceChoices& choices = guest.record.quickRace;
    if (*raceSettings.track)
    {
        choices.championship = FindClassFor(tracks[size_t(raceSetup.track)].type);
        choices.Track() = raceSetup.track;
    }
    const Weather weather = raceSettings.weather;
    choices.weatherGP = int(weather);
    guest.record.quickRaceDifficulty = std::max(int(AIDifficulty(raceSettings.aiDifficulty)) - 1, 0);
    const GameMode mode = raceSettings.mode;
    if (mode == GameMode::Tutorial || mode == GameMode::Training)
        SetUpSchool(guest, mode, choices.Track(), weather);
    else
    {
        SetUpQuickRace(guest);
        // A profile's quick races through a city are dry.
        SetRaceConditions(weather, choices.Track());
        for (BikeGameData& entry : bikeGameData)
            entry.wetWeather.SetValidated(raceSettings.weather == Weather::Rainy);
    }
    raceSettings.startPointFile.Set(grid);
    raceSettings.startPointFlags.SetClamped(gridFlags);
    EnterLoadingState(raceMode);
}
