#pragma once
// A fixture for tests that use windows: a display that nobody sees, with a mouse and a keyboard that the test moves.
// Dialogs wait for a player, so the test says beforehand what that player does, one step after the other:
//
//     Do({[] { Click("Configure Game"); }, [] { Press(XK_Escape); }});
//     RunMainDialog(launcher);
//
// With the variable SAVE_PICTURES set, Photograph() saves what the display shows as BUILD/pictures/NAME.ppm.

#include "launcher/Widgets.h"
#include "platform/GraphicsAdapter.h"

#include "TestFolder.h"

#include <FL/Fl.H>
#include <FL/x.H>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <deque>
#include <fstream>
#include <functional>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

class Desk : public TestFolder
{
protected:
    Desk()
    {
        StartDisplay();
        std::filesystem::create_directories(base / "pcdata");
        std::filesystem::copy(std::filesystem::path(std::getenv("BUILD_DIR")) / "game/pcdata/launcher",
                              base / "pcdata/launcher");
        SetUpAppearance(base.string() + "/");
    }
    ~Desk() override
    {
        Fl::remove_timeout(NextStep);
        Fl::remove_timeout(GiveUp);
        steps.clear();
    }

    static void Do(std::deque<std::function<void()>> newSteps)
    {
        Fl::remove_timeout(GiveUp);
        steps = std::move(newSteps);
        Fl::add_timeout(stepTime, NextStep);
    }

    /// The control with a text in the uppermost dialog; null without one.
    static Fl_Widget* Find(const std::string& text)
    {
        Fl_Group* const dialog = Fl::first_window();
        for (int i = 0; dialog && i < dialog->children(); ++i)
        {
            Fl_Widget* const child = dialog->child(i);
            const auto* const button = dynamic_cast<PushButton*>(child);
            const auto* const box = dynamic_cast<TickBox*>(child);
            const bool isLabel = !button && !box && child->label() && child->label() == text;
            if (isLabel || (button && button->text == text) || (box && box->text == text))
                return child;
        }
        return nullptr;
    }
    /// The control after the one with a text, such as the slider after its name.
    static Fl_Widget* Behind(const std::string& text, int steps = 1)
    {
        Fl_Widget* const found = Find(text);
        return found ? found->parent()->child(found->parent()->find(found) + steps) : nullptr;
    }

    /// Moves the mouse there, from 0 at the left to 1 at the right, and clicks.
    static void Click(Fl_Widget* widget, double across = 0.5)
    {
        ASSERT_TRUE(widget) << "nothing to click";
        const Fl_Window& window = *widget->window();
        XTestFakeMotionEvent(fl_display, -1, window.x() + widget->x() + int(across * widget->w()),
                             window.y() + widget->y() + widget->h() / 2, 0);
        XTestFakeButtonEvent(fl_display, 1, True, 0);
        XTestFakeButtonEvent(fl_display, 1, False, 0);
        XSync(fl_display, False);
    }
    static void Click(const std::string& text)
    {
        SCOPED_TRACE(text);
        Click(Find(text));
    }
    static void MoveMouse(int x, int y)
    {
        XTestFakeRelativeMotionEvent(fl_display, x, y, 0);
        XSync(fl_display, False);
    }
    static void Press(KeySym key, int times = 1)
    {
        for (; times > 0; --times)
            Press(key, fl_xid(Fl::first_window()));
    }
    /// There is no desktop that would give the keyboard to the uppermost window.
    static void Press(KeySym key, Window window)
    {
        XSetInputFocus(fl_display, window, RevertToPointerRoot, CurrentTime);
        const KeyCode code = XKeysymToKeycode(fl_display, key);
        XTestFakeKeyEvent(fl_display, code, True, 0);
        XTestFakeKeyEvent(fl_display, code, False, 0);
        XSync(fl_display, False);
    }

    /// False when it takes longer than anybody would wait.
    static bool WaitUntil(const std::function<bool()>& condition)
    {
        for (int tries = 0; tries < 1000; ++tries)
        {
            if (condition())
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return false;
    }

    /// Then the launcher stores nothing by itself.
    static bool HasGraphicsCard() { return !platform::GraphicsAdapters().front().isSoftware; }

    static void Photograph(const std::string& name)
    {
        if (!std::getenv("SAVE_PICTURES"))
            return;
        const auto folder = std::filesystem::path(std::getenv("BUILD_DIR")) / "pictures";
        std::filesystem::create_directories(folder);
        XImage* const image = XGetImage(fl_display, DefaultRootWindow(fl_display), 0, 0, screenWidth,
                                        screenHeight, AllPlanes, ZPixmap);
        std::ofstream file(folder / (name + ".ppm"), std::ios::binary);
        file << "P6 " << screenWidth << ' ' << screenHeight << " 255\n";
        for (int y = 0; y < screenHeight; ++y)
            for (int x = 0; x < screenWidth; ++x)
                for (const int shift : {16, 8, 0})
                    file.put(char(XGetPixel(image, x, y) >> shift));
        XDestroyImage(image);
    }

private:
    static constexpr int screenWidth = 1280, screenHeight = 1024;
    static constexpr double stepTime = 0.03, patience = 5; ///< seconds

    /// One for all tests; it ends with them.
    static void StartDisplay()
    {
        static pid_t server = 0;
        if (server)
            return;
        int number[2];
        ASSERT_EQ(pipe(number), 0);
        server = fork();
        if (server == 0)
        {
            prctl(PR_SET_PDEATHSIG, SIGTERM); // even when the test is stopped
            dup2(number[1], 3);
            freopen("/dev/null", "w", stderr);
            execlp("Xvfb", "Xvfb", "-displayfd", "3", "-screen", "0", "1280x1024x24", "-nolisten", "tcp",
                   nullptr);
            _exit(1);
        }
        close(number[1]);
        std::string name = ":";
        for (char c = 0; read(number[0], &c, 1) == 1 && c != '\n';)
            name += c;
        close(number[0]);
        ASSERT_GT(name.size(), 1u) << "Xvfb does not start";
        setenv("DISPLAY", name.c_str(), 1);
    }

    static void NextStep(void*)
    {
        // What the last step did comes first.
        if (XPending(fl_display) == 0 && !steps.empty())
        {
            const std::function<void()> step = std::move(steps.front());
            steps.pop_front();
            step();
        }
        Fl::add_timeout(steps.empty() ? patience : stepTime, steps.empty() ? GiveUp : NextStep);
    }

    static void GiveUp(void*)
    {
        ADD_FAILURE() << "a dialog is still open after the last step";
        while (Fl_Window* const window = Fl::first_window())
            window->hide();
    }

    static inline std::deque<std::function<void()>> steps;
};
