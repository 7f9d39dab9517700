#include "view/effects/Water.h"

#include "files/Channels.h"
#include "render/Batch.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "render/VisibilityTests.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr int maxRows = 27;
constexpr float straightUp = std::numbers::pi_v<float> / 2;

void WaterEffect::Load(std::string_view path, bool live)
{
    Reset();
    if (!dx.pixelShader || !scene.water.draw || viewCount > 1)
        return;
    Loader loader(path);
    isThere = loader.ReadU32() != 0;
    if (!isThere)
        return;
    isLive = live;
    height = loader.ReadFloat();
    for (Vector4& vector : vectors)
        vector = {loader.ReadFloat(), loader.ReadFloat(), loader.ReadFloat(), 0};

    if (!isLive)
        picture = LoadTexture("misc/water/WaterReflection.tex");
    fresnel = LoadTexture("misc/water/WaterFresnel.tex");
    for (int i = 0; i < waveFrames; ++i)
    {
        Loader frameLoader("misc/water/bumps/" + std::to_string(i) + ".bum");
        waves[i] = std::make_unique<Texture>(128, 128, 3, platform::PixelFormat::V8U8, frameLoader);
        waves[i]->flags |= TextureWrapU | TextureWrapV;
    }
    vertices = std::make_unique<SingleBuffer>(platform::Buffer::Use::Vertices, maxRows * columns, 16);
    indices =
        std::make_unique<SingleBuffer>(platform::Buffer::Use::Indices, (maxRows - 1) * (columns - 1) * 6, 2);
}

void WaterEffect::AdoptTrackTextures(std::span<Texture* const> textures)
{
    if (base || textures.empty())
        return;
    base = textures[0];
    if (textures.size() > 1 && textures[1])
        for (const auto& wave : waves)
        {
            wave->flags |= textures[1]->flags & TextureScrolls;
            wave->scrollU = textures[1]->scrollU;
            wave->scrollV = textures[1]->scrollV;
        }
}

// The grid. Its own space has the viewer 1 above the water: z is the tangent of the angle between straight
// down and the place, x goes to the side.

struct WaterVertex
{
    Vector3 place;
    float fade;
};

/// Two triangles for each place between two rows and two columns.
static void WriteGridIndices(uint16_t* to, int rows, int columns)
{
    for (int row = 0; row + 1 < rows; ++row)
        for (int column = 0; column + 1 < columns; ++column)
        {
            const int a = columns * row + column, b = a + columns;
            for (const int vertex : {a, b, a + 1, a + 1, b, b + 1})
                *to++ = uint16_t(vertex);
        }
}

void WaterEffect::BuildGrid(const Camera& camera)
{
    const float surface = height + scene.water.planeHeightOffset;
    const float above = std::max(camera.position.y - surface, 1e-10f);
    const float farSlope = trackView.clip.far / above;
    const Vector3& ahead = camera.forward;
    const float level = std::hypot(ahead.x, ahead.z);
    const float pitch = std::atan2(level, -ahead.y);
    const float half = std::atan(std::hypot(std::tan(camera.fov / 2) / camera.aspect, camera.fov));
    const float low = std::clamp(pitch - half, -straightUp, straightUp);
    const float high = std::clamp(std::min(pitch + half, std::atan(farSlope)), -straightUp, straightUp);

    std::array<WaterVertex, size_t(maxRows) * columns> grid;
    rows = 0;
    float lastSlope = 0;
    const auto addRow = [&](float slope, float fade)
    {
        for (int i = 0; i < columns; ++i)
            grid[size_t(rows) * columns + i] = {
                {(float(i) / 14 - 1) * std::tan(half) * std::sqrt(slope * slope + 1), 0, slope}, fade};
        ++rows;
        lastSlope = slope;
    };
    for (int row = 0; row < 25 && high > low; ++row)
    {
        const float slope = std::min(std::tan(low + (high - low) * float(row) * 0.04f), farSlope);
        addRow(slope, farSlope - slope < 0.01f ? float(scene.water.horizonFade) : 1);
    }
    if (rows > 0 && farSlope - lastSlope >= 0.01f)
        addRow(farSlope, scene.water.horizonFade);
    if (rows < 2)
    {
        rows = 0;
        return;
    }

    int first;
    vertices->Restart();
    indices->Restart();
    std::copy_n(grid.data(), size_t(rows) * columns,
                reinterpret_cast<WaterVertex*>(vertices->LockDynamicBuffer(rows * columns, first)));
    WriteGridIndices(
        reinterpret_cast<uint16_t*>(indices->LockDynamicBuffer((rows - 1) * (columns - 1) * 6, first)), rows,
        columns);
    vertices->Send();
    indices->Send();

    const float x = level > 1e-6f ? ahead.x / level : 0, z = level > 1e-6f ? ahead.z / level : 1;
    frame = {{{z * above, 0, x * above, camera.position.x},
              {0, above, 0, surface},
              {-x * above, 0, z * above, camera.position.z}}};
}

