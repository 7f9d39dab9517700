#include "render/VideoTextures.h"

#include <algorithm>
#include <bit>

int NextPowerOfTwo(int n)
{
    return int(std::bit_ceil(unsigned(std::max(n, 1))));
}

VideoTextureSet CreateVideoTextures(int width, int height, TEXTURE_TYPE type, bool triple)
{
    VideoTextureSet set{type, {}, {}};
    const platform::PixelFormat format = GetTextureFormat(type);
    for (int i = 0; i < (triple ? 3 : 1); ++i)
        set.textures.push_back(std::make_unique<Texture>(
            CreateDeviceTexture(NextPowerOfTwo(width), NextPowerOfTwo(height), 1, format), TextureOfVideo));
    set.frame.resize(size_t(platform::RowBytes(format, width)) * size_t(height));
    return set;
}
