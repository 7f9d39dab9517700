#include "ui/MenuScreen.h"

#include "core/GameState.h"
#include "core/Texts.h"
#include "input/Input.h"
#include "sound/Sound.h"
#include "ui/MenuValues.h"
#include "ui/UiTexts.h"

#include <cmath>

using namespace look;

Page::Page(std::string title) : title(std::move(title))
{
    fadeIn = fadeOut = FadeSteps(20);
}

void Page::DrawBackground(float progress)
{
    if (skin)
        look::skin = *skin;
    if (GetGameStateFlags() & InRace)
    {
        UiAlpha = 1 - std::abs(progress);
        const Box2 picture = WholePicture(), screen = WholeScreen();
        DrawRectangle(picture, Faded(night, 0.45f));
        DrawRectangle({picture.min, {screen.min.x, picture.max.y}}, Faded(night, 0.80f));
        DrawFade(screen, Faded(night, 0.80f));
        DrawShade({picture.min, {picture.max.x, 0.22f}}, Faded(night, 0.7f), Faded(night, 0));
    }
}

std::vector<Hint> Page::Hints() const
{
    return {{'B', LookupText(textBack)}};
}

void Page::Draw(float progress, bool hasFocus)
{
    DrawContent(hasFocus);
    if (progress <= 0)
        DrawTopBar(title, subtitle);
    if (hasFocus)
        DrawHints(Hints());
}

// The menu

/// More rows than this scroll.
constexpr size_t maxRows = 9;

MenuScreen::MenuScreen(std::string title, std::vector<MenuItem> items)
    : Page(std::move(title)), items(std::move(items))
{
    kind = PausesRace;
}

void MenuScreen::Select(int row)
{
    selection = row;
    cursor = float(row);
}

void MenuScreen::Update()
{
    StepMenuCursor(selection, items, cursor);
    if (updated)
        updated();
}

int MenuScreen::HandleInput(uint32_t buttons)
{
    if (buttons & (ButtonUp | ButtonDown) && cursor == float(selection))
    {
        const int before = selection;
        StepMenuSelection(selection, items, buttons & ButtonUp ? -1 : 1);
        if (selection != before)
            PlaySound(Sample::MenuRow);
    }
    if (buttons & ButtonSelect && size_t(selection) < items.size())
    {
        const MenuItem& item = items[size_t(selection)];
        if (item.disabled)
            PlaySound(Sample::Refused);
        else if (item.value)
            item.value->Open({}, GetScreenInputOwner(*this));
        else
            return selection;
    }
    if (buttons & ButtonBack)
        return Back;
    if (buttons & ButtonExtra && !extra.empty())
        return Extra;
    return Nothing;
}

std::vector<Hint> MenuScreen::Hints() const
{
    std::vector<Hint> hints = {{'u', LookupText(textMove)},
                               {'B', back.empty() ? LookupText(textBack) : back},
                               {'A', select.empty() ? LookupText(textSelect) : select}};
    if (!extra.empty())
        hints.push_back({'Y', extra});
    return hints;
}

float MenuScreen::DrawItemsTo(float right, float below)
{
    ListWidget list{.items = items, .selection = selection, .cursor = cursor, .size = size};
    if (items.size() > maxRows)
        list.halfWindow = int(maxRows) / 2;
    if (right > 0)
    {
        list.longest = std::min(right - x, list.longest);
        list.shortest = std::min(right - x, list.shortest);
    }
    LayoutListWidget(list);
    list.at = {x, (topBarBottom + below - list.height) / 2};
    DrawListWidget(list);
    return list.at.y + list.height;
}

void MenuScreen::DrawContent(bool /*hasFocus*/)
{
    DrawItemsTo(0);
}
