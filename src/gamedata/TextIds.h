#pragma once
// The texts of this folder. The message files hold them under these numbers.

#include "core/Texts.h"

constexpr TextId textFirstCountry = 453; ///< 43 names, in the order of countryCodes

constexpr TextId textOptionValues[] = {993, 990, 991}; ///< of an option with three values
constexpr TextId textOptionValueNoMode = 994;          ///< value 1 where no game mode is chosen

constexpr TextId textFirstChampionship = 1600;    ///< 4 names
constexpr TextId textFirstUpgradeCategory = 1604; ///< 5 names: engine, weight, braking, traction, power
constexpr TextId textFirstUpgradeLevel = 1609;    ///< 15 names: levels 1 to 3 of each category
constexpr TextId textFirstUnlockableKind = 1624;  ///< 12 names, of kinds 3 to 14
