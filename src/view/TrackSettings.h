#pragma once
// The settings of the drawn track: its layers, fog, sky, light and sun, and what bikes leave on it and kick
// up. A track's own parameter files set many of them.

#include "render/RenderState.h"
#include "render/SceneSettings.h"

extern const EnumNames blendModeNames;

/// A setting that names a BLEND_MODE.
class BlendTweakVariable : public EnumTweakVariable<int>
{
public:
    BlendTweakVariable(const char* key, BLEND_MODE value) : EnumTweakVariable(key, value, blendModeNames) {}
    /// The last name, "NOOP", stands for the mode that leaves the target as it is.
    BLEND_MODE GetMode() const { return *this == 13 ? BLEND_NOOP : BLEND_MODE(int(*this)); }
};

struct TrackSettings
{
    struct ///< the layers that are drawn
    {
        BoolTweakVariable reflectedSky{"track/show/reflected_sky", true};
        BoolTweakVariable road{"track/show/road", true};
        BoolTweakVariable crowd1{"track/show/crowd1", true};
        BoolTweakVariable crowd2{"track/show/crowd2", true};
        BoolTweakVariable glass{"track/show/glass", true};
        BoolTweakVariable opaque{"track/show/opaque", true};
        BoolTweakVariable masked{"track/show/masked", true};
        BoolTweakVariable opaque2{"track/show/opaque2", true};
        BoolTweakVariable masked2{"track/show/masked2", true};
        BoolTweakVariable facingViewer{"track/show/facemes", true};
        BoolTweakVariable alpha{"track/show/alpha", true};
        BoolTweakVariable noFog{"track/show/nofog", true};
        BoolTweakVariable glare{"track/show/glare", true};
        BoolTweakVariable water{"track/show/water", true};
        BoolTweakVariable racingLine{"track/show/racing_line", true};
        BoolTweakVariable seaFloor{"track/show/sea_floor", true};
        BoolTweakVariable reflectedInWater{"track/show/reflected_in_water", true};
        BoolTweakVariable specular{"track/show/specular", true};
    } show;
    struct
    {
        AnisoTweakVariable road{"track/aniso/road", 3};
        AnisoTweakVariable crowd{"track/aniso/crowd", 2};
        AnisoTweakVariable glass{"track/aniso/glass", 1};
        AnisoTweakVariable opaque{"track/aniso/opaque", 1};
        AnisoTweakVariable masked{"track/aniso/masked", 1};
        AnisoTweakVariable opaque2{"track/aniso/opaque2", 2};
        AnisoTweakVariable masked2{"track/aniso/masked2", 2};
        AnisoTweakVariable facingViewer{"track/aniso/facemes", 1};
        AnisoTweakVariable alpha{"track/aniso/alpha", 1};
        AnisoTweakVariable glare{"track/aniso/glare", 1};
        AnisoTweakVariable racingLine{"track/aniso/racing_line", 0};
        BoolTweakVariable reflect{"track/aniso/reflect", false};
    } aniso;
    struct ///< how many sectors are drawn in fine and in middle detail
    {
        IntTweakVariable finest{"track/lod/2", 6, 0, 50};
        IntTweakVariable middle{"track/lod/1", 4, 0, 50};
        BoolTweakVariable finestOnly{"track/lod/2only", false};
    } lod;
    struct
    {
        FloatTweakVariable minNear{"track/clip/minnearclip", 0.1f, 0.01f, 20};
        FloatTweakVariable maxNear{"track/clip/maxnearclip", 10, 0.01f, 20};
        FloatTweakVariable near{"track/clip/nearclip", 0.1f, 0.01f, 20};
        FloatTweakVariable far{"track/clip/farclip", 1000, 20, 2000};
    } clip;
    struct
    {
        FloatTweakVariable start{"track/fog/start", 0, -1, 2};
        FloatTweakVariable end{"track/fog/end", 0, -1, 2};
        ColourTweak<IntTweakVariable> colour{
            {"track/fog/r", 0, 0, 255}, {"track/fog/g", 0, 0, 255}, {"track/fog/b", 0, 0, 255}};
    } fog;
    struct
    {
        FloatTweakVariable height{"track/sky/height", 0, -25, 25};
        FloatTweakVariable rotate{"track/sky/rotate", 0, -3.1415927f, 3.1415927f};
        FloatTweakVariable speed{"track/sky/speed", 0, -0.002f, 0.002f};
        BoolTweakVariable straight{"track/sky/straight", true};
        ColourTweak<FloatTweakVariable> colour{
            {"track/sky/r", 0, 0, 255}, {"track/sky/g", 0, 0, 255}, {"track/sky/b", 0, 0, 255}};
    } sky;
    struct
    {
        FloatTweakVariable height{"track/light/height", 0, -2, 1};
        ColourTweak<FloatTweakVariable> diffuse{{"track/light/diffuse_r", 0, 0, 1},
                                                {"track/light/diffuse_g", 0, 0, 1},
                                                {"track/light/diffuse_b", 0, 0, 1}};
        ColourTweak<FloatTweakVariable> specular{{"track/light/specular_r", 0.65f, 0, 1},
                                                 {"track/light/specular_g", 0.77f, 0, 1},
                                                 {"track/light/specular_b", 1, 0, 1}};
        ColourTweak<FloatTweakVariable> shadow{{"track/light/shadow_r", 0.03f, 0, 1},
                                               {"track/light/shadow_g", 0.02f, 0, 1},
                                               {"track/light/shadow_b", 0, 0, 1}};
        ColourTweak<FloatTweakVariable> ambient{{"track/light/ambient_r", 0, 0, 1},
                                                {"track/light/ambient_g", 0, 0, 1},
                                                {"track/light/ambient_b", 0, 0, 1}};
    } light;
    struct
    {
        struct
        {
            FloatTweakVariable count{"track/sun/flare/count", 12, 1, 64};
            FloatTweakVariable width{"track/sun/flare/width", 0.0758f, 0, 2};
            FloatTweakVariable angle{"track/sun/flare/angle", 2.8382f, 0, 6.2831855f};
            FloatTweakVariable hScale{"track/sun/flare/hscale", 0.6467f, 0, 4};
            FloatTweakVariable vScale{"track/sun/flare/vscale", 0.503f, 0, 4};
            FloatTweakVariable cutoff{"track/sun/flare/cutoff", 2, 0, 4};
            IntTweakVariable seed{"track/sun/flare/seed", 1308, 0, 65535};
            FloatTweakVariable sizeModifier1{"track/sun/flare/sizemodifier1", 0.9256f, 0, 10};
            FloatTweakVariable sizeModifier2{"track/sun/flare/sizemodifier2", 10, 0, 10};
            AlphaColourTweak<IntTweakVariable> centreColour{{"track/sun/flare/center_r", 1, 0, 255},
                                                            {"track/sun/flare/center_g", 0, 0, 255},
                                                            {"track/sun/flare/center_b", 15, 0, 255},
                                                            {"track/sun/flare/center_a", 11, 0, 255}};
            AlphaColourTweak<IntTweakVariable> endColour{{"track/sun/flare/end_r", 193, 0, 255},
                                                         {"track/sun/flare/end_g", 149, 0, 255},
                                                         {"track/sun/flare/end_b", 11, 0, 255},
                                                         {"track/sun/flare/end_a", 0, 0, 255}};
        } flare;
        struct
        {
            IntTweakVariable segments{"track/sun/glow/segments", 10, 1, 360};
            FloatTweakVariable hScale{"track/sun/glow/hscale", 0.6335f, 0, 4};
            FloatTweakVariable vScale{"track/sun/glow/vscale", 0.6244f, 0, 4};
            FloatTweakVariable centreModifier1{"track/sun/glow/centermodifier1", 0.5353f, 0, 10};
            FloatTweakVariable centreModifier2{"track/sun/glow/centermodifier2", 1.4989f, 0, 10};
            AlphaColourTweak<IntTweakVariable> centreColour{{"track/sun/glow/center_r", 0, 0, 255},
                                                            {"track/sun/glow/center_g", 136, 0, 255},
                                                            {"track/sun/glow/center_b", 102, 0, 255},
                                                            {"track/sun/glow/center_a", 16, 0, 255}};
            AlphaColourTweak<IntTweakVariable> centreSmallColour{
                {"track/sun/glow/center_small_r", 123, 0, 255},
                {"track/sun/glow/center_small_g", 140, 0, 255},
                {"track/sun/glow/center_small_b", 145, 0, 255},
                {"track/sun/glow/center_small_a", 0, 0, 255}};
            AlphaColourTweak<IntTweakVariable> endColour{{"track/sun/glow/end_r", 0, 0, 255},
                                                         {"track/sun/glow/end_g", 0, 0, 255},
                                                         {"track/sun/glow/end_b", 0, 0, 255},
                                                         {"track/sun/glow/end_a", 0, 0, 255}};
            AlphaColourTweak<IntTweakVariable> endSmallColour{{"track/sun/glow/end_small_r", 0, 0, 255},
                                                              {"track/sun/glow/end_small_g", 0, 0, 255},
                                                              {"track/sun/glow/end_small_b", 0, 0, 255},
                                                              {"track/sun/glow/end_small_a", 0, 0, 255}};
        } glow;
        struct
        {
            IntTweakVariable count{"track/sun/sparkle/count", 10, 0, 20};
            IntTweakVariable sides{"track/sun/sparkle/sides", 7, 2, 32};
            IntTweakVariable seed{"track/sun/sparkle/seed", 19636, 0, 65535};
            FloatTweakVariable width{"track/sun/sparkle/width", 0.0562f, 0, 5};
            FloatTweakVariable height{"track/sun/sparkle/height", 0.0562f, 0, 5};
            FloatTweakVariable spread{"track/sun/sparkle/spread", 1.3934f, 0, 10};
            FloatTweakVariable spreadBias{"track/sun/sparkle/spreadbias", 0.6742f, -4, 4};
            FloatTweakVariable minSize{"track/sun/sparkle/minsize", 0, 0, 5};
            FloatTweakVariable maxSize{"track/sun/sparkle/maxsize", 1, 0, 5};
            /// Squared distances of the sun from the picture's middle: where all of them show, and where none do.
            FloatTweakVariable cutoff{"track/sun/sparkle/cutoff", 0.0143f, -5, 5};
            FloatTweakVariable endCutoff{"track/sun/sparkle/endcutoff", 0, -5, 5};
            AlphaColourTweak<IntTweakVariable> colour{{"track/sun/sparkle/r", 27, 0, 255},
                                                      {"track/sun/sparkle/g", 103, 0, 255},
                                                      {"track/sun/sparkle/b", 118, 0, 255},
                                                      {"track/sun/sparkle/a", 0, 0, 255}};
            ColourTweak<IntTweakVariable> range{{"track/sun/sparkle/range_r", 32, 0, 128},
                                                {"track/sun/sparkle/range_g", 32, 0, 128},
                                                {"track/sun/sparkle/range_b", 32, 0, 128}};
        } sparkle;
        BoolTweakVariable on{"track/sun/on", true};
        FloatTweakVariable heightFactor{"track/sun/height_mod", 1, 0, 5};
        BoolTweakVariable visibility{"track/sun/vismode", true};
        FloatTweakVariable hiddenRange{"track/sun/vis_off_range", 0.0199999f, 0, 5};
    } sun;
    IntTweakVariable shadow{"track/shadow", 0, 0, 255};
};

