#pragma once
// The settings through which a person, the launcher or the card files control device, screen mode, textures
// and detail: each line is a key with its default and range. The device narrows the ranges to what it can do.

#include "core/TweakVariables.h"

// Kinds of values

/// How pixels are stored in texture files, and how textures are kept on the card.
enum TEXTURE_TYPE : int
{
    TEX_NONE,
    TEX_DXT1,
    TEX_DXT5,
    TEX_ALPHA,
    TEX_PAL,
    TEX_RGB16,
    TEX_RGB24,
    TEX_RGB32,
    TEX_RGBA4444,
    TEX_RGBA16,
    TEX_RGBA32,
    TEX_YUY2,
    TEX_COUNT
};

enum TextureFilter : int
{
    FilterNone,
    FilterPoint,
    FilterLinear,
    FilterAnisotropic
};

/// Which of a sector's distances counts for its detail.
enum DISTANCE_MODE : int
{
    DistanceMin,
    DistanceMax,
    DistanceAverage
};

/// 0 none, 1 to 16 samples for each pixel, 17 the scene in a target of its own, 18 to 25 quality levels.
enum MULTISAMPLE_TYPE : int
{
    MultisampleNone = 0,
    MultisampleSpecial = 17,
    MultisampleQuality = 18
};

extern const EnumNames textureTypeNames, textureFilterNames, distanceModeNames, multisampleNames, anisoNames;

/// How sharp a texture stays at a flat angle: 0 none, 1 min, 2 mid, 3 max.
class AnisoTweakVariable : public EnumTweakVariable<int>
{
public:
    AnisoTweakVariable(const char* key, int value) : EnumTweakVariable(key, value, anisoNames) {}
    using EnumTweakVariable::operator=;
    /// Bits 21 and 22 of the render-state word.
    uint32_t GetStateBits() const { return uint32_t(int(*this)) << 21; }
};

// The settings

/// What the device may use, and how. Some ask for what every card does today, such as "dx/hardware_tnl" and
/// "dx/vertex_shader": they are still read elsewhere, but the engine draws the same way without them.
struct DeviceSettings
{
    IntTweakVariable adapter{"dx/adapter", 0, 0, 42};
    BoolTweakVariable hardwareTnl{"dx/hardware_tnl", true};
    BoolTweakVariable pureDevice{"dx/pure_device", true};
    BoolTweakVariable colourWriteEnable{"dx/color_write_enable", true};
    BoolTweakVariable vertexShader{"dx/vertex_shader", true};
    BoolTweakVariable pixelShader{"dx/pixel_shader", true}; ///< off: one draw for each texture, blended
    BoolTweakVariable ps20{"dx/ps_20", true};               ///< off: no bloom
    BoolTweakVariable cubemap{"dx/cubemap", true};
    BoolTweakVariable cubemipmap{"dx/cubemipmap", true};
    BoolTweakVariable fixedFunction{"dx/fixed_function", true};
    BoolTweakVariable nonPow2Conditional{"dx/non_pow2_conditional", true};
    BoolTweakVariable noSwapcopyAlpha{"dx/no_swapcopy_alpha", false};
    BoolTweakVariable modulate2x{"dx/modulate_2x", true}; ///< off: vertex colours are doubled instead
    BoolTweakVariable detailAnisotropy{"dx/detail_anisotropy", true};
    BoolTweakVariable stencilIncr{"dx/stencil_incr", true};
    BoolTweakVariable stencilDecr{"dx/stencil_decr", true};
    BoolTweakVariable stencilIncrsat{"dx/stencil_incrsat", true};
    BoolTweakVariable stencilDecrsat{"dx/stencil_decrsat", true};
    BoolTweakVariable gouraudAlpha{"dx/gouraud_alpha", true};
    BoolTweakVariable videos{"dx/videos", true};
    BoolTweakVariable noMipbias{"dx/no_mipbias", false};
    BoolTweakVariable noCustomZbuffer{"dx/no_custom_zbuffer", false};
    BoolTweakVariable noRenderReflect{"dx/no_render_reflect", false};
    IntTweakVariable multitexture{"dx/multitexture", 4, 1, 4};
    IntTweakVariable maxVmem{"dx/max_vmem", 256, 1, 256}; ///< megabytes
    IntTweakVariable refreshRate{"dx/refresh_rate", 0, 0, 256};
    BoolTweakVariable retracesync{"dx/retracesync", false};
    BoolTweakVariable reloadPixelShaders{"dx/reload_pixel_shaders", false}; ///< at the next frame
    BoolTweakVariable pshaderPinkify{"dx/pshader_pinkify", false};
    BoolTweakVariable reloadVertexShaders{"dx/reload_vertex_shaders", false}; ///< at the next frame
};

