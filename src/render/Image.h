#pragma once
// Pictures in main memory, in any of the pixel layouts that textures have.
//
//     Image image(TEX_DXT5);
//     image.Create(64, 32);
//     image.SetPixel(x, y, {255, 0, 0, 128});
//     write(image.GetData());                      // compressed here, when it is asked for

#include "core/Colour.h"
#include "render/BlockCoding.h"
#include "render/DisplaySettings.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

/// Up to 256 colours that images share.
struct ImagePalette
{
    enum Match
    {
        MatchOpaque = 1,      ///< an opaque pixel never becomes a translucent one
        MatchInvisible = 2,   ///< an invisible pixel stays invisible
        MatchByVisibility = 4 ///< colour counts less the less there is to see of it
    };

    std::vector<Colour> entries;
    int matchFlags = MatchOpaque | MatchInvisible | MatchByVisibility;

    /// Zero beyond the end.
    Colour operator[](size_t index) const
    {
        return index < entries.size() ? entries[index] : Colour{0, 0, 0, 0};
    }
    /// The first of equally near ones.
    int FindNearest(const Colour& colour) const;
};

/// Where the channels lie in the number that a pixel is stored as.
struct PixelPacking
{
    struct Channel
    {
        uint8_t shift = 0, bits = 0; ///< 0 bits: not stored, reads 255
    };
    uint8_t bytes = 0;
    Channel red, green, blue, alpha;

    /// Cuts off the lower bits of each channel.
    uint32_t EncodePixel(const Colour& colour) const;
    Colour DecodePixel(uint32_t value) const;
};

enum class ImageFormat : uint8_t
{
    None,
    Palette, ///< a byte for each pixel, the number of its colour
    Packed,
    Dxt
};

struct ImageLayout
{
    ImageFormat format = ImageFormat::None;
    PixelPacking packing; ///< Packed
    uint8_t dxtType = 0;  ///< Dxt: 1 to 5

    /// Whether the stored colours are multiplied by alpha.
    constexpr bool Premultiplied() const { return dxtType == 2 || dxtType == 4; }
};

class Image
{
public:
    /// Without memory yet. A type that no picture has (none, YUY2) gives an image without a format.
    explicit Image(TEXTURE_TYPE type);
    explicit Image(const ImageLayout& layout) : layout(layout) {}

    /// Takes memory of its own, or somebody else's that lives longer. `stride` counts bytes from one row of
    /// pixels, or of blocks, to the next; 0: without gaps.
    void Create(int newWidth, int newHeight, int newStride = 0, std::byte* newMemory = nullptr);

    const ImageLayout& Layout() const { return layout; }
    int Width() const { return width; }
    int Height() const { return height; }
    int Stride() const { return stride; }

    Colour GetPixel(int x, int y) const;
    void SetPixel(int x, int y, const Colour& colour) { WriteRow(x, y, {&colour, 1}); }
    /// Beyond an edge: from the other side when the image wraps there, else the nearest pixel.
    Colour GetPixelWrapped(int x, int y) const
    {
        return GetPixel(Wrap(x, width, wrapX), Wrap(y, height, wrapY));
    }
    static int Wrap(int place, int size, bool wraps)
    {
        if (place >= 0 && place < size)
            return place;
        return wraps ? (place % size + size) % size : place < 0 ? 0 : size - 1;
    }
    // Runs of pixels inside a row, which is faster
    void ReadRow(int x, int y, std::span<Colour> pixels) const;
    void WriteRow(int x, int y, std::span<const Colour> pixels);

    /// The pixels as they are stored; blocks are encoded first when pixels have changed.
    std::span<std::byte> GetData();
    /// The same without encoding anything.
    std::span<const std::byte> StoredData() const { return {memory, size}; }
    /// Whether the blocks agree with the pixels. True for formats without blocks.
    bool IsDataReady() const { return dataReady; }
    /// Takes the pixels from blocks that were written to GetData().
    void DecodeAllBlocks();

    // The layout and the size, without the pixels, as a few bytes at the end of a list. Reading them takes
    // them off the list and needs an image of the same format; false: the bytes make no sense.
    void Serialize(std::vector<uint8_t>& bytes) const;
    bool Deserialize(std::vector<uint8_t>& bytes);
    /// Prints every member, a line at a time.
    void DumpMembers(const std::function<void(const char*)>& print, bool newLine) const;

    bool wrapX = false, wrapY = false;
    std::shared_ptr<ImagePalette> palette; ///< Palette only

private:
    DxtAlpha BlockAlpha() const { return DxtAlpha(layout.dxtType / 2); }
    /// From one row to the next when there are no gaps.
    int RowBytes(int rowWidth) const;
    int PaddedWidth() const { return (width + 3) & ~3; }
    int PaddedHeight() const { return (height + 3) & ~3; }
    void EncodeAllBlocks();
    template <class Visit>
    void ForEachBlock(Visit visit);

    ImageLayout layout;
    int width = 0, height = 0, stride = 0;
    std::unique_ptr<std::byte[]> ownMemory;
    std::byte* memory = nullptr;
    size_t size = 0;
    std::vector<Colour> canvas; ///< Dxt: the pixels, filled up to whole blocks; empty until they are needed
    bool dataReady = true;
};
