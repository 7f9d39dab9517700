#pragma once
// What is heard of a race: engines, tyres, wind, the crowd.

#include "sound/Sound.h"

/// With the race.
void LoadRaceSounds();
/// With each start of it. Music begins again with the signal.
void ResetRaceSounds();
/// At the end of each tick: what the race tells its players.
void PlayCues();
/// Once a step, also while the race is paused. What is heard fades with the picture, whose brightness is 0 to 1.
void UpdateRaceSounds(float brightness);

/// For UpdateSound: pages and pauses silence the race, and some of them the music.
SoundScene GetSoundScene();
