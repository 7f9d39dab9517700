#include "render/TextureStages.h"

#include "core/GameState.h"
#include "render/Shaders.h"

#include <algorithm>
#include <cmath>
#include <memory>

MipBias mipBias;

constexpr uint8_t OperationMask = 0x1F;

// Samplers

void UpdateMipBias(float extra)
{
    const bool bothAnisotropic =
        textureSettings.minfilter == FilterAnisotropic && textureSettings.magfilter == FilterAnisotropic;
    const float plain = textureSettings.downsize > 0 ? -2.0f : -1.0f;
    // Anisotropic filtering is sharp by itself.
    const float raised = !bothAnisotropic || textureSettings.anisotropy < 2 ? plain
                         : textureSettings.anisotropy == 2                  ? plain + 1
                                                                            : 0.0f;
    mipBias.sharp = textureSettings.mipbias;
    mipBias.normal = mipBias.sharp + (dx.noMipbias ? 0 : raised);
    mipBias.detail = mipBias.sharp + (dx.noMipbias ? 0 : dx.detailAnisotropy ? raised : plain) + extra;
}

/// `filterOverride` is an entry of StageTable::filters.
static platform::Sampler MakeSampler(const Texture& texture, int filterOverride)
{
    const uint32_t word = GetEffectiveRenderState();
    const bool isDetail = texture.flags & (TextureDetail | TextureSharp);

    int magnify = textureSettings.magfilter, minify = textureSettings.minfilter;
    if (filterOverride > 0)
        magnify = minify = filterOverride;
    else if (isDetail && !dx.detailAnisotropy)
        magnify = minify = FilterLinear;

    // Without smaller levels there is nothing to take a flat view's samples from.
    const int levels = int(texture.flags & TextureLevelsMask);
    const int anisotropy = levels == 0          ? 1
                           : filterOverride < 0 ? -filterOverride
                                                : 1 + int((word & AnisoMask) >> 21);
    int mip = levels == 0 ? FilterNone : int(textureSettings.mipfilter);
    if (!(word & FullMipFilter))
        mip = std::min(mip, int(FilterPoint));

    const float bias = texture.flags & TextureSharp    ? mipBias.sharp
                       : texture.flags & TextureDetail ? mipBias.detail
                                                       : mipBias.normal;
    return {.minify = platform::Filter(minify),
            .magnify = platform::Filter(magnify),
            .levels = platform::Filter(mip),
            .wrapU = (texture.flags & TextureWrapU) != 0,
            .wrapV = (texture.flags & TextureWrapV) != 0,
            .anisotropy = std::min<int>(anisotropy, textureSettings.anisotropy),
            .levelBias = std::min(bias, float(levels))};
}

/// What an operation reads where its texture is missing, so that the stages below stay as they are.
class EmptyTextures : public LosableResource
{
public:
    EmptyTextures() { EmptyTextures::Restore(); }
    void Lose() override
    {
        for (platform::Surface& surface : surfaces)
            surface = {};
    }
    void Restore() override
    {
        for (int i = 0; i < Count; ++i)
        {
            surfaces[i] = CreateDeviceTexture(1, 1, 1, platform::PixelFormat::A8R8G8B8);
            surfaces[i].Write(std::as_bytes(std::span(&colours[i], 1)));
        }
    }

    const platform::Surface* For(int stage, int operation) const
    {
        if (stage == 0)
            return &surfaces[White];
        switch (operation)
        {
        case STAGE_MUL:
        case STAGE_MULSHAD:
            return &surfaces[White];
        case STAGE_MUL2:
        case STAGE_RADIOSITY:
            return &surfaces[Grey];
        case STAGE_NORMAL_MAP:
            return &surfaces[FlatNormal];
        default:
            return &surfaces[Clear];
        }
    }

private:
    enum Kind
    {
        White,
        Grey,
        FlatNormal,
        Clear,
        Count
    };
    static constexpr uint32_t colours[Count] = {0xFFFFFFFF, 0xFF808080, 0xFF8080FF, 0x00000000};
    platform::Surface surfaces[Count];
};
static std::unique_ptr<EmptyTextures> emptyTextures;

