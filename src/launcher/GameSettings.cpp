#include "launcher/GameSettings.h"

#include "core/Strings.h"
#include "launcher/Settings.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

// The file's keys, in the order in which they are stored

static constexpr struct
{
    const char* key;
    Wish LauncherSettings::*field;
} numbers[] =
    {
        {"dx/adapter", &LauncherSettings::adapter},
        {"vmode/width", &LauncherSettings::width},
        {"vmode/height", &LauncherSettings::height},
        {"gfx_detail", &LauncherSettings::detail},
        {"game/max_bikes", &LauncherSettings::bikes},
        {"dx/refresh_rate", &LauncherSettings::refreshRate},
        {"vmode/color_bits", &LauncherSettings::colourBits},
        {"vmode/alpha_bits", &LauncherSettings::alphaBits},
        {"vmode/depth_bits", &LauncherSettings::depthBits},
        {"vmode/stencil_bits", &LauncherSettings::stencilBits},
        {"display/texture/shrink", &LauncherSettings::textureShrink},
        {"display/texture/layers", &LauncherSettings::textureLayers},
        {"track/draw_dist", &LauncherSettings::drawDistance},
        {"lod/track_bias", &LauncherSettings::environmentDetail},
        {"lod/bike_bias", &LauncherSettings::bikeDetail},
        {"lod/rider_bias", &LauncherSettings::riderDetail},
        {"lod/shadow_bias", &LauncherSettings::shadowDetail},
        {"particles/density", &LauncherSettings::particles},
        {"skids/density", &LauncherSettings::skidMarks},
},
  switches[] = {
      {"dx/hardware_tnl", &LauncherSettings::hardwareTnl},
      {"dx/vertex_shader", &LauncherSettings::vertexShaders},
      {"dx/pixel_shader", &LauncherSettings::pixelShaders},
      {"dx/retracesync", &LauncherSettings::retraceSync},
      {"dx/triplebuffer", &LauncherSettings::tripleBuffer},
      {"sun/on", &LauncherSettings::sun},
      {"display/reflection/draw", &LauncherSettings::wetReflections},
      {"watertrail/on", &LauncherSettings::waterTrails},
      {"display/droplets/draw", &LauncherSettings::droplets},
      {"display/detail_blur/on", &LauncherSettings::roadBlur},
      {"dx/videos", &LauncherSettings::videos},
      {"display/water_reflection/draw", &LauncherSettings::water},
      {"display/bloom/draw", &LauncherSettings::bloom},
};

static constexpr const char *bandwidthKey = "net/bandwidth", *multisamplesKey = "vmode/multisamples",
                            *sharpnessKey = "display/texture/mipbias",
                            *levelsKey = "display/texture/mipfilter",
                            *minFilterKey = "display/texture/minfilter",
                            *magFilterKey = "display/texture/magfilter";

/// Kilobits a second.
static constexpr int bandwidths[BandwidthCount] = {8, 32, 48, 64, 1024};

// Defaults

void LauncherSettings::SetVideoDefaults()
{
    const int strength = Adapter().adapterClass;
    const Resolution resolution = strength <= 5    ? Resolution{640, 480}
                                  : strength <= 8  ? Resolution{800, 600}
                                  : strength <= 15 ? Resolution{1024, 768}
                                                   : Resolution{1280, 1024};
    width = resolution.first;
    height = resolution.second;
    refreshRate = 0;
    colourBits = depthBits = strength < 3 ? 16 : 24;
    alphaBits = stencilBits = strength < 3 ? 0 : 8;
    multisamples = strength < 9 ? 0 : EffectsMultisamples;
    hardwareTnl = vertexShaders = pixelShaders = true;
    retraceSync = tripleBuffer = false;
    ValidateVideoMode();
}

int LauncherSettings::DefaultDetail() const
{
    const int strength = Adapter().adapterClass;
    return strength <= 5 ? 0 : strength <= 8 ? 50 : strength <= 41 ? 90 : 100;
}

