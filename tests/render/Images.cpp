// Pictures in main memory: packing, palettes, compressed blocks and filters,
// against values worked out by hand.

#include "core/Random.h"
#include "render/Filters.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstring>
#include <string>

static std::string Hex(std::span<const std::byte> bytes)
{
    std::string text;
    for (const std::byte byte : bytes)
    {
        text += "0123456789ABCDEF"[int(byte) >> 4];
        text += "0123456789ABCDEF"[int(byte) & 15];
    }
    return text;
}

static Image MakeImage(TEXTURE_TYPE type, int width, int height, const std::vector<Colour>& pixels)
{
    Image image(type);
    image.Create(width, height);
    for (int y = 0; y < height; ++y)
        image.WriteRow(0, y, std::span(pixels).subspan(size_t(y) * width, width));
    return image;
}

/// One shade a pixel.
static Image MakeGrey(int width, int height, const std::vector<int>& shades)
{
    std::vector<Colour> pixels;
    for (const int shade : shades)
        pixels.push_back({uint8_t(shade), uint8_t(shade), uint8_t(shade)});
    return MakeImage(TEX_RGBA32, width, height, pixels);
}
static std::vector<int> Shades(const Image& image)
{
    std::vector<int> shades;
    for (int y = 0; y < image.Height(); ++y)
        for (int x = 0; x < image.Width(); ++x)
            shades.push_back(image.GetPixel(x, y).red);
    return shades;
}

TEST(Images, EveryLayoutCutsItsChannelsAndReadsBackWhatItHolds)
{
    const struct
    {
        TEXTURE_TYPE type;
        Colour colour;
        const char* stored;
        Colour read;
    } cases[] = {
        {TEX_ALPHA, {1, 2, 3, 77}, "4D", {255, 255, 255, 77}},
        {TEX_RGB16, {255, 255, 255, 0}, "FFFF", {255, 255, 255, 255}},
        {TEX_RGB16, {100, 150, 200, 9}, "B964", {98, 149, 205, 255}}, // 12, 37, 25 of 31, 63, 31
        {TEX_RGB24, {1, 2, 3, 4}, "030201", {1, 2, 3, 255}},
        {TEX_RGB32, {1, 2, 3, 4}, "03020100", {1, 2, 3, 255}},
        {TEX_RGBA4444, {16, 47, 255, 128}, "2F81", {17, 34, 255, 136}},
        {TEX_RGBA16, {0, 0, 0, 127}, "0000", {0, 0, 0, 0}},
        {TEX_RGBA16, {0, 0, 8, 128}, "0180", {0, 0, 8, 255}},
        {TEX_RGBA32, {1, 2, 3, 4}, "03020104", {1, 2, 3, 4}},
    };
    for (const auto& c : cases)
    {
        Image image(c.type);
        image.Create(1, 1);
        image.SetPixel(0, 0, c.colour);
        EXPECT_EQ(Hex(image.GetData()), c.stored) << c.type;
        EXPECT_EQ(image.GetPixel(0, 0), c.read) << c.type;
    }
    EXPECT_EQ(Image(TEX_YUY2).Layout().format, ImageFormat::None);
}

TEST(Images, EdgesWrapOrHold)
{
    Image image = MakeGrey(3, 2, {10, 20, 30, 40, 50, 60});
    EXPECT_EQ(image.GetPixelWrapped(-1, 0).red, 10);
    EXPECT_EQ(image.GetPixelWrapped(6, 5).red, 60);
    image.wrapX = true;
    EXPECT_EQ(image.GetPixelWrapped(-1, 0).red, 30);
    EXPECT_EQ(image.GetPixelWrapped(-4, 9).red, 60);
    EXPECT_EQ(image.GetPixelWrapped(7, -3).red, 20);
}

TEST(Images, PaletteKeepsOpaqueAndInvisiblePixelsApart)
{
    ImagePalette palette{{{200, 0, 0, 128}, {0, 0, 0, 0}, {100, 0, 0, 255}, {0, 0, 0, 0}, {100, 0, 0, 255}}};
    EXPECT_EQ(palette.FindNearest({200, 0, 0, 255}), 2); // the exact colour is translucent
    EXPECT_EQ(palette.FindNearest({200, 0, 0, 0}), 1);
    EXPECT_EQ(palette.FindNearest({190, 0, 0, 120}), 0);
    palette.matchFlags = 0;
    EXPECT_EQ(palette.FindNearest({200, 0, 0, 255}), 0); // 127 x 127 against 16 x 100 x 100
    EXPECT_EQ(palette[9], (Colour{0, 0, 0, 0}));
}

