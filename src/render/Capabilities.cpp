#include "render/Capabilities.h"

#include "core/Log.h"
#include "core/Strings.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "render/DisplaySettings.h"
#include "render/Texture.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <optional>

using platform::GraphicsAdapter;
using platform::PixelFormat;

// The report

static std::string FormatName(PixelFormat format)
{
    switch (format)
    {
    case PixelFormat::R8G8B8:
        return "R8G8B8";
    case PixelFormat::A8R8G8B8:
        return "A8R8G8B8";
    case PixelFormat::X8R8G8B8:
        return "X8R8G8B8";
    case PixelFormat::R5G6B5:
        return "R5G6B5";
    case PixelFormat::X1R5G5B5:
        return "X1R5G5B5";
    case PixelFormat::A1R5G5B5:
        return "A1R5G5B5";
    default:
        return FormatText("0x%X", format);
    }
}

static void WriteSections(const GraphicsAdapter& adapter, std::string_view first, std::string_view last)
{
    const auto& all = adapter.capabilities;
    const auto named = [&](std::string_view name) {
        return std::find_if(all.begin(), all.end(),
                            [&](const auto& section) { return section.name == name; });
    };
    const auto end = named(last);
    for (auto section = named(first); section != all.end(); ++section)
    {
        LogPrintf("\n\t%s:\n", std::string(section->name));
        for (std::string_view word : section->words)
            LogPrintf("\t\t%s\n", std::string(word));
        if (section == end)
            return;
    }
}

/// Numbers written out here are the same for every card that this engine draws with.
void WriteCapabilityReport(int number, const GraphicsAdapter& a)
{
    const auto& id = a.identifier;
    LogPrintf("Device #%d capabilities:\n", number);
    LogPrintf("\tDriver: %s\n", a.driver);
    LogPrintf("\tDescription: %s\n", a.description);
    LogPrintf("\tDriverVersion: %08X-%08X\n", uint32_t(a.driverVersion >> 32), uint32_t(a.driverVersion));
    LogPrintf("\tVendorId: 0x%08X\n", a.vendorId);
    LogPrintf("\tDeviceId: 0x%08X\n", a.deviceId);
    LogPrintf("\tSubSysId: 0x%08X\n", a.subSystemId);
    LogPrintf("\tRevision: %d\n", a.revision);
    LogPrintf("\tDeviceIdentifier: %08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X\n",
              uint32_t(id[3] << 24 | id[2] << 16 | id[1] << 8 | id[0]), id[5] << 8 | id[4],
              id[7] << 8 | id[6], id[8], id[9], id[10], id[11], id[12], id[13], id[14], id[15]);

    WriteSections(a, "Caps", "LineCaps");
    LogPrintf("\n\tMaxTextureWidth:       %d\n", a.maxTextureWidth);
    LogPrintf("\tMaxTextureHeight:      %d\n", a.maxTextureHeight);
    LogPrintf("\tMaxVolumeExtent:       %d\n", 0);
    LogPrintf("\tMaxTextureRepeat:      %d\n", 8192);
    LogPrintf("\tMaxTextureAspectRatio: %d\n", a.maxTextureAspectRatio);
    LogPrintf("\tMaxAnisotropy:         %d\n", a.maxAnisotropy);
    LogPrintf("\tMaxVertexW:            %f\n", 1e9);
    LogPrintf("\tGuardBandLeft:   %f\n", -32768.0);
    LogPrintf("\tGuardBandTop:    %f\n", -32768.0);
    LogPrintf("\tGuardBandRight:  %f\n", 32768.0);
    LogPrintf("\tGuardBandBottom: %f\n", 32768.0);
    LogPrintf("\tExtentsAdjust:   %f\n", 0.0);
    WriteSections(a, "StencilCaps", "FVFCaps");
    LogPrintf("\t\tTexCoordCount: %d\n", platform::TextureStages);
    WriteSections(a, "TextureOpCaps", "TextureOpCaps");
    LogPrintf("\n\tMaxTextureBlendStages: %d\n", a.maxTextureBlendStages);
    LogPrintf("\tMaxSimultaneousTextures: %d\n", a.maxSimultaneousTextures);
    WriteSections(a, "VertexProcessingCaps", "VertexProcessingCaps");
    LogPrintf("\n\tMaxActiveLights:           %d\n", 1);
    LogPrintf("\tMaxUserClipPlanes:         %d\n", 0);
    LogPrintf("\tMaxVertexBlendMatrices:    %d\n", 0);
    LogPrintf("\tMaxVertexBlendMatrixIndex: %d\n", 0);
    LogPrintf("\tMaxPointSize:              %f\n", a.maxPointSize);
    LogPrintf("\tMaxPrimitiveCount:         %d\n", 65535);
    LogPrintf("\tMaxVertexIndex:            %d\n", 65535);
    LogPrintf("\tMaxStreams:                %d\n", 1);
    LogPrintf("\tMaxStreamStride:           %d\n", 255);
    LogPrintf("\tVertexShaderVersion:       %d.%d\n", a.vertexShader.major, a.vertexShader.minor);
    LogPrintf("\tMaxVertexShaderConst:      %d\n", a.vertexShaderConstants);
    LogPrintf("\tPixelShaderVersion:        %d.%d\n", a.pixelShader.major, a.pixelShader.minor);
    LogPrintf("\tMaxPixelShaderValue:       %f\n", 65504.0);
    WriteSections(a, "DevCaps2", "DevCaps2");
    LogPrintf("\n\tMasterAdapterOrdinal:    %d\n", number);
    LogPrintf("\tAdapterOrdinalInGroup:   %d\n", 0);
    LogPrintf("\tNumberOfAdaptersInGroup: %d\n", 1);
    LogPrintf("\tNumSimultaneousRTs:      %d\n", 1);
    WriteSections(a, "DeclTypes", "VertexTextureFilterCaps");
}

