#pragma once
// Textures for pictures that are decoded while they are shown.

#include "render/Texture.h"

#include <cstddef>
#include <memory>
#include <vector>

/// The smallest power of two that is not below n.
int NextPowerOfTwo(int n);

struct VideoTextureSet
{
    TEXTURE_TYPE type = TEX_NONE;
    std::vector<std::unique_ptr<Texture>> textures; ///< one, or three that take turns
    std::vector<std::byte> frame;                   ///< room for a decoded picture
};

/// For pictures of a size, in one of the RGB types without alpha. The textures' sides are powers of two.
VideoTextureSet CreateVideoTextures(int width, int height, TEXTURE_TYPE type, bool triple);
