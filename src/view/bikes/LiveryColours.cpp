#include "view/bikes/LiveryColours.h"

#include "files/Channels.h"
#include "render/Image.h"

#include <algorithm>
#include <cmath>
#include <cstring>

LiveryColours TintColours(const LiveryColours& colours, const LiverySettings::Tint& tint)
{
    LiveryColours tinted = colours;
    for (Colour& colour : tinted)
    {
        HsvColour hsv = RgbToHsv(colour);
        hsv.hue = std::clamp(hsv.hue + tint.hue, 0.0f, 360.0f);
        hsv.saturation = std::clamp(hsv.saturation * tint.saturation, 0.0f, 1.0f);
        hsv.value = std::clamp(hsv.value * tint.value, 0.0f, 1.0f);
        const uint8_t alpha = colour.alpha;
        colour = HsvToRgb(hsv);
        colour.alpha = alpha;
    }
    return tinted;
}

// Colours of blocks

/// Hue in sixths of the circle, value up to 255.
static Colour FromHue(float hue, float saturation, float value)
{
    const int sector = int(hue);
    const float f = hue - float(sector);
    const auto byte = [&](float less) { return uint8_t(value * (1 - saturation * less)); };
    const uint8_t full = byte(0), low = byte(1), falling = byte(f), rising = byte(1 - f);
    switch (sector)
    {
    case 0:
        return {full, rising, low};
    case 1:
        return {falling, full, low};
    case 2:
        return {low, full, rising};
    case 3:
        return {low, falling, full};
    case 4:
        return {rising, low, full};
    case 5:
        return {full, low, falling};
    }
    return {0, 0, 0};
}

namespace
{
/// What a player's colour adds to a mixture: hues count by how colourful they are.
struct Ingredient
{
    float hue = 0, saturation = 0, value = 0;
};

/// Turns the stored colours of blocks into those of the bike.
class Mixer
{
public:
    explicit Mixer(const LiveryColours* colours) : isPlain(!colours)
    {
        for (size_t i = 0; colours && i < 3; ++i)
        {
            const HsvColour hsv = RgbToHsv((*colours)[i]);
            ingredients[i] = {hsv.hue / 60 * hsv.saturation * hsv.value, hsv.saturation, hsv.value};
        }
    }

    Colour Mix(const std::byte* stored) const
    {
        const auto hue = uint8_t(stored[0]), saturation = uint8_t(stored[1]), value = uint8_t(stored[2]);
        if (saturation < (isPlain ? 1 : 16))
            return {value, value, value};
        if (isPlain)
            return FromHue(float(hue) * 0.02343731689596175f, float(saturation) / 255, value);
        float weights = 0, hues = 0, chroma = 0, saturations = 0, values = 0;
        for (int i = 0; i < 3; ++i)
        {
            const int apart = std::abs(int(hue) - 85 * i), distance = std::min(apart, 256 - apart);
            if (distance >= 64)
                continue;
            const Ingredient& c = ingredients[size_t(i)];
            const float weight = 1 - float(distance) / 64;
            weights += weight;
            hues += weight * c.hue;
            chroma += weight * c.saturation * c.value;
            saturations += weight * c.saturation;
            values += weight * c.value;
        }
        return FromHue(chroma > 0 ? hues / chroma : 0, saturations / weights * float(saturation) / 255,
                       values / weights * float(value));
    }

private:
    bool isPlain;
    std::array<Ingredient, 3> ingredients;
};

struct DesignBlock
{
    Colour ends[2];
    bool hasFourColours; ///< else three, and the fourth is not there
    uint32_t indices;
};
}

static PixelBlock Decode(const DesignBlock& block)
{
    const auto& [a, b] = block.ends;
    const auto mix = [&](int ofA, int ofB)
    {
        const auto channel = [&](int one, int other)
        { return uint8_t((ofA * one + ofB * other) / (ofA + ofB)); };
        return Colour{channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue)};
    };
    const Colour palette[] = {a, b, block.hasFourColours ? mix(2, 1) : mix(1, 1),
                              block.hasFourColours ? mix(1, 2) : Colour{0, 0, 0, 0}};
    PixelBlock pixels;
    for (size_t i = 0; i < 16; ++i)
        pixels[i] = palette[block.indices >> 2 * i & 3];
    return pixels;
}

// Blocks as compressed textures have them

