#include "view/track/DetailBlur.h"

#include "files/Channels.h"
#include "render/Batch.h"
#include "render/Device.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureFiles.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using std::numbers::pi_v;

Blur FindBlur(const BlurMotion& motion)
{
    Vector3 m = motion.travel * 4 + motion.turn * (20 * motion.turnScale);
    if (motion.trackside)
        m = motion.view * Vec3Length(m);
    if (motion.none || scene.detailBlur.disable)
        m = {};

    Blur blur;
    blur.angle = std::atan2(m.x, m.z) + pi_v<float> / 2;
    if (blur.angle < 0)
        blur.angle += 2 * pi_v<float>;
    const float fast = std::max(Vec3Length(m) - 0.5f, 0.0f);
    blur.amount = std::min(fast * fast * scene.detailBlur.scale, 1.0f);
    return blur;
}

// Loading

void DetailBlur::LoadDetailTextures(const std::string& path, std::span<Texture*> trackTextures)
{
    const auto marked =
        std::find_if(trackTextures.begin(), trackTextures.end(),
                     [](const Texture* texture) { return texture && texture->flags & TextureMarked; });
    if (!detailBlurOn || viewCount > 1 || textureSettings.layers <= 2 || marked == trackTextures.end())
        return;

    // A track may lack these files, or they may be damaged: its own texture stays then.
    Loader colourFile("(noassert)|" + path + ".detail_color");
    for (float* channel : {&colour.x, &colour.y, &colour.z})
        *channel = colourFile.ReadFloat();
    Loader pictures("(noassert)|" + path + ".detail_blur");
    const uint32_t count = pictures.ReadU32();
    for (uint32_t i = 0; i < std::min<uint32_t>(count, MaxDirections); ++i)
        directions.push_back(std::make_unique<Texture>(pictures, false));
    const int size = std::min<int>(textureSettings.maxsize, 512);
    target =
        std::make_unique<RenderTarget>(RenderTargetLayout{.width = size, .height = size, .mipmapped = true});
    if (directions.empty() || pictures.Error() != ChannelError::None || !target->surface)
    {
        directions.clear();
        target.reset();
        return;
    }

    sharp = *marked;
    target->flags |= sharp->flags & ~(uint32_t(TextureLevelsMask) | TextureMarked);
    target->generatedScale = sharp->generatedScale;
    *marked = target.get();
}

// Drawing

platform::Rectangle GetDetailBlurStrip(int size, int frame, bool all)
{
    if (all)
        return {0, 0, size, size};
    const int strip = frame / std::max<int>(scene.detailBlur.skipFrames, 1) % 8;
    const int left = strip * size / 8, right = (strip + 1) * size / 8;
    return {left, 0, right - left, size};
}

/// The whole target. Each texture is shifted by its own amount.
template <class Vertex>
static void FillTarget(const Vertex& like, std::span<const TexturePoint> shifts)
{
    constexpr float offsetU = 0.50097656f, offsetV = 0.515625f;
    Vertex corners[4];
    for (int i = 0; i < 4; ++i)
    {
        const float x = i == 1 || i == 2 ? 1.0f : 0.0f, y = i >= 2 ? 1.0f : 0.0f;
        corners[i] = like;
        corners[i].position = {x, y, 0};
        for (size_t k = 0; k < shifts.size(); ++k)
            corners[i].texture[k] = {x + offsetU + shifts[k].u, y + offsetV + shifts[k].v};
    }
    AddBatchQuad(corners);
}

/// The directions on both sides of the angle, and how far it is from the first to the second.
struct BlurPair
{
    int first, second;
    float fraction;
};
static BlurPair FindDirections(float angle, int count)
{
    const float place = angle * float(count) / pi_v<float>;
    const int whole = int(place);
    return {whole % count, (whole + 1) % count, place - float(whole)};
}

void DetailBlur::RenderDetailBlur(const Blur& blur, int frame, bool all)
{
    if (!target || !target->surface || !detailBlurOn)
        return;
    const auto [first, second, fraction] = FindDirections(blur.angle, int(directions.size()));
    const int towardsSecond = int(fraction * 255), sharpness = int((1 - blur.amount) * 255);
    const float reach = std::min(0.01f * blur.amount, 0.0075f);
    const TexturePoint shift{reach * std::cos(blur.angle), -reach * std::sin(blur.angle)};

    const KeepCamera camera;
    const DrawInto into(*target);
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);
    UpdateMipBias(std::min(4 * blur.amount, 2.0f));
    nextDraw.state.clip = true;
    nextDraw.state.scissor = GetDetailBlurStrip(target->surface.Layout().width, frame, all);

    const uint32_t word = NoCulling | NoFog | FullMipFilter | NoDepth;
    if (dx.pixelShader)
    {
        SetShaderColourConstant(0, 1, 1, 1, 1);
        Texture* const textures[] = {directions[first].get(), directions[second].get(), sharp, sharp};
        BindDrawTextures(textures, STAGES_DETAIL_BLUR, word, SHADER_GOURAUD);
        const TexturePoint shifts[] = {{}, {}, shift, {-shift.u, -shift.v}};
        FillTarget(BatchVertex48{{}, PackColour(sharpness, 0, 0, towardsSecond), {}}, shifts);
        FlushBatch();
    }
    else
    {
        const struct
        {
            Texture* texture;
            int alpha;
        } layers[] = {
            {directions[first].get(), 255}, {directions[second].get(), towardsSecond}, {sharp, sharpness}};
        for (const auto& [texture, alpha] : layers)
        {
            const uint32_t blended = alpha == 255 ? word : word | Blended(BLEND_XLU);
            Texture* const textures[] = {texture};
            BindDrawTextures(textures, STAGE_TEXTURE | STAGE_VERTEX_ALPHA, blended, SHADER_GOURAUD);
            const TexturePoint shifts[1] = {};
            FillTarget(BatchVertex24{{}, PackColour(128, 128, 128, alpha), {}}, shifts);
            FlushBatch();
        }
    }
    nextDraw.state.clip = false;
    UpdateMipBias(0);
    target->isBlank = false;
}