static void WriteTypes(const char* title, PixelFormat display, const std::vector<PixelFormat>& accepted)
{
    LogPrintf("\t%s for mode %s:\n", title, FormatName(display));
    for (int type = TEX_NONE; type < TEX_COUNT; ++type)
        if (std::find(accepted.begin(), accepted.end(), GetTextureFormat(TEXTURE_TYPE(type))) !=
            accepted.end())
            LogPrintf("\t\t%s\n", GetTextureTypeName(TEXTURE_TYPE(type)));
    LogPrintf("\n");
}

void WriteModeReport(const GraphicsAdapter& adapter)
{
    LogPrintf("\n\tModes:\n");
    for (PixelFormat format : adapter.displayFormats)
        for (const auto& [width, height, rate] : adapter.modes)
            LogPrintf("\t\t%dx%d, %dhz, %s\n", width, height, rate, FormatName(format));
    LogPrintf("\n");

    std::vector<PixelFormat> formats = adapter.displayFormats;
    std::sort(formats.begin(), formats.end());
    for (PixelFormat format : formats)
    {
        WriteTypes("Textures", format, adapter.textureFormats);
        WriteTypes("Render targets", format, adapter.targetFormats);
    }
}

// Limits

template <class Tweak>
static void Narrow(Tweak& tweak, int low, int high)
{
    tweak.minimum = std::max(tweak.minimum, low);
    tweak.maximum = std::min(tweak.maximum, high);
    tweak.SetClamped(tweak);
}

static void Forbid(BoolTweakVariable& tweak)
{
    tweak.Disallow(true);
}

/// A word that a card may lack, and the switch that is of no use then.
struct RequiredCapability
{
    const char *section, *word, *line;
    BoolTweakVariable* forbidden;
};

static void ForbidUnsupported(const GraphicsAdapter& adapter, std::initializer_list<RequiredCapability> needs)
{
    for (const auto& [section, word, line, forbidden] : needs)
        if (!adapter.Can(section, word))
        {
            LogPrintf("\t%s\n", line);
            Forbid(*forbidden);
        }
}

