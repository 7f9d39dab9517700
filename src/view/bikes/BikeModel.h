#pragma once
// The motorcycles of a race as they are drawn.

#include "view/cameras/Camera.h"

/// Of every bike of the race.
void LoadBikeModels();
void DrawBikes(const Camera& camera);
