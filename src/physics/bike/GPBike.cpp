#include "physics/bike/GPBike.h"

#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"

#include <cmath>
#include <cstring>

GPBike::GPBike(BikeOwner& owner) : owner(owner), wheels{GPBikeWheel(*this), GPBikeWheel(*this)}
{
    wheels[1].driven = true;
    SetUpBikePhysics(*this);
    Teleport({}, {});
}

void GPBike::Teleport(const Vector3& position, const Matrix3& rotation)
{
    cVehicle::Teleport(position, rotation);
    gearbox.Reset(1);
    engineRpm = targetRevs = minRevs;
    for (GPBikeWheel& wheel : wheels)
        wheel.Reset();
    BeginStep();

    leanAngle = leanTarget = 0;
    groundFrame = rotation;
    groundVelocity = groundAngularVelocity = {};
    crashed = false;
    crashKind = CrashKind::Told;
    slideTimer = wheelSkidTime = distanceTravelled = 0;
    powersliding = false;
    fallDirection = misfireCounter = 0;
    engineTemperature = 0;
    wheelieTorque = wheelRevs = brakeWobble = jitter = driveForce = smoothedAcc = 0;
    ClearControls();
    ClearTickRecords();
}

void GPBike::ClearTickRecords()
{
    hardestHit = 0;
    hardestHitOtherType = ObjectType::Plop;
    hardestHitMaterial = 0;
    crashRiskImpact = crashRiskSlide = crashRiskRoll = crashRiskBodyDown = crashRiskLean = 0;
}

void GPBike::RequestCrash(CrashKind kind)
{
    if (!owner.entry.IsRemote())
        StartCrash(kind);
}

void GPBike::StartCrash(CrashKind kind)
{
    if (crashed)
        return;
    crashed = true;
    crashKind = kind;
    gearbox.Reset(0);
    gearbox.autoShiftOff = true;
    for (GPBikeWheel& wheel : wheels)
        wheel.spinning = wheel.locked = false;
}

void GPBike::AddForceAtOffset(const Vector3& force, const Vector3& offset)
{
    if (!crashed)
        cVehicle::AddForceAtOffset(force, offset);
}

void GPBike::BeginStep()
{
    cVehicle::BeginStep();
    for (GPBikeWheel& wheel : wheels)
        wheel.BeginStep();
    wheelContactCount = 0;
}

GPBikeState GPBike::SaveState()
{
    GPBikeState s;
    s.vehicle = cVehicle::SaveState();
    s.wheels = {wheels[0].SaveState(), wheels[1].SaveState()};
    s.leanAngle = leanAngle;
    s.leanTarget = leanTarget;
    s.groundFrame = groundFrame;
    s.groundVelocity = groundVelocity;
    s.groundAngularVelocity = groundAngularVelocity;
    s.crashed = crashed;
    s.crashKind = crashKind;
    s.slideTimer = slideTimer;
    s.wheelSkidTime = wheelSkidTime;
    s.distanceTravelled = distanceTravelled;
    s.frontBrake = frontBrake;
    s.frontBrakeTarget = frontBrakeTarget;
    s.backBrake = backBrake;
    s.backBrakeTarget = backBrakeTarget;
    s.riderPosition = riderPosition;
    s.riderTarget = riderTarget;
    s.marks = (fallDirection > 0   ? GPBikeState::FallsLeft
               : fallDirection < 0 ? GPBikeState::FallsRight
                                   : 0u) |
              (gearbox.autoShiftOff ? GPBikeState::AutoShiftOff : 0u);
    s.combinedLock = combinedLock;
    s.shiftBlend = gearbox.shiftBlend;
    s.doubleTap = doubleTap;
    s.lastThrottleTarget = lastThrottleTarget;
    s.leanAccThreshold = leanAccThreshold;
    s.powersliding = powersliding;
    s.engineTemperature = engineTemperature;
    s.misfireCounter = misfireCounter;
    s.wheelieTorque = wheelieTorque;
    s.jitter = jitter;
    s.brakeWobble = brakeWobble;
    s.smoothedAcc = smoothedAcc;
    return s;
}

/// Looks at everything after the vehicle's part. The whole numbers there are small, and read as finite too.
static bool IsFinite(const GPBikeState& state)
{
    for (size_t at = sizeof state.vehicle; at < sizeof state; at += 4)
    {
        float value;
        std::memcpy(&value, reinterpret_cast<const std::byte*>(&state) + at, 4);
        if (!std::isfinite(value))
            return false;
    }
    return true;
}

bool GPBike::LoadState(const GPBikeState& s)
{
    const bool knownKind = s.crashKind >= CrashKind::Told && s.crashKind <= CrashKind::Lean;
    if (!IsFinite(s) || !knownKind || !IsSound(s.wheels[0].wheel) || !IsSound(s.wheels[1].wheel) ||
        !cVehicle::LoadState(s.vehicle))
        return false;
    for (int i = 0; i < 2; ++i)
        wheels[i].LoadState(s.wheels[i]);
    leanAngle = s.leanAngle;
    leanTarget = s.leanTarget;
    groundFrame = s.groundFrame;
    groundVelocity = s.groundVelocity;
    groundAngularVelocity = s.groundAngularVelocity;
    crashed = s.crashed != 0;
    crashKind = s.crashKind;
    slideTimer = s.slideTimer;
    wheelSkidTime = s.wheelSkidTime;
    distanceTravelled = s.distanceTravelled;
    frontBrake = s.frontBrake;
    frontBrakeTarget = s.frontBrakeTarget;
    backBrake = s.backBrake;
    backBrakeTarget = s.backBrakeTarget;
    riderPosition = s.riderPosition;
    riderTarget = s.riderTarget;
    fallDirection = s.marks & GPBikeState::FallsLeft ? 1 : s.marks & GPBikeState::FallsRight ? -1 : 0;
    gearbox.autoShiftOff = s.marks & GPBikeState::AutoShiftOff;
    combinedLock = std::clamp(s.combinedLock, 0.0f, 1.0f);
    gearbox.shiftBlend = s.shiftBlend;
    doubleTap = s.doubleTap;
    lastThrottleTarget = s.lastThrottleTarget;
    leanAccThreshold = s.leanAccThreshold;
    powersliding = s.powersliding != 0;
    engineTemperature = s.engineTemperature;
    constexpr int longestMisfire = 20;
    misfireCounter = std::clamp(s.misfireCounter, 0, longestMisfire);
    wheelieTorque = s.wheelieTorque;
    jitter = s.jitter;
    brakeWobble = s.brakeWobble;
    smoothedAcc = s.smoothedAcc;
    return true;
}
