#pragma once
// The light of bikes, riders, their visors and windscreens: that of the place where they stand, and the
// surroundings that they mirror.
//
//     const StageFunction leather =
//         LightSetup::Instance().SetupRiderLighting({.position = place, .shine = 0.4f, .reflection = 0.2f});
//     mesh.DrawSkinned(bones, 0, {word, leather}); // before the next object is set up

#include "core/Singleton.h"
#include "render/RadiosityMap.h"
#include "render/TextureStages.h"

struct LitObject
{
    Vector3 position{};      ///< in the world
    bool fullBright = false; ///< equally bright everywhere: ghosts
    float shine = 0;         ///< how much the sun shines in it, up to 1
    float surroundings = 0;  ///< how bright the mirrored surroundings are; below 0: as for the last object
    float reflection = 0;    ///< how much it mirrors, up to 1
    float alpha = 255;
    /// What a bike has been through, each up to 1; seen where there is a texture of wear.
    float scratches = 0, grass = 0, gravel = 0;
};

class LightSetup : public Idiom::Singleton<LightSetup>
{
public:
    /// Before a race or a bike viewer is set up. The textures belong to others.
    void Reset() { *this = {}; }

    /// Reads the track's light map, unless "display/radiosity/enable" is off.
    void LoadRadiosityMap(std::string_view path);
    void LoadRadiosityBounds(std::string_view path, const Vector3& trackOffset);
    /// The light at a place, channels from 0 to 255, 128 being neutral.
    LightColour SampleRadiosity(const Vector3& position) const { return map.Sample(position); }

    /// The surroundings that bikes and riders mirror.
    void SetReflectionTexture(Texture* texture) { reflection = texture; }
    Texture* faintReflection = nullptr; ///< the same in a single colour, for what hardly mirrors
    Texture* wear = nullptr;            ///< where paint gets scratched (red) and dirty (green) first

    StageFunction SetupBikeLighting(const LitObject& object);
    /// A lamp shines by itself, up to 1.
    StageFunction SetupLampLighting(const LitObject& object, float level);
    StageFunction SetupRiderLighting(const LitObject& object);
    StageFunction SetupVisorLighting(const LitObject& object);
    /// `shiny` glass also shows the sun.
    StageFunction SetupWindscreenLighting(const LitObject& object, bool shiny);

private:
    struct Materials;
    void Begin(const LitObject& object);
    void SetupPaint(const LitObject& object);
    void SetReflection(float amount, float alpha);
    Texture* ChooseReflection() const;

    Texture* reflection = nullptr;
    bool isFaint = false; ///< the object that is drawn hardly mirrors
    bool isWorn = false;
    bool shinyGlass = false;
    RadiosityMap map;
};

/// Brings the light (RenderState.h) in line with the light map at a place.
void ApplyRadiosityLight(const Vector3& position);