static void LimitModes(const GraphicsAdapter& adapter)
{
    int width[2] = {65536, 0}, height[2] = {65536, 0}, rate = 0;
    for (const platform::DisplayMode& mode : adapter.modes)
    {
        width[0] = std::min(width[0], mode.width), width[1] = std::max(width[1], mode.width);
        height[0] = std::min(height[0], mode.height), height[1] = std::max(height[1], mode.height);
        rate = std::max(rate, mode.refreshRate);
    }
    LogPrintf("\tLimiting max refresh rate to %d\n", rate);
    dx.refreshRate.maximum = std::min(dx.refreshRate.maximum, rate);
    dx.refreshRate.SetClamped(dx.refreshRate);
    LogPrintf("\tLimiting screen width to %d-%d\n", width[0], width[1]);
    Narrow(vmode.width, width[0], width[1]);
    Narrow(currentMode.width, width[0], width[1]);
    LogPrintf("\tLimiting screen height to %d-%d\n", height[0], height[1]);
    Narrow(vmode.height, height[0], height[1]);
    Narrow(currentMode.height, height[0], height[1]);
}

static void LimitShaders(const GraphicsAdapter& adapter)
{
    if (adapter.vertexShader < platform::ShaderVersion{1, 1} || adapter.vertexShaderConstants < 96)
    {
        LogPrintf("\tNo hardware vertex shaders\n");
        Forbid(dx.vertexShader);
    }
    if (adapter.pixelShader < platform::ShaderVersion{1, 1} || adapter.maxTextureBlendStages < 8 ||
        adapter.maxSimultaneousTextures < 4)
    {
        LogPrintf("\tNo pixel shaders\n");
        Forbid(dx.pixelShader);
    }
    else if (adapter.pixelShader.major < 2)
    {
        LogPrintf("\tNo pixel shader 2.0\n");
        Forbid(dx.ps20);
    }
}

static void LimitMultitexture(const GraphicsAdapter& adapter)
{
    int maxTextures = std::min(adapter.maxTextureBlendStages, adapter.maxSimultaneousTextures);
    for (const char* word : {"DISABLE", "SELECTARG1", "SELECTARG2", "MODULATE", "MODULATE2X"})
        if (!adapter.Can("TextureOpCaps", word))
            maxTextures = 1;
    LogPrintf("\tLimiting multitexturing to %d\n", maxTextures);
    Narrow(dx.multitexture, 1, maxTextures);
    if (!adapter.Can("TextureOpCaps", "MODULATE2X"))
    {
        LogPrintf("\tNo modulate 2x mode\n");
        Forbid(dx.modulate2x);
        Narrow(dx.multitexture, 1, 1);
    }
}

static void LimitStencil(const GraphicsAdapter& adapter)
{
    const auto can = [&](const char* word) { return adapter.Can("StencilCaps", word); };
    if (can("KEEP") && can("ZERO") && can("REPLACE") && can("INVERT") && (can("INCR") || can("INCRSAT")) &&
        (can("DECR") || can("DECRSAT")))
        return ForbidUnsupported(
            adapter, {{"StencilCaps", "INCR", "No stencil increment", &dx.stencilIncr},
                      {"StencilCaps", "DECR", "No stencil decrement", &dx.stencilDecr},
                      {"StencilCaps", "INCRSAT", "No stencil saturated increment", &dx.stencilIncrsat},
                      {"StencilCaps", "DECRSAT", "No stencil saturated decrement", &dx.stencilDecrsat}});
    LogPrintf("\tNo stencil buffer\n");
    Narrow(vmode.stencilBits, 0, 0);
    Narrow(currentMode.stencilBits, 0, 0);
}

static void LimitTextureSizes(const GraphicsAdapter& adapter)
{
    const int size = std::min(adapter.maxTextureWidth, adapter.maxTextureHeight);
    LogPrintf("\tLimiting max texture size to %d\n", size);
    Narrow(textureSettings.maxsize, textureSettings.maxsize.minimum, size);
    if (adapter.maxTextureWidth < 1024 || adapter.maxTextureHeight < 512)
    {
        LogPrintf("\tDisabling videos due to limited texture size\n");
        Forbid(dx.videos);
    }
    if (adapter.Can("TextureCaps", "SQUAREONLY"))
    {
        LogPrintf("\tTextures must be square\n");
        Narrow(textureSettings.maxaspect, 1, 1);
    }
    else if (adapter.maxTextureAspectRatio)
    {
        LogPrintf("\tLimiting max texture aspect ratio to %d\n", adapter.maxTextureAspectRatio);
        Narrow(textureSettings.maxaspect, 1, adapter.maxTextureAspectRatio);
    }
}

