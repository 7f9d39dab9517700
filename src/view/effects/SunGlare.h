#pragma once
// The sun blinds: a fan of light around it that comes and goes within a few frames, as soon as something
// hides or uncovers the sun. It lies over the flare (SunFlare.h). For races with a single view.
//
//     ResetSunGlare();                 // with the race
//     IssueSunQueries(camera, way);    // in the view, after all that can hide the sun
//     DrawSunGlare(camera);            // over the finished picture

#include "view/cameras/Camera.h"

void ResetSunGlare();
/// `sunlight` is the direction in which it shines.
void IssueSunQueries(const Camera& camera, const Vector3& sunlight);
void DrawSunGlare(const Camera& camera);
