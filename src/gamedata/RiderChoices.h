#pragma once
// The list from which a player picks a rider and a bike.

#include "gamedata/Upgrades.h"

#include <array>
#include <span>

/// One item: a rider, and for a player's own rider the bike from the garage.
struct RiderChoice
{
    uint32_t flags = 0; ///< Locked
    RiderData* rider = nullptr;
    const GarageEntry* garageEntry = nullptr;
    const BikeModelData* bikeModel = nullptr;
    int livery = -1; ///< of the garage bike

    static constexpr uint32_t Locked = 1;
};

/// Puts a rider into a choice, with the bike of a built-in one. The garage bike is the caller's to add.
void BindCurrentRider(RiderChoice& choice, RiderData* rider);

/// The part of a profile that the list needs.
struct RiderChoiceSource
{
    CustomRiderData* careerRider = nullptr; ///< null before the player has made one
    /// The garages by championship.
    std::array<std::span<const GarageEntry>, championshipCount> garages;
    std::span<const uint32_t> unlockBits;
};

enum RiderListFlag : uint32_t
{
    NoLockedRiders = 1,
    NoUnlockedRiders = 2,
    NoGarage = 4,
    AllRidersUnlocked = 8
};

/// The riders and garage bikes of a championship, or of all for 4: locked riders, locked garage bikes,
/// unlocked garage bikes, unlocked riders.
std::vector<RiderChoice> ListSelectableRiders(const RiderChoiceSource& profile, int championship,
                                              uint32_t flags);
