#pragma once
// Lists of choices: what a menu, a popup or a panel in a race offers, with a highlight that glides to the chosen row.

#include "ui/Draw2D.h"

#include <functional>
#include <span>
#include <string>
#include <vector>

class MenuValue;
class Texture;

struct MenuItem
{
    std::string text = {};
    bool disabled = false;      ///< dimmed with a padlock, and the selection steps over it
    bool locked = false;        ///< looks the same, but can be looked at
    Texture* icon = nullptr;    ///< before the text, also in place of the padlock
    MenuValue* value = nullptr; ///< writes the row in place of the text (MenuValues.h)
    Texture* picture = nullptr; ///< the row is a picture
    bool lit = false;           ///< a larger, yellow picture
    /// A row that draws itself; `weight` is 1 when the highlight is on it.
    std::function<void(const Box2& row, float weight)> draw = {};

    std::string RowText() const;
    bool IsDimmed() const { return disabled || locked; }
};
using MenuItems = std::span<const MenuItem>;

/// To the next enabled row in a direction, -1 or 1. There is no way around the ends.
void StepMenuSelection(int& selection, MenuItems items, int step);
/// Once a step: puts the selection on an enabled row and moves the cursor there. A player steps on when it has arrived.
void StepMenuCursor(int& selection, MenuItems items, float& cursor);

struct ListWidget
{
    MenuItems items;
    int selection = 0;
    float cursor = 0; ///< where the highlight is, in rows
    Point2 at = {};   ///< the top left corner

    // How it looks

    bool horizontal = false; ///< choices side by side, in the middle of `longest`
    int halfWindow = 0;      ///< rows on each side of the selection; the rest is scrolled to. 0: all rows
    bool centred = false;    ///< the selection keeps its place, and the rows move
    bool highlight = true;
    bool grows = true; ///< the selected row
    float size = 18,
          growth = -1; ///< of the letters, in points, and what the selected row adds; -1: 0.3 of it
    float shortest = 0.35f, longest = 0.8f; ///< of a row; 0: any
    float gap = 0;                          ///< between rows
    float pictureScale = 1;
    float iconScale = 0.8f, iconX = 0; ///< of icons before a text: their size in rows, and how far they move

    // What LayoutListWidget finds out

    int first = 0, last = -1; ///< rows that show
    float rowHeight = 0, rowGrowth = 0;
    float length = 0; ///< of the rows
    float height = 0; ///< of the whole list
};
/// Only which rows show.
void FindListWindow(ListWidget& widget);
void LayoutListWidget(ListWidget& widget);
/// Lays it out as well.
void DrawListWidget(ListWidget& widget);

/// How wide choices side by side are when there is room for all.
float MeasureChoices(ListWidget& widget);

/// Says that there is more in a direction, as scrolling lists do by themselves.
void DrawScrollArrow(const Point2& at, const Point2& way);

/// The colour of paper where the highlight is, darker when the row can't be chosen.
Colour GetMenuItemColor(const MenuItem& item, float weight);
