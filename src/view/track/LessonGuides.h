#pragma once
// What a riding lesson or a challenge shows over the road: arrows, and for whoever lays them out, their boxes.

struct Camera;

/// With the race, once its lesson is loaded.
void LoadLessonGuides();
/// After the track's see-through parts.
void DrawLessonGuides(const Camera& camera);
