#include "gamedata/PackedBike.h"

#include "core/Strings.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/BikeModels.h"

#include <algorithm>
#include <cstddef>
#include <string>

static_assert(offsetof(PackedBike, manualGears) == 4 && offsetof(PackedBike, customBike) == 45 &&
              offsetof(PackedBike, bikeModelIndex) == 48 && offsetof(PackedBike, riderTexture) == 96 &&
              offsetof(PackedBike, cornering) == 176 && offsetof(PackedBike, wetWeather) == 212 &&
              offsetof(PackedBike, gearRatios) == 236 && offsetof(PackedBike, appearance) == 276);

PackedBike PackBikeGameData(const BikeGameData& bike)
{
    PackedBike packed;
    packed.type = uint8_t(BikeType(bike.type));
    packed.manualGears = bike.manualGears;
    CopyText(packed.meshName, bike.meshName.Text());
    packed.customBike = bike.customBike;
    packed.bikeModelIndex = bike.bikeModelIndex;
    packed.playerNumber = bike.playerNumber;
    CopyText(packed.riderTexture, bike.riderTexture.Text());
    CopyText(packed.fullName, bike.fullName.Text());
    packed.cornering = bike.cornering;
    packed.braking = bike.braking;
    packed.throttle = bike.throttle;
    packed.transmission = bike.transmission;
    packed.position = bike.position;
    packed.wantedFinishPosition = bike.wantedFinishPosition;
    packed.simOffroad = bike.simOffroad;
    packed.simHandling = bike.simHandling;
    packed.simCollision = bike.simCollision;
    packed.wetWeather = bike.wetWeather;
    packed.tyresFront = bike.tyresFront;
    packed.tyresRear = bike.tyresRear;
    packed.suspensionFront = bike.suspensionFront;
    packed.suspensionRear = bike.suspensionRear;
    packed.rakeTrail = bike.rakeTrail;
    std::copy(std::begin(bike.gearRatios), std::end(bike.gearRatios), packed.gearRatios);
    packed.gearRatioMultiplier = bike.gearRatioMultiplier;
    packed.powerslideSensitivity = bike.powerslideSensitivity;
    packed.bikeNumber = bike.bikeNumber;
    packed.appearance = bike.appearance;
    return packed;
}

bool IsRidden(const PackedBike& packed)
{
    return BikeType(packed.type) != BikeType::Off && packed.type < bikeTypeNames.size() &&
           GetBikeModel(packed.bikeModelIndex);
}

/// The text of a stored field, which may lack its terminator.
template <size_t N>
static std::string TextOf(const char (&field)[N])
{
    return {field, std::find(field, field + N, '\0')};
}

void UnpackGameDataBlock(BikeGameData& bike, const PackedBike& packed)
{
    bike.type.SetAllowed(packed.type < bikeTypeNames.size() ? BikeType(packed.type) : BikeType::Off);
    bike.manualGears.SetAllowed(packed.manualGears != 0);
    bike.meshName.Set(TextOf(packed.meshName));
    bike.customBike.SetAllowed(packed.customBike != 0);
    bike.bikeModelIndex = GetBikeModel(packed.bikeModelIndex) ? packed.bikeModelIndex : 0;
    bike.playerNumber.SetClamped(packed.playerNumber);
    bike.riderTexture.Set(TextOf(packed.riderTexture));
    bike.SetRiderName(TextOf(packed.fullName));
    bike.cornering.SetClamped(packed.cornering);
    bike.braking.SetClamped(packed.braking);
    bike.throttle.SetClamped(packed.throttle);
    bike.transmission.SetClamped(packed.transmission);
    bike.position.SetClamped(packed.position);
    bike.wantedFinishPosition.SetClamped(packed.wantedFinishPosition);
    bike.simOffroad.SetClamped(packed.simOffroad);
    bike.simHandling.SetClamped(packed.simHandling);
    bike.simCollision.SetClamped(packed.simCollision);
    bike.wetWeather.SetAllowed(packed.wetWeather != 0);
    bike.tyresFront.SetClamped(packed.tyresFront);
    bike.tyresRear.SetClamped(packed.tyresRear);
    bike.suspensionFront.SetClamped(packed.suspensionFront);
    bike.suspensionRear.SetClamped(packed.suspensionRear);
    bike.rakeTrail.SetClamped(packed.rakeTrail);
    for (size_t i = 0; i < std::size(bike.gearRatios); ++i)
        bike.gearRatios[i].SetClamped(packed.gearRatios[i]);
    bike.gearRatioMultiplier.SetClamped(packed.gearRatioMultiplier);
    bike.powerslideSensitivity.SetClamped(packed.powerslideSensitivity);
    bike.bikeNumber.SetClamped(packed.bikeNumber);
    bike.appearance = packed.appearance;
    bike.appearance.Check();
}
