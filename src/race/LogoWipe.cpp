#include "race/LogoWipe.h"

FloatTweakVariable logoWipeSpeed{"overlays/logowipe/speed", 0.02f, 0, 0.1f};

void LogoWipe::Update()
{
    if (!isActive)
        return;
    progress += logoWipeSpeed;
    if (progress > 1)
        *this = {};
}

int LogoWipe::Blackout() const
{
    if (progress >= 0.5f)
        return int((1 - progress) * 510);
    return progress >= 0.4f ? int((progress - 0.4f) * 2550) : 0;
}

int LogoWipe::TicksToCut()
{
    return logoWipeSpeed > 0 ? int(0.5f / logoWipeSpeed) : 0;
}
