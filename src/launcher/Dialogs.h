#pragma once
// What the main dialog opens. Each changes the settings list, unless it is left with Cancel.

class LauncherSettings;
class SettingsList;

/// Whether there is anything that can show the game.
bool GraphicsWork();
/// Settings that name no adapter were never saved by the launcher: they get the defaults of this machine, except where
/// somebody has set a value by hand. With a graphics card they stay as they are, and the game fills the screen.
void StoreFirstDefaults(SettingsList& settings);

void ConfigureGame(SettingsList& settings);
/// True when the settings are to be kept.
bool ChooseVideoMode(LauncherSettings& settings);
bool ChooseDetail(LauncherSettings& settings);

void ConfigureControllers(SettingsList& settings);
