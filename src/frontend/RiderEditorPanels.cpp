#include "frontend/RiderEditorPanels.h"

#include "core/Texts.h"
#include "gamedata/Liveries.h"
#include "input/PlayerInput.h"
#include "sound/Sound.h"

#include <algorithm>
#include <bit>
#include <cmath>

using namespace look;

RiderEditor::Panel::Panel(RiderEditor& editor, std::string title) : editor(editor), title(std::move(title))
{
    layer = panelLayer;
    fadeIn = fadeOut = FadeSteps(8);
}

Box2 RiderEditor::Panel::DrawWindow(std::vector<Hint> hints) const
{
    const Box2 box{{margin, topBarBottom + 0.02f}, {panelRight, contentBottom - 0.02f}};
    DrawPopupWindow(box, {.title = title, .hints = std::move(hints), .shade = false});
    return {{box.min.x + 0.02f, box.min.y + popupBar + 0.015f},
            {box.max.x - 0.02f, box.max.y - popupBar - 0.015f}};
}

// Lists

RiderEditor::ListPanel::ListPanel(RiderEditor& editor, std::string title, int selection)
    : Panel(editor, std::move(title)), start(selection), selection(selection), cursor(float(selection))
{
}

void RiderEditor::ListPanel::Update()
{
    rows = items();
    selection = std::clamp(selection, 0, std::max(int(rows.size()) - 1, 0));
    StepMenuCursor(selection, rows, cursor);
}

void RiderEditor::ListPanel::Step(int step)
{
    const int count = int(rows.size());
    for (int tries = 0, next = selection; tries < count; ++tries)
    {
        next = (next + step + count) % count;
        if (rows[size_t(next)].disabled)
            continue;
        selection = next;
        return;
    }
}

int RiderEditor::ListPanel::HandleInput(uint32_t buttons)
{
    ApplyViewerStickInput(editor.spin, GetScreenInputOwner(editor), true);
    const int before = selection;
    if (const int step = buttons & (ButtonUp | ButtonLeft)      ? -1
                         : buttons & (ButtonDown | ButtonRight) ? 1
                                                                : 0)
        Step(step);
    if (selection != before)
    {
        PlaySound(Sample::MenuRow);
        if (changed)
            changed(selection);
    }
    if (more)
        more(selection, buttons);
    if (buttons & ButtonBack)
    {
        if (changed && selection != start)
            changed(start);
        if (left)
            left();
        GoBack(layer);
    }
    else if (buttons & ButtonSelect && size_t(selection) < rows.size())
    {
        if (rows[size_t(selection)].disabled)
            PlaySound(Sample::Refused);
        else if (chosen)
            chosen(selection);
        else
            GoBack(layer);
    }
    return Nothing;
}

void RiderEditor::ListPanel::DrawPicture(Box2& room)
{
    constexpr float width = 0.12f, height = 0.08f;
    if (pictureRow != selection)
        picture = loadPicture(selection);
    pictureRow = selection;
    const float left = (room.min.x + room.max.x - width) / 2;
    if (picture)
        DrawSpriteFull(picture.get(), {{left, room.min.y}, {left + width, room.min.y + height}});
    room.min.y += height;
}

void RiderEditor::ListPanel::Draw(float /*progress*/, bool hasFocus)
{
    if (!hasFocus || rows.empty())
        return;
    std::vector<Hint> hints = {{'B', LookupText(textBack)}, {'A', LookupText(textSelect)}};
    if (moreHints.empty())
        hints.insert(hints.begin(), {'u', LookupText(textMove)});
    hints.insert(hints.end(), moreHints.begin(), moreHints.end());
    Box2 room = DrawWindow(std::move(hints));
    if (loadPicture)
        DrawPicture(room);
    ListWidget list{.items = rows,
                    .selection = selection,
                    .cursor = cursor,
                    .halfWindow = rows.size() > 9 ? 4 : 0,
                    .size = text,
                    .growth = 0,
                    .shortest = room.Width(),
                    .longest = room.Width()};
    LayoutListWidget(list);
    list.at = {room.min.x, (room.min.y + room.max.y - list.height) / 2};
    DrawListWidget(list);
}

