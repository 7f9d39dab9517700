// Every dialog, worked with mouse and keys as a player would, and what the files hold afterwards.

#include "Desk.h"
#include "VirtualPad.h"
#include "core/Locks.h"
#include "input/ControlMaps.h"
#include "launcher/Launcher.h"
#include "platform/Keys.h"

using namespace platform;

class Dialogs : public Desk
{
protected:
    Dialogs()
    {
        setenv("XDG_RUNTIME_DIR", base.c_str(), 1);
        SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER); // virtual pads live as long as this
    }
    ~Dialogs() override { SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER); }

    /// Runs the launcher through the steps, which must end it.
    void Run(std::deque<std::function<void()>> steps)
    {
        launcher.lock.Take(launcherLockName);
        OpenSettings(launcher, base.string() + "/");
        Do(std::move(steps));
        RunMainDialog(launcher);
        launcher.settings.ReadSettingsFile();
    }
    std::string Setting(const char* key) const { return launcher.settings.GetSetting(key, "nothing"); }

    static std::function<void()> Clicking(Text text)
    {
        return [text] { Click(LauncherText(text)); };
    }
    static std::function<void()> Pressing(KeySym key, int times = 1)
    {
        return [=] { Press(key, times); };
    }
    /// Opens the list after its name.
    static std::function<void()> Opening(Text name)
    {
        return [name] { Click(Behind(LauncherText(name))); };
    }
    static std::function<void()> Sliding(Text name, double to, int stepsBehind = 1)
    {
        return [=] { Click(Behind(LauncherText(name), stepsBehind), to); };
    }
    static std::function<void()> Photographing(const std::string& name)
    {
        return [name] { Photograph("launcher-" + name); };
    }

    Launcher launcher;
};

TEST_F(Dialogs, ChoicesReachTheFile)
{
    Write("tarvex.cfg",
          "debug/own = 7\ndx/adapter = 0\nlanguage = 9\nvmode/width = 800\nvmode/height = 600\n");
    Run({
        [] { Click(Behind(LauncherText(Text::PublisherPage))); }, // the languages
        Pressing(XK_Up),
        Pressing(XK_Return),
        [] { EXPECT_STREQ(LauncherText(Text::PlayGame), "Spiel starten"); },
        Clicking(Text::ConfigureGame),
        Opening(Text::Resolution),
        Pressing(XK_Up),
        Pressing(XK_Return),
        Sliding(Text::GraphicsDetail, 0.5),
        Sliding(Text::Bikes, 0),
        Clicking(Text::Modem),

        Clicking(Text::AdvancedVideo),
        Clicking(Text::Cancel), // it was only a warning
        []
        { EXPECT_TRUE(Find(LauncherText(Text::GameSettings)) || Find(LauncherText(Text::AdvancedDetail))); },
        Clicking(Text::AdvancedVideo),
        Clicking(Text::Ok),
        Opening(Text::RefreshRate),
        Pressing(XK_Down),
        Pressing(XK_Return),
        Opening(Text::ColourDepth),
        Pressing(XK_Down, 2),
        Pressing(XK_Return),
        Clicking(Text::RetraceSync),
        Clicking(Text::Ok),

        Clicking(Text::AdvancedDetail),
        Clicking(Text::Ok),
        Sliding(Text::SkidMarks, 0.99, 2),
        Clicking(Text::Sun),
        Clicking(Text::Ok),
        Clicking(Text::AdvancedDetail),
        Clicking(Text::WaterTrails),
        Clicking(Text::Cancel),
        Clicking(Text::Ok),
        Pressing(XK_Escape), // as Quit
    });
    EXPECT_EQ(Setting("language"), "7");
    EXPECT_EQ(Setting("vmode/width"), "640");
    EXPECT_EQ(Setting("vmode/height"), "480");
    EXPECT_NEAR(std::stoi(Setting("gfx_detail")), 50, 2);
    EXPECT_EQ(Setting("game/max_bikes"), "8");
    EXPECT_EQ(Setting("net/bandwidth"), "8");
    EXPECT_EQ(Setting("dx/refresh_rate"), "60");
    EXPECT_EQ(Setting("vmode/color_bits"), "16");
    EXPECT_EQ(Setting("vmode/alpha_bits"), "0");
    EXPECT_EQ(Setting("dx/retracesync"), "true");
    EXPECT_NEAR(std::stoi(Setting("skids/density")), 99, 1);
    EXPECT_EQ(Setting("sun/on"), "false");
    EXPECT_EQ(Setting("watertrail/on"), "false") << "Cancel";
    EXPECT_EQ(Setting("debug/own"), "7") << "somebody's own";
}

