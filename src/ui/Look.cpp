#include "ui/Look.h"

#include "core/Strings.h"
#include "core/Texts.h"
#include "render/DisplaySettings.h"
#include "render/VideoPlayer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

namespace look
{
Pictures pictures;
bool padInHand = true;

void LoadPictures()
{
    const auto load = [](const char* name) { return OpenTextureFromFile(name, true); };
    pictures.digits = load("overlays/digits.tex");
    pictures.signs = load("overlays/signs.tex");
    pictures.hero = load("frontend/hero.tex");
    pictures.logo = load("frontend/tarvex_logo.tex");
    const char* const weather[] = {"sunny", "cloudy", "rainy", "sunset"};
    for (int i = 0; i < 4; ++i)
        pictures.weather[i] = load((std::string("frontend/weather_") + weather[i] + ".tex").c_str());
    const char* const pad[] = {"a", "b", "x", "y", "up_down", "left_right"};
    const char* const keys[] = {"a_button", "b_button_english", "x_button_english",
                                "y_button", "up_down_button",   "left_right_button"};
    for (int i = 0; i < 6; ++i)
    {
        pictures.pad[i] = load((std::string("frontend/pad_") + pad[i] + "_button.tex").c_str());
        pictures.keys[i] = load((std::string("frontend/pc_") + keys[i] + ".tex").c_str());
    }
}

// Shapes

Box2 WholeScreen()
{
    constexpr float over = 0.01f;
    return {{ScreenLeft() - over, -over}, {ScreenRight() + over, ScreenBottom + over}};
}

float Pixel()
{
    return ScreenBottom / float(currentMode.height);
}

void DrawBar(const Box2& box, const Colour& a, const Colour& b, float fill, uint32_t ends)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    Point2 corners[4] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
    SlantCorners(corners, ends);
    DrawSlantedBar(box, a, b, fill, ends);
    // The soft edge lies outside the bar, so that bars which touch leave no gap.
    const float soft = Pixel() * 1.15f;
    const auto edge = [&](const Point2& top, const Point2& bottom, float way, const Colour& colour)
    {
        if (top.x == bottom.x)
            return;
        const uint32_t full = VertexColour(colour), none = VertexColour(Faded(colour, 0));
        DrawFlatQuad({top, {top.x + way, top.y}, {bottom.x + way, bottom.y}, bottom},
                     {full, none, none, full});
    };
    edge(corners[0], corners[3], -soft, a);
    edge(corners[1], corners[2], soft, fill >= 1 ? a : b);
}

void DrawLeaning(const Box2& box, const Colour& colour, float slope)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    const float lean = box.Height() * slope / 2, soft = Pixel() * 1.15f;
    const uint32_t c = VertexColour(colour), none = VertexColour(Faded(colour, 0));
    const Point2 a{box.min.x + lean, box.min.y}, b{box.max.x + lean, box.min.y},
        d{box.max.x - lean, box.max.y}, e{box.min.x - lean, box.max.y}, way{soft, 0};
    DrawFlatQuad({a, b, d, e}, {c, c, c, c});
    DrawFlatQuad({a - way, a, e, e - way}, {none, c, c, none});
    DrawFlatQuad({b, b + way, d + way, d}, {c, none, none, c});
}

void DrawGlow(const Point2& centre, const Point2& radius, const Colour& colour)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    constexpr int sides = 40, rings = 6;
    const auto at = [&](int side, int ring) -> BatchVertex16
    {
        const float a = float(side) / sides * 2 * std::numbers::pi_v<float>, t = float(ring) / rings;
        const float alpha = (1 - t * t) * (1 - t * t);
        return {{centre.x + std::cos(a) * radius.x * t, centre.y + std::sin(a) * radius.y * t, Ui2DDepth},
                VertexColour(Faded(colour, alpha))};
    };
    for (int ring = 0; ring < rings; ++ring)
        for (int side = 0; side < sides; ++side)
            AddBatchQuad16({at(side, ring), at(side + 1, ring), at(side + 1, ring + 1), at(side, ring + 1)});
}

