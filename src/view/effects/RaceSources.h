#pragma once
// Tells the effects what bikes and riders of the running race do.

#include "view/effects/EffectSources.h"

/// Once a tick, when bikes and riders have moved. The answer holds until the next tick.
const EffectSources& GatherEffectSources();
/// The last answer.
const EffectSources& GetEffectSources();
/// With the race: forgets the one before.
void ResetEffectSources();
