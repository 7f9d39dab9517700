#include "view/effects/FxAmortizer.h"

#include "render/SceneSettings.h"
#include "view/TrackSettings.h"

#include <algorithm>
#include <numbers>
#include <utility>

/// A line of a settings file may bring a range of its own, and let `skipFrames` be 0.
static bool IsDue(int frame, int skipFrames)
{
    return frame % std::max(skipFrames, 1) == 0;
}

bool CheckCameraDiscontinuity(CameraSnapshot& snapshot, const CameraSnapshot& camera)
{
    const CameraSnapshot before = std::exchange(snapshot, camera);
    const Vector3 way = camera.position - before.position;
    return Dot(way, way) > scene.frameSkipper.placeJump ||
           Dot(before.forward, camera.forward) < scene.frameSkipper.directionJump ||
           Dot(before.up, camera.up) < scene.frameSkipper.directionJump;
}

bool FxAmortizer::CanSkipParticleFrame(const CameraSnapshot& camera)
{
    const bool jumped = CheckCameraDiscontinuity(particleSnapshot, camera);
    const bool forced = std::exchange(forceParticles, false);
    const bool isDue = !scene.frameSkipper.enable || forced || IsDue(frameCounter, particleView.skipFrames);
    return !jumped && !isDue;
}

bool FxAmortizer::CanSkipDetailBlur(const CameraSnapshot& camera, float angle, float strength)
{
    constexpr float pi = std::numbers::pi_v<float>;
    float turn = std::exchange(previousAngle, angle) - angle;
    if (turn < -pi)
        turn += 2 * pi;
    else if (turn > pi)
        turn -= 2 * pi;
    const float drop = std::exchange(previousStrength, strength) - strength;

    const bool jumped = CheckCameraDiscontinuity(blurSnapshot, camera);
    const bool changed =
        jumped || turn * strength > scene.frameSkipper.detailAngle || drop > scene.frameSkipper.detailAmount;
    const bool forced = std::exchange(forceDetailBlur, false);
    detailBlurInvalid |= changed || forced;
    const bool isDue =
        !scene.frameSkipper.enable || forced || IsDue(frameCounter + 1, scene.detailBlur.skipFrames);
    return !changed && !isDue;
}
