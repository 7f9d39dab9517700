#include "render/PostEffects.h"

#include "core/GameState.h"
#include "render/Bloom.h"
#include "render/Device.h"
#include "render/LightSetup.h"
#include "render/PictureCheats.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

SharedTargets sharedTargets;

// Views

static std::vector<ViewPassRecord> records;

ViewPassRecord& AddViewPassRecord()
{
    return records.emplace_back();
}
std::span<ViewPassRecord> GetViewPassRecords()
{
    return records;
}

void ScaleLightColours(float red, float green, float blue)
{
    for (ViewPassRecord& record : records)
    {
        record.red *= red;
        record.green *= green;
        record.blue *= blue;
    }
}

// Pictures over the whole target

/// The part of a texture that holds a picture: the scene's own target can be larger.
static TexturePoint UsedPart(const Texture& texture)
{
    if (&texture != GetCustomRenderTarget())
        return {1, 1};
    const platform::SurfaceLayout& layout = texture.surface.Layout();
    return {float(currentMode.width) / float(layout.width), float(currentMode.height) / float(layout.height)};
}

void DrawTargetPass(Texture& picture, uint32_t stageBytes, const LightColour& light)
{
    // Half a pixel of the target leads to the middle of the texels that it covers.
    const platform::SurfaceLayout& target = GetBoundTarget().Layout();
    const auto [right, bottom] = UsedPart(picture);
    const float u = 0.5f * right / float(target.width), v = 0.5f * bottom / float(target.height);

    Texture* const textures[] = {&picture};
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    BindDrawTextures(textures, stageBytes, NoCulling | NoFog | NoDepth, SHADER_GOURAUD);
    const auto channel = [](float factor) { return std::clamp(int(128 * factor), 0, 255); };
    const uint32_t colour = PackColour(channel(light.red), channel(light.green), channel(light.blue));
    AddBatchQuad24({{{0, 0, 0}, colour, {{u, v}}},
                    {{1, 0, 0}, colour, {{right + u, v}}},
                    {{1, 1, 0}, colour, {{right + u, bottom + v}}},
                    {{0, 1, 0}, colour, {{u, bottom + v}}}});
    FlushBatch();
}

void DrawScreenShade()
{
    FlushBatch();
    const KeepCamera camera;
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    BindDrawTextures({}, 0, NoCulling | NoFog | NoColourWrite | NoDepth, SHADER_GOURAUD);
    constexpr uint32_t shade = PackColour(0, 0, 0, 64);
    AddBatchQuad16({{{0, 0, 0}, shade}, {{1, 0, 0}, shade}, {{1, 1, 0}, shade}, {{0, 1, 0}, shade}});
    FlushBatch();
}

void CaptureReflection()
{
    RenderTarget* const scene = GetCustomRenderTarget();
    RenderTarget* const copy = sharedTargets.sceneCopy.get();
    if (viewCount > 1 || !scene || !copy || !copy->surface)
        return;
    FlushBatch();
    const KeepCamera camera;
    const DrawInto into(*copy);
    DrawTargetPass(*scene, STAGE_COLOUR | STAGE_VERTEX_ALPHA);
    LightSetup::Instance().SetReflectionTexture(copy);
}

void CreateSharedTargets()
{
    const auto make = [](RenderTargetLayout layout)
    {
        const int largest = textureSettings.maxsize;
        layout.width = std::min(layout.width, largest);
        layout.height = std::min(layout.height, largest);
        return std::make_unique<RenderTarget>(layout);
    };
    sharedTargets = {make({.width = 256, .height = 512, .mainDepth = !dx.noCustomZbuffer}),
                     make({.width = 512, .height = 512}),
                     make({.width = 64, .height = 128, .mipmapped = true})};
}

// From the scene's target to the back buffer

constexpr TexturePoint cornerPlaces[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};

/// The textures that lie on a view's rectangle, the scene first.
struct ViewLayers
{
    ScreenQuad quad;
    std::array<Texture*, 3> textures{};
    uint32_t stageBytes = 0;
    int count = 0;

    void Add(Texture* texture, uint8_t stageByte)
    {
        textures[count] = texture;
        stageBytes |= uint32_t(stageByte) << 8 * count++;
    }
};

/// Every texture lies as the scene does.
static ScreenQuad BuildQuad(const Texture& target, const ViewPassRecord& record)
{
    const auto light = [](float factor) { return std::clamp(int(factor * 128), 0, 255); };
    const int alpha = 255 - std::clamp(record.blur, 0, 255);
    const uint32_t colour = PackColour(light(record.red), light(record.green), light(record.blue), alpha);

    const platform::SurfaceLayout& layout = target.surface.Layout();
    const TexturePoint used = UsedPart(target);
    const float enlarged = SketchIsDrawnSmall() ? 2 : 1;
    ScreenQuad quad;
    for (int i = 0; i < 4; ++i)
    {
        const float right = cornerPlaces[i].u * record.width, down = cornerPlaces[i].v * record.height;
        quad[i] = {{record.x + right * enlarged, record.y + down * enlarged, 0}, colour, {}};
        std::fill(std::begin(quad[i].texture), std::end(quad[i].texture),
                  TexturePoint{(record.x + right) * used.u + 0.5f / float(layout.width),
                               (record.y + down) * used.v + 0.5f / float(layout.height)});
    }
    return quad;
}

static void AddGrain(ViewLayers& layers, const FilmGrain& grain)
{
    if (!grain.texture || !dx.pixelShader || !(GetGameStateFlags() & InRace))
        return;
    for (int i = 0; i < 4; ++i)
        layers.quad[i].texture[layers.count] = {
            std::lerp(grain.topLeft.u, grain.bottomRight.u, cornerPlaces[i].u),
            std::lerp(grain.topLeft.v, grain.bottomRight.v, cornerPlaces[i].v)};
    layers.Add(grain.texture, STAGE_GRAIN);
    SetShaderColourConstant(2, grain.multiply, grain.multiply, grain.multiply, 1 - grain.multiply);
    SetShaderColourConstant(3, grain.add, grain.add, grain.add, grain.add);
}

