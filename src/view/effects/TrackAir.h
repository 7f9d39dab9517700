#pragma once
// The light on the track and the air between things and the viewer.

#include "render/HeatHaze.h"
#include "view/cameras/Camera.h"

#include <span>

struct Track;

/// The direction in which the sun shines on a track, as high as the weather's settings want it.
Vector3 GetTrackLightPosition(const Track& track);
void SetTrackLights(const Vector3& sunlight);

/// Fog of the view: brighter in a flash of lightning, thicker and greyer in spray, darker and closer towards
/// the sun. Passes that change the fog call it again when they have finished.
void SetTrackFogAndClip(const Camera& camera);

struct ClipRange
{
    float near, far;
};
/// The distances between which a view shows anything.
ClipRange GetClipRange(const Camera& camera);

/// What shimmers in the heat.
struct HazeSource
{
    float strength = 0;            ///< of the track's record; 0: it is never hot there
    std::span<const Vector3> road; ///< the middle of the road, all around the lap
    int at = 0;                    ///< the point where the camera's bike is
    bool isHazyPlace = false;      ///< the camera is beside the track and flagged for it
};
/// For the view's ViewPassRecord, when the view is set.
HeatHaze ComputeHeatHaze(const Camera& camera, const HazeSource& source);