TEST(Images, PremultipliedColoursLoseTheirFractions)
{
    Image image(ImageLayout{ImageFormat::Dxt, {}, 2});
    image.Create(4, 4);
    image.SetPixel(1, 1, {200, 100, 50, 128});
    EXPECT_EQ(image.GetPixel(1, 1), (Colour{199, 99, 49, 128})); // stored as 100, 50, 25
}

TEST(Images, DescriptionIsTakenBackFromTheEnd)
{
    Image image(TEX_RGB16);
    image.Create(64, 32);
    image.wrapX = true;
    std::vector<uint8_t> bytes = {0xEE};
    image.Serialize(bytes);
    const std::vector<uint8_t> expected = {0xEE, 2, 11, 5, 0, 0, 0x1F, 0x3F, 0x1F, 0, 64, 0,
                                           0,    0, 32, 0, 0, 0, 128,  0,    0,    0, 1};
    EXPECT_EQ(bytes, expected);

    std::string printed;
    image.DumpMembers([&](const char* text) { printed += text; }, true);
    EXPECT_NE(printed.find("\tmWidth = 64  mHeight = 32  mStride = 128  mWrap{X|Y} = {1|0}\n"),
              std::string::npos);
    EXPECT_NE(printed.find("masks:  11  5  0  0  0x1f 0x3f 0x1f 0x00\n"), std::string::npos) << printed;

    Image paletted(TEX_PAL);
    paletted.palette = std::make_shared<ImagePalette>();
    paletted.palette->entries.assign(256, {1, 2, 3, 4});
    paletted.Create(5, 3);
    paletted.Serialize(bytes);

    Image second(TEX_PAL), first(TEX_RGBA32);
    ASSERT_TRUE(second.Deserialize(bytes));
    EXPECT_EQ(second.palette->entries, paletted.palette->entries);
    EXPECT_EQ(second.Width(), 5);
    ASSERT_TRUE(first.Deserialize(bytes));
    EXPECT_EQ(first.Stride(), 128);
    EXPECT_TRUE(first.wrapX && !first.wrapY);
    EXPECT_EQ(first.Layout().packing.EncodePixel({255, 255, 255}), 0xFFFFu);
    EXPECT_EQ(bytes.size(), 1u);
    EXPECT_FALSE(first.Deserialize(bytes));
}

// Compressed blocks

static std::string Encode(const PixelBlock& pixels, DxtAlpha alpha)
{
    std::byte block[16];
    EncodeDxtBlock(pixels, alpha, block);
    return Hex({block, size_t(DxtBlockBytes(alpha))});
}

TEST(Blocks, KnownBlocks)
{
    PixelBlock one;
    one.fill({255, 0, 0});
    EXPECT_EQ(Encode(one, DxtAlpha::OneBit), "00F8FFF700000000"); // the second word is one lower
    one.fill({0, 0, 0});
    EXPECT_EQ(Encode(one, DxtAlpha::OneBit), "0100000000000000"); // the first is raised, as 0 has none below

    PixelBlock hole;
    hole.fill({255, 0, 0});
    hole[5].alpha = 128;
    EXPECT_EQ(Encode(hole, DxtAlpha::OneBit), "00F8FFF700000000");
    hole[5].alpha = 127; // three colours, the smaller word first, and "nothing" for pixel 5
    EXPECT_EQ(Encode(hole, DxtAlpha::OneBit), "FFF700F8000C0000");

    // Opaque: the ends 0 and 1 give 255 as their last colour.
    EXPECT_EQ(Encode(one, DxtAlpha::Interpolated).substr(0, 16), "0001FFFFFFFFFFFF");
    for (Colour& pixel : one)
        pixel.alpha = 100;
    one[0].alpha = 0; // the only one that is not at the first end
    EXPECT_EQ(Encode(one, DxtAlpha::Interpolated).substr(0, 16), "6465060000000000");
    one[1].alpha = 0xFF;
    EXPECT_EQ(Encode(one, DxtAlpha::Explicit).substr(0, 16), "F066666666666666");
}

TEST(Blocks, TiedAlphasTakeTheFirstOrTheHighestIndex)
{
    const auto palette = BuildDxtAlphaPalette(14, 0); // 14 0 12 10 8 6 4 2
    EXPECT_EQ(palette, (std::array<uint8_t, 8>{14, 0, 12, 10, 8, 6, 4, 2}));
    EXPECT_EQ(NearestDxtAlpha(13, palette), 0); // 14 or 12
    EXPECT_EQ(NearestDxtAlpha(7, palette), 5);  // 8 or 6
    EXPECT_EQ(NearestDxtAlpha(1, palette), 7);  // 0 or 2
    EXPECT_EQ(BuildDxtAlphaPalette(0, 100), (std::array<uint8_t, 8>{0, 100, 20, 40, 60, 80, 0, 255}));
}

