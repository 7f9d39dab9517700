#pragma once
// The 4 x 4 pixel blocks of compressed textures. A block holds two end colours; each pixel is one of them or
// a mixture. The encoder tries every pair of the block's own colours and keeps the best, so the same pixels
// give the same bytes on every machine.

#include "core/Colour.h"

#include <array>
#include <cstddef>
#include <cstdint>

/// 4 x 4 pixels, row by row.
using PixelBlock = std::array<Colour, 16>;

enum class DxtAlpha : uint8_t
{
    OneBit,      ///< DXT1: 8 bytes, pixels are opaque or not there
    Explicit,    ///< DXT2 and DXT3: 4 bits for each pixel
    Interpolated ///< DXT4 and DXT5: like a colour, between two ends
};
constexpr int DxtBlockBytes(DxtAlpha alpha)
{
    return alpha == DxtAlpha::OneBit ? 8 : 16;
}

void EncodeDxtBlock(const PixelBlock& pixels, DxtAlpha alpha, std::byte* block);
void DecodeDxtBlock(const std::byte* block, DxtAlpha alpha, PixelBlock& pixels);

// The halves of a block, 8 bytes each

/// With `transparent`, pixels of an alpha below 128 are left out of the picture.
void CompressDxtColourBlock(const PixelBlock& pixels, bool transparent, std::byte* block);
void CompressDxtAlphaBlock(const PixelBlock& pixels, std::byte* block);

/// The eight alphas between two ends; with the smaller one first, the last two are 0 and 255.
std::array<uint8_t, 8> BuildDxtAlphaPalette(uint8_t first, uint8_t second);
/// Of equally near ones, index 0 or else the highest.
int NearestDxtAlpha(uint8_t alpha, const std::array<uint8_t, 8>& palette);
