#pragma once
// How strongly a pad's motors respond to what happens to the bike.

#include "core/TweakVariables.h"

/// A value between `min` and `max` becomes a strength from 0 to 1, which is then shaken and passed on.
struct RumbleSource
{
    struct Defaults
    {
        bool on;
        float min, max, cut, random, frequency, depth, small, large;
    };
    /// `folder` begins the keys, as in "rumble/skid".
    RumbleSource(const char* folder, const Defaults& d)
        : on(TweakKey(folder, "on"), d.on),
          min(TweakKey(folder, "min"), d.min, -1, 4),
          max(TweakKey(folder, "max"), d.max, -1, 4),
          cut(TweakKey(folder, "cut"), d.cut, -1, 4),
          random(TweakKey(folder, "rand"), d.random, 0, 1),
          frequency(TweakKey(folder, "freq"), d.frequency, 0, 4),
          depth(TweakKey(folder, "depth"), d.depth, 0, 2),
          small(TweakKey(folder, "small"), d.small, 0, 1),
          large(TweakKey(folder, "large"), d.large, 0, 1)
    {
    }

    BoolTweakVariable on;
    FloatTweakVariable min, max;
    FloatTweakVariable cut;              ///< weaker strengths are not felt
    FloatTweakVariable random;           ///< at most half of it is added or subtracted
    FloatTweakVariable frequency, depth; ///< of a throb, radians a step
    FloatTweakVariable small, large;     ///< share of each motor
};

struct RumbleSettings
{
    BoolTweakVariable on{"rumble/on", true};
    FloatTweakVariable smallDecay{"rumble/small_decay", 0.9f, 0, 1}; ///< a tick
    FloatTweakVariable largeDecay{"rumble/large_decay", 0.9f, 0, 1};
    FloatTweakVariable minSmall{"rumble/min_small", 0.05f, 0, 1}; ///< weaker levels fall away
    FloatTweakVariable minLarge{"rumble/min_large", 0.05f, 0, 1};
    FloatTweakVariable maxSmall{"rumble/max_small", 4, 1, 16};
    FloatTweakVariable maxLarge{"rumble/max_large", 4, 1, 16};
    IntTweakVariable raceStartDecay{"rumble/race_start_decay", 600, 0, 7200}; ///< ticks with slower decay
    IntTweakVariable riderCrashDecay{"rumble/rider_crash_decay", 2400, 0, 7200};
    IntTweakVariable wheelieTime{"rumble/wheelie_time", 60, 0, 600};      ///< ticks after a wheelie
    FloatTweakVariable wheelieScale{"rumble/wheelie_scale", 2.5f, 0, 10}; ///< in which the road is felt more
    FloatTweakVariable wheelSpeedMin{"rumble/wheel_speed_min", 0.02f, 0, 10}; ///< metres a tick
    FloatTweakVariable wheelSpeedOffset{"rumble/wheel_speed_offset", 0.5f, 0, 10};
    FloatTweakVariable roadBumpScale{"rumble/road_bump_scale", 0.5f, 0, 100};

    RumbleSource start{"rumble/start", {true, 0.2f, 1, 0, 0, 0, 0, 1, 0.5f}}; ///< revs before the signal
    RumbleSource revs{"rumble/revs", {false, 0.6f, 1, 0, 0.3f, 0, 0, 0.6f, 0}};
    RumbleSource speed{"rumble/speed", {true, 0.8f, 1.5f, 0.1f, 0, 0, 0, 0.2f, 0.3f}}; ///< metres a tick
    RumbleSource skid{"rumble/skid", {true, 0, 1, 0, 0.2f, 1.2f, 0.3f, 1, 0}};
    RumbleSource brake{"rumble/brake", {true, 0.2f, 2, 0, 0.2f, 0.9f, 0.3f, 0, 1}};
    RumbleSource road{"rumble/road", {true, 0, 1, 0.2f, 0, 0, 0, 1, 0.3f}};
    RumbleSource darkRoad{"rumble/road2", {true, 0, 1, 0.1f, 0.1f, 0, 0, 1, 0.3f}};
    RumbleSource kerb{"rumble/strip", {true, 0.1f, 1, 0.1f, 0, 1.5f, 1, 1, 0}};
    RumbleSource gravel{"rumble/gravel", {true, 0, 1, 0.1f, 0.5f, 0, 0, 0.7f, 1}};
    RumbleSource grass{"rumble/grass", {true, 0, 1, 0.1f, 0.2f, 0, 0, 1.5f, 0.7f}};
    RumbleSource seam{"rumble/startroad2", {true, 0, 1, 0, 0, 0, 0, 1, 0.8f}}; ///< between two kinds of road
    RumbleSource hit{"rumble/hit", {true, 0.4f, 4, 0, 0, 0, 0, 0.5f, 1}};
    RumbleSource cone{"rumble/cone", {true, 0, 1, 0, 0, 0, 0, 0.5f, 1}}; ///< and other loose objects
};
extern RumbleSettings rumbleSettings;
