#include "physics/Surfaces.h"

#include "core/TweakVariables.h"

std::array<SurfaceMaterial, std::size(materialNames)> materialTable;
std::array<BumpProfile, std::size(bumpNames)> bumpTable;

namespace
{
struct MaterialTweaks
{
    FloatTweakVariable friction, hardness, drag;
};
struct BumpTweaks
{
    FloatTweakVariable amp, wavelength;
};
}

#define MATERIAL(name, friction, hardness, drag)                                                             \
    {                                                                                                        \
        {"material/" name "/friction", friction, 0.0f, 1.0f},                                                \
            {"material/" name "/hardness", hardness, 0.0f, 1.0f},                                            \
            {"material/" name "/drag", drag, 0.0f, 100.0f},                                                  \
    }
#define BUMP(name, amp, wavelength)                                                                          \
    {                                                                                                        \
        {"bump/" name "/amp", amp, 0.0f, 0.2f}, {"bump/" name "/wavelength", wavelength, 0.0f, 5.0f},        \
    }

// Both in the order of their names in the header.
static const MaterialTweaks materialTweaks[] = {
    MATERIAL("None", 1.0f, 0.0f, 1.0f),         MATERIAL("Jump", 1.0f, 1.0f, 1.0f),
    MATERIAL("Track", 1.0f, 1.0f, 1.0f),        MATERIAL("DarkTrack", 1.0f, 1.0f, 1.0f),
    MATERIAL("Pitlane", 1.0f, 1.0f, 1.0f),      MATERIAL("Grass", 0.6f, 0.4f, 10.0f),
    MATERIAL("Sand", 0.983f, 0.2f, 25.0f),      MATERIAL("Kerb", 1.0f, 1.0f, 1.0f),
    MATERIAL("Gravel", 0.4f, 0.2f, 50.0f),      MATERIAL("TyreWall", 1.0f, 0.0f, 50.0f),
    MATERIAL("CrashBarrier", 1.0f, 0.0f, 1.0f), MATERIAL("Concrete", 1.0f, 1.0f, 1.0f),
    MATERIAL("Boards", 1.0f, 0.0f, 1.0f),       MATERIAL("Fencing", 1.0f, 0.0f, 1.0f),
};
static const BumpTweaks bumpTweaks[] = {
    BUMP("None", 0.0f, 0.0f),  BUMP("Grass", 0.02f, 0.8f),  BUMP("Sand", 0.025f, 1.5f),
    BUMP("Kerb", 0.01f, 0.8f), BUMP("Gravel", 0.03f, 2.0f), BUMP("Concrete", 0.0f, 0.0f),
};

void FillSurfaceTables()
{
    for (size_t i = 0; i < materialTable.size(); ++i)
        materialTable[i] = {materialTweaks[i].friction, materialTweaks[i].hardness, materialTweaks[i].drag};
    for (size_t i = 0; i < bumpTable.size(); ++i)
        bumpTable[i] = {bumpTweaks[i].amp, bumpTweaks[i].wavelength};
}
