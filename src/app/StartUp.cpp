#include "app/StartUp.h"

#include "app/FrameTick.h"
#include "app/LoadingState.h"
#include "app/MainLoop.h"
#include "app/SystemReport.h"
#include "core/Heap.h"
#include "core/Language.h"
#include "core/Log.h"
#include "files/Archives.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "files/Mount.h"
#include "frontend/Splash.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/BikeModels.h"
#include "gamedata/Liveries.h"
#include "gamedata/Profiles.h"
#include "gamedata/Riders.h"
#include "gamedata/Settings.h"
#include "gamedata/Teams.h"
#include "gamedata/Tracks.h"
#include "input/PlayerInput.h"
#include "platform/Clock.h"
#include "render/Batch.h"
#include "render/Device.h"
#include "render/DisplaySettings.h"
#include "render/PictureCheats.h"
#include "render/PostEffects.h"
#include "render/Shaders.h"
#include "render/VisibilityTests.h"
#include "ui/EngineTexts.h"
#include "ui/Font.h"
#include "ui/Sprites.h"

#include <cstring>

static void LoadSettings()
{
    for (const char* file : {"exe(noassert)|tarvex.cfg", "exe(noassert)|tarvex_pc.cfg"})
        if (AnyFileMatches(file))
            LoadTweakFile(file, true);
}

static void LoadGameData()
{
    LoadMessageFile("", 0);
    LoadTweakFile("(noassert)|frontend/upgrades.params");
    LoadTeams(*OpenScript("teams"));
    LoadBikeModels(*OpenScript("bikes"));
    LoadRiders(*OpenScript("riders"));
    const auto liveries = OpenScript("liveries");
    LoadLiveryTables(*liveries);
    LoadPixelLogoTable(*liveries);
    const auto trackScript = OpenScript("tracks");
    LoadTrackDatabase(*trackScript);
    InitSettings(*trackScript);
    for (BikeGameData& bike : bikeGameData)
        bike.ResolveBikeModel();
}

static void StartGraphics()
{
    InitGraphicsDevice();
    DumpSettings();
    if (!SetVideoMode())
        ChooseVideoMode();
    CreateVertexShaders();
    CreatePixelShaders();
    CreateBatchBuffers();
    CreateVisibilityTests();
    CreatePostEffectTargets();
    CreateSharedTargets();
    LoadCheatTextures();
}

static void LoadInterface()
{
    const bool small = textureSettings.maxsize < 1024 && std::strcmp(GetLanguageName(), "Japanese") != 0;
    LoadFont(small ? "fonts/small_eurostile_bold_26pt" : "fonts/eurostile_bold_26pt", true);
    LoadButtonIcons();
    PrintTextHook = PrintEngineText;
}

void InitGame(const std::string& programFolder)
{
    MountChannels(programFolder);
    LoadSettings();
    LoadGameData();
    WriteLogHeader();
    StartGraphics();
    OpenInput();
    LoadInterface();

    // From here on memory belongs to the running mode and goes with it.
    BeginHeapScope(GetGlobalHeap());
    InstallLoadingState();
    RestartFrameSchedule(platform::Ticks());
    EnterSplashSequence(true);
}

void ShutDown()
{
    LogPrintf("Shutting down\n");
    AutoSaveSettingsAndProfiles();
    EndHeapScope(GetGlobalHeap());
    CloseGraphicsDevice();
}
