#include "render/RenderState.h"

#include "core/Cheats.h"
#include "render/DisplaySettings.h"
#include "render/Shaders.h"

using platform::BlendFactor;
using platform::Compare;
using platform::StencilOperation;

platform::DrawCall nextDraw;
RenderStateOverride stateOverride;
uint8_t colourTable[256];

static uint32_t asked = 0;   ///< the word as callers put it together
static uint32_t current = 0; ///< the word in force

struct DepthRow
{
    bool test, write;
    Compare compare;
};
static constexpr DepthRow depthRows[8] = {
    {true, true, Compare::LessEqual},  // DepthTestAndWrite
    {false, false, Compare::Always},   // NoDepth
    {true, false, Compare::LessEqual}, // DepthTestOnly
    {true, true, Compare::Always},     // DepthWriteOnly
    {true, false, Compare::Equal},     // DepthEqual
    {true, true, Compare::Greater},    // DepthBehind
    {true, false, Compare::Greater},   // DepthBehindTestOnly
    {true, true, Compare::LessEqual},
};

struct BlendRow
{
    bool on, subtract;
    BlendFactor source, target;
};
using enum platform::BlendFactor;
static constexpr BlendRow blendRows[BLEND_COUNT] = {
    {false, false, One, Zero},                      // Opaque
    {true, false, SourceAlpha, InverseSourceAlpha}, // XLU
    {true, false, SourceAlpha, One},                // Add
    {true, false, Zero, SourceColour},              // Mul
    {true, false, TargetColour, SourceColour},      // Mul2
    {true, false, One, InverseSourceAlpha},         // AMul
    {true, false, One, InverseSourceColour},        // Screen
    {true, false, Zero, InverseSourceColour},       // IMul
    {true, true, SourceAlpha, One},                 // Sub
    {true, true, One, One},                         // Subs
    {true, true, TargetAlpha, SourceAlpha},         // DSub
    {true, true, One, InverseTargetAlpha},          // DMulSub
    {true, false, TargetAlpha, SourceAlpha},        // DAlpha
    {true, false, InverseSourceAlpha, SourceAlpha},
    {true, false, One, SourceAlpha},
    {true, false, Zero, One}, // leaves the target as it is
    {false, false, One, Zero},
    {false, false, One, Zero},
    {true, false, TargetAlpha, One},
};

// Fog

static bool fogActive = false;
static FogRange fogRange;
static uint32_t rememberedFogColour = 0;

static DirectionalLight light;

/// Brings the next draw in line with the current word.
static void Decode()
{
    platform::DrawState& state = nextDraw.state;
    state.cull = current & NoCulling       ? platform::Cull::None
                 : current & CullClockwise ? platform::Cull::Clockwise
                                           : platform::Cull::CounterClockwise;
    state.fill = current & Wireframe   ? platform::Fill::Lines
                 : current & PointFill ? platform::Fill::Points
                                       : platform::Fill::Solid;
    state.stencil.on = current & StencilTest;
    state.highlights = current & SpecularOn;
    state.fog = fogActive && !(current & NoFog);
    state.writeColour = !(current & NoColourWrite);
    state.writeAlpha = !(current & NoAlphaWrite);
    state.alphaReference = uint8_t(current >> 24);
    state.alphaBelow = current & AlphaBelow;

    const DepthRow& depth = depthRows[(current & DepthMask) >> 12];
    state.depthTest = depth.test;
    state.depthWrite = depth.write;
    state.depthCompare = depth.compare;

    const uint32_t mode = (current & BlendMask) >> 16;
    const BlendRow& blend = blendRows[mode < BLEND_COUNT ? mode : 0];
    state.blend.on = blend.on;
    state.blend.subtract = blend.subtract;
    state.blend.source = blend.source;
    state.blend.target = blend.target;
}

