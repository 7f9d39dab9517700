// How a bike's controls follow its rider.

#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/GPBike.h"
#include "physics/bike/HandlingTweaks.h"

void GPBike::ClearControls()
{
    VehicleControls::operator=({});
    frontBrakeTarget = frontBrake = backBrakeTarget = backBrake = 0;
    riderTarget = riderPosition = 0;
    doubleTap = lastThrottleTarget = leanAccThreshold = 0;
}

/// How much of a tap of the throttle is forgotten each tick. At a sensitivity of 0 none outlasts its own tick.
static float DoubleTapDecay(const BikeHandling& handling, int sensitivity)
{
    const float rate = handling.doubleTapRate;
    return sensitivity > 0 ? rate / (6 * float(sensitivity)) * handling.doubleTapReturn * 50 : 2 * rate;
}

/// Moves a control towards its target: at `rate` away from rest, at `back` towards it, at both while it is on
/// the wrong side.
static void Follow(float& value, float target, float rate, float back, float dt)
{
    if (target > value)
    {
        const float speed = target <= 0 ? back : value >= 0 ? rate : rate + back;
        value = std::min(value + speed * dt, target);
    }
    else if (target < value)
    {
        const float speed = target >= 0 ? back : value <= 0 ? rate : rate + back;
        value = std::max(value - speed * dt, target);
    }
}

void GPBike::UpdateControls(float dt)
{
    if (crashed)
    {
        ClearControls();
        return;
    }
    Misfire();

    const bool wantsNothing = throttleTarget == 0 && frontBrakeTarget == 0 && backBrakeTarget == 0;
    const bool reverse = gearbox.shiftRequest == ShiftRequest::Reverse;
    constexpr float almostStill = 0.39951867f; // metres per second
    if (wheelContactCount >= 1 && ForwardSpeed() < almostStill && !reverse &&
        (wantsNothing || gearbox.shiftRequest == ShiftRequest::Hold))
        brakeTarget = 1; // a standing bike stays where it is

    ShareBrakes(reverse);

    const BikeHandling& to = handling;
    Follow(brake, brakeTarget, to.brakeRate, to.brakeRateReturn, dt);
    Follow(frontBrake, frontBrakeTarget, to.frontBrakeRate, to.frontBrakeRateReturn, dt);
    Follow(backBrake, backBrakeTarget, to.backBrakeRate, to.backBrakeRateReturn, dt);
    Follow(throttle, throttleTarget, to.accRate, to.accRateReturn, dt);
    Follow(steer, steerTarget, to.steerRate, to.steerRateReturn, dt);
    Follow(riderPosition, riderTarget, to.riderPosRate, to.riderPosRateReturn, dt);
    steer = Limit(steer, 1);
    for (float* control : {&throttle, &brake, &frontBrake, &backBrake})
        *control = std::clamp(*control, 0.0f, 1.0f);

    // Only the upper half of the throttle counts as a tap.
    if (throttleTarget > lastThrottleTarget)
    {
        const float rise = std::max(throttleTarget, 0.5f) - std::max(lastThrottleTarget, 0.5f);
        doubleTap = std::min(doubleTap + rise * 2 * to.doubleTapRate, 2 * to.doubleTapRate);
    }
    doubleTap = std::max(doubleTap - DoubleTapDecay(to, owner.entry.powerslideSensitivity), 0.0f);
}

/// An engine that is too hot for a human rider drops out now and then.
void GPBike::Misfire()
{
    const auto& limits = bikeTweaks.engineTemperature;
    if (misfireCounter != 0)
        --misfireCounter;
    else if (engineTemperature > limits.critical && handling.appliesHumanAssists)
    {
        const float heat = Ratio(engineTemperature - limits.critical, limits.max - limits.critical, 1);
        if (heat > 0.5f)
        {
            const int step = int(std::min((heat - 0.5f) * 8, 4.0f));
            const uint32_t mask = (32u >> step) - 1;
            if (RandomBits(position.x, mask) == 0)
                misfireCounter = int(RandomBits(position.z, 3) + 1) * 5;
        }
    }
    if (misfireCounter != 0)
        throttleTarget = throttle = 0;
}

/// Gives the combined brake to the two wheels, and finds out how far the rider's grip locks them.
void GPBike::ShareBrakes(bool reverse)
{
    const BikeEntry& entry = owner.entry;

    // How much of the braking is up to the rider; the machine keeps the rest below the limit.
    const int tyres = int(2 * entry.tyresFront + entry.tyresRear);
    float riderControl = tyres >= 1   ? handlingTweaks.lockHard
                         : tyres == 0 ? handlingTweaks.lockMed
                                      : handlingTweaks.lockSoft;
    riderControl = std::min(std::max(riderControl, 5 * entry.handling), 1.0f);
    if (entry.IsComputer() || owner.finished)
        riderControl = 0;

    const auto& combined = bikeTweaks.combinedLock;
    const float excess = brakeTarget - combined.level - combined.grace;
    combinedLock = excess > 0 ? Ratio(excess, 1 - combined.level - combined.grace) * riderControl : 0;
    brakeTarget = std::min(Ratio(brakeTarget, combined.level, brakeTarget), 1.0f);

    const float speed = std::fabs(ForwardSpeed() * mphPerMetre);
    const float frontLimit = handling.frontLockCurve.Evaluate(speed);
    const float backLimit = handling.backLockCurve.Evaluate(speed);
    frontBrakeTarget *= 1 - (1 - frontLimit) * std::max(0.0f, 1 - riderControl);
    backBrakeTarget *=
        1 - (1 - backLimit) * std::max(0.0f, (1 - handlingTweaks.noSimBrakeEffect) * (1 - riderControl));

    if (brakeTarget != 0 && !reverse)
    {
        frontBrakeTarget =
            std::max(frontBrakeTarget, handling.frontBrakeAutoAmount * frontLimit * brakeTarget);
        backBrakeTarget = std::max(backBrakeTarget, handling.backBrakeAutoAmount * backLimit * brakeTarget);
    }
}
