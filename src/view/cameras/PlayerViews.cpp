#include "view/cameras/PlayerViews.h"

#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "race/bike/RaceBikeTweaks.h"
#include "race/lessons/Lessons.h"
#include "view/cameras/Camera.h"
#include "view/cameras/CameraSettings.h"

#include <algorithm>
#include <optional>
#include <utility>

/// The start is over, and the players have their own views back.
static bool areRestored = false;
static int64_t lastClock = 0;

/// What the first view showed before the replay.
struct ViewBeforeReplay
{
    RaceBike* target = nullptr;
    int mode = CameraChase;
};
static std::optional<ViewBeforeReplay> before;

void ResetViews()
{
    areRestored = false;
    before.reset();
    ResetCamerasToStart();
}

/// First the guide shows how it is done.
static void FollowGuide(Camera& camera, const Tutorial& lesson)
{
    const bool guideRides = lesson.phase == Tutorial::Phase::Demonstration;
    if (guideRides)
        camera.SetMode(CameraChaseFar);
    if (guideRides || lesson.phase == Tutorial::Phase::Handover || lesson.phase == Tutorial::Phase::Lesson)
        camera.target = guideRides ? &lesson.GetGuide() : &lesson.GetRider();
}

void Camera::RestoreMode()
{
    SetMode(CameraTolm);
    auto& automatic = cameraSettings.automatic;
    automatic.camera.SetValidated(false);
    automatic.bike.SetValidated(true);
    cameraSettings.mountsChange.SetValidated(false);
    keptMode = -1;
    if (race->school && race->school->lesson)
        FollowGuide(*this, *race->school->lesson);
    if (!target || !target->IsLocalPlayer())
        return;
    automatic.bike.SetValidated(false); // players see their own ride, in a saved replay too
    if (race->replay.isPlaying)
        return;
    const int player = target->data.LocalPlayer();
    SetMode(player < 0 ? int(CameraChaseNear)
                       : std::clamp<int>(playerGameData[size_t(player)].cameraType, 0, CameraModeCount - 1));
}

/// Over to another view in a short dissolve.
static void Show(Camera& camera, int mode)
{
    camera.requestedMode = mode;
    camera.blurFloor = 255;
}
static void ShowTemporarily(Camera& camera, int mode)
{
    if (camera.keptMode < 0)
        camera.keptMode = camera.mode;
    Show(camera, mode);
}

/// Whoever lies on the road is filmed from its edge. False while riding.
static bool ShowFall(Camera& camera)
{
    if (camera.target->pose.crashTimer <= raceBikeTweaks.crashCameraDelay)
        return false;
    if (camera.mode != CameraCrash)
        ShowTemporarily(camera, CameraCrash);
    return true;
}

/// After the finish a session's players may see a leader who rides on another machine.
static void FollowOther(Camera& camera)
{
    if (!firstCameraAlone && (camera.IsMounted() || camera.keptMode >= 0) && !ShowFall(camera) &&
        camera.keptMode >= 0)
        Show(camera, std::exchange(camera.keptMode, -1));
}

/// The race is over for the player: the leader is shown, or the track while others qualify.
static void ShowFinish(Camera& camera)
{
    const bool qualifies = raceSettings.scoring == Scoring::Qualify;
    const auto leader =
        std::ranges::find_if(race->order, [](const RaceBike* bike) { return bike->entry.IsPerson(); });
    if (leader != race->order.end())
        camera.pendingTarget = *leader;
    camera.keptMode = -1;
    Show(camera, qualifies ? CameraOrvel : CameraMounted1);
}

static void FollowPlayer(Camera& camera)
{
    const RaceBike& bike = *camera.target;
    const Input& controls = bike.controls;
    const bool looksBack = controls.buttons & ButtonGlanceBack;
    const auto fromBike = [](int mode)
    { return mode == CameraCockpit || mode == CameraLeaned || mode == CameraFrontWheel; };
    if (ShowFall(camera))
        return;
    if (looksBack)
    {
        const int back = fromBike(camera.mode) || fromBike(camera.keptMode) ? CameraRearWheel : CameraRear;
        if (camera.mode != back && (camera.keptMode >= 0 || controls.pressed & ButtonGlanceBack))
            ShowTemporarily(camera, back);
    }
    else if (camera.keptMode >= 0)
        Show(camera, std::exchange(camera.keptMode, -1));
    else if (controls.pressed & ButtonView)
    {
        camera.CycleViewMode();
        camera.blurFloor = 255;
        if (const int player = bike.data.LocalPlayer(); player >= 0)
            playerGameData[size_t(player)].cameraType.SetClamped(camera.requestedMode);
    }
}

/// A replay begins as television shows it, with the player; whoever watches goes on to other riders.
static void FollowReplay(Camera& camera)
{
    const bool plays = race->replay.isPlaying;
    if (plays == before.has_value())
        return;
    auto& automatic = cameraSettings.automatic;
    if (automatic.filter)
        ResetRenderEffectCheats();
    for (BoolTweakVariable* const which : {&automatic.camera, &automatic.bike, &automatic.filter})
        which->SetValidated(false);
    if (plays)
    {
        before = {camera.target, camera.keptMode >= 0 ? camera.keptMode : camera.mode};
        const auto isPlayers = [](const auto& bike) { return bike->data.LocalPlayer() >= 0; };
        if (const auto own = std::ranges::find_if(race->bikes, isPlayers); own != race->bikes.end())
            camera.target = own->get();
        camera.SetMode(CameraTolm);
    }
    else
    {
        camera.target = before->target;
        camera.SetMode(before->mode);
        before.reset();
    }
    camera.keptMode = camera.requestedMode = -1;
}

/// A replay jumps when it is wound on or back.
static void CutWhenTimeJumps()
{
    const int64_t way = int64_t(race->clock) - lastClock;
    if (way < 0 || way > 1)
        CutAllCameras();
    lastClock = race->clock;
}

/// Whoever joins a session's race late gets a bike a moment after arriving.
static bool WaitsForBike()
{
    return race->isShared &&
           std::ranges::any_of(race->bikes, [](const auto& bike)
                               { return bike->data.LocalPlayer() >= 0 && !bike->IsLocalPlayer(); });
}

void ChooseViews()
{
    const StartStep step = race->start.step;
    CutWhenTimeJumps();
    if (!cameras.empty())
        FollowReplay(cameras[0]);
    // The players of a session see the track until they begin to qualify.
    const bool beginsLater = race->isShared && raceSettings.scoring == Scoring::Qualify;
    if (!areRestored && step >= StartStep::Lights && !beginsLater && !WaitsForBike())
    {
        areRestored = true;
        RestoreCameraModes();
    }
    for (const auto& bike : race->bikes)
        if (bike->pose.crashStarted && !cameras.empty())
            cameras[0].director.nextBike = bike->index; // where something happens
    for (Camera& camera : cameras)
    {
        if (!camera.target || race->replay.isPlaying)
            continue;
        if (!camera.target->IsLocalPlayer())
            FollowOther(camera);
        else if (!camera.target->HasFinished())
        {
            if (step >= StartStep::Lights && !race->handsOff)
                FollowPlayer(camera);
        }
        else if (camera.mode != CameraOrvel && !camera.target->wantsRecovery && !firstCameraAlone &&
                 !ShowFall(camera) && !camera.IsMounted())
            ShowFinish(camera);
    }
}
