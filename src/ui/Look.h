#pragma once
// The look of the interface in one place: colours, sizes of letters, the grid, and what every page is put together
// from. Screen units: x 0..1 and y 0..0.75, at least an eighth more on both sides of a wide picture.

#include "core/TweakVariables.h"
#include "ui/Shapes.h"
#include "ui/Sprites.h"
#include "ui/Text.h"

#include <string>
#include <vector>

namespace look
{
// Colours, by their names in assets/pictures/style.css

constexpr Colour night{6, 8, 13}, steel{141, 155, 176}, paper{244, 241, 234};
constexpr Colour red{240, 48, 28}, redLit{255, 95, 58}, redDusk{163, 20, 10}, redDark{92, 10, 8};
constexpr Colour quiet{210, 210, 210}; ///< what is not selected
Colour Grey(float level);              ///< 0 to 1
/// Bars and popups, and the line around them.
Colour WindowColour();
Colour BorderColour();

/// The same colour at a part of its strength.
constexpr Colour Faded(const Colour& c, float alpha)
{
    return {c.red, c.green, c.blue, uint8_t(float(c.alpha) * alpha)};
}
/// Darker, with the same alpha.
Colour ScaleColour(const Colour& c, float factor);

// Letters: three sizes in points. Numbers that are read at speed are larger and have a picture of their own.

constexpr float label = 14, text = 18, heading = 28;

// The grid: twenty columns of 0.05, rows of 0.01.

constexpr float margin = 0.05f; ///< nothing that must be read lies further out
inline FloatTweakVariable topBarBottom{"ui/topbarybottom", 0.125f, 0, 0.75f};
inline FloatTweakVariable titleHeight{"ui/topbartitleheight", 0.0435f, 0, 0.2f}; ///< a line of 28 points
inline FloatTweakVariable subtitleHeight{"ui/topbarsubtitleheight", 0.03f, 0, 0.2f};
inline FloatTweakVariable bottomBarTop{"ui/bottombarytop", 0.66f, 0, 0.75f};
inline FloatTweakVariable bottomBarBottom{"ui/bottombarybottom", 0.70f, 0, 0.75f};
/// Where the pages' content ends.
inline FloatTweakVariable contentBottom{"ui/bottombarytop2", 0.66f, 0, 0.75f};
/// Half way between the bars.
inline float ContentMiddle()
{
    return (topBarBottom + contentBottom) / 2;
}
/// The screen that shows the page, and a little more, so that no seam shows at its edge.
Box2 WholeScreen();
/// The same, but in a race with the screens beside it, which are black around menus.
Box2 WholePicture();

// Flat shapes with soft ends: the default picture has no multisampling, and a slanted end would show steps.

/// How wide a pixel is.
float Pixel();
/// DrawSlantedBar with slanted ends that are soft over one pixel.
void DrawBar(const Box2& box, const Colour& a, const Colour& b, float fill = 0, uint32_t ends = 0);
inline void DrawBar(const Box2& box, const Colour& colour, uint32_t ends = 0)
{
    DrawBar(box, colour, colour, 1, ends);
}
/// A bar whose ends lean by their own slope, as the large digits do.
void DrawLeaningBar(const Box2& box, const Colour& colour, float slope);
constexpr float digitSlope = 0.249f;
/// From one colour at the top to another at the bottom.
void DrawShade(const Box2& box, const Colour& top, const Colour& bottom);
/// Light that fades towards an ellipse's edge.
void DrawGlow(const Point2& centre, const Point2& radius, const Colour& colour);
/// Dark at the left end, or at the right one, and gone at the other without a visible step.
void DrawFade(const Box2& box, const Colour& colour, bool fromRight = false);

// Pictures

struct Pictures
{
    Texture *digits = nullptr, *signs = nullptr, *logo = nullptr, *ellipse = nullptr;
    Texture* weather[4]{};
    Texture* pad[8]{}; ///< buttons, for the hints A, B, X, Y, u, l, n and U
};
extern Pictures pictures;
void LoadPictures();

/// Cells of "signs".
enum Sign : uint8_t
{
    SignAhead,
    SignBehind,
    SignWatch,
    SignFlag,
    SignBest,
    SignWarning,
    SignTurn,
    SignRider,
    SignPlayer,
    SignPause,
    SignPlay,
    SignStart,
    SignBack,
    SignStep,
    SignSlow,
    SignFast,
    SignOn,
    SignEnd,
    SignCamera,
    SignHelmet,
    SignNetwork
};
void DrawSign(Sign sign, const Point2& centre, float size, const Colour& colour, float angle = 0);

/// Two or three letters in an ellipse; the box is twice as wide as high.
void DrawEllipseLabel(const Box2& box, const std::string& text);
/// The same, cut off at the edges of a box: for lists that scroll.
void DrawEllipseLabelClipped(const Box2& box, const Box2& clip, const std::string& text);

/// A number in the large digits, at most `height` high; returns its width. Right-aligned at x when asked.
float DrawNumber(const std::string& digits, const Point2& at, float height, const Colour& colour,
                 bool right = false);
float NumberWidth(size_t digits, float height);

// Letters

enum Side : uint8_t
{
    Left,
    Middle,
    Right
};
/// One line whose capitals have their middle at `at.y`.
void Print(const std::string& text, const Point2& at, float size, const Colour& colour = paper,
           Side side = Left, float room = 0, bool shadow = false);
float Width(const std::string& text, float size);
/// Times that run: every digit is as wide as the others.
std::string Running(const std::string& time);

// A page

struct Hint
{
    char button; ///< A B X Y C V d on the right, u U l n on the left; c is the C key, whatever is in hand
    std::string text;
};

/// The light behind the pages shows the class (gamedata/RaceClasses.h): every skin keeps the one red.
enum class Skin : uint32_t
{
    Neutral = 0xFF808080
};
/// What the light turns to; a page with a skin of its own sets it.
extern Skin skin;
/// Once a step.
void UpdateSkin();
void DrawBackdrop();

// The title's slanted end goes on through the page and divides the bar at the bottom.

/// At the start of each frame.
void ResetSlant();
void DrawTopBar(const std::string& title, const std::string& player = {});
void DrawHints(const std::vector<Hint>& hints);
/// Hints inside a box, without the bar.
void DrawHintsIn(float left, float right, float y, const std::vector<Hint>& hints);
void DrawPanel(const Box2& box, float strength = 0.7f, bool toTheEdge = false);
struct PopupStyle
{
    std::string title = {};
    std::vector<Hint> hints = {}; ///< none: no bar for them either
    bool shade = true;            ///< darkens the page below
    Colour colour = WindowColour();
};
void DrawPopupWindow(const Box2& box, const PopupStyle& style);
/// How high the bar with the hints is, and the title.
inline float popupBar = 0.036f;
}
