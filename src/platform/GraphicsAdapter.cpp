#include "platform/GraphicsAdapter.h"

#include "platform/Gl.h"
#include "platform/Sdl.h"
#include "platform/Window.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>

namespace platform
{
bool GraphicsAdapter::Can(std::string_view section, std::string_view word) const
{
    for (const Section& s : capabilities)
        if (s.name == section)
            return std::find(s.words.begin(), s.words.end(), word) != s.words.end();
    return false;
}

void GraphicsAdapter::Forget(std::string_view section, std::string_view word)
{
    for (Section& s : capabilities)
        if (s.name == section)
            std::erase(s.words, word);
}

/// What every card with OpenGL 3.3 can do through this layer.
static std::vector<GraphicsAdapter::Section> Capabilities()
{
    const std::vector<std::string_view> comparisons = {"ALWAYS", "EQUAL",     "GREATER", "GREATEREQUAL",
                                                       "LESS",   "LESSEQUAL", "NEVER",   "NOTEQUAL"};
    const std::vector<std::string_view> blends = {
        "DESTALPHA",   "DESTCOLOR", "INVDESTALPHA", "INVDESTCOLOR", "INVSRCALPHA",
        "INVSRCCOLOR", "ONE",       "SRCALPHA",     "SRCCOLOR",     "ZERO"};
    const std::vector<std::string_view> filters = {"MAGFANISOTROPIC", "MAGFLINEAR", "MAGFPOINT",
                                                   "MINFANISOTROPIC", "MINFLINEAR", "MINFPOINT",
                                                   "MIPFLINEAR",      "MIPFPOINT"};
    const std::vector<std::string_view> addressing = {"CLAMP", "INDEPENDENTUV", "WRAP"};
    return {
        {"Caps", {}},
        {"Caps2", {"CANAUTOGENMIPMAP", "CANMANAGERESOURCE", "DYNAMICTEXTURES"}},
        {"Caps3", {"ALPHA_FULLSCREEN_FLIP_OR_DISCARD"}},
        {"PresentationIntervals", {"IMMEDIATE", "ONE"}},
        {"CursorCaps", {"COLOR"}},
        {"DevCaps", {"HWRASTERIZATION", "HWTRANSFORMANDLIGHT", "PUREDEVICE", "TEXTUREVIDEOMEMORY"}},
        {"PrimitiveMiscCaps",
         {"MASKZ", "CULLNONE", "CULLCW", "CULLCCW", "COLORWRITEENABLE", "BLENDOP", "SEPARATEALPHABLEND"}},
        {"RasterCaps", {"ANISOTROPY", "DITHER", "FOGVERTEX", "MIPMAPLODBIAS", "SCISSORTEST", "ZTEST"}},
        {"ZCmpCaps", comparisons},
        {"SrcBlendCaps", blends},
        {"DestBlendCaps", blends},
        {"AlphaCmpCaps", comparisons},
        {"ShadeCaps", {"ALPHAGOURAUDBLEND", "COLORGOURAUDRGB", "FOGGOURAUD", "SPECULARGOURAUDRGB"}},
        {"TextureCaps",
         {"ALPHA", "CUBEMAP", "MIPCUBEMAP", "MIPMAP", "NONPOW2CONDITIONAL", "PERSPECTIVE", "PROJECTED"}},
        {"TextureFilterCaps", filters},
        {"CubeTextureFilterCaps", filters},
        {"VolumeTextureFilterCaps", {}},
        {"TextureAddressCaps", addressing},
        {"VolumeTextureAddressCaps", {}},
        {"LineCaps", {"ALPHACMP", "BLEND", "FOG", "TEXTURE", "ZTEST"}},
        {"StencilCaps", {"DECR", "DECRSAT", "INCR", "INCRSAT", "INVERT", "KEEP", "REPLACE", "ZERO"}},
        {"FVFCaps", {"PSIZE"}},
        {"TextureOpCaps", {"DISABLE", "MODULATE", "MODULATE2X", "SELECTARG1", "SELECTARG2"}},
        {"VertexProcessingCaps", {"DIRECTIONALLIGHTS", "MATERIALSOURCE7", "TEXGEN"}},
        {"DevCaps2", {"STREAMOFFSET"}},
        {"DeclTypes",
         {"UBYTE4", "UBYTE4N", "SHORT2N", "SHORT4N", "USHORT2N", "USHORT4N", "FLOAT16_2", "FLOAT16_4"}},
        {"StretchRectFilterCaps", {}},
        {"VertexTextureFilterCaps", {}},
    };
}

DisplayMode FindScreenMode(int width, int height)
{
    width = std::min(width, 3 * height);      // wider ones count as three screens
    height = std::min(height, width * 4 / 5); // on an upright screen pages need bars above and below
    constexpr int finest = 1600;              // pixels high
    const int part = height > finest ? 2 : 1;
    return {std::clamp(width / part, 640, 4096), std::clamp(height / part, 480, 4096)}; // as settings allow
}

/// The sizes that games offer; the picture is scaled to whatever the screen is, at any refresh rate that it supports.
static std::vector<DisplayMode> Modes(const DisplayMode& screenMode)
{
    std::set<std::pair<int, int>> sizes = {
        {640, 480},   {800, 600},   {1024, 768},  {1152, 864},  {1280, 720},  {1280, 800},  {1280, 960},
        {1280, 1024}, {1366, 768},  {1440, 900},  {1600, 900},  {1600, 1200}, {1680, 1050}, {1920, 1080},
        {1920, 1200}, {1920, 1440}, {2560, 1440}, {2560, 1600}, {3840, 1024}, {3840, 2160}};
    sizes.emplace(screenMode.width, screenMode.height);
    std::set<int> rates;
    SDL_DisplayMode desktop, mode;
    if (SDL_GetDesktopDisplayMode(0, &desktop) == 0)
    {
        if (desktop.w >= 640 && desktop.h >= 480)
            sizes.emplace(desktop.w, desktop.h);
        rates.insert(desktop.refresh_rate);
        for (int i = 0; i < SDL_GetNumDisplayModes(0); ++i)
            if (SDL_GetDisplayMode(0, i, &mode) == 0 && mode.w == desktop.w && mode.h == desktop.h)
                rates.insert(mode.refresh_rate);
    }
    rates.erase(0); // not known
    if (rates.empty())
        rates.insert(60);

    std::vector<DisplayMode> modes;
    for (const auto& [width, height] : sizes)
        for (const int rate : rates)
            modes.push_back({width, height, rate});
    return modes;
}

static const char* Text(GLenum name)
{
    const auto* text = reinterpret_cast<const char*>(glGetString(name));
    return text ? text : "";
}

/// The last version number of a text: 22.3.6 for "4.5 (Core Profile) Mesa 22.3.6".
static uint64_t ParseVersion(const std::string& text)
{
    unsigned major = 0, minor = 0, patch = 0;
    const size_t start = text.find_last_of(' ');
    std::sscanf(text.c_str() + (start == std::string::npos ? 0 : start + 1), "%u.%u.%u", &major, &minor,
                &patch);
    return uint64_t(major & 0xFFFF) << 48 | uint64_t(minor & 0xFFFF) << 32 | patch;
}

static uint32_t ReadNumber(const std::filesystem::path& file)
{
    std::string text;
    std::ifstream(file) >> text;
    return uint32_t(std::strtoul(text.c_str(), nullptr, 0));
}

/// The numbers that the card reports on its bus; they stay 0 on a machine that draws in software.
static void ReadBusNumbers(GraphicsAdapter& adapter)
{
    adapter.vendorId = 0xFFFF; // nobody's: some cards sit on no such bus
    std::error_code error;
    for (const auto& card : std::filesystem::directory_iterator("/sys/class/drm", error))
    {
        const std::filesystem::path device = card.path() / "device";
        const uint32_t vendor = ReadNumber(device / "vendor");
        if (vendor == 0)
            continue;
        adapter.vendorId = vendor;
        adapter.deviceId = ReadNumber(device / "device");
        adapter.subSystemId =
            ReadNumber(device / "subsystem_device") << 16 | ReadNumber(device / "subsystem_vendor");
        adapter.revision = ReadNumber(device / "revision");
        return;
    }
}

static int Limit(GLenum name)
{
    GLint value = 0;
    glGetIntegerv(name, &value);
    return value;
}

bool DrawsInSoftware()
{
    const char* const drivers[] = {"llvmpipe", "softpipe", "swrast", "SwiftShader"};
    const std::string renderer = Text(GL_RENDERER);
    return std::any_of(std::begin(drivers), std::end(drivers),
                       [&](const char* name) { return renderer.find(name) != std::string::npos; });
}

static GraphicsAdapter DescribeContext()
{
    GraphicsAdapter adapter;
    adapter.driver = Text(GL_VENDOR);
    adapter.description = Text(GL_RENDERER);
    adapter.driverVersion = ParseVersion(Text(GL_VERSION));
    adapter.isSoftware = DrawsInSoftware();
    if (!adapter.isSoftware) // there may be a card that nobody uses
        ReadBusNumbers(adapter);

    adapter.capabilities = Capabilities();
    int width, height;
    GetScreenSize(width, height);
    adapter.screenMode = FindScreenMode(width, height);
    adapter.modes = Modes(adapter.screenMode);
    using enum PixelFormat;
    adapter.displayFormats = {X8R8G8B8, A8R8G8B8, X1R5G5B5, A1R5G5B5, R5G6B5};
    adapter.textureFormats = {A8, R5G6B5, X8R8G8B8, A4R4G4B4, A1R5G5B5, A8R8G8B8, V8U8};
    if (epoxy_has_gl_extension("GL_EXT_texture_compression_s3tc"))
        adapter.textureFormats.insert(adapter.textureFormats.begin(), {DXT1, DXT5});
    adapter.targetFormats = {R5G6B5, X8R8G8B8, A1R5G5B5, X1R5G5B5, A8R8G8B8};
    adapter.depthFormats = {D32, D15S1, D24S8, D16, D24X8, D24X4S4};
    // All targets are textures, of which some cards take fewer samples.
    const int maxSamples =
        std::min({Limit(GL_MAX_COLOR_TEXTURE_SAMPLES), Limit(GL_MAX_DEPTH_TEXTURE_SAMPLES), 16});
    for (int samples = 2; samples <= maxSamples; samples *= 2)
        adapter.sampleCounts.push_back(samples);
    adapter.textureMemory = 256; // what the game can use at most; no card with OpenGL 3.3 has less

    adapter.maxTextureWidth = adapter.maxTextureHeight = Limit(GL_MAX_TEXTURE_SIZE);
    // Without a card, anisotropic filtering takes ten times as long as all the rest of a frame.
    if (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic") && !adapter.isSoftware)
        adapter.maxAnisotropy = Limit(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT);
    adapter.maxTextureBlendStages = 8;
    adapter.maxSimultaneousTextures = TextureStages;
    adapter.vertexShader = adapter.pixelShader = {3, 0};
    adapter.vertexShaderConstants = VertexConstantCount;
    adapter.maxPointSize = 8192; // points are drawn as squares
    return adapter;
}

const std::vector<GraphicsAdapter>& GraphicsAdapters()
{
    static std::vector<GraphicsAdapter> adapters;
    if (!adapters.empty())
        return adapters;
    const bool hadWindow = WindowIsOpen(), hadContext = ContextIsOpen();
    if ((hadWindow || OpenWindow("")) && OpenContext())
        adapters.push_back(DescribeContext());
    if (!hadWindow)
    {
        if (!hadContext)
            CloseContext();
        CloseWindow();
    }
    return adapters;
}
}
