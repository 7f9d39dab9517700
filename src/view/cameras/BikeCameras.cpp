// Cameras that sit on the bike or stay close to it: the cockpit, the mounted ones, the wheels', and those that show a
// fall and the grid.

#include "view/cameras/Camera.h"

#include "core/GameState.h"
#include "core/Random.h"
#include "gamedata/Settings.h"
#include "race/Race.h"
#include "render/DisplaySettings.h"
#include "view/cameras/CameraMaths.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"

#include <algorithm>
#include <numbers>
#include <utility>

// Through the rider's eyes

/// The head follows the body of the rider, who hangs off and ducks.
static Vector3 HeadOffset(const CockpitSettings& row, const RaceBike& bike)
{
    if (!row.movesWithRider)
        return {};
    const float steer = float(bike.controls.steer) / 127;
    const float turn = steer * std::min(std::fabs(bike.physics->body.leanAngle) / 45, 1.0f);
    const float weight = float(bike.controls.rider) / 254;
    const auto limit = [](float value, float maximum) { return std::clamp(value, -maximum, maximum); };
    return {limit(row.turnX * turn, row.clampX),
            limit(row.turnY * turn * turn + row.leanY * weight, row.clampY),
            limit(row.leanZ * weight, row.clampZ)};
}

/// The sine of the angle at which the front wheel is up.
static float WheelieSine(const FilmedBike& bike)
{
    const auto& [front, rear] = bike.bike.physics->body.wheels;
    const Vector3 &a = front.contactPlane.normal, &b = rear.contactPlane.normal;
    return Dot(bike.heading, a.y > b.y ? a : b);
}

void Camera::SolveCockpit(const FilmedBike& bike)
{
    const CockpitSettings& row = cameraSettings.cockpit[size_t(mode - CameraCockpit)];
    const CockpitSharedSettings& shared = cameraSettings.cockpitShared;
    const Vector3 offset = HeadOffset(row, bike.bike);
    const float lift = std::max(row.wheelieShift * WheelieSine(bike), 0.0f);
    cockpit.offset = cut ? offset : Blend(offset, cockpit.offset, row.damping);
    cockpit.lift = cut ? lift : Blend(lift, cockpit.lift, row.wheelieDamping);

    position = bike.ToWorld(Vector3{row.x, row.y, row.z} + cockpit.offset) + worldUp * cockpit.lift;
    const Vector3 flat = Vec3Normalise({bike.heading.x, 0, bike.heading.z});
    forward = Vec3Normalise(Blend(bike.heading, flat, row.wheelieForwards) + worldUp * row.targetUp);
    up = SquareTo(Blend(bike.up, worldUp, row.upness), forward);

    float wish = row.fov;
    if (const float over = bike.speed - shared.fovMinSpeed; over > 0)
        wish += over * shared.fovMultiplier * over * shared.fovMultiplier;
    if (ShownCameras().size() == 2)
        wish -= settings.splitSideBySide ? shared.sideBySideFov : shared.stackedFov;
    fov = cut ? wish : Blend(fov, wish, 0.3f);
}

// Mounted on the bike

/// While laps remain these views change by themselves, sometimes to the low one of a fall. Whoever only watches keeps
/// the chosen one. One that is only shown for a moment stays, too: after a change the player's own would be back in the
/// next tick.
static void SwitchAtRandom(Camera& camera)
{
    static uint64_t random = 0;
    const RaceBike& bike = *camera.target;
    const bool races = bike.laps >= bike.cursor.highestLap && !firstCameraAlone;
    const int ticks = cameraSettings.mountTicks;
    if (!(cameraSettings.mountsChange || races) || ticks == 0 || race->clock % ticks != 0 ||
        camera.keptMode >= 0)
        return;
    random += uint64_t(int64_t(StepCounter));
    const int draw = NextRandom(random) % 700 / 100;
    camera.requestedMode = draw < 6 ? CameraMounted1 + draw : int(CameraCrash);
}