using FilterTweak = EnumTweakVariable<TextureFilter>;

static void LimitAnisotropy(const GraphicsAdapter& adapter, FilterTweak& filter, const char* word,
                            const char* line)
{
    if (textureSettings.anisotropy >= 2 && adapter.Can("RasterCaps", "ANISOTROPY") &&
        adapter.Can("TextureFilterCaps", word))
        return;
    LogPrintf("\t%s\n", line);
    const bool wasSet = filter == FilterAnisotropic;
    filter.Disallow(FilterAnisotropic);
    if (wasSet)
        filter.SetValidated(FilterLinear);
}

static void LimitFilters(const GraphicsAdapter& adapter)
{
    auto& settings = textureSettings;
    LogPrintf("\tLimiting max anisotropy to %d\n", adapter.maxAnisotropy);
    Narrow(settings.anisotropy, 0, adapter.maxAnisotropy);
    LimitAnisotropy(adapter, settings.minfilter, "MINFANISOTROPIC",
                    "No anisotropic minify texture filtering");
    LimitAnisotropy(adapter, settings.magfilter, "MAGFANISOTROPIC",
                    "No anisotropic magnify texture filtering");

    const struct
    {
        const char *word, *line;
        FilterTweak& filter;
        TextureFilter forbidden;
    } needs[] = {
        {"MINFLINEAR", "No bilinear minify texture filtering", settings.minfilter, FilterLinear},
        {"MAGFLINEAR", "No bilinear magnify texture filtering", settings.magfilter, FilterLinear},
        {"MIPFLINEAR", "No trilinear mipmap filtering", settings.mipfilter, FilterLinear},
        {"MIPFPOINT", "No point sampled mipmaps", settings.mipfilter, FilterPoint},
    };
    for (const auto& [word, line, filter, forbidden] : needs)
        if (!adapter.Can("TextureFilterCaps", word))
        {
            LogPrintf("\t%s\n", line);
            filter.Disallow(forbidden);
        }
}

/// Switches that make no sense without others.
static void LimitCombinations()
{
    if (!dx.pixelShader)
    {
        LogPrintf("\tDisabling vertex shaders due to lack of pixel shaders\n");
        Forbid(dx.vertexShader);
        Forbid(dx.ps20);
    }
    else if (!dx.vertexShader)
    {
        LogPrintf("\tDisabling fixed function due to pixel shaders without hardware vertex shaders\n");
        Forbid(dx.fixedFunction);
    }
    if (!dx.ps20)
    {
        LogPrintf("\tDisabling non-pow2 textures due to lack of pixel shader 2.0\n");
        Forbid(dx.nonPow2Conditional);
    }
}

void ApplyDeviceLimits(const GraphicsAdapter& adapter)
{
    LogPrintf("Adjusting settings for device #%d:\n", int(dx.adapter));
    LimitModes(adapter);
    ForbidUnsupported(adapter, {{"Caps2", "CANAUTOGENMIPMAP", "No auto mipmap generation", &detailBlurOn}});
    if (!adapter.Can("Caps3", "ALPHA_FULLSCREEN_FLIP_OR_DISCARD"))
    {
        LogPrintf("\tNo framebuffer alpha\n");
        Narrow(vmode.alphaBits, 0, 0);
        Narrow(currentMode.alphaBits, 0, 0);
    }
    ForbidUnsupported(
        adapter,
        {{"DevCaps", "HWTRANSFORMANDLIGHT", "No hardware t&l", &dx.hardwareTnl},
         {"DevCaps", "PUREDEVICE", "No pure device", &dx.pureDevice},
         {"PrimitiveMiscCaps", "COLORWRITEENABLE", "No color write enable", &dx.colourWriteEnable},
         {"ShadeCaps", "ALPHAGOURAUDBLEND", "No gouraud alpha", &dx.gouraudAlpha},
         {"TextureCaps", "CUBEMAP", "No cubemaps", &dx.cubemap},
         {"TextureCaps", "MIPCUBEMAP", "No mipmapped cubemaps", &dx.cubemipmap},
         {"TextureCaps", "NONPOW2CONDITIONAL", "No non-pow2-conditional textures", &dx.nonPow2Conditional}});
    LimitShaders(adapter);
    LimitMultitexture(adapter);
    LimitStencil(adapter);
    LimitTextureSizes(adapter);
    LimitFilters(adapter);
    ForbidUnsupported(adapter, {{"RasterCaps", "DITHER", "No dithering", &displayDither}});
    LimitCombinations();
    LogPrintf("\n");
}

