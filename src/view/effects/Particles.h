#pragma once
// Smoke, dust, spray, sparks, grass and gravel.
//
// The card moves them. A particle is one vertex that says where, when and how fast it was born; the vertex
// program Particles (assets/shaders/vertex.glsl) works out the rest of its life from its age. Each kind has a
// ring of places in one buffer, and settings "particles/KIND/..." (ParticleKinds.cpp). Emitters
// (ParticleEmitters.h) say who kicks up how much of what.
//
//     LoadParticleTextures();          // with the race
//     UpdateParticles(sources);        // every tick
//     DrawParticles(camera);           // in each view, after everything solid

#include "view/cameras/Camera.h"
#include "view/effects/EffectSources.h"

enum ParticleKind : int
{
    ParticleGrass,
    ParticleGravel,
    ParticleSmoke,
    ParticleSpark,
    ParticleSpray,
    ParticleDust,
    ParticleKindCount
};

/// There are none when the screen is shared.
void LoadParticleTextures();
/// When the race's clock jumps, as in a replay, all particles go.
void UpdateParticles(const EffectSources& sources);
void DrawParticles(const Camera& camera);

/// How many of one kind are alive.
int CountParticles(ParticleKind kind);
