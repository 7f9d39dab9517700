// Cameras that don't ride along: beside the track, in the air, and at fixed places.

#include "view/cameras/Camera.h"

#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Random.h"
#include "race/Race.h"
#include "view/cameras/CameraMaths.h"
#include "view/cameras/CameraSets.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"

#include <algorithm>
#include <numbers>
#include <utility>

constexpr float pi = std::numbers::pi_v<float>;

static uint64_t zoomRandom = 0;

/// How far a bike has come past a place, negative before it.
static int DistancePast(LapPlace bike, uint32_t place)
{
    return int16_t(LapPlace(bike - LapPlace(place)));
}

// Turning and zooming

/// An angle between -pi and pi.
static float Wrap(float angle)
{
    return std::remainder(angle, 2 * pi);
}

/// Turns towards a place the way somebody pans: it gets there in a few ticks.
static void SteerTowards(Camera& camera, const Vector3& target, const SteeringSettings& steering)
{
    auto& track = camera.track;
    const Vector3 way = target - camera.position;
    const float yaw = std::atan2(way.x, way.z), pitch = std::atan2(way.y, std::hypot(way.x, way.z));
    if (camera.cut)
    {
        track.yaw = yaw;
        track.pitch = pitch;
    }
    else
    {
        const float force = track.snapped ? 1.0f : float(steering.force);
        track.yaw = Wrap(track.yaw + Wrap(yaw - track.yaw) * force);
        track.pitch += (pitch - track.pitch) * force;
    }
    track.snapped = camera.cut;
    const float flat = std::cos(track.pitch);
    camera.forward = {std::sin(track.yaw) * flat, std::sin(track.pitch), std::cos(track.yaw) * flat};
}

/// Steps towards what it looks at until that is as large as before in a wider view. Others ride there, so it looks over
/// their heads.
static void ApplyMinFovDolly(Camera& camera, float minimumFov, bool isDown)
{
    constexpr float aboveRiders = 2.2f; // metres from the road
    camera.track.baseFov = camera.fov;
    camera.track.basePosition = camera.position;
    const bool steps = minimumFov > camera.fov;
    const float distance = Dot(camera.forward, camera.focus - camera.position);
    const Vector3 seen = camera.position + camera.forward * distance;
    if (steps)
    {
        const float rest = distance * std::tan(camera.fov / 2) / std::tan(minimumFov / 2);
        camera.position = LiftAboveGround(seen - camera.forward * rest, camera.focus, aboveRiders);
        camera.fov = minimumFov;
    }
    // He may lie at a fence, and the step lead among the spectators behind it. It glides to this side, and back.
    constexpr float shoveRate = 0.05f; // share of the way in a tick
    const Vector3 clear = steps && isDown ? KeepCameraClear(camera.position, camera.focus) : camera.position;
    Vector3& shove = camera.track.shove;
    shove = Blend(shove, clear - camera.position, camera.cut ? 1.0f : shoveRate);
    if (!steps && Vec3Length(shove) < 0.01f)
        return;
    camera.position += shove;
    camera.forward = Vec3Normalise(seen - camera.position);
}

/// Now and then somebody zooms in, and after a while out again.
static void ZoomAtRandom(Camera& camera, int least)
{
    const TracksideSettings& settings = cameraSettings.trackside;
    auto& track = camera.track;
    if (race->ticks - track.zoomTime <= settings.zoomTicks ||
        NextRandom(zoomRandom) & settings.zoomChangeMask)
        return;
    track.zoomSize = track.zoomSize != 0 ? 0 : (NextRandom(zoomRandom) & settings.zoomMask) + least;
    track.zoomTime = race->ticks;
}

// Beside the track

/// Where a camera stands and what it frames; between two when it runs on a rail.
struct NodeView
{
    Vector3 position;
    float fov = 0, size = 0; ///< half the height that it shows at its focus, metres
};

static NodeView ViewOf(const CameraNode& node)
{
    return {node.position, node.fov, std::tan(node.fov / 2) * node.focusDistance};
}

static NodeView ViewAt(std::span<const CameraNode> nodes, size_t number, LapPlace bike)
{
    const CameraNode& node = nodes[number];
    const NodeView here = ViewOf(node);
    if (!node.Has(CameraNode::RunsOnRail) || number + 1 == nodes.size())
        return here;
    const CameraNode& following = nodes[number + 1];
    const NodeView there = ViewOf(following);
    const int span = DistancePast(LapPlace(following.focusPlace), node.focusPlace);
    const float t =
        span == 0 ? 1 : std::clamp(float(DistancePast(bike, node.focusPlace)) / float(span), 0.0f, 1.0f);
    const float w = (std::cos((1 - t) * pi) + 1) / 2;
    return {Blend(here.position, there.position, w), Blend(here.fov, there.fov, w),
            Blend(here.size, there.size, w)};
}

