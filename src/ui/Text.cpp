#include "ui/Text.h"

#include "core/Strings.h"
#include "ui/Shapes.h"
#include "ui/Sprites.h"

#include <optional>

/// How far shadows and outlines lie from their letters.
constexpr float effectOffset = 0.002f;
constexpr size_t longestShortenedLine = 1004; ///< bytes

static std::optional<Box2> textClip;

struct ClipText
{
    explicit ClipText(const Box2& clip) { textClip = clip; }
    ~ClipText() { textClip.reset(); }
};

static void DrawGlyph(int32_t code, float x, float y, const TextStyle& style, const Colour& colour)
{
    if (code == ' ' || code == 160 || code == 130)
        return;
    const Glyph glyph = GetGlyphFrame(code);
    const AtlasFrame& f = *glyph.frame;
    const Texture& texture = *GetFont().texture;
    const float width = float(texture.Width()), height = float(texture.Height());
    const float unitX = FontWidth() * style.scaleX * glyph.scale,
                unitY = FontHeight() * style.scaleY * glyph.scale;

    Box2 box{{x + f.leftPad * unitX, y + f.topPad * unitY},
             {x + (f.right - f.left + f.leftPad) * unitX, y + (f.bottom - f.top + f.topPad) * unitY}};
    Box2 places{{f.left, f.top}, {f.right - 1 / width, f.bottom - 1 / height}};
    if (textClip && !ClipQuadWithUV(box, places, *textClip))
        return;
    // The lean grows from the foot of the line, so small letters lean as capitals do.
    const float foot = y + 30 * style.scaleY;
    const float top = style.slant * (foot - box.min.y), bottom = style.slant * (foot - box.max.y);
    DrawTexturedQuad({{box.min.x + top, box.min.y},
                      {box.max.x + top, box.min.y},
                      {box.max.x + bottom, box.max.y},
                      {box.min.x + bottom, box.max.y}},
                     {places.min, {places.max.x, places.min.y}, places.max, {places.min.x, places.max.y}},
                     colour);
}

/// Vertex colours are doubled where there is a texture.
static Colour GlyphColour(const Colour& c)
{
    return {uint8_t(c.red >> 1), uint8_t(c.green >> 1), uint8_t(c.blue >> 1), c.alpha};
}

/// What a character adds to a line, including the letter spacing after it.
static float AddedWidth(int32_t code, const TextStyle& style)
{
    return style.letterSpacing * style.scaleX +
           (IsKeyIcon(code) ? KeyIconAdvance : GlyphAdvance(code, style));
}

/// How far a line reaches when it is drawn. Measured widths take icons for letters.
static float LineReach(const char* text, const TextStyle& style)
{
    float reach = -style.letterSpacing * style.scaleX;
    while (const int32_t code = Utf8Next(text))
        reach += AddedWidth(code, style);
    return reach;
}

static void DrawTextLine(const char* text, Point2 at, const TextStyle& style, const Colour& colour,
                         bool withIcons)
{
    const Colour halved = GlyphColour(colour);
    while (const int32_t code = Utf8Next(text))
    {
        if (!IsKeyIcon(code))
            DrawGlyph(code, at.x, at.y, style, halved);
        else if (withIcons)
            QueueIconSprite(at + Point2{KeyIconAdvance, GetFontTextureHeight(style)} * 0.5f, colour.alpha,
                            code);
        at.x += AddedWidth(code, style);
    }
}

/// As many letters as fit, and three full stops; nothing when not even those fit.
static TextState::Line FitLineWithEllipsis(const TextState::Line& line, const TextStyle& style,
                                           float available)
{
    const float dots = 3 * GlyphAdvance('.', style) + 2 * style.letterSpacing * style.scaleX;
    if (available < dots)
        return {};

    float width = dots;
    const char* const start = line.text.c_str();
    const char* end = start;
    for (const char* next = start;; end = next)
    {
        const int32_t code = Utf8Next(next);
        const float wider = width + (code ? AddedWidth(code, style) : 0);
        if (!code || wider >= available || size_t(next - start) > longestShortenedLine)
            break;
        width = wider;
    }
    return {std::string(start, end) + "...", width};
}

TextState SetTextState(const char* text, const TextStyle& style, float width, float height)
{
    return {{{text, MeasureTextWidth(text, style)}}, style, width, height};
}

/// Where a line ends and where the next one starts, which is null at the text's end.
struct LineBreak
{
    const char *end = nullptr, *next = nullptr;
};