// Colours

RiderEditor::ColourPanel::ColourPanel(RiderEditor& editor, std::string title, const Colour& now,
                                      std::function<void(Colour)> set)
    : Panel(editor, std::move(title)), set(std::move(set))
{
    FindNearestPaletteColor(now, row, column);
    start = PaletteColor(row, column);
}

int RiderEditor::ColourPanel::HandleInput(uint32_t buttons)
{
    ApplyViewerStickInput(editor.spin, GetScreenInputOwner(editor), true);
    const int oldRow = row, oldColumn = column;
    column += (buttons & ButtonRight ? 1 : 0) - (buttons & ButtonLeft ? 1 : 0);
    row += (buttons & ButtonDown ? 1 : 0) - (buttons & ButtonUp ? 1 : 0);
    row = std::clamp(row, 0, PaletteRows - 1);
    column = std::clamp(column, 0, PaletteColumns - 1);
    if (row != oldRow || column != oldColumn)
    {
        PlaySound(Sample::MenuRow);
        set(PaletteColor(row, column));
    }
    if (buttons & (ButtonSelect | ButtonBack))
    {
        set(buttons & ButtonBack ? start : PaletteColor(row, column));
        GoBack(layer);
    }
    return Nothing;
}

void RiderEditor::ColourPanel::Draw(float /*progress*/, bool hasFocus)
{
    if (!hasFocus)
        return;
    const Box2 room =
        DrawWindow({{'U', LookupText(textMove)}, {'B', LookupText(textBack)}, {'A', LookupText(textSelect)}});
    const float cell = room.Width() / PaletteColumns;
    DrawColorPalette({room.min.x, (room.min.y + room.max.y - cell * PaletteRows) / 2}, room.Width(), row,
                     column);
}

// Pictures

RiderEditor::PicturePanel::PicturePanel(RiderEditor& editor, std::string title, LogoLayer& logo)
    : Panel(editor, std::move(title)), logo(logo), start(logo.picture)
{
}

int RiderEditor::PicturePanel::HandleInput(uint32_t buttons)
{
    ApplyViewerStickInput(editor.spin, GetScreenInputOwner(editor), true);
    const int count = int(PixelLogos().size());
    const int step = (buttons & ButtonRight ? 1 : 0) - (buttons & ButtonLeft ? 1 : 0) +
                     columns * ((buttons & ButtonDown ? 1 : 0) - (buttons & ButtonUp ? 1 : 0));
    if (step != 0 && count > 0)
    {
        PlaySound(Sample::MenuRow);
        logo.picture = uint8_t((logo.picture + step + columns * count) % count);
    }
    if (buttons & ButtonBack)
        logo.picture = start;
    if (buttons & (ButtonSelect | ButtonBack))
        GoBack(layer);
    return Nothing;
}

void RiderEditor::PicturePanel::Draw(float /*progress*/, bool hasFocus)
{
    if (!hasFocus)
        return;
    const Box2 room =
        DrawWindow({{'U', LookupText(textMove)}, {'B', LookupText(textBack)}, {'A', LookupText(textSelect)}});
    const int count = int(PixelLogos().size()), rows = (count + columns - 1) / columns;
    const float cell = std::min(room.Width() / columns, room.Height() / float(std::max(rows, 1)));
    const Point2 corner{(room.min.x + room.max.x - cell * columns) / 2,
                        (room.min.y + room.max.y - cell * float(rows)) / 2};
    for (int i = 0; i < count; ++i)
    {
        const bool isChosen = i == logo.picture;
        const float gap = cell * (isChosen ? 0.04f : 0.14f);
        const Point2 at = corner + Point2{float(i % columns), float(i / columns)} * cell;
        const Box2 box{at + Point2{gap, gap}, at + Point2{cell - gap, cell - gap}};
        DrawSpriteFull(editor.logoPictures.Find(i), box);
        if (isChosen)
            DrawBoxOutline(box, paper, 0.002f);
    }
}

