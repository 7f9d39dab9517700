#include "view/cameras/Camera.h"

#include "core/Cheats.h"
#include "core/Heap.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "race/Race.h"
#include "render/PictureCheats.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/Transforms.h"
#include "ui/Screen.h"
#include "view/cameras/CameraSets.h"
#include "view/cameras/CameraSettings.h"
#include "view/cameras/FilmedBike.h"
#include "view/effects/TrackAir.h"

#include <algorithm>
#include <cmath>
#include <utility>

IntTweakVariable drawDistance{"track/draw_dist", 100, 0, 100};

std::vector<Camera> cameras;
bool firstCameraAlone = false;
static bool cutsAll = false;
static bool wasSideBySide = false;

// A race's cameras

/// Players first, in their order; of two on one pad the one who rides here.
static bool ComesFirst(const RaceBike* a, const RaceBike* b)
{
    const auto place = [](const RaceBike& bike)
    {
        const int player = bike.data.LocalPlayer();
        return std::pair(player < 0 ? maxLocalPlayers : player, !bike.IsLocalPlayer());
    };
    return place(*a) < place(*b);
}

/// No shift by lean unless settings give the views from behind the bike a curve for it.
static void FillChaseCurves()
{
    constexpr float none[10] = {};
    for (ChaseSettings& row : cameraSettings.chase)
        for (FloatTweakListWorker* const curve : {&row.leanPosition, &row.leanTarget})
            if (curve->Count() == 0)
                curve->SetValues(none);
}

/// Each sees the bike of its player.
static void FollowPlayers()
{
    std::vector<RaceBike*> bikes;
    for (const auto& bike : race->bikes)
        bikes.push_back(bike.get());
    std::stable_sort(bikes.begin(), bikes.end(), ComesFirst);
    for (size_t i = 0; i < cameras.size(); ++i)
    {
        cameras[i].target = i < bikes.size() ? bikes[i] : nullptr;
        cameras[i].pendingTarget = nullptr;
    }
}

void CreateRaceCameras()
{
    FillChaseCurves();
    LoadCameraSets(race->track);
    cameras.assign(size_t(viewCount), {});
    firstCameraAlone = false;
    for (size_t i = 0; i < cameras.size(); ++i)
        cameras[i].viewIndex = int(i);
    FollowPlayers();
    OnScopeEnd([](void*) { cameras.clear(); }, nullptr);

    auto& automatic = cameraSettings.automatic;
    automatic.unlockFilters.SetValidated(raceSettings.mode == GameMode::Demo && CountDemoRaces() % 3 == 0);
    automatic.filter.SetValidated(automatic.unlockFilters);
    ResetTolmMinFov();
}

std::span<Camera> ShownCameras()
{
    return std::span(cameras).first(firstCameraAlone ? std::min(cameras.size(), size_t(1)) : cameras.size());
}

void CutAllCameras()
{
    cutsAll = true;
}

void ResetCamerasToStart()
{
    FollowPlayers(); // they may have watched others when the previous race ended
    for (Camera& camera : cameras)
    {
        camera.SetMode(CameraGrid);
        camera.keptMode = camera.requestedMode = -1;
        camera.trackNode = camera.tolmNode = 0;
    }
    CutAllCameras();
}

void RestoreCameraModes()
{
    for (Camera& camera : cameras)
    {
        camera.RestoreMode();
        camera.trackNode = camera.tolmNode = 0;
    }
    CutAllCameras();
}

static void UpdateAll(bool still)
{
    if (const bool isSideBySide = settings.splitSideBySide; isSideBySide != wasSideBySide)
    {
        wasSideBySide = isSideBySide;
        cutsAll = cameras.size() == 2;
    }
    const bool cuts = std::exchange(cutsAll, false);
    for (Camera& camera : cameras)
    {
        camera.cut |= cuts;
        camera.Update(still);
    }
}

void UpdateCameras()
{
    UpdateAll(false);
}
void UpdatePausedCameras()
{
    UpdateAll(true);
}

// One camera's tick

void Camera::Update(bool still)
{
    still |= target && target->held;
    TakeRequests();
    if (target && mode != CameraGrid)
        Direct();
    const bool jumped = target && std::exchange(jumpsSeen, target->jumps) != target->jumps;
    cut |= jumped || (!still && IsNextShotDue());
    blurFloor = std::max(0, blurFloor - 24);

    const bool movesAnyway =
        cameraSettings.debug.isFree || mode == CameraOrvel || mode == CameraFree || mode == CameraOrbit;
    if (target && (!still || movesAnyway || cut))
        Film(FilmedBike(*target));
}

/// Some modes go on to another place by themselves.
bool Camera::IsNextShotDue() const
{
    constexpr int shotTicks = 600;
    return mode == CameraOrvel ? race->ticks != 0 && race->ticks % shotTicks == 0
                               : mode == CameraGrid && race->start.step != grid.step;
}

