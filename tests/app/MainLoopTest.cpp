// The main loop with a window whose events the test makes up.

#include "PictureTest.h"
#include "sound/Listening.h"

#include "app/MainLoop.h"
#include "input/KeyRing.h"
#include "net/NetGame.h"
#include "platform/Keys.h"

#include <SDL.h>

#include <chrono>
#include <csignal>
#include <ctime>
#include <thread>

class MainLoopTest : public PictureTest
{
protected:
    MainLoopTest()
    {
        SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT);
        SetWindowActive(true);
        CurrentUpdate = []
        {
            if (++updates >= patience)
                platform::RequestClose();
        };
        CurrentDraw = LastUpdatedDraw = [] {};
        updates = 0;
        patience = 1;
    }
    ~MainLoopTest() override
    {
        SetWindowActive(true);
        CurrentUpdate = CurrentDraw = LastUpdatedDraw = nullptr;
    }

    static void PushKey(int key, bool alt)
    {
        SDL_Event event{};
        event.type = SDL_KEYDOWN;
        event.key.keysym.scancode = SDL_Scancode(key);
        event.key.keysym.mod = alt ? KMOD_LALT : KMOD_NONE;
        SDL_PushEvent(&event);
    }
    static void PushWindowEvent(SDL_WindowEventID id)
    {
        SDL_Event event{};
        event.type = SDL_WINDOWEVENT;
        event.window.event = uint8_t(id);
        SDL_PushEvent(&event);
    }
    /// Runs an action on another thread, while the main loop runs.
    static std::jthread Later(void (*action)())
    {
        return std::jthread(
            [action]
            {
                std::this_thread::sleep_for(std::chrono::milliseconds(300));
                action();
            });
    }

    static inline int updates, patience; ///< when nothing else ends the loop, this many updates do
};

TEST_F(MainLoopTest, EndsWithTheWindow)
{
    const std::pair<const char*, void (*)()> endings[] = {
        {"the close button", platform::RequestClose},
        {"Alt+F4", [] { PushKey(platform::KeyF4, true); }},
        {"a termination signal", [] { std::raise(SIGTERM); }},
    };
    patience = 20;
    for (const auto& [what, end] : endings)
    {
        updates = 0;
        end();
        RunMainLoop();
        EXPECT_LT(updates, patience) << what;
    }
    PushKey(platform::KeyF4, false);
    RunMainLoop();
    EXPECT_GE(updates, patience) << "F4 alone is a key like any other";

    const auto handler = std::signal(SIGHUP, SIG_IGN);
    std::signal(SIGHUP, handler);
    updates = 0;
    std::raise(SIGHUP);
    RunMainLoop();
    EXPECT_EQ(updates < patience, handler != SIG_IGN) << "with its terminal, unless it runs under nohup";
}

TEST_F(MainLoopTest, RestsWithoutTheFocus)
{
    PushKey(platform::KeyA, false);
    PushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
    PushWindowEvent(SDL_WINDOWEVENT_EXPOSED);
    const int frames = FrameCounter;
    const std::jthread ending = Later(platform::RequestClose);
    const std::clock_t busy = std::clock();
    RunMainLoop();
    EXPECT_LT(double(std::clock() - busy) / CLOCKS_PER_SEC, 0.15) << "of 0.3 s";
    EXPECT_EQ(updates, 0);
    EXPECT_EQ(FrameCounter, frames + 1) << "what another window has covered is shown again";
    EXPECT_FALSE(IsKeyDown('A'));
    EXPECT_EQ(FocusLossCountdown, 15);
}

TEST_F(Listening, AnotherWindowIsNotDisturbed)
{
    for (const bool active : {false, true})
    {
        SetWindowActive(active);
        PlaySound(Sample::MenuPage);
        Hear(1); // it fades
        EXPECT_EQ(Peak(Hear(2)) > 0, active);
    }
}

TEST_F(MainLoopTest, GoesOnWithoutTheFocusWhileOthersPlay)
{
    HostSession(Session::Kind::Lan, 0);
    dx.retracesync = true;
    SetWindowActive(true);
    EXPECT_EQ(SDL_GL_GetSwapInterval(), 1);
    SetWindowActive(false);
    EXPECT_EQ(SDL_GL_GetSwapInterval(), 0) << "a hidden window would wait for a second with every picture";
    dx.retracesync = false;
    patience = 20;
    const std::jthread ending = Later(platform::RequestClose);
    RunMainLoop();
    LeaveSession();
    EXPECT_GT(updates, 5);
}

TEST_F(MainLoopTest, DoesNotCatchUpAfterAPause)
{
    PushWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
    const std::jthread returning = Later([] { PushWindowEvent(SDL_WINDOWEVENT_FOCUS_GAINED); });
    RunMainLoop();
    EXPECT_GE(updates, 1);
    EXPECT_LT(updates, 6);
}
