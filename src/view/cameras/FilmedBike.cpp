#include "view/cameras/FilmedBike.h"

#include "race/Race.h"
#include "view/cameras/CameraSettings.h"

#include <algorithm>

FilmedBike::FilmedBike(const RaceBike& bike)
    : bike(bike),
      position(bike.pose.position),
      heading(bike.pose.heading),
      up(bike.pose.up),
      move(bike.pose.frameMove),
      speed(Vec3Length(bike.pose.frameMove)),
      rider(bike.rider ? bike.rider->Hips() : bike.physics->body.position),
      crashTimer(bike.pose.crashTimer)
{
}

Vector3 FilmedBike::Middle() const
{
    return position + heading * cameraSettings.bikeFront + up * cameraSettings.bikeUp;
}

Vector3 FilmedBike::ToWorld(const Vector3& place) const
{
    return position + Side() * place.x + up * place.y + heading * place.z;
}

// Walls and ground

static Vector3 MoveOutOfWalls(Vector3 eye, const Vector3& anchor)
{
    for (int i = 0; i < 11; ++i)
    {
        // More than the way to the eye must be free, so that it gives way before it touches the wall.
        const Vector3 reach = anchor + (eye - anchor) * (1 / cameraSettings.chaseShared.clearance);
        const std::optional<SegmentHit> wall = SegmentHitsWorld(anchor, reach);
        if (!wall)
            break;
        const Plane& plane = wall->plane;
        const float side = Dot(plane.normal, anchor) + plane.distance < 0 ? -1.0f : 1.0f;
        const float behind = -side * (Dot(plane.normal, reach) + plane.distance);
        eye +=
            plane.normal * (side * (std::max(behind, 0.0f) + 0.01f) * cameraSettings.chaseShared.clearance);
    }
    return eye;
}

Vector3 LiftAboveGround(Vector3 eye, const Vector3& anchor, float height)
{
    std::optional<SegmentHit> ground = SegmentHitsWorld(eye, eye - Vector3{0, 5, 0});
    if (!ground)
        ground = SegmentHitsWorld({eye.x, anchor.y + 5, eye.z}, {eye.x, anchor.y - 5, eye.z});
    if (ground)
        eye.y = std::max(eye.y, ground->point.y + height);
    return eye;
}

Vector3 KeepCameraClear(const Vector3& wanted, const Vector3& anchor)
{
    Vector3 eye = LiftAboveGround(MoveOutOfWalls(wanted, anchor), anchor);
    for (int i = 0; i < 10; ++i)
    {
        // Only sideways: falls are filmed from closer to the ground than a wall may come.
        const std::optional<Vector3> push = SphereOverlapTest(eye, 0.5f);
        if (!push || push->y > 0.7f * Vec3Length(*push))
            break;
        eye += Vector3{push->x, 0, push->z};
    }
    return eye;
}