static uint16_t Pack565(const Colour& colour)
{
    return uint16_t((colour.red >> 3) << 11 | (colour.green >> 2) << 5 | colour.blue >> 3);
}

/// Compressed textures tell the two kinds of blocks apart by the order of their colours.
static void WriteColours(const DesignBlock& block, std::byte* to)
{
    uint16_t ends[2] = {Pack565(block.ends[0]), Pack565(block.ends[1])};
    uint32_t indices = block.indices;
    if (block.hasFourColours && ends[0] == ends[1])
    {
        ends[1] = 0;
        indices = 0;
    }
    else if ((ends[0] > ends[1]) != block.hasFourColours)
    {
        std::swap(ends[0], ends[1]);
        // In a block of three colours only the first two change places.
        indices ^= block.hasFourColours ? 0x55555555 : ~indices >> 1 & 0x55555555;
    }
    std::memcpy(to, ends, 4);
    std::memcpy(to + 4, &indices, 4);
}

static void WriteWithAlpha(const DesignBlock& block, std::byte* to)
{
    uint64_t alpha = 0x00FF; // 255, and 0 where there is nothing
    if (!block.hasFourColours)
        for (int i = 0; i < 16; ++i)
            if ((block.indices >> 2 * i & 3) == 3)
                alpha |= uint64_t(1) << (16 + 3 * i);
    std::memcpy(to, &alpha, 8);
    const uint16_t ends[2] = {Pack565(block.ends[block.hasFourColours ? 0 : 1]),
                              Pack565(block.ends[block.hasFourColours ? 1 : 0])};
    const uint32_t indices = block.hasFourColours ? block.indices : block.indices ^ 0x55555555;
    std::memcpy(to + 8, ends, 4);
    std::memcpy(to + 12, &indices, 4);
}

// Digits

std::vector<Digit> LayOutNumber(std::string_view number, std::span<const SourceTexture> digits, int x, int y,
                                int turns, bool isMirrored, int shift)
{
    x >>= shift;
    y >>= shift;
    turns &= 3;
    const bool isUpright = turns % 2 == 0;
    float spacing = turns < 2 ? 0.75f : -0.75f;
    if (isMirrored && isUpright)
        spacing = -spacing;

    std::vector<Digit> result;
    int total = 0;
    for (const char letter : number)
        if (letter >= '0' && size_t(letter - '0') < digits.size())
        {
            const SourceTexture& picture = digits[size_t(letter - '0')];
            result.push_back({&picture, 0, 0, picture.width, picture.height, turns, isMirrored});
            total += picture.width;
        }
    if (!isUpright)
        std::swap(x, y);
    int start = x - total / 2;
    for (Digit& digit : result)
    {
        const float half = float(digit.width) / 2;
        digit.x = int((half - float(x) + float(start)) * spacing + float(x) - half);
        digit.y = y - digit.height / 2;
        start += digit.width;
        if (!isUpright)
        {
            std::swap(digit.x, digit.y);
            std::swap(digit.width, digit.height);
        }
    }
    return result;
}

/// The ink at a pixel of a digit: odd numbers mix edge and filling, even ones above 128 lay the filling over the paint.
static int InkAt(const Digit& digit, int level, int x, int y)
{
    if (digit.isMirrored)
        x = digit.width - 1 - x;
    int column = x, row = y, width = digit.width;
    if (digit.turns == 1)
        column = y, row = digit.width - 1 - x, width = digit.height;
    else if (digit.turns == 2)
        column = digit.width - 1 - x, row = digit.height - 1 - y;
    else if (digit.turns == 3)
        column = digit.height - 1 - y, row = x, width = digit.height;
    const auto& levels = digit.picture->levels;
    const size_t at = size_t(row * width + column);
    return size_t(level) < levels.size() && at < levels[size_t(level)].size() ? int(levels[size_t(level)][at])
                                                                              : 0;
}

