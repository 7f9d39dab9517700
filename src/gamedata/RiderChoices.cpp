#include "gamedata/RiderChoices.h"

#include "gamedata/Liveries.h"
#include "gamedata/Unlockables.h"

void BindCurrentRider(RiderChoice& choice, RiderData* rider)
{
    choice.rider = rider;
    choice.bikeModel = rider && !rider->IsCustom() ? GetBikeModel(rider->GetBikeModel()) : nullptr;
    choice.livery = -1;
}

static void AddRiders(std::vector<RiderChoice>& list, int championship, uint32_t choiceFlags)
{
    for (BuiltInRiderData* rider : ListRidersOfClass(championship))
    {
        if (IsReservedRiderIndex(rider->index))
            continue;
        RiderChoice& choice = list.emplace_back();
        choice.flags = choiceFlags;
        BindCurrentRider(choice, rider);
    }
}

static void AddGarage(std::vector<RiderChoice>& list, const RiderChoiceSource& profile, int championship,
                      bool unlocked)
{
    for (int i = 0; i < championshipCount; ++i)
    {
        if (championship != championshipCount && championship != i)
            continue;
        for (const GarageEntry& entry : profile.garages[i])
        {
            if (entry.livery == -1 || IsLiveryUnlocked(profile.unlockBits, entry.livery) != unlocked)
                continue;
            RiderChoice& choice = list.emplace_back();
            choice.flags = unlocked ? 0 : RiderChoice::Locked;
            BindCurrentRider(choice, profile.careerRider);
            choice.garageEntry = &entry;
            choice.bikeModel = GetLiveryModel(entry.livery);
            choice.livery = entry.livery;
        }
    }
}

std::vector<RiderChoice> ListSelectableRiders(const RiderChoiceSource& profile, int championship,
                                              uint32_t flags)
{
    const bool ridersUnlocked = unlockSettings.riders || (flags & AllRidersUnlocked);
    const bool garage = profile.careerRider && !(flags & NoGarage);

    std::vector<RiderChoice> list;
    if (!ridersUnlocked && !(flags & NoLockedRiders))
        AddRiders(list, championship, RiderChoice::Locked);
    if (garage)
    {
        AddGarage(list, profile, championship, false);
        AddGarage(list, profile, championship, true);
    }
    if (ridersUnlocked && !(flags & NoUnlockedRiders))
        AddRiders(list, championship, 0);
    return list;
}