/// The colour search as it would be written without any care for speed.
static std::string EncodeSlowly(const PixelBlock& pixels, bool transparent)
{
    uint32_t best = UINT_MAX;
    std::byte block[8]{};
    for (int i = 0; i < 15; ++i)
        for (int j = 15; j > i; --j)
        {
            int ends[2][3] = {{pixels[i].red & 0xF8, pixels[i].green & 0xFC, pixels[i].blue & 0xF8},
                              {pixels[j].red & 0xF8, pixels[j].green & 0xFC, pixels[j].blue & 0xF8}};
            int words[2];
            for (int k = 0; k < 2; ++k)
                words[k] = ends[k][0] >> 3 << 11 | ends[k][1] >> 2 << 5 | ends[k][2] >> 3;
            if (words[0] == words[1])
                words[1] ? --words[1] : ++words[0];
            if (transparent ? words[0] > words[1] : words[0] < words[1])
            {
                std::swap(words[0], words[1]);
                std::swap(ends[0], ends[1]);
            }
            uint32_t error = 0, indices = 0;
            for (int p = 0; p < 16; ++p)
            {
                if (transparent && pixels[p].alpha < 128)
                {
                    indices |= 3u << 2 * p;
                    continue;
                }
                const int shares[4] = {0, transparent ? 6 : 6, transparent ? 3 : 2,
                                       4}; // of the second end, in 6
                int nearest = INT_MAX, index = 0;
                for (int k = 0; k < (transparent ? 3 : 4); ++k)
                {
                    const int channels[3] = {pixels[p].red, pixels[p].green, pixels[p].blue};
                    int distance = 0;
                    for (int c = 0; c < 3; ++c)
                    {
                        const int mixed = (ends[0][c] * (6 - shares[k]) + ends[1][c] * shares[k]) / 6;
                        distance += (channels[c] - mixed) * (channels[c] - mixed);
                    }
                    if (distance < nearest)
                    {
                        nearest = distance;
                        index = k;
                    }
                }
                indices |= uint32_t(index) << 2 * p;
                error += uint32_t(nearest) * pixels[p].alpha;
            }
            if (error < best)
            {
                best = error;
                const uint16_t stored[2] = {uint16_t(words[0]), uint16_t(words[1])};
                std::memcpy(block, stored, 4);
                std::memcpy(block + 4, &indices, 4);
            }
        }
    return Hex(block);
}

TEST(Blocks, TheSearchFindsTheFirstOfTheBestPairs)
{
    uint64_t state = 1;
    const auto random = [&](int limit) { return NextRandom(state) % limit; };
    for (int round = 0; round < 2000; ++round)
    {
        // From nearly flat to wild, grey to coloured, so that ties and bounds are met in every way.
        const int base = random(200), range = 1 << random(8), tint = 1 << random(6);
        PixelBlock pixels;
        for (Colour& pixel : pixels)
        {
            const int shade = base + random(range);
            const auto channel = [&] { return uint8_t(std::min(shade + random(tint), 255)); };
            pixel = {channel(), channel(), channel(), uint8_t(round % 2 ? 255 : random(256))};
        }
        for (const bool transparent : {false, true})
        {
            std::byte block[8];
            CompressDxtColourBlock(pixels, transparent, block);
            ASSERT_EQ(Hex(block), EncodeSlowly(pixels, transparent)) << "round " << round;
        }
    }
}

TEST(Blocks, ImagesRepeatTheirEdgesUpToWholeBlocks)
{
    // Red, and blue in the last column and row: the filled-up part of the second block is blue as well.
    Image image(TEX_DXT1);
    image.Create(5, 3);
    EXPECT_EQ(image.GetData().size(), 16u);
    for (int y = 0; y < 3; ++y)
        for (int x = 0; x < 5; ++x)
            image.SetPixel(x, y, x == 4 || y == 2 ? Colour{0, 0, 255} : Colour{255, 0, 0});
    EXPECT_EQ(Hex(image.GetData()), "00F81F0000005555"
                                    "1F001E0000000000");
    image.DecodeAllBlocks();
    EXPECT_EQ(image.GetPixel(3, 1), (Colour{255, 0, 0}));
    EXPECT_EQ(image.GetPixel(4, 2), (Colour{0, 0, 255}));
}

// Filters