static void DrawDigits(PixelBlock& pixels, int left, int top, std::span<const Digit> digits, int level,
                       const LiveryColours& colours)
{
    const Colour &filling = colours[0], &edge = colours[2];
    for (const Digit& digit : digits)
        for (int i = 0; i < 16; ++i)
        {
            const int x = left + i % 4 - digit.x, y = top + i / 4 - digit.y;
            if (x < 0 || x >= digit.width || y < 0 || y >= digit.height)
                continue;
            const int ink = InkAt(digit, level, x, y);
            const bool isMixed = ink % 2 != 0;
            if (!isMixed && ink <= 128)
                continue;
            Colour& pixel = pixels[size_t(i)];
            const int share = isMixed ? ink : ink - 128, whole = isMixed ? 255 : 127;
            const auto channel = [&](uint8_t Colour::*c)
            {
                const int below = isMixed ? edge.*c : pixel.*c;
                return uint8_t((filling.*c * share + below * (whole - share)) / whole);
            };
            pixel = {channel(&Colour::red), channel(&Colour::green), channel(&Colour::blue), pixel.alpha};
        }
}

// A level

namespace
{
/// Writes the blocks of a level in the texture's own format.
class LevelWriter
{
public:
    LevelWriter(const platform::Surface& surface, int level, TEXTURE_TYPE type)
        : type(type),
          width(surface.LevelWidth(level)),
          height(surface.LevelHeight(level)),
          bytes(surface.LevelBytes(level)),
          image(type)
    {
        if (!IsCompressed())
            image.Create(width, height, 0, bytes.data());
    }

    bool IsCompressed() const { return type == TEX_DXT1 || type == TEX_DXT5; }
    void Write(int x, int y, const DesignBlock& block)
    {
        if (type == TEX_DXT1)
            WriteColours(block, Place(x, y));
        else if (type == TEX_DXT5)
            WriteWithAlpha(block, Place(x, y));
        else
            Write(x, y, Decode(block));
    }
    void Write(int x, int y, const PixelBlock& pixels)
    {
        if (IsCompressed())
            return EncodeDxtBlock(pixels, type == TEX_DXT1 ? DxtAlpha::OneBit : DxtAlpha::Interpolated,
                                  Place(x, y));
        for (int row = 0; row < std::min(4, height - y); ++row)
            image.WriteRow(x, y + row,
                           std::span(pixels).subspan(size_t(row) * 4, size_t(std::min(4, width - x))));
    }

    std::vector<std::byte>& Bytes() { return bytes; }

private:
    std::byte* Place(int x, int y)
    {
        const int blocks = std::max(width / 4, 1);
        return bytes.data() + size_t(y / 4 * blocks + x / 4) * (type == TEX_DXT1 ? 8 : 16);
    }

    const TEXTURE_TYPE type;
    const int width, height;
    std::vector<std::byte> bytes;
    Image image;
};
}

static void Halve(std::vector<Digit>& digits)
{
    for (Digit& digit : digits)
    {
        digit.x >>= 1;
        digit.y >>= 1;
        digit.width >>= 1;
        digit.height >>= 1;
    }
    std::erase_if(digits, [](const Digit& digit) { return !digit.width || !digit.height; });
}

void PaintDesign(Texture& texture, const SourceTexture& design, const LiveryColours* colours,
                 std::span<const Digit> numbers)
{
    const Mixer mixer(colours);
    std::vector<Digit> digits(numbers.begin(), numbers.end());
    platform::Surface& surface = texture.surface;
    for (int level = 0; level < std::min(surface.Layout().levels, int(design.levels.size())); ++level)
    {
        LevelWriter writer(surface, level, GetTextureType(surface.Layout().format));
        const std::byte* stored = design.levels[size_t(level)].data();
        const int width = std::max(design.width >> level, 4), height = std::max(design.height >> level, 4);
        for (int y = 0; y < height; y += 4)
        {
            if (FileReadHook && y % 256 == 0)
                FileReadHook(); // the loading picture moves on
            for (int x = 0; x < width; x += 4, stored += 10)
            {
                DesignBlock block{{mixer.Mix(stored), mixer.Mix(stored + 3)}, (int(stored[1]) & 1) != 0, 0};
                std::memcpy(&block.indices, stored + 6, 4);
                const bool isNumbered =
                    colours && std::ranges::any_of(digits,
                                                   [&](const Digit& digit) {
                                                       return x + 4 > digit.x && x < digit.x + digit.width &&
                                                              y + 4 > digit.y && y < digit.y + digit.height;
                                                   });
                if (!isNumbered)
                {
                    writer.Write(x, y, block);
                    continue;
                }
                PixelBlock pixels = Decode(block);
                DrawDigits(pixels, x, y, digits, level, *colours);
                writer.Write(x, y, pixels);
            }
        }
        surface.Write(writer.Bytes(), level);
        Halve(digits);
    }
}
