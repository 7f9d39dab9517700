// Cornering, and what happens to it when a tyre spins, locks or is asked for too much.

#include "physics/bike/BikeDynamics.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/HandlingTweaks.h"

/// Leaned tyres push the bike round the corner, at the cost of some speed.
void BikeDynamics::Corner()
{
    if (bike.crashed) // since the lean was chosen
        return;
    if (!bike.fallDirection)
    {
        if (rearWheel.spinning && v < bikeTweaks.donutMaxSpeed * metrePerMph)
            CornerInDonut();
        else if (v < 0 && bike.gearbox.shiftRequest == ShiftRequest::Reverse)
        {
            cornering = bike.steer;
            front.side = Ratio(v, handling.reverseSpeed) * bike.steer * bikeTweaks.reverse.turnForce;
        }
        else
            CornerNormally();

        const float simulated = bikeTweaks.simulatedCornerDrag;
        const float share = std::fabs(simulated > 0.1f ? simulated : cornering);
        bike.gearbox.shiftBlend = share;
        const float drag =
            handling.turnForceCurve.Evaluate(std::fabs(mph)) * handling.turnForceDragMax * share;
        front.along += v > 0 ? -drag : drag;
    }
    DampSideways();
}

/// With a spinning rear wheel a slow bike turns on the spot: the rear swings out.
void BikeDynamics::CornerInDonut()
{
    const float maxLean = handling.leanAngleCurve.Evaluate(handling.donutSpeed);
    if (maxLean <= 1e-6f)
        return;
    cornering = Limit(bike.leanAngle / maxLean, 1);
    const float speed = handling.donutSpeed * metrePerMph;
    const float pace = Ratio(std::fabs(v), speed) + 0.1f;
    const float force = handling.turnForceCurve.Evaluate(speed) *
                        (handling.donutForceScale - (handling.donutForceScale - 1) * pace) *
                        handling.turnForceMax * cornering;
    const float share = std::min(pace, 1.0f);
    front.side = force * share;
    rear.side = (share - 1) * force;
}

/// Off the throttle the front pushes harder and the rear the other way, which turns the bike in.
void BikeDynamics::CornerNormally()
{
    const float maxLean = handling.leanAngleCurve.Evaluate(mph);
    if (maxLean <= 1e-6f)
        return;
    cornering = Limit(bike.leanAngle / maxLean, 1);
    const float force = handling.turnForceCurve.Evaluate(mph) * handling.turnForceMax * cornering *
                        handling.turnForceAngleScaleCurve.Evaluate(std::fabs(bike.leanAngle));
    const float turnIn = (1 - std::clamp(bike.actualAcc, 0.0f, 1.0f)) * handling.turnForceNoAccScale * force;
    const float brakeTurn = handlingTweaks.brakeTurnScale *
                            Limit(handlingTweaks.brakeTurnFactor * bike.steer, 1) * bike.frontBrake *
                            handling.turnForceMax;
    front.side = force + turnIn;
    rear.side = -turnIn - brakeTurn;
}

/// Tyres resist being dragged sideways. This is what lets the rear follow the front round a corner.
void BikeDynamics::DampSideways()
{
    const float slide = bike.groundVelocity.x;
    const float yaw = bike.groundAngularVelocity.y * handling.wheelbase;
    const float roll = bike.groundAngularVelocity.z;
    front.side -= (slide + yaw - roll * handling.frontForcePoint) * handling.wheelFriction;
    rear.side -= (slide - yaw - roll * handling.backForcePoint) * handling.wheelFriction;
}

/// How much the rear wheel wants to spin, from 0 up.
float BikeDynamics::SpinDemand()
{
    float demand = 0;
    const bool burnout = bike.frontBrake > 0 && throttle > 0.5f && bike.gearbox.currentGear == 1 &&
                         frontWheel.airTime < 0.1f && v < bikeTweaks.donutMaxSpeed;
    if (burnout)
        demand = std::min(2 * bike.frontBrake, 1.0f) * throttle;
    if (bike.owner.entry.wetWeather)
        demand = std::max(demand, WetOverRev());
    if (throttle > 0 && !computer)
        demand = std::max(demand, ThrottleSpin());

    const bool asksForSlide = bike.powersliding || bike.doubleTap > 0.5f || rearWheel.lock > 0;
    const float powerslide = asksForSlide && bike.throttleTarget > 0.5f && !computer ? PowerslideSpin() : 0;
    bike.powersliding = powerslide > demand;
    demand = std::max(demand, powerslide);
    return demand < 0.1f ? 0 : demand;
}

