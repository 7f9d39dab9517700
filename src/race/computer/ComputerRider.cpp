#include "race/computer/ComputerRider.h"

#include "files/AlignedStream.h"
#include "race/Race.h"

#include <algorithm>

/// Follows the fastest way, slower where it bends.
void ComputerRider::Ride(RaceBike& bike, Input& controls)
{
    const Track& track = bike.race.track;
    const float speed = Vec3Length(bike.physics->body.linearVelocity);
    const int ahead = int(speed * 0.12f) + 2;
    const TrackSplinePoint& target = track.points[size_t(track.PointAt(bike.cursor.point + ahead))];
    const Vector3 way = target.linePosition - bike.pose.position;
    const float left = Dot(way, bike.Side());
    const float pull = 2 * left / std::max(Dot(way, way), 1.0f) * speed * speed;
    float wanted = 80;
    for (int i = 0; i < 40; ++i)
        wanted = std::min(
            wanted,
            14 + 60 * std::max(0.0f, 1 - 4 * track.bends[size_t(track.PointAt(bike.cursor.point + i))]) +
                float(i));
    const auto lever = [](float x) { return uint8_t(std::clamp(x, 0.0f, 1.0f) * 255); };
    controls.steer = int8_t(std::clamp(-pull / 15, -1.0f, 1.0f) * 127);
    controls.throttle = lever(0.3f + (wanted - speed) * 0.3f);
    controls.brake = lever((speed - wanted) * 0.3f);
}

void ComputerRider::WriteReplay(AlignedStream& /*stream*/) const {}
bool ComputerRider::ReadReplay(AlignedStream& /*stream*/)
{
    return true;
}
void SetUpComputerRiders() {}
void UpdateCatchUp() {}
