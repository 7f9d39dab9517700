#pragma once
// The riders of a race as they are drawn.

#include "view/bikes/BikeModel.h"

/// Their bodies, leathers and helmets.
void LoadRiderModels();
Texture* LeathersOf(const RaceBike& bike);
/// Those of the same bikes as DrawBikes.
void DrawRiders(BikeGroup group);
/// See DrawReflectedBikes.
void DrawReflectedRiders(const std::function<bool(const RaceBike&)>& place);
