#include "render/Device.h"

#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Log.h"
#include "core/SettingsLines.h"
#include "platform/Window.h"
#include "render/Batch.h"
#include "render/Capabilities.h"
#include "render/PictureCheats.h"
#include "render/PostEffects.h"
#include "render/Screenshots.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>
#include <bit>

using platform::PixelFormat;

uint32_t DeviceFlags = 0;

static platform::GraphicsMode savedMode; ///< for the day when the device is lost
static std::unique_ptr<RenderTarget> customTarget;
static bool usesCustomTarget = false;
static ViewportRect viewport;
bool smoothsInSoftware = false;

// Start

void InitGraphicsDevice()
{
    const std::vector<platform::GraphicsAdapter>& adapters = platform::GraphicsAdapters();
    if (adapters.empty())
        FatalError("There is no suitable graphics driver", "The game needs OpenGL 3.3.");

    LogBlock block;
    for (size_t i = 0; i < adapters.size(); ++i)
    {
        WriteCapabilityReport(int(i), adapters[i]);
        WriteModeReport(adapters[i]);
    }
    if (size_t(dx.adapter) >= adapters.size())
        dx.adapter.SetClamped(0);
    ApplyDeviceLimits(GetAdapter());
    ApplyCardDatabase(GetAdapter());
}

const platform::GraphicsAdapter& GetAdapter()
{
    const std::vector<platform::GraphicsAdapter>& adapters = platform::GraphicsAdapters();
    return adapters[std::min(size_t(dx.adapter), adapters.size() - 1)];
}

// The screen's mode

struct ColourFormats
{
    int colourBits, alphaBits;
    PixelFormat formats[2]; ///< tried in this order
};
static constexpr ColourFormats colourFormats[] = {
    {24, 8, {PixelFormat::A8R8G8B8}}, {24, 0, {PixelFormat::X8R8G8B8, PixelFormat::R8G8B8}},
    {16, 0, {PixelFormat::R5G6B5}},   {15, 1, {PixelFormat::A1R5G5B5}},
    {15, 0, {PixelFormat::X1R5G5B5}}, {0, 0, {PixelFormat::R5G6B5, PixelFormat::X1R5G5B5}}, // any other pair
};

struct DepthFormat
{
    int depthBits, stencilBits;
    PixelFormat format;
};
static constexpr DepthFormat depthFormats[] = {
    {24, 8, PixelFormat::D24S8}, {24, 4, PixelFormat::D24X4S4}, {24, 0, PixelFormat::D24X8},
    {32, 0, PixelFormat::D32},   {15, 1, PixelFormat::D15S1},   {0, 0, PixelFormat::D16}, // any other pair
};

static const ColourFormats& WantedColours()
{
    return *std::find_if(std::begin(colourFormats), std::end(colourFormats) - 1,
                         [](const ColourFormats& c)
                         { return vmode.colourBits == c.colourBits && vmode.alphaBits == c.alphaBits; });
}

static PixelFormat WantedDepth()
{
    return std::find_if(std::begin(depthFormats), std::end(depthFormats) - 1,
                        [](const DepthFormat& d)
                        { return vmode.depthBits == d.depthBits && vmode.stencilBits == d.stencilBits; })
        ->format;
}

/// The most samples that the card offers, up to a number.
static int SamplesUpTo(int wanted)
{
    int samples = 0;
    for (int count : GetAdapter().sampleCounts)
        if (count <= wanted)
            samples = count;
    return samples;
}

/// Of the back buffer.
static int WantedSamples()
{
    const int setting = vmode.multisamples;
    const std::vector<int>& counts = GetAdapter().sampleCounts;
    if (setting <= 1 || setting == MultisampleSpecial || counts.empty())
        return 0;
    return setting < MultisampleQuality
               ? SamplesUpTo(setting)
               : counts[std::min(size_t(setting - MultisampleQuality), counts.size() - 1)];
}