/// Rays over the picture while the sun is in it.
struct SunSettings
{
    BoolTweakVariable on{"sun/on", true};
    FloatTweakVariable hiddenRange{"sun/vis_off_range", 0.02f, 0, 100};
    BlendTweakVariable flareBlend{"sun/flare/blend", BLEND_ADD};
    BlendTweakVariable glowBlend{"sun/glow/blend", BLEND_SCREEN};
    BlendTweakVariable sparkleBlend{"sun/sparkle/blend", BLEND_SCREEN};
};

/// The glow around the sun itself.
struct SunGlareSettings
{
    struct
    {
        IntTweakVariable segments{"sun2/glow/segments", 20, 1, 20};
        FloatTweakVariable width{"sun2/glow/width", 1.7929f, 0, 10};
        FloatTweakVariable width2{"sun2/glow/width2", 2.951f, 0, 10};
        FloatTweakVariable height{"sun2/glow/height", 2.1826f, 0, 10};
        FloatTweakVariable height2{"sun2/glow/height2", 10, 0, 10};
        FloatTweakVariable start{"sun2/glow/start", 0, 0, 4};
        FloatTweakVariable end{"sun2/glow/end", 3.0735f, 0, 4};
        AlphaColourTweak<IntTweakVariable> centreColour{{"sun2/glow/center_r", 214, 0, 255},
                                                        {"sun2/glow/center_g", 255, 0, 255},
                                                        {"sun2/glow/center_b", 255, 0, 255},
                                                        {"sun2/glow/center_a", 255, 0, 255}};
        AlphaColourTweak<IntTweakVariable> endColour{{"sun2/glow/end_r", 111, 0, 255},
                                                     {"sun2/glow/end_g", 11, 0, 255},
                                                     {"sun2/glow/end_b", 0, 0, 255},
                                                     {"sun2/glow/end_a", 0, 0, 255}};
        AlphaColourTweak<IntTweakVariable> end2Colour{{"sun2/glow/end2_r", 0, 0, 255},
                                                      {"sun2/glow/end2_g", 0, 0, 255},
                                                      {"sun2/glow/end2_b", 0, 0, 255},
                                                      {"sun2/glow/end2_a", 0, 0, 255}};
        FloatTweakVariable rotate{"sun2/glow/rotate", -0.5473f, -3, 3};
        BlendTweakVariable blend{"sun2/glow/blend", BLEND_ADD};
    } glow;
    BoolTweakVariable on{"sun2/on", true};
    FloatTweakVariable height{"sun2/height", 0, -2, 2};
    FloatTweakVariable fovAdjust{"sun2/fovadjust", 2.337f, -10, 10};
    FloatTweakVariable testDepth{"sun2/vistest_zset", 0.997f, 0, 1};
    FloatTweakVariable testWidth{"sun2/vistest_w", 0.05f, 0, 10};
    FloatTweakVariable testHeight{"sun2/vistest_h", 0.2f, 0, 10};
    BoolTweakVariable showTest{"sun2/show_vistest", false};
    FloatTweakVariable fovFactor{"sun2/fov_mod", 0.4f, 0, 1};
    FloatTweakVariable fovCentre{"sun2/fov_center", 1.15f, 0, 1};
    FloatTweakVariable fadeSpeed{"sun2/fade_speed", 0.2f, 0, 1};
    IntTweakVariable fadeStart{"sun2/fade_start", 100, 0, 4096};
};