void Camera::TakeRequests()
{
    if (requestedMode >= 0 && requestedMode != mode)
    {
        cameraSettings.debug.isFree.SetValidated(false);
        SetMode(requestedMode);
    }
    requestedMode = -1;
    if (pendingTarget)
    {
        cut |= pendingTarget != target; // a view that the pit lane interrupted comes back
        target = std::exchange(pendingTarget, nullptr);
        cameraSettings.automatic.bike.SetValidated(false);
    }
}

void Camera::Film(FilmedBike bike)
{
    focusValid = false;
    if (cut)
    {
        // Whatever is smoothed starts from the previous tick.
        bike.position -= bike.move;
        Solve(bike);
        bike.position += bike.move;
        SeedFocus();
        cut = false;
        Solve(bike);
        positionDelta = forwardDelta = {};
        spray = 0;
    }
    else
    {
        const Vector3 oldPosition = position, oldForward = forward;
        Solve(bike);
        positionDelta = position - oldPosition;
        forwardDelta = forward - oldForward;
        spray = std::max(0.0f, std::max(spray, MeasureSpray()) - 0.01f);
    }
    RepairOrientation();
    SeedFocus();
    if (!(fov > 0 && fov < 3))
        fov = 1.15f;
    zoom = std::tan(0.575f) / std::tan(fov / 2);
}

void Camera::Solve(const FilmedBike& bike)
{
    focusOlder = focusPrevious;
    focusPrevious = focus;
    switch (mode)
    {
    case CameraChaseNear:
    case CameraChase:
    case CameraChaseFar:
        return SolveChase(bike);
    case CameraCockpit:
    case CameraLeaned:
        return SolveCockpit(bike);
    case CameraCrash:
        return SolveCrash(bike);
    case CameraTrackside:
        return SolveTrackside(bike);
    case CameraHelicopter:
        return SolveHeli(bike);
    case CameraOrvel:
        return SolveOrvel();
    case CameraTolm:
        return SolveTolm(bike);
    case CameraRear:
        return SolveRear(bike);
    case CameraFrontWheel:
    case CameraRearWheel:
        return SolveWheel(bike, mode == CameraRearWheel);
    case CameraGrid:
        return SolveGrid(bike);
    case CameraFree:
        return SolveFreeDebug();
    case CameraOrbit:
        return SolveOrbitDebug(bike);
    default:
        return SolveMounted(bike, mode - CameraMounted1);
    }
}

void Camera::SeedFocus()
{
    if (!focusValid)
        focus = position + forward * 10;
    focusValid = true;
}

void Camera::RepairOrientation()
{
    const float forwardSquare = Dot(forward, forward), upSquare = Dot(up, up);
    const Vector3 side = Cross(forward, up);
    if (!(forwardSquare >= 0.01f && upSquare >= 0.01f && Dot(side, side) >= 0.0001f))
    {
        forward = {0, 0, 1};
        up = {0, 1, 0};
        return;
    }
    const auto isUnit = [](float square) { return square >= 0.99f && square <= 1.01f; };
    if (!isUnit(forwardSquare) || !isUnit(upSquare))
    {
        forward = Vec3Normalise(forward);
        up = Vec3Normalise(up);
    }
}

// What its movement does to the picture

/// The picture stands or crawls, or a page lies over it: nothing is blurred or shaken then. Whoever watches a
/// replay, or others, sees the road as a rider does.
static bool PictureIsStill()
{
    const bool crawls = race && race->replay.isPlaying && race->replay.pace < ReplayRequest::Play;
    // A question doesn't pause a session, but the picture behind it must not blur either.
    const bool isPaused = (race && race->isPaused) || IsScreenShown(Screen::PausesRace);
    return crawls || isPaused || (IsPageShown() && !firstCameraAlone);
}

int Camera::GetBlurStrength() const
{
    if (!target || PictureIsStill() || !(IsBehindBike() || IsOnBike() || IsAtWheel()))
        return 0;
    const auto& speed = cameraSettings.speed;
    const BikeFeel& feel = target->cameras.feel;
    const float over = Vec3Length(target->pose.frameMove) - feel.blurMinSpeed * speed.blurMinSpeed;
    return int(std::clamp(over * feel.blur * speed.blurMultiplier, 0.0f,
                          std::min(feel.blurMax * float(speed.blurMax), 255.0f)));
}

float Camera::GetShakeAmount() const
{
    if (!target || PictureIsStill())
        return 0;
    const auto& speed = cameraSettings.speed;
    const BikeFeel& feel = target->cameras.feel;
    const float scale = IsBehindBike()            ? feel.chaseShake * speed.chaseShake
                        : IsOnBike()              ? float(speed.cockpitShake)
                        : mode == CameraRearWheel ? float(speed.wheelShake)
                                                  : 0;
    const float over = Vec3Length(target->pose.frameMove) - feel.shakeMinSpeed * speed.shakeMinSpeed;
    return std::clamp(scale * over, 0.0f, feel.shakeMax * speed.shakeMax);
}

