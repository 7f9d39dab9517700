#pragma once
// The game's logo flies past and hides a cut.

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
