#pragma once
// The sun blinds: a fan of light around it that comes and goes within a few frames, as soon as something hides the sun or
// sets it free. It lies over the flare (SunFlare.h). For races with a single view.
//
//     ResetSunGlare();                 // with the race
//     IssueSunQueries(camera, way);    // in the view, when all that can hide the sun is there
//     DrawSunGlare(camera);            // over the finished picture

#include "view/cameras/Camera.h"

void ResetSunGlare();
/// `sunlight` is the way that it goes.
void IssueSunQueries(const Camera& camera, const Vector3& sunlight);
void DrawSunGlare(const Camera& camera);
