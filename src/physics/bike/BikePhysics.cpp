#include "physics/bike/BikePhysics.h"

#include "core/SettingsLines.h"
#include "files/DataFiles.h"
#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "physics/bike/BikeTweaks.h"

#include <algorithm>
#include <cmath>

/// The spheres of the settings, from the centre of mass.
static std::vector<Sphere> BodySpheres(const BikeHandling& handling)
{
    std::vector<Sphere> spheres;
    for (int i = 0; i < std::clamp<int>(bikeTweaks.sphereCount, 0, std::size(bikeTweaks.sphere)); ++i)
    {
        const BikeSphereTweaks& s = bikeTweaks.sphere[i];
        spheres.push_back({{s.x, s.y - handling.centreY, s.z - handling.centreZ}, s.radius});
    }
    return spheres;
}

BikePhysics::BikePhysics(BikeOwner& owner) : owner(owner), body(owner), skin(body), physObj(&skin, body)
{
    skin.bodySpheres.SetSpheres(BodySpheres(body.handling));
    skin.Setup(body.position, body.rotation);
    physObj.collidesWithBikes = !owner.entry.ghosted;
    RefreshGearMode(*this);
}

std::unique_ptr<BikePhysics> CreateBikePhysObj(BikeOwner& owner)
{
    LoadGenericBikeParams("cache|", owner);
    auto bike = std::make_unique<BikePhysics>(owner);
    if (owner.entry.IsGhost())
        physicsWorld.secondaryObjects.Add(bike->physObj);
    else
        physicsWorld.movableObjects.Add(bike->physObj);
    return bike;
}

void RefreshGearMode(BikePhysics& bike)
{
    bike.body.gearbox.mode = bike.owner.entry.manualGears ? GearMode::Manual : GearMode::ShiftPoints;
}

void LoadGenericBikeParams(std::string_view prefix, const BikeOwner& owner)
{
    ApplyRiderAttributes(owner);
    const std::string folder = std::string(prefix) + owner.entry.folder;
    LoadTweakFile(folder + "generic.params");
    LoadTweakFile(folder + (owner.entry.IsComputer() ? "ai" : owner.entry.params) + ".params");
}

/// What a skill of 0 to 100 percent is worth: much at the beginning, less and less later.
static float AttributeCurve(int percent)
{
    const float x = float(percent) * 0.01f, rest = 1 - x;
    if (x <= 0)
        return 0;
    return std::clamp(x * std::sqrt(x) + rest * (1 - rest * rest), 0.0f, 1.0f);
}

void ApplyRiderAttributes(const BikeOwner& owner)
{
    const BikeEntry& entry = owner.entry;
    const auto& debug = bikeTweaks.skillOverride;
    TweakKindFactors skills{AttributeCurve(entry.cornering), AttributeCurve(entry.braking),
                            AttributeCurve(entry.throttle), AttributeCurve(entry.transmission)};
    if (debug.active)
        skills = {AttributeCurve(int(debug.cornering)), AttributeCurve(int(debug.braking)),
                  AttributeCurve(int(debug.throttle)), AttributeCurve(int(debug.transmission))};
    if (entry.IsComputer())
        for (float* skill : {&skills.cornering, &skills.braking, &skills.throttle, &skills.transmission})
            *skill = raceConditions.legendaryRiders ? 1 : 1 - (1 - *skill) * 0.5f;
    tweakKindFactors = skills;
}
