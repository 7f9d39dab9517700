#include "render/Image.h"

#include <algorithm>
#include <climits>

// Palettes

int ImagePalette::FindNearest(const Colour& colour) const
{
    const bool invisible = colour.alpha == 0, opaque = colour.alpha == 255;
    if (invisible && (matchFlags & (MatchInvisible | MatchByVisibility)))
        for (size_t i = 0; i < entries.size(); ++i)
            if (entries[i].alpha == 0)
                return int(i);

    const int weight = matchFlags & MatchByVisibility ? colour.alpha * 16 : 16;
    int nearest = 0, leastDistance = INT_MAX;
    for (size_t i = 0; i < entries.size(); ++i)
    {
        const Colour& entry = entries[i];
        if ((invisible && (matchFlags & MatchInvisible) && entry.alpha != 0) ||
            (opaque && (matchFlags & MatchOpaque) && entry.alpha != 255))
            continue;
        const int red = colour.red - entry.red, green = colour.green - entry.green,
                  blue = colour.blue - entry.blue, alpha = colour.alpha - entry.alpha;
        const int distance = weight * (red * red + green * green + blue * blue) + alpha * alpha;
        if (distance < leastDistance)
        {
            leastDistance = distance;
            nearest = int(i);
        }
    }
    return nearest;
}

// Layouts

uint32_t PixelPacking::EncodePixel(const Colour& colour) const
{
    const auto field = [](int value, Channel channel)
    { return uint32_t(value) >> (8 - channel.bits) << channel.shift; };
    return field(colour.red, red) | field(colour.green, green) | field(colour.blue, blue) |
           field(colour.alpha, alpha);
}

namespace
{
/// Brings a channel's field to 0..255: x 255 / its largest value, rounded down, without a division.
struct ChannelReader
{
    constexpr explicit ChannelReader(PixelPacking::Channel channel)
        : shift(channel.shift),
          mask((1u << channel.bits) - 1),
          factor(mask ? (255u << 16) / mask + 1 : 0),
          missing(mask ? 0 : 255)
    {
    }
    constexpr uint32_t Read(uint32_t value) const
    {
        return ((value >> shift & mask) * factor >> 16) | missing;
    }

    uint32_t shift, mask, factor, missing;
};
constexpr bool IsExact()
{
    for (uint8_t bits = 1; bits <= 8; ++bits)
        for (uint32_t value = 0, largest = (1u << bits) - 1; value <= largest; ++value)
            if (ChannelReader({0, bits}).Read(value) != value * 255 / largest)
                return false;
    return true;
}
static_assert(IsExact());
}

Colour PixelPacking::DecodePixel(uint32_t value) const
{
    const auto channel = [value](Channel c) { return uint8_t(ChannelReader(c).Read(value)); };
    return {channel(red), channel(green), channel(blue), channel(alpha)};
}

// clang-format off
static constexpr ImageLayout layouts[TEX_COUNT] = {
    /* none     */ {},
    /* DXT1     */ {ImageFormat::Dxt, {}, 1},
    /* DXT5     */ {ImageFormat::Dxt, {}, 5},
    //                               bytes red      green   blue    alpha
    /* ALPHA    */ {ImageFormat::Packed,  {1, {},      {},     {},     {0, 8}}},
    /* PAL      */ {ImageFormat::Palette, {1, {},      {},     {},     {}}},
    /* RGB16    */ {ImageFormat::Packed,  {2, {11, 5}, {5, 6}, {0, 5}, {}}},
    /* RGB24    */ {ImageFormat::Packed,  {3, {16, 8}, {8, 8}, {0, 8}, {}}},
    /* RGB32    */ {ImageFormat::Packed,  {4, {16, 8}, {8, 8}, {0, 8}, {}}},
    /* RGBA4444 */ {ImageFormat::Packed,  {2, {8, 4},  {4, 4}, {0, 4}, {12, 4}}},
    /* RGBA16   */ {ImageFormat::Packed,  {2, {10, 5}, {5, 5}, {0, 5}, {15, 1}}},
    /* RGBA32   */ {ImageFormat::Packed,  {4, {16, 8}, {8, 8}, {0, 8}, {24, 8}}},
    /* YUY2     */ {},
};
// clang-format on

Image::Image(TEXTURE_TYPE type) : layout(type > TEX_NONE && type < TEX_COUNT ? layouts[type] : ImageLayout())
{
}

int Image::RowBytes(int rowWidth) const
{
    return layout.format == ImageFormat::Dxt ? (rowWidth + 3) / 4 * DxtBlockBytes(BlockAlpha())
                                             : rowWidth * layout.packing.bytes;
}

void Image::Create(int newWidth, int newHeight, int newStride, std::byte* newMemory)
{
    width = newWidth;
    height = newHeight;
    stride = newStride ? newStride : RowBytes(width);
    size = size_t(stride) * size_t(layout.format == ImageFormat::Dxt ? PaddedHeight() / 4 : height);

    ownMemory = newMemory ? nullptr : std::make_unique_for_overwrite<std::byte[]>(size);
    memory = newMemory ? newMemory : ownMemory.get();
    canvas.clear();
    dataReady = true;
}

// Pixels

// The packing is copied: for all the compiler knows, the bytes that are written could lie in the original.

template <int bytes>
static void UnpackRow(const std::byte* __restrict from, const PixelPacking& packing, std::span<Colour> pixels)
{
    const ChannelReader red(packing.red), green(packing.green), blue(packing.blue), alpha(packing.alpha);
    Colour* __restrict const to = pixels.data();
    for (size_t i = 0, count = pixels.size(); i < count; ++i)
    {
        uint32_t value = 0;
        for (int k = 0; k < bytes; ++k)
            value |= uint32_t(from[i * bytes + k]) << 8 * k;
        to[i] = {uint8_t(red.Read(value)), uint8_t(green.Read(value)), uint8_t(blue.Read(value)),
                 uint8_t(alpha.Read(value))};
    }
}