void DrawFade(const Box2& box, const Colour& colour, bool fromRight)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    constexpr int steps = 12;
    const auto at = [&](int i)
    {
        const float t = float(i) / steps, gone = std::clamp((t - 0.3f) / 0.7f, 0.0f, 1.0f);
        const float alpha = 1 - gone * gone * (3 - 2 * gone);
        const float x = fromRight ? box.max.x - box.Width() * t : box.min.x + box.Width() * t;
        return std::pair{x, VertexColour(Faded(colour, alpha))};
    };
    for (int i = 0; i < steps; ++i)
    {
        const auto [x0, c0] = at(i);
        const auto [x1, c1] = at(i + 1);
        DrawFlatQuad({{x0, box.min.y}, {x1, box.min.y}, {x1, box.max.y}, {x0, box.max.y}}, {c0, c1, c1, c0});
    }
}

void DrawShade(const Box2& box, const Colour& top, const Colour& bottom)
{
    if (!Enter2DMode(Mode2D::Flat))
        return;
    const uint32_t a = VertexColour(top), b = VertexColour(bottom);
    DrawFlatQuad({box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}}, {a, a, b, b});
}

/// Textures are drawn at twice the vertex colour.
static Colour Tint(const Colour& c)
{
    return {uint8_t(c.red / 2), uint8_t(c.green / 2), uint8_t(c.blue / 2), c.alpha};
}

void DrawSign(Sign sign, const Point2& centre, float size, const Colour& colour, float angle)
{
    constexpr float u = 1 / 8.0f, v = 1 / 4.0f;
    const Point2 place{float(sign % 8) * u, float(sign / 8) * v}, half{size / 2, size / 2};
    const Box2 places{place, place + Point2{u, v}}, box{centre - half, centre + half};
    if (angle == 0)
        DrawSprite(pictures.signs, places, box, Tint(colour));
    else
        DrawRotatedSprite(pictures.signs, places, box, centre, angle, Tint(colour));
}

// Numbers

constexpr float digitInCell = 0.775f; ///< how high a digit is, of its cell
constexpr float digitAdvance = 0.82f; ///< what it adds to a line, of its height

float NumberWidth(size_t digits, float height)
{
    return float(digits) * digitAdvance * height;
}

float DrawNumber(const std::string& digits, const Point2& at, float height, const Colour& colour, bool right)
{
    const float cell = height / digitInCell, width = NumberWidth(digits.size(), height);
    float x = (right ? at.x - width : at.x) + digitAdvance * height / 2;
    for (const char digit : digits)
    {
        const int number = digit == 'N' ? 10 : digit - '0';
        const Point2 place{float(number % 8) / 8, float(number / 8) / 2};
        if (digit != ' ')
            DrawSprite(
                pictures.digits, {place, place + Point2{1 / 8.0f, 1 / 2.0f}},
                {{x - cell / 2, at.y + height / 2 - cell / 2}, {x + cell / 2, at.y + height / 2 + cell / 2}},
                Tint(colour));
        x += digitAdvance * height;
    }
    return width;
}

// Letters

void Print(const std::string& text, const Point2& at, float size, const Colour& colour, Side side, float room,
           bool shadow)
{
    TextStyle style(size, colour);
    const float width = MeasureTextWidth(text.c_str(), style);
    if (room > 0 && width > room)
        style.scaleX *= room / width;
    const uint32_t align = side == Left ? AlignLeft : side == Middle ? AlignCentre : AlignRight;
    PrintTextAt(at, style, text.c_str(), align | TextWhole | (shadow ? uint32_t(TextShadow) : 0));
}

float Width(const std::string& text, float size)
{
    return MeasureTextWidth(text.c_str(), TextStyle(size));
}

std::string Running(const std::string& time)
{
    std::string out;
    for (const char c : time)
        out +=
            c >= '0' && c <= ':' ? ShiftCharacterCodes(std::string(1, c).c_str(), 0x150) : std::string(1, c);
    return out;
}

// Pages

void DrawBackdrop(bool withRider, Skin skin)
{
    const Box2 whole = WholeScreen();
    const float left = whole.min.x, right = whole.max.x;
    // The video is 4:3: a wide picture shows its middle.
    const float over = std::max(0.0f, (right - left) * 0.75f - whole.Height()) / 2, top = whole.min.y - over,
                bottom = whole.max.y + over;
    End2D();
    DrawVideoFrame({{left, top, 0}, {right, top, 0}, {right, bottom, 0}, {left, bottom, 0}}, uint32_t(skin));
    if (withRider)
    {
        const float size = 0.86f, x = std::max(ScreenRight() - size + 0.07f, 0.31f);
        DrawSpriteFull(pictures.hero, {{x, 0.005f}, {x + size, 0.005f + size}});
    }
    // The list stands on the dark side.
    DrawFade({whole.min, {left + 0.85f, whole.max.y}}, Faded(night, 0.8f));
    DrawShade({whole.min, {right, 0.16f}}, Faded(night, 0.75f), Faded(night, 0));
    DrawShade({{left, 0.56f}, whole.max}, Faded(night, 0), Faded(night, 0.85f));
    DrawSpriteFull(pictures.logo, {{margin, 0.0533f}, {margin + 0.23f, 0.0533f + 0.04f}});
}

