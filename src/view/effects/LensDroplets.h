#pragma once
// Rain on the lens. Drops come by chance, more of them at speed and in the spray of others, run down or are
// blown aside, and fade. Each bends the picture behind it. For races with a single view;
// "display/droplets/CAMERA/..." says how they behave for each kind of camera.
//
//     LoadDroplets();              // with the race
//     UpdateDroplets(camera);      // every tick
//     CopyPictureForDrops(camera); // when the scene is drawn
//     DrawDroplets(camera);        // over the finished picture

#include "view/cameras/Camera.h"

void LoadDroplets();
void UpdateDroplets(const Camera& camera);
/// What the drops bend. Does nothing without drops.
void CopyPictureForDrops(const Camera& camera);
void DrawDroplets(const Camera& camera);

/// In the cockpit the bike's windscreen gets wet instead of the lens.
bool RainsOnWindscreen(const Camera& camera);
/// Only where the stencil holds 1, see MarkWindscreen() in view/bikes/BikeModel.h.
void DrawDropletsOnWindscreen(const Camera& camera);