static void SetStageTexture(int unit, const StageTable& table, int stage)
{
    const Texture* texture = table.textures[stage];
    if (texture && texture->surface)
    {
        nextDraw.textures[unit] = &texture->surface;
        nextDraw.samplers[unit] = MakeSampler(*texture, table.filters[stage]);
        return;
    }
    if (!emptyTextures)
        emptyTextures = std::make_unique<EmptyTextures>();
    nextDraw.textures[unit] = table.operations[stage]
                                  ? emptyTextures->For(stage, table.operations[stage] & OperationMask)
                                  : nullptr;
}

void UnbindStage(int stage)
{
    nextDraw.textures[stage] = nullptr;
}

// Scrolling

static float Fraction(double value)
{
    return float(value - std::floor(value));
}

static void SetScroll(int stage, const Texture* texture)
{
    const double time = StepCounter / 60.0;
    if (texture && texture->flags & TextureScrolls)
        SetStageScroll(stage, Fraction(time * texture->scrollU), Fraction(time * texture->scrollV));
    else
        SetStageScroll(stage, 0, 0);
}

// Several draws for one shape. Without pixel shaders each draw combines one texture, or two that are
// multiplied, with the vertex colour; the blend mode does the rest.

struct Pass
{
    int blend = -1;     ///< BLEND_MODE; -1 keeps the draw's own
    int fogGrey = -1;   ///< the fog colour that leaves the picture below alone; -1 keeps the colour
    bool plain = false; ///< the texture alone, without the vertex colour
};

static Pass FindPass(int operation)
{
    switch (operation)
    {
    case STAGE_TEXTURE:
    case STAGE_POINT:
        return {BLEND_XLU};
    case STAGE_MUL:
    case STAGE_MULSHAD:
        return {BLEND_MUL, 0xFF, true};
    case STAGE_MUL2:
        return {BLEND_MUL2, 0x80, true};
    case STAGE_SCREEN:
        return {BLEND_IMUL, 0, true}; // a second pass adds the texture
    case STAGE_ADD:
        return {BLEND_ADD, 0};
    case STAGE_SUB:
        return {BLEND_SUB, 0};
    case STAGE_AMUL:
        return {BLEND_AMUL, 0};
    default:
        return {};
    }
}

static StageTable passes;         ///< without textures: no passes
static int nextStage = 0;         ///< of the next pass
static bool needsAddPass = false; ///< the texture of the last pass is still to be added
static bool fogColourChanged = false;

static int Operation(int stage)
{
    return stage < passes.count ? passes.operations[stage] & OperationMask : 0;
}

/// `second` multiplies by the next texture in the same pass; 0: it does not.
static void SetPass(int stage, const Pass& pass, float second = 0)
{
    uint32_t word = passes.renderWord;
    if (pass.blend >= 0)
    {
        word = (word & ~BlendMask) | Blended(BLEND_MODE(pass.blend));
        if (pass.blend != BLEND_XLU)
            word &= ~AlphaMask;
        if ((word & DepthMask) == DepthTestAndWrite)
            word |= DepthEqual;
    }
    ApplyRenderStateBits(word);
    if (pass.fogGrey >= 0)
    {
        SetFogColour(pass.fogGrey, pass.fogGrey, pass.fogGrey, false);
        fogColourChanged = true;
    }
    SetStageTexture(0, passes, stage);
    if (second)
        SetStageTexture(1, passes, stage + 1);
    else
        UnbindStage(1);
    SelectCombiner({.firstPlace = stage,
                    .vertexColour = !pass.plain,
                    .textureAlpha = Operation(stage) != STAGE_COLOUR,
                    .vertexAlpha = (passes.operations[stage] & STAGE_VERTEX_ALPHA) != 0,
                    .second = second});
}

