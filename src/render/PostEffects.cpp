#include "render/PostEffects.h"

#include "render/Batch.h"
#include "render/Device.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"

void RenderPostEffects()
{
    RenderTarget* scene = GetCustomRenderTarget();
    if (!scene)
        return;
    stateOverride.force &= ~(Wireframe | PointFill);
    BindRenderTarget(platform::BackBuffer(), nullptr);
    SetViewportRect(0, 0, 1, 1);
    SetOrthographicProjection(0, 1, 0, 1, 0, 1);

    // The target may be larger than the picture; half a texel puts its centres onto the pixels'.
    const auto& layout = scene->surface.Layout();
    const float width = float(layout.width), height = float(layout.height);
    const float left = 0.5f / width, right = left + currentMode.width / width;
    const float top = 0.5f / height, bottom = top + currentMode.height / height;

    Texture* const textures[] = {scene};
    BindDrawTextures(textures, STAGE_COLOUR | STAGE_VERTEX_ALPHA, NoCulling | DepthMode(1) | NoFog, 2);
    constexpr uint32_t neutral = PackColour(128, 128, 128);
    AddBatchQuad24({{{0, 0, 0}, neutral, {{left, top}}},
                    {{1, 0, 0}, neutral, {{right, top}}},
                    {{1, 1, 0}, neutral, {{right, bottom}}},
                    {{0, 1, 0}, neutral, {{left, bottom}}}});
    FlushBatch();
}
