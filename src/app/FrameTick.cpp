#include "app/FrameTick.h"

#include "app/Presence.h"
#include "core/GameState.h"
#include "core/Random.h"
#include "core/TweakVariables.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "platform/Clock.h"
#include "race/Race.h"
#include "render/Device.h"
#include "view/cameras/Camera.h"
#include "view/effects/FxAmortizer.h"
#include "view/sounds/RaceSounds.h"

#include <algorithm>

static BoolTweakVariable runGo{"run/go", true};
static IntTweakVariable runStep{"run/step", 0, 0, 10000}; ///< single steps still to run while run/go is off
static IntTweakVariable runGrab{"run/grab", 0, 0, 1000};  ///< frames still to step and save as pictures
constexpr float slowest = 0.01f, fastest = 10;
static FloatTweakVariable runSpeed{"run/speed", 1.0f, slowest, fastest};
static BoolTweakVariable runBreak{"run/break", false}; ///< does nothing, but settings files may name it

constexpr int stepsPerSecond = 60;
constexpr int maxSteps = 6;

static int64_t nextStepTime = platform::Ticks();

void RestartFrameSchedule(int64_t now)
{
    nextStepTime = now;
}

/// One step of the running state; false when this frame must not step again.
static bool RunStep()
{
    ++StepCounter;
    LastUpdatedDraw = CurrentDraw;
    DeviceFlags &= ~PictureUnchanged;
    CurrentUpdate();
    UpdateNetwork(CurrentPeerState());

    if (runStep != 0)
        runStep.SetClamped(runStep - 1);
    else if (runGrab != 0)
    {
        runGrab.SetClamped(runGrab - 1);
        RequestScreenshot();
        return false; // one picture for each step, however long it takes
    }
    return true;
}

/// What a mouse does in menus, and before the start, would steer the bike into the next wall.
static void CentreIdleMice()
{
    if (!race || !race->IsUnderWay() || race->handsOff || race->clock < 0)
        for (PCJoystickInput& input : PlayerInputs)
            input.CentreMouse();
}

void RunDueSteps(int64_t now)
{
    // A settings line may have widened its range.
    const float speed = std::clamp<float>(runSpeed, slowest, fastest);
    const int64_t ticksPerStep = int32_t(float(platform::TicksPerSecond) / stepsPerSecond / speed);
    if (const int64_t lost = (now - nextStepTime) / ticksPerStep - maxSteps; lost > 0)
    {
        nextStepTime = now - maxSteps * ticksPerStep;
        CountLostSteps(int(std::min<int64_t>(lost, stepsPerSecond * 60)));
    }

    // A step that loads a mode restarts the schedule, perhaps long before `now`.
    int left = maxSteps;
    for (bool more = true; more && left > 0 && nextStepTime < now; nextStepTime += ticksPerStep, --left)
    {
        PollInput();
        CentreIdleMice();
        if (CurrentUpdate && (runGo || runStep != 0 || runGrab != 0))
            more = RunStep();
        else if (GetGameStateFlags() & InRace)
            UpdatePausedCameras(); // whoever stopped the race wants to look around
        UpdateSound(GetSoundScene());
        if (FocusLossCountdown > 0)
            --FocusLossCountdown;
    }
}

void FrameTick()
{
    globalRandomState += int64_t(StepCounter);
    PresentFrame(); // the card has had time to finish it; after the wait it would be late
    platform::SleepUntil(nextStepTime + 1);
    RunDueSteps(platform::Ticks());
    const int32_t drawnBefore = FrameCounter;
    BeginRenderFrame(!runGo);
    if (FrameCounter != drawnBefore)
        FxAmortizer::Instance().CountFrame();
}
