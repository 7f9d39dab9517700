#include "render/BlockCoding.h"

#include "render/VectorCode.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cmath>
#include <utility>

// The loops over the 16 pixels of a block become vector code; this gives them the wider vectors of newer
// processors. It is all whole numbers where the result depends on it.
#define VECTOR_CODE ALSO_FOR("avx2")
#define PART_OF_VECTOR_CODE [[gnu::always_inline]] inline

static void StoreWord(std::byte* place, int word)
{
    place[0] = std::byte(word);
    place[1] = std::byte(word >> 8);
}
static int LoadWord(const std::byte* place)
{
    return int(place[0]) | int(place[1]) << 8;
}

// Colours

namespace
{
struct Rgb
{
    int red, green, blue;
};

/// A block's pixels, channel by channel.
struct Planes
{
    alignas(64) int red[16], green[16], blue[16];
    alignas(64) int weight[16]; ///< of a pixel's error: its alpha, or 0 for one that is left out
};
}

PART_OF_VECTOR_CODE static int PackRgb565(const Rgb& colour)
{
    return colour.red >> 3 << 11 | colour.green >> 2 << 5 | colour.blue >> 3;
}

/// The two end colours and what lies between them. With three colours the last one stands for "nothing"; here
/// it repeats the third, which is never worse.
PART_OF_VECTOR_CODE static std::array<Rgb, 4> MakePalette(const Rgb& a, const Rgb& b, bool threeColours)
{
    if (threeColours)
    {
        const Rgb middle{(a.red + b.red) / 2, (a.green + b.green) / 2, (a.blue + b.blue) / 2};
        return {a, b, middle, middle};
    }
    return {a, b, Rgb{(2 * a.red + b.red) / 3, (2 * a.green + b.green) / 3, (2 * a.blue + b.blue) / 3},
            Rgb{(a.red + 2 * b.red) / 3, (a.green + 2 * b.green) / 3, (a.blue + 2 * b.blue) / 3}};
}

PART_OF_VECTOR_CODE static int SquaredDistance(const Planes& pixels, int i, const Rgb& colour)
{
    const int red = pixels.red[i] - colour.red, green = pixels.green[i] - colour.green,
              blue = pixels.blue[i] - colour.blue;
    return red * red + green * green + blue * blue;
}

/// The error that a palette leaves: each pixel's squared distance to the nearest colour times its weight.
PART_OF_VECTOR_CODE static int PaletteError(const Planes& pixels, const std::array<Rgb, 4>& palette)
{
    int sum = 0;
    for (int i = 0; i < 16; ++i)
    {
        const int a = SquaredDistance(pixels, i, palette[0]), b = SquaredDistance(pixels, i, palette[1]);
        const int c = SquaredDistance(pixels, i, palette[2]), d = SquaredDistance(pixels, i, palette[3]);
        const int ends = a < b ? a : b, inner = c < d ? c : d;
        sum += (ends < inner ? ends : inner) * pixels.weight[i];
    }
    return sum;
}

namespace
{
/// The pixels as end colours, at the precision at which those are stored.
struct Ends
{
    alignas(64) int red[16], green[16], blue[16];
    alignas(64) int first[16], last[16]; ///< pixels that have the same end colour
    /// Places along the block's longest axis, and the least error
    /// that pixels beyond an end on either side must leave.
    alignas(64) float place[16], below[16], above[16];
    int order[16]; ///< one pixel for each different end colour, by place
    int count;     ///< of different end colours
};
}

