#include "render/LightSetup.h"

#include "render/BikeSettings.h"
#include "render/PictureCheats.h"
#include "render/SceneSettings.h"

#include <algorithm>
#include <utility>

void LightSetup::LoadRadiosityMap(std::string_view path)
{
    map = {};
    if (scene.radiosity.enable)
        map.Load(path);
}

void LightSetup::LoadRadiosityBounds(std::string_view path, const Vector3& trackOffset)
{
    map.LoadBounds(path, trackOffset);
    SetLightMapPlace(map.Bounds());
}

void ApplyRadiosityLight(const Vector3& position)
{
    LightingFactors factors;
    if (scene.radiosity.enable)
    {
        const LightColour light = LightSetup::Instance().SampleRadiosity(position);
        const float red = light.red / 128, green = light.green / 128, blue = light.blue / 128;
        const float level = (red + green + blue) / 3, colourful = scene.radiosity.factor;
        const auto mix = [&](float channel) { return colourful * channel + (1 - colourful) * level; };
        factors = {level, mix(red), mix(green), mix(blue)};
    }
    if (factors != GetLight().factors)
        SetLightingFactors(factors);
}

// How the textures of a mesh join. Its own ones are the livery and, for some parts, a normal map.

struct LightSetup::Materials
{
    /// `lit` is for what has light and shade, where there are pixel shaders.
    static StageFunction Of(const LitObject& object, void (*lit)(StageTable&))
    {
        return !dx.pixelShader ? NoShader : object.fullBright ? FullBright : lit;
    }

    static void NoShader(StageTable& table)
    {
        table.textures[1] = nullptr;
        table.operations[1] = 0;
        table.count = 1;
    }

    static void FullBright(StageTable& table)
    {
        table.textures[1] = nullptr;
        table.textures[2] = Instance().reflection;
        table.operations = {STAGE_GHOST, STAGE_RADIOSITY, STAGE_SHINE | STAGE_VERTEX_ALPHA, 0};
        table.count = 3;
        KeepIsotropic(table, 2);
    }

    static void Rider(StageTable& table)
    {
        if (DrawsToons())
            return Toon(table);
        if (table.count == 2)
        {
            table.textures[3] = std::exchange(table.textures[1], nullptr);
            table.operations = {STAGE_TEXTURE, 0, 0, STAGE_NORMAL_MAP | STAGE_CONSTANT};
        }
        else
        {
            table.textures[1] = nullptr;
            table.textures[2] = Instance().ChooseReflection();
            table.operations = {STAGE_LIT, STAGE_RADIOSITY, STAGE_SHINE | STAGE_VERTEX_ALPHA | STAGE_CONSTANT,
                                STAGE_TEXTURE | STAGE_CONSTANT};
        }
        table.count += 2;
        KeepIsotropic(table, 3);
    }

    static void Body(StageTable& table)
    {
        if (table.shaderCode != SHADER_BIKE_2)
        {
            Rider(table);
            if (Instance().isWorn && table.count == 3)
                table.textures[table.count++] = Instance().wear;
            return;
        }
        table.operations = {STAGE_EMISSIVE | STAGE_FOG, 0, 0, 0};
        table.count = 1;
        KeepIsotropic(table, 3);
    }

    static void Lamp(StageTable& table)
    {
        table.operations = {STAGE_EMISSIVE | STAGE_CONSTANT | STAGE_FOG, 0, 0, 0};
        table.count = 1;
    }

    static void Windscreen(StageTable& table)
    {
        table.textures[1] = nullptr;
        table.textures[2] = Instance().ChooseReflection();
        if (Instance().shinyGlass)
            table.operations = {STAGE_WINDSCREEN | STAGE_FOG, STAGE_WINDSCREEN, STAGE_WINDSCREEN,
                                STAGE_SUNNY};
        else
            table.operations = {STAGE_WINDSCREEN | STAGE_FOG, STAGE_WINDSCREEN, STAGE_SUNNY, 0};
        table.count += 2;
        KeepIsotropic(table, 3);
    }

private:
    static void Toon(StageTable& table)
    {
        const bool hasBones = table.shaderCode == SHADER_SKINNED;
        table.textures = {table.textures[0], cheatTextures.toonLight, cheatTextures.toonEdge, nullptr};
        table.operations = {STAGE_TEXTURE, STAGE_MUL, STAGE_MUL, 0};
        table.count = 3;
        table.shaderCode = hasBones ? SHADER_SKINNED_TOON : SHADER_TOON;
    }

