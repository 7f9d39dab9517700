// Every dialog, worked with mouse and keys as a player would, and what the files hold afterwards.

#include "launcher/Launcher.h"

#include "Desk.h"
#include "core/Locks.h"
#include "launcher/Texts.h"

class Dialogs : public Desk
{
protected:
    Dialogs() { setenv("XDG_RUNTIME_DIR", base.c_str(), 1); }

    /// Runs the launcher through the steps; they must end it.
    void Run(std::deque<std::function<void()>> steps)
    {
        Launcher launcher;
        launcher.lock.Take(launcherLockName);
        OpenSettings(launcher, base.string() + "/");
        Do(std::move(steps));
        RunMainDialog(launcher);
    }
    static std::function<void()> Clicking(Text text)
    {
        return [text] { Click(LauncherText(text)); };
    }
};

TEST_F(Dialogs, LookWellInAllLanguages)
{
    for (const char* const language : {"7", "9", "10", "12", "16", "17"})
    {
        Write("tarvex.cfg", std::string("dx/adapter = 0\nlanguage = ") + language);
        const auto photograph = [language](const char* name)
        { return [=] { Photograph(std::string("launcher-") + language + "-" + name); }; };
        Run({photograph("main"), Clicking(Text::ConfigureGame), photograph("game"),
             Clicking(Text::AdvancedVideo), photograph("warning"),
             []
             {
                 if (Find(LauncherText(Text::Ok)) && !Find(LauncherText(Text::ResetDefaults)))
                     Press(XK_Return);
             },
             photograph("video"), Clicking(Text::Cancel), Clicking(Text::AdvancedDetail),
             []
             {
                 if (Find(LauncherText(Text::Ok)) && !Find(LauncherText(Text::ResetDefaults)))
                     Press(XK_Return);
             },
             photograph("detail"), Clicking(Text::Cancel), Clicking(Text::Cancel),
             Clicking(Text::ConfigureControllers), photograph("controllers"), Clicking(Text::Cancel),
             [] { Press(XK_Escape); }});
    }
}
