#include "view/effects/TrackAir.h"

#include "gamedata/RaceSettings.h"
#include "race/track/Track.h"
#include "render/DetailLevels.h"
#include "render/RenderState.h"
#include "render/Transforms.h"
#include "view/TrackSettings.h"
#include "view/effects/EffectSources.h"
#include "view/effects/Lightning.h"
#include "view/effects/SunFlare.h"

#include <algorithm>

Vector3 GetTrackLightPosition(const Track& track)
{
    const Vector3 way = track.sun + Vector3{0, trackView.light.height, 0};
    return Vec3Length(way) < 1e-5f ? Vector3{} : Vec3Normalise(way);
}

void SetTrackLights(const Vector3& sunlight)
{
    const auto& full = trackView.light.diffuse;
    const auto& ambient = trackView.light.ambient;
    SetDirectionalLight(sunlight,
                        {full.red - ambient.red, full.green - ambient.green, full.blue - ambient.blue},
                        {ambient.red, ambient.green, ambient.blue});
}

ClipRange GetClipRange(const Camera& camera)
{
    const auto& clip = trackView.clip;
    return {std::max(float(clip.minNear), std::min(float(clip.maxNear), clip.near * camera.zoom)),
            float(ScaleForViewCount(drawDistance, 33) + 50) * clip.far / 150};
}

/// A flash lights up the haze, but not as much as it blinds.
static int FogInFlash(int channel, int flash)
{
    const int light = flash * flash / 256 * 3 / 4;
    return (255 - light) * channel / 255 + light;
}

void SetTrackFogAndClip(const Camera& camera)
{
    const auto& settings = trackView.fog;
    const float near = GetClipRange(camera).near, far = trackView.clip.far;
    const float zoomed = 0.9f + 0.1f * std::max(camera.zoom, 1.0f);
    const float start = settings.start < 0 ? zoomed * settings.start : float(settings.start);
    FogRange range{(far - near) * start + near - camera.spray * far * 0.666f,
                   (far - near) * zoomed * settings.end + near};

    const int flash = GetLightningBrightness(camera);
    const auto channel = [&](int fog, float sky)
    { return int(float(FogInFlash(fog, flash)) * (1 - camera.spray) + camera.spray * sky * 0.666f); };
    const auto& sky = trackView.sky.colour;
    FogColour colour{channel(settings.colour.red, sky.red), channel(settings.colour.green, sky.green),
                     channel(settings.colour.blue, sky.blue)};
    ApplySunGlareToFog(camera, range, colour);
    ApplyFogState(range.start, range.end);
    SetFogColour(colour.red, colour.green, colour.blue);
}

// Heat

/// How much road there is to see far ahead or behind, near the middle of the picture.
static float ScanRoad(const HazeSource& source)
{
    const int count = scene.haze.scanGap > 0 ? scene.haze.scanDistance / scene.haze.scanGap : 0;
    const int points = int(source.road.size());
    if (count == 0 || points == 0)
        return 0;
    float sum = 0;
    for (const int step : {-int(scene.haze.scanGap), int(scene.haze.scanGap)})
        for (int i = 0; i < count; ++i)
        {
            const int point = ((source.at + i * step) % points + points) % points;
            const auto [x, y, z, w] = ToClipSpace(source.road[size_t(point)], GetTransforms().viewProjection);
            if (z > 0)
                sum += std::max(0.0f, 1 - std::abs(0.5f * x / w)) * std::max(0.0f, 1 - std::abs(y / w));
        }
    return sum / float(2 * count);
}

HeatHaze ComputeHeatHaze(const Camera& camera, const HazeSource& source)
{
    if (viewCount != 1 || raceSettings.weather != Weather::Sunny || source.strength == 0)
        return {};
    if (camera.IsBesideTrack())
        return {source.isHazyPlace ? source.strength : 0, 0.5f, scene.haze.trackFocus};
    if (!camera.IsBehindBike() || source.strength < 1)
        return {};

    // The air shimmers at the horizon, but not below the bike that the camera follows.
    const float pitch = std::atan2(camera.forward.y, std::hypot(camera.forward.x, camera.forward.z));
    const float horizon = 0.4f + 0.5f * std::tan(pitch) / std::tan(camera.fov / 2);
    float lowest = 1;
    if (camera.seen)
        if (const auto [x, y, z, w] = ToClipSpace(camera.seen->position, GetTransforms().viewProjection);
            w > 0)
            lowest = 0.5f - 0.5f * y / w;
    const float maxStrength = source.strength * (horizon <= lowest ? 1 : 1 - 10 * (horizon - lowest));
    if (maxStrength <= 0)
        return {};
    const float strength = scene.haze.scale * ScanRoad(source) * maxStrength - scene.haze.threshold;
    return {std::clamp(strength, 0.0f, maxStrength), std::min(horizon, lowest), scene.haze.normalFocus};
}
