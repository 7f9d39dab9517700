#include "hud/RaceDisplay.h"

#include "core/Format.h"
#include "hud/HudTexts.h"
#include "ui/TimeFormats.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using namespace look;

constexpr float inset = 0.032f; ///< from the left and right edge of a view to its readings
constexpr Colour shade = Faded(night, 0.8f);

/// What each kind of view has room for, in screen units and points.
struct Measures
{
    float top, bottom;              ///< from the view's edges to its readings
    float place, speed, gear, revs; ///< heights
    float letters;
};
static constexpr Measures measures[] = {
    {0.030f, 0.035f, 0.058f, 0.058f, 0.070f, 0.024f, text},  // Whole
    {0.018f, 0.020f, 0.050f, 0.045f, 0.064f, 0.018f, label}, // Half
    {0.018f, 0.020f, 0.042f, 0.036f, 0.051f, 0.018f, label}, // Quarter
};
static const Measures& Of(const View& view)
{
    return measures[size_t(view.kind)];
}
/// The end of the shade behind the readings at the top.
static float TopShadeEnd(const View& view)
{
    return view.box.min.y + Of(view).top + Of(view).place + 0.010f;
}

std::vector<View> SplitScreen(int views, bool sideBySide)
{
    const float left = ScreenLeft(), wide = ScreenRight() - left;
    const ViewKind kind = views < 2 ? ViewKind::Whole : views == 2 ? ViewKind::Half : ViewKind::Quarter;
    std::vector<View> all;
    for (int i = 0; i < views; ++i)
    {
        const ViewportRect v = LayOutView(i, views, sideBySide);
        const Point2 corner{left + v.x * wide, v.y * ScreenBottom};
        all.push_back({{corner, corner + Point2{v.width * wide, v.height * ScreenBottom}},
                       kind,
                       kind == ViewKind::Quarter && v.x > 0});
    }
    return all;
}

/// Where a shape that reaches an edge of the picture ends: a little beyond it.
static Box2 ExtendPastEdges(Box2 box)
{
    const Box2 whole = WholeScreen();
    box.min = {box.min.x <= ScreenLeft() ? whole.min.x : box.min.x, box.min.y <= 0 ? whole.min.y : box.min.y};
    box.max = {box.max.x >= ScreenRight() ? whole.max.x : box.max.x,
               box.max.y >= ScreenBottom ? whole.max.y : box.max.y};
    return box;
}

/// Behind readings it is dark at the view's edge and clear towards its middle.
static void DrawEdgeShade(const View& view, bool right, float width, float top, float bottom,
                          const Colour& colour = shade)
{
    const float x = right ? view.box.max.x - width : view.box.min.x;
    DrawFade(ExtendPastEdges({{x, top}, {x + width, bottom}}), colour, right);
}

/// The lap, and what else counts.
static std::string ProgressText(const View& view, const RaceReadings& r)
{
    std::string line = r.lap;
    if (view.kind != ViewKind::Quarter)
        return line;
    // It has no room on the other side.
    if (r.points >= 0)
        line += "   " + std::to_string(r.points);
    else if (r.timeLeft >= 0) // best laps count
        line += "   " + Running(FormatTimeFormat(r.lapTime, 2));
    if (r.timeLeft >= 0)
        line += "   " + Running(FormatTimeFormat(r.timeLeft, 0));
    return line;
}

static void DrawPlace(const View& view, const RaceReadings& r)
{
    const Measures& m = Of(view);
    const bool isAlone = r.riders < 2;
    const std::string place = isAlone ? "" : std::to_string(r.place);
    const std::string progress = ProgressText(view, r);
    const float wide = isAlone ? 0 : NumberWidth(place.size(), m.place) + 0.016f,
                beside = Width(progress, m.letters);
    DrawEdgeShade(view, view.onRight, inset + wide + beside + 0.19f, view.box.min.y, TopShadeEnd(view));

    const float x = view.onRight ? view.box.max.x - inset - wide - beside : view.box.min.x + inset;
    const float y = view.box.min.y + m.top;
    if (!isAlone)
    {
        const std::string riders = "/" + std::to_string(r.riders);
        DrawNumber(place, {x, y}, m.place, paper);
        Print(riders, {x + wide, y + m.place * 0.22f}, m.letters, steel);
        if (r.moved)
            DrawSign(r.moved > 0 ? SignAhead : SignBehind,
                     {x + wide + Width(riders, m.letters) + 0.014f, y + m.place * 0.22f}, 0.019f,
                     r.moved > 0 ? redLit : steel);
    }
    Print(progress, {x + wide, y + m.place * (isAlone ? 0.5f : 0.78f)}, m.letters);
}

