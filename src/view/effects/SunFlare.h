#pragma once
// The sun in the lens: a glow around it, rays, and coloured spots on the way to the middle of the picture.
// They are as strong as the part of the sun that nothing hides, which the card counts while it draws the
// scene. For races with a single view.
//
//     LoadSunTextures();        // with the race
//     MeasureSun(camera, way);  // in the view, after all that can hide the sun
//     DrawSunFlare(camera);     // over the finished picture

#include "render/RenderState.h"
#include "view/cameras/Camera.h"

void LoadSunTextures();
/// `sunlight` is the direction in which it shines.
void MeasureSun(const Camera& camera, const Vector3& sunlight);
void DrawSunFlare(const Camera& camera);

struct FogColour
{
    int red, green, blue; ///< 0 to 255
};
/// Whoever looks into the sun sees less of what is far away.
void ApplySunGlareToFog(const Camera& camera, FogRange& range, FogColour& colour);