    /// Light, surroundings and scratches are looked up without anisotropic filtering,
    /// unless a setting wants it.
    static void KeepIsotropic(StageTable& table, int stages)
    {
        const BoolTweakVariable* const wanted[] = {&scene.anisoRadiosity, &scene.anisoEnvmap,
                                                   &scene.anisoDamage};
        for (int i = 0; i < stages; ++i)
            if (!*wanted[i])
                table.filters[i + 1] = -1;
    }
};

Texture* LightSetup::ChooseReflection() const
{
    return faintReflection && (isFaint || !reflection) ? faintReflection : reflection;
}

// The numbers that their shaders read

/// Of pixel programs; assets/shaders/bikes.glsl begins with them.
enum PaintRegister
{
    RegisterShine,
    RegisterMirroring, ///< with the opacity; lamps have their level there
    RegisterAmbient,
    RegisterSunlight,
    RegisterWear
};

static void SetVertexConstant(int index, const Vector4& value)
{
    SetVertexConstants(index, {&value, 1});
}

/// Every object starts here.
void LightSetup::Begin(const LitObject& object)
{
    isWorn = false;
    ApplyRadiosityLight(object.position);
}

static void SetSurroundings(const LitObject& object)
{
    const float level = object.fullBright ? 1 : object.surroundings;
    if (level >= 0)
        SetVertexConstant(RegisterEnvironment, {level, level, level, 0});
}

static void SetShine(const LitObject& object)
{
    if (object.fullBright || object.surroundings < 0)
        return;
    const float shine = std::clamp(object.shine, 0.0f, 1.0f) * std::clamp(object.surroundings, 0.0f, 1.0f);
    SetShaderColourConstant(RegisterShine, shine, shine, shine, shine);
}

void LightSetup::SetReflection(float amount, float alpha)
{
    const auto& settings = bikeView.reflections;
    const float light =
        std::clamp(GetLight().factors.level * settings.radiosityScale + settings.radiosityBias, 0.0f, 1.0f);
    SetShaderColourConstant(RegisterMirroring, 0, 0, alpha / 255, amount * light);
    isFaint = amount < 0.02f;
}

/// Surfaces mirror more the flatter one looks at them; bike, visor and windscreen each have three settings for it.
template <class Settings>
static void SetFresnel(const Settings& settings)
{
    SetVertexConstant(RegisterFresnel,
                      {settings.fresnelScale, settings.fresnelBias, settings.fresnelPower, 0});
}

static void SetLitColours()
{
    const auto& [direction, diffuse, ambient, factors] = GetLight();
    SetShaderColourConstant(RegisterAmbient, factors.red * ambient.red, factors.green * ambient.green,
                            factors.blue * ambient.blue, 0);
    SetShaderColourConstant(RegisterSunlight, factors.level * diffuse.red, factors.level * diffuse.green,
                            factors.level * diffuse.blue, 0);
}

void LightSetup::SetupPaint(const LitObject& object)
{
    Begin(object);
    SetSurroundings(object);
    SetShine(object);
    SetReflection(object.reflection, object.alpha);
    SetFresnel(bikeView.reflections);
    SetLitColours();
}

StageFunction LightSetup::SetupBikeLighting(const LitObject& object)
{
    SetupPaint(object);
    isWorn = wear && object.scratches + object.grass + object.gravel > 0;
    const Vector4 wearing{object.scratches, object.grass, object.gravel, 0};
    if (isWorn)
        SetPixelConstants(RegisterWear, {&wearing, 1});
    return Materials::Of(object, Materials::Body);
}

StageFunction LightSetup::SetupLampLighting(const LitObject& object, float level)
{
    Begin(object);
    SetShaderColourConstant(RegisterMirroring, level, level, level, object.alpha / 255);
    return Materials::Of(object, Materials::Lamp);
}

StageFunction LightSetup::SetupRiderLighting(const LitObject& object)
{
    SetupPaint(object);
    return Materials::Of(object, Materials::Rider);
}

StageFunction LightSetup::SetupVisorLighting(const LitObject& object)
{
    Begin(object);
    SetReflection(object.reflection, object.alpha);
    SetFresnel(visorView);
    SetLitColours();
    return Materials::Of(object, Materials::Rider);
}

StageFunction LightSetup::SetupWindscreenLighting(const LitObject& object, bool shiny)
{
    shinyGlass = shiny;
    Begin(object);
    SetSurroundings(object);
    SetReflection(object.surroundings, object.alpha);
    SetFresnel(windscreenView);
    return Materials::Of(object, Materials::Windscreen);
}
