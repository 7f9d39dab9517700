#pragma once

#include <cstdint>

/// Black, then the game's turning logo and "loading". `fade` runs from 0 to 255.
void DrawLoadingPicture(uint32_t milliseconds, int fade, bool withLogo);
