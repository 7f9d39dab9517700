// What an image is, apart from its pixels: as bytes and as text.

#include "core/Format.h"
#include "render/Image.h"

#include <bit>

namespace
{
/// Takes bytes from the end of a list, the last one first.
class BytesFromEnd
{
public:
    explicit BytesFromEnd(std::vector<uint8_t>& bytes) : bytes(bytes) {}

    uint8_t Byte()
    {
        if (bytes.empty())
        {
            complete = false;
            return 0;
        }
        const uint8_t last = bytes.back();
        bytes.pop_back();
        return last;
    }
    int Word()
    {
        uint32_t word = 0;
        for (int i = 0; i < 4; ++i)
            word = word << 8 | Byte();
        return int(word);
    }

    bool complete = true;

private:
    std::vector<uint8_t>& bytes;
};
}

/// The largest value of a channel.
static uint8_t MaskOf(PixelPacking::Channel channel)
{
    return uint8_t((1 << channel.bits) - 1);
}

void Image::Serialize(std::vector<uint8_t>& bytes) const
{
    const PixelPacking& packing = layout.packing;
    if (layout.format == ImageFormat::Dxt)
        bytes.push_back(layout.dxtType);
    else if (layout.format == ImageFormat::Palette)
    {
        const size_t count = palette ? palette->entries.size() : 0;
        bytes.insert(bytes.end(), {1, uint8_t(count)}); // pixels in a byte; 256 entries are written as 0
        for (size_t i = 0; i < count; ++i)
            bytes.insert(bytes.end(), {palette->entries[i].red, palette->entries[i].green,
                                       palette->entries[i].blue, palette->entries[i].alpha});
        bytes.push_back(uint8_t(count));
    }
    else
        bytes.insert(bytes.end(), {packing.bytes, packing.red.shift, packing.green.shift, packing.blue.shift,
                                   packing.alpha.shift, MaskOf(packing.red), MaskOf(packing.green),
                                   MaskOf(packing.blue), MaskOf(packing.alpha)});

    for (const int word : {width, height, stride})
        for (int shift = 0; shift < 32; shift += 8)
            bytes.push_back(uint8_t(word >> shift));
    bytes.push_back(uint8_t(wrapX | wrapY << 1));
}

bool Image::Deserialize(std::vector<uint8_t>& bytes)
{
    BytesFromEnd from(bytes);
    const uint8_t wraps = from.Byte();
    const int newStride = from.Word(), newHeight = from.Word(), newWidth = from.Word();

    if (layout.format == ImageFormat::Dxt)
        layout.dxtType = from.Byte();
    else if (layout.format == ImageFormat::Palette)
    {
        palette = std::make_shared<ImagePalette>();
        const uint8_t count = from.Byte();
        palette->entries.resize(count ? count : 256);
        for (size_t i = palette->entries.size(); i-- > 0;)
        {
            Colour& entry = palette->entries[i];
            entry.alpha = from.Byte();
            entry.blue = from.Byte();
            entry.green = from.Byte();
            entry.red = from.Byte();
        }
        from.Byte(); // the count again
        from.Byte(); // pixels in a byte
    }
    else
    {
        PixelPacking& packing = layout.packing;
        PixelPacking::Channel* const channels[4] = {&packing.alpha, &packing.blue, &packing.green,
                                                    &packing.red};
        for (PixelPacking::Channel* channel : channels)
            channel->bits = uint8_t(std::bit_width(from.Byte()));
        for (PixelPacking::Channel* channel : channels)
            channel->shift = from.Byte() & 31;
        packing.bytes = from.Byte();
    }

    // Sizes beyond those of any texture come from damaged bytes.
    constexpr int largest = 1 << 16;
    const bool dxt = layout.format == ImageFormat::Dxt;
    const bool valid = from.complete && newWidth >= 0 && newWidth <= largest && newHeight >= 0 &&
                       newHeight <= largest && newStride >= RowBytes(newWidth) && newStride <= 4 * largest &&
                       (dxt ? layout.dxtType >= 1 && layout.dxtType <= 5
                            : layout.packing.bytes >= 1 && layout.packing.bytes <= 4);
    if (!valid)
        return false;
    wrapX = wraps & 1;
    wrapY = wraps & 2;
    Create(newWidth, newHeight, newStride);
    return true;
}

void Image::DumpMembers(const std::function<void(const char*)>& print, bool newLine) const
{
    const auto line = [&](const char* format, const auto&... values)
    {
        print(FormatText(format, values...).c_str());
        if (newLine)
            print("\n");
    };
    const auto address = [](const void* pointer) { return reinterpret_cast<uintptr_t>(pointer); };
    const bool own = ownMemory != nullptr;

    line("Image members:");
    line("\tmWidth = %d  mHeight = %d  mStride = %d  mWrap{X|Y} = {%d|%d}", width, height, stride, wrapX,
         wrapY);
    if (layout.format == ImageFormat::Dxt)
    {
        line("Image_DXTn members:");
        line("\tmType = %d    mAlphaMode = %d    mPremult = %d", layout.dxtType, int(BlockAlpha()),
             layout.Premultiplied());
        line("\tmCanvas = %p    mDXTn = %p", address(canvas.data()), address(memory));
        line("\tmDXTnAllocated = %d    mDXTnSize = %d    mDXTnReady = %d", own, size, dataReady);
        return;
    }
    const bool paletted = layout.format == ImageFormat::Palette;
    line(paletted ? "Image_PAL members:" : "Image_RGBA members:");
    line(paletted ? "\tmCanvas = %p    mCanvasAllocated = %d" : "\tmCanvas = %p  mCanvasAllocated = %d",
         address(memory), own);
    if (paletted)
    {
        line("\tmCanvasSize = %d    mStride = %d    mPixelsPerByte = %d", size, stride, 1);
        line("\tmPal = %p", address(palette.get()));
        return;
    }
    const PixelPacking& packing = layout.packing;
    line("\tmCanvasSize = %d    mStride = %d    mBytesPerPixel = %d", size, stride, packing.bytes);
    line("\trgba shifts&masks: % 2d % 2d % 2d % 2d  0x%02x 0x%02x 0x%02x 0x%02x", packing.red.shift,
         packing.green.shift, packing.blue.shift, packing.alpha.shift, MaskOf(packing.red),
         MaskOf(packing.green), MaskOf(packing.blue), MaskOf(packing.alpha));
}
