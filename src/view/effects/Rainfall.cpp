#include "view/effects/Rainfall.h"

#include "core/Heap.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "render/Batch.h"
#include "render/Buffers.h"
#include "render/PictureCheats.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/TrackSettings.h"
#include "view/effects/EffectSources.h"
#include "view/effects/Lightning.h"
#include "view/effects/OncePerRace.h"

#include <algorithm>
#include <cmath>

constexpr int streakCount = 6000;
constexpr float cell = 12;                 ///< metres; the same drops fall in every cell
constexpr Vector3 fall{0.9f, -8.5f, 0.4f}; ///< metres a second

struct Rainfall : OncePerRace<Rainfall>
{
    platform::Buffer drops;
};

void LoadRainfall()
{
    DeleteInScope(Rainfall::current);
    Rainfall* const rain = raceSettings.weather == Weather::Rainy ? NewInScope<Rainfall>() : nullptr;
    if (!rain)
        return;
    uint64_t chance = 1;
    const auto next = [&] { return float(NextRandom(chance) & 0xFFFF) / 0x10000; };
    std::vector<Vector3> places(streakCount);
    for (Vector3& place : places)
        place = {next(), next(), next()};
    rain->drops = CreateDeviceVertexBuffer(std::as_bytes(std::span(places)));
}

void DrawRainfall(const Camera& camera, float seconds)
{
    const Rainfall* const rain = Rainfall::current;
    const bool isSheltered = camera.seen && camera.seen->shelter >= 240;
    if (!rain || isSheltered || HidesWeather())
        return;
    FlushBatch();
    SetWorldMatrix({});
    // How far the drops have come, and the viewer, in cells: whole ones make no difference.
    const auto part = [&](float fallen, float seen)
    {
        const double cells = double(fallen) * seconds / cell - double(seen) / cell;
        return float(cells - std::floor(cells));
    };
    const Vector3& eye = camera.position;
    const Vector3 way = fall * (1.0f / 60) - camera.positionDelta; // of one tick, as the viewer sees it
    const float light = std::min(trackView.light.ambient.green + trackView.light.diffuse.green +
                                     float(GetLightningBrightness(camera)) / 255,
                                 1.0f);
    const Vector4 values[] = {{part(fall.x, eye.x), part(fall.y, eye.y), part(fall.z, eye.z), cell},
                              {way.x, way.y, way.z, light},
                              Vec4FromVec3(eye, 1)};
    SetVertexConstants(29, values);
    SetStreams(rain->drops, sizeof(Vector3), nullptr);
    BindDrawTextures({}, 0, NoFog | DepthMode(2) | Blended(BLEND_XLU) | NoAlphaWrite, SHADER_RAIN);
    DrawPoints(0, streakCount / std::max(int(viewCount), 1));
}
