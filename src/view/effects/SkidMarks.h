#pragma once
// Rubber on the road and ruts beside it.
//
// A mark is a ribbon that follows a wheel. It is laid in short strips from one pool: a full strip is
// continued by the next one, and a strip that nobody has seen for a while is reused for a new mark. So marks
// stay for as long as the pool lasts, which is many laps.
//
//     LoadSkidMarks();            // with the race
//     UpdateSkidMarks(sources);   // every tick
//     DrawSkidMarks(camera);      // in each view, on the road and below the shadows

#include "view/cameras/Camera.h"
#include "view/effects/EffectSources.h"

void LoadSkidMarks();
void UpdateSkidMarks(const EffectSources& sources);
void DrawSkidMarks(const Camera& camera);

/// The road is clean again: a replay jumps.
void ResetSkidMarks();
/// The bike is put somewhere else; its marks end here.
void CloseSkidMarks(int bike);
