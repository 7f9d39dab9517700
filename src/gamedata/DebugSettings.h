#pragma once
// Aids for developing the game.

#include "core/TweakVariables.h"

struct DebugSettings
{
    struct SafeArea ///< a guide to what every television shows
    {
        BoolTweakVariable show{"debug/safe_area/show", false};
        BoolTweakVariable wideScreen{"debug/safe_area/wide_screen", false};
        FloatTweakVariable alpha{"debug/safe_area/alpha", 0.5f, 0.0f, 1.0f};
    } safeArea;

    BoolTweakVariable forceMph{"debug/force_mph", false}; ///< whatever unit the player chose
};
inline DebugSettings debugSettings;
