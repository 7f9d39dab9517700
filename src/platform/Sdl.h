#pragma once
// What the files of this folder share of SDL. Nothing outside src/platform/ includes this.

#include <SDL.h>

namespace platform
{
/// The game's window, or null.
SDL_Window* SdlWindow();

/// Receives every event that the window does not use: controllers that come and go, their buttons and axes.
extern void (*DeviceEventSink)(const SDL_Event& event);
}
