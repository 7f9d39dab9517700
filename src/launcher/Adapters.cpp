#include "launcher/Adapters.h"

#include "core/Format.h"
#include "launcher/Texts.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

// Formats

static constexpr struct
{
    PixelFormat format;
    FormatBits bits;
    const char* name; ///< %s is the word "bit"
} formatTable[] = {
    {PixelFormat::R8G8B8, {24, 0}, "24 %s (8.8.8)"},
    {PixelFormat::A8R8G8B8, {24, 8}, "32 %s (8.8.8.8)"},
    {PixelFormat::X8R8G8B8, {24, 0}, "32 %s (x.8.8.8)"},
    {PixelFormat::R5G6B5, {16, 0}, "16 %s (5.6.5)"},
    {PixelFormat::X1R5G5B5, {15, 0}, "16 %s (x.5.5.5)"},
    {PixelFormat::A1R5G5B5, {15, 1}, "16 %s (1.5.5.5)"},
    {PixelFormat::A4R4G4B4, {12, 4}, "16 %s (4.4.4.4)"},
    {PixelFormat::A8, {0, 8}, "8 %s (8)"},
    {PixelFormat::D32, {32, 0}, "32 %s"},
    {PixelFormat::D15S1, {15, 1}, "16 %s (15.1)"},
    {PixelFormat::D24S8, {24, 8}, "32 %s (24.8)"},
    {PixelFormat::D24X8, {24, 0}, "24 %s (24.x)"},
    {PixelFormat::D24X4S4, {24, 4}, "28 %s (24.x.4)"},
    {PixelFormat::D16, {16, 0}, "16 %s"},
};

FormatBits BitsOf(PixelFormat format)
{
    for (const auto& entry : formatTable)
        if (entry.format == format)
            return entry.bits;
    return {};
}

std::string FormatName(PixelFormat format)
{
    for (const auto& entry : formatTable)
        if (entry.format == format)
            return FormatText(entry.name, LauncherText(Text::Bit));
    return FormatText("Unknown D3DFORMAT (%d)", uint32_t(format));
}

PixelFormat NearestFormat(const std::set<PixelFormat>& formats, FormatBits wanted)
{
    const auto distance = [&](PixelFormat format)
    {
        const FormatBits bits = BitsOf(format);
        return std::abs(bits.main - wanted.main) + std::abs(bits.extra - wanted.extra);
    };
    return *std::min_element(formats.begin(), formats.end(),
                             [&](PixelFormat a, PixelFormat b) { return distance(a) < distance(b); });
}

// Adapters

bool AdapterInfo::CanShowSpecialEffects(const Resolution& resolution, PixelFormat colours) const
{
    const auto edge = [](int size) { return int(std::bit_ceil(unsigned(size))); };
    return colourFormats.at(colours).canBeTarget && maxTextureWidth >= edge(resolution.first) &&
           maxTextureHeight >= edge(resolution.second);
}

static bool HasVertexShaders(const platform::GraphicsAdapter& adapter)
{
    return adapter.vertexShader >= platform::ShaderVersion{1, 1} && adapter.vertexShaderConstants >= 96;
}

static bool HasPixelShaders(const platform::GraphicsAdapter& adapter)
{
    return adapter.pixelShader >= platform::ShaderVersion{1, 1} && adapter.maxTextureBlendStages >= 4 &&
           adapter.maxSimultaneousTextures >= 4;
}

int ComputeAdapterClass(const platform::GraphicsAdapter& adapter, const MachineSpeed& speed)
{
    int points = speed.desktopWidth > 1024 ? 2 : speed.desktopWidth == 1024 ? 1 : 0;
    points += std::min(adapter.maxSimultaneousTextures, 4);
    points += adapter.Can("DevCaps", "HWTRANSFORMANDLIGHT") ? 2 : 0;
    points += HasVertexShaders(adapter) + HasPixelShaders(adapter);
    points += int(speed.processorMhz * 0.002f);
    if (points <= 15)
        return points;

    constexpr uint32_t slowCardVendor = 0x1002; // whose first cards with 2.0 shaders were slow
    const std::initializer_list<const char*> slowCards = {"9500", "9550", "9600"};
    const bool isSlow =
        std::any_of(slowCards.begin(), slowCards.end(),
                    [&](const char* name) { return adapter.description.find(name) != std::string::npos; });
    const bool isBest = adapter.pixelShader.major > 2 ||
                        (adapter.pixelShader.major == 2 && adapter.vendorId == slowCardVendor && !isSlow);
    return isBest ? 42 : std::min(points, 41);
}

