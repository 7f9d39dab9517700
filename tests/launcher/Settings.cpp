// What the launcher reads, works out and writes, without a window.

#include "launcher/Settings.h"

#include "TestFolder.h"
#include "launcher/Controllers.h"
#include "launcher/GameSettings.h"
#include "launcher/Launcher.h"
#include "launcher/Texts.h"
#include "platform/Files.h"
#include "platform/Keys.h"

#include <utility>

#include <sys/stat.h>

struct SettingsFile : TestFolder
{
    SettingsList list;
};

TEST_F(SettingsFile, KeepsWhatItDoesNotKnow)
{
    const std::string text =
        "# by hand\na = 1\nA=2\n\nkey   =   value  # note\r\nmy key = x\nno sign\n  = nothing\n"
        "sun/on = Yes # fine\nnumber = 12 apples\n";
    Write("tarvex.cfg", text);
    list.ReadSettingsFile();
    EXPECT_EQ(list.GetSetting("A", ""), "1") << "the first counts, whatever the letters' case";
    EXPECT_EQ(list.GetSetting("key", ""), "value  ");
    EXPECT_EQ(list.GetSetting("my", ""), "x");
    EXPECT_EQ(list.GetSetting("no", "none"), "none");
    EXPECT_TRUE(list.GetSettingBool("sun/on", false));
    EXPECT_EQ(list.GetSettingInt("number", 0), 12);

    EXPECT_TRUE(list.WriteSettingsFile());
    EXPECT_EQ(Read("tarvex.cfg"), text) << "nothing was changed";
    list.SetSettingInt("A", 5);
    list.SetSettingBool("new", false);
    EXPECT_TRUE(list.WriteSettingsFile());
    EXPECT_EQ(Read("tarvex.cfg"),
              "a = 5\nA = 2\nkey = value  \nmy = x\nsun/on = Yes \nnumber = 12 apples\nnew = false\n");
}

TEST_F(SettingsFile, FailureToWriteLosesNothing)
{
    Write("tarvex.cfg", "a = 1\n");
    list.ReadSettingsFile();
    list.SetSettingInt("a", 2);
    for (const char* const step : {"create", "write", "sync", "rename"})
    {
        static const char* failing;
        failing = step;
        platform::FileFaultHook = [](const char* now, const std::string&)
        { return std::string(now) == failing ? platform::FileError::DiskFull : platform::FileError::None; };
        EXPECT_FALSE(list.WriteSettingsFile()) << step;
        platform::FileFaultHook = nullptr;
        EXPECT_EQ(Read("tarvex.cfg"), "a = 1\n") << step;
    }
    EXPECT_TRUE(list.WriteSettingsFile());
    EXPECT_EQ(Read("tarvex.cfg"), "a = 2\n");
}

TEST_F(SettingsFile, AFileThatCannotBeReadIsNotReplaced)
{
    std::filesystem::create_symlink("tarvex.cfg", base / "tarvex.cfg"); // leads nowhere
    list.ReadSettingsFile();
    list.SetSettingInt("a", 2);
    EXPECT_FALSE(list.WriteSettingsFile());
}

TEST_F(SettingsFile, FindsTheGameAboveTheLauncher)
{
    Write("tarvex", "");
    Write("tools/launcher/x", "");
    const std::string game = base.string() + "/";
    EXPECT_EQ(FindGameFolder(game), game);
    EXPECT_EQ(FindGameFolder(game + "tools/launcher/"), game + "tools/launcher/../../");
    std::filesystem::remove(base / "tarvex");
    EXPECT_EQ(FindGameFolder(game + "tools/"), game + "tools/");
}

// Settings that follow from the machine

