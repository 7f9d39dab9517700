// Steering: the rider chooses a lean, and the bike rolls there, or falls over.

#include "physics/bike/BikeDynamics.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/HandlingTweaks.h"

void BikeDynamics::ChooseLean()
{
    bike.leanAngle = -ArcSine(bike.rotation.row[0].y) * 57.2957764f;

    // The lean moves the centre of the steering, but full steer still reaches both ends.
    const float bias = Limit(bike.leanAngle * handling.leanRateSteerBias / 60, 0.9f);
    const float steer = bias + bike.steer * (bike.steer >= 0 ? 1 - bias : 1 + bias);

    float maxLean = handling.leanAngleCurve.Evaluate(mph);
    if (bike.gearbox.shiftRequest == ShiftRequest::Reverse)
        maxLean = 0;
    if (rearWheel.spinning)
        maxLean = std::max(maxLean, rearWheel.spin * handling.leanAngleMax * 0.5f);

    bike.leanTarget = maxLean * steer;
    if (bike.groundFriction < 1)
        bike.leanTarget *= 1 + (1 - bike.groundFriction) * handling.leanAngleFrictionScale;
    if (!rearWheel.spinning)
        LeanWithAcceleration(maxLean, steer);
    bike.leanTarget = Limit(bike.leanTarget, handling.leanAngleMax);

    if (frontWheel.locked)
    {
        const float lost = frontWheel.lock * handling.frontLockedLeanAbilityLoss;
        bike.leanTarget += (bike.leanAngle - bike.leanTarget) * lost;
        if (std::fabs(bike.leanAngle) > handling.frontLockedMaxLean)
            bike.RequestCrash(CrashKind::Slide);
    }
}

/// Braking and accelerating lean the bike further. A steady acceleration stops counting after a while.
void BikeDynamics::LeanWithAcceleration(float maxLean, float steer)
{
    const float a = bike.actualAcc;
    if (a < 0)
        bike.leanTarget += handling.leanBrakeScaleCurve.Evaluate(mph) * -a * maxLean * steer;
    else if (a > bike.leanAccThreshold)
    {
        const float more = a - bike.leanAccThreshold;
        bike.leanTarget += handling.leanAccScaleCurve.Evaluate(mph) * more * maxLean * steer;
        bike.leanAccThreshold += handling.leanAccRate;
    }
    else if (a > 0)
        bike.leanAccThreshold = a;
}

/// A bike that leans further than its speed can hold drops to that side.
/// Steering to the other one may save it.
void BikeDynamics::FallOver()
{
    bike.fallDirection = 0;
    if (bike.gearbox.shiftRequest == ShiftRequest::Reverse)
        return;
    // The rim speed is in miles per hour and the body's in metres per second: the curves are tuned to that.
    const float rimSpeed = rearWheel.radius * rearWheel.angularSpeed * mphPerMetre;
    const float lean = std::fabs(bike.leanAngle);
    if (lean <= handling.crashLeanAngleCurve.Evaluate(std::max(rimSpeed, bike.speed)))
        return;

    const auto& fall = bikeTweaks.fall;
    const float weight = std::min((lean - handling.crashLeanAngleCurve.Evaluate(rimSpeed)) * 0.2f, 1.0f);
    float target = bike.leanAngle;
    if (bike.leanAngle < 0)
    {
        bike.fallDirection = -1;
        target += fall.steerRecover * std::max(bike.steer, 0.0f) - fall.dropRate;
    }
    else
    {
        bike.fallDirection = 1;
        target += fall.steerRecover * std::min(bike.steer, 0.0f) + fall.dropRate;
    }
    bike.leanTarget = Limit(target * weight + bike.leanTarget * (1 - weight), fall.stopAngle);
    if (lean > fall.crashAngle)
        bike.RequestCrash(CrashKind::Slide);
}

void BikeDynamics::CheckDonutLean()
{
    const HandlingTweaks& t = handlingTweaks;
    const float limit = t.donutLeanCrashBase - (1 - rearGrip) * t.donutLeanCrashFactor;
    if (rearWheel.spinning && mph < 10 && std::fabs(bike.leanAngle) > limit)
        bike.RequestCrash(CrashKind::Slide);
}

void BikeDynamics::RollTowardsLean()
{
    const float lean = bike.leanAngle, target = bike.leanTarget, a = bike.actualAcc;
    const bool leaningIn = (lean > 0) != (lean > target);

    // A positive torque about the heading stands up a bike that leans to the left.
    float rate = handling.leanRateAngleDiffCurve.Evaluate(std::fabs(target - lean));
    if (target > lean)
        rate = -rate;
    rate *= (leaningIn ? handling.leanRateCurve : handling.leanRateUpCurve).Evaluate(mph);
    if (lean * target >= 0 && std::fabs(target) > std::fabs(lean))
    {
        const float room = handling.leanAngleCap - std::fabs(lean);
        rate *= std::clamp(Ratio(room, handling.leanAngleCapSoftness, 1), 0.0f, 1.0f);
    }
    if (leaningIn)
        rate *= 1 + (a < 0 ? -a * handling.leanRateBrakeScale : a * handling.leanRateAccScale);

    // A wheelie or stoppie weakens the steering.
    const float pitch = std::fabs(Dot(normal, bike.rotation.row[2]));
    const float adjust = handling.stuntSteerAdjust;
    if (pitch > 1 - adjust)
        rate *= 1 - (pitch - (1 - adjust)) * adjust;

    float torque = handling.leanRateAngleScaleCurve.Evaluate(std::fabs(lean)) * rate;
    float damping =
        Dot(bike.angularVelocity, forward) * handling.leanRateDamping * (1 - handling.capCornering * 0.05f);
    if (frontWheel.locked)
    {
        torque *= 1 - handling.lockLeanTorqueLossScale * frontWheel.lock;
        damping *= 1 - handling.lockLeanDampingLossScale * frontWheel.lock;
    }
    const float grip = 1 - (1 - bike.groundFriction) * handling.leanRateFrictionScale;
    bike.AddTorque(forward * ((torque - damping) * grip * grip));
}

/// The further the bike leans, the closer to its centre of mass the tyres push.
void BikeDynamics::FindForceHeights()
{
    const float share = (1 - std::fabs(bike.leanAngle) / 120) * std::fabs(Dot(bike.rotation.row[2], forward));
    frontHeight = share * handling.frontForcePoint;
    rearHeight = share * handling.backForcePoint;
}
