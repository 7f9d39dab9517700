#pragma once
// A race on a real track with the game's own data, ridden by the computer and without a picture. For tests, and for
// bench/race, which runs many of them.

#include "core/Cheats.h"
#include "core/Random.h"
#include "core/SettingsLines.h"
#include "files/DataFiles.h"
#include "files/Mount.h"
#include "gamedata/GameData.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Race.h"

#include <memory>
#include <string>

/// The built game's data, as at start-up. `buildFolder` is the one in which it was built.
inline void LoadGame(const std::string& buildFolder)
{
    MountChannels(buildFolder + "/game/");
    LoadGameTables();
}

struct RaceChoice
{
    const char* track = "lemans_2004";
    Weather weather = Weather::Sunny;
    AIDifficulty difficulty = AIDifficulty::Normal;
    int laps = 3;
    int bikes = 20;
    uint64_t seed = 1;
    int player = -1;       ///< whose bike follows PlayerInputs[0]
    int championship = -1; ///< -1: the first that rides on the track
};

/// Sets up a race between computer riders and stands them on the grid.
inline std::unique_ptr<Race> MakeRace(const RaceChoice& choice)
{
    ApplyRaceSettings();
    raceSettings.aiDifficulty = choice.difficulty;
    raceSettings.numLaps = choice.laps;
    globalRandomState = choice.seed;
    const int track = FindTrackByName(choice.track);
    SetRaceConditions(choice.weather, track);
    ResetInitCheats();
    ApplyTrackWeatherTweaks(tracks[size_t(track)]);
    ClearGrid();
    const int championship =
        choice.championship < 0 ? FindClassFor(tracks[size_t(track)].type) : choice.championship;
    if (PlayerProfile& player = GetPlayerProfile(0); choice.player >= 0)
        AddHumanRacer(choice.player, player.ChoiceForClass(championship), &player);
    AddAIRacers(choice.bikes, championship);
    return std::make_unique<Race>(tracks[size_t(track)]);
}

inline void Tick(Race& race)
{
    race.Advance();
    race.FinishTick();
}
