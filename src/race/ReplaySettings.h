#pragma once
// What the replay's camera director finds worth watching.

#include "core/TweakVariables.h"

struct ReplaySettings
{
    IntTweakVariable frameLag{"replay/frame/lag", 2, 0,
                              10}; ///< the target stays while the clock has any of these bits

    struct ActionWeights ///< of what happens to a bike
    {
        FloatTweakVariable finish{"replay/actionweighting/finish", 1.0f, 0.0f, 1.0f};
        FloatTweakVariable crash{"replay/actionweighting/crash", 0.99f, 0.0f, 1.0f};
        FloatTweakVariable overtake{"replay/actionweighting/overtake", 0.95f, 0.0f, 1.0f};
        FloatTweakVariable collision{"replay/actionweighting/collision", 0.8f, 0.0f, 1.0f};
        FloatTweakVariable wheelie{"replay/actionweighting/wheelie", 0.4f, 0.0f, 1.0f};
        FloatTweakVariable position{"replay/actionweighting/position", 0.2f, 0.0f, 1.0f};
        FloatTweakVariable victory{"replay/actionweighting/victory", 0.1f, 0.0f, 1.0f};
    } action;

    /// A factor on that, by the bike's position in the race.
    FloatTweakVariable raceOrder[20] = {
        {"replay/raceorder/0", 1.0f, 0.0f, 1.0f},  {"replay/raceorder/1", 0.9f, 0.0f, 1.0f},
        {"replay/raceorder/2", 0.9f, 0.0f, 1.0f},  {"replay/raceorder/3", 0.8f, 0.0f, 1.0f},
        {"replay/raceorder/4", 0.8f, 0.0f, 1.0f},  {"replay/raceorder/5", 0.7f, 0.0f, 1.0f},
        {"replay/raceorder/6", 0.7f, 0.0f, 1.0f},  {"replay/raceorder/7", 0.6f, 0.0f, 1.0f},
        {"replay/raceorder/8", 0.6f, 0.0f, 1.0f},  {"replay/raceorder/9", 0.5f, 0.0f, 1.0f},
        {"replay/raceorder/10", 0.5f, 0.0f, 1.0f}, {"replay/raceorder/11", 0.4f, 0.0f, 1.0f},
        {"replay/raceorder/12", 0.4f, 0.0f, 1.0f}, {"replay/raceorder/13", 0.3f, 0.0f, 1.0f},
        {"replay/raceorder/14", 0.3f, 0.0f, 1.0f}, {"replay/raceorder/15", 0.2f, 0.0f, 1.0f},
        {"replay/raceorder/16", 0.2f, 0.0f, 1.0f}, {"replay/raceorder/17", 0.1f, 0.0f, 1.0f},
        {"replay/raceorder/18", 0.1f, 0.0f, 1.0f}, {"replay/raceorder/19", 0.0f, 0.0f, 1.0f}};
};
inline ReplaySettings replaySettings;
