#pragma once
// Full pages, and the menu as the one that most of them are.
//
//     auto menu = std::make_shared<MenuScreen>("Options", std::vector<MenuItem>{{"Sound"}, {.value = &laps}});
//     menu->items[0].disabled = true;
//     GoToScreen(menu, [](int row) { ... });
//
// The result is the number of the row, Screen::Back or Screen::Extra. A row with a value opens its popup by itself.

#include "ui/Look.h"
#include "ui/MenuList.h"
#include "ui/Screen.h"

/// A page with a title, the hints of its buttons and something between them.
class Page : public Screen
{
public:
    explicit Page(std::string title = {});

    std::string title;
    std::string subtitle;           ///< a player's name, or where we are
    std::optional<look::Skin> skin; ///< none: that of the previous page

    void DrawBackground(float progress) override;
    void Draw(float progress, bool hasFocus) override;

protected:
    virtual void DrawContent(bool /*hasFocus*/) {}
    virtual std::vector<look::Hint> Hints() const;
};

class MenuScreen : public Page
{
public:
    MenuScreen(std::string title, std::vector<MenuItem> items);

    std::vector<MenuItem> items;
    int selection = 0;
    float cursor = 0;
    std::string extra;             ///< what the third button does; empty: nothing
    std::string select;            ///< what the first one does, where it isn't "Select"
    std::string back;              ///< the same for the second one
    std::function<void()> updated; ///< called once a step
    float size = look::text;       ///< of the letters
    float x = look::margin + 0.05f;

    /// To a row, without a glide.
    void Select(int row);

    void Update() override;
    int HandleInput(uint32_t buttons) override;

protected:
    void DrawContent(bool hasFocus) override;
    std::vector<look::Hint> Hints() const override;
    /// The rows up to a right edge; 0: as wide as they need. They are centred between the top bar and `below`.
    /// Returns where they end at the bottom.
    float DrawItemsTo(float right, float below = look::contentBottom);
};
