#include "app/App.h"

#include "app/CommandLine.h"
#include "app/MainLoop.h"
#include "app/StartUp.h"
#include "core/GameState.h"
#include "core/Locks.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "platform/Window.h"
#include "sound/Sound.h"

int RunGame(int argumentCount, char** arguments, const char* build)
{
    PrepareFatalBox = []
    {
        SetSoundActive(false);
        platform::HideWindow();
    };
    SetActive = SetWindowActive;
    ParseCommandLine({arguments + 1, size_t(argumentCount > 0 ? argumentCount - 1 : 0)});

    platform::NamedLock game, launcher;
    if (!game.Take(gameLockName))
        ShowAlreadyRunning();
    if (!launcher.Take(launcherLockName))
        ShowLauncherStillRunning();

    ReadErrorHook = [](ChannelError error, const std::string& path) { ReadErrorAbort(int(error), path); };
    InitGame(platform::ProgramFolder(), build);
    RunMainLoop();
    ShutDown();
    LogPrintf("Quitting WinMain()\n");
    return 0;
}