/// Pixels along the line from the mean colour to the one farthest from it.
PART_OF_VECTOR_CODE static void PlaceOnAxis(const Planes& pixels, Ends& ends, float (&places)[16])
{
    int red = 0, green = 0, blue = 0;
    for (int i = 0; i < 16; ++i)
    {
        red += pixels.red[i];
        green += pixels.green[i];
        blue += pixels.blue[i];
    }
    const Rgb mean{red / 16, green / 16, blue / 16};
    int farthest = 0; // distance and number in one
    for (int i = 0; i < 16; ++i)
    {
        const int candidate = SquaredDistance(pixels, i, mean) * 16 + i;
        farthest = candidate > farthest ? candidate : farthest;
    }
    const int far = farthest % 16;
    const float length = std::sqrt(float(farthest / 16)), scale = length > 0 ? 1 / length : 0;
    const float x = float(pixels.red[far] - mean.red) * scale;
    const float y = float(pixels.green[far] - mean.green) * scale;
    const float z = float(pixels.blue[far] - mean.blue) * scale;
    for (int i = 0; i < 16; ++i)
    {
        places[i] = float(pixels.red[i]) * x + float(pixels.green[i]) * y + float(pixels.blue[i]) * z;
        ends.place[i] = float(ends.red[i]) * x + float(ends.green[i]) * y + float(ends.blue[i]) * z;
    }
}

PART_OF_VECTOR_CODE static void PrepareEnds(const Planes& pixels, Ends& ends)
{
    alignas(64) int colour[16], key[16], rank[16];
    for (int i = 0; i < 16; ++i)
    {
        ends.red[i] = pixels.red[i] & 0xF8;
        ends.green[i] = pixels.green[i] & 0xFC;
        ends.blue[i] = pixels.blue[i] & 0xF8;
        colour[i] = ends.red[i] << 16 | ends.green[i] << 8 | ends.blue[i];
        ends.first[i] = ends.last[i] = i;
        ends.below[i] = ends.above[i] = 0;
        rank[i] = 0;
    }
    for (int other = 15; other >= 0; --other)
        for (int i = 0; i < 16; ++i)
            ends.first[i] = colour[i] == colour[other] ? other : ends.first[i];
    for (int other = 0; other < 16; ++other)
        for (int i = 0; i < 16; ++i)
            ends.last[i] = colour[i] == colour[other] ? other : ends.last[i];

    // A pixel beyond both ends is at least as far from the palette as from the nearer end. Dropped fractions
    // shift a mixture by up to 1.16, and the order below is exact to 1/16: 1.25 allows for both. The factor,
    // a quarter for the doubled distance, is a little low so that rounding never makes the bound too high.
    alignas(64) float places[16];
    PlaceOnAxis(pixels, ends, places);
    for (int other = 0; other < 16; ++other)
    {
        const float weight = float(pixels.weight[other]) * 0.2497f;
        const float lower = places[other] + 1.25f, upper = places[other] - 1.25f;
        for (int i = 0; i < 16; ++i)
        {
            const float low = ends.place[i] - lower, high = upper - ends.place[i];
            const float doubleLow = low + std::fabs(low), doubleHigh = high + std::fabs(high);
            ends.below[i] += doubleLow * doubleLow * weight;
            ends.above[i] += doubleHigh * doubleHigh * weight;
        }
    }

    for (int i = 0; i < 16; ++i)
        key[i] = (ends.first[i] == i ? int(ends.place[i] * 16) : 1 << 24) * 16 + i;
    for (int other = 0; other < 16; ++other)
        for (int i = 0; i < 16; ++i)
            rank[i] += key[other] < key[i];
    ends.count = 0;
    for (int i = 0; i < 16; ++i)
    {
        ends.order[rank[i]] = i;
        ends.count += ends.first[i] == i;
    }
}

/// The pair of pixels whose colours make the best ends. Of equally good pairs the one with the lowest first
/// pixel wins, then the one with the highest second pixel.
VECTOR_CODE static std::array<int, 2> FindBestPair(const Planes& pixels, bool threeColours)
{
    Ends ends;
    PrepareEnds(pixels, ends);
    const auto colourOf = [&](int i) { return Rgb{ends.red[i], ends.green[i], ends.blue[i]}; };

    int best = INT_MAX, bestPair = INT_MAX;
    for (int low = 0; low < ends.count; ++low)
        for (int high = ends.count - 1; high >= low; --high)
        {
            const int a = ends.order[low], b = ends.order[high];
            if (ends.below[a] + ends.above[b] > float(best))
                break;
            // Equal pairs count as the first of them.
            const int first = std::min(a, b), second = ends.last[first == a ? b : a];
            if (first == second)
                continue;
            const int error = PaletteError(pixels, MakePalette(colourOf(a), colourOf(b), threeColours));
            const int pair = first * 16 + 15 - second;
            if (error < best || (error == best && pair < bestPair))
            {
                best = error;
                bestPair = pair;
            }
        }
    return {bestPair / 16, 15 - bestPair % 16};
}

