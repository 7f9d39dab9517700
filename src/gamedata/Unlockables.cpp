#include "gamedata/Unlockables.h"

#include "gamedata/Liveries.h"
#include "gamedata/TextIds.h"

UnlockSettings unlockSettings;

bool IsLiveryUnlocked(std::span<const uint32_t> unlockBits, int livery)
{
    if (unlockSettings.liveries || unlockSettings.everything)
        return true;
    const size_t bit = firstLiveryUnlockBit + (livery >= 0 && livery < bikeLiveryCount ? livery : -1);
    return bit / 32 < unlockBits.size() && unlockBits[bit / 32] >> bit % 32 & 1;
}

const char* UnlockableKindName(int kind)
{
    return LookupText(textFirstUnlockableKind + (kind >= 3 && kind <= 14 ? kind - 3 : 0));
}