/// Of the scene's own target. A processor that draws has no time for them.
static int SceneSamples()
{
    constexpr int smooth = 4;
    return GetAdapter().isSoftware && !smoothsInSoftware ? 0 : SamplesUpTo(smooth);
}

static void LogMode(const char* what)
{
    LogPrintf("%s vmode %dx%d, c%d, a%d, z%d, stencil%d, aa=%d, vsync=%d, refresh=%d, %s\n", what,
              int(vmode.width), int(vmode.height), int(vmode.colourBits), int(vmode.alphaBits),
              int(vmode.depthBits), int(vmode.stencilBits), int(vmode.multisamples),
              int(bool(dx.retracesync)), int(dx.refreshRate), vmode.windowed ? "windowed" : "fullscreen");
}

constexpr float wide = 1.5f; ///< width over height above which a picture shows more on both sides

static void CommitMode()
{
    currentMode.width.SetClamped(vmode.width);
    currentMode.height.SetClamped(vmode.height);
    currentMode.colourBits.SetClamped(vmode.colourBits);
    currentMode.alphaBits.SetClamped(vmode.alphaBits);
    currentMode.depthBits.SetClamped(vmode.depthBits);
    currentMode.stencilBits.SetClamped(vmode.stencilBits);
    currentMode.multisamples.SetValidated(vmode.multisamples);
    currentMode.windowed.SetValidated(vmode.windowed);
    const float width = float(vmode.width), height = float(vmode.height);
    const int screens = width > 3 * height ? 3 : 1; // side by side
    currentMode.widescreen.SetValidated(vmode.widescreen || width > wide * height * float(screens));
    vmode.triplehead.SetClamped(screens == 1 ? 1.0f : height / width * 4.0f / 3.0f);
}

static int TargetEdge(int edge)
{
    const int size = dx.nonPow2Conditional ? edge : int(std::bit_ceil(unsigned(edge)));
    return std::min<int>(size, textureSettings.maxsize);
}

/// Gives the scene a target of its own. False when neither that nor plain drawing works.
static bool SetUpCustomTarget()
{
    if (vmode.multisamples != MultisampleSpecial)
        return true;
    const int width = TargetEdge(vmode.width), height = TargetEdge(vmode.height);
    if (width >= vmode.width && height >= vmode.height) // a smaller one would cut the picture off
    {
        customTarget->SetLayout(
            {.width = width, .height = height, .depthFormat = WantedDepth(), .samples = SceneSamples()});
        usesCustomTarget = customTarget->surface && customTarget->Depth();
    }
    if (usesCustomTarget)
    {
        LogPrintf("Yay! Got alpha in custom render target\n");
        ApplyTweakText(currentMode.alphaBits, "8 (0,8)", false);
        ApplyTweakText(vmode.alphaBits, "8 (0,8)", false);
        return true;
    }
    LogPrintf("Failed to create custom render target: falling over backwards\n");
    customTarget->SetLayout({});
    currentMode.multisamples.SetValidated(MultisampleNone);
    vmode.multisamples.SetValidated(MultisampleNone);
    savedMode.depth = WantedDepth();
    return platform::SetGraphicsMode(savedMode);
}

static float WindowAspect()
{
    int width = 0, height = 0;
    platform::GetClientSize(width, height);
    return height > 0 ? float(width) / float(height) : 0;
}

float PictureAspect()
{
    const float aspect = float(currentMode.width) / float(currentMode.height);
    if (!currentMode.widescreen || aspect > wide)
        return aspect;
    constexpr float widest = 16.0f / 9;
    return std::clamp(WindowAspect(), std::min(aspect * 4 / 3, widest),
                      widest); // 5:4 fills a 16:9 screen, too
}

static void BindBackBuffer()
{
    BindRenderTarget(platform::BackBuffer(),
                     platform::BackBufferDepth() ? &platform::BackBufferDepth() : nullptr);
}

