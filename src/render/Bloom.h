#pragma once
// Bloom: what is brighter than the rest glows over its edges, and can throw flares.

#include "render/Texture.h"

/// The smaller copies of the frame that it works on; null when there is no bloom.
struct PostEffectTargets
{
    std::unique_ptr<RenderTarget> half, quarter, otherQuarter;
};
extern PostEffectTargets postEffectTargets;
/// Once, after the mode is set.
void CreatePostEffectTargets();

/// Only in a race with a single view, on a track that may glow.
bool IsBloomActive();

/// Makes the glow of a finished scene, to be laid over it by STAGE_ADD_GLOW (TextureStages.h). Null when a
/// target for it is missing.
Texture* MakeBloom(Texture& scene);
