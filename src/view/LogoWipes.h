#pragma once
// The logo that flies past while the picture under it turns black: the race's own wipe over all views, and one in the
// view of a bike that is put back on the road.

struct Camera;

void ResetLogoWipes();
/// Once a tick.
void UpdateLogoWipes();
/// In the viewport of a camera.
void DrawLogoWipe(const Camera& camera);
/// Over all of them.
void DrawSharedLogoWipe();