/// A good card of today, as the platform describes it.
static platform::GraphicsAdapter GoodCard()
{
    platform::GraphicsAdapter card;
    card.description = "Card";
    card.driver = "Maker";
    card.capabilities = {{"DevCaps", {"HWTRANSFORMANDLIGHT"}},
                         {"PresentationIntervals", {"ONE", "IMMEDIATE"}},
                         {"TextureFilterCaps", {"MIPFLINEAR", "MINFANISOTROPIC"}},
                         {"RasterCaps", {"ANISOTROPY"}},
                         {"Caps2", {"CANAUTOGENMIPMAP"}},
                         {"TextureCaps", {"NONPOW2CONDITIONAL"}}};
    card.displayFormats = {PixelFormat::X8R8G8B8, PixelFormat::A8R8G8B8, PixelFormat::R5G6B5};
    card.targetFormats = {PixelFormat::X8R8G8B8, PixelFormat::A8R8G8B8};
    card.depthFormats = {PixelFormat::D24S8, PixelFormat::D16};
    card.sampleCounts = {2, 4};
    for (const auto& [width, height] : {std::pair{800, 600}, {1024, 768}, {1280, 1024}, {7680, 4320}})
        card.modes.push_back({width, height, 60});
    card.screenMode = {1280, 1024, 60};
    card.maxTextureWidth = card.maxTextureHeight = 8192;
    card.maxAnisotropy = 16;
    card.maxTextureBlendStages = card.maxSimultaneousTextures = 8;
    card.vertexShader = card.pixelShader = {3, 0};
    card.vertexShaderConstants = 256;
    return card;
}

constexpr float fast = 3000; // MHz

struct MachineSettings : SettingsFile
{
    std::vector<AdapterInfo> adapters = EnumerateAdapters({GoodCard()}, {1920, fast});
    LauncherSettings settings{adapters, fast};

    std::string Stored(const char* key)
    {
        settings.StoreToSettings(list);
        return list.GetSetting(key, "nothing");
    }
    void Load(const std::string& text)
    {
        Write("tarvex.cfg", text);
        list.ReadSettingsFile();
        settings.LoadFromSettings(list);
    }
};

TEST_F(MachineSettings, DefaultsSuitIt)
{
    settings.SetDefaults();
    for (const auto& [key, value] : std::initializer_list<std::pair<const char*, const char*>>{
             {"vmode/width", "1280"},
             {"vmode/height", "1024"},
             {"vmode/color_bits", "24"},
             {"vmode/stencil_bits", "8"},
             {"vmode/multisamples", "special"},
             {"gfx_detail", "100"},
             {"game/max_bikes", "20"},
             {"net/bandwidth", "1024"},
             {"display/bloom/draw", "true"},
             {"display/texture/minfilter", "anisotropic"},
             {"display/texture/magfilter", "linear"}})
        EXPECT_EQ(Stored(key), value) << key;

    const struct
    {
        float mhz;
        bool transforms;
        int bikes;
    } cases[] = {{666, false, 8},  {666, true, 16}, {0, false, 8},
                 {fast, true, 20}, {800, false, 8}, {830, false, 10}};
    for (const auto& c : cases)
    {
        platform::GraphicsAdapter card = GoodCard();
        if (!c.transforms)
            card.Forget("DevCaps", "HWTRANSFORMANDLIGHT");
        const auto infos = EnumerateAdapters({card}, {1920, c.mhz});
        LauncherSettings slow(infos, c.mhz);
        slow.SetDefaults();
        EXPECT_EQ(int(slow.bikes), c.bikes) << c.mhz;
    }
}

/// So "Configure Game" shows what players have seen so far, and OK keeps it.
TEST_F(MachineSettings, TheFirstAreWhatTheGameDoesByItself)
{
    const struct
    {
        int screenWidth, screenHeight;
        bool isSoftware;
        const char *width, *height, *wide, *bloom, *bikes;
    } cases[] = {{1920, 1080, false, "1920", "1080", "true", "true", "20"},
                 {1920, 1080, true, "1024", "768", "false", "false", "16"},
                 {3456, 2234, false, "1728", "1117", "true", "true", "20"},
                 {2880, 1920, false, "1440", "960", "false", "true", "20"},
                 {5120, 1440, false, "4096", "1440", "true", "true", "20"},
                 {1080, 1920, false, "1080", "864", "false", "true", "20"}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.screenWidth << " x " << c.screenHeight);
        platform::GraphicsAdapter card = GoodCard();
        card.isSoftware = c.isSoftware;
        card.screenMode = platform::FindScreenMode(c.screenWidth, c.screenHeight);
        card.modes.push_back(card.screenMode);
        constexpr float slow = 666; // MHz
        adapters = EnumerateAdapters({card}, {c.screenWidth, slow});
        settings = {adapters, slow};
        Load("sun/on = false");
        EXPECT_EQ(Stored("vmode/width"), c.width);
        EXPECT_EQ(Stored("vmode/height"), c.height);
        EXPECT_EQ(Stored("vmode/widescreen"), c.wide);
        EXPECT_EQ(Stored("display/bloom/draw"), c.bloom);
        EXPECT_EQ(Stored("game/max_bikes"), c.bikes);
        EXPECT_EQ(Stored("sun/on"), "false") << "set by hand";
    }
}

