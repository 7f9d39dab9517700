#pragma once
// What players see, hear and feel of a race. It reads the race and never changes it.
//
//     LoadView();              // with the race, behind it
//     UpdateView();            // once a tick, behind Race::Advance
//     DrawView(camera);        // each view in turn
//     RenderPostEffects();     // render/
//     DrawLens(camera);        // what lies on its lens

#include "view/cameras/Camera.h"

void LoadView();
/// The race starts anew.
void ResetView();
void UpdateView();
void DrawView(Camera& camera);
void DrawLens(Camera& camera);