// Card files

/// One line of a card file's head, of at most 255 characters; nothing at the end of the file.
static std::optional<std::string> ReadHeaderLine(Loader& file)
{
    if (file.BytesLeft() <= 0)
        return {};
    std::string line;
    while (file.BytesLeft() > 0 && line.size() < 255)
    {
        const char c = char(file.ReadU8());
        if (c == '\r' || c == '\n')
            break;
        line += c;
    }
    return line.substr(0, line.find('#'));
}

struct CardKey
{
    const char* name;
    uint32_t value;
    bool identifies; ///< names the card; the others only its driver
    enum
    {
        NotMentioned,
        Failed,
        Matched
    } state = NotMentioned;
};

/// "802", "0x300 - 0x3ff" or "5000, 6000".
static bool IsInRange(uint32_t value, const char* text)
{
    char* end = nullptr;
    const uint32_t low = uint32_t(std::strtoul(text, &end, 0));
    const char* separator = std::strpbrk(end, ",-");
    const uint32_t high = separator ? uint32_t(std::strtoul(separator + 1, nullptr, 0)) : low;
    return value >= low && value <= high;
}

/// Reads the head of a card file up to its "-" line. True when the rest is meant for this card.
static bool MatchesHeader(Loader& file, const GraphicsAdapter& adapter)
{
    CardKey keys[] = {
        {"VendorId", adapter.vendorId, true},
        {"DeviceId", adapter.deviceId, true},
        {"SubSysId", adapter.subSystemId, true},
        {"Revision", adapter.revision, true},
        {"DriverVersionLow", uint32_t(adapter.driverVersion), false},
        {"DriverVersionHigh", uint32_t(adapter.driverVersion >> 32), false},
    };
    while (const std::optional<std::string> line = ReadHeaderLine(file))
    {
        if (line->starts_with('-') && line->find_first_not_of(' ', 1) == std::string::npos)
            return std::any_of(std::begin(keys), std::end(keys),
                               [](const CardKey& key)
                               { return key.identifies && key.state == CardKey::Matched; }) &&
                   std::none_of(std::begin(keys), std::end(keys),
                                [](const CardKey& key) { return key.state == CardKey::Failed; });
        const size_t equals = line->find('=');
        if (equals == std::string::npos)
            continue;
        const std::string name = line->substr(0, line->find_first_of(" ="));
        const auto key =
            std::find_if(std::begin(keys), std::end(keys),
                         [&](const CardKey& k) { return CompareTextNoCase(k.name, name.c_str()) == 0; });
        if (key == std::end(keys))
            LogPrintf("\t\tUnknown driver identifier '%s'\n", name);
        else if (IsInRange(key->value, line->c_str() + equals + 1))
            key->state = CardKey::Matched;
        else if (key->state != CardKey::Matched)
            key->state = CardKey::Failed;
    }
    return false;
}

bool ApplyCardFile(std::string_view path, const GraphicsAdapter& adapter)
{
    Loader file(path);
    if (!MatchesHeader(file, adapter))
        return false;
    LogPrintf("\t\tLoading this config\n");
    ReadTweakLines(file);
    return true;
}

void ApplyCardDatabase(const GraphicsAdapter& adapter)
{
    LogPrintf("Reading config files for device #%d:\n", int(dx.adapter));
    FileFinder cards("data|cards/*.cfg");
    while (const char* name = cards.NextMatch())
    {
        LogPrintf("\tChecking %s\n", name);
        ApplyCardFile(std::string("data(noassert)|") + name, adapter);
    }
    LogPrintf("\n");
}
