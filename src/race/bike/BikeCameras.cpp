#include "race/bike/BikeCameras.h"

#include "core/TweakVariables.h"

#include <deque>

static BikeCameras cameras{
    .mounts{{{0, 0.2f, 1.07f, 3.14159f, 0.085f, 1.3f, -0.8f, 0.2f, 0.5f, 0, 0.95f, 0.9f, 0.2f, 0.2f},
             {0, 0, -1.01f, 0, 0, 0.8f, -0.8f, 0.08f, 0.7f, 0.15f, 0.95f, 0.9f, 0.15f, 0.5f},
             {1, 0.12f, -0.9f, 0, 0, 1.3f, -2, -0.6f, 0.2f, 0, 0.97f, 0.9f, 0.15f, 0.55f},
             {0, -0.04f, 0.95f, 3.14159f, -0.84f, 1.44f, -1.57f, 0.008f, 0, 0, 0.66f, 0.99f, 0.36f, 0.82f},
             {0, 0.21f, -1, 0, -0.267f, 1.2f, -1.5f, 0.08f, 0, 0, 0.95f, 0.9f, 0.15f, 0.5f},
             {0, 0.5f, 0.9f, 3.14f, 0.2f, 1, 2, 0, 0.2f, 0, 0.95f, 0.985f, 0.15f, 0.5f}}},
    .feel{}};
const BikeCameras& camerasInSettings = cameras;

static std::deque<FloatTweakVariable> MakeMountSettings()
{
    static constexpr struct
    {
        const char* name;
        float CameraMount::*value;
        float minimum, maximum;
    } fields[] = {
        {"x", &CameraMount::x, -5, 5},
        {"y", &CameraMount::y, -5, 5},
        {"z", &CameraMount::z, -5, 5},
        {"yrot", &CameraMount::yRotation, -3, 6},
        {"xrot", &CameraMount::xRotation, -2, 2},
        {"fov", &CameraMount::fieldOfView, 0.1f, 3.2f},
        {"trackposxscale", &CameraMount::trackXScale, -2, 2},
        {"trackposyscale", &CameraMount::trackYScale, -2, 2},
        {"leanamount", &CameraMount::lean, 0, 1},
        {"usebikecoords", &CameraMount::bikeCoordinates, 0, 1},
        {"coordsmoothing", &CameraMount::coordinateSmoothing, 0, 1},
        {"crosssmoothing", &CameraMount::crossSmoothing, 0, 1},
        {"possmoothing", &CameraMount::positionSmoothing, 0, 1},
        {"lookatbike", &CameraMount::lookAtBike, 0, 1},
    };
    std::deque<FloatTweakVariable> settings;
    for (size_t i = 0; i < cameras.mounts.size(); ++i)
        for (const auto& field : fields)
            settings.emplace_back(TweakKey("bike/cameras/tweakWheel" + std::to_string(i + 1), field.name),
                                  &(cameras.mounts[i].*field.value), field.minimum, field.maximum);
    return settings;
}
static const std::deque<FloatTweakVariable> mountSettings = MakeMountSettings();

static const FloatTweakVariable feelSettings[] = {
    {"camera/bike_specific/blur_minspeed_multiplier", &cameras.feel.blurMinSpeed, 0, 10},
    {"camera/bike_specific/blur_multiplier", &cameras.feel.blur, 0, 10},
    {"camera/bike_specific/blur_max_multiplier", &cameras.feel.blurMax, 0, 10},
    {"camera/bike_specific/shake_minspeed_multiplier", &cameras.feel.shakeMinSpeed, 0, 10},
    {"camera/bike_specific/shake_max_multiplier", &cameras.feel.shakeMax, 0, 10},
    {"camera/bike_specific/normal_shake_multiplier", &cameras.feel.chaseShake, 0, 10},
    {"camera/bike_specific/normal/fovtweak_minspeed_multiplier", &cameras.feel.fovMinSpeed, 0, 10},
    {"camera/bike_specific/normal/fovtweak_multiplier", &cameras.feel.fov, 0, 10},
};
