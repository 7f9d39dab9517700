#pragma once
// What happens to a bike in a race apart from its riding: damage and dirt, riding the wrong way, players who
// are away, the camera after a crash.

#include "core/TweakVariables.h"

struct RaceBikeTweaks
{
    IntTweakVariable numberVisible{"bike/number_visible", 9, 0, 20}; ///< bikes shown in practice
    FloatTweakVariable startSpin{"bike/startspin", 10, 0, 100};
    IntTweakVariable crashCameraDelay{"camera/crash/delay", 25, 0, 500}; ///< ticks

    struct
    {
        FloatTweakVariable speed{"bike/damage/speed", 0.005f, 0, 0.1f};
        FloatTweakVariable impulse{"bike/damage/collide", 5, 0, 100};
        FloatTweakVariable dirtSpeed{"bike/damage/dirt_speed", 0.0001f, 0, 0.1f};
        FloatTweakVariable dirtFadeout{"bike/damage/dirt_fadeout", 0.5f, 0, 1};
        FloatTweakVariable maxWheelSpin{"bike/damage/max_wheelspin", 200, 0, 2000};
        /// The impulse from which a replay calls a collision hard.
        FloatTweakVariable hardCollision{"replay/threshold/collision", 1, 0, 1000};
    } damage;

    struct
    {
        FloatTweakVariable speed{"bike/backdetect/speed", 0.01f, 0.0001f, 0.1f}; ///< samples a tick
        FloatTweakVariable threshold{"bike/backdetect/threshold", 0.015f, 0, 1}; ///< laps
    } wrongWay;

    /// A player of a network race who doesn't answer fades.
    struct
    {
        IntTweakVariable idleTime{"bike/idle_pause_time", 300}; ///< ticks
        FloatTweakVariable fadeRate{"bike/net_pause_fade/rate", 16, 0, 255};
        FloatTweakVariable fadeMax{"bike/net_pause_fade/max", 192, 0, 255};
    } away;
};

inline RaceBikeTweaks raceBikeTweaks;
