#include "render/DisplaySettings.h"

static constexpr const char* textureTypes[] = {"NONE",  "DXT1",  "DXT5",     "ALPHA",  "PAL",    "RGB16",
                                               "RGB24", "RGB32", "RGBA4444", "RGBA16", "RGBA32", "YUY2"};
static constexpr const char* filters[] = {"none", "point", "linear", "anisotropic"};
static constexpr const char* distanceModes[] = {"min", "max", "avg"};
static constexpr const char* anisoLevels[] = {"none", "min", "mid", "max"};
static constexpr const char* multisamples[] = {"0;none", "1",  "2",  "3",  "4",  "5",  "6",  "7",  "8",
                                               "9",      "10", "11", "12", "13", "14", "15", "16", "special",
                                               "q1",     "q2", "q3", "q4", "q5", "q6", "q7", "q8"};

constinit const EnumNames textureTypeNames = textureTypes, textureFilterNames = filters,
                          distanceModeNames = distanceModes, multisampleNames = multisamples,
                          anisoNames = anisoLevels;

DeviceSettings dx;
VideoModeSettings vmode;
CurrentModeSettings currentMode;
TextureSettings textureSettings;
DetailSettings lod;

BoolTweakVariable displayDither{"display/dither", true};
BoolTweakVariable detailBlurOn{"display/detail_blur/on", true};
BoolTweakVariable bloomDraw{"display/bloom/draw", true};
BoolTweakVariable trackShowSky{"track/show/sky", true};

TextureTypeTweak& TextureSettings::LoadType(TEXTURE_TYPE fileType)
{
    TextureTypeTweak* const all[] = {&dxt1,  &dxt5,     &alpha,  &pal,    &rgb16, &rgb24,
                                     &rgb32, &rgba4444, &rgba16, &rgba32, &yuv};
    return *all[fileType - TEX_DXT1];
}