/// The bike, a little ahead of where it is, or its fallen rider. `move` is the camera's own in this tick.
static Vector3 AimAtBike(const Camera& camera, const FilmedBike& bike, const Vector3& move)
{
    const GPBike& body = bike.bike.physics->body;
    const Vector3 aim = body.position + (body.linearVelocity * (1.0f / 60) - move) * cameraSettings.aimLead;
    return camera.track.followsRider ? Blend(aim, bike.rider, std::min(float(bike.crashTimer) / 60, 1.0f))
                                     : aim;
}

/// Where bikes will come from or have gone, while the followed one is elsewhere.
static Vector3 AimWithoutBike(Camera& camera, const CameraNode& node, LapPlace bike)
{
    const TracksideSettings& settings = cameraSettings.trackside;
    auto& track = camera.track;
    if (!camera.cut && !track.aimIsFixed)
        track.aim = camera.focusPrevious + (camera.focusPrevious - camera.focusOlder) * settings.keptMove;
    else
    {
        track.aim = DistancePast(bike, node.successorPlace) > 0 ? node.successor : node.entry;
        track.aimIsFixed = true;
    }
    if (track.zoomSize > 0)
        track.zoomSize = std::max<int>(track.zoomSize, settings.minZoomAhead);
    return track.aim;
}

static void ShakeWithBikes(Camera& camera)
{
    const auto& shake = cameraSettings.trackside.shake;
    float strength = 0;
    for (const auto& bike : race->bikes)
    {
        const Vector3 way = bike->pose.position - camera.track.basePosition;
        const float square = Dot(way, way), speed = Vec3Length(bike->pose.frameMove);
        if (!bike->absent && square < shake.maxDistanceSquared)
            strength += speed * speed * (shake.maxDistanceSquared - square) / shake.maxDistanceSquared;
    }
    const float swing = std::sin(float(race->ticks) * shake.frequency) * shake.scale * strength;
    camera.forward = Vec3Normalise(camera.forward + camera.up * swing);
}

static float WantedFov(const Camera& camera, const CameraNode& node, const NodeView& view, float distance)
{
    const float zoom = float(camera.track.zoomSize);
    if (zoom > 0 && node.Has(CameraNode::ZoomsAtRandom))
        return std::min(std::atan(zoom / distance), view.fov);
    if (zoom > 0)
        return 2 * std::atan(zoom * view.size * 0.01f / distance);
    return node.Has(CameraNode::KeepsFraming) ? 2 * std::atan(view.size / distance) : view.fov;
}

/// `reverses`: the zoom at the exit allows for a lap that is ridden the other way round.
static void FilmFromNode(Camera& camera, const FilmedBike& bike, std::span<const CameraNode> nodes,
                         int number, bool reverses, float minimumFov)
{
    if (number >= int(nodes.size()))
        return;
    const CameraNode& node = nodes[size_t(number)];
    const TracksideSettings& settings = cameraSettings.trackside;
    const LapPlace place = bike.bike.cursor.place;
    auto& track = camera.track;
    const NodeView view = ViewAt(nodes, size_t(number), place);

    Vector3 before = track.basePosition;
    if (camera.cut)
    {
        before = view.position;
        track = {.basePosition = view.position, .zoomTime = race->ticks};
    }
    camera.fov = track.baseFov;
    camera.position = Blend(before, view.position, 0.25f);

    if (bike.crashTimer == 1)
        track.followsRider = NextRandom(zoomRandom) & 1;
    else if (bike.crashTimer == 0)
        track.followsRider = false;
    const bool tracks =
        DistancePast(place, node.successorPlace) <= 0 && DistancePast(place, node.entryPlace) >= 0;
    if (tracks)
        track.aimIsFixed = false;
    camera.focus =
        tracks ? AimAtBike(camera, bike, camera.position - before) : AimWithoutBike(camera, node, place);
    camera.focusValid = true;

    if (node.Has(CameraNode::Follows))
        SteerTowards(camera, camera.focus, settings.steering);
    else
        camera.forward = node.direction;

    if (node.Has(CameraNode::ZoomsAtRandom))
    {
        if (tracks)
            ZoomAtRandom(camera, 5);
    }
    else if (node.Has(CameraNode::ZoomsAtExit))
        track.zoomSize = DistancePast(place, node.exitPlace) * (reverses ? -1 : 1) > 0 ? node.zoomSize : 0;

    const float distance = std::max(Vec3Length(camera.focus - camera.position), 0.1f);
    const float wanted = WantedFov(camera, node, view, distance);
    camera.fov = camera.cut ? wanted
                            : Blend(camera.fov, wanted,
                                    tracks ? float(node.fovRate) / 1000 : float(settings.zoomRateAhead));
    camera.up = node.Has(CameraNode::UsesUp) ? node.up : worldUp;
    ApplyMinFovDolly(camera, minimumFov, bike.crashTimer > 0);
    if (node.Has(CameraNode::Shakes))
        ShakeWithBikes(camera);
}

