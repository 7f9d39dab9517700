#pragma once
// Whose names float over the bikes in a view: RiderMarkers.h with the race's bikes and its players' options.

struct Camera;

/// Once a tick, after the cameras.
void UpdateRaceNames();
/// After the view's scene.
void DrawRaceNames(const Camera& camera);
