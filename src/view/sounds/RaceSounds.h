#pragma once
// What is heard of a race: engines, tyres, wind, the crowd.

/// With the race.
void LoadRaceSounds();
void ResetRaceSounds();
/// Once a step, also while the race stands.
void UpdateRaceSounds();
