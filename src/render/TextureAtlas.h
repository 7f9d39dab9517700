#pragma once
// Many pictures in one texture: glyphs, icons, the parts of an overlay.

#include "render/Texture.h"

#include <memory>
#include <string>
#include <vector>

/// Where one picture lies, in fractions of the texture, and the empty border that was cut off around it.
struct AtlasFrame
{
    float left = 0, top = 0, right = 0, bottom = 0;
    float leftPad = 0, rightPad = 0, topPad = 0, bottomPad = 0;
};

struct TextureAtlas
{
    std::unique_ptr<Texture> texture;
    std::vector<AtlasFrame> frames;
};

/// Reads an atlas from the loader's position. A damaged one fails the loader and stays without frames.
void LoadTextureAtlas(TextureAtlas& atlas, Loader& loader, bool fullSize);

/// In texels of the file: a frame's padding, and the whole frame with its padding on the left and top.
struct AtlasFrameSize
{
    float padX = 0, padY = 0;
    float width = 0, height = 0;
};
AtlasFrameSize GetAtlasFrameSize(const TextureAtlas& atlas, int frame);

/// For LoadRequestList: an atlas for all who ask for the same file.
TextureAtlas* LoadAtlasRequest(const std::string& path);
