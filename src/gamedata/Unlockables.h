#pragma once
// What players can earn, as bits of a profile's unlock field.

#include "core/TweakVariables.h"

#include <span>

/// What counts as unlocked although nobody has earned it.
struct UnlockSettings
{
    BoolTweakVariable everything{"debugcheat/oxooibwxhdbjz", false};
    BoolTweakVariable tracks{"game/unlock_tracks", false};
    BoolTweakVariable videos{"game/unlock_videos", false};
    BoolTweakVariable riders{"game/unlock_all_riders", false};
    BoolTweakVariable liveries{"game/unlock_liveries", false};
    BoolTweakVariable minigames{"debugcheat/minigames_unlocked", false};
    BoolTweakVariable freeCredits{"debugcheat/freecredits", false};
};
extern UnlockSettings unlockSettings;

/// The first bit of the bike liveries. A livery without a number of its own has the bit before it.
constexpr int firstLiveryUnlockBit = 202;
bool IsLiveryUnlocked(std::span<const uint32_t> unlockBits, int livery);

/// What kind of thing an unlockable item is, in the chosen language: kinds 3 to 14.
const char* UnlockableKindName(int kind);
