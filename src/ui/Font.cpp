#include "ui/Font.h"

#include "core/Format.h"
#include "core/Log.h"
#include "core/Strings.h"
#include "files/Channels.h"

#include <algorithm>

static TextureAtlas font;
static std::vector<GlyphZone> zones;
static float density = 1;

constexpr int32_t directCodes = 4096;
constexpr int32_t fallbackCode = 127;
constexpr float wideGlyphScale = 1.23f;
constexpr float narrowestGlyph = 6.5f; ///< texels; narrower frames hold no picture

constexpr int32_t noBreakSpace = 160;
constexpr int32_t zeroWidthCode = 130;

std::vector<GlyphZone> ReadGlyphZones(const std::string& path)
{
    constexpr uint32_t highestCode = 0x10FFFF;
    Loader loader(path);
    std::vector<GlyphZone> read(size_t(std::max(loader.BytesLeft(), 0)) / 16);
    for (GlyphZone& zone : read)
    {
        const uint32_t firstCode = loader.ReadU32(), lastCode = loader.ReadU32(),
                       firstGlyph = loader.ReadU32();
        loader.ReadU32(); // the base, which follows from the other values
        if (std::max({firstCode, lastCode, firstGlyph}) > highestCode)
            return {};
        zone = {int32_t(firstCode), int32_t(lastCode), int32_t(firstGlyph) - int32_t(firstCode)};
    }
    return read;
}

void LoadFont(const char* name, int newDensity)
{
    density = float(newDensity);
    const std::string fontPath = FormatText("%s.font", name);
    Loader loader(fontPath);
    constexpr bool fullSize = true; // letters must stay sharp, whatever the textures are scaled to
    LoadTextureAtlas(font, loader, fullSize);
    zones = ReadGlyphZones(FormatText("%s.zones", name));

    const int32_t fallback = zones.empty() ? -1 : zones[0].base + fallbackCode;
    if (!font.texture || !font.texture->surface || fallback < 0 || fallback >= int32_t(font.frames.size()))
        FatalError("The font can't be used", fontPath.c_str());
}

const TextureAtlas& GetFont()
{
    return font;
}
float FontWidth()
{
    return float(font.texture->Width()) / density;
}
float FontHeight()
{
    return float(font.texture->Height()) / density;
}

/// A glyph's number, which may lie beyond the font's frames.
static int32_t LookupGlyph(int32_t code, float& scale)
{
    scale = 1;
    if (code < 0)
        return -1;
    if (code < directCodes)
        return zones[0].base + code;
    const auto zone = std::partition_point(zones.begin() + 1, zones.end(),
                                           [code](const GlyphZone& z) { return z.lastCode < code; });
    if (zone == zones.end() || code < zone->firstCode)
        return -1;
    scale = wideGlyphScale;
    return code + zone->base;
}

static Glyph FallbackGlyph()
{
    return {&font.frames[size_t(zones[0].base + fallbackCode)], 1};
}

/// The frame by which a character is measured: its own, even where a narrow one is drawn as the fallback.
static Glyph MeasuredGlyph(int32_t code)
{
    float scale;
    const int32_t glyph = LookupGlyph(code == noBreakSpace ? ' ' : code, scale);
    if (glyph < 0 || glyph >= int32_t(font.frames.size()))
        return FallbackGlyph();
    return {&font.frames[size_t(glyph)], scale};
}

Glyph GetGlyphFrame(int32_t code)
{
    float scale;
    const int32_t glyph = LookupGlyph(code, scale);
    if (glyph <= 0 || glyph >= int32_t(font.frames.size()))
        return FallbackGlyph();
    const AtlasFrame& frame = font.frames[size_t(glyph)];
    if ((frame.right - frame.left) * float(font.texture->Width()) < narrowestGlyph)
        return FallbackGlyph();
    return {&frame, scale};
}

float GlyphAdvance(int32_t code, const TextStyle& style)
{
    if (code == zeroWidthCode)
        return 0;
    const Glyph glyph = MeasuredGlyph(code);
    const AtlasFrame& f = *glyph.frame;
    return (f.right - f.left + f.leftPad + f.rightPad) * FontWidth() * style.scaleX * glyph.scale;
}

float MeasureTextWidth(const char* text, const TextStyle& style)
{
    float width = 0;
    int count = 0;
    while (const int32_t code = Utf8Next(text))
    {
        width += GlyphAdvance(code, style);
        ++count;
    }
    return count > 1 ? width + style.letterSpacing * style.scaleX * float(count - 1) : width;
}

float GetFontTextureHeight(const TextStyle& style)
{
    const AtlasFrame& f = font.frames[0];
    return (f.bottom - f.top + f.topPad + f.bottomPad) * style.scaleY * FontHeight();
}

std::string ShiftCharacterCodes(const char* text, int offset)
{
    std::string shifted;
    char bytes[8];
    for (int count = 0; count < 1023; ++count)
    {
        const int32_t code = Utf8Next(text);
        if (!code)
            break;
        shifted.append(bytes, size_t(Utf8Encode(uint16_t(code + offset), bytes)));
    }
    return shifted;
}