template <int bytes>
static void PackRow(std::span<const Colour> pixels, const PixelPacking& original, std::byte* __restrict to)
{
    const PixelPacking packing = original;
    const Colour* __restrict const from = pixels.data();
    for (size_t i = 0, count = pixels.size(); i < count; ++i)
    {
        const uint32_t value = packing.EncodePixel(from[i]);
        for (int k = 0; k < bytes; ++k)
            to[i * bytes + k] = std::byte(value >> 8 * k);
    }
}

/// By bytes per pixel, from 1.
static constexpr decltype(&UnpackRow<1>) unpackRow[] = {UnpackRow<1>, UnpackRow<2>, UnpackRow<3>,
                                                        UnpackRow<4>};
static constexpr decltype(&PackRow<1>) packRow[] = {PackRow<1>, PackRow<2>, PackRow<3>, PackRow<4>};

void Image::ReadRow(int x, int y, std::span<Colour> pixels) const
{
    const std::byte* const place = memory + size_t(y) * size_t(stride) + size_t(x) * layout.packing.bytes;
    switch (layout.format)
    {
    case ImageFormat::None:
        return;
    case ImageFormat::Palette:
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = palette ? (*palette)[size_t(place[i])] : Colour{0, 0, 0, 0};
        return;
    case ImageFormat::Dxt:
        if (canvas.empty())
            std::fill(pixels.begin(), pixels.end(), Colour{0, 0, 0, 0});
        else
            std::copy_n(&canvas[size_t(y) * PaddedWidth() + x], pixels.size(), pixels.begin());
        if (layout.Premultiplied())
            for (Colour& pixel : pixels)
                if (pixel.alpha)
                {
                    const auto divide = [&](int c) { return uint8_t(std::min(255, c * 255 / pixel.alpha)); };
                    pixel = {divide(pixel.red), divide(pixel.green), divide(pixel.blue), pixel.alpha};
                }
        return;
    case ImageFormat::Packed:
        unpackRow[layout.packing.bytes - 1](place, layout.packing, pixels);
    }
}

void Image::WriteRow(int x, int y, std::span<const Colour> pixels)
{
    std::byte* const place = memory + size_t(y) * size_t(stride) + size_t(x) * layout.packing.bytes;
    switch (layout.format)
    {
    case ImageFormat::None:
        return;
    case ImageFormat::Palette:
        for (size_t i = 0; i < pixels.size(); ++i)
            place[i] = std::byte(palette ? palette->FindNearest(pixels[i]) : 0);
        return;
    case ImageFormat::Dxt:
    {
        canvas.resize(size_t(PaddedWidth()) * PaddedHeight(), Colour{0, 0, 0, 0});
        Colour* const to = &canvas[size_t(y) * PaddedWidth() + x];
        std::copy(pixels.begin(), pixels.end(), to);
        if (layout.Premultiplied())
            for (Colour& pixel : std::span(to, pixels.size()))
            {
                const auto multiply = [&](int c) { return uint8_t(c * pixel.alpha / 255); };
                pixel = {multiply(pixel.red), multiply(pixel.green), multiply(pixel.blue), pixel.alpha};
            }
        dataReady = false;
        return;
    }
    case ImageFormat::Packed:
        packRow[layout.packing.bytes - 1](pixels, layout.packing, place);
    }
}

Colour Image::GetPixel(int x, int y) const
{
    Colour pixel;
    ReadRow(x, y, {&pixel, 1});
    return pixel;
}

// Blocks

std::span<std::byte> Image::GetData()
{
    if (!dataReady)
        EncodeAllBlocks();
    return {memory, size};
}

/// Calls `visit(block, pixels)` for every block, with the place of its first pixel in the canvas.
template <class Visit>
void Image::ForEachBlock(Visit visit)
{
    const int blockBytes = DxtBlockBytes(BlockAlpha());
    for (int y = 0; y < height; y += 4)
        for (int x = 0; x < width; x += 4)
            visit(memory + size_t(y / 4) * size_t(stride) + size_t(x / 4) * blockBytes,
                  &canvas[size_t(y) * PaddedWidth() + x]);
}

void Image::EncodeAllBlocks()
{
    const int rowLength = PaddedWidth();
    for (int y = 0; y < height; ++y)
    {
        Colour* const row = &canvas[size_t(y) * rowLength];
        std::fill(row + width, row + rowLength, row[width - 1]);
    }
    for (int y = height; y < PaddedHeight(); ++y)
        std::copy_n(&canvas[size_t(height - 1) * rowLength], rowLength, &canvas[size_t(y) * rowLength]);

    ForEachBlock(
        [&](std::byte* block, const Colour* corner)
        {
            PixelBlock pixels;
            for (int row = 0; row < 4; ++row)
                std::copy_n(corner + row * rowLength, 4, &pixels[row * 4]);
            EncodeDxtBlock(pixels, BlockAlpha(), block);
        });
    dataReady = true;
}

void Image::DecodeAllBlocks()
{
    if (layout.format != ImageFormat::Dxt)
        return;
    const int rowLength = PaddedWidth();
    canvas.resize(size_t(rowLength) * PaddedHeight());
    ForEachBlock(
        [&](const std::byte* block, Colour* corner)
        {
            PixelBlock pixels;
            DecodeDxtBlock(block, BlockAlpha(), pixels);
            for (int row = 0; row < 4; ++row)
                std::copy_n(&pixels[row * 4], 4, corner + row * rowLength);
        });
    dataReady = true;
}
