#include "render/Filters.h"

#include <algorithm>
#include <cmath>
#include <cstring>

/// Pixels of a row that may lie beyond the edges.
static void ReadRowWrapped(const Image& image, int x, int y, std::span<Colour> pixels)
{
    const int row = Image::Wrap(y, image.Height(), image.wrapY);
    if (x >= 0 && x + int(pixels.size()) <= image.Width())
        image.ReadRow(x, row, pixels);
    else
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = image.GetPixelWrapped(x + int(i), y);
}

void Filter_None(Image& to, const ImageArea& target, const Image& from, const ImageArea& source)
{
    std::vector<Colour> row(size_t(source.width)), scaled(size_t(target.width));
    for (int y = 0; y < target.height; ++y)
    {
        const int sourceY = source.y + int(int64_t(y) * source.height / target.height);
        ReadRowWrapped(from, source.x, sourceY, row);
        if (target.width == source.width)
        {
            to.WriteRow(target.x, target.y + y, row);
            continue;
        }
        for (int x = 0; x < target.width; ++x)
            scaled[x] = row[size_t(int64_t(x) * source.width / target.width)];
        to.WriteRow(target.x, target.y + y, scaled);
    }
}

// Weighted means

namespace
{
/// An image with all its pixels at hand.
struct Pixels
{
    explicit Pixels(const Image& image)
        : width(image.Width()),
          height(image.Height()),
          wrapX(image.wrapX),
          wrapY(image.wrapY),
          colours(size_t(width) * height)
    {
        for (int y = 0; y < height; ++y)
            image.ReadRow(0, y, std::span(colours).subspan(size_t(y) * width, width));
    }
    Pixels(int width, int height) : width(width), height(height), colours(size_t(width) * height) {}

    bool HasColumn(int x) const { return wrapX || (x >= 0 && x < width); }
    bool HasRow(int y) const { return wrapY || (y >= 0 && y < height); }
    const Colour* Row(int y) const { return &colours[size_t(Image::Wrap(y, height, wrapY)) * width]; }
    const Colour& At(int x, int y) const { return Row(y)[Image::Wrap(x, width, wrapX)]; }

    int width, height;
    bool wrapX = false, wrapY = false;
    std::vector<Colour> colours;
};

/// Whole images need 64 bits; single rows get by with 32.
template <class Number>
struct WeightedSum
{
    Number red = 0, green = 0, blue = 0, alpha = 0, weight = 0;

    void Add(const Colour& colour, int factor)
    {
        red += factor * colour.red;
        green += factor * colour.green;
        blue += factor * colour.blue;
        alpha += factor * colour.alpha;
        weight += factor;
    }
    void Add(const WeightedSum<int>& row)
    {
        red += row.red;
        green += row.green;
        blue += row.blue;
        alpha += row.alpha;
        weight += row.weight;
    }
    Colour Mean() const
    {
        return {uint8_t(red / weight), uint8_t(green / weight), uint8_t(blue / weight),
                uint8_t(alpha / weight)};
    }
};
}

/// `kernel(x, y)` gives the weight, 256 in the middle, of a source pixel at a distance; distances and the two
/// scales are in source pixels times target pixels.
template <class Kernel>
static void FilterByKernel(Image& to, const ImageArea& target, const Image& from, const ImageArea& source,
                           int radius, Kernel kernel)
{
    const int radiusX = radius * source.width / target.width,
              radiusY = radius * source.height / target.height;
    std::vector<int> weights;
    for (int y = -radiusY; y <= radiusY; ++y)
        for (int x = -radiusX; x <= radiusX; ++x)
            weights.push_back(kernel(int64_t(x) * target.width, int64_t(y) * target.height));

    const Pixels pixels(from);
    std::vector<Colour> row(size_t(target.width));
    for (int j = 0; j < target.height; ++j)
    {
        const int centreY = source.y + int(int64_t(j) * source.height / target.height);
        for (int i = 0; i < target.width; ++i)
        {
            const int centreX = source.x + int(int64_t(i) * source.width / target.width);
            const int* weight = weights.data();
            WeightedSum<int64_t> sum;
            for (int y = centreY - radiusY; y <= centreY + radiusY; ++y)
            {
                const Colour* const line = pixels.Row(y);
                const int count = pixels.HasRow(y) ? 2 * radiusX + 1 : 0;
                WeightedSum<int> rowSum;
                for (int k = 0, x = centreX - radiusX; k < count; ++k, ++x)
                    if (pixels.HasColumn(x))
                        rowSum.Add(line[Image::Wrap(x, pixels.width, pixels.wrapX)], weight[k]);
                sum.Add(rowSum);
                weight += 2 * radiusX + 1;
            }
            row[i] = sum.Mean();
        }
        to.WriteRow(target.x, target.y + j, row);
    }
}

