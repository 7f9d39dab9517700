#pragma once
// What a player adjusts on a bike before a race.

#include <array>
#include <cstdint>

struct BikeSetup
{
    static constexpr int middleLevel = 5;
    static constexpr float maxRatio = 5, maxRatioMultiplier = 50;

    int frontTyre = 0, rearTyre = 0; ///< 0 soft, 1 medium, 2 hard
    int frontSuspension = middleLevel, rearSuspension = middleLevel, rakeTrail = middleLevel; ///< 0 to 10
    std::array<float, 7> gearRatios{-1, -1, -1, -1, -1, -1, -1}; ///< -1: the bike's own
    float gearRatioMultiplier = -1;                              ///< -1: the bike's own
};

/// The form in profiles and in network packets.
struct PackedBikeSetup
{
    std::array<float, 7> gearRatios;
    float gearRatioMultiplier;
    uint16_t levels; ///< tyres in 2 bits each, then the three levels in 4 bits each
    uint16_t spare = 0;
};
static_assert(sizeof(PackedBikeSetup) == 36);

PackedBikeSetup PackBikeSetup(const BikeSetup& setup);
BikeSetup UnpackBikeSetup(const PackedBikeSetup& packed);
