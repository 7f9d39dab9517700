#pragma once
// The overlay that shows how close a bike is to a crash, and which of the causes it counts.

#include "core/TweakVariables.h"

struct CrashIndicatorTweaks
{
    BoolTweakVariable enable{"bike/crashindicator/enable", false};
    BoolTweakVariable general{"bike/crashindicator/enable_general_collision", false};
    BoolTweakVariable slide{"bike/crashindicator/enable_slide_collision", false};
    BoolTweakVariable steer{"bike/crashindicator/enable_steer_collision", false};
    BoolTweakVariable lean{"bike/crashindicator/enable_lean_collision", false};
    BoolTweakVariable tilt{"bike/crashindicator/enable_tilt_collision", true};
    BoolTweakVariable damage{"bike/crashindicator/enable_damage_collision", false};
    BoolTweakVariable debug{"bike/crashindicator/debug", false}; ///< no effect
};

inline CrashIndicatorTweaks crashIndicatorTweaks;
