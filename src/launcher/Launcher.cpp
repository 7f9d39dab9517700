#include "launcher/Launcher.h"

#include "core/Locks.h"
#include "files/Channels.h"
#include "files/FolderChannel.h"
#include "launcher/Texts.h"
#include "launcher/Widgets.h"
#include "platform/Files.h"

std::string FindGameFolder(const std::string& own)
{
    for (const char* const way : {"", "../", "../../"})
        if (platform::Exists(own + way + "tarvex"))
            return own + way;
    return own;
}

void OpenSettings(Launcher& launcher, const std::string& folder)
{
    launcher.folder = folder;
    RegisterChannel(std::make_unique<FolderFactory>("exe", folder, 16384));
    launcher.settings.ReadSettingsFile();
}

int RunLauncher()
{
    Launcher launcher;
    if (!launcher.lock.Take(launcherLockName)) // there is another one, or the game
        return 0;
    OpenSettings(launcher, FindGameFolder(platform::ProgramFolder()));
    SelectLanguage(launcher.settings);
    SetUpAppearance(launcher.folder);
    RunMainDialog(launcher);
    return 0;
}