void LauncherSettings::SetDefaults()
{
    int count = int((processorMhz - 666) * 0.01438849f + 8) + (Adapter().hardwareTnl ? 8 : 0);
    count -= count & 1;
    bikes = std::clamp(count, 8, 20);
    bandwidth = BandwidthCount - 1;
    SetVideoDefaults();
    ApplyGraphicsDetail(DefaultDetail());
}

void LauncherSettings::ApplyGraphicsDetail(int level)
{
    detail = level;
    textureShrink = sharpness = 0;
    videos = true;
    textureLayers = level <= 33 ? 1 : level <= 66 ? 2 : 4;
    trilinear = anisotropic = sun = wetReflections = droplets = level > 33;
    waterTrails = roadBlur = water = level > 66;
    bloom = level >= 96;
    const int rest = level * 100 / 90;
    drawDistance = std::min(rest * 67 / 100 + 33, 100);
    environmentDetail = bikeDetail = riderDetail = shadowDetail = particles = skidMarks = std::min(rest, 100);
    ApplyCapabilityLimits();
}

// What the adapter allows

PixelFormat LauncherSettings::ColourFormat() const
{
    return NearestFormat(Mode().colourFormats, {colourBits, alphaBits});
}

PixelFormat LauncherSettings::DepthFormat() const
{
    return NearestFormat(Colours().depthFormats, {depthBits, stencilBits});
}

bool LauncherSettings::CanShowSpecialEffects() const
{
    return Adapter().CanShowSpecialEffects(ChosenResolution(), ColourFormat());
}

bool LauncherSettings::CanUseVertexShaders() const
{
    return Adapter().vertexShaders && hardwareTnl && pixelShaders;
}

bool LauncherSettings::CanBloom() const
{
    return pixelShaders && multisamples == EffectsMultisamples && Adapter().pixelShaders2 &&
           Adapter().anySizeTextures;
}

static Resolution NearestResolution(const AdapterInfo& adapter, const Resolution& wanted)
{
    for (const Resolution& resolution : {wanted, Resolution{640, 480}})
        if (adapter.resolutions.contains(resolution))
            return resolution;
    const auto distance = [&](const auto& entry)
    { return std::abs(entry.first.first - wanted.first) + std::abs(entry.first.second - wanted.second); };
    return std::min_element(adapter.resolutions.begin(), adapter.resolutions.end(),
                            [&](const auto& a, const auto& b) { return distance(a) < distance(b); })
        ->first;
}

void LauncherSettings::ValidateVideoMode()
{
    if (adapter < 0 || adapter >= int(adapters->size())) // there was another screen once
        adapter = 0;
    std::tie(width.value, height.value) = NearestResolution(Adapter(), {width.chosen, height.chosen});
    refreshRate.Allow(Mode().refreshRates.contains(refreshRate.chosen));

    const PixelFormat colours = NearestFormat(Mode().colourFormats, {colourBits.chosen, alphaBits.chosen});
    colourBits.value = BitsOf(colours).main;
    alphaBits.value = BitsOf(colours).extra;
    const PixelFormat depth = NearestFormat(Colours().depthFormats, {depthBits.chosen, stencilBits.chosen});
    depthBits.value = BitsOf(depth).main;
    stencilBits.value = BitsOf(depth).extra;
    multisamples.Allow(Colours().multisamples.contains(multisamples.chosen) ||
                       (multisamples.chosen == EffectsMultisamples && CanShowSpecialEffects()));

    hardwareTnl.Allow(Adapter().hardwareTnl);
    pixelShaders.Allow(Adapter().pixelShaders);
    vertexShaders.Allow(CanUseVertexShaders());
    retraceSync.Allow(Adapter().intervalOne);
    if (Adapter().intervalOne && !Adapter().immediate)
        retraceSync.value = true;
    tripleBuffer.Allow(true);
    ApplyCapabilityLimits();
}

void LauncherSettings::ApplyCapabilityLimits()
{
    trilinear.Allow(Adapter().trilinear);
    anisotropic.Allow(CanFilterAnisotropic());
    wetReflections.Allow(CanReflectWetRoads());
    roadBlur.Allow(CanBlurRoad(textureLayers));
    videos.Allow(Adapter().largeTextures);
    water.Allow(pixelShaders);
    bloom.Allow(CanBloom());
}

