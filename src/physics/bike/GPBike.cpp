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
    crashKind = CrashKind::Reported;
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

/// What a state holds just as the bike has it.
template <class State, class Bike, class Visit>
static void ForEachSavedValue(State& state, Bike& bike, Visit visit)
{
    visit(state.leanAngle, bike.leanAngle);
    visit(state.leanTarget, bike.leanTarget);
    visit(state.groundFrame, bike.groundFrame);
    visit(state.groundVelocity, bike.groundVelocity);
    visit(state.groundAngularVelocity, bike.groundAngularVelocity);
    visit(state.crashKind, bike.crashKind);
    visit(state.slideTimer, bike.slideTimer);
    visit(state.wheelSkidTime, bike.wheelSkidTime);
    visit(state.distanceTravelled, bike.distanceTravelled);
    visit(state.frontBrake, bike.frontBrake);
    visit(state.frontBrakeTarget, bike.frontBrakeTarget);
    visit(state.backBrake, bike.backBrake);
    visit(state.backBrakeTarget, bike.backBrakeTarget);
    visit(state.riderPosition, bike.riderPosition);
    visit(state.riderTarget, bike.riderTarget);
    visit(state.shiftBlend, bike.gearbox.shiftBlend);
    visit(state.doubleTap, bike.doubleTap);
    visit(state.lastThrottleTarget, bike.lastThrottleTarget);
    visit(state.leanAccThreshold, bike.leanAccThreshold);
    visit(state.engineTemperature, bike.engineTemperature);
    visit(state.wheelieTorque, bike.wheelieTorque);
    visit(state.jitter, bike.jitter);
    visit(state.brakeWobble, bike.brakeWobble);
    visit(state.smoothedAcc, bike.smoothedAcc);
}

GPBikeState GPBike::SaveState()
{
    GPBikeState s;
    s.vehicle = cVehicle::SaveState();
    s.wheels = {wheels[0].SaveState(), wheels[1].SaveState()};
    ForEachSavedValue(s, *this, [](auto& saved, const auto& own) { saved = own; });
    s.crashed = crashed;
    s.flags = (fallDirection > 0   ? GPBikeState::FallsLeft
               : fallDirection < 0 ? GPBikeState::FallsRight
                                   : 0u) |
              (gearbox.autoShiftOff ? GPBikeState::AutoShiftOff : 0u);
    s.combinedLock = combinedLock;
    s.powersliding = powersliding;
    s.misfireCounter = misfireCounter;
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
    const bool knownKind = s.crashKind >= CrashKind::Reported && s.crashKind <= CrashKind::Lean;
    if (!IsFinite(s) || !knownKind || !IsSane(s.wheels[0].wheel) || !IsSane(s.wheels[1].wheel) ||
        !cVehicle::LoadState(s.vehicle))
        return false;
    for (int i = 0; i < 2; ++i)
        wheels[i].LoadState(s.wheels[i]);
    ForEachSavedValue(s, *this, [](const auto& saved, auto& own) { own = saved; });
    crashed = s.crashed != 0;
    fallDirection = s.flags & GPBikeState::FallsLeft ? 1 : s.flags & GPBikeState::FallsRight ? -1 : 0;
    gearbox.autoShiftOff = s.flags & GPBikeState::AutoShiftOff;
    combinedLock = std::clamp(s.combinedLock, 0.0f, 1.0f);
    powersliding = s.powersliding != 0;
    constexpr int longestMisfire = 20;
    misfireCounter = std::clamp(s.misfireCounter, 0, longestMisfire);
    return true;
}
