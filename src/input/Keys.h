#pragma once

#include <span>

/// A key of the keyboard. `code` is the game's own number for it: the capital letter or digit that it types,
/// and small or high numbers for keys that type nothing.
struct KeyInfo
{
    int key; ///< platform::Key
    int code;
    const char* name;
};

enum KeyCode : int
{
    CodeUp = 1,
    CodeDown = 2,
    CodeLeft = 3,
    CodeRight = 4,
    CodePageUp = 5,
    CodePageDown = 6,
    CodeDelete = 7,
    CodeBackspace = 8,
    CodeTab = 9,
    CodeReturn = 10,
    CodeInsert = 11,
    CodeHome = 14,
    CodeEnd = 15,
    CodeEscape = 27,
    CodeSpace = 32,
    CodeShift = 253,
    CodeCtrl = 254,
    CodeAlt = 255,
};

std::span<const KeyInfo> AllKeys();
/// 0 for a key that the game does not know.
int KeyCodeOf(int key);
