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
    const float unitX = width * style.scaleX * glyph.scale, unitY = height * style.scaleY * glyph.scale;

    Box2 box{{x + f.leftPad * unitX, y + f.topPad * unitY},
             {x + (f.right - f.left + f.leftPad) * unitX, y + (f.bottom - f.top + f.topPad) * unitY}};
    Box2 places{{f.left, f.top}, {f.right - 1 / width, f.bottom - 1 / height}};
    if (textClip && !ClipQuadWithUV(box, places, *textClip))
        return;
    const float shear = style.slant * style.scaleX * 30;
    DrawTexturedQuad(
        {{box.min.x + shear, box.min.y}, {box.max.x + shear, box.min.y}, box.max, {box.min.x, box.max.y}},
        {places.min, {places.max.x, places.min.y}, places.max, {places.min.x, places.max.y}}, colour);
}

/// Vertex colours are doubled where there is a texture.
static Colour GlyphColour(const Colour& c)
{
    return {uint8_t(c.red >> 1), uint8_t(c.green >> 1), uint8_t(c.blue >> 1), c.alpha};
}

static void DrawTextLine(const char* text, float x, float y, const TextStyle& style)
{
    const Colour colour = GlyphColour(style.colour);
    const float spacing = style.letterSpacing * style.scaleX;
    while (const int32_t code = Utf8Next(text))
        if (IsKeyIcon(code))
        {
            QueueIconSprite({x + KeyIconAdvance / 2, y + GetFontTextureHeight(style) / 2}, style.colour.alpha,
                            code);
            x += spacing + KeyIconAdvance;
        }
        else
        {
            DrawGlyph(code, x, y, style, colour);
            x += GlyphAdvance(code, style) + spacing;
        }
}

/// Ends at x: the last letter is placed first.
static void DrawTextLineRightAligned(const char* text, float x, float y, const TextStyle& style)
{
    std::vector<int32_t> codes;
    while (const int32_t code = Utf8Next(text))
        codes.push_back(code);

    const Colour colour = GlyphColour(style.colour);
    const float spacing = style.letterSpacing * style.scaleX;
    for (auto code = codes.rbegin(); code != codes.rend(); ++code)
        if (IsKeyIcon(*code))
        {
            QueueIconSprite({x - KeyIconAdvance / 2, y + GetFontTextureHeight(style) / 2}, style.colour.alpha,
                            *code);
            x -= spacing + KeyIconAdvance;
        }
        else
        {
            x -= GlyphAdvance(*code, style);
            DrawGlyph(*code, x, y, style, colour);
            x -= spacing;
        }
}

/// What one more character adds to a line that is being shortened.
static float AddedWidth(int32_t code, const TextStyle& style)
{
    const float spacing = style.letterSpacing * style.scaleX;
    return spacing + (IsKeyIcon(code) ? KeyIconAdvance : GlyphAdvance(code, style));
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

TextState WrapTextLines(const char* text, const TextStyle& style, float width, float height)
{
    TextState state{{}, style, width, height};
    const auto add = [&](const char* from, const char* to)
    {
        std::string line(from, to);
        const float measured = MeasureTextWidth(line.c_str(), style);
        state.lines.push_back({std::move(line), measured});
    };

    const float spacing = style.letterSpacing * style.scaleX;
    const char* line = text;       // where the line starts
    const char* lineEnd = nullptr; // the last place at which it may end, and where the next one would start
    const char* afterBreak = nullptr;
    float lineWidth = 0;
    for (const char* next = text; state.lines.size() < TextState::MostLines;)
    {
        const char* const here = next;
        const int32_t code = Utf8Next(next);
        if (!code || code == int32_t(ForcedBreak))
        {
            add(line, here);
            if (!code)
                break;
            line = next;
            lineEnd = nullptr;
            lineWidth = 0;
            continue;
        }
        if (code == ' ')
        {
            lineEnd = here;
            afterBreak = next;
        }
        lineWidth += GlyphAdvance(code, style) + spacing;
        if (lineWidth - spacing > width && lineEnd && code != ' ')
        {
            add(line, lineEnd);
            line = next = afterBreak; // measure the word again, on its new line
            lineEnd = nullptr;
            lineWidth = 0;
        }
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
        TextState::Line line = state.lines[i];
        if (!(flags & TextWhole) && i + 1 == state.lines.size() && line.width > state.width)
            line = FitLineWithEllipsis(line, style, state.width);

        const float y = firstRow + float(i) * pitch;
        const auto draw = [&](float dx, float dy, const TextStyle& inStyle)
        {
            if (column == 2)
                DrawTextLineRightAligned(line.text.c_str(), topLeft.x + state.width + dx, y + dy, inStyle);
            else
                DrawTextLine(line.text.c_str(),
                             topLeft.x + (column == 1 ? (state.width - line.width) / 2 : 0) + dx, y + dy,
                             inStyle);
        };

        TextStyle dark = style;
        dark.colour = {0, 0, 0, style.colour.alpha};
        if (flags & TextOutline)
        {
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx)
                    if (dx || dy)
                        draw(float(dx) * effectOffset, float(dy) * effectOffset, dark);
        }
        else if (flags & TextShadow)
            draw(effectOffset, effectOffset, dark);
        draw(0, 0, style);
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
