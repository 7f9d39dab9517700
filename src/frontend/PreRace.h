#pragma once
// What else can be chosen before a race for one player: under the third button of the race options.

#include "frontend/RaceOptions.h"

enum class PreRaceRow : uint8_t
{
    Laps,
    BikeSetup,
    SkillPoints, ///< these two only for a rider of the player's own
    EditRider,
    Ghost,
    LoadGhost,
    PlayerOptions
};
void ShowPreRaceOptions(PlayerProfile& player, RaceChoices& choices, const std::vector<PreRaceRow>& rows);
