#pragma once
// The render-state word: one number that says everything about a draw apart from shapes, textures and light.
//
//     NoCulling | NoDepth | Blended(BLEND_XLU)      a flat picture over everything
//
// Fog, stencil and the sun have more to them than bits; they follow below.

#include "core/Maths.h"
#include "platform/Graphics.h"

#include <cstdint>

enum RenderStateBit : uint32_t
{
    CullClockwise = 0x1, ///< otherwise counter-clockwise faces are culled
    NoCulling = 0x2,
    Wireframe = 0x4,
    PointFill = 0x8,
    FullMipFilter = 0x10, ///< blends between the levels of a texture
    StencilTest = 0x20,
    SpecularOn = 0x40, ///< adds the highlights of lit shapes
    NoClipping = 0x80,
    NoFog = 0x100,
    NoDithering = 0x200,
    NoColourWrite = 0x400,
    NoAlphaWrite = 0x800,
    // What a draw does with depth. These are numbers, not bits: a word holds one of them.
    DepthTestAndWrite = 0, ///< the usual: hidden by what is nearer
    NoDepth = 0x1000,      ///< neither test nor write
    DepthTestOnly = 0x2000,
    DepthWriteOnly = 0x3000,
    DepthEqual = 0x4000,  ///< seen where the depth is the same; no write
    DepthBehind = 0x5000, ///< seen behind what is there
    DepthBehindTestOnly = 0x6000,
    DepthMask = 0x7000,
    BlendMask = 0x1F0000,
    AnisoMask = 0x600000,  ///< see AnisoTweakVariable
    AlphaBelow = 0x800000, ///< the alpha test passes below its reference
    AlphaMask = 0xFF000000 ///< reference of the alpha test; 0: no test
};

/// What happens to the picture below. Source is what is drawn, target what is there.
enum BLEND_MODE : int
{
    BLEND_OPAQUE,
    BLEND_XLU, ///< by source alpha
    BLEND_ADD, ///< source x alpha is added
    BLEND_MUL,
    BLEND_MUL2, ///< multiplied and doubled
    BLEND_AMUL, ///< added after the target was dimmed by source alpha
    BLEND_SCREEN,
    BLEND_IMUL, ///< multiplied by the source's inverse
    BLEND_SUB,
    BLEND_SUBS,
    BLEND_DSUB,
    BLEND_DMULSUB,
    BLEND_DALPHA,
    BLEND_NOOP = 15, ///< leaves the target as it is
    BLEND_GLOW = 18, ///< source x target alpha is added
    BLEND_COUNT
};

constexpr uint32_t Blended(BLEND_MODE mode)
{
    return uint32_t(mode) << 16;
}
constexpr uint32_t AlphaAtLeast(uint8_t reference)
{
    return uint32_t(reference) << 24;
}

/// Changes to every word until the end of the frame: (word AND mask OR force) XOR flip.
struct RenderStateOverride
{
    uint32_t mask = 0xFFFFFFFF, force = 0;
    uint32_t flip = 0; ///< each projection sets it
};
extern RenderStateOverride stateOverride;

/// Takes the bits of `word` that `which` selects; the others stay as they were.
void ApplyRenderStateBits(uint32_t word, uint32_t which = 0xFFFFFFFF);
/// The word as it was asked for, and as it is with the changes above.
uint32_t GetRenderState();
uint32_t GetEffectiveRenderState();
void SetBlendMode(BLEND_MODE mode);
void SetDepthMode(RenderStateBit mode);

/// What the next draw will use. The functions of this folder fill it; a caller may add what no word can say,
/// such as a scissor rectangle, and takes it back afterwards.
extern platform::DrawCall nextDraw;

/// Once a frame.
void ResetRenderStateCache();

// Fog, linear by depth

/// Switches fog on for the frame. Fully clear at `start`, fully fog at `end`.
void ApplyFogState(float start, float end);
struct FogRange
{
    float start = 0, end = 1;
};
const FogRange& GetFogRange();
/// Channels from 0 to 255. A colour that is remembered comes back with RestoreFogColour().
void SetFogColour(int red, int green, int blue, bool remember = true);
void RestoreFogColour();

// Stencil. Codes 0 to 7 of functions and operations are those of platform::Compare and StencilOperation.

void SetStencilMode(platform::Compare function, uint8_t reference, platform::StencilOperation fail,
                    platform::StencilOperation depthFail, platform::StencilOperation pass, uint8_t readMask,
                    uint8_t writeMask);

// Light

struct LightColour
{
    float red = 0, green = 0, blue = 0; ///< 1 is full light
    constexpr bool operator==(const LightColour&) const = default;
};

/// The sun shines along `direction`. `diffuse` falls on what faces it, `ambient` on everything.
void SetDirectionalLight(const Vector3& direction, const LightColour& diffuse, const LightColour& ambient);
/// What the place adds to it: factors of the diffuse light and of ambient red, green and blue.
struct LightingFactors
{
    float level = 1, red = 1, green = 1, blue = 1;
    constexpr bool operator==(const LightingFactors&) const = default;
};
void SetLightingFactors(const LightingFactors& factors);

struct DirectionalLight
{
    Vector3 direction{0, -1, 0};
    LightColour diffuse, ambient;
    LightingFactors factors;
};
const DirectionalLight& GetLight();

/// Vertex colours as they have to be stored: doubled when "dx/modulate_2x" is off.
extern uint8_t colourTable[256];
void BuildColourTable();