/// Who rides ahead and behind, and how far.
static void DrawRivals(const View& view, const RaceReadings& r)
{
    constexpr float pitch = 0.03f;
    const float x = view.box.min.x + inset;
    float y = TopShadeEnd(view) + 0.004f;
    for (const auto& [rival, sign] : {std::pair{&r.ahead, SignAhead}, std::pair{&r.behind, SignBehind}})
    {
        if (rival->name.empty())
            continue;
        const float centre = y + pitch / 2;
        DrawEdgeShade(view, false, 0.42f, y, y + pitch - 0.002f, Faded(night, 0.7f));
        DrawSign(sign, {x + 0.007f, centre}, 0.017f, sign == SignAhead ? paper : steel);
        constexpr float left = 0.022f, right = 0.195f, space = 0.008f;
        const std::string gap = FormatNumberFormat(rival->gap, 2);
        Print(rival->name, {x + left, centre}, label, paper, Left, right - left - space - Width(gap, label));
        Print(gap, {x + right, centre}, label, paper, Right);
        y += pitch;
    }
}

/// The time that is left is large where points count, otherwise beside the best lap.
static void DrawTimes(const View& view, const RaceReadings& r)
{
    const float x = view.box.max.x - inset, y = view.box.min.y + Of(view).top;
    DrawEdgeShade(view, true, 0.42f, view.box.min.y, TopShadeEnd(view));
    constexpr int soonOver = 60 * 10;
    const bool isLimited = r.timeLeft >= 0, countsDown = isLimited && r.points >= 0;
    const Colour leftColour = r.timeLeft < soonOver ? redLit : paper;
    const std::string time = Running(FormatTimeFormat(countsDown ? r.timeLeft : r.lapTime, 2));
    Print(time, {x, y + 0.014f}, heading, countsDown ? leftColour : paper, Right);
    if (countsDown || r.isNewBest)
        DrawSign(countsDown ? SignWatch : SignBest, {x - Width(time, heading) - 0.016f, y + 0.014f}, 0.024f,
                 countsDown ? leftColour : redLit);

    if (r.points >= 0)
    {
        const std::string points = std::to_string(r.points);
        Print(points, {x, y + 0.046f}, text, paper, Right);
        return Print(LookupText(textPoints), {x - Width(points, text) - 0.010f, y + 0.046f}, label, steel,
                     Right);
    }
    const std::string best =
        std::string(LookupText(textBest)) + "  " + FormatTimeFormat(std::max(r.bestLap, 0), 2, r.bestLap < 0);
    Print(best, {x, y + 0.046f}, label, steel, Right);
    if (!isLimited)
        return;
    const std::string left = Running(FormatTimeFormat(r.timeLeft, 0));
    const float end = x - Width(best, label) - 0.022f;
    Print(left, {end, y + 0.046f}, label, leftColour, Right);
    DrawSign(SignWatch, {end - Width(left, label) - 0.011f, y + 0.046f}, 0.017f, leftColour);
}

/// Ahead of the best lap the plate is light, behind it dark: nobody needs to tell colours apart.
static void DrawSectorGap(const View& view, int steps)
{
    const bool faster = steps < 0;
    const std::string gap = FormatSignedTimeFormat(steps, 2);
    const float x = view.box.max.x - inset, y = TopShadeEnd(view) + 0.020f, wide = Width(gap, text) + 0.05f;
    DrawBar({{x - wide, y - 0.016f}, {x + 0.006f, y + 0.016f}}, faster ? paper : shade,
            LeftStraddle | RightStraddle);
    DrawSign(faster ? SignAhead : SignBehind, {x - wide + 0.018f, y}, 0.016f, faster ? red : steel);
    Print(gap, {x - 0.014f, y}, text, faster ? night : paper, Right);
}

void DrawStunt(const View& view, const RaceReadings::Stunt& stunt, float messageEnd)
{
    if (stunt.name.empty())
        return;
    const std::string points = "+" + std::to_string(stunt.points);
    const Point2 half{std::max(Width(points, heading), Width(stunt.name, label)) / 2 + 0.025f, 0.031f};
    const Point2 at{(view.box.min.x + view.box.max.x) / 2,
                    std::max(TopShadeEnd(view) + 0.085f, messageEnd + half.y + 0.002f)};
    DrawBar({at - half, at + half}, shade, LeftStraddle | RightStraddle);
    Print(points, {at.x, at.y - 0.009f}, heading, paper, Middle);
    Print(stunt.name, {at.x, at.y + 0.017f}, label, steel, Middle);
}

constexpr int revSegments = 20, highSegments = 3; ///< in the last ones it is time to change up

