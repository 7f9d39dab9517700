#pragma once
// The game's one window and the events that reach it.

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>

namespace platform
{
struct Event
{
    enum class Kind : uint8_t
    {
        Close,
        FocusGained,
        FocusLost,
        Expose, ///< the picture has to be shown again
        MouseMoved,
        MouseButton,
        Key,
        Text, ///< a typed character; control keys come as Key only
    };

    Kind kind = Kind::Expose;
    bool down = false;   ///< of a key or mouse button
    bool repeat = false; ///< a key held down long enough to type again
    bool alt = false;    ///< Alt is held
    int x = 0, y = 0;    ///< mouse position from the client area's top left, in its pixels
    int button = 0;      ///< 1 left, 2 right, 4 middle
    int key = 0;         ///< USB usage code of the key: its place on the keyboard, whatever is printed on it
    char32_t character = 0;
};

/// Makes the window, hidden, ready for the graphics device.
/// False when the machine has no way to show one; `problem` then says why.
bool OpenWindow(const char* title, std::string* problem = nullptr);
/// For the desktop's lists of windows: rows of 0xAARRGGBB, the top one first.
void SetWindowIcon(int width, int height, std::span<const std::byte> pixels);
void CloseWindow();
bool WindowIsOpen();
/// As if somebody had pressed the close button.
void RequestClose();

/// Sizes the client area, or fills the screen, and shows the window the first time. A client area that is too large for
/// the screen keeps only its shape. A window keeps its place on the desktop across full-screen modes. The screen keeps
/// its usual rate for 0, or when it can't have this one.
void SetWindowMode(int width, int height, bool fullScreen, int refreshRate = 0);
void HideWindow();
void GetClientSize(int& width, int& height);
/// Of the screen that the window is on; both 0 when nobody knows.
void GetScreenSize(int& width, int& height);

/// Takes the next event; false when none is waiting.
bool PollEvent(Event& event);
/// Sleeps until an event comes or the time is up.
bool WaitEvent(Event& event, int milliseconds);

/// During long work, shows the system that the program is alive. Events wait for PollEvent.
void KeepResponsive();

/// Whether keys make characters (Event::Kind::Text). An input method takes keys away while they do.
void EnableTyping(bool enable);
void ShowCursor(bool visible);
void MoveCursorTo(int x, int y);
}
