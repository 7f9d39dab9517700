#pragma once
// What players can earn, as bits of a profile's unlock field. UnlockableGoals.h says what for.

#include "gamedata/Tracks.h"

#include <array>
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
};
extern UnlockSettings unlockSettings;

// The bits. Tracks come first, in four groups of game modes.

constexpr int firstRiderUnlockBit = 132;
constexpr int firstExtraUnlockBit = 186; ///< of the items that UnlockableKindName names
constexpr int firstSingleUnlockBit = 201;
constexpr int legendUnlockBit = 201; ///< the hardest difficulty
constexpr int firstVideoUnlockBit = 202;
/// Videos and bike liveries share their bits. A livery without a number of its own has the bit before them.
constexpr int firstLiveryUnlockBit = 202;

using UnlockBits = std::array<uint32_t, 10>;
/// Also true while everything counts as unlocked.
bool IsUnlocked(std::span<const uint32_t> unlockBits, int bit);
void Unlock(UnlockBits& unlockBits, int bit);

constexpr int RaceResultUnlockBit(int group, int track)
{
    return group * trackCount + track;
}
bool IsRaceResultUnlocked(std::span<const uint32_t> unlockBits, int group, int track);
bool IsVideoUnlocked(std::span<const uint32_t> unlockBits, int video);
bool IsLiveryUnlocked(std::span<const uint32_t> unlockBits, int livery);

/// What kind of thing an unlockable item is, in the chosen language: kinds 3 to 14.
const char* UnlockableKindName(int kind);
