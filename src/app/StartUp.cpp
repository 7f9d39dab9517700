#include "app/StartUp.h"

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/LoadingState.h"
#include "app/RaceControl.h"
#include "app/RaceMode.h"
#include "app/SystemReport.h"
#include "core/Format.h"
#include "core/GameState.h"
#include "core/Heap.h"
#include "core/Language.h"
#include "core/Log.h"
#include "core/Texts.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "files/Mount.h"
#include "frontend/Frontend.h"
#include "frontend/Multiplayer.h"
#include "frontend/Splash.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/GameData.h"
#include "gamedata/KeptRecord.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "gamedata/TextIds.h"
#include "gamedata/Tracks.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "platform/Clock.h"
#include "platform/Devices.h"
#include "platform/Process.h"
#include "platform/Window.h"
#include "race/lessons/Challenges.h"
#include "race/lessons/Lessons.h"
#include "render/Batch.h"
#include "render/Bloom.h"
#include "render/Device.h"
#include "render/DisplaySettings.h"
#include "render/PictureCheats.h"
#include "render/PostEffects.h"
#include "render/Shaders.h"
#include "render/TextureFiles.h"
#include "render/VisibilityTests.h"
#include "sound/Sound.h"
#include "ui/Alert.h"
#include "ui/EngineTexts.h"
#include "ui/Font.h"
#include "ui/LoadingPicture.h"
#include "ui/Look.h"
#include "ui/Screen.h"
#include "ui/Sprites.h"
#include "view/effects/FilmGrain.h"

#include <algorithm>
#include <cstring>

/// Where the game begins.
enum class StartMode
{
    Attract,
    Frontend,
    Game
};
static constexpr const char* startModeNames[] = {"attract", "frontend", "game"};
static EnumTweakVariable<StartMode> startMode{"debug/start_mode", StartMode::Attract, startModeNames};

static void LoadSettings()
{
    LoadTweakFile("exe(noassert)|tarvex_defaults.cfg"); // not a player's choice
    LoadTweakFile("exe(noassert)|tarvex.cfg", true);
    LoadTweakFile("exe(noassert)|tarvex_pc.cfg", true);
}

static void LoadGameData()
{
    LoadMessageFile("", 0);
    LoadTweakFile("(noassert)|frontend/upgrades.params");
    LoadGameTables();
    InitSettings(*OpenScript("tracks"));
    LoadEventBoxMessages();
    LoadTutorials();
    LoadChallenges();
    for (BikeGameData& bike : bikeGameData)
        bike.ResolveBikeModel();
    if (*raceSettings.track)
        raceSetup.track = FindTrackByName(raceSettings.track);
}

static void OpenGameWindow()
{
    std::string problem;
    if (!platform::OpenWindow("Tarvex KVR 3", &problem))
    {
        problem += "\n\nIt needs a desktop and a graphics driver for OpenGL 3.3.";
        FatalError("The game can't open a window", problem.c_str());
    }

    Loader file("(noassert)|misc/tarvex_icon.tex");
    TextureHeader icon;
    if (!ReadTextureHeader(file, icon) || icon.type != TEX_RGBA32)
        return;
    std::vector<std::byte> pixels(size_t(icon.LevelBytes(0)));
    file.Read(pixels.data(), pixels.size());
    platform::SetWindowIcon(icon.width, icon.height, pixels);
}

/// A card fills the screen unless the player chose otherwise. A picture in the shape of old screens would have black
/// bars beside it on a wide one: its pixels become wide instead.
static void FillScreen()
{
    if (vmode.windowed)
    {
        if (!vmode.widescreen.locked) // which the launcher chose for another size
            vmode.widescreen = false;
        return;
    }
    int width, height;
    platform::GetScreenSize(width, height);
    const auto isWide = [](int width, int height) { return 2 * width > 3 * height; };
    const platform::GraphicsAdapter& adapter = GetAdapter();
    const auto isChosen = [](const TweakVariable& size) { return size.setFromFile || size.locked; };
    if (!isChosen(vmode.width) && !isChosen(vmode.height) && !adapter.isSoftware)
    {
        vmode.width.SetClamped(adapter.screenMode.width);
        vmode.height.SetClamped(adapter.screenMode.height);
    }
    else if (!vmode.widescreen.locked && isWide(width, height) && !isWide(vmode.width, vmode.height))
        vmode.widescreen = true;
}