/// The mode that is asked for.
struct VideoModeSettings
{
    IntTweakVariable width{"vmode/width", 640, 32, 4096};
    IntTweakVariable height{"vmode/height", 480, 32, 4096};
    IntTweakVariable colourBits{"vmode/color_bits", 24, 15, 24};
    IntTweakVariable alphaBits{"vmode/alpha_bits", 8, 0, 8};
    IntTweakVariable depthBits{"vmode/depth_bits", 24, 15, 32};
    IntTweakVariable stencilBits{"vmode/stencil_bits", 8, 0, 8};
    BoolTweakVariable widescreen{"vmode/widescreen", false};
    BoolTweakVariable windowed{"vmode/windowed", false};
    FloatTweakVariable triplehead{"vmode/triplehead", 1, 0.1f, 10};
    EnumTweakVariable<MULTISAMPLE_TYPE> multisamples{"vmode/multisamples", MultisampleNone, multisampleNames};
};

/// The mode in force.
struct CurrentModeSettings
{
    IntTweakVariable width{"vmode/current/width", 640, 32, 4096};
    IntTweakVariable height{"vmode/current/height", 480, 32, 4096};
    IntTweakVariable colourBits{"vmode/current/color_bits", 24, 15, 24};
    IntTweakVariable alphaBits{"vmode/current/alpha_bits", 8, 0, 8};
    IntTweakVariable depthBits{"vmode/current/depth_bits", 24, 15, 32};
    IntTweakVariable stencilBits{"vmode/current/stencil_bits", 8, 0, 8};
    BoolTweakVariable windowed{"vmode/current/windowed", false};
    BoolTweakVariable widescreen{"vmode/current/widescreen", false};
    EnumTweakVariable<MULTISAMPLE_TYPE> multisamples{"vmode/current/multisamples", MultisampleNone,
                                                     multisampleNames};
};

using TextureTypeTweak = EnumTweakVariable<TEXTURE_TYPE>;

struct TextureSettings
{
    /// How a file's type is kept on the card.
    TextureTypeTweak dxt1{"display/texture/type/dxt1", TEX_DXT1, textureTypeNames};
    TextureTypeTweak dxt5{"display/texture/type/dxt5", TEX_DXT5, textureTypeNames};
    TextureTypeTweak alpha{"display/texture/type/alpha", TEX_RGBA4444, textureTypeNames};
    TextureTypeTweak pal{"display/texture/type/pal", TEX_PAL, textureTypeNames};
    TextureTypeTweak rgb16{"display/texture/type/rgb16", TEX_RGB16, textureTypeNames};
    TextureTypeTweak rgb24{"display/texture/type/rgb24", TEX_RGB24, textureTypeNames};
    TextureTypeTweak rgb32{"display/texture/type/rgb32", TEX_RGB32, textureTypeNames};
    TextureTypeTweak rgba4444{"display/texture/type/rgba4444", TEX_RGBA4444, textureTypeNames};
    TextureTypeTweak rgba16{"display/texture/type/rgba16", TEX_RGBA16, textureTypeNames};
    TextureTypeTweak rgba32{"display/texture/type/rgba32", TEX_RGBA32, textureTypeNames};
    TextureTypeTweak yuv{"display/texture/type/yuv", TEX_YUY2, textureTypeNames};
    /// The setting of a file's type, TEX_DXT1 to TEX_YUY2.
    TextureTypeTweak& LoadType(TEXTURE_TYPE fileType);

    IntTweakVariable layers{"display/texture/layers", 4, 1, 4};     ///< textures that a mesh part may have
    IntTweakVariable shrink{"display/texture/shrink", 0, -4, 4};    ///< subtracted from downsize
    IntTweakVariable downsize{"display/texture/downsize", 0, 0, 8}; ///< halvings of every texture
    IntTweakVariable maxsize{"display/texture/maxsize", 4096, 4, 4096};
    IntTweakVariable minsize{"display/texture/minsize", 4, 1, 256};
    IntTweakVariable minmipmap{"display/texture/minmipmap", 1, 1, 256}; ///< smallest level that is kept
    IntTweakVariable maxaspect{"display/texture/maxaspect", 4096, 1, 4096};
    EnumTweakVariable<TextureFilter> minfilter{"display/texture/minfilter", FilterAnisotropic,
                                               textureFilterNames, 14};
    EnumTweakVariable<TextureFilter> magfilter{"display/texture/magfilter", FilterAnisotropic,
                                               textureFilterNames, 14};
    EnumTweakVariable<TextureFilter> mipfilter{"display/texture/mipfilter", FilterLinear, textureFilterNames,
                                               7};
    FloatTweakVariable mipbias{"display/texture/mipbias", 0, -12, 12};
    IntTweakVariable anisotropy{"display/texture/anisotropy", 16, 0, 16};
    AnisoTweakVariable forceAniso{"display/texture/force_aniso", 0};
};

