#include "view/cameras/Camera.h"

#include "core/GameState.h"
#include "core/Random.h"
#include "gamedata/Settings.h"
#include "race/Race.h"
#include "view/cameras/CameraMaths.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"

#include <algorithm>

/// What the camera would do in this tick if nothing were smoothed.
struct ChaseWish
{
    Vector3 eye, target, up = worldUp;
    float fov = 0, skidScale = 0.5f;
    float eyeShare = 0.5f, targetShare = 0.5f; ///< of the way there that it goes in one tick
};

/// The faster, the more the edges of the picture rush past.
static float WidenAtSpeed(float fov, const FilmedBike& bike)
{
    constexpr float widest = 2.9f;
    const ChaseSharedSettings& shared = cameraSettings.chaseShared;
    const BikeFeel& feel = bike.bike.cameras.feel;
    const float over = bike.speed - feel.fovMinSpeed * shared.fovMinSpeed;
    if (over <= 0)
        return fov;
    const float growth = feel.fov * shared.fovMultiplier * over;
    return widest - (widest - fov) * std::exp(-growth * growth);
}

/// While tyres slide the eye hardly follows sideways, so that the bike is seen to turn in the picture.
static float SkidScale(const RaceBike& bike)
{
    const ChaseSharedSettings& shared = cameraSettings.chaseShared;
    const auto& [front, rear] = bike.physics->body.wheels;
    if (bike.physics->body.powersliding)
        return shared.minSkidScale;
    const float lock = std::min(1.0f, std::max(front.lock, rear.lock) * shared.lockScale);
    const float spin = std::min(1.0f, std::max(front.spin, rear.spin) * shared.spinScale);
    return Blend(shared.maxSkidScale, shared.minSkidScale, std::max(lock, spin));
}

static ChaseWish FollowRiding(const ChaseSettings& row, const FilmedBike& bike, float speed)
{
    const Vector3 ahead = Vec3Normalise({bike.heading.x, 0, bike.heading.z});
    // The view sinks when the bike climbs, so that a rider sees over the crest.
    const Vector3& place = bike.position;
    const float base = Blend(std::min(place.y, place.y - 1.4f * bike.heading.y), place.y, 0.25f);

    ChaseWish wish;
    wish.eye = place + ahead * (row.speedFront * speed + row.front);
    wish.eye.y = base + row.speedUp * speed + row.up;
    wish.target = {place.x, base + row.targetUp, place.z};
    wish.up = Vec3Normalise(Blend(worldUp, bike.up, row.lean));

    const float lean = std::clamp(bike.bike.physics->body.leanAngle / 90, -1.0f, 1.0f);
    const Vector3 aside = Vector3{ahead.z, 0, -ahead.x} * (lean < 0 ? -1.0f : 1.0f);
    wish.eye += aside * row.leanPosition.Sample(std::fabs(lean));
    wish.target += aside * row.leanTarget.Sample(std::fabs(lean));

    wish.fov = WidenAtSpeed(row.fov, bike);
    wish.skidScale = SkidScale(bike.bike);
    return wish;
}

/// Sinks to the ground and keeps its side of the fallen bike or its rider.
static ChaseWish FollowFall(const Camera& camera, const ChaseSettings& row, const FilmedBike& bike)
{
    const ChaseSharedSettings& shared = cameraSettings.chaseShared;
    const float ticks = float(bike.crashTimer);
    const Vector3 anchor = Blend(bike.Middle(), bike.rider, camera.chase.onRider ? 1.0f : 0.0f);
    const float still = 1 - std::min(ticks / shared.crashHeightTicks, 1.0f), sunk = 1 - still * still;
    const float height = camera.chase.keepsHeight ? 0 : sunk;

    const Vector3 away = Vec3Normalise({camera.position.x - anchor.x, 0, camera.position.z - anchor.z});
    const float distance = -Blend(row.speedFront * camera.chase.speed + row.front, shared.crashFront, sunk);
    ChaseWish wish;
    wish.eye = anchor + away * distance;
    wish.eye.y = anchor.y + Blend(row.speedUp * camera.chase.speed + row.up, shared.crashUp, height);
    wish.target = anchor + Vector3{0, Blend(row.targetUp, shared.crashTarget, height), 0};
    wish.fov = row.fov;

    const float t = std::min(ticks / shared.crashMoveTicks, 1.0f);
    const float slow = t < 0.5f ? 2 * t * t : 1 - 2 * (1 - t) * (1 - t);
    wish.eyeShare = Blend(0.5f, 0.05f, slow);
    wish.targetShare = Blend(0.5f, 0.9f, slow);
    return wish;
}

/// What a smaller view takes from the field of view.
static float SplitScreenFov()
{
    const ChaseSharedSettings& shared = cameraSettings.chaseShared;
    const size_t views = ShownCameras().size();
    if (views < 2)
        return 0;
    if (views > 2)
        return shared.quarterFov;
    return settings.splitSideBySide ? shared.sideBySideFov : shared.stackedFov;
}

