#pragma once
// A fixture over the built game's own data: its circuits, and races of computer riders on them.

#include "core/Cheats.h"
#include "files/Mount.h"
#include "gamedata/Database.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Ghosts.h"
#include "race/Race.h"

class RaceDay : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        MountChannels(std::filesystem::absolute(std::getenv("BUILD_DIR")) / "game/");
        LoadDatabase();
        ApplyRaceSettings(); // so that it knows them before a test changes any
    }
    ~RaceDay() override
    {
        race.reset();
        ApplyRaceSettings();
        raceSettings.pitLaneStart = false;
        raceSettings.forcePitStart = false;
        raceSetup.isReplay = false;
        ResetInitCheats();
        ClearGrid();
        loadedGhost = {.buffer = loadedGhost.buffer};
    }

    /// Puts `riders` computer riders on the grid, in a race that waits at its starting lights. A player may take the
    /// place of one of them.
    Race& StartRace(int track, int riders, GameMode mode = GameMode::QuickRace, int player = -1)
    {
        race.reset();
        raceSettings.mode = mode;
        raceSettings.phases.umbrellaGirls = false;
        raceSettings.phases.spinCamera = false;
        raceSetup.track = track;
        raceSetup.seed = 1;
        ClearGrid();
        AddAIRacers(riders, 0);
        if (player >= 0)
        {
            bikeGameData[size_t(player)].type = BikeType::Human;
            bikeGameData[size_t(player)].playerNumber = 0;
        }
        race = std::make_unique<Race>(tracks[size_t(track)]);
        return *race;
    }

    std::unique_ptr<Race> race;
};
