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
/// Their numbers, in the same order.
enum SurfaceId : int
{
    SurfaceNone,
    SurfaceJump,
    SurfaceTrack,
    SurfaceDarkTrack,
    SurfacePitlane,
    SurfaceGrass,
    SurfaceSand,
    SurfaceKerb,
    SurfaceGravel,
    SurfaceTyreWall,
    SurfaceCrashBarrier,
    SurfaceConcrete,
    SurfaceBoards,
    SurfaceFencing,
    SurfaceCount
};
static_assert(std::size(materialNames) == SurfaceCount);

/// Whether a lap that is ridden there counts: road, pit lane and kerbs.
constexpr bool IsTrackSurface(int surface)
{
    return (surface >= SurfaceNone && surface <= SurfacePitlane) || surface == SurfaceKerb;
}

constexpr const char* bumpNames[] = {"None", "Grass", "Sand", "Kerb", "Gravel", "Concrete"};

// The values in force. A change to the settings takes effect with the next race.
extern std::array<SurfaceMaterial, std::size(materialNames)> materialTable;
extern std::array<BumpProfile, std::size(bumpNames)> bumpTable;

/// Copies the settings into the tables.
void FillSurfaceTables();
