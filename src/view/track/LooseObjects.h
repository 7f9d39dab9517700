#pragma once
// Cones and whatever else stands loose beside the road (physics/Instances.h).

/// With the race, after it.
void LoadLooseObjects();
void DrawLooseObjects();
