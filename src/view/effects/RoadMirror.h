#pragma once
// What a wet road mirrors: the sky, whatever stands around, and every bike and rider, each flipped about the ground
// below it. It is drawn into a target of its own, upside down as the road shows it; the road's own drawing then looks
// it up (the pixel function Wet, assets/shaders/pixel.glsl). For rain and at most two views.

#include "view/cameras/Camera.h"

#include <functional>

void LoadReflectionTextures();

/// In the view, before the road. Both functions draw things flipped about the ground, as MirrorAt() does;
/// the bikes' mirror images fade with distance. False when the road mirrors nothing.
bool DrawReflectionPass(const Camera& camera, const std::function<void()>& drawTrack,
                        const std::function<void()>& drawBikes);

/// What puts a thing behind the mirror of a plane.
Transform MirrorAt(const Plane& ground);
/// The ground below a place, at most 5 metres down. False when there is none.
bool FindGroundBelow(const Vector3& place, Plane& ground);
