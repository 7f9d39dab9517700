#pragma once
// A race entry as ghosts and replays store it. Reading one back passes every value through its setting's own
// rules, so that a damaged file can't put an entry outside its ranges.

#include "gamedata/RiderAppearance.h"

#include <cstdint>

class BikeGameData;

struct PackedBike
{
    uint8_t type = 0;
    uint8_t reserved1[3] = {};
    uint8_t manualGears = 0;
    char meshName[40] = {};
    uint8_t customBike = 0;
    uint8_t reserved2[2] = {};
    int32_t bikeModelIndex = 0;
    int32_t playerNumber = 0;
    uint8_t reserved3[40] = {};
    char riderTexture[40] = {};
    char fullName[40] = {};
    int32_t cornering = 0, braking = 0, throttle = 0, transmission = 0;
    int32_t position = 0, wantedFinishPosition = 0;
    float simOffroad = 0, simHandling = 0, simCollision = 0;
    int32_t wetWeather = 0;
    float tyresFront = 0, tyresRear = 0, suspensionFront = 0, suspensionRear = 0, rakeTrail = 0;
    float gearRatios[7] = {};
    float gearRatioMultiplier = 0;
    int32_t powerslideSensitivity = 0;
    int32_t bikeNumber = 0;
    RiderAppearance appearance;
};
static_assert(sizeof(PackedBike) == 952);

PackedBike PackBikeGameData(const BikeGameData& bike);
/// Whether somebody rides it, on a bike that exists. A recording of any other bike can't be played.
bool IsRidden(const PackedBike& packed);
void UnpackGameDataBlock(BikeGameData& bike, const PackedBike& packed);
