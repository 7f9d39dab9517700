#pragma once
// The "display/" settings of the scene: effects over the finished picture, mirrors, shadows and weather.
// Those that the device reads as well are in DisplaySettings.h, those of bikes and riders in
// BikeSettings.h.

#include "render/DisplaySettings.h"

/// One setting for each channel of a colour.
template <class Tweak>
struct ColourTweak
{
    Tweak red, green, blue;
};
template <class Tweak>
struct AlphaColourTweak
{
    Tweak red, green, blue, alpha;
};

enum STENCIL_MODE : int
{
    StencilNone,
    StencilCheap,
    StencilFull
};
extern const EnumNames stencilModeNames;

/// Bright places glow and throw flares.
struct BloomSettings
{
    BoolTweakVariable enabledPerTrack{"display/bloom/enabled_per_track", true}; ///< as each track says

    FloatTweakVariable colourThreshold{"display/bloom/pc/color_threshold", 0.5f, 0, 1};
    FloatTweakVariable colourScale{"display/bloom/pc/color_scale", 0.75f, 0, 32};
    FloatTweakVariable alphaScale{"display/bloom/pc/alpha_scale", 0, 0, 128};
    FloatTweakVariable blurAmount{"display/bloom/pc/blur_amount", 0.75f, 0, 1};
    IntTweakVariable flarePasses{"display/bloom/pc/flare_passes", 0, 0, 8};
    FloatTweakVariable flareAmount{"display/bloom/pc/flare_amount", 0.5f, 0, 1};
    FloatTweakVariable flareDistance{"display/bloom/pc/flare_distance", 8, 0, 16};
    FloatTweakVariable flareAngle{"display/bloom/pc/flare_angle", 0, 0, 128};
};

/// Hot air over the road.
struct HazeSettings
{
    FloatTweakVariable normalFocus{"display/haze/normal_focus", 8};
    FloatTweakVariable trackFocus{"display/haze/track_focus", 3};
    IntTweakVariable scanDistance{"display/haze/scan_dist", 75};
    IntTweakVariable scanGap{"display/haze/scan_gap", 5};
    FloatTweakVariable scale{"display/haze/scale", 4};
    FloatTweakVariable threshold{"display/haze/threshold", 0.333f};
    BoolTweakVariable showGrid{"display/haze/show_grid", false};
    IntTweakVariable blur{"display/haze/blur", 128};
    BoolTweakVariable currentFrame{"display/haze/current_frame", true};
    BoolTweakVariable prevFrame{"display/haze/prev_frame", false};
    FloatTweakVariable wobbleX{"display/haze/hwobble", 0.005f};
    FloatTweakVariable wobbleY{"display/haze/vwobble", 0.01f};
};

/// The grain of the road blurs when the camera moves fast (DetailBlur.h).
struct DetailBlurSettings
{
    IntTweakVariable skipFrames{"display/detail_blur/skip_frames", 2, 1, 100};
    BoolTweakVariable disable{"display/detail_blur/disable", false};
    FloatTweakVariable scale{"display/detail_blur/scale", 0.1f, 0, 100};
};

/// When costly effects may keep their picture of the previous frame.
struct FrameSkipperSettings
{
    BoolTweakVariable enable{"display/frame_skipper/enable", true};
    FloatTweakVariable detailAngle{"display/frame_skipper/detail_angle", 0.02f, 0, 0.1f};
    FloatTweakVariable detailAmount{"display/frame_skipper/detail_amount", 0.02f, 0, 0.1f};
    FloatTweakVariable placeJump{"display/frame_skipper/pos_discontinuity", 2.5f, 0, 10};
    FloatTweakVariable directionJump{"display/frame_skipper/dir_discontinuity", 0.99f, 0, 1};
};

/// Light that the track throws back onto bikes and riders.
struct RadiositySettings
{
    BoolTweakVariable enable{"display/radiosity/enable", true};
    FloatTweakVariable factor{"display/radiosity/factor", 0.25f, 0, 1};
};

/// The scene in a wet road.
struct ReflectionSettings
{
    BoolTweakVariable draw{"display/reflection/draw", true};
    FloatTweakVariable offset{"display/reflection/voffset", 0.01f, 0, 2};
    FloatTweakVariable heightBase{"display/reflection/height_base", 1.25f, 0, 2};
    BoolTweakVariable debug{"display/reflection/debug", false};
};

