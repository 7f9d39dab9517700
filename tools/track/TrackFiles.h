#pragma once
// The files of a track, as the game reads them.

#include "RoadLight.h"
#include "Sky.h"
#include "common/Save.h"

#include <filesystem>

/// What was drawn, for whoever wants to know.
struct TrackCounts
{
    int triangles[3] = {}; ///< far, middle, near
    int sectors = 0, textures = 0;
};

/// The model and the textures of each weather.
TrackCounts WriteModel(const std::filesystem::path& folder, const std::string& name, const Land& land,
                       const Scene& scene, const RayCaster& rays, const Vector3& sun,
                       const LightMaps& lightMaps, const std::filesystem::path& drawings);

/// `places` are what each sector holds.
void WriteVisibility(const std::filesystem::path& path, const Land& land, const RayCaster& rays,
                     const std::vector<MeshSector>& sectors, std::vector<std::vector<Vector3>> places);

// Extras.cpp
void WriteConeModel(const std::filesystem::path& data);
void WriteCones(const std::filesystem::path& path, const Circuit& circuit, const Land& land);
void WriteDetailBlur(const std::filesystem::path& folder, const std::string& name);

/// Everything else that a race reads: the riders' line, the grid, light, water, settings.
void WriteRaceFiles(const std::filesystem::path& folder, const std::string& name, const Circuit& circuit,
                    const Land& land, const RacingLine& line, const RayCaster& rays);

/// Sky, sea, the light on bikes and the settings of each weather.
void WriteSurroundings(const std::filesystem::path& folder, const std::string& name, const Circuit& circuit,
                       const Land& land, const RayCaster& rays);