/// Three detail levels, 2 the finest.
struct DetailSettings
{
    struct Levels
    {
        FloatTweakVariable distance[3];
        IntTweakVariable quota[3];
    };

    IntTweakVariable sector{"lod/sector", -1, -1, 1000}; ///< draws only this sector of the track
    EnumTweakVariable<DISTANCE_MODE> mode{"lod/mode", DistanceMax, distanceModeNames};
    IntTweakVariable trackBias{"lod/track_bias", 100, 0, 100}; ///< percent
    IntTweakVariable bikeBias{"lod/bike_bias", 100, 0, 100};
    IntTweakVariable riderBias{"lod/rider_bias", 100, 0, 100};
    IntTweakVariable shadowBias{"lod/shadow_bias", 100, 0, 100};

    Levels bike{
        {{"lod/bike/dist/0", 200, 0, 500}, {"lod/bike/dist/1", 60, 0, 500}, {"lod/bike/dist/2", 30, 0, 500}},
        {{"lod/bike/quota/0", 20, 0, 20}, {"lod/bike/quota/1", 10, 0, 20}, {"lod/bike/quota/2", 5, 0, 20}}};
    IntTweakVariable bikeReplayQuota[3] = {{"lod/bike/replay_quota/0", 20, 0, 20},
                                           {"lod/bike/replay_quota/1", 10, 0, 20},
                                           {"lod/bike/replay_quota/2", 5, 0, 20}};
    FloatTweakVariable windscreenDistance{"lod/bike/windscreen_dist", 30, 0, 500};
    Levels bikeShadow{{{"lod/bike/shadow/dist/0", 200, 0, 500},
                       {"lod/bike/shadow/dist/1", 25, 0, 500},
                       {"lod/bike/shadow/dist/2", 15, 0, 500}},
                      {{"lod/bike/shadow/quota/0", 20, 0, 20},
                       {"lod/bike/shadow/quota/1", 3, 0, 20},
                       {"lod/bike/shadow/quota/2", 1, 0, 3}}};
    FloatTweakVariable wheelDistance[3] = {
        {"lod/wheel/dist/0", 50, 0, 500}, {"lod/wheel/dist/1", 25, 0, 500}, {"lod/wheel/dist/2", 15, 0, 500}};

    Levels rider{{{"lod/rider/dist/0", 200, 0, 500},
                  {"lod/rider/dist/1", 40, 0, 500},
                  {"lod/rider/dist/2", 20, 0, 500}},
                 {{"lod/rider/quota/0", 20, 0, 20},
                  {"lod/rider/quota/1", 10, 0, 20},
                  {"lod/rider/quota/2", 3, 0, 20}}};
    IntTweakVariable riderReplayQuota[3] = {{"lod/rider/replay_quota/0", 20, 0, 20},
                                            {"lod/rider/replay_quota/1", 10, 0, 20},
                                            {"lod/rider/replay_quota/2", 3, 0, 20}};
    Levels riderShadow{{{"lod/rider/shadow/dist/0", 200, 0, 500},
                        {"lod/rider/shadow/dist/1", 20, 0, 500},
                        {"lod/rider/shadow/dist/2", 15, 0, 500}},
                       {{"lod/rider/shadow/quota/0", 0, 0, 20},
                        {"lod/rider/shadow/quota/1", 0, 0, 20},
                        {"lod/rider/shadow/quota/2", 1, 0, 3}}};
};

extern DeviceSettings dx;
extern VideoModeSettings vmode;
extern CurrentModeSettings currentMode;
extern TextureSettings textureSettings;
extern DetailSettings lod;

// Settings of the scene that the engine itself reads.

extern BoolTweakVariable displayDither; ///< "display/dither"
extern BoolTweakVariable detailBlurOn;  ///< "display/detail_blur/on"
extern BoolTweakVariable bloomDraw;     ///< "display/bloom/draw"
extern BoolTweakVariable trackShowSky;  ///< "track/show/sky": without a sky each frame starts black
