#pragma once
// What a riding lesson or a challenge shows over the road: arrows, and for whoever lays them out, their boxes.

struct Camera;

/// With the race, once its lesson is there.
void LoadLessonGuides();
/// Behind everything that is see-through.
void DrawLessonGuides(const Camera& camera);
