#include "frontend/RiderEditorPanels.h"

#include "core/Format.h"
#include "core/Texts.h"
#include "input/PlayerInput.h"
#include "sound/Sound.h"

#include <algorithm>
#include <bit>
#include <cmath>

using namespace look;

static struct
{
    FloatTweakVariable x{"frontend/create_rider_screen/popup_window_x", 0, 0, 1}; ///< from the margin
    FloatTweakVariable width{"frontend/create_rider_screen/popup_window_width", 0.42f, 0, 1};
    FloatTweakVariable gapY{"frontend/create_rider_screen/popup_window_ygap", 0.0272f, 0, 1}; ///< to the bars
    FloatTweakVariable grey{"frontend/create_rider_screen/popup_window_col", 0.1055f, 0, 1};
    FloatTweakVariable inset{"frontend/create_rider_screen/window_contents_y_off", 0.0264f, 0, 0.2f};
    FloatTweakVariable textSize{"frontend/create_rider_screen/popup_textfontsize", 18, 10, 25};
    FloatTweakVariable lettersY{"frontend/create_rider_screen/popup_window_tey", 0.102f, 0, 1};
    FloatTweakVariable lettersSize{"frontend/create_rider_screen/popup_window_tesize", 0.3577f, 0, 1};
    FloatTweakVariable paletteY{"frontend/create_rider_screen/color_select/color_select_y", 0.1014f, 0, 1};
} window;

/// `x` is from the window's left; the height is a share of a row's, but at least `least`.
static struct
{
    FloatTweakVariable x{"frontend/create_rider_screen/color_box_x", 0.3319f, 0, 1};
    FloatTweakVariable share{"frontend/create_rider_screen/color_box_height_ratio", 0.6803f, 0, 1};
    FloatTweakVariable least{"frontend/create_rider_screen/color_box_min", 0.0165f, 0, 0.1f};
} swatch;

constexpr float insetX = 0.02f;

Box2 PanelWindow()
{
    const float left = margin + window.x;
    return {{left, topBarBottom + window.gapY}, {left + window.width, contentBottom - window.gapY}};
}

MenuItem ColourRow(const std::string& name, const Colour& colour)
{
    const auto draw = [name, colour](const Box2& row, float weight)
    {
        const float middle = (row.min.y + row.max.y) / 2,
                    half = std::max<float>(swatch.least, swatch.share * row.Height()) / 2;
        const Box2 box{{PanelWindow().min.x + swatch.x, middle - half},
                       {PanelWindow().max.x - insetX, middle + half}};
        Print(name, {row.min.x, middle}, window.textSize, GetMenuItemColor({}, weight), Left,
              box.min.x - row.min.x);
        DrawRectangle(box, {colour.red, colour.green, colour.blue});
        DrawBoxOutline(box, Faded(paper, 0.5f), 0.001f);
    };
    return {.text = name, .draw = draw};
}

/// Returns the room inside. `directions`: the letter of the hint for what moves.
static Box2 DrawWindow(const std::string& title, char directions, std::vector<Hint> more = {})
{
    const Box2 box = PanelWindow();
    more.insert(more.begin(), {{'B', LookupText(textBack)}, {'A', LookupText(textSelect)}});
    if (directions)
        more.insert(more.begin(), {directions, LookupText(textMove)});
    DrawPopupWindow(box,
                    {.title = title, .hints = std::move(more), .shade = false, .colour = Grey(window.grey)});
    const Point2 inset{insetX, popupBar + window.inset};
    return {box.min + inset, box.max - inset};
}

RiderEditor::Panel::Panel(std::string title) : title(std::move(title))
{
    layer = PopupLayer;
    fadeIn = fadeOut = FadeSteps(8);
}

// Lists

RiderEditor::ListPanel::ListPanel(std::string title, int selection)
    : Panel(std::move(title)), start(selection), selection(selection), cursor(float(selection))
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
        if ((next > selection) != (step > 0))
            cursor = float(next); // around an end: don't glide past all the others
        selection = next;
        return;
    }
}

