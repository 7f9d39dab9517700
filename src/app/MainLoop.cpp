#include "app/MainLoop.h"

#include "app/FrameTick.h"
#include "core/GameState.h"
#include "files/Channels.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Clock.h"
#include "platform/Window.h"
#include "render/Device.h"
#include "render/DisplaySettings.h"

/// How long a resting game sleeps before it looks after the network.
constexpr int restMilliseconds = 100;

void SetWindowActive(bool active)
{
    if (active)
        RestartFrameSchedule(platform::Ticks());
    else
    {
        ClearAllInput();
        FocusLossCountdown = 15;
    }
    ActiveFlag = active;
}

/// The arrow shows over the window only, and not while a mouse button is held.
static void UpdateCursor(int heldButtons)
{
    platform::ShowCursor(currentMode.windowed && heldButtons == 0);
}

/// False when the window is to be closed.
static bool HandleEvent(const platform::Event& event)
{
    using Kind = platform::Event::Kind;
    constexpr int f4 = 61; // USB usage code
    switch (event.kind)
    {
    case Kind::Close:
        return false;
    case Kind::FocusGained:
    case Kind::FocusLost:
        SetWindowActive(event.kind == Kind::FocusGained);
        return true;
    case Kind::Expose:
        BeginRenderFrame(true);
        return true;
    case Kind::Key:
        if (event.down && event.alt && event.key == f4)
            return false;
        [[fallthrough]];
    default:
        HandleInputEvent(event);
        if (event.kind == Kind::MouseButton)
            UpdateCursor(mouseState.buttons);
        return true;
    }
}

void RunMainLoop()
{
    for (;;)
    {
        platform::Event event;
        if (ActiveFlag ? platform::PollEvent(event) : platform::WaitEvent(event, restMilliseconds))
        {
            if (!HandleEvent(event))
                return;
        }
        else if (ActiveFlag)
            FrameTick();
        ReportErrorsOfOtherThreads();
    }
}
