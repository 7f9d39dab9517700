#include "render/SceneSettings.h"

#include <string>

static const char* const stencilModes[] = {"none", "cheap", "full"};
const EnumNames stencilModeNames = stencilModes;

SceneSettings scene;
IntTweakVariable viewCount{"camera/num_cameras", 1, 0, 4};

/// A setting for each kind of camera, from 0 to the maximum.
struct DropletRow
{
    const char* name;
    float DropletSettings::*member;
    float maximum;
    float defaults[DropletCameraCount];
};

static const char* const dropletCameras[] = {"normal",  "cockpit",  "trackcam",
                                             "bikecam", "wheelcam", "frontend"};

// clang-format off
static const DropletRow dropletRows[] = {
    //                                           maximum  normal   cockpit  trackcam bikecam  wheelcam frontend
    {"gravity",     &DropletSettings::gravity,     0.01f,   {0.001f,  0.0003f, 0.0053f, 0.0001f, 0.0002f, 0.01f}},
    {"windage",     &DropletSettings::windage,     0.2f,    {0.035f,  0.2f,    0,       0.0135f, 0.0344f, 0}},
    {"upness",      &DropletSettings::upness,      0.2f,    {0,       0.11f,   0,       0.0001f, 0,       0.0996f}},
    {"inertia",     &DropletSettings::inertia,     1,       {0.0012f, 0.0002f, 0.0001f, 0.0376f, 0.002f,  0.0683f}},
    {"freq",        &DropletSettings::freq,        1,       {0.0002f, 0.002f,  0.05f,   0.002f,  0.002f,  0}},
    {"speed_freq",  &DropletSettings::speedFreq,   1,       {0.0004f, 0.0614f, 0,       0.0119f, 0.0188f, 0.01f}},
    {"size",        &DropletSettings::size,        1,       {0.0614f, 0.0366f, 0.0248f, 0.0554f, 0.0762f, 0.08f}},
    {"size_rand",   &DropletSettings::sizeRand,    1,       {0.68f,   1,       0.2257f, 0.6673f, 0.5f,    1}},
    {"size_big",    &DropletSettings::sizeBig,     20,      {4,       15,      1,       3,       4,       0}},
    {"big_freq",    &DropletSettings::bigFreq,     1,       {0,       0.1f,    0,       0,       0.386f,  0}},
    {"big_alpha",   &DropletSettings::bigAlpha,    1,       {0.5f,    0.25f,   0.5f,    0.5f,    0.5f,    1}},
    {"alpha",       &DropletSettings::alpha,       1,       {1,       1,       1,       1,       1,       1}},
    {"alpha_rand",  &DropletSettings::alphaRand,   1,       {0.75f,   0.125f,  0.6069f, 0,       0.0653f, 0.5f}},
    {"stretch",     &DropletSettings::stretch,     200,     {7.33f,   46.73f,  40.99f,  13.66f,  92,      10}},
    {"tilt_off",    &DropletSettings::tiltOff,     50,      {0,       0,       5,       1,       0,       0}},
    {"fadeout",     &DropletSettings::fadeout,     1,       {0.2465f, 0.989f,  0.0022f, 0.7584f, 0.103f,  0.001f}},
    {"fade_speed",  &DropletSettings::fadeSpeed,   1,       {0.0025f, 0.004f,  0.0025f, 0.0005f, 0,       0.001f}},
    {"fade_fast",   &DropletSettings::fadeFast,    1,       {0,       0.0634f, 0,       0.0331f, 0.0673f, 0}},
    {"splatter",    &DropletSettings::splatter,    1,       {0,       0,       0.1f,    0.5f,    0.2149f, 0}},
    {"spray",       &DropletSettings::spray,       1,       {0.1f,    0.1f,    1,       0.05f,   0.05f,   0}},
    {"spray_focus", &DropletSettings::sprayFocus,  1,       {1,       1,       1,       1,       1,       1}},
    {"spray_size",  &DropletSettings::spraySize,   10,      {0.2f,    0.1f,    0.1f,    0.1f,    0.05f,   0}},
};
// clang-format on

[[maybe_unused]] static const bool dropletsRegistered = []
{
    for (int camera = 0; camera < DropletCameraCount; ++camera)
        for (const DropletRow& row : dropletRows)
        {
            float& value = scene.droplets[camera].*row.member;
            value = row.defaults[camera];
            const std::string folder = std::string("display/droplets/") + dropletCameras[camera];
            auto* const tweak = new FloatTweakVariable(TweakKey(folder.c_str(), row.name), &value);
            tweak->minimum = 0;
            tweak->maximum = row.maximum;
        }
    return true;
}();
