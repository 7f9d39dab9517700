#pragma once
// The six cameras mounted on each bike. Keys "bike/cameras/tweakWheelN/...", N from 1 to 6.

#include "core/TweakVariables.h"

/// The values of one camera, in the order of its fields below.
struct BikeCameraDefaults
{
    float x, y, z, yRotation, xRotation, fieldOfView, trackXScale, trackYScale, lean, bikeCoordinates,
        coordinateSmoothing, crossSmoothing, positionSmoothing, lookAtBike;
};

struct BikeCameraTweaks
{
    BikeCameraTweaks(const char* folder, const BikeCameraDefaults& d)
        : x(TweakKey(folder, "x"), d.x, -5, 5),
          y(TweakKey(folder, "y"), d.y, -5, 5),
          z(TweakKey(folder, "z"), d.z, -5, 5),
          yRotation(TweakKey(folder, "yrot"), d.yRotation, -3, 6),
          xRotation(TweakKey(folder, "xrot"), d.xRotation, -2, 2),
          fieldOfView(TweakKey(folder, "fov"), d.fieldOfView, 0.1f, 3.2f),
          trackXScale(TweakKey(folder, "trackposxscale"), d.trackXScale, -2, 2),
          trackYScale(TweakKey(folder, "trackposyscale"), d.trackYScale, -2, 2),
          lean(TweakKey(folder, "leanamount"), d.lean, 0, 1),
          bikeCoordinates(TweakKey(folder, "usebikecoords"), d.bikeCoordinates, 0, 1),
          coordinateSmoothing(TweakKey(folder, "coordsmoothing"), d.coordinateSmoothing, 0, 1),
          crossSmoothing(TweakKey(folder, "crosssmoothing"), d.crossSmoothing, 0, 1),
          positionSmoothing(TweakKey(folder, "possmoothing"), d.positionSmoothing, 0, 1),
          lookAtBike(TweakKey(folder, "lookatbike"), d.lookAtBike, 0, 1)
    {
    }

    FloatTweakVariable x, y, z;              ///< metres from the bike
    FloatTweakVariable yRotation, xRotation; ///< radians, about the upright and the side axis
    FloatTweakVariable fieldOfView;          ///< radians
    FloatTweakVariable trackXScale, trackYScale;
    FloatTweakVariable lean; ///< share of the bike's lean
    FloatTweakVariable bikeCoordinates;
    FloatTweakVariable coordinateSmoothing, crossSmoothing, positionSmoothing;
    FloatTweakVariable lookAtBike;
};

extern BikeCameraTweaks bikeCameraTweaks[6];
