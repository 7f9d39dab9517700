#pragma once
// The line that a rear wheel draws through the water on the road: a ribbon that grows wider and fades. Only
// the bikes that matter most to the view have one. For rain and a single view.
//
//     LoadWaterTrails();          // with the race
//     UpdateWaterTrails(sources); // every tick
//     DrawWaterTrails(sources);   // on the road, below the bikes; chooses who has a trail from the next tick on

#include "view/effects/EffectSources.h"

void LoadWaterTrails();
void UpdateWaterTrails(const EffectSources& sources);
void DrawWaterTrails(const EffectSources& sources);

/// The road is calm again: a replay jumps.
void ResetWaterTrails();
/// The bike is put somewhere else; its trail ends here.
void CloseWaterTrail(int bike);