static ViewLayers BuildLayers(RenderTarget& target, const ViewPassRecord& record)
{
    ViewLayers layers{.quad = BuildQuad(target, record)};
    if (const std::optional<PictureCheat> cheat = GetPictureCheat())
    {
        layers.Add(&target, cheat->stageByte);
        layers.Add(cheat->texture, STAGE_TEXTURE);
        SetPictureCheatConstants(layers.quad[0].texture[0], layers.quad[2].texture[0], target);
        return layers;
    }
    Texture* const glow = IsBloomActive() ? MakeBloom(target) : nullptr;
    uint8_t first = glow ? STAGE_ADD_GLOW : STAGE_COLOUR | STAGE_VERTEX_ALPHA;
    // Without a card, a program costs time even where it changes nothing, so smearing has one of its own.
    if (record.smear.length > 0 && dx.pixelShader)
        first = STAGE_SPEED;
    layers.Add(&target, first);
    if (glow)
        layers.Add(glow, STAGE_ADD_GLOW);
    AddGrain(layers, record.grain);
    return layers;
}

/// For STAGE_SPEED, in the coordinates of the scene's target.
static void SendSmear(const RenderTarget& target, const ViewPassRecord& record)
{
    const Smear& smear = record.smear;
    const TexturePoint used = UsedPart(target);
    const platform::Surface* const depth = nextDraw.depth = target.Depth();
    const Vector4 values[] = {
        {smear.infiniteDepth, smear.approach, depth && depth->Layout().samples > 1 ? 1.0f : 0.0f, 0},
        {(record.x + smear.ahead.u * record.width) * used.u,
         (record.y + smear.ahead.v * record.height) * used.v, smear.length / (record.height * used.v), 0}};
    SetPixelConstants(28, values);
}

static bool MixesWithPreviousFrame(const ViewPassRecord& record)
{
    return record.blur > 0 || record.haze.strength > 0;
}

/// Whether a view is the scene as it is, pixel for pixel.
static bool IsUnchanged(const RenderTarget& scene, const ViewPassRecord& view, const ViewLayers& layers)
{
    const platform::SurfaceLayout &from = scene.surface.Layout(), &to = GetBoundTarget().Layout();
    return from.width == to.width && from.height == to.height && layers.count == 1 &&
           layers.stageBytes == (STAGE_COLOUR | STAGE_VERTEX_ALPHA) && view.x == 0 && view.y == 0 &&
           view.width == 1 && view.height == 1 && view.red == 1 && view.green == 1 && view.blue == 1 &&
           !MixesWithPreviousFrame(view);
}

static void DrawView(RenderTarget& target, const ViewPassRecord& record, bool mix)
{
    constexpr ScreenQuadFunction draw[] = {DrawScreenQuad, DrawScreenQuad2, DrawScreenQuad3};
    const ViewLayers layers = BuildLayers(target, record);
    if (IsUnchanged(target, record, layers)) // without a card, copying is much quicker than drawing
        return platform::CopyPicture(target.surface, GetBoundTarget());
    BindDrawTextures(layers.textures, layers.stageBytes,
                     NoCulling | NoFog | NoDepth | (mix ? Blended(BLEND_XLU) : 0u), SHADER_GOURAUD);
    if (record.smear.length > 0)
        SendSmear(target, record);
    DrawThroughHaze(record.haze, layers.quad, draw[layers.count - 1]);
    FlushBatch();
    nextDraw.depth = nullptr;
}

/// Where views are mixed with the previous frame. The back buffer won't do: speed and times were drawn over it,
/// and would be seen twice.
class MixedFrames
{
public:
    /// For this frame; null when nothing is to be mixed, or when there is no target for it.
    RenderTarget* Next(std::span<const ViewPassRecord> views)
    {
        const bool wasUsed = isUsed;
        isUsed = std::any_of(views.begin(), views.end(), MixesWithPreviousFrame);
        if (!isUsed)
            return nullptr;
        const int width = currentMode.width, height = currentMode.height;
        if (target.surface.Layout().width != width || target.surface.Layout().height != height)
            target.SetLayout({.width = width, .height = height});
        hasPreviousFrame = !std::exchange(target.isBlank, false) && wasUsed;
        return target.surface ? &target : nullptr;
    }

    bool hasPreviousFrame = false;

private:
    RenderTarget target{{}};
    bool isUsed = false;
};

void RenderPostEffects()
{
    FlushBatch();
    stateOverride.force &= ~(Wireframe | PointFill);
    std::vector<ViewPassRecord> views = std::exchange(records, {});
    RenderTarget* const target = GetCustomRenderTarget();
    if (!target || &GetBoundTarget() != &target->surface)
        return;
    if (views.empty())
        views.emplace_back();

    static MixedFrames mixedFrames;
    RenderTarget* const mixed = mixedFrames.Next(views);
    BindRenderTarget(mixed ? mixed->surface : platform::BackBuffer(), nullptr);
    SetViewportRect(0, 0, 1, 1);
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    for (const ViewPassRecord& view : views)
        DrawView(*target, view, mixedFrames.hasPreviousFrame && MixesWithPreviousFrame(view));
    if (!mixed)
        return;
    BindRenderTarget(platform::BackBuffer(), nullptr);
    SetViewportRect(0, 0, 1, 1);
    DrawTargetPass(*mixed, STAGE_COLOUR | STAGE_VERTEX_ALPHA);
}
