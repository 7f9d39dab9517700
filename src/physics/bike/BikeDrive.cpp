// What pushes a bike forwards and back: engine, reverse and brakes.

#include "physics/bike/BikeDynamics.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/HandlingTweaks.h"

/// Metres per second. Below it forces fade, so that a standing bike stays where it is.
constexpr float crawl = 0.3f * metrePerMph;

/// How much of a force a bike at this speed feels.
static float FadeAtRest(float speed)
{
    return std::min(std::fabs(speed) / crawl, 1.0f);
}

void BikeDynamics::UpdateRevs()
{
    bike.wheelRevs = ratio * bike.gearbox.finalDrive * v * rpmPerRadian;

    revs = bike.wheelRevs;
    if (rearWheel.spinning)
        revs += (handling.spinRevScale * handling.maxRevs - revs) * rearWheel.spin;
    if (rearWheel.locked)
        revs -= rearWheel.lock * revs;
    revs = std::max(revs, 0.0f);
    if (throttle > 0 && bike.gearbox.clutch == 0)
        revs = handling.maxRevs * bike.throttle;
    if (bike.gearbox.shiftRequest == ShiftRequest::Reverse)
        revs = 0;
    bike.targetRevs = std::max(revs, bike.minRevs);
}

/// In reverse the brake lever is the throttle; without it the bike is held.
void BikeDynamics::DriveBackwards()
{
    const float others = std::max(bike.frontBrake + bike.backBrake, bike.throttle);
    const bool wanted = bike.brake - others >= 0.5f;
    if (wanted)
        rear.along = -(handling.reverseSpeed * metrePerMph + std::min(v, 0.0f)) * handling.reverseForce;
    else if (v < 0)
        front.along = bikeTweaks.reverse.brakeForce * FadeAtRest(v);
}

void BikeDynamics::DriveForwards()
{
    if (v < 0)
        front.along = 10 * FadeAtRest(v); // a bike does not roll backwards
    if (rearWheel.airTime < 0.1f)
        rear.along = EngineForce();
    Brake(0);
    Brake(1);
}

/// The engine pulls while the throttle asks for more speed than the gear now runs at, and brakes otherwise.
float BikeDynamics::EngineForce() const
{
    const float reached = handlingTweaks.accRange / handling.maxRevs * revs;
    const float missing = (throttle + 1) * 0.5f - reached;
    if (throttle <= 0 || missing <= 0)
        return (v > 0 ? -1 : 1) * EngineBraking() * FadeAtRest(v);

    const float demand = BoostDemand(std::min(Ratio(missing, handlingTweaks.accRamp, 1), 1.0f));
    const float force = bike.torqueCurve.Evaluate(bike.engineRpm) * ratio * bike.gearbox.clutch * demand *
                        bike.gearbox.finalDrive;
    return bike.riderPosition < 0 ? force * (1 + handling.riderAccModifier * bike.riderPosition) : force;
}

/// The model's extra pull of each gear, and the reward of a good shift.
float BikeDynamics::BoostDemand(float demand) const
{
    const int gear = bike.gearbox.currentGear;
    if (bike.gearbox.shiftRequest != ShiftRequest::Drive)
        return demand;
    if (gear != 1)
        demand *= bike.minRevs > revs ? 1 - float(gear) * 0.1f : 1;
    else if (v < handling.torqueBoostSlowMaxSpeed)
        demand *= 1 + (1 - Ratio(v, handling.torqueBoostSlowMaxSpeed)) * (handling.torqueBoostSlow - 1);
    if (gear >= 1 && gear <= 6)
        demand *= handling.torqueBoost[gear - 1] * handling.torqueBoostTopSpeed[gear - 1];
    return bike.owner.goodShift ? demand + bikeTweaks.goodShift.boost : demand;
}

float BikeDynamics::EngineBraking() const
{
    const float closed = revs / handling.maxRevs - bike.throttle;
    float force = closed * bike.gearbox.clutch * std::fabs(ratio) * bike.engineFriction;
    if (std::fabs(v) < handling.lowSpeedFrictionMaxVel)
        force += (1 - std::fabs(v) / handling.lowSpeedFrictionMaxVel) * handling.lowSpeedFriction;
    return std::max(force, 0.0f);
}

void BikeDynamics::Brake(int wheel)
{
    GPBikeWheel& braked = bike.wheels[wheel];
    const float lever = wheel == 0 ? bike.frontBrake : bike.backBrake;
    if (braked.airTime >= 0.1f)
    {
        braked.angularSpeed *= 1 - lever;
        return;
    }
    const OffsetCurve& curve = wheel == 0 ? handling.frontBrakeCurve : handling.backBrakeCurve;
    float force = curve.Evaluate(std::fabs(mph)) * lever * FadeAtRest(v);
    if (wheel == 0 && bike.riderPosition > 0)
        force *= 1 + handling.riderBrakeModifier * bike.riderPosition;
    const float fadeout = handling.brakeFadeoutLevel;
    if (std::fabs(v) < fadeout)
        force *= (std::fabs(v) / fadeout + 1) * 0.5f;
    (wheel == 0 ? front : rear).along += v > 0 ? -force : force;
}
