#include "common/TextureWriter.h"

#include "common/ByteWriter.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

Image HalveImage(const Image& picture)
{
    Image half(TEX_RGBA32);
    half.Create(std::max(picture.Width() / 2, 1), std::max(picture.Height() / 2, 1));
    for (int y = 0; y < half.Height(); ++y)
        for (int x = 0; x < half.Width(); ++x)
        {
            Colour pixels[4];
            int alpha = 0;
            for (int i = 0; i < 4; ++i)
            {
                pixels[i] = picture.GetPixelWrapped(2 * x + i % 2, 2 * y + i / 2);
                alpha += pixels[i].alpha;
            }
            int red = 0, green = 0, blue = 0;
            for (const Colour& pixel : pixels)
            {
                const int weight = alpha ? pixel.alpha : 1; // where all are invisible, all count
                red += pixel.red * weight;
                green += pixel.green * weight;
                blue += pixel.blue * weight;
            }
            const int weights = alpha ? alpha : 4;
            const auto mean = [weights](int sum) { return uint8_t((sum + weights / 2) / weights); };
            half.SetPixel(x, y, {mean(red), mean(green), mean(blue), uint8_t((alpha + 2) / 4)});
        }
    return half;
}

static std::vector<std::byte> Write(std::span<const Image> faces, uint32_t cubeFlag,
                                    const TextureOptions& options)
{
    const int width = faces[0].Width(), height = faces[0].Height();
    if (!std::has_single_bit(unsigned(width)) || !std::has_single_bit(unsigned(height)))
        throw std::invalid_argument("a texture's sides must be powers of two");
    const int allLevels = int(std::bit_width(unsigned(std::max(width, height))));
    const int levels = options.levels ? std::min(options.levels, allLevels) : allLevels;
    const bool scrolls = options.scrollU != 0 || options.scrollV != 0;

    ByteWriter file;
    file.U16(options.flags | cubeFlag | (scrolls ? TextureScrolls : 0u) |
             (options.generatedScale > 0 ? TextureGenerated : 0u));
    file.U8(options.type);
    file.U8(uint32_t(levels));
    file.U16(uint32_t(width));
    file.U16(uint32_t(height));
    if (options.generatedScale > 0)
        file.Float(options.generatedScale);
    if (scrolls)
    {
        file.Float(options.scrollU);
        file.Float(options.scrollV);
    }
    if (options.type == TEX_PAL)
    {
        file.U8(uint32_t(options.palette->entries.size()));
        file.Array(std::span<const Colour>(options.palette->entries));
    }

    std::vector<Image> smaller;
    for (int level = 0; level < levels; ++level)
    {
        if (level == 1)
            for (const Image& face : faces)
                smaller.push_back(HalveImage(face));
        if (level > 1)
            for (Image& face : smaller)
                face = HalveImage(face);
        for (const Image& pixels : level ? std::span<const Image>(smaller) : faces)
        {
            Image stored(options.type);
            stored.palette = options.palette;
            stored.Create(pixels.Width(), pixels.Height());
            Filter_None(stored, WholeOf(stored), pixels, WholeOf(pixels));
            file.Put(stored.GetData());
        }
    }
    return std::move(file.bytes);
}

std::vector<std::byte> MakeTextureFile(const Image& picture, const TextureOptions& options)
{
    return Write({&picture, 1}, 0, options);
}

std::vector<std::byte> MakeCubeTextureFile(std::span<const Image, 6> faces, const TextureOptions& options)
{
    return Write(faces, TextureCube, options);
}

std::vector<std::byte> MakeAtlasFile(std::span<const std::byte> texture, std::span<const AtlasFrame> frames)
{
    ByteWriter file;
    file.U32(0);
    file.Put(texture);
    file.U32(uint32_t(frames.size()));
    for (const AtlasFrame& frame : frames)
        for (const float number : {frame.left, frame.right, frame.top, frame.bottom, frame.leftPad,
                                   frame.rightPad, frame.topPad, frame.bottomPad})
            file.Float(number);
    return std::move(file.bytes);
}

std::vector<std::byte> MakeTexturePack(std::span<const std::vector<std::byte>> textures)
{
    ByteWriter file;
    file.U32(uint32_t(textures.size()));
    for (const std::vector<std::byte>& texture : textures)
        file.Put(texture);
    return std::move(file.bytes);
}

std::vector<std::byte> MakeSourceTexture(int width, int height,
                                         std::span<const std::vector<std::byte>> levels)
{
    ByteWriter file;
    for (const size_t number : {size_t(width), size_t(height), levels.size()})
        file.U32(uint32_t(number));
    for (size_t level = levels.size(); level-- > 0;)
        file.Put(levels[level]);
    return std::move(file.bytes);
}
