#pragma once
// A bike as its camera sees it in one tick. It is a copy, so that a cut can begin a tick earlier.

#include "core/Maths.h"

class RaceBike;

struct FilmedBike
{
    explicit FilmedBike(const RaceBike& bike);

    /// Between the wheels, at the height of the engine.
    Vector3 Middle() const;
    /// The same while it is ridden, and the fallen rider afterwards: what must stay in sight.
    Vector3 Anchor() const { return crashTimer > 0 ? rider : Middle(); }
    /// From the bike's frame, relative to its position, into the world.
    Vector3 ToWorld(const Vector3& place) const;
    Vector3 Side() const { return Cross(up, heading); } ///< to the left

    const RaceBike& bike;
    Vector3 position, heading, up; ///< see BikePose
    Vector3 move;                  ///< of the last tick
    float speed = 0;               ///< metres a tick
    Vector3 rider;                 ///< the rider's body
    int crashTimer = 0;            ///< ticks since the fall; 0 while riding
};

/// Moves an eye so that neither ground nor walls hide what it films: anchor is a point that it must see.
Vector3 KeepCameraClear(const Vector3& eye, const Vector3& anchor);
/// The same for the ground alone, above which it stays by `height` metres.
Vector3 LiftAboveGround(Vector3 eye, const Vector3& anchor, float height = 0.25f);
