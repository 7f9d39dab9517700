#pragma once
// The game's one font, a texture full of glyphs, and how much room its texts take.

#include "core/Colour.h"
#include "render/TextureAtlas.h"

#include <string>
#include <vector>

/// How a text looks. Sizes are in points; `scale` turns texels of the font into screen units.
struct TextStyle
{
    static constexpr float ScalePerPoint = 3.53e-5f;
    static constexpr float DefaultSize = 14;

    TextStyle() = default;
    /// Without a height, the text keeps its proportions.
    explicit TextStyle(float size, const Colour& colour = {255, 255, 255, 255}, float height = -1)
        : scaleX(size * ScalePerPoint), scaleY((height >= 0 ? height : size) * ScalePerPoint), colour(colour)
    {
    }

    float scaleX = DefaultSize * ScalePerPoint;
    float scaleY = DefaultSize * ScalePerPoint;
    float letterSpacing = 2.05f; ///< texels between two characters
    float lineGap = 0.05f;       ///< texels between two lines
    Colour colour{255, 255, 255, 255};
    float slant = 0; ///< moves the top of each glyph to the right
};

/// A range of character codes and the glyphs that show them.
struct GlyphZone
{
    int32_t firstCode, lastCode;
    int32_t base; ///< glyph = code + base
};
/// The ranges of a .zones file; none when it is damaged. The first one serves all codes below 4096, the others are
/// sorted and serve the rest.
std::vector<GlyphZone> ReadGlyphZones(const std::string& path);

/// Reads NAME.font and NAME.zones. Without a usable font the program can't show any text, and ends. Measures are in
/// texels of the usual font; a font for large screens has `density` texels in each direction for each of those.
void LoadFont(const char* name, int density = 1);

/// The frame that stands for a character, and how much larger than usual it is drawn. Characters that the font does
/// not have get its fallback glyph.
struct Glyph
{
    const AtlasFrame* frame = nullptr;
    float scale = 1;
};
Glyph GetGlyphFrame(int32_t code);
const TextureAtlas& GetFont();
/// The size of its texture, in texels of the usual font.
float FontWidth();
float FontHeight();

// Measures, in screen units

/// What a character adds to a line, without the letter spacing.
float GlyphAdvance(int32_t code, const TextStyle& style);
float MeasureTextWidth(const char* text, const TextStyle& style);
/// The height of one line.
float GetFontTextureHeight(const TextStyle& style);

/// The text in another range of the font, which is how race overlays print their digits. At most 1,023 characters.
std::string ShiftCharacterCodes(const char* text, int offset);
