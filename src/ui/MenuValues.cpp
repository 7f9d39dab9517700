#include "ui/MenuValues.h"

#include "core/Format.h"
#include "input/Input.h"
#include "sound/Sound.h"
#include "ui/Look.h"
#include "ui/MenuList.h"
#include "ui/UiTexts.h"

#include <algorithm>

using namespace look;

/// What a popup leaves around itself, and how its description is printed.
struct PopupSettings
{
    FloatTweakVariable gapX, gapY, descriptionWidth, descriptionSize, descriptionGap;
};
static PopupSettings intPopup{{"ui/int_popup/xgap", 0.17f, 0, 0.5f},
                              {"ui/int_popup/safeygap", 0.17f, 0, 0.375f},
                              {"ui/int_popup/desc_width", 0.5f, 0, 1},
                              {"ui/int_popup/desc_size", 15, 0, 100},
                              {"ui/int_popup/desc_ygap", 0.015f, 0, 0.375f}};
static FloatTweakVariable valueY{"ui/int_popup/value_y", 0.06f, 0, 0.375f}; ///< below the title
static FloatTweakVariable valueHeight{"ui/int_popup/value_height", 0.012f, 0, 0.375f};
static FloatTweakVariable valueGapX{"ui/int_popup/value_xgap", 0.06f, 0, 0.5f};
static FloatTweakVariable valueStepWidth{"ui/int_popup/value_max_step_width", 0.06f, 0, 1};

static PopupSettings enumPopup{{"ui/enum_popup/xgap", 0.12f, 0, 0.5f},
                               {"ui/enum_popup/safeygap", 0.185f, 0, 0.375f},
                               {"ui/enum_popup/desc_width", 0.6f, 0, 1},
                               {"ui/enum_popup/desc_size", 15, 0, 100},
                               {"ui/enum_popup/desc_ygap", 0.015f, 0, 0.375f}};
static FloatTweakVariable choicesY{"ui/enum_popup/menuy", 0.028f, 0, 0.375f}; ///< below the description
static FloatTweakVariable choicesSize{"ui/enum_popup/menufontsize", 18, 0, 100};

std::string LabelValue(const std::string& label, const std::string& value)
{
    return FormatText("%(%s%s)s", label, value, LookupText(textValue));
}

std::string IntValue::ValueText(int value) const
{
    return format ? format(value) : std::to_string(value);
}

std::string EnumValue::ValueText(int value) const
{
    const size_t choice = size_t(value + offset);
    return choice < choices.size() ? choices[choice].text : std::string();
}

/// What both popups are: a window about one value, which may be gone when its page is.
template <class Value>
class ValueScreen : public Screen
{
public:
    explicit ValueScreen(Value& value) : link(value.self)
    {
        layer = PopupLayer;
        fadeIn = fadeOut = FadeSteps(8);
    }

protected:
    Value* GetValue() const
    {
        const std::shared_ptr<MenuValue*> self = link.lock();
        return self ? static_cast<Value*>(*self) : nullptr;
    }

private:
    std::weak_ptr<MenuValue*> link;
};

/// A window with the value's name and description, at least as wide as asked if the page is. Returns the room below
/// them, down to the hints.
static Box2 DrawValuePopup(const MenuValue& value, const PopupSettings& settings, std::vector<Hint> hints,
                           bool shade, float minWidth = 0)
{
    const float gapX = std::clamp((1 - minWidth) / 2 - margin, 0.0f, float(settings.gapX));
    TextState lines;
    float needed = 0;
    if (!value.description.empty())
    {
        lines = WrapTextLines(value.description.c_str(), TextStyle(settings.descriptionSize, quiet),
                              settings.descriptionWidth, 0);
        lines.height = float(lines.lines.size()) * GetFontTextureHeight(lines.style);
        needed = lines.height + settings.descriptionGap;
    }
    const Box2 box{{margin + gapX, topBarBottom + settings.gapY - needed / 2},
                   {1 - margin - gapX, contentBottom - settings.gapY + needed / 2}};
    DrawPopupWindow(box, {.title = value.label, .hints = std::move(hints), .shade = shade});
    const float top = box.min.y + popupBar + 0.013f;
    DrawTextState({(box.min.x + box.max.x - lines.width) / 2, top}, lines, AlignTop);
    return {{box.min.x, top + needed}, {box.max.x, box.max.y - popupBar}};
}

// A number

static void DrawValueBar(const Box2& room, const IntValue& value, int now)
{
    const int steps = std::max((value.maximum - value.minimum) / std::max(value.step, 1), 1);
    const float width = std::min(room.Width(), valueStepWidth * float(steps));
    const float left = (room.min.x + room.max.x - width) / 2;
    const float share = float(now - value.minimum) / float(std::max(value.maximum - value.minimum, 1));
    const float end = left + width * std::clamp(share, 0.0f, 1.0f);
    DrawRectangle({{left, room.min.y}, {left + width, room.max.y}}, Faded(steel, 0.3f));
    DrawRectangle({{left, room.min.y}, {end, room.max.y}}, paper);
    DrawLeaningBar({{end - 0.005f, room.min.y - 0.008f}, {end + 0.005f, room.max.y + 0.008f}}, red,
                   digitSlope);
}