void Camera::SolveMounted(const FilmedBike& bike, int number)
{
    const CameraMount& mount = bike.bike.cameras.mounts[size_t(number)];
    if (cut)
        mounted = {};
    Vector3 axis = Vec3Normalise(Blend(bike.bike.cursor.direction, bike.heading, mount.bikeCoordinates));
    float across = std::clamp(bike.bike.cursor.across, -1.0f, 1.0f);
    if (!cut)
    {
        axis = Vec3Normalise(Blend(axis, mounted.axis, mount.coordinateSmoothing));
        across = Blend(across, mounted.across, mount.crossSmoothing);
    }
    if (Dot(axis, axis) > 0.01f)
        mounted.axis = axis;
    mounted.across = across;

    const Vector3 side = Vec3Normalise(Cross(worldUp, mounted.axis)), above = Cross(mounted.axis, side);
    const auto toWorld = [&](const Vector3& v) { return side * v.x + above * v.y + mounted.axis * v.z; };
    const float middle = std::cos(across * std::numbers::pi_v<float> / 2) + 1;
    const Vector3 shift{mount.trackXScale * across, mount.trackYScale * 0.5f * middle * middle, 0};
    // Posts and gaps of a wall would shove the eye to and fro.
    constexpr float shoveRate = 0.25f; // share of the way in a tick
    const Vector3 wish = bike.Middle() + toWorld(Vector3{mount.x, mount.y, mount.z} + shift);
    const Vector3 shove = KeepCameraClear(wish, bike.Middle()) - wish;
    mounted.shove = cut ? shove : Blend(mounted.shove, shove, shoveRate);
    const Vector3 eye = LiftAboveGround(wish + mounted.shove, bike.Middle());
    position = cut ? eye : Blend(eye, position, mount.positionSmoothing);

    const float flat = std::cos(mount.xRotation);
    const Vector3 turned = toWorld(
        {std::sin(mount.yRotation) * flat, -std::sin(mount.xRotation), std::cos(mount.yRotation) * flat});
    // A wall may press the eye against the bike, which then lies in no direction worth turning to.
    constexpr float tooNear = 1; // metres
    const Vector3 way = bike.Middle() - position;
    const Vector3 look = Blend(turned, way * (1 / std::max(Vec3Length(way), tooNear)), mount.lookAtBike);
    forward = Dot(look, look) > 0.01f ? Vec3Normalise(look) : Vector3{0, 0, 1};
    up = Vec3Normalise(Blend(worldUp, bike.up, mount.lean));
    constexpr float usual = 0.75f; // a narrower view would cut the rider off
    fov = 2 * std::atan(std::tan(mount.fieldOfView / 2) * std::max(aspect / usual, 1.0f));
    SwitchAtRandom(*this);
}

void Camera::SolveWheel(const FilmedBike& bike, bool rear)
{
    const WheelSettings& wheel = cameraSettings.wheel;
    position = bike.ToWorld({0, rear ? wheel.rearY : wheel.frontY, rear ? wheel.rearZ : wheel.frontZ});
    forward = rear ? -bike.heading : bike.heading;
    up = bike.up;
    fov = wheel.fov;
}

// A fall, from low beside it

/// On the road a little ahead of the bike.
static Vector3 PlaceOnRoad(const RaceBike& bike)
{
    const Track& track = bike.race.track;
    const int point = track.PointAt(bike.cursor.point + cameraSettings.crash.pointsAhead);
    const Vector3 &from = track.points[size_t(point)].position,
                  &to = track.points[size_t(track.PointAt(point + 1))].position;
    return Blend(from, to, bike.cursor.fraction) + worldUp * cameraSettings.crash.height;
}

static Vector3 KeepDistance(const Vector3& eye, const Vector3& anchor)
{
    const CrashSettings& settings = cameraSettings.crash;
    const Vector3 way = eye - anchor;
    const float distance = Vec3Length(way), nearest = settings.minDistance,
                farthest = std::max(std::sqrt(settings.maxDistance), nearest);
    if (distance < 0.01f)
        return anchor + Vector3{nearest, 0, 0};
    return anchor + way * (std::clamp(distance, nearest, farthest) / distance);
}

