#pragma once
// The light on the track and the air between things and the viewer.

#include "render/HeatHaze.h"
#include "view/cameras/Camera.h"

#include <span>

struct Track;

/// The way that the sun's light goes on a track, as high as the settings of the weather want it.
Vector3 GetTrackLightPosition(const Track& track);
void SetTrackLights(const Vector3& sunlight);

/// Fog of the view: brighter in a flash of lightning, thicker and greyer in spray, thinner in colour towards
/// the sun. Passes that change the fog call it again when they have finished.
void SetTrackFogAndClip(const Camera& camera);

struct ClipRange
{
    float near, far;
};
/// Between which distances a view shows anything.
ClipRange GetClipRange(const Camera& camera);

/// What shimmers in the heat.
struct HazeSource
{
    float strength = 0;            ///< of the track's record; 0: it is never hot there
    std::span<const Vector3> road; ///< the middle of the road, all around the lap
    int at = 0;                    ///< the point where the camera's bike is
    bool isHazyPlace = false;      ///< a camera beside the track has the mark for it
};
/// For the view's ViewPassRecord, when the view is set.
HeatHaze ComputeHeatHaze(const Camera& camera, const HazeSource& source);
