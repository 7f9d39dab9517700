// What the card makes of the texture settings: formats that it takes, and how much fits into its memory.

#include "core/Log.h"
#include "render/Device.h"
#include "render/Texture.h"

#include <algorithm>

/// What a type becomes where the card refuses it, best first.
struct LoadPreference
{
    TEXTURE_TYPE type;
    std::array<TEXTURE_TYPE, 5> order;
};
static constexpr LoadPreference preferences[] = {
    {TEX_DXT1, {TEX_DXT1, TEX_DXT5, TEX_RGBA16, TEX_RGBA32}},
    {TEX_DXT5, {TEX_DXT5, TEX_RGBA4444, TEX_RGBA32, TEX_RGBA16}},
    {TEX_ALPHA, {TEX_RGBA4444, TEX_RGBA32, TEX_RGBA16}},
    {TEX_PAL, {TEX_PAL, TEX_RGBA32, TEX_RGBA16, TEX_RGB32, TEX_RGB16}},
    {TEX_RGB16, {TEX_RGB16, TEX_RGBA16, TEX_RGB24, TEX_RGB32, TEX_RGBA32}},
    {TEX_RGB24, {TEX_RGB24, TEX_RGB32, TEX_RGBA32, TEX_RGB16, TEX_RGBA16}},
    {TEX_RGB32, {TEX_RGB32, TEX_RGB24, TEX_RGBA32, TEX_RGB16, TEX_RGBA16}},
    {TEX_RGBA4444, {TEX_RGBA4444, TEX_RGBA32, TEX_RGBA16}},
    {TEX_RGBA16, {TEX_RGBA16, TEX_RGBA32, TEX_RGBA4444}},
    {TEX_RGBA32, {TEX_RGBA32, TEX_RGBA4444, TEX_RGBA16}},
    {TEX_YUY2, {TEX_YUY2, TEX_RGB16, TEX_RGBA16, TEX_RGB32, TEX_RGBA32}},
};

static void DisallowEverywhere(TEXTURE_TYPE type, TEXTURE_TYPE except = TEX_NONE)
{
    for (const LoadPreference& preference : preferences)
        if (preference.type != except)
            textureSettings.LoadType(preference.type).Disallow(type);
}

void AdjustTextureLoadFormats(const platform::GraphicsAdapter& adapter)
{
    TEXTURE_TYPE before[TEX_COUNT] = {};
    for (const LoadPreference& preference : preferences)
        before[preference.type] = textureSettings.LoadType(preference.type);

    const auto& formats = adapter.textureFormats;
    DisallowEverywhere(TEX_PAL, TEX_PAL);
    for (int type = TEX_DXT1; type < TEX_COUNT; ++type)
        if (std::find(formats.begin(), formats.end(), GetTextureFormat(TEXTURE_TYPE(type))) == formats.end())
            DisallowEverywhere(TEXTURE_TYPE(type));

    for (const auto& [type, order] : preferences)
    {
        TextureTypeTweak& setting = textureSettings.LoadType(type);
        if (setting == before[type])
            continue;
        const auto best =
            std::find_if(order.begin(), order.end(),
                         [&](TEXTURE_TYPE wanted)
                         { return wanted != TEX_NONE && setting.SetValidated(wanted) == wanted; });
        if (best != order.end())
            LogPrintf("Changing TEX_%s load format from TEX_%s to TEX_%s\n", GetTextureTypeName(type),
                      GetTextureTypeName(before[type]), GetTextureTypeName(*best));
    }
}

void ComputeTextureBudget(const platform::GraphicsAdapter& adapter)
{
    AdjustTextureLoadFormats(adapter);

    int megabytes = adapter.textureMemory;
    LogPrintf("%d meg of texture memory\n", megabytes);
    if (megabytes == 0)
    {
        LogPrintf("Card returned bogus video memory amount: taking a wild guess\n");
        megabytes = 16;
    }
    if (dx.maxVmem < megabytes)
    {
        megabytes = dx.maxVmem;
        LogPrintf("Clamping to %d maximum\n", megabytes);
    }
    if (textureSettings.dxt1 != TEX_DXT1 && textureSettings.dxt1 != TEX_DXT5)
    {
        LogPrintf("Adjusting for lack of DXTn compressed texture support\n");
        megabytes /= 2;
    }
    const int halvings = megabytes < 3 ? 4 : megabytes < 6 ? 3 : megabytes < 12 ? 2 : megabytes < 32 ? 1 : 0;
    textureSettings.downsize.SetClamped(halvings);
    const int level = std::clamp(
        textureSettings.downsize.SetClamped(textureSettings.downsize - textureSettings.shrink), 0, 16);
    if (level)
        LogPrintf("Textures will be scaled to 1/%d size\n", 1 << level);
    else
        LogPrintf("Textures will be displayed at full resolution\n");
}
