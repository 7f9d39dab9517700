#include "ui/MenuList.h"

#include "ui/Look.h"
#include "ui/MenuValues.h"

#include <algorithm>
#include <cmath>

using namespace look;

static FloatTweakVariable moveSpeed{"ui/menus/move_speed", 0.2f, 0.001f, 1.0f}; ///< rows a step
static FloatTweakVariable arrowSize{"ui/menus/arrow_size", 0.01f, 0, 0.05f};
static FloatTweakVariable arrowAngle{"ui/menus/arrow_angle", 1.0f, 0, 1.0f};
static IntTweakVariable unselectedRed{"ui/menu/unselected_r", 210, 0, 255};
static IntTweakVariable unselectedGreen{"ui/menu/unselected_g", 210, 0, 255};
static IntTweakVariable unselectedBlue{"ui/menu/unselected_b", 210, 0, 255};
static FloatTweakVariable lockDimming{"ui/menu/lock_div", 0.5f, 0, 1.0f};
static IntTweakVariable choiceAlpha{"ui/base_screen/highlight_alpha", 255, 0, 255}; ///< side by side

std::string MenuItem::RowText() const
{
    return value ? value->RowText() : text;
}

// Selection and cursor

void StepMenuSelection(int& selection, MenuItems items, int step)
{
    const int count = int(items.size());
    if (count == 0)
    {
        selection = 0;
        return;
    }
    do
        selection += step;
    while (selection >= 0 && selection < count && items[size_t(selection)].disabled);
    selection = std::clamp(selection, 0, count - 1);
    while (items[size_t(selection)].disabled && selection - step >= 0 && selection - step < count)
        selection -= step;
}

/// The next enabled row in a direction; -1 when there is none.
static int FindEnabled(MenuItems items, int from, int step)
{
    for (int i = from + step; i >= 0 && i < int(items.size()); i += step)
        if (!items[size_t(i)].disabled)
            return i;
    return -1;
}

void StepMenuCursor(int& selection, MenuItems items, float& cursor)
{
    selection = std::clamp(selection, 0, std::max(int(items.size()) - 1, 0)) + 1;
    StepMenuSelection(selection, items, -1);
    const float wanted = float(selection);
    if (cursor == wanted)
        return;
    // Disabled rows on the way take no time.
    const int step = cursor < wanted ? -1 : 1, neighbour = FindEnabled(items, selection, step);
    const float way = moveSpeed * (neighbour < 0 ? 1.0f : float(std::abs(neighbour - selection)));
    cursor = step < 0 ? std::min(cursor + way, wanted) : std::max(cursor - way, wanted);
}

/// How much of the highlight each row has; together 1.
static std::vector<float> ComputeRowWeights(const ListWidget& w)
{
    std::vector<float> weights(w.items.size());
    if (w.selection < 0 || w.selection >= int(weights.size()))
        return weights;
    float& own = weights[size_t(w.selection)];
    own = 1;
    const float away = w.cursor - float(w.selection);
    const int other = away == 0 ? -1 : FindEnabled(w.items, w.selection, away > 0 ? 1 : -1);
    if (other < 0)
        return weights;
    const float share = std::min(away / float(other - w.selection), 1.0f);
    weights[size_t(other)] = share;
    own = 1 - share;
    return weights;
}

Colour GetMenuItemColor(const MenuItem& item, float weight)
{
    const Colour unselected{uint8_t(int(unselectedRed)), uint8_t(int(unselectedGreen)),
                            uint8_t(int(unselectedBlue))};
    const Colour colour = LerpColor(paper, unselected, weight);
    return item.IsDimmed() ? ScaleColour(colour, lockDimming) : colour;
}

// Layout

static float Growth(const ListWidget& w)
{
    return w.growth >= 0 ? w.growth : 0.3f * w.size;
}

static Texture* IconOf(const MenuItem& item)
{
    return item.IsDimmed() && !item.icon ? startUpIcons.padlock : item.icon;
}

/// The room that a row's text and icon take at their largest.
static float RowWidth(const ListWidget& w, const MenuItem& item)
{
    const float icon = IconOf(item) ? 0.9f * (w.rowHeight + w.rowGrowth) : 0;
    return icon + Width(item.RowText(), w.size + Growth(w));
}

void FindListWindow(ListWidget& w)
{
    const int count = int(w.items.size()), h = w.halfWindow;
    w.first = 0;
    w.last = count - 1;
    if (h <= 0)
        return;
    if (w.centred)
        w.first = w.selection - h;
    else if (count > 2 * h + 1)
        w.first = std::clamp(w.selection - h, 0, count - 1 - 2 * h);
    else
        return;
    w.last = w.first + 2 * h;
}