void ApplyRenderStateBits(uint32_t word, uint32_t which)
{
    asked = (asked & ~which) | (word & which);
    uint32_t wanted = asked;
    if (!dx.colourWriteEnable && wanted & (NoColourWrite | NoAlphaWrite))
        wanted = (wanted & ~(NoColourWrite | NoAlphaWrite | BlendMask)) | Blended(BLEND_NOOP);
    current = ((wanted & stateOverride.mask) | stateOverride.force) ^ stateOverride.flip;
    Decode();
}

uint32_t GetRenderState()
{
    return asked;
}
uint32_t GetEffectiveRenderState()
{
    return current;
}

void SetBlendMode(BLEND_MODE mode)
{
    ApplyRenderStateBits(Blended(mode), BlendMask);
}
void SetDepthMode(RenderStateBit mode)
{
    ApplyRenderStateBits(mode, DepthMask);
}

void ResetRenderStateCache()
{
    nextDraw = {};
    stateOverride = {};
    if (renderCheats[Cheat::Wireframe])
        stateOverride.force |= Wireframe;
    if (!displayDither)
        stateOverride.force |= NoDithering;
    stateOverride.force |= textureSettings.forceAniso.GetStateBits();
    fogActive = false;
    light = {};
    InvalidateConstants(CONSTANTS_LIGHT | CONSTANTS_LIGHT_DIRECTION);
    ApplyRenderStateBits(0);
}

void ApplyFogState(float start, float end)
{
    fogActive = true;
    fogRange = {start, end};
    InvalidateConstants(CONSTANTS_FOG);
    Decode();
}

const FogRange& GetFogRange()
{
    return fogRange;
}

void SetFogColour(int red, int green, int blue, bool remember)
{
    nextDraw.state.fogColour = uint32_t(red) << 16 | uint32_t(green) << 8 | uint32_t(blue);
    if (remember)
        rememberedFogColour = nextDraw.state.fogColour;
}

void RestoreFogColour()
{
    nextDraw.state.fogColour = rememberedFogColour;
}

// Stencil

/// A card may lack one of each pair of operations; the other one stands in for it.
static StencilOperation Supported(StencilOperation operation)
{
    if (operation == StencilOperation::IncrementSaturate && !dx.stencilIncrsat)
        operation = StencilOperation::Increment;
    if (operation == StencilOperation::DecrementSaturate && !dx.stencilDecrsat)
        operation = StencilOperation::Decrement;
    if (operation == StencilOperation::Increment && !dx.stencilIncr)
        operation = StencilOperation::IncrementSaturate;
    if (operation == StencilOperation::Decrement && !dx.stencilDecr)
        operation = StencilOperation::DecrementSaturate;
    return operation;
}

void SetStencilMode(Compare function, uint8_t reference, StencilOperation fail, StencilOperation depthFail,
                    StencilOperation pass, uint8_t readMask, uint8_t writeMask)
{
    nextDraw.state.stencil = {.on = nextDraw.state.stencil.on,
                              .compare = function,
                              .reference = reference,
                              .readMask = readMask,
                              .writeMask = writeMask,
                              .fail = Supported(fail),
                              .depthFail = Supported(depthFail),
                              .pass = Supported(pass)};
}

// Light

const DirectionalLight& GetLight()
{
    return light;
}

void SetDirectionalLight(const Vector3& direction, const LightColour& diffuse, const LightColour& ambient)
{
    const float scale = dx.modulate2x ? 1.0f : 2.0f;
    const auto scaled = [&](const LightColour& c) {
        return LightColour{c.red * scale, c.green * scale, c.blue * scale};
    };
    light = {direction, scaled(diffuse), scaled(ambient), {}};
    InvalidateConstants(CONSTANTS_LIGHT | CONSTANTS_LIGHT_DIRECTION);
}

void SetLightingFactors(const LightingFactors& factors)
{
    light.factors = factors;
    InvalidateConstants(CONSTANTS_LIGHT);
}

void BuildColourTable()
{
    for (int i = 0; i < 256; ++i)
        colourTable[i] = uint8_t(dx.modulate2x ? i : std::min(2 * i, 255));
}