/// Marks of sliding tyres.
struct SkidSettings
{
    BoolTweakVariable update{"skids/update", true};
    IntTweakVariable density{"skids/density", 100, 0, 100};
    BoolTweakVariable draw{"skids/draw", true};
    FloatTweakVariable width{"skids/width", 0.06f, 0, 10};
    FloatTweakVariable widthMultiplier{"skids/width_multiplier", 0.03f, 0, 10};
    FloatTweakVariable minGap{"skids/mingap", 1, 0, 50};
    IntTweakVariable maxFloatTime{"skids/maxfloattime", 10, 0, 100};
    FloatTweakVariable floorShift{"skids/skid_floor_normal_shift", 0.06f, -2, 2};
    FloatTweakVariable grassMultiplier{"skids/skid_grass_multiplier", 1.2f, 0, 4};
    FloatTweakVariable sandMultiplier{"skids/skid_sand_multiplier", 1.324f, 0, 4};
    FloatTweakVariable minSpeedWidth{"skids/skid_minvel_widthmodify", 1.5f, 0, 2};
    FloatTweakVariable minSpeedTrail{"skids/skid_minvel_leavetrails", 0.5f, 0, 2};
    FloatTweakVariable minSpeedCrash{"skids/skid_mivel_leavecrashskids", 1, 0, 5};
    FloatTweakVariable textureLength{"skids/skid_v_distance_multipler", 0.1f, 0, 1};
    FloatTweakVariable minSpin{"skids/min_spin", 0.25f, 0, 1};
    FloatTweakVariable minLock{"skids/min_lock", 0.39f, 0, 1};
    FloatTweakVariable minJitter{"skids/min_jitter", 0.1f, 0, 1};
    BoolTweakVariable debug{"skids/debug", false};
    FloatTweakVariable near{"skids/nearclip", 1, 0, 1000};
    FloatTweakVariable far{"skids/farclip", 0.2f, 0, 1000};
    BoolTweakVariable dynamic{"skids/dynamic", true};
};