void LayoutListWidget(ListWidget& w)
{
    FindListWindow(w);
    const float line = GetFontTextureHeight(TextStyle(w.size + Growth(w)));
    w.rowHeight = 0.9f * line;
    w.rowGrowth = w.horizontal ? 0 : w.rowHeight * 0.44f;
    if (!w.grows)
    {
        w.rowHeight += w.rowGrowth;
        w.rowGrowth = 0;
    }
    float widest = 0;
    for (const MenuItem& item : w.items)
        widest = std::max(widest, RowWidth(w, item));
    w.length = widest + 0.02f;
    if (w.shortest > 0)
        w.length = std::max(w.length, w.shortest);
    if (w.longest > 0)
        w.length = std::min(w.length, w.longest);
    const float rows = w.horizontal ? 1 : float(w.last - w.first + 1);
    w.height = std::max(rows * w.rowHeight + (rows - 1) * w.gap + w.rowGrowth, 0.0f);
}

// Drawing

/// Dark below a row with a padlock, whose letters are grey.
static Colour HighlightColour(const ListWidget& w, const std::vector<float>& weights)
{
    float dimmed = 0;
    for (size_t i = 0; i < weights.size(); ++i)
        dimmed += w.items[i].IsDimmed() ? weights[i] : 0;
    return LerpColor(redDark, red, dimmed);
}

static void DrawHighlightBar(const Box2& box, const Colour& colour)
{
    DrawBar(box, colour, Faded(colour, 0), 0.4f, LeftReachOut);
    DrawBar({box.min, {std::min(box.min.x + 0.08f, box.max.x), box.max.y}}, {0, 0, 0}, {0, 0, 0, 0}, 0.1f,
            LeftReachOut);
}

void DrawScrollArrow(const Point2& at, const Point2& way)
{
    const auto triangle = [&](float size, const Colour& colour)
    {
        if (!Enter2DMode(Mode2D::Flat))
            return;
        const Point2 tip = at + way * size, aside = Point2{-way.y, way.x} * (size * arrowAngle);
        const uint32_t c = VertexColour(colour);
        DrawFlatQuad({tip, at + aside, at - aside, at - aside}, {c, c, c, c});
    };
    triangle(1.1f * arrowSize, {0, 0, 0});
    triangle(0.8f * arrowSize, red);
}

/// Text and icon of a row, cut off where a scrolling list ends.
static void DrawRow(const ListWidget& w, const MenuItem& item, const Box2& row, float weight,
                    const Box2& clip)
{
    if (item.draw)
        return item.draw(row, weight);
    const float middle = (row.min.y + row.max.y) / 2;
    if (item.picture)
    {
        const float half = row.Height() * w.pictureScale * (item.lit ? 0.65f : 0.5f);
        const Point2 centre{(row.min.x + row.max.x) / 2, middle};
        DrawSpriteClipped(item.picture, WholeTexture,
                          {centre - Point2{half, half}, centre + Point2{half, half}}, clip,
                          item.lit ? Colour{255, 255, 0} : NeutralTint);
        return;
    }
    float x = row.min.x;
    if (Texture* const icon = IconOf(item))
    {
        const float side = w.rowHeight * w.iconScale, left = x + w.iconX;
        DrawSpriteClipped(icon, WholeTexture, {{left, middle - side / 2}, {left + side, middle + side / 2}},
                          clip, item.IsDimmed() ? Colour{110, 110, 110, 200} : NeutralTint);
        x += side + 0.008f;
    }
    const std::string text = item.RowText();
    TextStyle style(w.size + weight * Growth(w), GetMenuItemColor(item, weight));
    if (const float width = MeasureTextWidth(text.c_str(), style), room = row.max.x - x; width > room)
        style.scaleX *= 0.99f * room / width;
    PrintTextClipped(clip, {x, middle}, style, text.c_str(), AlignLeft);
}

