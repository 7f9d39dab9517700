#include "gamedata/GameData.h"

#include "files/DataFiles.h"
#include "gamedata/BikeModels.h"
#include "gamedata/Liveries.h"
#include "gamedata/Riders.h"
#include "gamedata/Teams.h"
#include "gamedata/Tracks.h"

void LoadGameTables()
{
    // Each refers to the ones before it.
    LoadTeams(*OpenScript("teams"));
    LoadBikeModels(*OpenScript("bikes"));
    LoadRiders(*OpenScript("riders"));
    const auto liveries = OpenScript("liveries");
    LoadLiveryTables(*liveries);
    LoadPixelLogoTable(*liveries);
    LoadTrackDatabase(*OpenScript("tracks"));
}