float Camera::GetDetailFactor() const
{
    if (mode == CameraFree || PictureIsStill())
        return 0;
    const float pace = 4 * Vec3Length(positionDelta) + 20 * zoom * Vec3Length(forwardDelta) - 0.5f;
    return pace > 0 ? pace * pace : 0;
}

/// How much of the spray from a bike's rear wheel reaches the lens, up to 1.
static float SprayOf(const RaceBike& bike, const Camera& camera)
{
    const BikePose& pose = bike.pose;
    const Vector3 way = FilmedBike(bike).ToWorld(pose.wheelPoints[1]) - camera.position;
    const auto flat = [](const Vector3& v) { return Vec3Normalise({v.x, 0, v.z}); };
    const float near = std::clamp((20 - Vec3Length(way)) / 15, 0.0f, 1.0f);
    const float inView = std::clamp(64 * Dot(flat(way), flat(camera.forward)) - 63, 0.0f, 1.0f);
    const float away = std::clamp(Dot(pose.heading, flat(way)), 0.0f, 1.0f);
    const float speed = std::clamp(bike.physics->body.speed / 4, 0.0f, 1.0f);
    return near * inView * away * speed;
}

float Camera::MeasureSpray() const
{
    if (!scene.dropletsDraw || Weather(raceSettings.weather) != Weather::Rainy || viewCount != 1 ||
        HidesWeather())
        return 0;
    float strongest = 0;
    for (const auto& bike : race->bikes)
    {
        if (!bike->TakesPart() || bike->entry.ghosted || (IsBehindBike() && bike.get() == target))
            continue;
        strongest = std::max(strongest, SprayOf(*bike, *this));
        if (raceSettings.mode == GameMode::TimeTrial)
            break; // whoever else is there rides another lap
    }
    return strongest;
}

// Drawing

ViewportRect LayOutView(int index, int views, bool sideBySide)
{
    const float x = 0.5f * float(index & 1), y = 0.5f * float(index / 2);
    if (views < 2)
        return {0, 0, 1, 1};
    if (views > 2)
        return {x, y, 0.5f, 0.5f};
    return sideBySide ? ViewportRect{x, 0, 0.5f, 1} : ViewportRect{0, x, 1, 0.5f};
}

ViewportRect Camera::LayOut() const
{
    return LayOutView(viewIndex, int(ShownCameras().size()), settings.splitSideBySide);
}

static LightColour TintOf(int mode)
{
    switch (mode)
    {
    case CameraCockpit:
    case CameraLeaned:
        return {0.95f, 1, 1.1f};
    case CameraHelicopter:
        return {0.9f, 0.9f, 1};
    case CameraMounted1:
    case CameraMounted4:
        return {1, 1, 0.9f};
    case CameraMounted3:
    case CameraMounted6:
        return {1, 1, 0.8f};
    case CameraFrontWheel:
    case CameraRearWheel:
        return {0.7f, 0.8f, 1.2f};
    default:
        return {1, 1, 1};
    }
}

void Camera::SetupViewport()
{
    viewport = LayOut();
    if (SketchIsDrawnSmall())
    {
        viewport.width /= 2;
        viewport.height /= 2;
    }
    SetViewportRect(viewport.x, viewport.y, viewport.width, viewport.height);
    aspect = viewport.height / viewport.width / PictureAspect();

    tint = TintOf(mode);
    blur = std::max(GetBlurStrength(), blurFloor);
    if (renderCheats[Cheat::Wireframe])
        blur = std::max(blur, 64);
    AddViewPassRecord() = {.x = viewport.x,
                           .y = viewport.y,
                           .width = viewport.width,
                           .height = viewport.height,
                           .red = tint.red,
                           .green = tint.green,
                           .blue = tint.blue,
                           .blur = blur};
}

static Vector3 Shake(const Vector3& forward, float strength)
{
    static uint64_t random = 0;
    const auto draw = [&] { return (float((NextRandom(random) & 0xFFFF)) / 65536 - 0.5f) * strength; };
    Vector3 shaken = forward;
    for (int axis = 0; axis < 3; ++axis)
        shaken[axis] += draw();
    return Vec3Normalise(shaken);
}

void Camera::ApplyView()
{
    SetupViewport();
    const auto [near, far] = GetClipRange(*this);
    SetPerspectiveProjection(fov, aspect, renderCheats[Cheat::MirrorTrack], near, far);
    const float shake = GetShakeAmount();
    const Camera eye = WithFreeEye(true);
    SetCameraView(eye.position, eye.position + (shake > 0 ? Shake(eye.forward, shake) : eye.forward) * 10,
                  eye.up);
}