struct WaterSettings
{
    BoolTweakVariable draw{"display/water_reflection/draw", true};
    BoolTweakVariable showEnvMap{"display/water_reflection/show_env_map", false};
    FloatTweakVariable planeHeightOffset{"display/water_reflection/plane_height_offset", 0, -20, 20};
    FloatTweakVariable underwaterMurkDensity{"display/water_reflection/underwater_murk_density", 0.4f, 0, 1};
    FloatTweakVariable horizonFade{"display/water_reflection/horizon_fade", 0, 0, 1};
    FloatTweakVariable distortionScaleU{"display/water_reflection/distortion_scale_U", 0.6f, 0, 2};
    FloatTweakVariable distortionScaleV{"display/water_reflection/distortion_scale_V", 0.6f, 0, 2};
    FloatTweakVariable bumpFresnelScaleU{"display/water_reflection/bump_fresnel_scale_U", 0.25f, 0, 2};
    FloatTweakVariable bumpFresnelScaleV{"display/water_reflection/bump_fresnel_scale_V", 0.25f, 0, 2};
    BoolTweakVariable runAnimation{"display/water_reflection/run_animation", true};
    FloatTweakVariable animationRate{"display/water_reflection/animation_rate_FPS", 25, 0, 50};
    FloatTweakVariable fresnelBias{"display/water_reflection/fresnel_bias", -0.1f, -1, 1};
    FloatTweakVariable fresnelScale{"display/water_reflection/fresnel_scale", 0.95f, 0, 2};
    FloatTweakVariable specularPower{"display/water_reflection/specular_power", 32, 0, 128};
    ColourTweak<FloatTweakVariable> sun{{"display/water_reflection/sun_r", 1, 0, 1},
                                        {"display/water_reflection/sun_g", 0.84f, 0, 1},
                                        {"display/water_reflection/sun_b", 0.66f, 0, 1}};
    FloatTweakVariable sunStrength{"display/water_reflection/sun_strength", 1.1f, 0, 2};
    IntTweakVariable visibleThreshold{"display/water_reflection/vis_threshold", 1024, 0, 4096};
};

struct ShadowSettings
{
    EnumTweakVariable<STENCIL_MODE> stencil{"display/shadow/stencil", StencilFull, stencilModeNames};
    BoolTweakVariable draw{"display/shadow/draw", true};
    BoolTweakVariable self{"display/shadow/self", false};
    BoolTweakVariable showAlpha{"display/shadow/show_alpha", false};
};

struct LightningSettings
{
    BoolTweakVariable draw{"display/lightning/draw", true};
    IntTweakVariable force{"display/lightning/force", 0, 0, 255};
    IntTweakVariable groupFrequency{"display/lightning/group_freq", 16, 1, 65535};
    IntTweakVariable flashFrequency{"display/lightning/flash_freq", 10000, 1, 65535};
    IntTweakVariable fade{"display/lightning/fade", 10, 1, 128};
};

/// Rain on the lens, for one kind of camera. The parts of the effect are in src/view/.
struct DropletSettings
{
    float gravity, windage, upness, inertia; ///< what moves a drop
    float freq, speedFreq;                   ///< new drops, at rest and with speed
    float size, sizeRand, sizeBig, bigFreq, bigAlpha;
    float alpha, alphaRand;
    float stretch, tiltOff; ///< by the wind; by leaning
    float fadeout, fadeSpeed, fadeFast;
    float splatter, spray, sprayFocus, spraySize;
};

enum DropletCamera
{
    DropletsNormal,
    DropletsCockpit,
    DropletsTrackCamera,
    DropletsBikeCamera,
    DropletsWheelCamera,
    DropletsFrontend,
    DropletCameraCount
};

struct SceneSettings
{
    BloomSettings bloom;
    HazeSettings haze;
    DetailBlurSettings detailBlur;
    FrameSkipperSettings frameSkipper;
    RadiositySettings radiosity;
    ReflectionSettings reflection;
    WaterSettings water;
    ShadowSettings shadow;
    LightningSettings lightning;

    BoolTweakVariable dropletsDraw{"display/droplets/draw", true};
    BoolTweakVariable dropletsStencil{"display/droplets/stencil", true};
    DropletSettings droplets[DropletCameraCount]; ///< "display/droplets/CAMERA/NAME"

    IntTweakVariable alphaReference{"display/aref", 128, 0, 255};
    FloatTweakVariable skyBlur{"display/sky_blur", 0.015f, -1, 1};
    BoolTweakVariable anisoRadiosity{"display/aniso_radiosity", false};
    BoolTweakVariable anisoEnvmap{"display/aniso_envmap", false};
    BoolTweakVariable anisoDamage{"display/aniso_damage", false};

    BoolTweakVariable startsDraw{"display/starts/draw", false};
};
extern SceneSettings scene;

extern IntTweakVariable viewCount; ///< "camera/num_cameras": players' views that share the screen
