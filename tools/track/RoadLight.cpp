#include "RoadLight.h"

#include "Materials.h"

#include <algorithm>
#include <cmath>

// The maps

namespace
{
class RoadLight
{
public:
    RoadLight(const Land& land, const RacingLine& line, const RayCaster& rays, const Vector3& sun);
    LightMaps Make() const;

private:
    static constexpr int size = lightMapSize;
    static constexpr int coarse = 8, coarseSize = size / coarse + 1; ///< the sky's light changes slowly

    struct Spot
    {
        Vector3 place;
        double right; ///< of the road's centre
    };
    /// Rows count through all sectors.
    Spot At(int row, int x) const;
    Exposure SkyOf(int row, int x) const;
    void MakeRow(int row, LightMaps& maps) const;
    Tint Tarmac(double along, double right) const;
    Tint Verge(const CrossSection& cut, const Spot& spot) const;

    const Land& land;
    const RacingLine& line;
    const RayCaster& rays;
    const Vector3 sun;
    std::vector<CrossSection> cuts; ///< by row
    std::vector<Exposure> skies;
};
}

RoadLight::RoadLight(const Land& land, const RacingLine& line, const RayCaster& rays, const Vector3& sun)
    : land(land),
      line(line),
      rays(rays),
      sun(sun),
      cuts(land.SectorCount() * size),
      skies(land.SectorCount() * coarseSize * coarseSize)
{
    ForAll(int(cuts.size()), [&](int i)
           { cuts[i] = land.Cut((i / size + double(i % size) / (size - 1)) * land.SectorLength()); });
    ForAll(int(skies.size()),
           [&](int i)
           {
               const int x = std::min(i % coarseSize * coarse, size - 1);
               const int y = std::min(i / coarseSize % coarseSize * coarse, size - 1);
               const Vector3 place = At(i / (coarseSize * coarseSize) * size + y, x).place;
               skies[i] = SkyAt(rays, place + Vector3{0, 0.08f, 0}, {0, 1, 0}, 48, Chance(i) * 6.28f);
           });
}

RoadLight::Spot RoadLight::At(int row, int x) const
{
    const CrossSection& cut = cuts[row];
    const float texel = float(x) + 0.5f;
    int rail = 0;
    while (rail + 2 < RailCount && texel > railTexels[rail + 1])
        ++rail;
    const float part = (texel - railTexels[rail]) / (railTexels[rail + 1] - railTexels[rail]);
    return {cut.place[rail] + (cut.place[rail + 1] - cut.place[rail]) * part,
            cut.right[rail] + (cut.right[rail + 1] - cut.right[rail]) * part};
}

Exposure RoadLight::SkyOf(int row, int x) const
{
    const int y = row % size;
    const float right = float(x % coarse) / coarse, down = float(y % coarse) / coarse;
    const Exposure* const corner = &skies[(row / size * coarseSize + y / coarse) * coarseSize + x / coarse];
    const auto blend = [&](float Exposure::*value)
    {
        return (corner[0].*value * (1 - right) + corner[1].*value * right) * (1 - down) +
               (corner[coarseSize].*value * (1 - right) + corner[coarseSize + 1].*value * right) * down;
    };
    return {0, blend(&Exposure::sky), blend(&Exposure::ground)};
}

