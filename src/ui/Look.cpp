#include "ui/Look.h"

#include "core/GameState.h"
#include "core/Strings.h"
#include "input/PlayerInput.h"
#include "render/DisplaySettings.h"
#include "render/VideoPlayer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <string_view>

namespace look
{
static FloatTweakVariable windowGrey{"ui/popup/window_col", 0.052f, 0, 1};
static FloatTweakVariable borderGrey{"ui/popup/border_col", 0.25f, 0, 1};
static FloatTweakVariable borderSize{"ui/popup/border_size", 0.0014f, 0, 0.03f};
static FloatTweakVariable popupTitleSize{"ui/popup/titlesize", 18, 0, 100};
static FloatTweakVariable popupTitleGap{"ui/popup/titlexgap", 0.015f, 0, 0.1f};
static FloatTweakVariable minPopupTitleWidth{"ui/popup/titleswipeminwidth", 0, 0, 1};
static FloatTweakVariable popupSegmentGap{"ui/popup/segmentygap", 0, 0, 0.1f}; ///< below the title
static FloatTweakVariable popupBarSize{"ui/popup/bar_size", &popupBar, 0, 0.1f};
static BoolTweakVariable popupHasHints{"ui/popup/button_bar", true};
static FloatTweakVariable popupShade{"ui/popup/background_fade", 0.6f, 0, 1};
static IntTweakVariable titleLineAlpha{"ui/base_screen/top_bar_outlines_alpha", 255, 0, 255};
static FloatTweakVariable outlineThickness{"ui/outline_thickness", 0.0018f, 0, 0.03f};
static FloatTweakVariable buttonSize{"ui/button_size", 0.02255f, 0, 0.05f};
static FloatTweakVariable promptSize{"ui/button_prompts/font_size", 14, 0, 100};
static FloatTweakVariable promptGap{"ui/button_prompts/button_xgap", 0.02f, 0, 0.05f};
static FloatTweakVariable letterButtonSize{"ui/button_prompts/abxy_size", 1.175f, 0, 10};
static FloatTweakVariable directionButtonSize{"ui/button_prompts/udlr_size", 1.175f, 0, 10};

/// The game's name, in the middle of a strip over the menus.
static struct
{
    FloatTweakVariable x{"ui/tarvexlogo/tarvex_logo_x", 0.07f, 0, 1};
    FloatTweakVariable y{"ui/tarvexlogo/tarvex_logo_y_offset", 0.03f, 0, 0.75f};
    FloatTweakVariable height{"ui/tarvexlogo/tarvex_logo_size", 0.09f, 0, 0.75f}; ///< of the strip
    FloatTweakVariable shadow{"ui/tarvexlogo/logo_shadow", 0, 0, 1};              ///< how dark it is
    FloatTweakVariable size{"ui/tarvexlogo/fontsize", 140, 10, 140};              ///< 140 fills its place
    FloatTweakVariable slant{"ui/tarvexlogo/fontskew", 0.6293f, 0, 1};
    FloatTweakVariable gap{"ui/tarvexlogo/fontgap", 0, 0, 10}; ///< between letters, in hundredths of the word
} logo;

Pictures pictures;

void LoadPictures()
{
    const auto load = [](const char* name) { return OpenTextureFromFile(name, true); };
    pictures.digits = load("overlays/digits.tex");
    pictures.signs = load("overlays/signs.tex");
    pictures.logo = load("frontend/tarvex_logo.tex");
    pictures.ellipse = load("frontend/overlay_ellipse.tex");
    const char* const weather[] = {"sunny", "cloudy", "rainy", "sunset"};
    for (int i = 0; i < 4; ++i)
        pictures.weather[i] = load((std::string("frontend/weather_") + weather[i] + ".tex").c_str());
    // By the letters of hints: the third button, Y in them, lies on the left of a pad.
    const char* const pad[] = {"a",       "b",          "y",           "x",
                               "up_down", "left_right", "right_stick", "up_down_left_right"};
    for (int i = 0; i < 8; ++i)
        pictures.pad[i] = load((std::string("frontend/pad_") + pad[i] + "_button.tex").c_str());
}

Colour Grey(float level)
{
    const auto grey = uint8_t(level * 255);
    return {grey, grey, grey};
}
Colour WindowColour()
{
    return Grey(windowGrey);
}
Colour BorderColour()
{
    return Grey(borderGrey);
}

Colour ScaleColour(const Colour& c, float factor)
{
    return {uint8_t(float(c.red) * factor), uint8_t(float(c.green) * factor), uint8_t(float(c.blue) * factor),
            c.alpha};
}

// Shapes

Box2 WholeScreen()
{
    constexpr float over = 0.01f;
    return {{ScreenLeft() - over, -over}, {ScreenRight() + over, ScreenBottom + over}};
}

Box2 WholePicture()
{
    const bool isRace = GetGameStateFlags() & InRace;
    const float beside = isRace ? (ScreenRight() - ScreenLeft()) * float(ScreenCount() / 2) : 0;
    const Box2 screen = WholeScreen();
    return {{screen.min.x - beside, screen.min.y}, {screen.max.x + beside, screen.max.y}};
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

void DrawLeaningBar(const Box2& box, const Colour& colour, float slope)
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

static TextStyle EllipseStyle(const Box2& box)
{
    constexpr float pointsOverWidth = 187.5f;
    return TextStyle(pointsOverWidth * box.Width(), paper);
}

void DrawEllipseLabel(const Box2& box, const std::string& text)
{
    DrawSpriteFull(pictures.ellipse, box);
    PrintText(text.c_str(), EllipseStyle(box), box, AlignCentre);
}

void DrawEllipseLabelClipped(const Box2& box, const Box2& clip, const std::string& text)
{
    DrawSpriteClipped(pictures.ellipse, WholeTexture, box, clip);
    PrintTextBlock(text.c_str(), clip, box, EllipseStyle(box), AlignCentre);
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

Skin skin = Skin::Neutral;
static float light[3] = {128, 128, 128}; ///< red, green and blue, on their way to the skin's

void UpdateSkin()
{
    for (int i = 0; i < 3; ++i)
        light[i] += (float(uint32_t(skin) >> (16 - 8 * i) & 0xFF) - light[i]) * 0.1f;
}

static uint32_t LightColour()
{
    uint32_t colour = 0xFF;
    for (const float part : light)
        colour = colour << 8 | uint32_t(part / backgroundGain + 0.5f);
    return colour;
}

/// Letter by letter, cut out of the picture along its slant.
static void DrawLogoLetters(const Point2& corner, float high, const Colour& colour)
{
    constexpr float widthOverHeight = 5.75f, usualSlant = 0.6293f;
    constexpr float lean = 0.25f; // to the left for each unit down
    constexpr float cuts[] = {0, 0.15f, 0.317f, 0.457f, 0.602f, 0.789f, 1};
    if (!HasPicture(pictures.logo) || !Enter2DMode(Mode2D::Textured))
        return;
    Bind2DTexture(pictures.logo);
    const float wide = high * widthOverHeight, bottom = corner.y + high;
    const float leanOffset = lean * high * logo.slant / usualSlant, cutOffset = lean / widthOverHeight;
    for (int i = 0; i < 6; ++i)
    {
        const float from = cuts[i], to = cuts[i + 1], x = corner.x + wide * logo.gap / 100 * float(i);
        const float left = x + from * wide, right = x + to * wide;
        DrawTexturedQuad(
            {{left, corner.y}, {right, corner.y}, {right - leanOffset, bottom}, {left - leanOffset, bottom}},
            {{from, 0}, {to, 0}, {to - cutOffset, 1}, {from - cutOffset, 1}}, colour);
    }
}

static void DrawTarvexLogo()
{
    const float high = 0.44f * logo.height * logo.size / 140;
    const Point2 corner{logo.x, logo.y + (logo.height - high) / 2};
    if (logo.shadow > 0)
        DrawLogoLetters(corner + Point2{0.003f, 0.003f}, high, {0, 0, 0, uint8_t(logo.shadow * 255)});
    DrawLogoLetters(corner, high, NeutralTint);
}

void DrawBackdrop()
{
    const Box2 whole = WholeScreen();
    const float left = whole.min.x, right = whole.max.x;
    // The video is 4:3: a wide picture shows its middle.
    const float over = std::max(0.0f, (right - left) * 0.75f - whole.Height()) / 2, top = whole.min.y - over,
                bottom = whole.max.y + over;
    End2D();
    DrawVideoFrame({{left, top, 0}, {right, top, 0}, {right, bottom, 0}, {left, bottom, 0}}, LightColour());
    // The list stands on the dark side.
    DrawFade({whole.min, {left + 0.85f, whole.max.y}}, Faded(night, 0.8f));
    DrawShade({whole.min, {right, 0.16f}}, Faded(night, 0.75f), Faded(night, 0));
    DrawShade({{left, 0.56f}, whole.max}, Faded(night, 0), Faded(night, 0.85f));
    DrawTarvexLogo();
}

/// The red line at the end of a dark field.
static void DrawDivider(const Point2& top, float height, const Colour& colour = red)
{
    const Colour clear = Faded(colour, 0);
    DrawOutlinedLine(top, {top.x - height * SlantSlope, top.y + height},
                     {0.4f * outlineThickness, 0.2f * outlineThickness, colour, clear, clear});
}

/// Where the slanted line of the page begins: the left end of the title.
static Point2 slant{1 - margin, 0.75f * margin};

void ResetSlant()
{
    slant = {1 - margin, 0.75f * margin};
}

void DrawTopBar(const std::string& title, const std::string& player)
{
    const float top = topBarBottom - subtitleHeight - titleHeight;
    if (!title.empty())
    {
        const float width = Width(title, heading);
        slant = {1 - margin - width - 0.02f, top};
        DrawBar({slant, {WholePicture().max.x, top + titleHeight}}, redDark, LeftReachOut);
        DrawDivider(slant, titleHeight, Faded(red, float(titleLineAlpha) / 255));
        Print(title, {1 - margin, top + titleHeight / 2}, heading, paper, Right);
    }
    if (!player.empty())
        Print(player, {1 - margin, topBarBottom - subtitleHeight / 2}, label, steel, Right);
}

static bool IsDirection(char button)
{
    return button == 'u' || button == 'U' || button == 'l' || button == 'n';
}

/// Of the device that was pressed last. A pad that has been unplugged can't answer a question.
static Texture* HintIcon(char button)
{
    // Copying, deleting and pasting are keys of their own, and a pad's two upper buttons.
    const char onPad = button == 'C' || button == 'd' ? 'Y' : button == 'V' ? 'X' : button;
    const size_t i = std::string_view("ABXYulnU").find(onPad);
    const bool isPadInHand = lastUsedDevice == platform::DeviceKind::Pad && IsLastUsedDeviceThere();
    if (isPadInHand && i != std::string_view::npos)
        return pictures.pad[i];
    return KeyIconTexture(button == 'c' ? 'C' : button);
}

static float HintIconSize(char button)
{
    return buttonSize * (IsDirection(button) ? directionButtonSize : letterButtonSize);
}

constexpr float hintGap = 0.007f;

static float HintWidth(const Hint& hint)
{
    return HintIconSize(hint.button) + hintGap + Width(hint.text, promptSize);
}

/// With the gap after each.
static float HintsWidth(const std::vector<Hint>& hints, bool onLeft)
{
    float width = 0;
    for (const Hint& hint : hints)
        if (IsDirection(hint.button) == onLeft)
            width += HintWidth(hint) + promptGap;
    return width;
}

void DrawHintsIn(float left, float right, float y, const std::vector<Hint>& hints)
{
    // Texts in wordy languages become narrower before both sides meet.
    const float wanted = HintsWidth(hints, true) + HintsWidth(hints, false) - promptGap;
    float icons = 0;
    for (const Hint& hint : hints)
        icons += HintIconSize(hint.button) + hintGap + promptGap;
    const float squeeze = std::clamp((right - left - icons) / std::max(wanted - icons, 0.001f), 0.3f, 1.0f);
    for (const Hint& hint : hints)
    {
        const float icon = HintIconSize(hint.button), letters = Width(hint.text, promptSize) * squeeze;
        const float width = icon + hintGap + letters;
        const bool onLeft = IsDirection(hint.button);
        const float x = onLeft ? left : right - width;
        DrawSpriteFull(HintIcon(hint.button), {{x, y - icon / 2}, {x + icon, y + icon / 2}});
        Print(hint.text, {x + icon + hintGap, y}, promptSize, paper, Left, letters);
        (onLeft ? left : right) += onLeft ? width + promptGap : -width - promptGap;
    }
}

void DrawHints(const std::vector<Hint>& hints)
{
    const float height = bottomBarBottom - bottomBarTop, lean = height * SlantSlope;
    const float leftmost = margin + HintsWidth(hints, true) + lean,
                rightmost = 1 - margin - HintsWidth(hints, false);
    const float divide = std::min(std::max(slant.x - (bottomBarTop - slant.y) * SlantSlope, leftmost),
                                  std::max(rightmost, leftmost));
    const Box2 whole{{WholePicture().min.x, bottomBarTop}, {WholePicture().max.x, bottomBarBottom}};
    DrawBar({{divide, whole.min.y}, whole.max}, WindowColour(), LeftReachOut);
    DrawBar({whole.min, {divide, whole.max.y}}, redDark, RightCutIn);
    DrawDivider({divide, whole.min.y}, height);
    DrawHintsIn(margin, 1 - margin, (bottomBarTop + bottomBarBottom) / 2, hints);
}

void DrawPanel(const Box2& box, float strength, bool toTheEdge)
{
    Box2 whole = box;
    if (toTheEdge)
        whole.max.x = WholePicture().max.x;
    DrawRoundedBox(whole, Faded(night, strength), toTheEdge ? uint32_t(SquareRight) : 0);
}

void DrawPopupWindow(const Box2& box, const PopupStyle& style)
{
    if (style.shade)
        DrawRectangle(WholePicture(), Faded(night, popupShade));
    Box2 body = box;
    if (!style.title.empty())
    {
        const float width = std::min(Width(style.title, popupTitleSize), box.Width() - 0.06f);
        const float swipe = std::max(width + 0.025f + popupTitleGap, float(minPopupTitleWidth));
        DrawBar({{box.max.x - swipe, box.min.y}, {box.max.x, box.min.y + popupBar}}, red, LeftReachOut);
        Print(style.title, {box.max.x - popupTitleGap, box.min.y + popupBar / 2}, popupTitleSize, paper,
              Right, width);
        body.min.y += popupBar + popupSegmentGap;
    }
    DrawRectangle(body, style.colour);
    DrawBoxOutline(body, BorderColour(), borderSize);
    if (style.hints.empty() || !popupHasHints)
        return;
    const float bar = body.max.y - popupBar;
    DrawRectangle({{body.min.x, bar}, body.max}, {0, 0, 0, 150});
    DrawHintsIn(box.min.x + 0.015f, box.max.x - 0.015f, bar + popupBar / 2, style.hints);
}
}
