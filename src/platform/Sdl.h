#pragma once
// What the files of this folder share of SDL. Nothing outside src/platform/ includes this.

#include <SDL.h>

namespace platform
{
/// The game's window, or null.
SDL_Window* SdlWindow();

/// Sees every event before the window does; keyboard, mouse and pads are followed here.
extern void (*DeviceEventSink)(const SDL_Event& event);
}