/// The dry line that a tyre leaves on a wet road for a moment.
struct WaterTrailSettings
{
    BoolTweakVariable on{"watertrail/on", true};
    IntTweakVariable layCountdown{"watertrail/laycountdown", 5};
    FloatTweakVariable widthFactor{"watertrail/width_mod", 0.4394f, 0, 5};
    FloatTweakVariable firstWidth{"watertrail/init_width", 0.111f, 0, 5};
    FloatTweakVariable rampDown{"watertrail/ramp_down", 0.0877f, 0, 1};
    FloatTweakVariable rampUp{"watertrail/ramp_up", 0.8737f, 0, 1};
    IntTweakVariable maxTrails{"watertrail/maxtrails", 4, 0, 100};
    BoolTweakVariable opaque{"watertrail/opaque", false};
};

/// Dust, smoke, spray and sparks. What each kind looks like is in ParticleKinds.h.
struct ParticleSettings
{
    BoolTweakVariable on{"particles/on", true};
    IntTweakVariable density{"particles/density", 100, 0, 100};
    FloatTweakVariable sparkLeanAngle{"particles/spark_lean_angle", 38, 0, 90};
    IntTweakVariable skipFrames{"particles/skip_particle_frames", 2, 1, 20};
};

extern TrackSettings trackView;
extern SunSettings sunView;
extern SunGlareSettings sunGlareView;
extern SkidSettings skidView;
extern WaterTrailSettings waterTrailView;
extern ParticleSettings particleView;
