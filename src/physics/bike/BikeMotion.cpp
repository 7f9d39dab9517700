// The end of a bike's sub-step: it moves, and its rider stays on or not.

#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/GPBike.h"

constexpr float maxLeanCosine = 0.25881904f; ///< of 75 degrees between the bike and the ground's normal

void GPBike::Integrate(float h)
{
    if (CanStandStill())
    {
        SetMomenta({}, {});
        force = torque = {};
    }
    if (crashed)
        LimitTumbling();
    else if (fallDirection)
    {
        angularMomentum.y *= 0.9f;
        torque.y = 0;
    }
    if (raceConditions.slowDown)
        linearMomentum *= 0.99f;

    for (GPBikeWheel& wheel : wheels)
        wheel.positionCorrection = push;
    LimitMotion();
    cVehicle::Integrate(h);
    gearbox.Update(*this, ForwardSpeed(), h);
    engineRpm += (targetRevs - engineRpm) * std::min(revRate * h, 1.0f);
    UpdateEngineTemperature();
    for (GPBikeWheel& wheel : wheels)
        wheel.Update(h);

    UpdateSkidTime(h);
    if (wheelContactCount)
        CheckRiding(h);
    else if (contacts.count)
        CheckBodyDown();

    const Vector3& forward = groundFrame.row[2];
    const float way = forward.x * linearVelocity.x + forward.z * linearVelocity.z;
    distanceTravelled += std::min(way, handling.crashMaxBumpVel * metrePerMph) * h;
    lastThrottleTarget = throttleTarget;

    const float decrement = bikeTweaks.jitter.decrement;
    jitter *= std::min(float(bikeTweaks.jitter.fadeout), 1.0f);
    jitter = std::copysign(std::max(std::fabs(jitter) - decrement, 0.0f), jitter);
}

/// Nearly at rest with nobody asking for more, a bike is held, so that it does not creep.
bool GPBike::CanStandStill() const
{
    const bool strutsRest = std::fabs(wheels[0].velocity) < 1.25f && std::fabs(wheels[1].velocity) < 1.25f;
    if (!strutsRest || bodyContactCount || speed >= 0.4f)
        return false;
    const float turning = Vec3Length(angularVelocity);
    if (crashed)
        return wheelContactCount >= 2 && turning < 0.02f && std::fabs(rotation.row[0].y) > lyingSine;

    const bool settled = std::fabs(force.y) < 0.2f * mass * -gravity.y; // the springs carry the weight
    const ShiftRequest request = gearbox.shiftRequest;
    return settled && wheelContactCount == 2 && raceConditions.clock >= 0 &&
           (throttle == 0 || request == ShiftRequest::Hold) &&
           !(request == ShiftRequest::Reverse && brake > 0) && steer == 0 && turning < 0.2f;
}

/// A fallen bike neither whirls nor bounces higher than half a metre.
void GPBike::LimitTumbling()
{
    const float spin = Vec3Length(angularMomentum);
    const float maxSpin = std::max(float(bikeTweaks.crash.angularMax), 0.0f);
    if (spin > maxSpin)
        angularMomentum *= maxSpin / spin;

    const float rise = linearVelocity.y;
    const float maxRiseSquared = -gravity.y * handling.airGravScale;
    if (rise > 0 && rise * rise > maxRiseSquared)
        linearMomentum.y *= std::sqrt(maxRiseSquared) / rise;
}

/// Settings can make a bike that tears itself apart. It may, but only within numbers that the others, who can
/// run into it, can bear.
void GPBike::LimitMotion()
{
    const auto limit = [](Vector3& v, float size, float maxSize)
    {
        if (!(size <= maxSize))
            v = std::isfinite(size) ? v * (maxSize / size) : Vector3{};
    };
    limit(force, Vec3Length(force), 10000 * mass);
    limit(torque, Vec3Length(torque), 1000 * mass);
    limit(linearMomentum, Vec3Length(linearMomentum), 1000 * mass);
    limit(angularMomentum, Vec3Length(angularMomentum), 100 * mass);
}

/// Engines cool towards 5 degrees and are never heated.
void GPBike::UpdateEngineTemperature()
{
    const auto& limits = bikeTweaks.engineTemperature;
    engineTemperature -= (1 - limits.decrease) * (engineTemperature - 5) * 10;
    engineTemperature = std::max(std::min(engineTemperature, float(limits.max)), float(limits.min));
}

void GPBike::UpdateSkidTime(float h)
{
    if (!wheelContactCount || !(wheels[1].spinning || wheels[0].locked))
    {
        wheelSkidTime = 0;
        return;
    }
    const float v = ForwardSpeed();
    const float chance = float(RandomBits(v, 255)) / 256;
    const float weight = 1 - chance * v * (mphPerMetre / 50);
    wheelSkidTime += std::max(std::min(weight, 1.0f), 0.5f * groundFriction) * h;
}

/// Falls of a bike on its wheels: too much lean, slide, spin or roll.
void GPBike::CheckRiding(float h)
{
    const auto slideFor = [&](float seconds)
    {
        slideTimer += seconds;
        if (slideTimer <= handling.slideCrashTime)
            return false;
        slideTimer = 0;
        RequestCrash(CrashKind::Slide);
        return true;
    };

    const float upright = Dot(groundFrame.row[1], rotation.row[1]);
    if (upright < maxLeanCosine)
        RequestCrash(CrashKind::Lean);
    else
        crashRiskLean += maxLeanCosine / upright;

    const bool slides = std::fabs(groundVelocity.x) > handling.crashMaxSlideVel * metrePerMph;
    if (slides && !slideFor(h))
        crashRiskSlide += Ratio(slideTimer, handling.slideCrashTime);

    if (ForwardSpeed() < -1 && gearbox.shiftRequest != ShiftRequest::Reverse)
        RequestCrash(CrashKind::Slide);

    const bool spins = std::fabs(groundAngularVelocity.y) > 0.6f * handling.crashMaxAngVel;
    if (spins)
        slideFor(4 * h);

    const float roll = std::fabs(groundAngularVelocity.z);
    if (roll > handling.crashMaxAngVel)
        RequestCrash(CrashKind::Roll);
    else
        crashRiskRoll += Ratio(roll, handling.crashMaxAngVel);

    if (!slides && !spins)
        slideTimer = 0;
}

/// The frame touches something while the wheels are in the air.
void GPBike::CheckBodyDown()
{
    const float up = rotation.row[1].y;
    if (up < maxLeanCosine)
        RequestCrash(CrashKind::BodyDown);
    else
        crashRiskBodyDown += up / maxLeanCosine;
}
