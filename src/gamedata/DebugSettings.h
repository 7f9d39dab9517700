#pragma once
// Aids for building the game.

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

    struct Retired ///< read by nothing any more, but settings files may name them
    {
        BoolTweakVariable camera{"debug/camera", false};
        BoolTweakVariable physBike{"debug/physbike", false};
        BoolTweakVariable collision{"debug/collision", false};
        BoolTweakVariable physicsProfile{"physics/print_update_physics_profile", false};
        BoolTweakVariable loadTweakVars{"debug/load_tweak_vars", false};
        BoolTweakVariable replay{"debug/replay", false};
        BoolTweakVariable replayFrames{"replay/frame/debug", false};
        BoolTweakVariable replayBestAction{"replay/targetbestactionbike", false};
        FloatTweakVariable simBaseOff{"game/simbase/off", 0.0f, 0.0f, 1.0f};
        FloatTweakVariable simBaseEasy{"game/simbase/easy", 0.0f, 0.0f, 1.0f};
        FloatTweakVariable simBaseNormal{"game/simbase/normal", 0.0f, 0.0f, 1.0f};
        FloatTweakVariable simBaseHard{"game/simbase/hard", 0.0f, 0.0f, 1.0f};
        FloatTweakVariable simBaseLegend{"game/simbase/legend", 0.0f, 0.0f, 1.0f};
        IntTweakVariable raceEndTimeout{"game/race_end_timeout", 30, 0, 3600};
    } retired;
};
inline DebugSettings debugSettings;