/// Two bits for each pixel: the nearest colour, of equal ones the first.
VECTOR_CODE static uint32_t FindIndices(const Planes& pixels, const std::array<Rgb, 4>& palette,
                                        const uint32_t (&leftOut)[16])
{
    uint32_t bits = 0;
    for (int i = 0; i < 16; ++i)
    {
        const int a = SquaredDistance(pixels, i, palette[0]) * 4,
                  b = SquaredDistance(pixels, i, palette[1]) * 4 + 1,
                  c = SquaredDistance(pixels, i, palette[2]) * 4 + 2,
                  d = SquaredDistance(pixels, i, palette[3]) * 4 + 3;
        const int ends = a < b ? a : b, inner = c < d ? c : d;
        const int nearest = ends < inner ? ends : inner;
        bits |= ((uint32_t(nearest) & 3) | leftOut[i]) << 2 * i;
    }
    return bits;
}

void CompressDxtColourBlock(const PixelBlock& block, bool transparent, std::byte* out)
{
    Planes pixels;
    uint32_t leftOut[16];
    const int lowestAlpha = transparent ? 128 : 0;
    for (int i = 0; i < 16; ++i)
    {
        pixels.red[i] = block[i].red;
        pixels.green[i] = block[i].green;
        pixels.blue[i] = block[i].blue;
        leftOut[i] = block[i].alpha < lowestAlpha ? 3 : 0;
        pixels.weight[i] = leftOut[i] ? 0 : block[i].alpha;
    }

    // Any pair is the best one of a block that has a single colour.
    const bool isPlain =
        std::all_of(block.begin(), block.end(), [&](const Colour& c) { return c == block[0]; });
    const auto [first, second] = isPlain ? std::array{0, 0} : FindBestPair(pixels, transparent);
    const auto endColour = [&](const Colour& c) { return Rgb{c.red & 0xF8, c.green & 0xFC, c.blue & 0xF8}; };
    Rgb a = endColour(block[first]), b = endColour(block[second]);
    int wordA = PackRgb565(a), wordB = PackRgb565(b);
    if (wordA == wordB)
        wordB > 0 ? --wordB : ++wordA;
    // The order of the words says how many colours there are.
    if (transparent ? wordA > wordB : wordA < wordB)
    {
        std::swap(wordA, wordB);
        std::swap(a, b);
    }
    StoreWord(out, wordA);
    StoreWord(out + 2, wordB);
    const uint32_t indices = FindIndices(pixels, MakePalette(a, b, transparent), leftOut);
    StoreWord(out + 4, int(indices & 0xFFFF));
    StoreWord(out + 6, int(indices >> 16));
}

static void DecodeColourBlock(const std::byte* block, bool mayBeTransparent, PixelBlock& pixels)
{
    const int words[2] = {LoadWord(block), LoadWord(block + 2)};
    const auto unpack = [](int word) {
        return Rgb{(word >> 11) * 255 / 31, (word >> 5 & 63) * 255 / 63, (word & 31) * 255 / 31};
    };
    const bool threeColours = mayBeTransparent && words[0] <= words[1];
    const std::array<Rgb, 4> mixed = MakePalette(unpack(words[0]), unpack(words[1]), threeColours);

    Colour palette[4];
    for (int i = 0; i < 4; ++i)
        palette[i] = {uint8_t(mixed[i].red), uint8_t(mixed[i].green), uint8_t(mixed[i].blue)};
    if (threeColours)
        palette[3] = {0, 0, 0, 0};
    for (int i = 0; i < 16; ++i)
        pixels[i] = palette[int(block[4 + i / 4]) >> i % 4 * 2 & 3];
}

