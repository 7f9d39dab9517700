#pragma once
// Who kicks up how much of what: one function for each kind of particle and each sort of source.

#include "view/cameras/Camera.h"
#include "view/effects/Particles.h"

/// What a bike or rider kicks up in one tick.
struct EmitterRequest
{
    float amount = 0; ///< times the kind's spawn rate; 0: nothing
    Vector3 position;
    Vector3 direction;    ///< the movement that they follow, metres a tick
    float upScale = 1;    ///< of how fast they rise by themselves
    float brightness = 1; ///< above 1 they are paler as well
};

struct EmitterConditions
{
    const Camera* view = nullptr; ///< the only one; null when the screen is shared
    int clock = 0;                ///< ticks
    bool isRainy = false;
    bool tyresAreSmokeless = false; ///< wheelspin makes no smoke, as on the grid
};

using BikeEmitter = EmitterRequest (*)(const EffectBike& bike, const EmitterConditions& conditions);
using RiderEmitter = EmitterRequest (*)(const EffectRider& rider);

struct ParticleEmitters
{
    BikeEmitter bike;
    RiderEmitter rider; ///< may be null
};
extern const ParticleEmitters particleEmitters[ParticleKindCount];
