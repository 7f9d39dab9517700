#include "gamedata/Unlockables.h"

#include "gamedata/Liveries.h"
#include "gamedata/TextIds.h"

UnlockSettings unlockSettings;

bool IsUnlocked(std::span<const uint32_t> unlockBits, int bit)
{
    return unlockSettings.everything ||
           (bit >= 0 && size_t(bit) / 32 < unlockBits.size() && unlockBits[bit / 32] >> bit % 32 & 1);
}

void Unlock(UnlockBits& unlockBits, int bit)
{
    if (bit >= 0 && size_t(bit) / 32 < unlockBits.size())
        unlockBits[bit / 32] |= 1u << bit % 32;
}

bool IsRaceResultUnlocked(std::span<const uint32_t> unlockBits, int group, int track)
{
    return IsUnlocked(unlockBits, RaceResultUnlockBit(group, track));
}

bool IsVideoUnlocked(std::span<const uint32_t> unlockBits, int video)
{
    return IsUnlocked(unlockBits, firstVideoUnlockBit + video);
}

bool IsLiveryUnlocked(std::span<const uint32_t> unlockBits, int livery)
{
    const bool known = livery >= 0 && livery < bikeLiveryCount;
    return unlockSettings.liveries || IsUnlocked(unlockBits, firstLiveryUnlockBit + (known ? livery : -1));
}

const char* UnlockableKindName(int kind)
{
    return LookupText(textFirstUnlockableKind + (kind >= 3 && kind <= 14 ? kind - 3 : 0));
}
