#include "view/effects/FilmGrain.h"

#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "render/SceneSettings.h"
#include "view/LoadTexture.h"
#include "view/effects/EffectSources.h"

#include <algorithm>
#include <cmath>

struct GrainScales
{
    FloatTweakVariable multiply, add;
};

/// How a shock becomes grain: from `min` (none) to `max` (all of `amount`), and nothing up to `cut`.
struct GrainFeedback
{
    GrainFeedback(const char* folder, float min, float max, float cut, float amount)
        : min(TweakKey(folder, "min"), min, -1, 4),
          max(TweakKey(folder, "max"), max, -1, 4),
          cut(TweakKey(folder, "cut"), cut, -1, 4),
          amount(TweakKey(folder, "amount"), amount, 0, 1)
    {
    }
    float Of(float shock) const
    {
        const float share = (shock - min) / (max - min);
        return share > cut ? amount * share : 0;
    }

    FloatTweakVariable min, max, cut, amount;
};

struct GrainSettings
{
    BoolTweakVariable enabled{"camera/film_grain/enabled", true};
    BoolTweakVariable video{"camera/film_grain/video", true}; ///< follows the camera
    BoolTweakVariable alwaysOn{"camera/film_grain/always_on", false};
    BoolTweakVariable reloadTextures{"camera/film_grain/reload_textures", false};

    GrainScales film{{"camera/film_grain/film_texture_scales/multiplicitive", 0.5f, 0, 1},
                     {"camera/film_grain/film_texture_scales/additive", 0.25f, 0, 1}};
    GrainScales videoLink{{"camera/film_grain/video_texture_scales/multiplicitive", 1, 0, 1},
                          {"camera/film_grain/video_texture_scales/additive", 1, 0, 1}};

    // By the kind of camera

    GrainScales normal{{"camera/film_grain/per_camera_scales/normal_multiplicitive", 0, 0, 1},
                       {"camera/film_grain/per_camera_scales/normal_additive", 0, 0, 1}};
    GrainScales cockpit{{"camera/film_grain/per_camera_scales/cockpit_multiplicitive", 0.3f, 0, 1},
                        {"camera/film_grain/per_camera_scales/cockpit_additive", 0.3f, 0, 1}};
    GrainScales crash{{"camera/film_grain/per_camera_scales/crash_multiplicitive", 0.5f, 0, 1},
                      {"camera/film_grain/per_camera_scales/crash_additive", 0.5f, 0, 1}};
    GrainScales track{{"camera/film_grain/per_camera_scales/track_multiplicitive", 0.5f, 0, 1},
                      {"camera/film_grain/per_camera_scales/track_additive", 0.2f, 0, 1}};
    GrainScales helicopter{{"camera/film_grain/per_camera_scales/heli_multiplicitive", 0.1f, 0, 1},
                           {"camera/film_grain/per_camera_scales/heli_additive", 0.3f, 0, 1}};
    GrainScales bike{{"camera/film_grain/per_camera_scales/bike_multiplicitive", 0, 0, 1},
                     {"camera/film_grain/per_camera_scales/bike_additive", 0, 0, 1}};
    GrainScales wheel{{"camera/film_grain/per_camera_scales/wheel_multiplicitive", 0.5f, 0, 1},
                      {"camera/film_grain/per_camera_scales/wheel_additive", 0.5f, 0, 1}};

    FloatTweakVariable shake{"camera/film_grain/shake_acceleration_factor", 20, 0, 100};
    FloatTweakVariable decay{"camera/film_grain/feedback/decay", 0.9f, 0, 1};
    FloatTweakVariable minSpeed{"camera/film_grain/feedback/wheel_speed_min", 0.02f, 0, 10};
    FloatTweakVariable speedOffset{"camera/film_grain/feedback/wheel_speed_offset", 0.5f, 0, 10};
    GrainFeedback skid{"camera/film_grain/feedback/skid", 0, 1, 0, 0.6f};
    GrainFeedback brake{"camera/film_grain/feedback/brake", 0.2f, 2, 0, 0.3f};
    GrainFeedback road{"camera/film_grain/feedback/road", 0, 1, 0.2f, 0.2f};
    GrainFeedback kerb{"camera/film_grain/feedback/strip", 0.1f, 1, 0.1f, 0.5f};
    GrainFeedback offRoad{"camera/film_grain/feedback/offroad", 0, 1, 0.1f, 0.7f};
};
static GrainSettings settings;