static bool Contains(const std::vector<PixelFormat>& formats, PixelFormat format)
{
    return std::find(formats.begin(), formats.end(), format) != formats.end();
}

static void AddModes(const platform::GraphicsAdapter& adapter, AdapterInfo& info)
{
    constexpr int largest = 4096, fastest = 256; // what the game's settings take
    const bool canFlipAlpha = adapter.Can("Caps3", "ALPHA_FULLSCREEN_FLIP_OR_DISCARD") &&
                              Contains(adapter.targetFormats, PixelFormat::A8R8G8B8);
    for (const platform::DisplayMode& mode : adapter.modes)
    {
        if (mode.width > largest || mode.height > largest || adapter.displayFormats.empty())
            continue;
        AdapterInfo::Mode& resolution = info.resolutions[{mode.width, mode.height}];
        if (mode.refreshRate > 0 && mode.refreshRate <= fastest)
            resolution.refreshRates.insert(mode.refreshRate);
        resolution.colourFormats.insert(adapter.displayFormats.begin(), adapter.displayFormats.end());
        if (canFlipAlpha && resolution.colourFormats.contains(PixelFormat::X8R8G8B8))
            resolution.colourFormats.insert(PixelFormat::A8R8G8B8);
    }
}

static AdapterInfo::Colours DescribeColours(const platform::GraphicsAdapter& adapter, PixelFormat format)
{
    const PixelFormat partner = format == PixelFormat::A8R8G8B8   ? PixelFormat::X8R8G8B8
                                : format == PixelFormat::X8R8G8B8 ? PixelFormat::A8R8G8B8
                                                                  : format;
    AdapterInfo::Colours colours;
    colours.depthFormats.insert(adapter.depthFormats.begin(), adapter.depthFormats.end());
    colours.canBeTarget = Contains(adapter.targetFormats, format) || Contains(adapter.targetFormats, partner);
    colours.multisamples.insert(adapter.sampleCounts.begin(), adapter.sampleCounts.end());
    colours.multisamples.insert(0);
    return colours;
}

static AdapterInfo Describe(const platform::GraphicsAdapter& adapter, const MachineSpeed& speed)
{
    AdapterInfo info;
    info.name = adapter.description + " - " + adapter.driver;
    info.adapterClass = ComputeAdapterClass(adapter, speed);
    if (!adapter.isSoftware)
        info.screenResolution = {adapter.screenMode.width, adapter.screenMode.height};
    AddModes(adapter, info);
    for (const auto& [resolution, mode] : info.resolutions)
        for (const PixelFormat format : mode.colourFormats)
            if (!info.colourFormats.contains(format))
                info.colourFormats[format] = DescribeColours(adapter, format);

    info.hardwareTnl = adapter.Can("DevCaps", "HWTRANSFORMANDLIGHT");
    info.vertexShaders = HasVertexShaders(adapter);
    info.pixelShaders = HasPixelShaders(adapter);
    info.pixelShaders2 = adapter.pixelShader.major > 1;
    info.intervalOne = adapter.Can("PresentationIntervals", "ONE");
    info.immediate = adapter.Can("PresentationIntervals", "IMMEDIATE");
    info.trilinear = adapter.Can("TextureFilterCaps", "MIPFLINEAR");
    info.automaticLevels = adapter.Can("Caps2", "CANAUTOGENMIPMAP");
    info.largeTextures = adapter.maxTextureWidth >= 1024 && adapter.maxTextureHeight >= 512;
    const bool anisotropic = adapter.maxAnisotropy > 1 && adapter.Can("RasterCaps", "ANISOTROPY");
    info.anisotropicMin = anisotropic && adapter.Can("TextureFilterCaps", "MINFANISOTROPIC");
    info.anisotropicMag = anisotropic && adapter.Can("TextureFilterCaps", "MAGFANISOTROPIC");
    info.anySizeTextures = adapter.Can("TextureCaps", "NONPOW2CONDITIONAL");
    info.maxTextureWidth = adapter.maxTextureWidth;
    info.maxTextureHeight = adapter.maxTextureHeight;
    return info;
}

std::vector<AdapterInfo> EnumerateAdapters(const std::vector<platform::GraphicsAdapter>& adapters,
                                           const MachineSpeed& speed)
{
    std::vector<AdapterInfo> result;
    for (const platform::GraphicsAdapter& adapter : adapters)
        if (AdapterInfo info = Describe(adapter, speed); !info.resolutions.empty())
            result.push_back(std::move(info));
    return result;
}
