#include "input/KeyRing.h"

#include "platform/Clock.h"
#include "platform/Keys.h"
#include "platform/Window.h"

#include <array>

using platform::Event;

bool TextEntryTyping = false;
MouseState mouseState;

static std::array<bool, 256> keyDown;

// One entry stays free, so that a full ring differs from an empty one.
static std::array<int32_t, 16> ring;
static size_t readIndex = 0, writeIndex = 0;

static bool ignoring = false;
static uint32_t ignoringSince = 0;
constexpr uint32_t ignoredMilliseconds = 200;

static void PushKeyChar(int32_t character)
{
    if (ignoring && platform::Milliseconds() - ignoringSince < ignoredMilliseconds)
        return;
    ignoring = false;
    const size_t next = (writeIndex + 1) % ring.size();
    if (next == readIndex)
        return;
    ring[writeIndex] = character;
    writeIndex = next;
}

int32_t ReadKeyChar()
{
    if (readIndex == writeIndex)
        return 0;
    const int32_t character = ring[readIndex];
    readIndex = (readIndex + 1) % ring.size();
    return character;
}

void ResetKeyBuffer()
{
    readIndex = writeIndex = 0;
    keyDown.fill(false);
    ignoring = true;
    ignoringSince = platform::Milliseconds();
}

bool IsKeyDown(int code)
{
    return code > 0 && code < int(keyDown.size()) && keyDown[code];
}

/// What an editing key puts into the ring; 0 for other keys. With Ctrl, letters edit as they do in a shell.
static int EditingCode(int key, bool ctrl)
{
    switch (key)
    {
    case platform::KeyA:
        return ctrl ? CodeHome : 0;
    case platform::KeyE:
        return ctrl ? CodeEnd : 0;
    case platform::KeyU:
        return ctrl ? CodeEscape : 0;
    case platform::KeyLeft:
    case platform::KeyRight:
    case platform::KeyHome:
    case platform::KeyEnd:
    case platform::KeyDelete:
    case platform::KeyBackspace:
    case platform::KeyReturn:
    case platform::KeypadEnter:
    case platform::KeyEscape:
        return KeyCodeOf(key);
    }
    return 0;
}

static void NoteKey(const Event& event)
{
    if (const int code = KeyCodeOf(event.key))
        keyDown[code] = event.down;
    if (!event.down || event.alt)
        return;
    if (const int code = EditingCode(event.key, keyDown[CodeCtrl]))
        PushKeyChar(code);
}

static void SetMouseOffset(int x, int y)
{
    int width = 0, height = 0;
    platform::GetClientSize(width, height);
    mouseState.dx = x - width / 2;
    mouseState.dy = y - height / 2;
}

void CentreMouseCursor()
{
    int width = 0, height = 0;
    platform::GetClientSize(width, height);
    platform::ShowCursor(false);
    platform::MoveCursorTo(width / 2, height / 2);
    mouseState.dx = mouseState.dy = 0;
}

void HandleInputEvent(const Event& event)
{
    switch (event.kind)
    {
    case Event::Kind::Key:
        NoteKey(event);
        break;
    case Event::Kind::Text:
        if (event.character >= ' ')
            PushKeyChar(int32_t(event.character));
        break;
    case Event::Kind::MouseMoved:
        SetMouseOffset(event.x, event.y);
        break;
    case Event::Kind::MouseButton:
        mouseState.buttons =
            event.down ? mouseState.buttons | event.button : mouseState.buttons & ~event.button;
        break;
    default:
        break;
    }
}