TEST(Filters, ResizeByHand)
{
    using Shade = std::vector<int>;
    const auto resize = [](auto filter, const Image& from, int width, int height)
    {
        Image to(TEX_RGBA32);
        to.Create(width, height);
        filter(to, WholeOf(to), from, WholeOf(from));
        return Shades(to);
    };
    const auto box = [](auto&&... areas) { Filter_Box(areas...); };
    const auto bartlett = [](auto&&... areas) { Filter_Bartlett(areas...); };

    const Image row = MakeGrey(6, 1, {0, 10, 20, 30, 40, 50});
    EXPECT_EQ(resize(Filter_None, row, 4, 1), (Shade{0, 10, 30, 40})); // 0, 1.5, 3 and 4.5, cut
    EXPECT_EQ(resize(box, row, 12, 1), (Shade{0, 0, 10, 10, 20, 20, 30, 30, 40, 40, 50, 50}));

    // Weights 4, 2 and 1 around pixels 0 and 2; what lies outside does not count.
    const Image square = MakeGrey(4, 4, {0, 0, 0, 0, 0, 90, 0, 0, 0, 0, 160, 0, 0, 0, 0, 0});
    EXPECT_EQ(resize(box, square, 2, 2), (Shade{10, 7, 7, 45})); // 90/9, 90/12, 90/12, (90 + 640)/16
    Image wrapped = MakeGrey(4, 4, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 160});
    wrapped.wrapX = wrapped.wrapY = true;
    EXPECT_EQ(resize(box, wrapped, 2, 2), (Shade{10, 10, 10, 10}));

    // (left + 2 x centre + right) / 4 around pixels 0, 2 and 4, the edge repeated.
    EXPECT_EQ(resize(bartlett, row, 3, 1), (Shade{2, 20, 40}));
    // Twice: 8 -> 4 -> 2 gives 2, 20, 40, 60, then (2 + 4 + 20) / 4 and (20 + 80 + 60) / 4.
    const Image longer = MakeGrey(8, 1, {0, 10, 20, 30, 40, 50, 60, 70});
    EXPECT_EQ(resize(bartlett, longer, 2, 1), (Shade{6, 40}));
    EXPECT_EQ(resize(bartlett, square, 2, 2), (Shade{5, 5, 5, 45}));

    // 256 e^(-5/4) = 73 on each side, 256 e^-5 = 1 farther out.
    const Image spike = MakeGrey(4, 1, {0, 0, 200, 0});
    EXPECT_EQ(resize([](auto&&... areas) { Filter_Gauss(areas..., 5, 1); }, spike, 2, 1), (Shade{0, 127}));
}

TEST(Filters, LargeSourcesDoNotOverflowTheWeights)
{
    Image from(TEX_ALPHA), to(TEX_ALPHA);
    from.Create(4096, 4096);
    std::memset(from.GetData().data(), 200, from.GetData().size());
    to.Create(32, 32);
    Filter_Box(to, WholeOf(to), from, WholeOf(from));
    EXPECT_EQ(to.GetPixel(0, 0).alpha, 200);
}

TEST(Filters, ClampedEdgesOfOneColourStay)
{
    // The left column is invisible in several colours, the others are bright.
    std::vector<Colour> pixels(64, {250, 250, 250, 255});
    for (int y = 0; y < 8; ++y)
        pixels[size_t(y) * 8] = {uint8_t(y * 9), 0, 0, 0};
    const Image from = MakeImage(TEX_RGBA32, 8, 8, pixels);
    for (const ClampedFilter method : {ClampedFilter::Bartlett, ClampedFilter::Box})
    {
        Image to(TEX_RGBA32);
        to.Create(4, 4);
        Filter_Clamped(to, from, method);
        for (int y = 0; y < 4; ++y)
        {
            EXPECT_EQ(to.GetPixel(0, y).alpha, 0);
            EXPECT_EQ(to.GetPixel(3, y).alpha, 255);
        }
    }
}

TEST(Filters, BlocksKeepTheirColours)
{
    Image from(TEX_DXT1);
    from.Create(8, 4);
    // Four colours, and three with the last pixel missing.
    const uint8_t blocks[16] = {0x00, 0xF8, 0x1F, 0x00, 0xE4, 0, 0, 0,
                                0x1F, 0x00, 0x00, 0xF8, 0x04, 0, 0, 0xC0};
    std::memcpy(from.GetData().data(), blocks, 16);

    Image dxt5(TEX_DXT5), dxt3(ImageLayout{ImageFormat::Dxt, {}, 3});
    for (Image* to : {&dxt5, &dxt3})
    {
        to->Create(8, 4);
        Filter_DXTn(*to, WholeOf(*to), from, WholeOf(from));
    }
    EXPECT_EQ(Hex(dxt5.GetData()), "FF00000000000000"
                                   "00F81F00E4000000"
                                   "FF00000000000020"
                                   "00F81F0051555595");
    EXPECT_EQ(Hex(dxt3.GetData()).substr(32), "FFFFFFFFFFFFFF0F"
                                              "00F81F0051555595");
    for (Image* image : {&from, &dxt5})
        image->DecodeAllBlocks();
    for (int x = 0; x < 5; ++x)
        EXPECT_EQ(dxt5.GetPixel(x, 0), from.GetPixel(x, 0));
    EXPECT_EQ(dxt5.GetPixel(7, 3).alpha, 0);
}
