#include "common/RadiosityWriter.h"

#include "common/ByteWriter.h"
#include "render/BlockCoding.h"

#include <bit>
#include <stdexcept>

std::vector<std::byte> MakeRadiosityMap(const Image& picture)
{
    const unsigned width = unsigned(picture.Width()), height = unsigned(picture.Height());
    if (!std::has_single_bit(width) || !std::has_single_bit(height) || width < 4 || height < 4)
        throw std::invalid_argument("a light map's sides must be powers of two");
    const uint32_t sizes = uint32_t(std::countr_zero(width)) << 20 | uint32_t(std::countr_zero(height)) << 24;

    ByteWriter file;
    for (const uint32_t word : {0u, width * height / 2, 0u, sizes, 0u})
        file.U32(word);
    for (unsigned y = 0; y < height; y += 4)
        for (unsigned x = 0; x < width; x += 4)
        {
            PixelBlock pixels;
            for (unsigned i = 0; i < 16; ++i)
                pixels[i] = picture.GetPixel(int(x + i % 4), int(y + i / 4));
            std::byte block[8];
            CompressDxtColourBlock(pixels, false, block);
            file.Put(block);
        }
    return std::move(file.bytes);
}