/// A line ends at a forced break, at its last space that fits, or within a word that is longer than a whole line.
static LineBreak FindLineBreak(const char* line, const TextStyle& style, float width)
{
    const float spacing = style.letterSpacing * style.scaleX;
    LineBreak atSpace;
    float lineWidth = -spacing;
    for (const char* next = line;;)
    {
        const char* const here = next;
        const int32_t code = Utf8Next(next);
        if (!code)
            return {here, nullptr};
        if (code == int32_t(ForcedBreak))
            return {here, next};
        lineWidth += spacing + GlyphAdvance(code, style);
        if (code == ' ')
            atSpace = {here, next};
        else if (lineWidth > width && atSpace.end)
            return atSpace;
        else if (lineWidth > width && here != line)
            return {here, here};
    }
}

TextState WrapTextLines(const char* text, const TextStyle& style, float width, float height)
{
    TextState state{{}, style, width, height};
    while (text && state.lines.size() < TextState::MaxLines)
    {
        const LineBreak lineBreak = FindLineBreak(text, style, width);
        TextState::Line& line = state.lines.emplace_back();
        line.text.assign(text, lineBreak.end);
        line.width = MeasureTextWidth(line.text.c_str(), style);
        text = lineBreak.next;
    }
    return state;
}

/// Rows 0 top, 1 middle, 2 bottom; columns 0 left, 1 centre, 2 right.
struct Alignment
{
    int row = 0, column = 0;
};

static Alignment GetAlignment(uint32_t flags)
{
    const struct
    {
        uint32_t flag;
        Alignment alignment;
    } table[] = {{AlignTop, {0, 1}},    {AlignTopRight, {0, 2}},   {AlignLeft, {1, 0}},
                 {AlignCentre, {1, 1}}, {AlignRight, {1, 2}},      {AlignBottomLeft, {2, 0}},
                 {AlignBottom, {2, 1}}, {AlignBottomRight, {2, 2}}};
    for (const auto& entry : table)
        if (flags & entry.flag)
            return entry.alignment;
    return {};
}

void DrawTextState(const Point2& topLeft, const TextState& state, uint32_t flags)
{
    if (!Enter2DMode(Mode2D::Textured))
        return;
    Bind2DTexture(GetFont().texture.get());

    const TextStyle& style = state.style;
    const float lineHeight = GetFontTextureHeight(style), pitch = lineHeight + style.lineGap * style.scaleY;
    const auto [row, column] = GetAlignment(flags);
    const float count = float(state.lines.size());
    const float firstRow = row == 0   ? topLeft.y
                           : row == 1 ? topLeft.y + (state.height - pitch * count) / 2
                                      : topLeft.y + state.height - pitch * (count - 1) - lineHeight;

    for (size_t i = 0; i < state.lines.size(); ++i)
    {
        const TextState::Line* line = &state.lines[i];
        TextState::Line shortened;
        if (!(flags & TextWhole) && i + 1 == state.lines.size() && line->width > state.width)
        {
            shortened = FitLineWithEllipsis(*line, style, state.width);
            line = &shortened;
        }

        const char* const text = line->text.c_str();
        const float indent = column == 0   ? 0
                             : column == 1 ? (state.width - line->width) / 2
                                           : state.width - LineReach(text, style);
        const Point2 start{topLeft.x + indent, firstRow + float(i) * pitch};
        const auto drawBehind = [&](int dx, int dy)
        {
            const Point2 offset = Point2{float(dx), float(dy)} * effectOffset;
            DrawTextLine(text, start + offset, style, {0, 0, 0, style.colour.alpha}, false);
        };
        if (flags & TextOutline)
        {
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx)
                    if (dx || dy)
                        drawBehind(dx, dy);
        }
        else if (flags & TextShadow)
            drawBehind(1, 1);
        DrawTextLine(text, start, style, style.colour, true);
    }
}

void PrintText(const char* text, const TextStyle& style, const Box2& box, uint32_t flags)
{
    TextStyle fitted = style;
    if (flags & TextSqueeze)
    {
        const float excess = MeasureTextWidth(text, style) / (0.99f * box.Width());
        if (excess >= 1)
            fitted.scaleX /= excess;
    }
    const TextState state = flags & TextWrap ? WrapTextLines(text, fitted, box.Width(), box.Height())
                                             : SetTextState(text, fitted, box.Width(), box.Height());
    DrawTextState(box.min, state, flags);
}

void PrintTextAt(const Point2& position, const TextStyle& style, const char* text, uint32_t flags)
{
    DrawTextState(position, SetTextState(text, style, 0, 0), flags | TextWhole);
}

void PrintTextClipped(const Box2& clip, const Point2& position, const TextStyle& style, const char* text,
                      uint32_t flags)
{
    const ClipText clipping(clip);
    PrintTextAt(position, style, text, flags);
}

void PrintTextBlock(const char* text, const Box2& clip, const Box2& box, const TextStyle& style,
                    uint32_t flags)
{
    const ClipText clipping(clip);
    PrintText(text, style, box, flags);
}

int CountWordGaps(const char* text)
{
    int gaps = 0;
    while (const int32_t code = Utf8Next(text))
        gaps += code == ' ';
    return gaps;
}
