#include "ui/TextEntry.h"

#include "core/GameState.h"
#include "core/Strings.h"
#include "input/Input.h"
#include "input/KeyRing.h"
#include "platform/Window.h"
#include "sound/Sound.h"
#include "ui/Look.h"
#include "ui/UiTexts.h"

#include <algorithm>
#include <array>
#include <utility>

using namespace look;

static FloatTweakVariable windowGapX{"ui/textentry/window_xgap", 0.1106f, 0, 1};
static FloatTweakVariable windowGapY{"ui/textentry/window_ygap", 0.0179f, 0, 1};
static FloatTweakVariable entrySize{"ui/textentry/window_tesize", 0.3577f, 0, 1};
static FloatTweakVariable entryY{"ui/textentry/window_tey", 0.0817f, 0, 1};

/// Small letters, capitals, and the same with accents.
static constexpr std::array<std::u32string_view, 4> tables = {
    U"1234567890abcdefghijklmnopqrstuvwxyz", U"1234567890ABCDEFGHIJKLMNOPQRSTUVWXYZ",
    U"'-+=!,()&;àáâäèéêëìíîïòóôöùúûüýÿçßñæ", U"'-+=!,()&;ÀÁÂÄÈÉÊËÌÍÎÏÒÓÔÖÙÚÛÜÝŸÇßÑÆ"};

constexpr int columns = 10, spaceRow = 3, spaceColumn = 6, buttonRow = 4;
constexpr int accentColumn = 3, deleteColumn = 6, doneColumn = 8;
constexpr float textInset = 0.005f;

static TextStyle EntryStyle(float size = 16)
{
    return TextStyle(size, {255, 255, 255, 255});
}

static int typingScopes = 0;

TypingScope::TypingScope()
{
    if (typingScopes++ == 0)
        platform::EnableTyping(true);
}
TypingScope::~TypingScope()
{
    if (--typingScopes > 0)
        return; // the next page types on
    platform::EnableTyping(false);
    TextEntryTyping = false;
}

void InitTextEntry(TextEntryState& state)
{
    state = {};
    ResetKeyBuffer();
}

void SelectDone(TextEntryState& state)
{
    state.row = buttonRow;
    state.column = doneColumn;
}

bool IsNameCharacter(int32_t code, bool ascii)
{
    return code == ' ' || (ascii && code > ' ' && code < 127) ||
           std::any_of(tables.begin(), tables.end(),
                       [&](std::u32string_view table) { return table.find(char32_t(code)) != table.npos; });
}

void RemoveLastCharacter(std::string& text)
{
    if (!text.empty())
        text.resize(size_t(Utf8ByteOffset(-1, text.c_str())));
}

void TextEntryTypeChar(TextEntryState& state, int32_t code)
{
    const TextStyle style = EntryStyle();
    const float wider = MeasureTextWidth(state.text.c_str(), style) + GlyphAdvance(code, style) +
                        style.letterSpacing * style.scaleX;
    if (Utf8Length(state.text.c_str()) >= state.maxLength || wider > state.maxWidth)
        return;
    char bytes[8];
    state.text.append(bytes, size_t(Utf8Encode(code, bytes)));
    PlaySound(Sample::MenuRow);
}

// The cursor

static void MoveSideways(TextEntryState& s, int way)
{
    if (way < 0 && s.column == 0)
        s.column = columns - 1; // the right end, even of a wide key
    else if (s.row == buttonRow)
    {
        constexpr int buttons[] = {0, accentColumn, deleteColumn, doneColumn};
        const int now = int(std::upper_bound(std::begin(buttons), std::end(buttons), s.column) - buttons) - 1;
        s.column = buttons[(now + way + 4) % 4];
    }
    else if (s.row == spaceRow) // the last key is wide
        s.column = (std::min(s.column, spaceColumn) + way + spaceColumn + 1) % (spaceColumn + 1);
    else
        s.column = (s.column + way + columns) % columns;
}

static void MoveCursor(TextEntryState& s, uint32_t buttons)
{
    const int row = s.row, column = s.column;
    if (buttons & ButtonRight)
        MoveSideways(s, 1);
    if (buttons & ButtonLeft)
        MoveSideways(s, -1);
    if (buttons & ButtonDown)
        s.row = (s.row + 1) % (buttonRow + 1);
    if (buttons & ButtonUp)
        s.row = (s.row + buttonRow) % (buttonRow + 1);
    if ((s.row != row || s.column != column) && StepCounter - s.soundStep > 2)
    {
        PlaySound(Sample::MenuChoice);
        s.soundStep = StepCounter;
    }
}

// What a key does

static void Type(TextEntryState& s, int32_t code)
{
    if (std::exchange(s.clearOnType, false))
        s.text.clear();
    TextEntryTypeChar(s, code);
}

static void Delete(TextEntryState& s)
{
    if (s.text.empty())
        return;
    RemoveLastCharacter(s.text);
    s.clearOnType = false;
    PlaySound(Sample::MenuRow);
}

static std::u32string_view TableOf(const TextEntryState& s)
{
    return tables[size_t(s.accented * 2 + s.upperCase)];
}

static TextEntryResult PressKey(TextEntryState& s)
{
    if (s.row < buttonRow)
    {
        const size_t key = size_t(s.row * columns + s.column);
        Type(s, key < TableOf(s).size() ? int32_t(TableOf(s)[key]) : ' ');
    }
    else if (s.column >= doneColumn)
    {
        s.text.resize(s.text.find_last_not_of(' ') + 1);
        return s.text.empty() ? TextEntryResult::GoOn : TextEntryResult::Done;
    }
    else if (s.column >= deleteColumn)
        Delete(s);
    else
    {
        bool& toggle = s.column >= accentColumn ? s.accented : s.upperCase;
        toggle = !toggle;
        PlaySound(Sample::MenuRow);
    }
    return TextEntryResult::GoOn;
}

