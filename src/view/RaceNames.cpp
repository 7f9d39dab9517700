#include "view/RaceNames.h"

#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/DetailLevels.h"
#include "view/RiderMarkers.h"
#include "view/cameras/Camera.h"
#include "view/cameras/CameraSettings.h"

#include <vector>

static MarkedRider KindOf(const RaceBike& bike)
{
    if (bike.entry.IsPerson())
        return bike.HasFinished() ? MarkedRider::Computer : MarkedRider::Person;
    return bike.entry.IsComputer() ? MarkedRider::Computer : MarkedRider::Nobody;
}

void UpdateRaceNames()
{
    for (const Camera& camera : cameras)
        UpdateViewCache(camera.viewIndex, camera.mode,
                        camera.WithFreeEye(cameraSettings.debug.movesCulling).position);
}

/// The views belong to those who have signed in, in their order.
static const PlayerGameData& OptionsOfViewer(const Camera& camera)
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    const size_t view = size_t(camera.viewIndex);
    return playerGameData[view < players.size() ? size_t(players[view]->pad) : view];
}

void DrawRaceNames(const Camera& camera)
{
    if (raceSettings.mode == GameMode::Demo || !race->IsUnderWay())
        return;
    std::vector<MarkedBike> bikes;
    for (const auto& bike : race->bikes)
        bikes.push_back({.position = bike->pose.position,
                         .forward = bike->pose.heading,
                         .up = bike->pose.up,
                         .distance = Vec3Length(bike->pose.position - camera.position),
                         .player = bike->data.LocalPlayer(),
                         .rider = KindOf(*bike),
                         .name = bike->data.ShortName()});
    for (const DetailRecord& record : detailLists.bikes)
        bikes[size_t(record.bike)].isSeen =
            record.level >= 0 && race->bikes[size_t(record.bike)].get() != camera.target;
    const PlayerGameData& options = OptionsOfViewer(camera);
    DrawPlayerMarkers(camera.viewIndex, bikes,
                      {.people = options.displayHumanNames,
                       .computers = options.displayAINames,
                       .watched = camera.target ? camera.target->index : -1});
}