static bool TryFormat(PixelFormat colour)
{
    DeviceFlags = 0;
    LoseAllResources();
    platform::SetWindowMode(vmode.width, vmode.height, !vmode.windowed, dx.refreshRate);
    savedMode = {.width = vmode.width,
                 .height = vmode.height,
                 .colour = colour,
                 .depth = vmode.multisamples == MultisampleSpecial ? PixelFormat::None : WantedDepth(),
                 .samples = WantedSamples(),
                 .verticalSync = dx.retracesync};
    if (!platform::SetGraphicsMode(savedMode))
        return false;
    CommitMode();
    if (!SetUpCustomTarget())
        return false;
    BindBackBuffer();
    ComputeTextureBudget(GetAdapter());
    RestoreAllResources();
    platform::ShowPicture(PictureAspect());
    LogMode("Set");
    DeviceFlags = DeviceReady;
    return true;
}

bool SetVideoMode()
{
    LogMode("Trying");
    usesCustomTarget = false;
    if (!customTarget)
        customTarget = std::make_unique<RenderTarget>(RenderTargetLayout{});
    customTarget->SetLayout({});
    if (dx.noSwapcopyAlpha && vmode.multisamples == MultisampleSpecial)
        vmode.alphaBits.SetClamped(0);

    const ColourFormats colours = WantedColours();
    return std::any_of(std::begin(colours.formats), std::end(colours.formats),
                       [](PixelFormat format) { return format != PixelFormat::None && TryFormat(format); });
}

struct BitPair
{
    int first, second;
};

/// False when the settings' ranges don't allow the pair.
static bool Take(IntTweakVariable& first, IntTweakVariable& second, BitPair pair)
{
    return first.SetClamped(pair.first) == pair.first && second.SetClamped(pair.second) == pair.second;
}

static bool TryAllFormats(std::span<const BitPair> colours, std::span<const BitPair> depths)
{
    for (BitPair colour : colours)
        if (Take(vmode.colourBits, vmode.alphaBits, colour))
            for (BitPair depth : depths)
                if (Take(vmode.depthBits, vmode.stencilBits, depth) && SetVideoMode())
                    return true;
    return false;
}

void ChooseVideoMode()
{
    const BitPair colours[] = {
        {vmode.colourBits, vmode.alphaBits}, {24, 8}, {24, 0}, {16, 0}, {15, 1}, {15, 0}};
    const BitPair depths[] = {
        {vmode.depthBits, vmode.stencilBits}, {24, 8}, {24, 4}, {24, 0}, {32, 0}, {16, 0}, {15, 1}};
    if (TryAllFormats(colours, depths))
        return;
    vmode.width.SetClamped(640);
    vmode.height.SetClamped(480);
    vmode.multisamples.SetValidated(MultisampleNone);
    vmode.widescreen.SetValidated(false);
    if (!TryAllFormats(colours, depths))
        FatalError("Failed to set a video mode");
}

void CloseGraphicsDevice()
{
    DeviceFlags = 0;
    LoseAllResources();
    platform::CloseGraphics();
}

RenderTarget* GetCustomRenderTarget()
{
    return usesCustomTarget ? customTarget.get() : nullptr;
}

// Losing the device

void LoseAllResources()
{
    for (LosableResource* resource : GetLosableResourceList())
        resource->Lose();
}

void RestoreAllResources()
{
    for (LosableResource* resource : GetLosableResourceList())
        resource->Restore();
}

bool ResetDevice()
{
    LoseAllResources();
    const bool works = platform::SetGraphicsMode(savedMode);
    DeviceFlags = works ? DeviceReady : DeviceReady | DeviceLost;
    if (works)
        RestoreAllResources();
    return works;
}

static void NoteLostDevice()
{
    SetActive(false);
    DeviceFlags |= DeviceLost;
}

// Frames

