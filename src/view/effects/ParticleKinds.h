#pragma once
// What each kind of particle looks like and how it moves: the settings "particles/KIND/...".

#include "core/TweakVariables.h"
#include "view/effects/Particles.h"

/// A number that changes over a particle's life.
struct ParticleCurve
{
    enum Shape : int
    {
        Linear,
        Quadratic,       ///< slowly at first
        InverseQuadratic ///< slowly at the end
    };

    float start = 0, end = 0;
    Shape shape = Linear;
    float random = 0; ///< added to some particles more than to others

    /// The value at an age is w + x age + y age^2; z is the most that chance adds.
    Vector4 Coefficients(float duration, float scale = 1) const;
};

struct ParticleLook
{
    int texture = 0; ///< a ParticleKind
    int variant = 0;
    float spawnRate = 0;   ///< for each unit that an emitter asks for
    int count = 0;         ///< places in the ring
    int maxDistance = 0;   ///< metres to the camera
    int duration = 1;      ///< ticks
    bool additive = false; ///< shines

    // Where a new one flies: along the emitter's way (scale), turned aside and up by chance; and on its own,
    // up and aside.

    float sprayScale = 0, sprayAside = 0, sprayUp = 0;
    float up = 0, upRandom = 0, aside = 0;

    // Its colour: that of the light on the track there, limited, and one of its own.

    float saturationScale = 1, saturationMax = 1, valueScale = 1, valueMax = 1, hueRandom = 0,
          valueRandom = 0;
    float red = 128, green = 128, blue = 128;
    float shadow = 1;    ///< how much the place's light counts for its own colour
    float radiosity = 1; ///< how much of the place's colour it takes

    ParticleCurve velocity, fall, alpha, fadeIn, size;
    float redChange = 0, greenChange = 0, blueChange = 0; ///< over its life
    float gravity = 0, windage = 0;
    float sizeMax = 0;
};

extern ParticleLook particleLooks[ParticleKindCount];
extern const char* const particleKindNames[ParticleKindCount];
