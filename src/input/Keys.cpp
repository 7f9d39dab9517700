#include "input/Keys.h"

#include "platform/Keys.h"

#include <array>
#include <cstdint>

using namespace platform;

static constexpr KeyInfo keys[] = {
    {KeyA, 'A', "A"},
    {KeyB, 'B', "B"},
    {KeyC, 'C', "C"},
    {KeyD, 'D', "D"},
    {KeyE, 'E', "E"},
    {KeyF, 'F', "F"},
    {KeyG, 'G', "G"},
    {KeyH, 'H', "H"},
    {KeyI, 'I', "I"},
    {KeyJ, 'J', "J"},
    {KeyK, 'K', "K"},
    {KeyL, 'L', "L"},
    {KeyM, 'M', "M"},
    {KeyN, 'N', "N"},
    {KeyO, 'O', "O"},
    {KeyP, 'P', "P"},
    {KeyQ, 'Q', "Q"},
    {KeyR, 'R', "R"},
    {KeyS, 'S', "S"},
    {KeyT, 'T', "T"},
    {KeyU, 'U', "U"},
    {KeyV, 'V', "V"},
    {KeyW, 'W', "W"},
    {KeyX, 'X', "X"},
    {KeyY, 'Y', "Y"},
    {KeyZ, 'Z', "Z"},
    {Key1, '1', "1"},
    {Key2, '2', "2"},
    {Key3, '3', "3"},
    {Key4, '4', "4"},
    {Key5, '5', "5"},
    {Key6, '6', "6"},
    {Key7, '7', "7"},
    {Key8, '8', "8"},
    {Key9, '9', "9"},
    {Key0, '0', "0"},
    {KeyReturn, CodeReturn, "Return"},
    {KeyEscape, CodeEscape, "Escape"},
    {KeyBackspace, CodeBackspace, "Backspace"},
    {KeyTab, CodeTab, "Tab"},
    {KeySpace, CodeSpace, "Space"},
    {KeyMinus, 189, "-"},
    {KeyEquals, 187, "="},
    {KeyLeftBracket, 219, "["},
    {KeyRightBracket, 221, "]"},
    {KeyBackslash, 220, "\\"},
    {KeySemicolon, 186, ";"},
    {KeyApostrophe, 222, "'"},
    {KeyGrave, 192, "`"},
    {KeyComma, 188, ","},
    {KeyPeriod, 190, "."},
    {KeySlash, 191, "/"},
    {KeyCapsLock, 20, "Caps Lock"},
    {KeyF1, 112, "F1"},
    {KeyF2, 113, "F2"},
    {KeyF3, 114, "F3"},
    {KeyF4, 115, "F4"},
    {KeyF5, 116, "F5"},
    {KeyF6, 117, "F6"},
    {KeyF7, 118, "F7"},
    {KeyF8, 119, "F8"},
    {KeyF9, 120, "F9"},
    {KeyF10, 121, "F10"},
    {KeyF11, 122, "F11"},
    {KeyF12, 123, "F12"},
    {KeyPrintScreen, 44, "Print Screen"},
    {KeyScrollLock, 145, "Scroll Lock"},
    {KeyPause, 19, "Pause"},
    {KeyInsert, CodeInsert, "Insert"},
    {KeyHome, CodeHome, "Home"},
    {KeyPageUp, CodePageUp, "Page Up"},
    {KeyDelete, CodeDelete, "Delete"},
    {KeyEnd, CodeEnd, "End"},
    {KeyPageDown, CodePageDown, "Page Down"},
    {KeyRight, CodeRight, "Right"},
    {KeyLeft, CodeLeft, "Left"},
    {KeyDown, CodeDown, "Down"},
    {KeyUp, CodeUp, "Up"},
    {KeyNumLock, 144, "Num Lock"},
    {KeypadDivide, 111, "Keypad /"},
    {KeypadMultiply, 106, "Keypad *"},
    {KeypadMinus, 109, "Keypad -"},
    {KeypadPlus, 107, "Keypad +"},
    {KeypadEnter, CodeReturn, "Keypad Enter"},
    {Keypad1, 97, "Keypad 1"},
    {Keypad2, 98, "Keypad 2"},
    {Keypad3, 99, "Keypad 3"},
    {Keypad4, 100, "Keypad 4"},
    {Keypad5, 101, "Keypad 5"},
    {Keypad6, 102, "Keypad 6"},
    {Keypad7, 103, "Keypad 7"},
    {Keypad8, 104, "Keypad 8"},
    {Keypad9, 105, "Keypad 9"},
    {Keypad0, 96, "Keypad 0"},
    {KeypadPoint, 110, "Keypad ."},
    {KeyLessThan, 226, "<"},
    {KeyLeftCtrl, CodeCtrl, "Left Ctrl"},
    {KeyLeftShift, CodeShift, "Left Shift"},
    {KeyLeftAlt, CodeAlt, "Left Alt"},
    {KeyRightCtrl, CodeCtrl, "Right Ctrl"},
    {KeyRightShift, CodeShift, "Right Shift"},
    {KeyRightAlt, CodeAlt, "Right Alt"},
};

std::span<const KeyInfo> AllKeys()
{
    return keys;
}

int KeyCodeOf(int key)
{
    static constexpr auto codes = []
    {
        std::array<uint8_t, 256> result{};
        for (const KeyInfo& info : keys)
            result[info.key] = uint8_t(info.code);
        return result;
    }();
    return key >= 0 && key < int(codes.size()) ? codes[key] : 0;
}