// Alpha

std::array<uint8_t, 8> BuildDxtAlphaPalette(uint8_t first, uint8_t second)
{
    std::array<uint8_t, 8> palette{first, second, 0, 0, 0, 0, 0, 255};
    const int steps = first > second ? 7 : 5;
    for (int i = 1; i < steps; ++i)
        palette[i + 1] = uint8_t(((steps - i) * first + i * second) / steps);
    return palette;
}

int NearestDxtAlpha(uint8_t alpha, const std::array<uint8_t, 8>& palette)
{
    int nearest = INT_MAX; // distance and order in one; the order is 0, 7, 6 ... 1
    for (int i = 0; i < 8; ++i)
        nearest = std::min(nearest, std::abs(alpha - palette[i]) * 8 + (8 - i) % 8);
    return (8 - nearest % 8) % 8;
}

void CompressDxtAlphaBlock(const PixelBlock& pixels, std::byte* block)
{
    int low = 255, high = 0;
    bool extremes = false; // 0 and 255 come for free when the smaller end comes first
    for (const Colour& pixel : pixels)
        if (pixel.alpha == 0 || pixel.alpha == 255)
            extremes = true;
        else
        {
            low = std::min<int>(low, pixel.alpha);
            high = std::max<int>(high, pixel.alpha);
        }
    if (low >= high)
    {
        low = high;
        high = low + 1;
    }
    const auto palette = extremes ? BuildDxtAlphaPalette(uint8_t(low), uint8_t(high))
                                  : BuildDxtAlphaPalette(uint8_t(high), uint8_t(low));
    uint64_t bits = palette[0] | palette[1] << 8;
    for (int i = 0; i < 16; ++i)
        bits |= uint64_t(NearestDxtAlpha(pixels[i].alpha, palette)) << (16 + 3 * i);
    for (int i = 0; i < 8; ++i)
        block[i] = std::byte(bits >> 8 * i);
}

static void DecodeAlphaBlock(const std::byte* block, PixelBlock& pixels)
{
    uint64_t bits = 0;
    for (int i = 0; i < 8; ++i)
        bits |= uint64_t(block[i]) << 8 * i;
    const auto palette = BuildDxtAlphaPalette(uint8_t(bits), uint8_t(bits >> 8));
    for (int i = 0; i < 16; ++i)
        pixels[i].alpha = palette[bits >> (16 + 3 * i) & 7];
}

// Blocks

void EncodeDxtBlock(const PixelBlock& pixels, DxtAlpha alpha, std::byte* block)
{
    if (alpha == DxtAlpha::OneBit)
    {
        const auto missing = [](const Colour& pixel) { return pixel.alpha < 128; };
        CompressDxtColourBlock(pixels, std::any_of(pixels.begin(), pixels.end(), missing), block);
        return;
    }
    if (alpha == DxtAlpha::Explicit)
        for (int i = 0; i < 8; ++i)
            block[i] = std::byte(pixels[2 * i].alpha >> 4 | (pixels[2 * i + 1].alpha & 0xF0));
    else
        CompressDxtAlphaBlock(pixels, block);
    CompressDxtColourBlock(pixels, false, block + 8);
}

void DecodeDxtBlock(const std::byte* block, DxtAlpha alpha, PixelBlock& pixels)
{
    if (alpha == DxtAlpha::OneBit)
    {
        DecodeColourBlock(block, true, pixels);
        return;
    }
    DecodeColourBlock(block + 8, false, pixels);
    if (alpha == DxtAlpha::Explicit)
        for (int i = 0; i < 16; ++i)
            pixels[i].alpha = uint8_t((int(block[i / 2]) >> i % 2 * 4 & 15) * 17);
    else
        DecodeAlphaBlock(block, pixels);
}