/// On a wet road the engine easily turns the wheel faster than the road.
float BikeDynamics::WetOverRev() const
{
    const auto& rain = bikeTweaks.rain;
    const float sim = bike.owner.entry.handling;
    const float friction = Lerp(rain.overRevFriction, rain.simOverRevFriction, sim);
    float spin = throttle - bike.wheelRevs / handling.maxRevs - friction * rearGrip * rearGrip * rearGrip;
    if (bike.riderPosition > 0)
        spin *= 1 + Lerp(rain.overRevRiderPos, rain.simOverRevRiderPos, sim) * bike.riderPosition * rearGrip *
                        rearGrip;
    return spin * Lerp(rain.overRevMag, rain.simOverRevMag, sim);
}

/// More throttle than the gear can turn into speed spins the wheel, a hard tyre sooner.
float BikeDynamics::ThrottleSpin() const
{
    const HandlingTweaks& t = handlingTweaks;
    const BikeEntry& entry = bike.owner.entry;
    const float tyre = entry.tyresRear;
    const int gear = bike.gearbox.currentGear;

    float readiness =
        t.spinMagMed + (tyre < 0 ? t.spinMagMed - t.spinMagSoft : t.spinMagHard - t.spinMagMed) * tyre;
    if (entry.wetWeather)
        readiness += t.spinMagRainyInc;
    const float highGear = tyre >= 0.5f ? 1 : gear == 5 ? 0.5f : gear == 6 ? 0 : 1;
    readiness *= highGear * (gear == 1 ? 0.5f : 1);

    const float reached = t.accRange / handling.maxRevs * bike.wheelRevs;
    const float excess = ((throttle + 1) * 0.5f - reached - t.accRamp - t.spinGrace) * readiness;
    const float spin =
        excess * (t.spinDependsOnLean ? std::fabs(bike.leanAngle) - handling.powerslideMinLean : 30);
    return std::min(spin, (t.spinMax + entry.handling * t.spinMaxSimInc) * highGear);
}

float BikeDynamics::PowerslideSpin() const
{
    const float opened = bike.throttleTarget - bike.backBrakeTarget - handling.powerslideMinAcc;
    return (std::fabs(bike.leanAngle) - handling.powerslideMinLean) * handling.powerslideMagnitude *
           std::max(Ratio(opened, 1 - handling.powerslideMinAcc), 0.0f);
}

void BikeDynamics::SpinRearWheel(float demand)
{
    float spin = rearWheel.spin;
    if (demand > spin)
        spin += rearWheel.spinRate * throttle * h;
    else if (spin > demand)
        spin = spin > throttle ? throttle : spin - (1 - 0.9f * throttle) * rearWheel.spinRate * h;
    rearWheel.spin = std::clamp(spin, 0.0f, 1.0f);
    rearWheel.spinning = rearWheel.spin != 0;
}

/// A wheel locks when its brake is pulled beyond what the tyre holds at this speed.
void BikeDynamics::LockWheels()
{
    const HandlingTweaks& t = handlingTweaks;
    const auto& combined = bikeTweaks.combinedLock;
    const auto excess = [&](int wheel, float lever, const cBinCurve1D& holds)
    {
        const float beyond = lever - holds.Evaluate(std::fabs(mph)) - handling.brakeLockGrace[wheel];
        return beyond * handling.brakeLockRate[wheel];
    };

    if (bike.backBrake > 0 || rearWheel.locked)
    {
        float lock = excess(1, bike.backBrake, handling.backLockCurve);
        lock = std::clamp(std::max(lock, bike.combinedLock * combined.back), 0.0f, 1.0f);
        lock *= std::clamp(Ratio(mph, handling.lockMinSpeed, 1.1f) - 0.1f, 0.0f, 1.0f);
        LockTowards(rearWheel, std::min(lock, Lerp(t.noSimMaxLock, 1, bike.owner.entry.handling)));
    }
    if (bike.frontBrake > 0 || frontWheel.locked)
    {
        float lock = excess(0, bike.frontBrake, handling.frontLockCurve);
        lock = std::clamp(std::max(lock, bike.combinedLock * combined.front), 0.0f, 1.0f);
        if (mph < handling.lockMinSpeed)
            lock = 0;
        if (mph < handling.lockFullOnSpeed)
            lock *= Ratio(mph, handling.lockFullOnSpeed, 1);
        if (std::fabs(bike.leanAngle) < t.frontLockMinLean)
            lock = std::max(frontWheel.lock - 0.05f, 0.0f);
        LockTowards(frontWheel, lock);
    }
}