static void StartGraphics()
{
    OpenGameWindow();
    InitGraphicsDevice();
    FillScreen();
    DumpSettings();
    if (!SetVideoMode())
        ChooseVideoMode();
    CreateVertexShaders();
    CreatePixelShaders();
    CreateBatchBuffers();
    CreateVisibilityTests();
    LoadCheatTextures();
    CreateSharedTargets();
    CreatePostEffectTargets();
    FilmGrainEffect::Instance().LoadTextures();
}

/// The last button changes nothing, so it is the one that is chosen.
static void AskPlayer(const std::string& message, const std::vector<std::string>& buttons,
                      std::function<void(int button)> answered)
{
    QueueAlert(message, buttons, std::move(answered), {.selection = std::max(int(buttons.size()) - 1, 0)});
}

static void SayThatSavingFailed(const std::string& message)
{
    QueueAlert(message, {}, {});
}

static void LoadInterface()
{
    const bool small = textureSettings.maxsize < 1024 && std::strcmp(GetLanguageName(), "Japanese") != 0;
    constexpr int largeScreen = 900;
    if (small)
        LoadFont("fonts/small_eurostile_bold_26pt");
    else if (currentMode.height >= largeScreen && textureSettings.maxsize >= 2048)
        LoadFont("fonts/large_eurostile_bold_26pt", 2);
    else
        LoadFont("fonts/eurostile_bold_26pt");
    LoadButtonIcons();
    look::LoadPictures();
    PrintTextHook = PrintEngineText;
    AskPlayerHook = AskPlayer;
    SaveFailedHook = SayThatSavingFailed;
    LoadLogoOverlayMesh();
}

static void EnterFirstMode()
{
    if (commandLine.host || !commandLine.connect.empty())
    {
        startMode.SetValidated(StartMode::Frontend);
        const std::string port = commandLine.port.empty() ? "" : ":" + commandLine.port;
        startOrder = {commandLine.host, commandLine.connect.empty() ? "" : commandLine.connect + port};
    }
    if (startMode == StartMode::Attract)
        EnterSplashSequence();
    else if (startMode == StartMode::Game)
        EnterFirstRace();
    else
        EnterLoadingState(frontendMode);
}

void InitGame(const std::string& programFolder, const char* build)
{
    MountChannels(programFolder);
    LoadSettings();
    LoadGameData();
    WriteLogHeader(build);
    for (const std::string& word : commandLine.unknown)
        LogPrintf("Unknown command-line word: %s\n", word);
    StartGraphics();
    OpenInput();
    StartSound();
    SkipSongHook = EndSong;
    LeaveSessionHook = LeaveSessionThen;
    LoadInterface();

    // From here on memory belongs to the running mode and goes with it.
    BeginHeapScope(GetGlobalHeap());
    InstallLoadingState();
    frontendMode = menuMode;
    raceMode = raceFunctions;
    RestartFrameSchedule(platform::Ticks());
    EnterFirstMode();
}

/// The game's own screens are gone by now.
static void WarnOfLostProgress()
{
    platform::HideWindow();
    platform::ShowMessageBox("Tarvex KVR 3",
                             FormatText("%(s)s", LookupSaveAdvice(), LookupText(textLoseProgress)).c_str());
}

void ShutDown()
{
    LogPrintf("Shutting down\n");
    EndSound();
    LeaveSession(); // the others needn't wait for us
    SaveFailedHook = nullptr;
    CloseLayer(PageLayer); // pages keep what was changed there when they are left
    if (GetGameStateFlags() & InRace)
        SaveRaceResults();
    AutoSaveSettingsAndProfiles();
    if (HasFailedSaves())
    {
        WarnOfLostProgress();
        AutoSaveSettingsAndProfiles();
    }
    EndHeapScope(GetGlobalHeap());
    platform::CloseDevices();
    CloseGraphicsDevice();
    platform::CloseWindow();
}
