#pragma once
// The readers of the small text files that every folder uses.

#include "core/Scripts.h"

#include <memory>
#include <string_view>

class Loader;

/// Executes the settings lines of a file. A file that the game can do without is opened with "noassert".
bool LoadTweakFile(std::string_view path, bool fromFile = false);
void ReadTweakLines(Loader& loader, bool fromFile = false);

/// Runs a data script in the chosen language, "scripts/NAME.LANGUAGE.lua". One that is missing or broken
/// gives a state without tables.
std::unique_ptr<ScriptState> OpenScript(std::string_view name);

/// Loads the texts of the chosen language, "text/LANGUAGE.msg".
bool LoadMessageFile(std::string_view folderSuffix, int table);
