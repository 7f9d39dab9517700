#pragma once

#include "core/TweakVariables.h"

/// Base of groups of settings whose keys differ only in their folder.
class SettingsBlock
{
protected:
    explicit SettingsBlock(std::string folder) : folder(std::move(folder)) {}
    const char* Key(std::string_view name) const { return TweakKey(folder, name); }

private:
    std::string folder;
};