/// The red line at the end of a dark field.
static void DrawDivide(const Point2& top, float height)
{
    const Colour clear = Faded(red, 0);
    DrawOutlinedLine(top, {top.x - height * SlantSlope, top.y + height},
                     {0.0014f, 0.0008f, red, clear, clear});
}

/// Where the slanted line of the page begins: the left end of the title.
static Point2 slant{1 - margin, 0.0375f};

void DrawTopBar(const std::string& title, const std::string& player)
{
    const float top = topBarBottom - subtitleHeight - titleHeight;
    if (!title.empty())
    {
        const float width = Width(title, heading);
        slant = {1 - margin - width - 0.02f, top};
        DrawBar({slant, {WholeScreen().max.x, top + titleHeight}}, redDark, LeftReachOut);
        DrawDivide(slant, titleHeight);
        Print(title, {1 - margin, top + titleHeight / 2}, heading, paper, Right);
    }
    if (!player.empty())
        Print(player, {1 - margin, topBarBottom - subtitleHeight / 2}, label, steel, Right);
}

static Texture* HintIcon(char button)
{
    const size_t i = std::string_view("ABXYul").find(button);
    return i == std::string_view::npos ? nullptr : padInHand ? pictures.pad[i] : pictures.keys[i];
}

constexpr float hintIcon = 0.0265f, hintGap = 0.007f, betweenHints = 0.02f;

void DrawHintsIn(float left, float right, float y, const std::vector<Hint>& hints)
{
    for (const Hint& hint : hints)
    {
        const bool onLeft = hint.button == 'u' || hint.button == 'l';
        const float width = hintIcon + hintGap + Width(hint.text, label);
        const float x = onLeft ? left : right - width;
        DrawSpriteFull(HintIcon(hint.button), {{x, y - hintIcon / 2}, {x + hintIcon, y + hintIcon / 2}});
        Print(hint.text, {x + hintIcon + hintGap, y}, label, paper);
        (onLeft ? left : right) += onLeft ? width + betweenHints : -width - betweenHints;
    }
}

static float HintsWidth(const std::vector<Hint>& hints, bool onLeft)
{
    float width = 0;
    for (const Hint& hint : hints)
        if ((hint.button == 'u' || hint.button == 'l') == onLeft)
            width += hintIcon + hintGap + Width(hint.text, label) + betweenHints;
    return width;
}

void DrawHints(const std::vector<Hint>& hints)
{
    // The title's slanted end goes on through the page and divides the bar.
    const float height = bottomBarBottom - bottomBarTop, lean = height * SlantSlope;
    float divide = slant.x - (bottomBarTop - slant.y) * SlantSlope;
    divide =
        std::clamp(divide, margin + HintsWidth(hints, true) + lean, 1 - margin - HintsWidth(hints, false));
    const Box2 whole{{WholeScreen().min.x, bottomBarTop}, {WholeScreen().max.x, bottomBarBottom}};
    DrawBar({{divide, whole.min.y}, whole.max}, window, LeftReachOut);
    DrawBar({whole.min, {divide, whole.max.y}}, redDark, RightCutIn);
    DrawDivide({divide, whole.min.y}, height);
    DrawHintsIn(margin, 1 - margin, (bottomBarTop + bottomBarBottom) / 2, hints);
}

void DrawPanel(const Box2& box, float strength, bool toTheEdge)
{
    Box2 whole = box;
    if (toTheEdge)
        whole.max.x = WholeScreen().max.x;
    DrawRoundedBox(whole, Faded(night, strength), toTheEdge ? uint32_t(SquareRight) : 0);
}