/// The farthest of four cameras around a skid pan.
static bool FilmOnSkidPan(Camera& camera, const FilmedBike& bike)
{
    const std::vector<SkidCamera>& places = cameraSets->skid;
    if (places.empty() || !bike.bike.cursor.inSkidpan)
        return false;
    auto& track = camera.track;
    const auto distanceTo = [&](int number)
    { return Vec3Length(bike.position - places[size_t(number)].position); };
    for (int i = 0; i < int(places.size()); ++i)
        if (distanceTo(i) > 1.1f * distanceTo(track.skidNode))
        {
            track.skidNode = i;
            camera.cut = true;
        }
    const SkidCamera& place = places[size_t(track.skidNode)];
    const GPBike& body = bike.bike.physics->body;
    camera.position = place.position;
    camera.focus = body.position + body.linearVelocity * (cameraSettings.aimLead / 60);
    camera.focusValid = true;
    camera.forward = Vec3Normalise(camera.focus - camera.position);
    camera.up = worldUp;
    ZoomAtRandom(camera, 5);
    const float distance = std::max(Vec3Length(camera.focus - camera.position), 0.1f);
    const float wanted = track.zoomSize > 0
                             ? std::min(std::atan(float(track.zoomSize) / distance), place.viewAngle)
                             : std::atan(std::tan(place.viewAngle) * place.lookDistance / distance);
    camera.fov = camera.cut ? wanted : Blend(camera.fov, wanted, 0.05f);
    return true;
}

void Camera::SolveTrackside(const FilmedBike& bike)
{
    if (!FilmOnSkidPan(*this, bike))
        FilmFromNode(*this, bike, cameraSets->trackside, trackNode, false,
                     MinTracksideFov(race->track.data.index));
}

void Camera::SolveTolm(const FilmedBike& bike)
{
    if (!FilmOnSkidPan(*this, bike))
        FilmFromNode(*this, bike, cameraSets->tolm, tolmNode, initCheats[Cheat::ReverseTrack],
                     MinTolmFov(race->track.data.index));
}

void Camera::SolveOrvel()
{
    static uint64_t random = 925475;
    const std::vector<FixedShot>& shots = cameraSets->shots;
    if (shots.empty())
        return;
    if (cut)
    {
        random += uint64_t(int64_t(StepCounter));
        track.shot = NextRandom(random) % int(shots.size());
    }
    const FixedShot& shot = shots[size_t(track.shot)];
    position = shot.position;
    forward = shot.direction;
    up = shot.up;
    fov = shot.fov * (race->track.data.type == GameType::Extreme ? 2.0f : 1.0f);
}

// From the air

static Vector3 CatmullRom(const Vector3& a, const Vector3& b, const Vector3& c, const Vector3& d, float t)
{
    return (b * 2 + (c - a) * t + (a * 2 - b * 5 + c * 4 - d) * (t * t) +
            (b * 3 - a - c * 3 + d) * (t * t * t)) *
           0.5f;
}

/// The hand that holds the camera; the same in all views.
static void Wobble(Camera& camera)
{
    static uint64_t random = 925475;
    static float targets[2], velocities[2];
    const HelicopterSettings& settings = cameraSettings.helicopter;
    if (race->ticks % 16 == 0)
        for (float& target : targets)
            target = (float(NextRandom(random)) / 2147483648.0f - 0.5f) * settings.wobbleSpan;
    float* const offsets[2] = {&camera.helicopter.wobbleYaw, &camera.helicopter.wobblePitch};
    for (int axis = 0; axis < 2; ++axis)
    {
        const float step =
            std::clamp<float>(targets[axis] - *offsets[axis], -settings.wobbleStep, settings.wobbleStep);
        *offsets[axis] += step + velocities[axis];
        velocities[axis] = settings.keptWobble * (step + velocities[axis]);
    }
    const Vector3 side = Vec3Normalise(Cross(camera.forward, camera.up)), above = Cross(side, camera.forward);
    camera.forward = Vec3Normalise(camera.forward + side * *offsets[0] + above * *offsets[1]);
}