TEST_F(MachineSettings, DetailSetsTheRest)
{
    settings.SetDefaults();
    settings.ApplyGraphicsDetail(34);
    EXPECT_EQ(int(settings.textureLayers), 2);
    EXPECT_TRUE(settings.trilinear);
    EXPECT_FALSE(settings.waterTrails);
    EXPECT_EQ(int(settings.drawDistance), 57);
    EXPECT_EQ(int(settings.bikeDetail), 37);
    settings.ApplyGraphicsDetail(100);
    EXPECT_EQ(int(settings.drawDistance), 100);
    EXPECT_EQ(int(settings.bikeDetail), 100);
}

TEST_F(MachineSettings, StoredValuesComeBack)
{
    Load("net/bandwidth = 40\nvmode/multisamples = Q2\ndx/videos = false \ndisplay/texture/mipbias = -2\n"
         "vmode/width = 1024\nvmode/height = 768\ndx/refresh_rate = 60");
    EXPECT_EQ(int(settings.multisamples.chosen), 19);
    EXPECT_EQ(int(settings.multisamples), 0) << "the card has no levels of quality";
    EXPECT_EQ(Stored("net/bandwidth"), "32");
    EXPECT_EQ(Stored("dx/videos"), "false");
    EXPECT_EQ(int(settings.sharpness), 2);
    EXPECT_EQ(Stored("display/texture/mipbias"), "-2");
    EXPECT_EQ(Stored("vmode/width"), "1024");
    EXPECT_EQ(Stored("dx/refresh_rate"), "60");

    Load("dx/adapter = 3\nvmode/width = 7680\nvmode/height = 4320\ndx/refresh_rate = 75");
    EXPECT_EQ(Stored("dx/adapter"), "0") << "the second screen is gone";
    EXPECT_EQ(Stored("vmode/width"), "1280") << "the game can't show the largest mode";
    EXPECT_EQ(Stored("dx/refresh_rate"), "0");
    EXPECT_EQ(settings.refreshRate.chosen, 75) << "it would come back on another screen";
}

TEST_F(MachineSettings, NoValueIsTooStrange)
{
    settings.SetDefaults();
    settings.StoreToSettings(list);
    list.WriteSettingsFile();
    const std::string keys = Read("tarvex.cfg");
    for (const char* const value :
         {"2147483647", "-2147483648", "99999999999999999999", "q2147483647", "", "\xff", "= ="})
    {
        std::string text;
        for (size_t start = 0; start < keys.size(); start = keys.find('\n', start) + 1)
            text += keys.substr(start, keys.find(' ', start) - start) + " = " + value + "\n";
        Load(text);
        EXPECT_EQ(Stored("dx/adapter"), "0") << value;
        EXPECT_TRUE(adapters[0].resolutions.contains(settings.ChosenResolution())) << value;
    }
}

TEST_F(MachineSettings, WideModesAreLaidOutWide)
{
    platform::GraphicsAdapter card = GoodCard();
    card.modes.clear();
    const struct
    {
        int width, height;
        const char* wide;
    } cases[] = {{1280, 1024, "false"}, {1024, 768, "false"}, {1280, 800, "true"},
                 {1920, 1080, "true"},  {2560, 1080, "true"}, {3840, 1024, "false"}};
    for (const auto& c : cases)
        card.modes.push_back({c.width, c.height, 60});
    adapters = EnumerateAdapters({card}, {1920, fast});
    for (const auto& c : cases)
    {
        settings.width = c.width;
        settings.height = c.height;
        settings.ValidateVideoMode();
        EXPECT_EQ(Stored("vmode/widescreen"), c.wide) << c.width;
    }
}