int RiderEditor::ListPanel::HandleInput(uint32_t buttons)
{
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

/// The chosen one is large between its neighbours, with its name below.
void RiderEditor::ListPanel::DrawPictures() const
{
    const PictureStrip& strip = *pictures;
    const Box2 box = PanelWindow();
    const int count = int(rows.size());
    const float large = strip.size + strip.growth, pitch = std::max(strip.size + strip.gap, 0.01f);
    const Point2 middle{(box.min.x + box.max.x) / 2, box.min.y + strip.y + large / 2};
    const float room = box.Width() / 2 - strip.x - large / 2;
    const int beside = std::clamp(int(room / pitch), 0, (count - 1) / 2);
    for (int i = -beside; i <= beside; ++i)
    {
        const float size = i == 0 ? large : strip.size,
                    aside = i == 0 ? 0 : std::copysign(strip.growth / 2, float(i));
        const Point2 centre = middle + Point2{float(i) * pitch + aside, 0}, half{size / 2, size / 2};
        DrawSpriteFull(rows[size_t((selection + i + count) % count)].picture, {centre - half, centre + half},
                       i == 0 ? NeutralTint : Faded(NeutralTint, 0.5f));
    }
    Print(rows[size_t(selection)].text, {middle.x, middle.y + large / 2 + 0.03f}, window.textSize, paper,
          Middle, box.Width() - 2 * insetX);
    DrawScrollArrow({box.min.x + 0.025f, middle.y}, {-1, 0});
    DrawScrollArrow({box.max.x - 0.025f, middle.y}, {1, 0});
}

void RiderEditor::ListPanel::Draw(float /*progress*/, bool hasFocus)
{
    if (!hasFocus || rows.empty())
        return;
    const bool isHorizontal = pictures || choicesY > 0;
    const char directions = isHorizontal ? 'l' : moreHints.empty() ? 'u' : 0;
    const Box2 room = DrawWindow(title, directions, moreHints);
    if (pictures)
        return DrawPictures();
    ListWidget list{.items = rows,
                    .selection = selection,
                    .cursor = cursor,
                    .horizontal = isHorizontal,
                    .halfWindow = rows.size() > 9 ? 4 : 0,
                    .size = window.textSize,
                    .growth = 0,
                    .shortest = room.Width(),
                    .longest = room.Width()};
    LayoutListWidget(list);
    if (isHorizontal) // arrows stand beside them
        list.longest = room.Width() - 0.05f;
    list.at = {(room.min.x + room.max.x - list.longest) / 2,
               isHorizontal ? PanelWindow().min.y + choicesY : (room.min.y + room.max.y - list.height) / 2};
    DrawListWidget(list);
}

// Colours

RiderEditor::ColourPanel::ColourPanel(std::string title, const Colour& now, std::function<void(Colour)> set)
    : Panel(std::move(title)), set(std::move(set))
{
    FindNearestPaletteColor(now, row, column);
    start = PaletteColor(row, column);
}

int RiderEditor::ColourPanel::HandleInput(uint32_t buttons)
{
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
    const Box2 room = DrawWindow(title, 'U');
    DrawColorPalette({room.min.x, PanelWindow().min.y + window.paletteY}, room.Width(), row, column);
}

// Texts

void RiderEditor::TextPanel::Draw(float /*progress*/, bool hasFocus)
{
    if (!hasFocus)
        return;
    const Box2 room = DrawWindow(options.title, 'U');
    const float left = (room.min.x + room.max.x - window.lettersSize) / 2;
    DrawTextEntry(state, {left, PanelWindow().min.y + window.lettersY}, window.lettersSize);
}

// Values

RiderEditor::ValuePanel::ValuePanel(std::string title, std::vector<Axis> axes,
                                    std::function<std::string()> readout)
    : Panel(std::move(title)), axes(std::move(axes)), readout(std::move(readout))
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

/// Of whoever moves the stick the most; upwards is positive.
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
    const auto minimum = float(axis.minimum), maximum = float(axis.maximum), range = maximum - minimum + 1;
    value += step;
    if (axis.wraps)
        value -= std::floor((value - minimum) / range) * range;
    else
        value = std::clamp(value, minimum, maximum);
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

static void DrawReadout(const std::string& title, const std::string& readout)
{
    const Box2 room = DrawWindow(title, 'U');
    Print(readout, {(room.min.x + room.max.x) / 2, (room.min.y + room.max.y) / 2}, heading, paper, Middle,
          room.Width());
}

void RiderEditor::ValuePanel::Draw(float /*progress*/, bool hasFocus)
{
    if (hasFocus)
        DrawReadout(title, readout());
}

// Turning over

RiderEditor::MirrorPanel::MirrorPanel(std::string title, LogoLayer& logo)
    : Panel(std::move(title)), logo(logo), start(logo.kind)
{
}

int RiderEditor::MirrorPanel::HandleInput(uint32_t buttons)
{
    const int turned = (buttons & (ButtonLeft | ButtonRight) ? LogoLayer::MirrorLeftRight : 0) |
                       (buttons & (ButtonUp | ButtonDown) ? LogoLayer::MirrorUpDown : 0);
    if (turned)
        PlaySound(Sample::MenuRow);
    logo.kind = buttons & ButtonBack ? start : uint8_t(logo.kind ^ turned);
    if (buttons & (ButtonSelect | ButtonBack))
        GoBack(layer);
    return Nothing;
}

void RiderEditor::MirrorPanel::Draw(float /*progress*/, bool hasFocus)
{
    const auto state = [this](int way) { return LookupText(logo.kind & way ? textOn : textOff); };
    if (hasFocus)
        DrawReadout(title,
                    FormatText("%s / %s", state(LogoLayer::MirrorLeftRight), state(LogoLayer::MirrorUpDown)));
}

// Opening them

void RiderEditor::Open(std::shared_ptr<Screen> panel)
{
    GoToScreen(
        std::move(panel), [](int) {}, GetScreenInputOwner(*this));
}

RiderEditor::ListPanel& RiderEditor::PickOne(std::string title, std::vector<MenuItem> choices, int chosen,
                                             std::function<void(int)> change, std::function<void(int)> accept)
{
    auto panel = std::make_shared<ListPanel>(std::move(title), chosen);
    panel->items = [choices = std::move(choices)] { return choices; };
    panel->changed = std::move(change);
    if (accept)
        panel->chosen = [accept = std::move(accept)](int row)
        {
            accept(row);
            GoBack(PopupLayer);
        };
    Open(panel);
    return *panel;
}

void RiderEditor::PickColour(std::string title, std::function<Colour()> get, std::function<void(Colour)> set)
{
    Open(std::make_shared<ColourPanel>(std::move(title), get(), std::move(set)));
}
