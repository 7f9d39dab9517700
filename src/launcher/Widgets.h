#pragma once
// Windows in the game's colours and letters, and the controls in them. Only the files of dialogs include this.
//
// A dialog makes its controls in its constructor. Each knows how to show what it stands for; whenever one is used, all
// of them do so again.

#include "launcher/Texts.h"

#include <FL/Fl_Button.H>
#include <FL/Fl_Choice.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_Slider.H>

#include <functional>
#include <string>
#include <vector>

struct Wish;

/// In units that grow with the screen.
struct Place
{
    int x = 0, y = 0, width = 0, height = 0;
};
int Scaled(int units);

/// Loads fonts, icon and colours; `folder` is the game's, with a '/' at its end. Without a display it says so and ends
/// the program.
void SetUpAppearance(const std::string& folder);
/// The game's font has no Japanese letters. False when no other font has them either.
bool ChooseFonts(int language);

/// The number by which the display knows the key with scan code 0.
constexpr unsigned firstKeyCode = 8;
/// What the player's keyboard has on the key with this scan code; empty when that is no character.
std::string KeyLabel(unsigned scanCode);

namespace colours
{
constexpr Fl_Color night = FL_FREE_COLOR, dusk = night + 1, edge = night + 2, steel = night + 3,
                   quiet = night + 4, paper = night + 5, red = night + 6, faint = night + 7;
/// Letters and background stand out enough from this red; otherwise lists would show white instead of it.
constexpr Fl_Color selectionRed = night + 8;
constexpr Fl_Color redDusk = night + 9; ///< for what most players came for
}
constexpr Fl_Font plainFont = FL_FREE_FONT, boldFont = FL_FREE_FONT + 1;

// Controls. `used` is called when a player has changed or pressed them.

class PushButton : public Fl_Button
{
public:
    PushButton(const Place& place, const std::string& text);

    std::string text;
    std::string value; ///< is shown at the right end; the text is then at the left
    std::function<void()> used;
    Fl_Image* picture = nullptr; ///< of the whole window, when the button is on top of it
    Fl_Color ground = colours::dusk;

protected:
    void draw() override;
    int handle(int event) override;
};

class TickBox : public Fl_Button
{
public:
    /// With `isRadio` only one of those in the same dialog is ticked.
    TickBox(const Place& place, const std::string& text, bool isRadio = false);

    std::string text;
    std::function<void()> used;

protected:
    void draw() override;
};

class Slider : public Fl_Slider
{
public:
    Slider(const Place& place, int least, int most);

    std::function<void()> used;

protected:
    void draw() override;
};

class DropDown : public Fl_Choice
{
public:
    explicit DropDown(const Place& place);
    void SetItems(const std::vector<std::string>& items, int selected);

    std::function<void()> used;

protected:
    void draw() override;
};

class Dialog : public Fl_Double_Window
{
public:
    Dialog(int width, int height, const std::string& title);
    /// Shows it above all others until it is closed. True when it was accepted.
    bool Run();
    void Close(bool accept);
    void Refresh();
    /// From now on the player wants what ticks and sliders show, even where that was only what was possible.
    void AdoptShownValues();

    Fl_Widget& AddLabel(const Place& place, const std::string& text, Fl_Align align = FL_ALIGN_LEFT);
    PushButton& AddButton(const Place& place, const std::string& text, std::function<void()> pressed);
    /// Can be changed while `isPossible` holds.
    void AddTickBox(const Place& place, Text text, Wish& wish, std::function<bool()> isPossible = {},
                    std::function<void()> changed = {});
    void AddSlider(const Place& place, int least, int most, Wish& wish, std::function<void()> changed = {});
    /// A setting as a number, at the right end of its space.
    void AddNumber(const Place& place, const Wish& wish);
    /// `items` are asked for with each refresh, and which of them is selected.
    DropDown& AddDropDown(const Place& place, std::function<std::vector<std::string>()> items,
                          std::function<int()> selected, std::function<void(int item)> chosen);
    /// At the bottom, from right to left. Enter is OK, Escape is Cancel.
    void AddOkAndCancel(bool withCancel = true);
    /// How a control shows what it stands for, when that changes.
    void OnRefresh(std::function<void()> show) { shows.push_back(std::move(show)); }

    static constexpr int margin = 24, titleHeight = 60, buttonHeight = 36, buttonWidth = 150;

protected:
    void draw() override;
    int handle(int event) override;

    std::function<void()> entered; ///< what Enter does while no button has the keyboard

private:
    std::string title;
    int unitsWide, unitsHigh;
    std::vector<std::function<void()>> shows;
    std::vector<Wish*> wishes;
    bool accepted = false;
};

/// Says that the uppermost dialog is busy.
class WaitCursor
{
public:
    WaitCursor();
    ~WaitCursor();

private:
    Fl_Window* window;
};

/// A message with OK, and with Cancel when it is a question. True for OK.
bool ShowMessage(Text text, bool isQuestion = false);