/// Whoever holds the camera swings along with the fall, goes too far and comes back.
static Vector3 AimHandheld(Camera& camera, const Vector3& anchor)
{
    const CrashSettings& settings = cameraSettings.crash;
    auto& crash = camera.crash;
    const Vector3 wanted = Vec3Normalise(anchor - camera.position);
    const Vector3 swing = camera.cut ? Vector3{} : wanted - crash.wanted;
    crash.wanted = wanted;
    crash.offset += crash.velocity;
    crash.velocity *= 0.9f;
    // But never so far that the fall is out of the picture.
    const float maxOffset = 0.5f * std::tan(camera.fov / 2) * Vec3Length(anchor - camera.position);
    if (const float far = Vec3Length(crash.offset); far > maxOffset)
        crash.offset *= maxOffset / far;
    const Vector3 forward = Vec3Normalise(anchor + crash.offset - camera.position);
    if (--crash.jolt < 1)
    {
        crash.jolt = NextRandom(globalRandomState) % 120;
        if (crash.gentle < 1)
            crash.velocity *= 3;
    }
    crash.velocity += (swing + wanted - forward) * (crash.gentle < 1 ? settings.pull : settings.gentlePull);
    crash.gentle = std::max(0, crash.gentle - 1);
    return forward;
}

void Camera::SolveCrash(const FilmedBike& bike)
{
    const CrashSettings& settings = cameraSettings.crash;
    if (cut)
        crash = {};
    const bool riderRests =
        bike.bike.rider && bike.crashTimer > 0 && Vec3Length(bike.bike.rider->move) < 0.002f;
    if (!crash.onBike && (bike.crashTimer > settings.riderTicks || riderRests))
    {
        crash.onBike = true;
        crash.gentle = settings.gentleTicks;
    }
    const Vector3 anchor = crash.onBike ? bike.Middle() : bike.rider;
    const Vector3 eye = KeepCameraClear(KeepDistance(PlaceOnRoad(bike.bike), anchor), anchor);
    // A bike that slides past the camera pushes it aside.
    position =
        cut ? eye
            : LiftAboveGround(KeepDistance(Blend(eye, position, settings.keptPosition), anchor), anchor);

    const float distance = std::max(Vec3Length(position - anchor), 0.1f);
    const float size = settings.zoomSize * (crash.gentle > 0 ? 3.0f : 1.0f);
    forward = AimHandheld(*this, anchor);
    up = worldUp;
    fov = Blend(std::atan(size / distance), cut ? 1.15f : fov, settings.keptZoom);

    // The faster the camera moves, the more it shakes in the hand.
    const float pace = std::min(Dot(positionDelta, positionDelta), float(settings.maxMove));
    const auto shake = [&](float amount) {
        return Vector3{RandomSigned(amount), RandomSigned(amount), RandomSigned(amount)} * pace;
    };
    position += shake(settings.moveShake);
    forward = Vec3Normalise(forward + shake(settings.turnShake));
    up = Vec3Normalise(up + shake(settings.turnShake));

    blurFloor = std::max(blurFloor, int(settings.blur));
    focus = anchor;
    focusValid = true;
    SwitchAtRandom(*this);
}

// Before the start

/// A place on a circle around a point of the bike.
struct GridShot
{
    float distance, turn,
        tilt;       ///< turn 0 is ahead of the bike, positive to the left; tilt below 0 is above it
    Vector3 centre; ///< in the bike's frame

    GridShot operator*(float s) const { return {distance * s, turn * s, tilt * s, centre * s}; }
    GridShot operator+(const GridShot& o) const
    {
        return {distance + o.distance, turn + o.turn, tilt + o.tilt, centre + o.centre};
    }
};