void SetViewportRect(float x, float y, float width, float height)
{
    viewport = {x, y, width, height};

    // The scene's own target can be larger than the picture in it.
    const platform::Surface& target = GetBoundTarget();
    const bool isScene = usesCustomTarget && &target == &customTarget->surface;
    const float fullWidth = float(isScene ? int(currentMode.width) : target.Layout().width);
    const float fullHeight = float(isScene ? int(currentMode.height) : target.Layout().height);
    platform::SetViewport(
        {int(x * fullWidth), int(y * fullHeight), int(width * fullWidth), int(height * fullHeight)});
}

const ViewportRect& GetViewportRect()
{
    return viewport;
}

static void PresentBackBuffer(bool grab)
{
    DeviceFlags &= ~PresentPending;
    if (!platform::ShowPicture(PictureAspect()))
        return NoteLostDevice();
    if (grab)
    {
        SaveScreenshot();
        DeviceFlags &= ~ScreenshotPending;
    }
}

void PresentFrame()
{
    if (DeviceFlags & PresentPending)
        PresentBackBuffer(false);
}

/// Comes back from a lost device when the machine lets it. True when there is something to draw on.
static bool EnsureDevice()
{
    if (!(DeviceFlags & DeviceLost))
        return true;
    if (platform::GetDeviceCondition() == platform::DeviceCondition::Restorable)
    {
        ResetDevice();
        if (!ActiveFlag)
            SetActive(true);
    }
    return !(DeviceFlags & DeviceLost);
}

/// Nothing is known of the state before a frame.
static void ResetDrawing()
{
    ResetRenderStateCache();
    ForgetBatch();
    ResetVertexShaderState();
    ResetPixelShaderState();
    ResetTextureStageCache();
}

static void BeginSceneFrame()
{
    if (usesCustomTarget)
        BindRenderTarget(customTarget->surface, customTarget->Depth());
    else
        BindBackBuffer();
    SetViewportRect(0, 0, 1, 1);
    // A scene fills its whole picture with the sky.
    const bool black = usesCustomTarget || renderCheats[Cheat::Wireframe] || !trackShowSky ||
                       GetGameStateFlags() & InFrontend;
    platform::Clear({.clearColour = black, .clearDepth = true, .clearStencil = currentMode.stencilBits > 0});
}

/// A load may be drawing into targets of its own when the loading screen wants its frame; it goes on as if
/// nothing had happened.
struct InterruptedDrawing
{
    ~InterruptedDrawing()
    {
        ApplyRenderStateBits(word);
        nextDraw = draw;
    }
    const KeepTarget target{};
    const KeepCamera camera;
    const uint32_t word = GetRenderState();
    const platform::DrawCall draw = nextDraw;
};

/// Whether the picture on the screen will do. It is still drawn again now and then: another window may have covered it.
static bool MayKeepPicture()
{
    static int kept = 0;
    constexpr int maxKept = 15;
    kept =
        DeviceFlags & PictureUnchanged && !(DeviceFlags & (ScreenshotPending | PresentNow)) && kept < maxKept
            ? kept + 1
            : 0;
    return kept > 0;
}

void BeginRenderFrame(bool presentAtOnce)
{
    if (!CurrentDraw || CurrentDraw != LastUpdatedDraw || !(DeviceFlags & DeviceReady))
        return;
    PresentFrame();
    if (!EnsureDevice() || (!presentAtOnce && MayKeepPicture()))
        return;

    const bool grab = DeviceFlags & ScreenshotPending;
    const InterruptedDrawing interrupted;
    ResetDrawing();
    BeginSceneFrame();
    CurrentDraw();
    FlushBatch();
    RenderPostEffects();
    DrawRenderCheatNotice();

    if (presentAtOnce || grab || DeviceFlags & PresentNow)
    {
        DeviceFlags &= ~PresentNow;
        PresentBackBuffer(grab);
    }
    else
        DeviceFlags |= PresentPending;
    ++FrameCounter;
}