void DrawPopup(const Box2& box, const std::string& title, const std::vector<Hint>& hints)
{
    constexpr float bar = 0.036f;
    DrawRectangle(WholeScreen(), Faded(night, 0.6f));
    Box2 body = box;
    if (!title.empty())
    {
        const float width = Width(title, text);
        DrawBar({{box.max.x - width - 0.04f, box.min.y}, {box.max.x, box.min.y + bar}}, red, LeftReachOut);
        Print(title, {box.max.x - 0.015f, box.min.y + bar / 2}, text, paper, Right);
        body.min.y += bar;
    }
    DrawRectangle(body, window);
    DrawBoxOutline(body, border, 0.0014f);
    DrawRectangle({{body.min.x, body.max.y - bar}, body.max}, {0, 0, 0, 150});
    DrawHintsIn(box.min.x + 0.015f, box.max.x - 0.015f, box.max.y - bar / 2, hints);
}

// Lists

/// Capitals are 25 texels high, a line 44.
static float LineHeight(float size)
{
    return GetFontTextureHeight(TextStyle(size));
}
constexpr float growth = 1.3f; ///< of the selected row's letters

float RowHeight(float size)
{
    return 0.9f * LineHeight(size * growth);
}

float ListHeight(const List& list)
{
    const size_t rows =
        list.window ? std::min(list.rows.size(), size_t(2 * list.window + 1)) : list.rows.size();
    return (float(rows) + 0.44f) * RowHeight(list.size);
}

static void DrawHighlight(const Box2& box)
{
    DrawBar(box, red, Faded(red, 0), 0.4f, LeftReachOut);
    DrawBar({box.min, {std::min(box.min.x + 0.08f, box.max.x), box.max.y}}, {0, 0, 0}, {0, 0, 0, 0}, 0.1f,
            LeftReachOut);
}

static void DrawArrow(const Point2& at, float way)
{
    DrawSign(way < 0 ? SignAhead : SignBehind, at, 0.022f, red);
}

void DrawList(const List& list, const Point2& at)
{
    const float height = RowHeight(list.size), grown = height * 1.44f;
    const int count = int(list.rows.size()), half = list.window;
    int first = 0, last = count - 1;
    if (half && count > 2 * half + 1)
    {
        first = std::clamp(list.selection - half, 0, count - 1 - 2 * half);
        last = first + 2 * half;
    }
    float widest = 0;
    for (const Row& row : list.rows)
        widest = std::max(widest, Width(row.text, list.size * growth) + (row.icon || row.locked ? grown : 0));
    const float length = std::min(std::max(widest + 0.02f, list.shortest), list.longest);

    float y = at.y;
    for (int i = first; i <= last; ++i)
    {
        const Row& row = list.rows[size_t(i)];
        const bool selected = i == list.selection;
        const float high = selected ? grown : height, centre = y + high / 2;
        if (selected)
            DrawHighlight({{at.x - 0.01f, y}, {at.x + length + 0.01f, y + high}});
        float x = at.x;
        Texture* const icon = row.locked ? startUpIcons.padlock : row.icon;
        if (icon)
        {
            const float side = height * 0.8f;
            DrawSpriteFull(icon, {{x, centre - side / 2}, {x + side, centre + side / 2}},
                           row.locked ? Colour{110, 110, 110, 200} : NeutralTint);
            x += side + 0.008f;
        }
        Colour colour = selected ? paper : quiet;
        if (row.locked)
            colour = {105, 105, 105};
        Print(row.text, {x, centre}, selected ? list.size * growth : list.size, colour, Left,
              at.x + length - x);
        y += high;
    }
    if (first > 0)
        DrawArrow({at.x + 0.012f, at.y - 0.016f}, -1);
    if (last < count - 1)
        DrawArrow({at.x + 0.012f, y + 0.016f}, 1);
}

void DrawMenu(const List& list, float x)
{
    DrawList(list, {x, middle - ListHeight(list) / 2});
}

void DrawChoices(const std::vector<std::string>& choices, int selection, const Point2& at, float size)
{
    const float gap = 0.05f, height = RowHeight(size) * 1.2f;
    float width = -gap;
    for (size_t i = 0; i < choices.size(); ++i)
        width += Width(choices[i], size) + gap;
    float x = at.x - width / 2;
    for (size_t i = 0; i < choices.size(); ++i)
    {
        const float wide = Width(choices[i], size);
        if (int(i) == selection)
            DrawBar({{x - 0.022f, at.y - height / 2}, {x + wide + 0.022f, at.y + height / 2}}, red,
                    LeftStraddle | RightStraddle);
        Print(choices[i], {x, at.y}, size, int(i) == selection ? paper : quiet);
        x += wide + gap;
    }
}
}
