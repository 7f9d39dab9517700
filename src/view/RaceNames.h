#pragma once
// Whose name floats over his bike in a view of the race: RiderMarkers.h with the race's bikes and its players' options.

struct Camera;

/// Once a tick, after the cameras.
void UpdateRaceNames();
/// After the view's scene.
void DrawRaceNames(const Camera& camera);