/// Wheels lock slowly and come free at once. Computer riders never lock them.
void BikeDynamics::LockTowards(GPBikeWheel& wheel, float target)
{
    if (computer)
        target = 0;
    wheel.lock = std::min(target, wheel.lock + wheel.lockRate * h);
    wheel.locked = wheel.lock != 0;
}

/// What spinning and locked wheels lose.
void BikeDynamics::LoseGrip()
{
    const float lean = std::fabs(cornering);
    const auto spin = [&](TyreForce& tyre, const GPBikeWheel& wheel)
    {
        tyre.along *= std::max(1 - wheel.spin * throttle * handling.spinDriveScale, 0.0f);
        tyre.side *= std::max(1 - wheel.spin * handling.spinSlideScale * lean * throttle, 0.0f);
    };
    if (throttle > 0)
    {
        spin(front, frontWheel);
        spin(rear, rearWheel);
    }

    if (frontWheel.locked)
    {
        const float lock = std::min(frontWheel.lock, 1.0f) * bike.frontBrake;
        front.along *= 1 - handling.lockDriveScale * lock;
        const float left = std::max(1 - handling.frontLockSlideScale * lock * lean * 3,
                                    handling.frontLockedMinSideForceMult);
        front.side *= left;
        if (left < 0)
            front.side = Limit(front.side, handling.frontLockedCounterForceMax);
    }
    if (rearWheel.locked)
    {
        const float lock = std::min(rearWheel.lock, 1.0f) * bike.backBrake;
        rear.along *= 1 - handling.lockDriveScale * lock;
        rear.side *= 1 - handling.backLockSlideScale * lock * lean;
    }
}

void BikeDynamics::WobbleUnderBraking()
{
    bike.brakeWobble = 0;
    if (front.along >= handling.wobbleBrakeMin || !rearWheel.onGround)
        return;
    const float wobble = (handling.wobbleBrakeMin - front.along) * handling.wobbleBrakeScale;
    const float pace = Ratio(bike.speed * bike.speed, handlingTweaks.wobbleMinVelSq, 1);
    bike.brakeWobble = std::min(wobble, handling.wobbleBrakeMax) * std::min(pace, 1.0f);
}

/// The rear tyre has one grip for driving, braking and cornering. Asked for more, it spins or locks.
void BikeDynamics::ShareRearGrip()
{
    if (computer)
        return;
    float load = 1;
    if (bike.crashed) // in this step
    {
        const float scale = handling.backReactionScale;
        load = std::clamp(1 - scale + Ratio(rearWheel.travel, rearWheel.maxPos) * scale, 1 - scale, 1.0f);
    }
    const float along =
        Ratio(rear.along, rear.along > 0 ? handling.backDriveForceMax : handling.backBrakeForceMax);
    const float across = Ratio(rear.side, handling.backSlideForceMax);
    const float use = Ratio(std::sqrt(along * along + across * across), load * rearGrip);
    if (use > 1)
    {
        if (along > 0)
            rearWheel.spin += rearWheel.spinRate * handlingTweaks.backRateSpin * h;
        else if (along < 0)
            rearWheel.lock += rearWheel.lockRate * handlingTweaks.backRateLock * h;
    }
    rearWheel.locked = rearWheel.lock > 0;
    rearWheel.spinning = rearWheel.spin > 0;
    if (rearWheel.spinning)
    {
        const float chance = float(RandomBits(use, 7)) - 3.5f;
        rear.side -= 2 * (rearWheel.lock + rearWheel.spin) * chance;
    }
}

void BikeDynamics::LimitTyreForces()
{
    const float rearLimit = rearGrip * handling.backSlideForceMax;
    const float over = std::fabs(rear.side) - rearLimit;
    if (over > 0)
        rear.side = std::copysign(handlingTweaks.backSideForceBooster * over * over + rearLimit, rear.side);
    front.side = Limit(front.side, handling.frontSlideForceMax);

    const auto limitAlong = [](TyreForce& tyre, float brake, float drive)
    { tyre.along = std::max(std::min(tyre.along, drive), -brake); };
    limitAlong(rear, handling.backBrakeForceMax, handling.backDriveForceMax);
    limitAlong(front, handling.frontBrakeForceMax, handling.frontDriveForceMax);
}
