#include "race/computer/Obstacles.h"

#include "race/Race.h"

float cBikeObstacle::GetLapFraction(const RaceBike& observer) const
{
    const Track& track = bike->race.track;
    return observer.cursor.LapsTo(track, track.FromStart(bike->cursor.place));
}

float cBikeObstacle::GetLapDistance(const RaceBike& observer) const
{
    return GetLapFraction(observer) * bike->race.track.length;
}

float cBikeObstacle::GetLateralOffset() const
{
    return bike->cursor.across;
}

float cBikeObstacle::GetOffsetFromLine() const
{
    return bike->cursor.across - bike->cursor.lineOffset;
}

float cBikeObstacle::GetSpeed() const
{
    return bike->physics->body.speed;
}
