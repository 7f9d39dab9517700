#pragma once
// Everything that is heard. Samples out of the wave bank play at once; music and speech are streams that another thread
// decodes. Without a sound device all of it is silent.

#include <string>

/// Places in the wave bank.
enum class Sample
{
    MenuRow = 22,
    MenuChoice,
    MenuPage,
    Lap = 57,
    BetterLap,
    WorseLap,
    StepDone = 61,
    Refused
};
/// From the middle, once.
void PlaySound(Sample sample, float volume = 1);
