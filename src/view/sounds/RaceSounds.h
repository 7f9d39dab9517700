#pragma once
// What is heard of a race: engines, tyres, wind, the crowd.

#include "sound/Sound.h"

/// With the race.
void LoadRaceSounds();
void ResetRaceSounds();
/// Once a step, also while the race stands.
void UpdateRaceSounds();

/// For UpdateSound: pages and pauses silence the race, and some of them the music.
SoundScene WhatIsHeard();
