#include "gamedata/BikeSetup.h"

PackedBikeSetup PackBikeSetup(const BikeSetup& setup)
{
    const int levels = (setup.frontTyre & 3) | (setup.rearTyre & 3) << 2 | (setup.frontSuspension & 15) << 4 |
                       (setup.rearSuspension & 15) << 8 | (setup.rakeTrail & 15) << 12;
    return {setup.gearRatios, setup.gearRatioMultiplier, uint16_t(levels)};
}

BikeSetup UnpackBikeSetup(const PackedBikeSetup& packed)
{
    BikeSetup setup;
    setup.frontTyre = packed.levels & 3;
    setup.rearTyre = packed.levels >> 2 & 3;
    setup.frontSuspension = packed.levels >> 4 & 15;
    setup.rearSuspension = packed.levels >> 8 & 15;
    setup.rakeTrail = packed.levels >> 12 & 15;
    setup.gearRatios = packed.gearRatios;
    setup.gearRatioMultiplier = packed.gearRatioMultiplier;
    return setup;
}
