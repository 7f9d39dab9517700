#pragma once
// The game's logo flies past and hides a cut: the pictures under it turn black and come back.

#include "core/TweakVariables.h"

extern FloatTweakVariable logoWipeSpeed; ///< "overlays/logowipe/speed": progress per tick

struct LogoWipe
{
    /// A wipe that is already under way carries on.
    void Start()
    {
        if (!isActive)
            *this = {true, 0};
    }
    /// Once a tick.
    void Update();
    /// How black the pictures are, 0 to 255. All black is the moment of the cut.
    int Blackout() const;
    /// Ticks from the start of a wipe to its cut.
    static int TicksToCut();

    bool isActive = false;
    float progress = 0; ///< 0 to 1; the cut comes halfway
};
