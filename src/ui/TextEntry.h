#pragma once
// Typing a text: on a grid of letters with the buttons of a menu, or on the keyboard.

#include "ui/Draw2D.h"

#include <cstdint>
#include <string>

struct TextEntryState
{
    bool upperCase = false, accented = false;
    int row = 0, column = 0; ///< 0 to 4, 0 to 9; the last row has buttons
    int caret = 0;           ///< steps, 0 to 14; it shows below 10
    int soundStep = 0;       ///< when the cursor was heard last
    std::string text;
    bool clearOnType = false; ///< the first character replaces the text
    float maxWidth = 0.78f;   ///< of the text, in screen units
    int maxLength = 256;      ///< characters
};

/// An empty text. What is in the keyboard's buffer was meant for the previous page.
void InitTextEntry(TextEntryState& state);
/// The next press takes the text as it is.
void SelectDone(TextEntryState& state);

enum class TextEntryResult
{
    GoOn,
    Done,
    Cancelled
};
/// Once a step, with the buttons of a menu. It also takes what was typed.
TextEntryResult HandleTextEntryInput(TextEntryState& state, uint32_t buttons);

/// When there is room for it.
void TextEntryTypeChar(TextEntryState& state, int32_t code);
void RemoveLastCharacter(std::string& text);
/// Whether a name may hold it; `ascii`: also every character of a plain keyboard.
bool IsNameCharacter(int32_t code, bool ascii);

/// The grid, its buttons and the text below them. A scale of 0.4 makes keys 0.04 apart.
void DrawTextEntry(const TextEntryState& state, const Point2& topLeft, float scale);
/// The same in a window with hints.
struct TextPopup
{
    std::string title = {};
    bool shade = true;
    bool hasFocus = true;
};
void DrawTextEntryPopup(const TextEntryState& state, const TextPopup& popup);

/// While one exists, the keyboard types.
class TypingScope
{
public:
    TypingScope();
    ~TypingScope();
    TypingScope(const TypingScope&) = delete;
};
