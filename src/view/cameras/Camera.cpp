#include "view/cameras/Camera.h"

#include "core/Cheats.h"
#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/Transforms.h"
#include "view/effects/TrackAir.h"

#include <algorithm>

IntTweakVariable drawDistance{"track/draw_dist", 100, 0, 100};

std::vector<Camera> cameras;

void CreateCameras()
{
    cameras.clear();
    const auto add = [](RaceBike* target)
    {
        Camera& camera = cameras.emplace_back();
        camera.viewIndex = int(cameras.size()) - 1;
        camera.target = target;
    };
    for (int player = 0; player < maxLocalPlayers; ++player)
        if (RaceBike* const bike = race->FindPlayer(player))
            add(bike);
    if (cameras.empty())
        add(race->bikes.empty() ? nullptr : race->bikes[0].get());
    OnScopeEnd([](void*) { cameras.clear(); }, nullptr);
}

static void FollowFromBehind(Camera& camera)
{
    const BikePose& bike = camera.target->pose;
    const Vector3 ahead = Vec3Normalise({bike.heading.x, 0, bike.heading.z});
    const Vector3 eye = bike.position - ahead * 4.6f + Vector3{0, 1.75f, 0};
    const Vector3 focus = bike.position + ahead * 4 + Vector3{0, 0.9f, 0};
    camera.position = camera.cut ? eye : camera.position + (eye - camera.position) * 0.25f;
    camera.forward = Vec3Normalise(focus - camera.position);
    camera.up = Vec3Normalise(Vector3{0, 1, 0} - camera.forward * camera.forward.y);
}

void UpdateCameras(bool still)
{
    for (Camera& camera : cameras)
    {
        if (!camera.target || still)
            continue;
        const Vector3 position = camera.position, forward = camera.forward;
        FollowFromBehind(camera);
        camera.positionDelta = camera.cut ? Vector3{} : camera.position - position;
        camera.forwardDelta = camera.cut ? Vector3{} : camera.forward - forward;
        camera.cut = false;
    }
}

void ApplyCamera(const Camera& camera)
{
    const auto [x, y, width, height] = camera.viewport;
    SetViewportRect(x, y, width, height);
    const auto [near, far] = GetClipRange(camera);
    SetPerspectiveProjection(camera.fov, camera.aspect, initCheats[Cheat::MirrorTrack], near, far);
    SetCameraView(camera.position, camera.position + camera.forward * 10, camera.up);
}
