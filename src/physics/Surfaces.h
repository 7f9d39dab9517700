#pragma once
// What the ground is made of. Every triangle of a track names a material and a bump profile by number.

#include <array>

struct SurfaceMaterial
{
    float friction = 1; ///< 0 to 1
    float hardness = 1; ///< 0 to 1; scales what bounces back
    float drag = 1;     ///< 1 on tarmac, up to 100
};

/// Waves across the road, felt by the suspension.
struct BumpProfile
{
    float amp = 0;        ///< metres
    float wavelength = 0; ///< metres
};

constexpr const char* materialNames[] = {"None",         "Jump",     "Track",  "DarkTrack", "Pitlane",
                                         "Grass",        "Sand",     "Kerb",   "Gravel",    "TyreWall",
                                         "CrashBarrier", "Concrete", "Boards", "Fencing"};
constexpr const char* bumpNames[] = {"None", "Grass", "Sand", "Kerb", "Gravel", "Concrete"};
constexpr int trackMaterial = 2;

// The values in force. A change of the settings acts from the next race on.
extern std::array<SurfaceMaterial, std::size(materialNames)> materialTable;
extern std::array<BumpProfile, std::size(bumpNames)> bumpTable;

/// Copies the settings into the tables.
void FillSurfaceTables();
