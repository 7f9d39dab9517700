#pragma once
// Printing texts: in a box, aligned, wrapped, shortened, outlined, with the icons of keys among the letters.

#include "ui/Draw2D.h"
#include "ui/Font.h"

#include <vector>

/// How a text is printed. Without an alignment it is at the top left.
enum PrintFlag : uint32_t
{
    TextShadow = 0x1,
    TextWrap = 0x2,
    TextWhole = 0x4, ///< a last line that is too long keeps all its letters
    AlignTop = 0x8,  ///< centred, as the other two without a side
    AlignTopRight = 0x10,
    AlignLeft = 0x20,
    AlignCentre = 0x40,
    AlignRight = 0x80,
    AlignBottomLeft = 0x100,
    AlignBottom = 0x200,
    AlignBottomRight = 0x400,
    TextOutline = 0x800,
    TextSqueeze = 0x1000, ///< narrower letters where the text would be wider than its box
};

constexpr char32_t ForcedBreak = 0x85;
constexpr float KeyIconAdvance = 0.04f;

/// A text laid out in lines.
struct TextState
{
    struct Line
    {
        std::string text;
        float width = 0;
    };
    static constexpr size_t MaxLines = 64;

    std::vector<Line> lines;
    TextStyle style;
    float width = 0, height = 0; ///< of the box
};

/// One line.
TextState SetTextState(const char* text, const TextStyle& style, float width, float height);
/// Lines of at most `width`, broken at spaces, forced breaks, and within a word that is longer.
TextState WrapTextLines(const char* text, const TextStyle& style, float width, float height);
void DrawTextState(const Point2& topLeft, const TextState& state, uint32_t flags);

void PrintText(const char* text, const TextStyle& style, const Box2& box, uint32_t flags);
/// One line around a point.
void PrintTextAt(const Point2& position, const TextStyle& style, const char* text, uint32_t flags);

// The same, cut off at the edges of a box.

void PrintTextClipped(const Box2& clip, const Point2& position, const TextStyle& style, const char* text,
                      uint32_t flags);
void PrintTextBlock(const char* text, const Box2& clip, const Box2& box, const TextStyle& style,
                    uint32_t flags);

/// The number of spaces.
int CountWordGaps(const char* text);
