#include "app/MainLoop.h"

#include "app/FrameTick.h"
#include "app/Presence.h"
#include "core/GameState.h"
#include "files/Channels.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "platform/Clock.h"
#include "platform/Graphics.h"
#include "platform/Keys.h"
#include "platform/Window.h"
#include "render/Device.h"
#include "render/DisplaySettings.h"
#include "sound/Sound.h"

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
    SetSoundActive(active);
    platform::WaitForScreen(active && dx.retracesync); // a network race goes on while its window is hidden
}

/// The mouse pointer shows only over a window, and not while the mouse is being used.
static void UpdateCursor()
{
    platform::ShowCursor(currentMode.windowed && mouseState.buttons == 0 && !mouseState.captured);
}

/// False when the window is to be closed.
static bool HandleEvent(const platform::Event& event)
{
    using Kind = platform::Event::Kind;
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
        if (event.down && event.alt && event.key == platform::KeyF4)
            return false;
        [[fallthrough]];
    default:
        HandleInputEvent(event);
        return true;
    }
}

/// The game rests while its player looks at another window, except in a session with other machines.
static bool IsRunning()
{
    return ActiveFlag || (session && session->active && session->kind == Session::Kind::Lan);
}

void RunMainLoop()
{
    for (;;)
    {
        platform::Event event;
        const bool runs = IsRunning();
        if (runs ? platform::PollEvent(event) : platform::WaitEvent(event, restMilliseconds))
        {
            if (!HandleEvent(event))
                return;
            UpdateCursor();
        }
        else if (runs)
            FrameTick();
        else
            UpdateNetwork(CurrentPeerState());
        ReportErrorsOfOtherThreads();
    }
}
