#pragma once
// What cameras must know of each model of bike: six places where one can be mounted, "bike/cameras/tweakWheelN/..." with N
// from 1 to 6, and how the bike feels at speed, "camera/bike_specific/...". Both come from the bike's parameter files.

#include "core/TweakVariables.h"

/// One mounted camera, as a bike has it. Settings explain the values below.
struct CameraMount
{
    float x, y, z, yRotation, xRotation, fieldOfView, trackXScale, trackYScale, lean, bikeCoordinates,
        coordinateSmoothing, crossSmoothing, positionSmoothing, lookAtBike;
};

struct MountSettings
{
    MountSettings(const char* folder, const CameraMount& d)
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

    CameraMount Values() const
    {
        return {x,
                y,
                z,
                yRotation,
                xRotation,
                fieldOfView,
                trackXScale,
                trackYScale,
                lean,
                bikeCoordinates,
                coordinateSmoothing,
                crossSmoothing,
                positionSmoothing,
                lookAtBike};
    }

    FloatTweakVariable x, y, z;                  ///< metres from the bike's middle
    FloatTweakVariable yRotation, xRotation;     ///< radians, about the upright and the side axis
    FloatTweakVariable fieldOfView;              ///< radians
    FloatTweakVariable trackXScale, trackYScale; ///< shift aside near the road's edge, and up in its middle
    FloatTweakVariable lean;                     ///< share of the bike's lean
    FloatTweakVariable bikeCoordinates;          ///< 1 points with the bike, 0 along the road
    FloatTweakVariable coordinateSmoothing, crossSmoothing, positionSmoothing;
    FloatTweakVariable lookAtBike; ///< share of the view that turns to the bike
};
extern MountSettings mountSettings[6];

/// Factors of the settings of the same names.
struct BikeFeel
{
    float blurMinSpeed, blur, blurMax, shakeMinSpeed, shakeMax, chaseShake, fovMinSpeed, fov;
};
struct BikeFeelSettings
{
    FloatTweakVariable blurMinSpeed{"camera/bike_specific/blur_minspeed_multiplier", 1, 0, 10};
    FloatTweakVariable blur{"camera/bike_specific/blur_multiplier", 1, 0, 10};
    FloatTweakVariable blurMax{"camera/bike_specific/blur_max_multiplier", 1, 0, 10};
    FloatTweakVariable shakeMinSpeed{"camera/bike_specific/shake_minspeed_multiplier", 1, 0, 10};
    FloatTweakVariable shakeMax{"camera/bike_specific/shake_max_multiplier", 1, 0, 10};
    FloatTweakVariable chaseShake{"camera/bike_specific/normal_shake_multiplier", 1, 0, 10};
    FloatTweakVariable fovMinSpeed{"camera/bike_specific/normal/fovtweak_minspeed_multiplier", 1, 0, 10};
    FloatTweakVariable fov{"camera/bike_specific/normal/fovtweak_multiplier", 1, 0, 10};
};
extern BikeFeelSettings bikeFeelSettings;
