#pragma once
// Writers of texture files and atlases (render/TextureFiles.h, render/TextureAtlas.h).
//
//     Image picture(TEX_RGBA32);
//     picture.Create(256, 256);
//     ...
//     Save("misc/moon.tex", MakeTextureFile(picture, {.type = TEX_DXT5}));

#include "render/Filters.h"
#include "render/TextureAtlas.h"

#include <span>

struct TextureOptions
{
    TEXTURE_TYPE type = TEX_DXT1;
    uint32_t flags = TextureWrapU | TextureWrapV; ///< TextureFlag; what follows sets its own
    int levels = 0;                               ///< 0: down to a single pixel
    float generatedScale = 0;                     ///< above 0: coordinates come from the place in the world
    float scrollU = 0, scrollV = 0;               ///< textures per second
    std::shared_ptr<ImagePalette> palette{};      ///< TEX_PAL only
};

/// The picture in half the size. Invisible pixels don't lend their colour to others.
Image HalveImage(const Image& picture);

/// A file with all the smaller levels made from one picture, whose sides are powers of two.
std::vector<std::byte> MakeTextureFile(const Image& picture, const TextureOptions& options);
/// The same from six faces: +x, -x, +y, -y, +z, -z.
std::vector<std::byte> MakeCubeTextureFile(std::span<const Image, 6> faces, const TextureOptions& options);

/// An atlas file around a texture file.
std::vector<std::byte> MakeAtlasFile(std::span<const std::byte> texture, std::span<const AtlasFrame> frames);

/// A file of textures one after the other, as tracks have them.
std::vector<std::byte> MakeTexturePack(std::span<const std::vector<std::byte>> textures);

/// A source picture (render/SourceTexture.h) from its levels as they are stored, the largest first.
std::vector<std::byte> MakeSourceTexture(int width, int height,
                                         std::span<const std::vector<std::byte>> levels);
