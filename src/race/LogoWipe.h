#pragma once
// The game's logo flies past and hides a cut.

#include "core/TweakVariables.h"

extern FloatTweakVariable logoWipeSpeed; ///< "overlays/logowipe/speed", progress a tick

struct LogoWipe
{
    bool isActive = false;
    float progress = 0; ///< 0 to 1; the cut falls at its middle

    void Start()
    {
        if (!isActive)
            *this = {true, 0};
    }
};