// The file

/// No setting comes near these limits, and sums of them don't overflow.
static int Sane(int number)
{
    constexpr int most = 1'000'000;
    return std::clamp(number, -most, most);
}

static int ReadMultisamples(std::string_view text)
{
    if (IsWord(text, "special"))
        return EffectsMultisamples;
    const bool isQuality = text.starts_with('q') || text.starts_with('Q');
    const int number = Sane(std::atoi(std::string(text.substr(isQuality)).c_str()));
    return isQuality ? number + EffectsMultisamples : number;
}

static std::string MultisamplesText(int multisamples)
{
    if (multisamples == EffectsMultisamples)
        return "special";
    return multisamples > EffectsMultisamples ? "q" + std::to_string(multisamples - EffectsMultisamples)
                                              : std::to_string(multisamples);
}

static int ReadBandwidth(int stored)
{
    const int above = int(std::upper_bound(bandwidths, std::end(bandwidths), stored) - bandwidths);
    return std::max(above - 1, 0);
}

bool LauncherSettings::WereStored(const SettingsList& list)
{
    constexpr int none = 42;
    return list.GetSettingInt("dx/adapter", none) != none;
}

void LauncherSettings::LoadFromSettings(const SettingsList& list)
{
    // The defaults are those of the stored adapter.
    adapter = list.GetSettingInt("dx/adapter", 0);
    if (adapter < 0 || adapter >= int(adapters->size()))
        adapter = 0;
    SetDefaults();
    if (const auto& resolution = Adapter().screenResolution; resolution && !WereStored(list))
    {
        std::tie(width, height) = *resolution;
        bikes = 20;
        ApplyGraphicsDetail(100);
    }
    for (const auto& [key, field] : numbers)
        if (field != &LauncherSettings::adapter)
            this->*field = Sane(list.GetSettingInt(key, this->*field));
    for (const auto& [key, field] : switches)
        this->*field = list.GetSettingBool(key, this->*field);
    bandwidth = ReadBandwidth(list.GetSettingInt(bandwidthKey, bandwidths[bandwidth]));
    multisamples = ReadMultisamples(list.GetSetting(multisamplesKey, MultisamplesText(multisamples)));
    sharpness = -Sane(list.GetSettingInt(sharpnessKey, -sharpness));
    trilinear = IsWord(list.GetSetting(levelsKey, trilinear ? "linear" : "point"), "linear");
    const char* const filter = anisotropic ? "anisotropic" : "linear";
    anisotropic = IsWord(list.GetSetting(minFilterKey, filter), "anisotropic") ||
                  IsWord(list.GetSetting(magFilterKey, filter), "anisotropic");
    ValidateVideoMode();
}

/// The game's pages are laid out for 4:3, or for a picture a quarter wider. A picture more than three times as wide as
/// high is taken for three screens side by side.
static bool IsWide(const Resolution& resolution)
{
    const auto [width, height] = resolution;
    return 2 * width > 3 * height && width <= 3 * height;
}

void LauncherSettings::StoreToSettings(SettingsList& list) const
{
    list.SetSettingBool("vmode/widescreen", IsWide(ChosenResolution()));
    for (const auto& [key, field] : numbers)
        list.SetSettingInt(key, this->*field);
    for (const auto& [key, field] : switches)
        list.SetSettingBool(key, this->*field);
    list.SetSettingInt(bandwidthKey, bandwidths[bandwidth]);
    list.SetSetting(multisamplesKey, MultisamplesText(multisamples));
    list.SetSettingInt(sharpnessKey, -sharpness);
    list.SetSetting(levelsKey, trilinear ? "linear" : "point");
    list.SetSetting(minFilterKey, anisotropic && Adapter().anisotropicMin ? "anisotropic" : "linear");
    list.SetSetting(magFilterKey, anisotropic && Adapter().anisotropicMag ? "anisotropic" : "linear");
}