static void StartPasses()
{
    const bool isTexture = Operation(0) == STAGE_TEXTURE || Operation(0) == STAGE_POINT;
    const int next = Operation(1);
    const float second = dx.multitexture < 2 || !isTexture ? 0.0f
                         : next == STAGE_MUL               ? 1.0f
                         : next == STAGE_MUL2              ? 2.0f
                                                           : 0.0f;
    needsAddPass = false;
    SetPass(0, {}, second);
    nextStage = second ? 2 : 1;
}

bool NextPass()
{
    if (needsAddPass)
    {
        needsAddPass = false;
        SetPass(nextStage - 1, {BLEND_ADD, 0});
        return true;
    }
    if (nextStage < passes.count)
    {
        needsAddPass = Operation(nextStage) == STAGE_SCREEN;
        SetPass(nextStage, FindPass(Operation(nextStage)));
        ++nextStage;
        return true;
    }
    if (fogColourChanged)
        RestoreFogColour();
    fogColourChanged = false;
    if (passes.count > 1)
        StartPasses(); // whoever draws on without binding again starts with the first texture
    return false;
}

// Binding

static uint32_t PackBytes(const std::array<uint8_t, 4>& bytes)
{
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t(bytes[3]) << 24;
}

static StageTable MakeTable(std::span<Texture* const> textures, uint32_t stageBytes, uint32_t renderWord,
                            int shaderCode)
{
    StageTable table{.renderWord = renderWord, .shaderCode = shaderCode};
    for (; table.count < 4 && stageBytes >> 8 * table.count & 0xFF; ++table.count)
    {
        table.operations[table.count] = uint8_t(stageBytes >> 8 * table.count);
        if (size_t(table.count) < textures.size())
            table.textures[table.count] = textures[table.count];
    }
    return table;
}

static void Bind(StageTable& table)
{
    table.count = std::clamp(table.count, 0, 4);
    for (int stage = 0; stage < 4; ++stage)
        SetScroll(stage, table.textures[stage]);
    ApplyRenderStateBits(table.renderWord);
    if (table.shaderCode)
    {
        const auto end = table.textures.begin() + table.count;
        const auto generated =
            std::find_if(table.textures.begin(), end,
                         [](const Texture* texture) { return texture && texture->flags & TextureGenerated; });
        if (generated != end)
            CommitStreamState(table.shaderCode, table.count,
                              {int(generated - table.textures.begin()), (*generated)->generatedScale});
        else
            CommitStreamState(table.shaderCode, table.count);
    }
    for (int stage = 0; stage < 4; ++stage)
        SetStageTexture(stage, table, stage);
    passes.count = 0;
    if (dx.pixelShader || table.count == 0 || (table.operations[0] & OperationMask) == STAGE_POINT)
        return SelectPixelShader(PackBytes(table.operations));
    passes = table;
    UnbindStage(2);
    UnbindStage(3);
    StartPasses();
}

void BindDrawTextures(std::span<Texture* const> textures, uint32_t stageBytes, uint32_t renderWord,
                      int shaderCode, const std::array<int, 4>& filters)
{
    StageTable table = MakeTable(textures, stageBytes, renderWord, shaderCode);
    table.filters = filters;
    Bind(table);
}

void BindMeshTextures(std::span<Texture* const> textures, uint32_t stageBytes, uint32_t renderWord,
                      int shaderCode, const StageFunction& material)
{
    StageTable table = MakeTable(textures, stageBytes, renderWord, shaderCode);
    if (material)
        material(table);
    Bind(table);
}

void BindSingleTexture(Texture* texture)
{
    BindDrawTextures({&texture, 1}, texture ? STAGE_TEXTURE | STAGE_VERTEX_ALPHA : 0, GetRenderState(),
                     SHADER_GOURAUD);
}

void ResetTextureStageCache()
{
    for (int stage = 0; stage < 4; ++stage)
        UnbindStage(stage);
    passes = {};
    UpdateMipBias();
}
