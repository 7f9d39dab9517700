#pragma once
// What players see, hear and feel of a race. It reads the race and never changes it.
//
//     LoadView();              // with the race, after it
//     UpdateView();            // once a tick, after Race::Advance
//     DrawView(camera);        // each view in turn
//     RenderPostEffects();     // render/
//     DrawLens(camera);        // what lies on its lens
//
//     track/    the road and all that stands beside it
//     bikes/    bikes, riders, their paint and shadows
//     cameras/  where a player looks from
//     effects/  smoke, spray, rain, sun, water, and what a wet road mirrors
//     sounds/   engines, tyres, the crowd; app/ calls them (RaceSounds.h)
//
// Rules of the house:
// - A race ends the same whether anybody looks at it or not: chance has its own random numbers here.
// - `race->clock` jumps at the start, at a catch-up and in replays; what must run evenly follows `race->ticks`.
// - What is loaded for a race is made with NewInScope() and goes with it; Reset...() starts the same race again.
// - What the view remembers of a bike is in tables of its own, by `RaceBike::index`.

#include "view/cameras/Camera.h"

void LoadView();
/// The race starts again.
void ResetView();
void UpdateView();
void DrawView(Camera& camera);
void DrawLens(const Camera& camera);