// Values

RiderEditor::ValuePanel::ValuePanel(RiderEditor& editor, std::string title, std::vector<Axis> axes,
                                    std::function<std::string()> readout)
    : Panel(editor, std::move(title)), axes(std::move(axes)), readout(std::move(readout))
{
    for (const Axis& axis : this->axes)
        start.push_back(axis.get());
    values.assign(start.begin(), start.end());
}

/// 1 for a press, then 5 a step while a direction is held.
static int StepOf(uint32_t button)
{
    constexpr int longPress = 20;
    const int bit = std::countr_zero(button);
    int step = 0;
    for (const Input& input : PlayerInputs)
        step = std::max(step, input.pressed & button ? 1 : input.heldSteps[size_t(bit)] > longPress ? 5 : 0);
    return step;
}

/// Of whoever moves his stick the most; upwards is positive.
static Point2 StickStep()
{
    constexpr float perStep = 0.002f;
    Point2 step;
    for (const Input& input : PlayerInputs)
    {
        const Point2 way{float(input.stick2X) * perStep, float(input.stick2Y) * perStep};
        if (std::hypot(way.x, way.y) > std::hypot(step.x, step.y))
            step = way;
    }
    return step;
}

void RiderEditor::ValuePanel::Move(size_t number, float step)
{
    if (step == 0)
        return;
    const Axis& axis = axes[number];
    float& value = values[number];
    const auto least = float(axis.least), most = float(axis.most), range = most - least + 1;
    value += step;
    if (axis.wraps)
        value -= std::floor((value - least) / range) * range;
    else
        value = std::clamp(value, least, most);
    axis.set(int(value));
}

int RiderEditor::ValuePanel::HandleInput(uint32_t buttons)
{
    Point2 step = StickStep();
    if (step.x == 0 && step.y == 0)
        step = {float(StepOf(ButtonRight) - StepOf(ButtonLeft)),
                float(StepOf(ButtonUp) - StepOf(ButtonDown))};
    if (axes.size() == 1)
        Move(0, step.x + step.y);
    else
    {
        Move(0, step.x);
        Move(1, step.y * float(axes[1].up));
    }
    if (buttons & ButtonBack)
        for (size_t i = 0; i < axes.size(); ++i)
            axes[i].set(start[i]);
    if (buttons & (ButtonSelect | ButtonBack))
        GoBack(layer);
    return Nothing;
}

void RiderEditor::ValuePanel::Draw(float /*progress*/, bool hasFocus)
{
    if (!hasFocus)
        return;
    const Box2 room = DrawWindow(
        {{'U', LookupText(textMove)}, {'B', LookupText(textCancel)}, {'A', LookupText(textSelect)}});
    Print(readout(), {(room.min.x + room.max.x) / 2, (room.min.y + room.max.y) / 2}, heading, paper, Middle,
          room.Width());
}

// Opening them

void RiderEditor::Open(std::shared_ptr<Screen> panel)
{
    GoToScreen(
        std::move(panel), [](int) {}, GetScreenInputOwner(*this));
}

void RiderEditor::PickOne(std::string title, std::vector<std::string> choices, int chosen,
                          std::function<void(int)> change, std::function<void(int)> accept)
{
    auto panel = std::make_shared<ListPanel>(*this, std::move(title), chosen);
    panel->items = [choices = std::move(choices)]
    {
        std::vector<MenuItem> rows;
        for (const std::string& choice : choices)
            rows.push_back({.text = choice});
        return rows;
    };
    panel->changed = std::move(change);
    if (accept)
        panel->chosen = [accept = std::move(accept)](int row)
        {
            accept(row);
            GoBack(panelLayer);
        };
    Open(std::move(panel));
}

void RiderEditor::PickColour(std::string title, std::function<Colour()> get, std::function<void(Colour)> set)
{
    Open(std::make_shared<ColourPanel>(*this, std::move(title), get(), std::move(set)));
}
