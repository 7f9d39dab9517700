#include "FontAtlas.h"

#include "Changes.h"
#include "Typeface.h"
#include "common/ByteWriter.h"
#include "common/TextureWriter.h"

#include <algorithm>
#include <bit>
#include <fstream>
#include <map>
#include <sstream>
#include <stdexcept>

namespace
{
struct FontDescription
{
    std::vector<std::filesystem::path> typeface;
    TypefaceStyle style;
    double capitals = 25, line = 44;
    double density = 1; ///< texels in each direction where the usual font has one
    int texture = 1024;
    int letters = 0xFF;
};

/// A glyph and its place in a line, in texels from the line's top left.
struct PlacedGlyph
{
    Path outline;
    double left = 0, top = 0;
    int width = 0, height = 0;
    double advance = 0;
    int x = 0, y = 0; ///< in the texture
};

struct Zone
{
    int32_t firstCode, lastCode, firstGlyph;
};
}

constexpr char32_t firstCode = 32, lastDirectCode = 0x18A, missingCode = 127;
/// Digits that all have one width, and a colon: the overlays' own range, for times that run.
constexpr char32_t firstFixedDigit = 0x180;
constexpr char32_t capitalYWithDots = 0x178; ///< names may have it, besides the letters up to 0xFF
/// What the game adds between two letters.
constexpr double letterSpacing = 2.05;
/// Codes from 4096 up are drawn this much larger; we only have punctuation marks there.
constexpr double wideScale = 1.23;
constexpr char32_t wideCodes[] = {0x2013, 0x2014, 0x2018, 0x2019, 0x201A, 0x201C,
                                  0x201D, 0x201E, 0x2022, 0x2026, 0x20AC, 0x2122};
/// Narrower frames count as missing.
constexpr int narrowest = 7;
constexpr int gap = 3; ///< between two glyphs, for the smaller levels

static FontDescription ReadDescription(const std::filesystem::path& source)
{
    FontDescription font;
    std::ifstream file(source);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number)
    {
        std::istringstream words(line.substr(0, line.find('#')));
        std::string word;
        if (!(words >> word))
            continue;
        const std::map<std::string, double*> sizes = {{"weight", &font.style.weight},
                                                      {"width", &font.style.width},
                                                      {"capitals", &font.capitals},
                                                      {"line", &font.line},
                                                      {"density", &font.density}};
        const std::map<std::string, int*> counts = {{"texture", &font.texture}, {"letters", &font.letters}};
        const auto fail = [&](const std::string& reason)
        { throw std::runtime_error(source.string() + ":" + std::to_string(number) + ": " + reason); };
        bool good = true;
        if (word == "typeface")
            while (words >> word)
            {
                font.typeface.push_back(source.parent_path() / word);
                if (!std::filesystem::exists(font.typeface.back()))
                    fail("there is no typeface " + word);
            }
        else if (sizes.contains(word))
            good = bool(words >> *sizes.at(word));
        else if (counts.contains(word))
            good = bool(words >> *counts.at(word));
        else
            good = false;
        if (!good)
            fail("this line says nothing about a font: " + line);
    }
    if (font.typeface.empty())
        throw std::runtime_error(source.string() + ": the font names no typeface");
    return font;
}

namespace
{
class FontMaker
{
public:
    explicit FontMaker(const FontDescription& font) : font(font), typeface(font.typeface, font.style)
    {
        em = font.capitals / -typeface.GetLetter('H').outline.Bounds().min.y;
        for (char32_t digit = '0'; digit <= '9'; ++digit)
            digitAdvance = std::max(digitAdvance, typeface.GetLetter(digit).advance);
    }

    std::vector<std::byte> Make(std::vector<Zone>& zones);

private:
    PlacedGlyph Place(const Typeface::Letter& letter, double scale) const;
    bool Has(char32_t code) const;
    Typeface::Letter GetLetter(char32_t code) const;
    void Pack();
    Image Draw() const;
    std::vector<AtlasFrame> MakeFrames() const;

    const FontDescription& font;
    Typeface typeface;
    double em = 0; ///< texels
    double digitAdvance = 0;
    int textureHeight = 0;
    std::vector<PlacedGlyph> glyphs;
    std::vector<size_t> frames; ///< the glyph of each, from the second on; missing letters share one
};
}

PlacedGlyph FontMaker::Place(const Typeface::Letter& letter, double scale) const
{
    // Capitals stand in the middle of the line.
    const double baseLine = (font.line + font.capitals) / 2 * scale;
    PlacedGlyph glyph;
    glyph.outline.Append(letter.outline, Translation(0, baseLine) * Scaling(em * scale, em * scale));
    glyph.advance = letter.advance * em * scale - letterSpacing * font.density * scale;

    const Box ink = glyph.outline.Bounds();
    if (ink.IsEmpty())
        return glyph;
    // A texel of air on each side, and one that the game does not show.
    glyph.width = std::max(int(std::ceil(ink.Width())) + 3, narrowest);
    glyph.height = int(std::ceil(ink.Height())) + 3;
    glyph.left = (ink.min.x + ink.max.x - glyph.width) / 2;
    glyph.top = (ink.min.y + ink.max.y - glyph.height) / 2;
    return glyph;
}

/// The sign for what the font lacks: an empty box.
static Typeface::Letter MissingSign(double capitalHeight)
{
    const auto box = [](Path& path, double left, double top, double right, double bottom)
    {
        path.MoveTo({left, top});
        path.LineTo({left, bottom});
        path.LineTo({right, bottom});
        path.LineTo({right, top});
        path.Close();
    };
    Typeface::Letter sign;
    box(sign.outline, 0.08, -capitalHeight, 0.52, 0);
    box(sign.outline, 0.46, -capitalHeight + 0.06, 0.14, -0.06);
    sign.advance = 0.6;
    return sign;
}

