#pragma once
// Textures, and the targets that a scene draws into and then uses as textures.

#include "platform/GraphicsAdapter.h"
#include "render/DisplaySettings.h"

#include <cstdint>
#include <memory>
#include <vector>

class Loader;

/// Texture::flags, as texture files hold them; the low four bits count the levels below the first.
enum TextureFlag : uint32_t
{
    TextureLevelsMask = 0xF,
    TextureScrolls = 0x10, ///< moves by its scroll speeds
    TextureWrapU = 0x100,  ///< repeats; clamped otherwise
    TextureWrapV = 0x200,
    TextureDetail = 0x400, ///< the fine grain of a surface
    TextureCube = 0x1000,
    TextureMarked = 0x4000,    ///< the detail blur takes its place
    TextureGenerated = 0x8000, ///< its coordinates come from the place seen, scaled by `generatedScale`
    TextureSharp = 0x20000,    ///< takes no part in the sharpening of distant textures
    TextureOfVideo = 0x40000,
};

class Texture
{
public:
    Texture() = default;
    /// Reads a texture file from the loader's position and leaves the loader at its end. A full-size texture
    /// is not made smaller by "display/texture/downsize". A damaged file gives a texture without a surface.
    Texture(Loader& loader, bool fullSize);
    /// Reads bare levels, the largest first.
    Texture(int width, int height, int levels, platform::PixelFormat format, Loader& loader);
    /// Around a picture made elsewhere.
    explicit Texture(platform::Surface surface, uint32_t flags = 0);
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;
    virtual ~Texture() = default;

    int LevelCount() const { return int(flags & TextureLevelsMask) + 1; }
    /// Of the file when the texture has one, else of the surface.
    int Width() const { return width ? width : surface.Layout().width; }
    int Height() const { return height ? height : surface.Layout().height; }

    uint32_t flags = 0;
    float generatedScale = 0;
    float scrollU = 0, scrollV = 0; ///< textures per second of the game
    int width = 0, height = 0;      ///< of the file, before it was scaled for this machine
    platform::Surface surface;      ///< empty when there is no picture
};

/// Opens a texture file; the texture goes with the current heap scope. Null when there is no memory.
Texture* OpenTextureFromFile(const char* path, bool fullSize = false);

/// Something on the card that a lost device takes away. Everything of the kind is in one list, in the order
/// in which it was made, and comes back in that order.
class LosableResource
{
public:
    LosableResource();
    virtual ~LosableResource();
    LosableResource(const LosableResource&) = delete;
    LosableResource& operator=(const LosableResource&) = delete;

    /// Frees what lies on the card and keeps what is needed to make it again.
    virtual void Lose() = 0;
    virtual void Restore() = 0;
};
const std::vector<LosableResource*>& GetLosableResourceList();

struct RenderTargetLayout
{
    int width = 0, height = 0; ///< 0: nothing on the card
    bool mainDepth = false;    ///< with a depth buffer like the screen's
    bool mipmapped = false;
    bool lowPrecision = false;                                       ///< 15 bits of colour
    platform::PixelFormat depthFormat = platform::PixelFormat::None; ///< when not like the screen's
    int samples = 0; ///< for each pixel, when edges are smoothed
};

/// A texture that is drawn into. Its surface is empty when the card refuses it: ask before you use it.
class RenderTarget : public Texture, public LosableResource
{
public:
    explicit RenderTarget(const RenderTargetLayout& layout);
    ~RenderTarget() override;

    void Lose() override;
    void Restore() override;
    /// Makes it again in another form.
    void SetLayout(const RenderTargetLayout& newLayout);

    const platform::Surface* Depth() const { return depth ? &depth : nullptr; }

    bool isBlank = true; ///< newly made: what was drawn is lost. Whoever builds on it checks and clears this.

private:
    RenderTargetLayout layout;
    platform::Surface depth;
};

/// Draws go into this surface from now on. Without a depth surface of its own, depth tests are off.
void BindRenderTarget(const platform::Surface& colour, const platform::Surface* depth);
/// The surface that draws go into.
const platform::Surface& GetBoundTarget();
const platform::Surface* GetBoundDepth();
/// The depth format of the target in use, or of the custom target.
platform::PixelFormat GetMainDepthFormat();

/// "DXT1" for TEX_DXT1.
const char* GetTextureTypeName(TEXTURE_TYPE type);
platform::PixelFormat GetTextureFormat(TEXTURE_TYPE type);
/// The other way round; TEX_NONE for formats that no texture file has.
TEXTURE_TYPE GetTextureType(platform::PixelFormat format);

// Things on the card that must exist: a refusal ends the program.

platform::Surface CreateDeviceTexture(int width, int height, int levels, platform::PixelFormat format);
platform::Surface CreateDeviceCubeTexture(int edge, int levels, TEXTURE_TYPE type);

// Steps of the device's start (Device.h)

/// Takes the formats that the card refuses out of the "display/texture/type/" settings.
void AdjustTextureLoadFormats(const platform::GraphicsAdapter& adapter);
/// Halves all textures as often as the card's memory requires.
void ComputeTextureBudget(const platform::GraphicsAdapter& adapter);