/// Keeps the eye out of walls, and its distance too: with a wall right behind the bike it slides along the
/// wall, and goes up where even that brings it too close.
static Vector3 KeepClearBehind(const Vector3& wish, const Vector3& anchor)
{
    const auto flat = [](const Vector3& v) { return Vector3{v.x, 0, v.z}; };
    Vector3 eye = KeepCameraClear(wish, anchor);
    const Vector3 shove = flat(eye - wish), way = flat(eye - anchor);
    if (Dot(shove, shove) < 1e-6f)
        return eye;
    const Vector3 wallNormal = Vec3Normalise(shove), along = way - wallNormal * Dot(way, wallNormal);
    const float wanted = Vec3Length(flat(wish - anchor)), off = Dot(way, wallNormal);
    const float longest = std::sqrt(std::max(wanted * wanted - off * off, 0.0f));
    constexpr float maxFactor =
        3; // a bike that turns its back to the wall must not throw the eye from side to side
    const float longer = std::clamp(longest / std::max(Vec3Length(along), 0.01f), 1.0f, maxFactor);
    eye = KeepCameraClear(eye + along * (longer - 1), anchor);
    constexpr float rise = 0.6f; // metres for each that is missing
    eye.y += rise * std::max(wanted - Vec3Length(flat(eye - anchor)), 0.0f);
    return eye;
}

static ChaseWish Follow(Camera& camera, const FilmedBike& bike)
{
    static uint64_t random = 0;
    const ChaseSettings& row = cameraSettings.chase[size_t(camera.mode)];
    auto& chase = camera.chase;
    if (bike.crashTimer == 0)
    {
        chase.speed = camera.cut ? bike.speed : Blend(chase.speed, bike.speed, 0.2f);
        return FollowRiding(row, bike, chase.speed);
    }
    if (camera.cut || bike.crashTimer == 1)
    {
        const auto draw = [] { return (NextRandom(random) & 0xFF) > 128; };
        chase.keepsHeight = draw();
        chase.onRider = draw();
        random += uint64_t(int64_t(StepCounter));
    }
    chase.speed = camera.cut ? 0 : 0.9f * chase.speed;
    return FollowFall(camera, row, bike);
}

static void JumpThere(Camera& camera, const ChaseWish& wish)
{
    camera.chase.skidScale = wish.skidScale;
    camera.chase.target = wish.target;
    camera.fov = wish.fov;
    camera.up = wish.up;
    camera.position = wish.eye;
}

static void GlideThere(Camera& camera, const ChaseWish& wish)
{
    const ChaseSharedSettings& shared = cameraSettings.chaseShared;
    auto& chase = camera.chase;
    chase.skidScale = Blend(chase.skidScale, wish.skidScale,
                            wish.skidScale >= chase.skidScale ? shared.skidSmoothDown : shared.skidSmoothUp);
    camera.fov = Blend(camera.fov, wish.fov, 0.3f);
    camera.up = Blend(camera.up, wish.up, 0.1f);
    chase.target = Blend(chase.target, wish.target, wish.targetShare);

    // Each direction has a pace of its own: along the view, sideways, and up.
    const Vector3 look = Vec3Normalise(wish.target - wish.eye), move = wish.eye - camera.position;
    const Vector3 aside = Vec3Normalise(Cross(worldUp, look)), above = Cross(look, aside);
    const Vector3 sideMove = aside * Dot(move, aside), upMove = above * Dot(move, above);
    camera.position +=
        sideMove * chase.skidScale + upMove * 0.25f + (move - sideMove - upMove) * wish.eyeShare;
}

void Camera::SolveChase(const FilmedBike& bike)
{
    ChaseWish wish = Follow(*this, bike);
    if (cut)
        for (Vector3* const place : {&wish.eye, &wish.target})
            *place -= Vector3{bike.move.x, 0, bike.move.z};
    const Vector3 anchor = bike.crashTimer > 0 && !chase.onRider ? bike.Middle() : bike.Anchor();
    wish.eye = KeepClearBehind(wish.eye, anchor);
    wish.fov -= SplitScreenFov();
    cut ? JumpThere(*this, wish) : GlideThere(*this, wish);
    position = KeepCameraClear(position, anchor);
    forward = Vec3Normalise(chase.target - position);
    up = Vec3Normalise(up);
    focus = chase.target;
    focusValid = true;
}

void Camera::SolveRear(const FilmedBike& bike)
{
    const RearSettings& rear = cameraSettings.rear;
    if (bike.crashTimer == 0)
    {
        position = bike.position + bike.heading * rear.front + bike.up * rear.up + worldUp * rear.worldUp;
        forward = Vec3Normalise({-bike.heading.x, rear.pitch - bike.heading.y, -bike.heading.z});
        up = Vec3Normalise(Blend(worldUp, bike.up, rear.lean));
    }
    else
    {
        const Vector3 away = Vec3Normalise(position - bike.position) * rear.front;
        position = bike.position + Vector3{away.x, rear.worldUp, away.z};
        forward = Vec3Normalise(bike.position - position + worldUp * rear.pitch);
        up = worldUp;
    }
    position = KeepCameraClear(position, bike.Middle());
    fov = 1.15f;
}
