#include "render/Bloom.h"

#include "core/GameState.h"
#include "render/Device.h"
#include "render/PostEffects.h"
#include "render/SceneSettings.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

PostEffectTargets postEffectTargets;

void CreatePostEffectTargets()
{
    if (!dx.ps20 || !dx.nonPow2Conditional || currentMode.multisamples != MultisampleSpecial)
        bloomDraw.SetValidated(false);
    if (!bloomDraw)
        return;
    const int width = currentMode.width, height = currentMode.height;
    postEffectTargets.half = std::make_unique<RenderTarget>(RenderTargetLayout{width / 2, height / 2});
    postEffectTargets.quarter = std::make_unique<RenderTarget>(RenderTargetLayout{width / 4, height / 4});
    postEffectTargets.otherQuarter =
        std::make_unique<RenderTarget>(RenderTargetLayout{width / 4, height / 4});
}

bool IsBloomActive()
{
    return bloomDraw && scene.bloom.enabledPerTrack && viewCount == 1 && GetGameStateFlags() & InRace;
}

/// The glow is kept this many times darker than it is, so that it fits into a picture.
static float BloomScale()
{
    return std::max({1.0f, float(scene.bloom.colourScale), float(scene.bloom.alphaScale)});
}

static void SetBrightPassConstants()
{
    const float threshold = scene.bloom.colourThreshold, scale = BloomScale();
    const float colour = threshold < 1 ? scene.bloom.colourScale / (1 - threshold) : scene.bloom.colourScale;
    const Vector4 values[] = {{threshold}, {colour / scale}, {4 * scene.bloom.alphaScale / scale}};
    SetPixelConstants(0, values);
}

constexpr int taps = 13;

/// Thirteen places in a row, `step` texels apart. The higher `focus` is, the more the middle ones count. `shift`
/// moves all of them, in texels.
static void SetBlurConstants(const Texture& from, TexturePoint step, float focus, float shift)
{
    const platform::SurfaceLayout& layout = from.surface.Layout();
    Vector4 values[2 * taps];
    float sum = 0;
    for (int i = 0; i < taps; ++i)
    {
        const float distance = float(i - taps / 2);
        values[i] = {(distance * step.u + shift) / float(layout.width),
                     (distance * step.v + shift) / float(layout.height)};
        values[taps + i].x = std::exp(-focus * distance * distance);
        sum += values[taps + i].x;
    }
    for (int i = 0; i < taps; ++i)
        values[taps + i].x /= sum;
    SetPixelConstants(0, values);
}

/// From "blur_amount" and "flare_amount": 1 makes all places count the same.
static float Focus(float amount)
{
    return 4 * std::pow(1 - amount, 4.0f);
}

/// Two targets take turns: one is read, the other drawn into.
struct BlurTargets
{
    RenderTarget *from, *to;
    float shift = 0.5f; ///< to where texels meet, so that none is left out between two places; then back

    void Blur(TexturePoint step, float focus)
    {
        SetBlurConstants(*from, step, focus, shift);
        const DrawInto into(*to);
        DrawTargetPass(*from, STAGE_BLUR);
        std::swap(from, to);
        shift = -shift;
    }
};

static void FlarePass(BlurTargets& targets, int index)
{
    const float angle = scene.bloom.flareAngle * std::numbers::pi_v<float> / 180;
    const float distance = float(index + 1) * scene.bloom.flareDistance;
    targets.Blur({std::cos(angle) * distance, std::sin(angle) * distance}, Focus(scene.bloom.flareAmount));
}

Texture* MakeBloom(Texture& picture)
{
    auto& [half, quarter, otherQuarter] = postEffectTargets;
    for (const auto& target : {half.get(), quarter.get(), otherQuarter.get()})
        if (!target || !target->surface)
            return nullptr;

    const KeepCamera camera;
    {
        const DrawInto into(*half);
        DrawTargetPass(picture, STAGE_TEXTURE);
    }
    {
        SetBrightPassConstants();
        const DrawInto into(*quarter);
        DrawTargetPass(*half, STAGE_BRIGHT);
    }
    BlurTargets targets{quarter.get(), otherQuarter.get()};
    const float focus = Focus(scene.bloom.blurAmount);
    targets.Blur({2, 0}, focus);
    targets.Blur({0, 2}, focus);
    for (int i = 0; i < scene.bloom.flarePasses; ++i)
        FlarePass(targets, i);

    const float scale = BloomScale();
    const Vector4 compose[] = {{scale, scale, scale, 0}, {}};
    SetPixelConstants(0, compose);
    return targets.from;
}
