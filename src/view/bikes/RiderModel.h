#pragma once
// The riders of a race as they are drawn.

#include <functional>

class RaceBike;

/// Their bodies, leathers and helmets.
void LoadRiderModels();
/// Of one view, whose bikes are ranked (BikeRanks.h). See-through ones come behind all solid things.
void DrawRiders(bool seeThrough);
/// See DrawReflectedBikes.
void DrawReflectedRiders(const std::function<bool(const RaceBike&)>& place);
