#pragma once
// What reaches the window rather than a player: typed characters, the keys that are down, and the mouse. Text
// entries and the debug cameras read it.

#include "input/Keys.h"

#include <cstdint>

namespace platform
{
struct Event;
}

/// Takes the keys, characters and mouse events of the window; other events change nothing.
void HandleInputEvent(const platform::Event& event);

/// The next typed character, or the KeyCode of an editing key; 0 when nothing waits. At most 15 wait.
int32_t ReadKeyChar();
/// Whether a key with this code (Keys.h) is down; letters by their capital.
bool IsKeyDown(int code);
/// Forgets all that was typed, and what is typed in the next 200 ms: it was meant for the screen before.
void ResetKeyBuffer();

/// Set while characters are being typed, so that Space types instead of selecting.
extern bool TextEntryTyping;

struct MouseState
{
    int dx = 0, dy = 0;    ///< of the cursor from the centre of the window, in pixels
    int buttons = 0;       ///< 1 left, 2 right, 4 middle
    bool captured = false; ///< a debug camera follows the mouse
};
extern MouseState mouseState;

/// Hides the cursor and puts it into the centre of the window.
void CentreMouseCursor();