/// The roll returns gradually to level.
static Vector3 LevelOut(const Vector3& up, const Vector3& forward)
{
    const Vector3 now = SquareTo(up, forward), level = SquareTo(worldUp, forward), side = Cross(forward, now);
    return Vec3Normalise(now + side * (Dot(side, level) / cameraSettings.helicopter.upDamping));
}

/// The part of its flight where the helicopter is, with the points before and after it.
struct FlightLeg
{
    const FlightPoint &before, &from, &to, &after;
    float t = 0; ///< share of the way

    Vector3 Position() const
    {
        return CatmullRom(before.position, from.position, to.position, after.position, t);
    }
    /// Half the height that it shows of the place looked at, metres.
    float Size() const
    {
        const auto size = [](const FlightPoint& point)
        { return std::tan(point.viewAngle) * point.lookDistance; };
        return Blend(size(from), size(to), t);
    }
    bool ForcesMode() const { return (from.flags | to.flags) & CameraNode::ForcesMode; }
};

static FlightLeg FindLeg(const std::vector<FlightPoint>& points, LapPlace place)
{
    const auto passed = [&](const FlightPoint& point) { return int(LapPlace(place - point.lookPlace)); };
    const auto last =
        std::min_element(points.begin(), points.end(),
                         [&](const FlightPoint& a, const FlightPoint& b) { return passed(a) < passed(b); });
    const int count = int(points.size()), way = renderCheats[Cheat::ReverseTrack] ? count - 1 : 1;
    const auto at = [&](int steps) -> const FlightPoint&
    { return points[size_t((int(last - points.begin()) + steps * way) % count)]; };
    const int span = LapPlace(at(1).lookPlace - last->lookPlace);
    return {at(count - 1), *last, at(1), at(2), span == 0 ? 1 : float(passed(*last)) / float(span)};
}

/// Flies along the lap with the bike. It needs a while to catch up with one that was put elsewhere.
static void FlyAlong(Camera& camera, LapPlace bike)
{
    auto& helicopter = camera.helicopter;
    if (camera.cut)
    {
        camera.track = {.zoomTime = race->ticks};
        helicopter = {.place = bike};
        return;
    }
    helicopter.step =
        std::clamp(DistancePast(bike, helicopter.place), helicopter.step - 1, helicopter.step + 1);
    helicopter.place = LapPlace(helicopter.place + helicopter.step);
}

static Vector3 FlyTowards(const Vector3& goal, const Vector3& position)
{
    const HelicopterSettings& settings = cameraSettings.helicopter;
    const Vector3 way = goal - position;
    const float length = Vec3Length(way);
    return length == 0
               ? goal
               : position + way * (std::min(length * settings.smoothness, float(settings.maxMove)) / length);
}

/// Closer by chance, and closer to bikes that have left the road.
static float WantedFov(const Camera& camera, const FlightLeg& leg, float across)
{
    const HelicopterSettings& settings = cameraSettings.helicopter;
    float zoom = 1;
    if (camera.track.zoomSize != 0)
        zoom = float(camera.track.zoomSize) / float(settings.minZoom + cameraSettings.trackside.zoomMask);
    if (const float off = std::fabs(across) - 1; off > 0)
        zoom = std::min(zoom, 1 - Blend(leg.from.offTrackNarrowing, leg.to.offTrackNarrowing, leg.t) *
                                      std::min(off / settings.offTrackRange, 1.0f));
    return zoom * std::atan(leg.Size() / std::max(Vec3Length(camera.focus - camera.position), 0.1f));
}

void Camera::SolveHeli(const FilmedBike& bike)
{
    if (FilmOnSkidPan(*this, bike) || cameraSets->flight.empty())
        return;
    const bool wasCut = cut;
    cut |= std::exchange(helicopter.handsOver, false);
    FlyAlong(*this, bike.bike.cursor.place);
    const FlightLeg leg = FindLeg(cameraSets->flight, helicopter.place);
    if (leg.ForcesMode())
    {
        helicopter.handsOver = cut = true;
        SolveMounted(bike, 5);
        cut = wasCut;
        return;
    }
    position = cut ? leg.Position() : FlyTowards(leg.Position(), position);
    focus = bike.bike.physics->body.position;
    focusValid = true;
    SteerTowards(*this, focus, cameraSettings.helicopter.steering);
    up = cut ? SquareTo(worldUp, forward) : LevelOut(up, forward);
    if (!cut)
        Wobble(*this);

    ZoomAtRandom(*this, cameraSettings.helicopter.minZoom);
    const float wanted = WantedFov(*this, leg, bike.bike.cursor.across);
    fov = cut ? wanted : Blend(fov, wanted, cameraSettings.helicopter.zoomRate);
    cut = wasCut;
}
