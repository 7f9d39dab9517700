#pragma once
// What a bike's parameter files say about its cameras. The race only stores it; the view uses it.

#include <array>

/// A camera mounted on the bike.
struct CameraMount
{
    float x, y, z;                  ///< metres from the bike's middle
    float yRotation, xRotation;     ///< radians, about the upright and the side axis
    float fieldOfView;              ///< radians
    float trackXScale, trackYScale; ///< shift aside near the road's edge, and up in its middle
    float lean;                     ///< share of the bike's lean
    float bikeCoordinates;          ///< 1 points with the bike, 0 along the road
    float coordinateSmoothing, crossSmoothing, positionSmoothing;
    float lookAtBike; ///< share of the view that turns to the bike
};

/// How the bike feels at speed: factors on the camera settings of the same names.
struct BikeFeel
{
    float blurMinSpeed = 1, blur = 1, blurMax = 1;
    float shakeMinSpeed = 1, shakeMax = 1, chaseShake = 1;
    float fovMinSpeed = 1, fov = 1;
};

struct BikeCameras
{
    std::array<CameraMount, 6> mounts;
    BikeFeel feel;
};

/// As the settings have them now: a bike copies them right after its files have been read.
extern const BikeCameras& camerasInSettings;
