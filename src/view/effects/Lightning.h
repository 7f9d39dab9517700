#pragma once
// Thunderstorms: groups of flashes, each followed by thunder. A storm is the same on every machine and in
// every replay, since it depends on nothing but the track and the race's clock.

#include "view/cameras/Camera.h"

/// With the race: only some tracks have storms, and only in the rain.
void StartLightning(int track);
void UpdateLightning(int track, int clock);

/// How bright the present flash is where the camera's bike stands, from 0 to 255.
int GetLightningBrightness(const Camera& camera);
