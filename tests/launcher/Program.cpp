// The launcher as a program of its own.

#include "Desk.h"
#include "core/Locks.h"
#include "platform/Process.h"

#include <fcntl.h>

class LauncherProgram : public Desk
{
protected:
    LauncherProgram()
    {
        setenv("XDG_RUNTIME_DIR", base.c_str(), 1);
        std::filesystem::copy(std::filesystem::path(std::getenv("BUILD_DIR")) / "game/launcher",
                              base / "launcher");
    }

    pid_t Start(bool hasDisplay = true) const
    {
        const pid_t process = fork();
        if (process != 0)
            return process;
        if (!hasDisplay)
            unsetenv("DISPLAY");
        dup2(open((base / "said").c_str(), O_CREAT | O_WRONLY, 0600), 2);
        execl((base / "launcher").c_str(), "launcher", nullptr);
        _exit(127);
    }
    static int ExitCode(pid_t process)
    {
        int status = 0;
        waitpid(process, &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    /// A window that a player sees; 0 without one.
    static Window VisibleWindow()
    {
        Window root, parent, *children = nullptr, found = 0;
        unsigned count = 0;
        XQueryTree(fl_display, DefaultRootWindow(fl_display), &root, &parent, &children, &count);
        for (unsigned i = 0; i < count; ++i)
        {
            XWindowAttributes attributes;
            XGetWindowAttributes(fl_display, children[i], &attributes);
            if (attributes.map_state == IsViewable)
                found = children[i];
        }
        XFree(children);
        return found;
    }
};

TEST_F(LauncherProgram, StartsTheGameOnceAndLetsItHaveTheLock)
{
    const std::string lock = base.string() + '/' + launcherLockName + '-' + std::to_string(getuid());
    Write("tarvex", "#!/bin/sh\ncd \"$(dirname \"$0\")\"\nflock -n " + lock +
                        " echo alone > played.new\nmv played.new played\n");
    std::filesystem::permissions(base / "tarvex", std::filesystem::perms::owner_all);
    const pid_t launcher = Start();
    ASSERT_TRUE(WaitUntil([] { return VisibleWindow() != 0; }));
    EXPECT_EQ(ExitCode(Start()), 0) << "a second one goes without a word";
    EXPECT_EQ(Read("said"), "");

    Press(XK_Return, VisibleWindow());
    EXPECT_EQ(ExitCode(launcher), 0);
    EXPECT_TRUE(WaitUntil([&] { return Exists("played"); }));
    EXPECT_EQ(Read("played"), "alone\n");
    EXPECT_EQ(Exists("tarvex.cfg"), !HasGraphicsCard());
}

TEST_F(LauncherProgram, SaysThatThereIsNoDisplay)
{
    EXPECT_EQ(ExitCode(Start(false)), 1);
    EXPECT_NE(Read("said").find("display"), std::string::npos);
}