static void DrawVertical(ListWidget& w)
{
    const float step = w.rowHeight + w.gap;
    const Box2 clip{{w.at.x - 1, w.at.y}, {w.at.x + w.length + 1, w.at.y + w.height}};
    // While the window follows the selection, the rows move and the highlight rests.
    const int count = int(w.items.size()), h = w.halfWindow;
    const float behind = float(w.selection) - w.cursor;
    const bool moves =
        h > 0 && behind != 0 &&
        (w.centred || (count > 2 * h + 1 && (behind > 0 ? w.selection > h && w.selection < count - h
                                                        : w.selection >= h && w.selection < count - h - 1)));
    float y = w.at.y + (moves ? behind * step : 0);
    int first = w.first, last = w.last;
    if (moves && behind > 0)
        --first, y -= step;
    else if (moves)
        ++last;
    if (first < 0)
        y -= float(first) * step, first = 0;
    last = std::min(last, count - 1);

    const std::vector<float> weights = ComputeRowWeights(w);
    if (w.highlight && w.selection < count)
    {
        const float top = y + (w.cursor - float(first)) * step;
        DrawHighlightBar(
            {{w.at.x - 0.01f, top}, {w.at.x + w.length + 0.01f, top + w.rowHeight + w.rowGrowth}},
            HighlightColour(w, weights));
    }
    if (w.first > 0)
        DrawScrollArrow({w.at.x + arrowSize, w.at.y - 0.010f}, {0, -1});
    if (w.last < count - 1)
        DrawScrollArrow({w.at.x + arrowSize, w.at.y + w.height + 0.010f}, {0, 1});

    for (int i = first; i <= last; ++i)
    {
        const float weight = weights[size_t(i)], high = w.rowHeight + weight * w.rowGrowth;
        DrawRow(w, w.items[size_t(i)], {{w.at.x, y}, {w.at.x + w.length, y + high}}, weight, clip);
        y += high + w.gap;
    }
}

constexpr float betweenChoices = 0.05f;

float MeasureChoices(ListWidget& w)
{
    LayoutListWidget(w);
    float width = -betweenChoices;
    for (const MenuItem& item : w.items)
        width += RowWidth(w, item) + betweenChoices;
    return width;
}

/// Choices side by side. When there is no room for all, they move so that the chosen one is near the middle.
static void DrawHorizontal(ListWidget& w)
{
    std::vector<float> starts, widths;
    float end = 0;
    for (const MenuItem& item : w.items)
    {
        starts.push_back(end);
        widths.push_back(std::min(RowWidth(w, item), w.longest - betweenChoices));
        end += widths.back() + betweenChoices;
    }
    if (starts.empty())
        return;
    const size_t chosen = size_t(std::clamp(w.selection, 0, int(starts.size()) - 1));
    const float whole = end - betweenChoices, middle = w.at.x + w.longest / 2;
    // Where the highlight is between two choices
    const size_t from = size_t(std::clamp(std::floor(w.cursor), 0.0f, float(starts.size() - 1))),
                 to = std::min(from + 1, starts.size() - 1);
    const float t = std::clamp(w.cursor - float(from), 0.0f, 1.0f);
    const float left = starts[from] + (starts[to] - starts[from]) * t,
                wide = widths[from] + (widths[to] - widths[from]) * t;
    const bool fits = whole < w.longest + 0.001f;
    const float origin =
        fits ? middle - whole / 2 : std::clamp(middle - left - wide / 2, w.at.x + w.longest - whole, w.at.x);
    const float top = w.at.y, bottom = top + w.rowHeight;
    const Box2 clip{{w.at.x - 0.02f, top}, {w.at.x + w.longest + 0.02f, bottom}};

    const std::vector<float> weights = ComputeRowWeights(w);
    if (w.highlight)
        DrawBar({{origin + left - 0.022f, top}, {origin + left + wide + 0.022f, bottom}},
                Faded(HighlightColour(w, weights), float(choiceAlpha) / 255), LeftStraddle | RightStraddle);
    for (size_t i = 0; i < starts.size(); ++i)
    {
        const float x = origin + starts[i];
        if (x + widths[i] < clip.min.x || x > clip.max.x)
            continue;
        ListWidget row = w;
        row.growth = 0;
        row.size = w.size + Growth(w);
        DrawRow(row, w.items[i], {{x, top}, {x + widths[i], bottom}}, weights[i], clip);
    }
    if (!fits && chosen > 0)
        DrawScrollArrow({clip.min.x - 0.012f, (top + bottom) / 2}, {-1, 0});
    if (!fits && chosen + 1 < starts.size())
        DrawScrollArrow({clip.max.x + 0.012f, (top + bottom) / 2}, {1, 0});
}

void DrawListWidget(ListWidget& w)
{
    LayoutListWidget(w);
    if (w.items.empty())
        return;
    w.horizontal ? DrawHorizontal(w) : DrawVertical(w);
}