TEST_F(Dialogs, AFirstRunAddsDefaultsToWhatAPersonWrote)
{
    Write("tarvex.cfg", "vmode/width = 800\nvmode/height = 600\nsun/on = No\nlanguage = 9\n");
    Run({Clicking(Text::Quit)});
    EXPECT_EQ(Setting("vmode/width"), "800");
    EXPECT_EQ(Setting("vmode/height"), "600");
    EXPECT_EQ(Setting("sun/on"), "No");
    EXPECT_EQ(Setting("dx/adapter"), HasGraphicsCard() ? "nothing" : "0");
    EXPECT_EQ(Setting("net/bandwidth"), HasGraphicsCard() ? "nothing" : "1024");
}

TEST_F(Dialogs, ThePublishersPageOpensInTheBrowser)
{
    Write("xdg-open", "#!/bin/sh\necho \"$1\" > \"$(dirname \"$0\")/opened\"\n");
    std::filesystem::permissions(base / "xdg-open", std::filesystem::perms::owner_all);
    const std::string path = std::getenv("PATH");
    setenv("PATH", (base.string() + ":" + path).c_str(), 1);
    Write("tarvex.cfg", "dx/adapter = 0\nlanguage = 7\n");
    Run({Clicking(Text::PublisherPage), Clicking(Text::Quit)});
    setenv("PATH", path.c_str(), 1);
    EXPECT_TRUE(WaitUntil([&] { return !Read("opened").empty(); }));
    const std::string page = "pcdata/launcher/german.html";
    EXPECT_EQ(Read("opened"), base.string() + "/" + page + "\n");
    EXPECT_TRUE(Exists(page));
}

TEST_F(Dialogs, CancelChangesNothing)
{
    const std::string text = "# my own\ndx/adapter = 0\nlanguage = 9\n";
    Write("tarvex.cfg", text);
    Run({Clicking(Text::ConfigureGame), Sliding(Text::GraphicsDetail, 0.1), Clicking(Text::ResetDefaults),
         Pressing(XK_Escape), Clicking(Text::Quit)});
    EXPECT_EQ(Read("tarvex.cfg"), text);
}