void Filter_Box(Image& to, const ImageArea& target, const Image& from, const ImageArea& source, int radius)
{
    if (radius == 1 && target.width == source.width && target.height == source.height)
    {
        Filter_None(to, target, from, source); // the neighbours would weigh nothing
        return;
    }
    const int64_t scaleX = source.width, scaleY = source.height;
    FilterByKernel(to, target, from, source, radius,
                   [=](int64_t x, int64_t y)
                   {
                       const int64_t nearX = std::max<int64_t>(scaleX - std::abs(x), 0);
                       const int64_t nearY = std::max<int64_t>(scaleY - std::abs(y), 0);
                       return int(nearX * nearY * 256 / scaleX / scaleY);
                   });
}

void Filter_Gauss(Image& to, const ImageArea& target, const Image& from, const ImageArea& source,
                  float fallOff, int radius)
{
    FilterByKernel(to, target, from, source, radius,
                   [&](int64_t x, int64_t y)
                   {
                       const float right = float(x) / float(source.width),
                                   down = float(y) / float(source.height);
                       return int(256 * std::exp(-fallOff * (right * right + down * down)));
                   });
}

// Halving

/// How many times `size` must be doubled to reach `larger`.
static int CountDoublings(int size, int larger)
{
    int count = 0;
    for (int64_t doubled = size; doubled < larger; doubled *= 2)
        ++count;
    return count;
}

void Filter_Bartlett(Image& to, const ImageArea& target, const Image& from, const ImageArea& source,
                     float centre)
{
    int halvingsX = CountDoublings(target.width, source.width);
    int halvingsY = CountDoublings(target.height, source.height);
    if (halvingsX == 0 && halvingsY == 0)
    {
        Filter_None(to, target, from, source);
        return;
    }

    const int side = int(std::lround(centre)), middle = int(std::lround(centre * centre));
    Pixels pixels(from);
    int left = source.x, top = source.y;
    const auto halved = [&](int i, int j, bool halveX, bool halveY)
    {
        const int x = left + (halveX ? 2 * i : i), y = top + (halveY ? 2 * j : j);
        WeightedSum<int> sum;
        sum.Add(pixels.At(x, y), halveX && halveY ? middle : side);
        const int besideX = halveY ? side : 1, besideY = halveX ? side : 1;
        if (halveX)
        {
            sum.Add(pixels.At(x - 1, y), besideX);
            sum.Add(pixels.At(x + 1, y), besideX);
        }
        if (halveY)
        {
            sum.Add(pixels.At(x, y - 1), besideY);
            sum.Add(pixels.At(x, y + 1), besideY);
        }
        if (halveX && halveY)
            for (const int cornerY : {y - 1, y + 1})
                for (const int cornerX : {x - 1, x + 1})
                    sum.Add(pixels.At(cornerX, cornerY), 1);
        return sum.Mean();
    };

    int width = source.width, height = source.height;
    while (halvingsX >= 2 || halvingsY >= 2)
    {
        // Both directions together while both are due, then the one that is left.
        const bool halveX = halvingsX >= 2, halveY = halvingsY >= 2;
        width /= halveX ? 2 : 1;
        height /= halveY ? 2 : 1;
        Pixels smaller(width, height);
        for (int j = 0; j < height; ++j)
            for (int i = 0; i < width; ++i)
                smaller.colours[size_t(j) * width + i] = halved(i, j, halveX, halveY);
        pixels = std::move(smaller);
        left = top = 0;
        halvingsX -= halveX;
        halvingsY -= halveY;
    }

    std::vector<Colour> row(size_t(target.width));
    for (int j = 0; j < target.height; ++j)
    {
        for (int i = 0; i < target.width; ++i)
            row[i] = halved(i, j, halvingsX > 0, halvingsY > 0);
        to.WriteRow(target.x, target.y + j, row);
    }
}