void WaterEffect::DrawReflection(void (*drawMirrored)())
{
    RenderTarget* const target = sharedTargets.reflection.get();
    if (!isLive || !target || !target->surface || int(seenPixels) < scene.water.visibleThreshold)
        return;
    FlushBatch();
    const DrawInto into(*target);
    platform::Clear({.clearDepth = true, .clearStencil = true});
    drawMirrored();
}

void WaterEffect::Update(const Camera& camera, float seconds, void (*drawMirrored)())
{
    if (!isThere)
        return;
    if (CheckCameraDiscontinuity(snapshot, {camera.position, camera.forward, camera.up}))
    {
        isQueryPending = false;
        seenPixels = 0xFFFF;
    }
    BuildGrid(camera);
    DrawReflection(drawMirrored);
    if (scene.water.runAnimation)
    {
        waveTime += seconds - lastTime;
        const int number = int(scene.water.animationRate * waveTime) % waveFrames;
        waveFrame = number < 0 ? number + waveFrames : number;
    }
    lastTime = seconds;
}

void WaterEffect::SetUnderwaterConstants() const
{
    const Vector4 values[] = {{height + scene.water.planeHeightOffset}, {scene.water.underwaterMurkDensity}};
    SetVertexConstants(RegisterSeaFloor, values);
}

void WaterEffect::SetFresnelConstants() const
{
    SetVertexConstants(RegisterWater, vectors);
    SetVertexConstants(RegisterWater + int(vectors.size()), frame);
    const float bias = scene.water.fresnelBias, scale = scene.water.fresnelScale * 0.5f;
    const float sun = scene.water.sunStrength * 0.5f;
    SetShaderColourConstant(0, bias, bias, bias, bias);
    SetShaderColourConstant(1, scale, scale, scale, scale);
    SetShaderColourConstant(3, scene.water.sun.red * sun, scene.water.sun.green * sun,
                            scene.water.sun.blue * sun, 0);
    // What lies below the mirror is only as bright as the day. The usual specular power suits the waves as they are.
    constexpr float usualPower = 32;
    const auto& [way, sunlight, sky, factors] = GetLight();
    const float glintSpread = usualPower / std::max(float(scene.water.specularPower), 1.0f);
    const Vector4 bumpsAndLight[] = {
        {scene.water.distortionScaleU, scene.water.distortionScaleV, scene.water.bumpFresnelScaleU,
         scene.water.bumpFresnelScaleV},
        {sunlight.red + sky.red, sunlight.green + sky.green, sunlight.blue + sky.blue, glintSpread}};
    SetPixelConstants(4, bumpsAndLight);
}

void WaterEffect::Draw(const Camera& camera)
{
    if (!isThere || !scene.water.draw)
        return;
    const int test = camera.viewIndex * 64 + 32;
    if (isQueryPending && GetVisibilityQueryResult(test, seenPixels, 0xFFFF))
        isQueryPending = false;
    if (rows == 0)
    {
        isQueryPending = false;
        seenPixels = 0xFFFF;
        return;
    }
    FlushBatch();
    SetWorldMatrix({});
    SetStreams(vertices->device, sizeof(WaterVertex), &indices->device);
    Texture* const mirror = isLive ? sharedTargets.reflection.get() : picture.get();
    Texture* const textures[] = {base, waves[waveFrame].get(), mirror, fresnel.get()};
    BindDrawTextures(textures, STAGES_WATER,
                     NoCulling | FullMipFilter | DepthTestOnly | Blended(BLEND_XLU) | AlphaAtLeast(8),
                     SHADER_WATER);
    SetFresnelConstants();
    const bool counts = !isQueryPending;
    if (counts)
        BeginVisibilityQuery(test);
    DrawTriangles(0, (rows - 1) * (columns - 1) * 2);
    if (counts)
    {
        EndVisibilityQuery(test);
        isQueryPending = true;
    }
}