TEST_F(Dialogs, ControlsAreAssignedByPressingThem)
{
    VirtualPad wheel(SDL_JOYSTICK_TYPE_WHEEL, {0, 1});
    Write("tarvex.cfg", "dx/adapter = 0\nlanguage = 9\n");
    DeviceId id{};
    Run({
        Clicking(Text::ConfigureControllers),
        Clicking(Text::Pause), // of the keyboard
        Pressing(XK_F4),
        Clicking(Text::SkipSong),
        Pressing(XK_y),
        Clicking(Text::ShiftDown),
        Pressing(XK_space),
        Clicking(Text::RearBrake),
        Pressing(XK_Return),
        Clicking(Text::ShiftUp),
        Clicking(Text::Cancel),
        [&]
        {
            id = AttachedDevices().back().id;
            EXPECT_EQ(KindOf(id), DeviceKind::Joystick);
            Click(Behind(AttachedDevices().back().name)); // whose it is
        },
        Pressing(XK_Down, 2),
        Pressing(XK_Return),
        Clicking(Text::RearBrake),
        [&] { wheel.Move(1, 0.5); },
        [&] { wheel.Move(1, -1); },
        [] { EXPECT_TRUE(Find(LauncherText(Text::RearBrake))) << "the wheel was not heard"; },
        [] { Click(Behind(LauncherText(Text::Mouse))); },
        Pressing(XK_Down),
        Pressing(XK_Return),
        Clicking(Text::Steering),
        [] { MoveMouse(-10, -100); }, // away from the dialog
        Clicking(Text::Ok),
        [] { EXPECT_TRUE(Find(LauncherText(Text::DangerousKeys))); },
        Clicking(Text::Ok),
        Clicking(Text::Quit),
    });
    const ControlMaps maps = LoadControlMaps();
    const ControlMap keys = maps.Get(ControlMapUser(0), KeyboardId), pedals = maps.Get(ControlMapUser(1), id);
    EXPECT_EQ(keys[Action::Pause], KeyF4);
    EXPECT_EQ(keys[Action::SkipSong], KeyY);
    EXPECT_EQ(keys[Action::ShiftDown], KeySpace);
    EXPECT_EQ(keys[Action::BackBrake], KeyReturn);
    EXPECT_EQ(keys[Action::ShiftUp], KeyS);
    EXPECT_EQ(pedals[Action::BackBrakeAxis], JoystickAxis + 3 + 2);
    EXPECT_EQ(maps.Get(ControlMapUser(0), MouseId)[Action::MouseSteer], MouseY);
    EXPECT_EQ(Setting("PCcontrol/0/count"), "2");
    EXPECT_EQ(Setting("PCcontrol/1/count"), "1");
    EXPECT_EQ(Setting("PCcontrol/1/controller0/portion3"), std::to_string(id[3]));
}

TEST_F(Dialogs, AGameThatCannotStartLeavesTheLauncherAsItWas)
{
    std::filesystem::create_directory(base / "tarvex.cfg.new"); // nothing can be written there
    Run({Clicking(Text::ConfigureGame), Clicking(Text::Ok),     // now there is something to write
         Clicking(Text::PlayGame), [] { EXPECT_TRUE(Find(LauncherText(Text::NotSaved))); },
         Clicking(Text::Ok), [] { EXPECT_TRUE(Find(LauncherText(Text::CannotStart))); }, Clicking(Text::Ok),
         [this]
         {
             EXPECT_FALSE(NamedLock().Take(launcherLockName));
             std::filesystem::remove(base / "tarvex.cfg.new");
             std::filesystem::create_symlink("/bin/true", base / "tarvex");
         },
         Clicking(Text::PlayGame)});
    EXPECT_TRUE(NamedLock().Take(launcherLockName)) << "the game finds no launcher";
    EXPECT_EQ(Setting("dx/adapter"), "0") << "written in the end";
}

/// For people: SAVE_PICTURES keeps what each dialog looks like. A text that was forgotten is found here.
TEST_F(Dialogs, AreCompleteInAllLanguages)
{
    VirtualPad pad;
    for (const char* const language : {"7", "9", "10", "12", "16", "17"})
    {
        Write("tarvex.cfg", std::string("dx/adapter = 0\nlanguage = ") + language);
        const auto photograph = [&](const char* name) { return Photographing(language + std::string(name)); };
        Run({photograph("-main"),
             Clicking(Text::ConfigureGame),
             photograph("-game"),
             Clicking(Text::AdvancedVideo),
             photograph("-video"),
             Clicking(Text::Cancel),
             Clicking(Text::AdvancedDetail),
             photograph("-detail"),
             Clicking(Text::Cancel),
             Clicking(Text::Cancel),
             Clicking(Text::ConfigureControllers),
             photograph("-keyboard"),
             [] { Click(Behind(AttachedDevices().back().name)); },
             Pressing(XK_Down),
             Pressing(XK_Return),
             photograph("-pad"),
             Clicking(Text::ShiftUp),
             photograph("-press"),
             Clicking(Text::Cancel),
             Clicking(Text::Cancel),
             Clicking(Text::Quit)});
    }
}