static void TakeTypedKey(TextEntryState& s, int32_t code)
{
    if (code == CodeBackspace)
        Delete(s);
    else if (IsNameCharacter(code, false))
        Type(s, code);
    else
        return;
    // Return ends the text now, and Space is a character.
    SelectDone(s);
    TextEntryTyping = true;
}

TextEntryResult HandleTextEntryInput(TextEntryState& s, uint32_t buttons)
{
    TextEntryResult result = TextEntryResult::GoOn;
    if (buttons & ButtonSelect)
        ResetKeyBuffer();
    if (buttons & ButtonBack)
        result = TextEntryResult::Cancelled;
    MoveCursor(s, buttons);
    if (buttons & ButtonSelect)
        result = PressKey(s);
    while (result == TextEntryResult::GoOn)
    {
        const int32_t code = ReadKeyChar();
        if (!code)
            break;
        if (code == CodeReturn && TextEntryTyping) // whoever types, even on the page of a player with a pad
            result = PressKey(s);
        else
            TakeTypedKey(s, code);
    }
    TextEntryTyping =
        TextEntryTyping && s.row == buttonRow && s.column >= doneColumn && result == TextEntryResult::GoOn;
    return result;
}

// Drawing

struct Grid
{
    Point2 at;
    float unit; ///< 1 when keys are 0.04 apart

    float Pitch() const { return 0.04f * unit; }
    /// A key, or a wide one over several columns.
    void DrawKey(float column, float row, int wide, const std::string& label, float size,
                 bool hasCursor) const
    {
        const float key = 0.035f * unit, width = float(wide - 1) * Pitch() + key;
        const Point2 centre = at + Point2{(column + float(wide) / 2) * Pitch(), (row + 0.5f) * Pitch()};
        const Point2 half{width / 2, key / 2};
        DrawRectangle({centre - half, centre + half}, hasCursor ? red : Faded(steel, 0.22f));
        Print(label, centre, size * unit, hasCursor ? paper : quiet, Middle, width - 0.004f);
    }
};

static std::string ToUtf8(char32_t code)
{
    char bytes[8];
    return std::string(bytes, size_t(Utf8Encode(int32_t(code), bytes)));
}

static void DrawKeys(const TextEntryState& s, const Grid& grid)
{
    const std::u32string_view table = TableOf(s);
    for (int i = 0; i < int(table.size()); ++i)
    {
        const int row = i / columns, column = i % columns;
        grid.DrawKey(float(column), float(row), 1, ToUtf8(table[size_t(i)]), 18,
                     s.row == row && s.column == column);
    }
    grid.DrawKey(spaceColumn, spaceRow, 4, LookupText(textSpace), 15,
                 s.row == spaceRow && s.column >= spaceColumn);

    const struct
    {
        int column, wide;
        TextId text;
    } buttons[] = {{0, 3, s.upperCase ? textSmallLetters : textCase},
                   {accentColumn, 3, s.accented ? textPlainLetters : textAccents},
                   {deleteColumn, 2, textDeleteLetter},
                   {doneColumn, 2, textDone}};
    for (const auto& b : buttons)
        grid.DrawKey(float(b.column), buttonRow, b.wide, LookupText(b.text), 15,
                     s.row == buttonRow && s.column >= b.column && s.column < b.column + b.wide);
}

static void DrawTextLine(const TextEntryState& s, const Grid& grid)
{
    const Box2 line{grid.at + Point2{0, 5.5f * grid.Pitch()},
                    grid.at + Point2{float(columns) * grid.Pitch(), 6.5f * grid.Pitch()}};
    DrawRectangle(line, {0, 0, 0, 160});
    TextStyle style = EntryStyle(16 * grid.unit);
    style.colour = paper;
    const float room = line.Width() - 2 * textInset;
    float width = MeasureTextWidth(s.text.c_str(), style);
    if (width > room)
    {
        style.scaleX *= 0.99f * room / width;
        width = 0.99f * room;
    }
    const float middle = (line.min.y + line.max.y) / 2;
    PrintTextClipped(line, {line.min.x + textInset, middle}, style, s.text.c_str(), AlignLeft);
    if (s.caret < 10)
        PrintTextAt({line.min.x + textInset + width, middle}, style, "|", AlignLeft);
}

void DrawTextEntry(const TextEntryState& s, const Point2& topLeft, float scale)
{
    const Grid grid{topLeft, scale * 2.5f};
    DrawKeys(s, grid);
    DrawTextLine(s, grid);
}

void DrawTextEntryPopup(const TextEntryState& s, const TextPopup& popup)
{
    const float height = 6.5f * 0.1f * entrySize + entryY + popupBar + 0.03f;
    const Point2 half{0.5f - margin - windowGapX,
                      std::min(height / 2, (contentBottom - topBarBottom) / 2 - windowGapY)};
    const Point2 centre{0.5f, ContentMiddle()};
    const Box2 box{centre - half, centre + half};
    PopupStyle window{.title = popup.title, .shade = popup.shade};
    if (popup.hasFocus)
        window.hints = {
            {'U', LookupText(textMove)}, {'B', LookupText(textBack)}, {'A', LookupText(textSelect)}};
    DrawPopupWindow(box, window);
    DrawTextEntry(s, {0.5f - entrySize / 2, box.min.y + entryY}, entrySize);
}
