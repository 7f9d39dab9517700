#pragma once
// A track in the layers of a race's picture. Other things are drawn between them; DrawView() (view/View.cpp) has the
// order.
//
//     CullTrackSectors(track, camera);   // first: everything else draws what it leaves in sight

#include "view/cameras/Camera.h"
#include "view/track/TrackModel.h"

#include <span>

/// Once a tick: the clouds drift.
void UpdateSky(TrackModel& track, std::span<const Camera> views);

/// Chooses what can be seen in the view that is set now, and in how much detail.
void CullTrackSectors(TrackModel& track, const Camera& camera);

/// The grain of the road blurs in the direction that the camera moves.
void BlurTrackGrain(TrackModel& track, const Camera& camera);

void DrawSky(const TrackModel& track, const Camera& camera, bool mirrored = false);
void DrawTrackOpaque(const TrackModel& track, const Camera& camera);
/// `mirror`: what a wet road shows, or null.
void DrawTrackRoad(const TrackModel& track, const Camera& camera, Texture* mirror);
/// What lies on the first layers, and the ground under water.
void DrawTrackSecondLayers(const TrackModel& track, const Camera& camera);
void DrawTrackWater(const Camera& camera);
void DrawTrackAlpha(const TrackModel& track);

// Into other targets, upside down

/// For the water's mirror: the scenery that was made for it.
void DrawTrackReflectedInWater(const TrackModel& track);
/// For the wet road's mirror: sky and surroundings, flipped about the height of the ground. Only a road that looks its
/// mirror up has them.
void DrawTrackReflectedInRoad(TrackModel& track, const Camera& camera, float ground);