// Clamped textures

static bool IsOneColour(const Image& image, const ImageArea& area)
{
    const auto seen = [](const Colour& colour) { return colour.alpha ? colour : Colour{0, 0, 0, 0}; };
    const Colour first = seen(image.GetPixel(area.x, area.y));
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x)
            if (seen(image.GetPixel(x, y)) != first)
                return false;
    return true;
}

void Filter_Clamped(Image& to, const Image& from, ClampedFilter method)
{
    if (method == ClampedFilter::Box)
        Filter_Box(to, WholeOf(to), from, WholeOf(from));
    else
        Filter_Bartlett(to, WholeOf(to), from, WholeOf(from));

    const auto edges = [](const Image& image)
    {
        const int width = image.Width(), height = image.Height();
        return std::array<ImageArea, 4>{
            {{0, 0, 1, height}, {width - 1, 0, 1, height}, {0, 0, width, 1}, {0, height - 1, width, 1}}};
    };
    const auto target = edges(to), source = edges(from);
    for (int i = 0; i < 4; ++i)
        if (!(i < 2 ? from.wrapX : from.wrapY) && IsOneColour(from, source[i]))
            Filter_None(to, target[i], from, source[i]);
}

// Blocks

/// DXT1's "nothing here" becomes an alpha half in the target's own form; the colours stay.
static void ConvertDxt1Block(const std::byte* from, DxtAlpha alpha, std::byte* to)
{
    if (alpha == DxtAlpha::OneBit)
    {
        std::memcpy(to, from, 8);
        return;
    }
    uint16_t ends[2];
    uint32_t indices;
    std::memcpy(ends, from, 4);
    std::memcpy(&indices, from + 4, 4);

    // Three colours and nothing read as four colours once the ends and their indices are swapped.
    uint16_t missing = 0;
    if (ends[0] <= ends[1])
    {
        for (int i = 0; i < 16; ++i)
            missing |= uint16_t((indices >> 2 * i & 3) == 3) << i;
        std::swap(ends[0], ends[1]);
        indices ^= 0x55555555;
    }
    std::memcpy(to + 8, ends, 4);
    std::memcpy(to + 12, &indices, 4);

    const bool nibbles = alpha == DxtAlpha::Explicit;
    uint64_t bits = nibbles ? 0 : 0x00FF; // the two end alphas, 255 and 0
    for (int i = 0; i < 16; ++i)
    {
        const bool isMissing = missing >> i & 1;
        bits |= nibbles ? uint64_t(isMissing ? 0 : 15) << 4 * i : uint64_t(isMissing) << (16 + 3 * i);
    }
    std::memcpy(to, &bits, 8);
}

void Filter_DXTn(Image& to, const ImageArea& target, const Image& from, const ImageArea& source)
{
    if (!from.IsDataReady())
    {
        Filter_None(to, target, from, source);
        return;
    }
    const int type = to.Layout().dxtType;
    if (from.Layout().dxtType != 1 || (type != 1 && type != 3 && type != 5))
        return;

    const auto alpha = DxtAlpha(type / 2);
    std::byte* const toBlocks = to.GetData().data();
    const std::byte* const fromBlocks = from.StoredData().data();
    for (int y = 0; y < (target.height + 3) / 4; ++y)
        for (int x = 0; x < (target.width + 3) / 4; ++x)
            ConvertDxt1Block(fromBlocks + size_t(source.y / 4 + y) * from.Stride() + (source.x / 4 + x) * 8,
                             alpha,
                             toBlocks + size_t(target.y / 4 + y) * to.Stride() +
                                 size_t(target.x / 4 + x) * DxtBlockBytes(alpha));
}