/// The segments grow towards the limit.
static void DrawRevs(const Box2& box, float revs)
{
    const float pitch = box.Width() / revSegments;
    for (int i = 0; i < revSegments; ++i)
    {
        const float x = box.min.x + float(i) * pitch;
        const float high = box.Height() * (0.45f + 0.55f * float(i) / (revSegments - 1));
        const bool lit = revs * revSegments > float(i), last = i >= revSegments - highSegments;
        const Colour colour = lit ? last ? redLit : paper : last ? Faded(red, 0.55f) : Faded(steel, 0.35f);
        DrawBar({{x, box.max.y - high}, {x + pitch * 0.68f, box.max.y}}, colour,
                LeftStraddle | RightStraddle);
    }
}

constexpr float gearGap = 0.030f;

static void DrawSpeed(const View& view, const RaceReadings& r)
{
    const Measures& m = Of(view);
    const bool withUnit = view.kind != ViewKind::Quarter, onLeft = !withUnit && !view.onRight;
    const float gearWidth = NumberWidth(1, m.gear), speedWidth = NumberWidth(3, m.speed);
    const float wide = gearWidth + gearGap + speedWidth + (withUnit ? Width(r.unit, label) + 0.010f : 0);
    const float x = onLeft ? view.box.min.x + inset : view.box.max.x - inset - wide;
    const float bottom = view.box.max.y - m.bottom, top = bottom - m.gear - 0.012f - m.revs;
    DrawEdgeShade(view, !onLeft, wide + inset + 0.17f, top - 0.012f, view.box.max.y);
    DrawRevs({{x, top}, {x + wide, top + m.revs}}, r.revs);

    // The gear has a plate of its own, since it isn't a digit of the speed. When it is red, it is time to change up.
    constexpr int topGear = 6;
    const bool isLate = r.revs > 1 - float(highSegments) / revSegments && r.gear < topGear;
    DrawLeaningBar({{x - 0.005f, bottom - m.gear - 0.007f}, {x + gearWidth + 0.013f, bottom + 0.007f}},
                   isLate ? red : Faded(steel, 0.3f), digitSlope);
    DrawNumber(r.gear ? std::to_string(r.gear) : "N", {x, bottom - m.gear}, m.gear, paper);
    const float end = x + gearWidth + gearGap + speedWidth;
    DrawNumber(std::to_string(r.speed), {end, bottom - m.speed}, m.speed, paper, true);
    if (withUnit)
        Print(r.unit, {end + 0.010f, bottom - 0.010f}, label, steel);
}

void DrawReadings(const View& view, const RaceReadings& readings)
{
    DrawPlace(view, readings);
    if (readings.showEngine)
        DrawSpeed(view, readings);
    if (view.kind == ViewKind::Whole)
        DrawRivals(view, readings);
    if (view.kind == ViewKind::Quarter)
        return;
    DrawTimes(view, readings);
    if (readings.showSectorGap)
        DrawSectorGap(view, readings.sectorGap);
}

/// Messages hang from the view's top edge. Where place and times leave no room there, they float below them.
static bool IsNarrow(const View& view)
{
    return view.box.Width() < 0.8f;
}

float DrawMessage(const View& view, const RaceMessage& message)
{
    constexpr float icon = 0.030f, gap = 0.014f, pad = 0.025f;
    const bool two = !message.head.empty();
    const float letters =
        std::min(std::max(Width(message.line, text), Width(message.head, label)), view.box.Width() - 0.16f);
    const float wide = icon + gap + letters, x = (view.box.min.x + view.box.max.x - wide) / 2;
    const bool floats = IsNarrow(view);
    const float below =
        TopShadeEnd(view) + (view.kind == ViewKind::Quarter ? 0.008f : 0.044f); // the sector's gap
    const float high = two ? 0.074f : 0.046f;
    float top = floats ? below : view.box.min.y;
    if (view.kind == ViewKind::Quarter && view.hasFinished)
        top = view.box.max.y - high - 0.03f; // the winner's head is above
    DrawBar(ExtendPastEdges({{x - pad, top}, {x + wide + pad, top + high}}), message.urgent ? red : shade,
            LeftStraddle | RightStraddle);
    const float y = top + high / 2;
    DrawSign(message.sign, {x + icon / 2, y}, icon, message.urgent ? paper : redLit);
    if (two)
        Print(message.head, {x + icon + gap, y - 0.014f}, label, steel);
    Print(message.line, {x + icon + gap, y + (two ? 0.012f : 0)}, text, paper, Left, letters);
    return top + high;
}

