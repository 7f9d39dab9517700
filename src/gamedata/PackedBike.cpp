#include "gamedata/PackedBike.h"

#include "gamedata/BikeGameData.h"
#include "gamedata/BikeModels.h"
#include "gamedata/SettingValues.h"

#include <algorithm>
#include <cstddef>

static_assert(offsetof(PackedBike, manualGears) == 4 && offsetof(PackedBike, customBike) == 45 &&
              offsetof(PackedBike, bikeModelIndex) == 48 && offsetof(PackedBike, riderTexture) == 96 &&
              offsetof(PackedBike, cornering) == 176 && offsetof(PackedBike, wetWeather) == 212 &&
              offsetof(PackedBike, gearRatios) == 236 && offsetof(PackedBike, appearance) == 276);

/// Calls back with each stored value and its setting.
template <class Packed, class Bike, class Callback>
static void ForEachField(Packed& packed, Bike& bike, Callback callback)
{
    callback(packed.type, bike.type);
    callback(packed.manualGears, bike.manualGears);
    callback(packed.meshName, bike.meshName);
    callback(packed.customBike, bike.customBike);
    callback(packed.playerNumber, bike.playerNumber);
    callback(packed.riderTexture, bike.riderTexture);
    callback(packed.cornering, bike.cornering);
    callback(packed.braking, bike.braking);
    callback(packed.throttle, bike.throttle);
    callback(packed.transmission, bike.transmission);
    callback(packed.position, bike.position);
    callback(packed.wantedFinishPosition, bike.wantedFinishPosition);
    callback(packed.simOffroad, bike.simOffroad);
    callback(packed.simHandling, bike.simHandling);
    callback(packed.simCollision, bike.simCollision);
    callback(packed.wetWeather, bike.wetWeather);
    callback(packed.tyresFront, bike.tyresFront);
    callback(packed.tyresRear, bike.tyresRear);
    callback(packed.suspensionFront, bike.suspensionFront);
    callback(packed.suspensionRear, bike.suspensionRear);
    callback(packed.rakeTrail, bike.rakeTrail);
    for (size_t i = 0; i < std::size(bike.gearRatios); ++i)
        callback(packed.gearRatios[i], bike.gearRatios[i]);
    callback(packed.gearRatioMultiplier, bike.gearRatioMultiplier);
    callback(packed.powerslideSensitivity, bike.powerslideSensitivity);
    callback(packed.bikeNumber, bike.bikeNumber);
}

PackedBike PackBikeGameData(const BikeGameData& bike)
{
    PackedBike packed;
    ForEachField(packed, bike, GetSetting());
    CopyText(packed.fullName, bike.fullName.Text());
    packed.bikeModelIndex = bike.bikeModelIndex;
    packed.appearance = bike.appearance;
    return packed;
}

bool IsRidden(const PackedBike& packed)
{
    return BikeType(packed.type) != BikeType::Off && packed.type < bikeTypeNames.size() &&
           GetBikeModel(packed.bikeModelIndex);
}

void UnpackGameDataBlock(BikeGameData& bike, const PackedBike& packed)
{
    ForEachField(packed, bike, SetSetting());
    const auto end = std::find(std::begin(packed.fullName), std::end(packed.fullName), '\0');
    bike.SetRiderName({std::begin(packed.fullName), end});
    bike.SetModel(packed.bikeModelIndex);
    bike.appearance = packed.appearance;
}