bool FontMaker::Has(char32_t code) const
{
    if (code >= firstFixedDigit)
        return true;
    const bool wanted = code <= char32_t(font.letters) || code == capitalYWithDots;
    return wanted && code != missingCode && typeface.Has(code);
}

Typeface::Letter FontMaker::GetLetter(char32_t code) const
{
    if (code < firstFixedDigit)
        return typeface.GetLetter(code);
    const char32_t digit = code - firstFixedDigit + '0';
    const Typeface::Letter letter = typeface.GetLetter(digit);
    if (digit == ':')
        return letter;
    Typeface::Letter centred{{}, digitAdvance};
    centred.outline.Append(letter.outline, Translation((digitAdvance - letter.advance) / 2, 0));
    return centred;
}

/// In rows, the highest glyphs first.
void FontMaker::Pack()
{
    std::vector<PlacedGlyph*> order;
    for (PlacedGlyph& glyph : glyphs)
        if (glyph.width)
            order.push_back(&glyph);
    std::stable_sort(order.begin(), order.end(),
                     [](const PlacedGlyph* a, const PlacedGlyph* b) { return a->height > b->height; });
    int x = gap, y = gap, rowHeight = 0;
    for (PlacedGlyph* glyph : order)
    {
        if (x + glyph->width + gap > font.texture)
        {
            x = gap;
            y += rowHeight + gap;
            rowHeight = 0;
        }
        glyph->x = x;
        glyph->y = y;
        x += glyph->width + gap;
        rowHeight = std::max(rowHeight, glyph->height);
    }
    textureHeight = int(std::bit_ceil(unsigned(y + rowHeight + gap)));
}

Image FontMaker::Draw() const
{
    const int width = font.texture, height = textureHeight;
    Image picture(TEX_RGBA32);
    picture.Create(width, height);
    for (int y = 0; y < height; ++y)
        picture.WriteRow(0, y, std::vector<Colour>(size_t(width), {255, 255, 255, 0}));
    for (const PlacedGlyph& glyph : glyphs)
    {
        if (!glyph.width)
            continue;
        // The game stretches all but the last row and column over the whole frame.
        const Matrix squeeze = Translation(glyph.x, glyph.y) *
                               Scaling(1 - 1.0 / glyph.width, 1 - 1.0 / glyph.height) *
                               Translation(-glyph.left, -glyph.top);
        const Coverage cover = Cover(glyph.outline.Flatten(0.02), squeeze, false, width, height);
        for (int y = 0; y < cover.height; ++y)
            for (int x = 0; x < cover.width; ++x)
            {
                const float value = cover.values[size_t(y) * cover.width + x];
                picture.SetPixel(cover.left + x, cover.top + y,
                                 {255, 255, 255, uint8_t(std::lround(value * 255))});
            }
    }
    return picture;
}

std::vector<AtlasFrame> FontMaker::MakeFrames() const
{
    const double width = font.texture, height = textureHeight;
    // The first frame is no letter but the height of a line.
    std::vector<AtlasFrame> atlas{{.bottomPad = float(font.line / height)}};
    for (const size_t number : frames)
    {
        const PlacedGlyph& glyph = glyphs[number];
        AtlasFrame frame;
        frame.left = float(glyph.x / width);
        frame.top = float(glyph.y / height);
        frame.right = float((glyph.x + glyph.width) / width);
        frame.bottom = float((glyph.y + glyph.height) / height);
        frame.leftPad = float(glyph.left / width);
        frame.rightPad = float((glyph.advance - glyph.left - glyph.width) / width);
        frame.topPad = float(glyph.top / height);
        atlas.push_back(frame);
    }
    return atlas;
}

std::vector<std::byte> FontMaker::Make(std::vector<Zone>& zones)
{
    const auto add = [&](const Typeface::Letter& letter, double scale)
    {
        frames.push_back(glyphs.size());
        glyphs.push_back(Place(letter, scale));
    };
    glyphs.push_back(Place(MissingSign(font.capitals / em), 1));
    for (char32_t code = firstCode; code <= lastDirectCode; ++code)
        if (Has(code))
            add(GetLetter(code), 1);
        else
            frames.push_back(0);
    zones = {{int32_t(firstCode), int32_t(lastDirectCode), 1}};
    for (const char32_t code : wideCodes)
        if (typeface.Has(code))
        {
            add(typeface.GetLetter(code), 1 / wideScale);
            zones.push_back({int32_t(code), int32_t(code), int32_t(frames.size())});
        }
    Pack();
    const std::vector<std::byte> texture =
        MakeTextureFile(Draw(), {.type = TEX_RGBA32, .flags = 0, .levels = 3});
    return MakeAtlasFile(texture, MakeFrames());
}

void MakeFont(const std::filesystem::path& source, const std::filesystem::path& target)
{
    const FontDescription description = ReadDescription(source);
    std::vector<Zone> zones;
    SaveChange(target / source.stem().concat(".font"), FontMaker(description).Make(zones));

    ByteWriter table;
    for (const Zone& zone : zones)
    {
        table.U32(uint32_t(zone.firstCode));
        table.U32(uint32_t(zone.lastCode));
        table.U32(uint32_t(zone.firstGlyph));
        table.U32(uint32_t(zone.firstGlyph - zone.firstCode));
    }
    SaveChange(target / source.stem().concat(".zones"), table.bytes);
}