/// Eight ways past bike, rider and figure, from a first to a last place.
static constexpr GridShot gridShots[8][2] = {{{1.712f, -0.1064f, 0.01172f, {-0.4427f, 0.5508f, -1.206f}},
                                              {1.671f, 0, -0.3281f, {-0.1464f, 0.9883f, -0.007083f}}},
                                             {{2.555f, -0.7686f, 0.01562f, {0.09058f, 0.4141f, -0.8488f}},
                                              {2.102f, 2.341f, -0.2344f, {0.7124f, 0.9492f, -0.9595f}}},
                                             {{4.769f, 2.009f, -0.7188f, {-0.3262f, 0.7422f, -0.6585f}},
                                              {1.408f, 0, -0.08984f, {-0.08309f, 1.223f, -0.9336f}}},
                                             {{1.647f, -0.6904f, 0.007813f, {0.2486f, 0.8828f, -0.5648f}},
                                              {6.391f, 0.1523f, -0.1914f, {-0.06909f, 0.125f, -0.4646f}}},
                                             {{2.468f, 2.759f, 0.1094f, {0.1704f, 0.9219f, -1.562f}},
                                              {2.468f, 6.755f, -0.1484f, {0.214f, 0.9062f, -0.8575f}}},
                                             {{2.002f, 0.8203f, 0.1016f, {0.1735f, 0.8906f, -0.3808f}},
                                              {1.647f, -2.172f, 0.1094f, {-0.1338f, 0.832f, -0.9856f}}},
                                             {{6.71f, 6.325f, -0.3516f, {-0.2545f, -0.2383f, -0.1226f}},
                                              {1.712f, 6.22f, 0.06641f, {0.07308f, 1.375f, -1.523f}}},
                                             {{1.341f, -1.718f, 0.1211f, {0.1867f, 0.9844f, -0.7838f}},
                                              {5.007f, -3.046f, 0.03516f, {0.7685f, 0.9062f, -0.7079f}}}};

/// Half way around the bike, to where the view from behind begins.
static constexpr GridShot spin[2] = {{4.2f, -0.7f, -0.05f, {0, 0.65f, -0.7f}},
                                     {3.4f, std::numbers::pi_v<float>, -0.25f, {0, 0.9f, -0.7f}}};

static void ApplyShot(Camera& camera, const FilmedBike& bike, const GridShot& shot)
{
    const float flat = std::cos(shot.tilt);
    const Vector3 centre = bike.ToWorld(shot.centre);
    const Vector3 away =
        bike.ToWorld({std::sin(shot.turn) * flat, -std::sin(shot.tilt), std::cos(shot.turn) * flat}) -
        bike.position;
    // Kept in sight of the bike's middle, not of the centre, which may lie below the road.
    camera.position = KeepCameraClear(centre + away * shot.distance, bike.Middle());
    camera.forward = Vec3Normalise(centre - camera.position);
    camera.up = worldUp;
    camera.fov = 1.15f;
    camera.focus = centre;
    camera.focusValid = true;
}

void Camera::SolveGrid(const FilmedBike& bike)
{
    static uint64_t random = 0;
    GridSettings& settings = cameraSettings.grid;
    const StartStep step = race->start.step;
    if (cut)
        grid = {};
    const bool isNew = std::exchange(grid.step, step) != step;
    if (step == StartStep::UmbrellaGirls || settings.tweakShot != 0)
    {
        if (isNew && settings.tweakShot == 0)
        {
            random += uint64_t(int64_t(StepCounter));
            settings.shot.SetClamped(NextRandom(random) & 7);
            grid.progress = 0;
            grid.rate = settings.figuresRate;
        }
        const GridShot(&shot)[2] = gridShots[settings.shot & 7]; // a settings line may have widened its range
        const float t = settings.tweakShot != 0 ? float(settings.progress) : std::min(grid.progress, 1.0f);
        ApplyShot(*this, bike, shot[0] * (1 - t) + shot[1] * t);
        grid.progress += grid.rate;
    }
    else if (step == StartStep::SpinCamera)
    {
        if (isNew)
        {
            grid.progress = 0;
            grid.rate = settings.spinRate;
        }
        const float t = std::min(grid.progress, 1.0f), smooth = t * t * (3 - 2 * t);
        ApplyShot(*this, bike, spin[0] * (1 - smooth) + spin[1] * smooth);
        grid.progress += grid.rate;
    }
    else
    {
        // The front of the grid is shot from ahead, the rest from behind.
        const float away = (currentMode.widescreen ? settings.frontWide : settings.front) *
                           (bike.bike.position < 10 ? 1.0f : -1.0f);
        position =
            KeepCameraClear(bike.position + bike.heading * away + bike.up * settings.up, bike.Middle());
        forward = Vec3Normalise(bike.position + worldUp * settings.pitch - position);
        up = worldUp;
        fov = settings.fov;
    }
}
