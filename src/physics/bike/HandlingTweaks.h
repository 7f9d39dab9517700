#pragma once
// Grip and handling values that all bikes share. They are read in every step: a change acts at once.

#include "core/TweakVariables.h"

struct HandlingTweaks
{
    FloatTweakVariable suspensionEffect{"kelpa/suspension_effect", 0.1f, -1, 1};

    // The air behind another bike. Speeds in miles per hour.
    FloatTweakVariable slipstreamMinDraft{"kelpa/slipstream/min_draft", 10, 0, 100};
    FloatTweakVariable slipstreamPeakDraft{"kelpa/slipstream/peak_draft", 200, 0, 100};
    FloatTweakVariable slipstreamMinSpeed{"kelpa/slipstream/min_speed", 50, 0, 100};
    FloatTweakVariable slipstreamPeakSpeed{"kelpa/slipstream/peak_speed", 150, 0, 100};
    FloatTweakVariable slipstreamBoost{"kelpa/slipstream/boost", 2, 0, 10};

    FloatTweakVariable backRateSpin{"kelpa/back_rate/spin", 0.25f, 0, 10};
    FloatTweakVariable backRateLock{"kelpa/back_rate/lock", 1, 0, 10};
    FloatTweakVariable noSimMaxLock{"kelpa/lock/nosim_max_lock", 0.5f, 0, 1};
    FloatTweakVariable backSideForceBooster{"kelpa/back_side_force_clamp_square_diff_booster", 0.0f, 0, 1};

    FloatTweakVariable accRange{"kelpa/acc/range", 0.9f};
    FloatTweakVariable accRamp{"kelpa/acc/ramp", 0.1f};

    // The rear wheel under too much throttle, by tyre.
    FloatTweakVariable spinGrace{"kelpa/spin/grace", 0.1f};
    FloatTweakVariable spinMagSoft{"kelpa/spin/mag_soft", 0.0f};
    FloatTweakVariable spinMagMed{"kelpa/spin/mag_med", 0.028f};
    FloatTweakVariable spinMagHard{"kelpa/spin/mag_hard", 0.03f};
    FloatTweakVariable spinMagRainyInc{"kelpa/spin/mag_rainy_inc", 0.021f};
    FloatTweakVariable spinMax{"kelpa/spin/max", 0.5f};
    FloatTweakVariable spinMaxSimInc{"kelpa/spin/max_sim_inc", 0.2f};
    BoolTweakVariable spinDependsOnLean{"kelpa/spin/depends_on_lean", false};

    FloatTweakVariable donutLeanCrashFactor{"kelpa/donutleancrashfactor", 10};
    FloatTweakVariable donutLeanCrashBase{"kelpa/donutleancrashbase", 45}; ///< degrees

    FloatTweakVariable brakeTurnScale{"kelpa/braketurnscale", 0.0f, 0, 10};
    FloatTweakVariable brakeTurnFactor{"kelpa/braketurnfactor", 10, 0, 100};
    FloatTweakVariable frontLockMinLean{"kelpa/front_lock_min_lean", 0.0f, 0, 90}; ///< degrees
    FloatTweakVariable wobbleMinVelSq{"kelpa/wobble_min_vel_sq", 1600, 0, 2000};
    FloatTweakVariable wheelieMaxLean{"kelpa/wheelie_max_lean", 0.2f, 0, 1};

    // How readily a wheel locks under the brake, by tyre.
    FloatTweakVariable lockHard{"kelpa/lock/hard", 1, 0, 1};
    FloatTweakVariable lockMed{"kelpa/lock/med", 0.8f, 0, 1};
    FloatTweakVariable lockSoft{"kelpa/lock/soft", 0.0f, 0, 1};
    FloatTweakVariable noSimBrakeEffect{"kelpa/lock/nosim_brake_effect", 0.8f, 0, 1};

    // How far the drawn bike turns out of its line.
    FloatTweakVariable outOfLineMag{"kelpa/outofline/mag", 0.0f, -10, 10};
    FloatTweakVariable outOfLineRange{"kelpa/outofline/range", 20, 0, 100};
    FloatTweakList<20> outOfLineLeanAngleMult{"kelpa/outofline/leanangle_mult", 0, 1};
    FloatTweakVariable backingItInAmount{"kelpa/backingitin_amount", 0.0f, 0, 1};
    FloatTweakVariable backingItInMax{"kelpa/backingitin_max", 0.0f, 0, 1};
};
inline HandlingTweaks handlingTweaks;