class ValueIntScreen : public ValueScreen<IntValue>
{
public:
    explicit ValueIntScreen(IntValue& value)
        : ValueScreen(value), before(std::make_shared<int>(value.get())), working(*before)
    {
        value.shown = before;
    }

    int HandleInput(uint32_t buttons) override
    {
        IntValue* const value = GetValue();
        if (!value)
            return CloseSilently;
        const int last = working;
        if (buttons & ButtonRight)
            working = std::min(working + value->step, value->maximum);
        if (buttons & ButtonLeft)
            working = std::max(working - value->step, value->minimum);
        if (working != last)
        {
            PlaySound(Sample::MenuChoice);
            value->set(working);
            if (value->changed)
                value->changed(working);
        }
        if (!(buttons & (ButtonSelect | ButtonBack)))
            return Nothing;
        if (buttons & ButtonBack)
            value->set(working = *before);
        value->shown.reset();
        GoBack(layer);
        return buttons & ButtonBack ? int(Back) : 0;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        const IntValue* const value = GetValue();
        if (!value)
            return;
        std::vector<Hint> hints;
        if (hasFocus)
            hints = {
                {'l', LookupText(textChange)}, {'B', LookupText(textCancel)}, {'A', LookupText(textSelect)}};
        const Box2 room = DrawValuePopup(*value, intPopup, std::move(hints), true);
        const float y = room.min.y + valueY;
        Print(value->ValueText(working), {(room.min.x + room.max.x) / 2, y - 0.035f}, heading, paper, Middle,
              room.Width() - 0.05f);
        DrawValueBar({{room.min.x + valueGapX, y}, {room.max.x - valueGapX, y + valueHeight}}, *value,
                     working);
    }

private:
    const std::shared_ptr<int> before; ///< the row of the menu shows it
    int working;
};

void IntValue::Open(ScreenResult finished, int pad)
{
    GoToScreen(
        std::make_shared<ValueIntScreen>(*this), finished ? std::move(finished) : [](int) {}, pad);
}

// One of a list

class ValueEnumScreen : public ValueScreen<EnumValue>
{
public:
    explicit ValueEnumScreen(EnumValue& value)
        : ValueScreen(value), selection(value.get() + value.offset), cursor(float(selection))
    {
        if (value.asPage)
        {
            layer = PageLayer;
            fadeIn = fadeOut = FadeSteps(20);
        }
    }

    /// A picker that is opened once more takes its own place at once.
    bool AllowReplace(const Screen& next) override { return !dynamic_cast<const ValueEnumScreen*>(&next); }

    void Update() override { StepMenuCursor(selection, Choices(), cursor); }

    int HandleInput(uint32_t buttons) override
    {
        EnumValue* const value = GetValue();
        if (!value)
            return CloseSilently;
        const std::vector<MenuItem> choices = Choices();
        if (buttons & (ButtonLeft | ButtonRight) && cursor == float(selection))
        {
            const int last = selection;
            StepMenuSelection(selection, choices, buttons & ButtonLeft ? -1 : 1);
            if (selection != last)
            {
                PlaySound(Sample::MenuChoice);
                if (value->changed)
                    value->changed(selection - value->offset);
            }
        }
        if (buttons & ButtonSelect && size_t(selection) < choices.size())
        {
            if (choices[size_t(selection)].locked)
            {
                PlaySound(Sample::Refused);
                return Nothing;
            }
            value->set(selection - value->offset);
            return Leave(0);
        }
        if (buttons & ButtonBack && !value->mustChoose)
            return Leave(Back);
        return Nothing;
    }

    void Draw(float /*progress*/, bool hasFocus) override
    {
        const EnumValue* const value = GetValue();
        if (!value)
            return;
        std::vector<Hint> hints;
        if (hasFocus)
        {
            hints = {{'l', LookupText(textMove)}};
            if (!value->mustChoose)
                hints.push_back({'B', LookupText(textCancel)});
            hints.push_back({'A', LookupText(textSelect)});
        }
        constexpr float inset = 0.05f;
        const std::vector<MenuItem> choices = Choices();
        ListWidget list{.items = choices,
                        .selection = selection,
                        .cursor = cursor,
                        .horizontal = true,
                        .size = choicesSize,
                        .growth = 0};
        const Box2 room = DrawValuePopup(*value, enumPopup, std::move(hints), layer != PageLayer,
                                         MeasureChoices(list) + 2 * inset);
        list.at = {room.min.x + inset, room.min.y + choicesY};
        list.longest = room.Width() - 2 * inset;
        DrawListWidget(list);
    }

private:
    /// A popup goes by itself; a page waits for whoever opened it.
    int Leave(int result)
    {
        if (layer != PageLayer)
            GoBack(layer);
        return result;
    }

    std::vector<MenuItem> Choices() const
    {
        std::vector<MenuItem> items;
        if (const EnumValue* const value = GetValue())
            for (const EnumChoice& choice : value->choices)
                items.push_back({.text = choice.text, .locked = !choice.enabled});
        return items;
    }

    int selection;
    float cursor;
};

void EnumValue::Open(ScreenResult finished, int pad)
{
    GoToScreen(
        std::make_shared<ValueEnumScreen>(*this), finished ? std::move(finished) : [](int) {}, pad);
}
