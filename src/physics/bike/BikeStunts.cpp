// Wheelies and stoppies: the turns about the side axis that lift a wheel, and what keeps the bike there.

#include "physics/bike/BikeDynamics.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/HandlingTweaks.h"

/// A share that grows with speed up to `minSpeed` and is whole from there on.
static float ShareBelow(float speed, float minSpeed)
{
    return minSpeed > 0 && speed < minSpeed ? Ratio(speed, minSpeed, 1) : 1;
}

/// What lifts a wheel turns about the level part of the side axis: on a cambered road the rest would steer.
static Vector3 Level(const Vector3& side)
{
    return {side.x, 0, side.z};
}

void BikeDynamics::DoStunts()
{
    sineOfLean = std::fabs(bike.rotation.row[0].y);
    upright = 1 - std::min(Ratio(sineOfLean, handlingTweaks.wheelieMaxLean, 1), 1.0f);
    if (upright <= 0)
        return;
    if (rearWheel.onGround && !rearWheel.spinning)
    {
        if (!frontWheel.onGround)
            BalanceWheelie();
        FollowPull();
        LiftFrontByPower();
        LiftFrontByWeight();
    }
    if (frontWheel.onGround)
    {
        if (!rearWheel.onGround)
            BalanceStoppie();
        LiftRearByWeight();
    }
}

/// The rider holds it with the throttle.
void BikeDynamics::BalanceWheelie()
{
    const float losses = bike.groundDrag * handling.wheelieDragEffect + bike.backBrake;
    const float control = std::max(std::min(2 * bike.throttle, 1.0f) - losses, 0.0f);
    const float turn = Dot(bike.angularMomentum, side) * handling.wheelieDamping;
    bike.angularMomentum -= side * (turn * (upright + 1) * control * 0.5f);
}

/// Recordings hold how hard the engine would pull the front up.
void BikeDynamics::FollowPull()
{
    const int gear = bike.gearbox.currentGear;
    const std::span<const float> byGear = handling.gearAccelerationScaleCurve.Values();
    float pull = 0;
    if (revs / handling.maxRevs < throttle && gear >= 1 && gear <= int(byGear.size()))
        pull = bike.torqueCurve.Evaluate(bike.engineRpm) * byGear[gear - 1] * throttle * throttle * ratio *
               bike.gearbox.clutch * bike.gearbox.finalDrive;
    bike.wheelieTorque += (pull - bike.wheelieTorque) * handling.wheelieAutoTorqueDamping;
}

/// Only while the rider doesn't lean back and the bike still points where it goes.
void BikeDynamics::LiftFrontByPower()
{
    if (bike.actualAcc <= 0 || bike.riderPosition <= -0.005f)
        return;
    const float level = std::max(1 - (1 - Dot(bike.rotation.row[2], forward)) * 5, 0.0f);
    const float straight = std::max((1 - (1 - Dot(bike.rotation.row[0], side)) * 2) * level, 0.0f);
    const float weight = handling.leanForwardScaleCurve.Evaluate(bike.riderPosition);
    const float lift =
        std::min(weight * straight, 1.0f) * upright * ShareBelow(v, handling.backTiltModifierMinSpeed);
    const float grip = bike.groundFriction * bike.groundFriction;
    bike.AddTorque(Level(side) *
                   (-handling.wheelieAutoAmount * bike.actualAcc * lift * grip * (1 - sineOfLean)));
}

void BikeDynamics::LiftFrontByWeight()
{
    const float level = Dot(bike.rotation.row[1], normal);
    const float weight =
        std::min(level * handling.backTiltModifierByGear[bike.gearbox.currentGear] * bike.riderPosition *
                         ShareBelow(v, handling.backTiltModifierMinSpeed) -
                     handling.backTiltDefault * ShareBelow(v, handling.backTiltDefaultMinSpeed),
                 0.0f);
    const float grip = bike.groundFriction * bike.groundFriction;
    const float pace = std::clamp(Dot(bike.linearVelocity, forward) * 0.025f, 0.0f, 1.0f);
    const float turn = (bike.throttle - bike.backBrake) * weight * upright * grip -
                       pace * (bike.groundDrag * handling.wheelieDragEffect);
    bike.AddTorque(Level(side) * (turn * (1 - sineOfLean)));
}

/// The rider holds it with the front brake.
void BikeDynamics::BalanceStoppie()
{
    const float speed = Dot(bike.linearVelocity, forward);
    const float braking = std::min(std::min(2 * bike.frontBrake, 1.0f) * speed, 1.0f);
    const float control = std::max(braking - (bike.groundDrag - 1) * handling.endoDragEffect, 0.0f);
    const float turn = Dot(bike.angularMomentum, side) * handling.endoDamping;
    bike.angularMomentum -= side * (turn * (1 - sineOfLean) * (upright + 1) * control * 0.5f);
}

void BikeDynamics::LiftRearByWeight()
{
    const float weight =
        std::min(-(handling.frontTiltModifier * bike.riderPosition + handling.frontTiltDefault), 0.0f);
    const float tilt = std::min((1 - 5 * sineOfLean) * weight, 0.0f);
    const float pace = std::clamp(Dot(bike.linearVelocity, forward) * 0.025f, 0.0f, 1.0f);
    const float turn =
        tilt * upright * bike.groundFriction * front.along - pace * handling.endoDragEffect * bike.groundDrag;
    bike.AddTorque(Level(bike.rotation.row[0]) * turn);
}