void DrawStartLights(const View& view, Texture* lamp, int lit)
{
    constexpr int lamps = 5;
    const float size = view.kind == ViewKind::Whole ? 0.064f : 0.044f, pitch = size * 0.90f;
    const float middle = (view.box.min.x + view.box.max.x) / 2, half = pitch * lamps / 2 + 0.012f;
    const float edge = IsNarrow(view) ? TopShadeEnd(view) + 0.008f : view.box.min.y,
                top = IsNarrow(view) ? edge : edge + 0.02f;
    DrawBar(ExtendPastEdges({{middle - half, edge}, {middle + half, top + size * 1.06f}}),
            Faded(night, 0.92f), LeftStraddle | RightStraddle);
    for (int i = 0; i < lamps; ++i)
    {
        const Point2 corner{middle - pitch * lamps / 2 + float(i) * pitch - (size - pitch) / 2, top};
        const float u = i < lit ? 0.5f : 0;
        DrawSprite(lamp, {{u, 0}, {u + 0.5f, 1}}, {corner, corner + Point2{size, size}});
    }
}

// The map

struct MapSpot
{
    Point2 at, way; ///< the way has the length of a piece of the line
};
static MapSpot FindOnMap(const std::vector<Point2>& line, float along)
{
    const float place = along * float(line.size());
    const size_t i = size_t(place) % line.size(), next = (i + 1) % line.size();
    const float t = place - std::floor(place);
    return {line[i] * (1 - t) + line[next] * t, line[next] - line[i]};
}

static void DrawStartLine(const MapSpot& spot)
{
    const Point2 across =
        Point2{-spot.way.y, spot.way.x} * (0.0075f / std::max(std::hypot(spot.way.x, spot.way.y), 1e-6f));
    const Colour clear = Faded(night, 0);
    DrawOutlinedLine(spot.at - across, spot.at + across, {0.0022f, 0.0012f, night, clear, clear});
    DrawOutlinedLine(spot.at - across, spot.at + across, {0.0010f, 0.0008f, paper, clear, clear});
}

/// The free place for a plate on the map that is nearest to where it belongs.
static Box2 FindRoom(const Point2& wanted, const Point2& half, const Box2& map,
                     const std::vector<Box2>& taken)
{
    constexpr float step = 0.004f, gap = 0.0015f;
    constexpr int ways = 16;
    for (float away = 0;; away += step)
        for (int i = 0; i < ways; ++i)
        {
            const float angle = float(i) / ways * 2 * std::numbers::pi_v<float>;
            const Point2 free = wanted + Point2{std::cos(angle), std::sin(angle)} * away;
            const Point2 at{std::clamp(free.x, map.min.x + half.x, map.max.x - half.x),
                            std::clamp(free.y, map.min.y + half.y, map.max.y - half.y)};
            const Box2 box{at - half, at + half};
            const auto overlaps = [&](const Box2& other)
            {
                return box.min.x < other.max.x + gap && other.min.x < box.max.x + gap &&
                       box.min.y < other.max.y + gap && other.min.y < box.max.y + gap;
            };
            if (std::none_of(taken.begin(), taken.end(), overlaps))
                return box;
        }
}

/// A plate with each player's place. Those of riders who are close together stand side by side.
static void DrawPlayersOnMap(const std::vector<Point2>& line, const Box2& map,
                             const std::vector<MapRider>& riders)
{
    constexpr float halfHeight = 0.011f;
    std::vector<Box2> plates;
    for (const MapRider& rider : riders)
    {
        if (!rider.place)
            continue;
        const std::string place = std::to_string(rider.place);
        const Point2 half{std::max(halfHeight, Width(place, label) / 2 + 0.005f), halfHeight};
        plates.push_back(FindRoom(FindOnMap(line, rider.along).at, half, map, plates));
        DrawLeaningBar(plates.back(), red, digitSlope);
        Print(place, plates.back().min + half, label, paper, Middle);
    }
}

void DrawMap(std::vector<Point2> line, float start, const Point2& centre, float size,
             const std::vector<MapRider>& riders)
{
    const Point2 corner = Point2{1, 1} * (size / 2);
    for (Point2& p : line)
        p = centre + p * (size / 2);
    const auto band = [&](float halfWidth, float soft, const Colour& colour) {
        DrawOutlinedPolyline(line, {halfWidth, soft, colour, Faded(colour, 0), Faded(colour, 0)}, true);
    };
    band(0.0036f, 0.0016f, Faded(night, 0.75f)); // so that the line shows on any ground
    band(0.0016f, 0.0010f, paper);
    DrawStartLine(FindOnMap(line, start));

    for (size_t i = riders.size(); i-- > 0;)
        if (!riders[i].place)
            DrawSign(SignRider, FindOnMap(line, riders[i].along).at, 0.0115f, {200, 208, 220});
    if (std::ranges::count(riders, 0, &MapRider::place) + 1 < std::ssize(riders))
        return DrawPlayersOnMap(line, {centre - corner, centre + corner}, riders);
    for (const MapRider& rider : riders)
        if (rider.place)
        {
            const auto [spot, way] = FindOnMap(line, rider.along);
            DrawSign(SignPlayer, spot, 0.026f, redLit, std::atan2(way.x, -way.y));
        }
}
