#include "render/Texture.h"

#include "core/Heap.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "render/Device.h"
#include "render/RenderState.h"

using platform::PixelFormat;
using platform::Surface;

// Formats

const char* GetTextureTypeName(TEXTURE_TYPE type)
{
    return textureTypeNames[type];
}

PixelFormat GetTextureFormat(TEXTURE_TYPE type)
{
    using enum PixelFormat;
    constexpr PixelFormat formats[TEX_COUNT] = {None,   DXT1,     DXT5,     A8,       P8,       R5G6B5,
                                                R8G8B8, X8R8G8B8, A4R4G4B4, A1R5G5B5, A8R8G8B8, None};
    return formats[type];
}

TEXTURE_TYPE GetTextureType(PixelFormat format)
{
    int type = TEX_DXT1;
    while (type < TEX_YUY2 && GetTextureFormat(TEXTURE_TYPE(type)) != format)
        ++type;
    return type < TEX_YUY2 ? TEXTURE_TYPE(type) : TEX_NONE;
}

Surface CreateDeviceTexture(int width, int height, int levels, PixelFormat format)
{
    Surface surface({.width = width, .height = height, .levels = levels, .format = format});
    if (!surface)
    {
        LogPrintf("Failed to create texture, %dx%d, mipmap %d\n", width, height, levels);
        FatalError("CreateTexture call failed");
    }
    return surface;
}

Surface CreateDeviceCubeTexture(int edge, int levels, TEXTURE_TYPE type)
{
    Surface surface(
        {.width = edge, .height = edge, .levels = levels, .format = GetTextureFormat(type), .cube = true});
    if (!surface)
    {
        LogPrintf("Failed to create cube texture %s, size %d, mipmap %d\n", GetTextureTypeName(type), edge,
                  levels);
        FatalError("CreateCubeTexture call failed");
    }
    return surface;
}

// Textures. Those from files are read in TextureFiles.cpp.

Texture::Texture(Surface picture, uint32_t flags) : flags(flags), surface(std::move(picture)) {}

Texture::Texture(int width, int height, int levels, PixelFormat format, Loader& loader)
    : flags(uint32_t(levels) & TextureLevelsMask), surface(CreateDeviceTexture(width, height, levels, format))
{
    std::vector<std::byte> pixels;
    for (int level = 0; level < levels; ++level)
    {
        pixels.resize(surface.LevelBytes(level));
        loader.Read(pixels.data(), pixels.size());
        surface.Write(pixels, level);
    }
}

// What a lost device takes away

static std::vector<LosableResource*>& Resources()
{
    static auto& resources = *new std::vector<LosableResource*>; // outlives every static resource
    return resources;
}

const std::vector<LosableResource*>& GetLosableResourceList()
{
    return Resources();
}

LosableResource::LosableResource()
{
    Resources().push_back(this);
}

LosableResource::~LosableResource()
{
    std::erase(Resources(), this);
}

// Render targets

static const Surface *boundColour = nullptr, *boundDepth = nullptr;

RenderTarget::RenderTarget(const RenderTargetLayout& layout) : layout(layout)
{
    RenderTarget::Restore();
}

RenderTarget::~RenderTarget()
{
    if (boundColour == &surface)
        boundColour = boundDepth = nullptr;
}

void RenderTarget::SetLayout(const RenderTargetLayout& newLayout)
{
    Lose();
    layout = newLayout;
    Restore();
}

void RenderTarget::Lose()
{
    surface = {};
    depth = {};
}

void RenderTarget::Restore()
{
    flags &= ~(TextureLevelsMask | 0x10000u);
    if (layout.width == 0 || layout.height == 0 || surface)
        return;
    isBlank = true;
    const PixelFormat format = layout.lowPrecision ? PixelFormat::X1R5G5B5 : PixelFormat::A8R8G8B8;
    surface = Surface({.width = layout.width,
                       .height = layout.height,
                       .format = format,
                       .target = true,
                       .automaticLevels = layout.mipmapped,
                       .samples = layout.samples});
    const int levels = surface ? surface.Layout().levels : 1;
    if (!surface)
    {
        LogPrintf("Failed to create %dx%d render target (type %d, mipmaps %d)\n", layout.width, layout.height,
                  format, levels);
        return;
    }
    flags |= uint32_t(levels - 1);
    LogPrintf("Created custom render target %dx%d (type %d, mipmaps %d, D3D says %d)\n", layout.width,
              layout.height, format, levels, levels);

    const PixelFormat depthFormat = layout.mainDepth ? GetMainDepthFormat() : layout.depthFormat;
    if (depthFormat == PixelFormat::None)
        return;
    depth = Surface({.width = layout.width,
                     .height = layout.height,
                     .format = depthFormat,
                     .target = true,
                     .samples = layout.samples});
    LogPrintf(depth ? "Created custom zbuffer %dx%d (type %d)\n"
                    : "Failed to create %dx%d zbuffer (type %d)\n",
              layout.width, layout.height, depthFormat);
}

void BindRenderTarget(const Surface& colour, const Surface* depth)
{
    // A target without a depth buffer of its own must not be subject to the depth tests that draws ask for.
    const bool disablesDepth = !depth && dx.noCustomZbuffer;
    stateOverride.mask = disablesDepth ? stateOverride.mask & ~DepthMask : stateOverride.mask | DepthMask;
    stateOverride.force = (stateOverride.force & ~DepthMask) | (disablesDepth ? NoDepth : DepthTestAndWrite);
    boundColour = &colour;
    boundDepth = depth;
    platform::SetTarget(colour, depth);
}

const Surface& GetBoundTarget()
{
    return boundColour ? *boundColour : platform::BackBuffer();
}
const Surface* GetBoundDepth()
{
    return boundDepth;
}

PixelFormat GetMainDepthFormat()
{
    if (boundDepth && *boundDepth)
        return boundDepth->Layout().format;
    if (platform::BackBufferDepth())
        return platform::BackBufferDepth().Layout().format;
    const RenderTarget* custom = GetCustomRenderTarget();
    return custom && custom->Depth() ? custom->Depth()->Layout().format : PixelFormat::None;
}
