#pragma once
// The garage's bikes and the parts that a player buys for them in the extreme championships: what they cost,
// and how far they bring a bike from its bare form to the full ratings of its rider.

#include "gamedata/Riders.h"

enum class UpgradeCategory
{
    Engine,
    Weight,
    Braking,
    Traction,
    Power
};
constexpr int upgradeCategoryCount = 5;
constexpr int maxUpgradeLevel = 3;

/// A place in the garage, stored in profiles in this layout.
struct GarageEntry
{
    /// Number of the bike livery (Liveries.h), which names the model; -1 while the place is empty.
    int32_t livery = -1;
    uint8_t levels[upgradeCategoryCount] = {}; ///< fitted parts, 0 to 3
    uint8_t spare[3] = {};
};
static_assert(sizeof(GarageEntry) == 12);

/// The names in the chosen language. Level 0 is a bike without that part.
const char* UpgradeCategoryName(int category);
const char* UpgradeLevelName(int level, int category);

/// The price of a part of a level, whatever its category.
int UpgradeCost(const GarageEntry& entry, int level);
/// What all fitted parts bring when the bike is sold.
int UpgradesTotalValue(const GarageEntry& entry);
/// A rider's ratings on a bike with these parts.
Experience ApplyUpgradesToRatings(const GarageEntry& entry, const Experience& ratings);
