#pragma once

#include <SDL.h>

/// Whether SDL 2 is only a layer above SDL 3, as on newer distributions. Its versions end in 50 or more.
inline bool IsSdl3()
{
    SDL_version version;
    SDL_GetVersion(&version);
    return version.patch >= 50;
}
