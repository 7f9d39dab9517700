#pragma once
// The small program before the game: a player chooses picture, detail, language and controllers, and starts the game.
// It shares two files with it, "tarvex.cfg" (Settings.h) and "controls.cfg" (input/ControlMaps.h), and nothing else.
//
// Rules of the house:
// - What is chosen, allowed and stored is worked out without windows: Settings, Adapters, GameSettings, Controllers.
// - Files named after dialogs only join that to controls; Widgets.h alone knows how these look.

#include "launcher/Settings.h"
#include "platform/Process.h"

#include <string>

struct Launcher
{
    std::string folder; ///< the game's, with a '/' at its end
    SettingsList settings;
    platform::NamedLock lock; ///< the game does not start while it is held
};

/// The first folder that holds the game: that of the launcher, its parent, or the one above. Without any, its own.
std::string FindGameFolder(const std::string& own);

/// Reads the settings of the game in a folder.
void OpenSettings(Launcher& launcher, const std::string& folder);

/// Shows the main dialog until the game starts or the player leaves.
void RunMainDialog(Launcher& launcher);

/// Runs the launcher and returns the exit code.
int RunLauncher();