/// Tarmac that was laid in lanes and darkened by tyres, most of all where everybody rides.
Tint RoadLight::Tarmac(double along, double right) const
{
    const LinePoint ridden = line.At(along);
    const double beside = right - ridden.right;
    const double work = std::min(0.45 + std::fabs(ridden.effort) / 14 + std::fabs(ridden.bend) * 14, 1.0);
    // A groove where most bikes ride, under a broad veil.
    const double rubber = work *
                          (0.21 * std::exp(-beside * beside / 4) + 0.13 * std::exp(-beside * beside / 0.6)) *
                          (1 + 0.35 * Fractal(along / 60, beside * 0.8, 2, 96));

    const double lane = (right - firstLane) / laneWidth,
                 toSeam = std::fabs(lane - std::round(lane)) * laneWidth;
    const double seam = 0.055 * (1 - SmoothStep(0.03, 0.10, toSeam));
    const double laid = 0.05 * (Chance(int(std::floor(lane + 0.5)), int(along / 260), 97) - 0.5) +
                        0.10 * (Chance(int((along + 40) / 420), 0, 106) - 0.5);
    // The paver and all who rode here have left streaks along the way.
    const double streaks =
        0.05 * Fractal(right * 0.9, along / 70, 4, 107) + 0.03 * Noise(right * 4.5, along / 25, 108);
    return Tint{} * float((1 - rubber) * (1 - seam + laid + streaks));
}

/// The land's own colour, and that of bare earth beside the road.
Tint RoadLight::Verge(const CrossSection& cut, const Spot& spot) const
{
    if (isNight)
        return {};
    const double beside =
        std::min(std::fabs(spot.right - cut.right[LeftEdge]), std::fabs(spot.right - cut.right[RightEdge]));
    const double earth =
        std::exp(-beside / 0.9) * (0.85 + 0.9 * Fractal(cut.along / 2.3, spot.right * 1.3, 3, 105));
    return Mix(land.Colour(spot.place, {cut.along, spot.right, std::fabs(spot.right)}), Hex(0xC0B4A0),
               float(std::clamp(earth, 0.0, 0.9)));
}

/// The light map lies over what a wet road mirrors, too, and must not darken it like the road itself. Most is
/// mirrored where the road is hollow and water stands.
static Tint WetLight(const Tint& light, double along, double right)
{
    const float hollow = Fractal(along / 7, right / 2.6, 4, 98) + 0.25f * Fractal(along / 70, 0, 2, 99),
                water = float(SmoothStep(0.10, 0.34, hollow));
    return Mix(light, {}, 0.25f + 0.25f * water) * (0.97f + 0.07f * water);
}

void RoadLight::MakeRow(int row, LightMaps& maps) const
{
    const CrossSection& cut = cuts[row];
    const double along = std::fmod(cut.along, land.course.Length());
    for (int x = 0; x < size; ++x)
    {
        const Spot spot = At(row, x);
        Exposure exposure = SkyOf(row, x);
        exposure.sun = sun.y * SunAt(rays, spot.place + Vector3{0, 0.1f, 0}, sun, 9, Chance(x, row) * 6.28f);
        if (isNight)
            exposure.lamps = rays.LampLight(spot.place, {0, 1, 0});

        const bool onRoad = spot.right > cut.right[LeftEdge] - 1 && spot.right < cut.right[RightEdge] + 1;
        const bool onGrass =
            spot.right < cut.right[LeftGravel] + 0.6 || spot.right > cut.right[RightGravel] - 0.6;
        const Tint colour = onRoad                                      ? Tarmac(along, spot.right)
                            : onGrass && cut.pits[spot.right > 0] < 0.5 ? Verge(cut, spot)
                                                                        : Tint{};
        for (int weather = 0; weather < weathers; ++weather)
        {
            Tint light = Light(exposure, weather) * colour;
            if (weather == 2 && onRoad)
                light = WetLight(light, along, spot.right);
            maps.pictures[weather][row / size].At(x, row % size) = {light * 0.5f};
        }
    }
}

LightMaps RoadLight::Make() const
{
    LightMaps maps;
    for (std::vector<Picture>& pictures : maps.pictures)
        for (int i = 0; i < land.SectorCount(); ++i)
            pictures.emplace_back(size, size);
    ForAll(int(cuts.size()), [&](int row) { MakeRow(row, maps); });
    return maps;
}

LightMaps MakeLightMaps(const Land& land, const RacingLine& line, const RayCaster& rays, const Vector3& sun)
{
    return RoadLight(land, line, rays, sun).Make();
}