TEST_F(MachineSettings, ChoicesSurviveAnAdapterThatCannotDoThem)
{
    platform::GraphicsAdapter weak = GoodCard();
    weak.pixelShader = {1, 1};
    weak.Forget("TextureCaps", "NONPOW2CONDITIONAL");
    weak.modes = {{800, 600, 60}};
    weak.maxTextureWidth = 512;
    adapters = EnumerateAdapters({GoodCard(), weak}, {1920, fast});
    settings.SetDefaults();
    const auto choose = [&](int adapter)
    {
        settings.adapter = adapter;
        settings.ValidateVideoMode();
    };
    choose(1);
    EXPECT_EQ(settings.ChosenResolution(), Resolution(800, 600));
    EXPECT_EQ(int(settings.multisamples), 0);
    EXPECT_FALSE(settings.bloom || settings.videos);
    choose(0);
    EXPECT_EQ(settings.ChosenResolution(), Resolution(1280, 1024));
    EXPECT_EQ(int(settings.multisamples), EffectsMultisamples);
    EXPECT_TRUE(settings.bloom && settings.videos);

    settings.pixelShaders = false;
    choose(0);
    EXPECT_FALSE(settings.vertexShaders || settings.water || settings.bloom);
    EXPECT_TRUE(settings.wetReflections) << "they can use the stencil";
    settings.SetVideoDefaults();
    EXPECT_TRUE(settings.water && settings.bloom);
}

// Controllers

using namespace platform;
constexpr DeviceId pad = {3, -5, 7, 9}, wheel = {3, 5, 7, -9};
static const std::vector<DeviceInfo> attached = {
    {KeyboardId, "Keyboard"}, {MouseId, "Mouse"}, {pad, "Pad"}, {wheel, "W"}};

TEST_F(SettingsFile, DevicesBelongToPlayers)
{
    auto devices = ReadAssignment(attached, list);
    EXPECT_EQ(devices[0].player, 0) << "until it is given to another";
    EXPECT_EQ(devices[1].player, Nobody);
    EXPECT_TRUE(list.GetSettingBool("GUID-0x3fffffffb79-encountered", false));

    devices[0].player = 2;
    devices[2].player = devices[3].player = 0;
    StoreAssignment(devices, list);
    EXPECT_EQ(list.GetSetting("PCcontrol/0/count", ""), "2");
    EXPECT_EQ(list.GetSetting("PCcontrol/0/controller0/portion1", ""), "-5");
    EXPECT_EQ(list.GetSetting("PCcontrol/1/count", ""), "0");
    EXPECT_EQ(ReadAssignment(attached, list)[0].player, 2);
    EXPECT_EQ(ReadAssignment(attached, list)[3].player, 0);

    list.SetSettingInt("PCcontrol/0/count", 1000000000);
    EXPECT_EQ(ReadAssignment(attached, list)[2].player, 0);
}

TEST_F(SettingsFile, KeysOfTheDesktopAreDangerous)
{
    auto devices = ReadAssignment(attached, list);
    ControlMaps maps;
    EXPECT_FALSE(HasDangerousKeys(devices, maps));
    ControlMap map(DeviceKind::Keyboard);
    map.Bind(Action::Pause, KeyF4);
    maps.Set(ControlMapUser(0), KeyboardId, map);
    EXPECT_TRUE(HasDangerousKeys(devices, maps));
    devices[0].player = 1;
    EXPECT_FALSE(HasDangerousKeys(devices, maps)) << "this player has the usual ones";
}

TEST(Controls, AreFoundByTheirMovement)
{
    DeviceState rest, now;
    rest.position[JoystickAxis + 3] = now.position[JoystickAxis + 3] = 1; // a pedal
    EXPECT_EQ(FindMovedControl(DeviceKind::Joystick, Action::Steer, rest, now), NoControl);
    now.position[JoystickAxis + 3] = -0.5f;
    now.position[JoystickAxis + 5] = 0.75f;
    EXPECT_EQ(FindMovedControl(DeviceKind::Joystick, Action::BrakeAxis, rest, now), JoystickAxis + 5);
    EXPECT_EQ(FindMovedControl(DeviceKind::Joystick, Action::Steer, rest, now), JoystickAxis + 3);
    for (const auto& [action, control] : {std::pair{Action::Pause, PadB}, {Action::Steer, PadLeftX}})
    {
        DeviceState pressed;
        pressed.position[control] = 1;
        EXPECT_EQ(FindMovedControl(DeviceKind::Pad, action, {}, pressed), control);
    }

    EXPECT_EQ(KeyOfScanCode(1), KeyEscape);
    EXPECT_EQ(KeyOfScanCode(44), KeyZ);
    EXPECT_EQ(KeyOfScanCode(111), KeyDelete);
    EXPECT_EQ(KeyOfScanCode(113), NoControl) << "mute";
    EXPECT_EQ(KeyOfScanCode(~0u), NoControl);
}
