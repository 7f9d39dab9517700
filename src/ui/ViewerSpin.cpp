#include "ui/ViewerSpin.h"

#include "input/PlayerInput.h"
#include "ui/Screen.h"

#include <algorithm>
#include <cstdlib>

constexpr float damping = 0.85f;

static void FollowStick(ViewerSpin& v, const Input& input, bool allowZoom)
{
    if (input.stick2X != 0)
    {
        v.idleSteps = v.idleReset;
        v.spinSpeed = float(input.stick2X) / 16384 * 10;
    }
    constexpr int deadZone = 64;
    if (allowZoom && std::abs(int(input.stick2Y)) > deadZone)
    {
        v.idleSteps = v.idleReset;
        v.zoomSpeed = (input.stick2Y > 0 ? 3.0f : -3.0f) / 256;
    }
}

void ApplyViewerStickInput(ViewerSpin& v, int pad, bool allowZoom)
{
    for (int i = 0; i < InputCount; ++i)
        if (IsHeard(i, pad))
            FollowStick(v, PlayerInputs[size_t(i)], allowZoom);
    v.spinSpeed *= damping;
    v.zoomSpeed *= damping;
    const int idle = v.idleSteps++;
    if (idle > v.idleThreshold && v.spinSpeed < v.autoSpin)
        v.spinSpeed = v.autoSpin / float(std::max(v.rampSteps, 1)) *
                      float(std::min(idle + 1 - v.idleThreshold, v.rampSteps));
    v.stepsSinceInput = 0;
}

void UpdateViewerSpin(ViewerSpin& v)
{
    constexpr float farthest = 0.25f;
    v.angle += v.spinSpeed;
    v.zoom += 4 * (v.zoomSpeed >= 0 ? farthest - v.zoom : v.zoom) * v.zoomSpeed;
    v.fade = v.fadingIn ? 1 - (1 - v.fade) * damping : v.fade * damping;
    if (v.stepsSinceInput++ > 10)
    {
        v.spinSpeed *= damping;
        v.zoomSpeed *= damping;
    }
}