/// Null: none at all.
static const GrainScales* ScalesOf(const Camera& camera)
{
    return camera.IsOnBike()                                 ? &settings.cockpit
           : camera.mode == CameraCrash                      ? &settings.crash
           : camera.IsBesideTrack()                          ? &settings.track
           : camera.mode == CameraHelicopter                 ? &settings.helicopter
           : camera.mode == CameraOrvel                      ? nullptr
           : camera.mode == CameraRear || camera.IsMounted() ? &settings.bike
           : camera.IsAtWheel()                              ? &settings.wheel
                                                             : &settings.normal;
}

void FilmGrainEffect::LoadTextures()
{
    const auto load = [](const char* path)
    {
        auto texture = LoadTexture(path);
        texture->flags |= TextureWrapU | TextureWrapV;
        return texture;
    };
    film = load("misc/FilmGrain.tex");
    video = load("misc/VideoGrain.tex");
    if (film->Width() > 0 && film->Height() > 0)
    {
        repeatU = float(currentMode.width) / float(film->Width());
        repeatV = float(currentMode.height) / float(film->Height());
    }
}

bool FilmGrainEffect::IsActive() const
{
    return viewCount <= 1 && settings.enabled &&
           (isShownHere || settings.alwaysOn || (race && race->replay.isPlaying) ||
            raceSettings.mode == GameMode::Demo);
}

/// From 0 for a smooth ride to 1 and more.
float FilmGrainEffect::MeasureRoughness(const Camera& camera)
{
    const EffectBike& bike = *camera.seen;
    const float speed = Vec3Length(bike.move);
    float skid = 0, brake = 0, strongest = 0;
    for (const EffectWheel& wheel : bike.wheels)
    {
        if (!wheel.touches)
            continue;
        skid += wheel.spin + wheel.lock;
        brake += wheel.brake;
        if (speed <= settings.minSpeed || wheel.surface == SurfaceNone)
            continue;
        const float rough = wheel.depth * 10 * (settings.speedOffset + speed),
                    stiff = 1 + 0.5f * wheel.suspension;
        strongest = std::max(strongest, wheel.surface <= SurfacePitlane ? settings.road.Of(rough)
                                        : wheel.surface == SurfaceKerb  ? settings.kerb.Of(rough * stiff)
                                                                        : settings.offRoad.Of(rough * stiff));
    }
    return std::max({strongest, settings.skid.Of(skid), settings.brake.Of(brake * speed), level});
}

void FilmGrainEffect::Update(const Camera& camera, int raceClock)
{
    if (viewCount > 1)
        return;
    if (settings.reloadTextures)
    {
        settings.reloadTextures = false;
        LoadTextures();
    }
    clock = raceClock;
    const GrainScales* const scales = ScalesOf(camera);
    isVideo = scales && scales != &settings.normal;
    settings.video = isVideo;
    isShownHere = camera.mode == CameraCrash || camera.mode == CameraHelicopter || camera.IsBesideTrack() ||
                  camera.IsAtWheel();
    multiply = scales ? float(scales->multiply) : 0;
    add = scales ? float(scales->add) : 0;
    if (!IsActive())
    {
        level = lastTurn = 0;
        return;
    }
    if (camera.mode == CameraCrash)
    {
        const float turn = Vec3Length(camera.forwardDelta), jolt = std::abs(lastTurn - turn) * settings.shake;
        lastTurn = turn;
        level = 0;
        constexpr float least = 0.08f;
        multiply = std::max(multiply * jolt, least);
        add *= jolt;
        return;
    }
    lastTurn = 0;
    if (!camera.seen)
        return;
    const float felt = MeasureRoughness(camera);
    multiply *= std::min(felt, 1.0f);
    add *= std::min(felt, 1.0f);
    level = felt * settings.decay;
}

FilmGrain FilmGrainEffect::GetGrain() const
{
    Texture* const texture = (isVideo ? video : film).get();
    if (!IsActive() || !texture || !texture->surface)
        return {};
    uint64_t chance = uint64_t(int64_t(clock)); // the race's own numbers are left alone
    const auto next = [&] { return float(NextRandom(chance) & 0xFFFF) / 65535; };
    const float u = next(), v = next();
    const GrainScales& scales = isVideo ? settings.videoLink : settings.film;
    return {.texture = texture,
            .topLeft = {u, v},
            .bottomRight = {u + repeatU, v + repeatV},
            .multiply = scales.multiply * multiply,
            .add = scales.add * add};
}
