#pragma once
// Tells the effects what bikes and riders of the running race do.

#include "view/effects/EffectSources.h"
#include "view/effects/TrackAir.h"

/// Once a tick, when bikes and riders have moved. The answer holds until the next tick.
const EffectSources& GatherEffectSources();
/// The last answer.
const EffectSources& GetEffectSources();
/// What shimmers in a view of the race.
HazeSource GetHazeSource(const Camera& camera);
/// With the race: forgets the one before.
void ResetEffectSources();
