#pragma once
// What the main dialog opens. Each changes the settings list, and nothing when it is left with Cancel.

class LauncherSettings;
class SettingsList;

/// Whether there is anything that can show the game.
bool GraphicsWork();
/// A file that names no adapter has never seen the launcher: it gets the defaults of this machine for all that nobody has
/// written into it by hand.
void StoreFirstDefaults(SettingsList& settings);

void ConfigureGame(SettingsList& settings);
/// True when the settings are to be kept.
bool ChooseVideoMode(LauncherSettings& settings);
bool ChooseDetail(LauncherSettings& settings);

void ConfigureControllers(SettingsList& settings);
