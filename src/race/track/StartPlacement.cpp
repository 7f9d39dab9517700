#include "race/track/StartPlacement.h"

#include "race/Race.h"

#include <algorithm>

static void PlaceBike(RaceBike& bike, const StartPoint& start)
{
    bike.pose.position = start.position;
    bike.pose.heading = start.direction;
    bike.pose.up = start.up;
    bike.pose.frameMove = {};
    bike.cursor = {};
    bike.cursor.Locate(bike.race.track, start.position);
    TeleportBikeBody(*bike.physics);
    BlendBikeTowardsPose(*bike.physics);
}

void PlaceBikesAtStart(Race& race)
{
    for (const auto& bike : race.bikes)
        PlaceBike(*bike,
                  race.track.grid[std::min(size_t(int(bike->data.position)), race.track.grid.size() - 1)]);
}

void PlaceBikeInPitLane(RaceBike& bike)
{
    PlaceBike(bike, {bike.race.track.pitEnd,
                     Vec3Normalise(bike.race.track.pitEnd - bike.race.track.pitStart),
                     {0, 1, 0}});
}
