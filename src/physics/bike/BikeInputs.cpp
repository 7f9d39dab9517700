// From the rider's hands to the bike's controls: input curves, traction control, speed limiters and gears.

#include "physics/RaceConditions.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeModelTweaks.h"
#include "physics/bike/BikePhysics.h"
#include "physics/bike/BikeTweaks.h"

/// What the rider asks for in this tick.
struct RiderDemand
{
    float throttle, brake, frontBrake, backBrake; ///< 0 to 1
    float steer, weight;                          ///< -1 to 1
};

/// A curve without points leaves the input as it is.
static float Bend(const cBinCurve1D& curve, float input)
{
    return curve.Count() ? std::copysign(curve.Evaluate(std::fabs(input)), input) : input;
}

/// -128 and -127 are both as far as it goes.
static float SignedInput(int8_t value)
{
    return float(std::max<int>(value, -127)) / 127;
}

static void UpdateTractionControl(BikePhysics& bike)
{
    const auto& limits = bikeTweaks.input;
    int& limit = bike.tractionLimit;
    if (bike.body.wheels[1].spin <= 0)
    {
        limit = std::min(limit + std::clamp<int>(limits.tractionReturn, 0, 255), 255);
        return;
    }
    const int rate = std::clamp<int>(limits.tractionRate, 0, 255);
    limit -= rate;
    if (limit > bike.owner.input.throttle)
        limit = (limit + bike.owner.input.throttle) / 2 - rate;
    limit = std::clamp<int>(limits.tractionMin, std::max(limit, 0), 255);
}

/// The rider's weight, from the stick, or also from throttle and brake:
/// then the stick adds to what they give.
static float WantedWeight(const BikeInput& input)
{
    const float stick = SignedInput(input.rider);
    if (!bikeTweaks.input.autoLean)
        return stick;
    const float drive = Limit(float(input.throttle - input.brake) / 255, 1);
    return drive + stick * (stick > 0 ? 1 - drive : 1 + drive);
}

static RiderDemand ReadInput(const BikePhysics& bike)
{
    const BikeInput& input = bike.owner.input;
    const BikeHandling& handling = bike.body.handling;
    RiderDemand demand{
        .throttle = Bend(handling.accelerationInputCurve, float(input.throttle) / 255),
        .brake = Bend(handling.brakeInputCurve, float(input.brake) / 255),
        .frontBrake = Bend(handling.frontBrakeInputCurve, float(input.frontBrake) / 255),
        .backBrake = Bend(handling.backBrakeInputCurve, float(input.backBrake) / 255),
        .steer = Bend(handling.steerInputCurve, SignedInput(input.steer)),
        .weight = Bend(handling.riderInputCurve, WantedWeight(input)),
    };
    demand.throttle = std::min(demand.throttle, float(bike.tractionLimit) / 255);
    return demand;
}

/// Brakes by how far the speed is over a limit, and closes the throttle as it comes near.
static void LimitSpeed(RiderDemand& demand, float excess, float strength)
{
    const float range = bikeTweaks.input.limiterRange;
    if (excess > 0)
    {
        const float needed = std::min(Ratio(excess, range, 1), 1.0f) * strength;
        demand.brake = std::min(std::max(demand.brake, needed), 1.0f);
        demand.throttle = 0;
    }
    else
        demand.throttle = std::min(demand.throttle, std::min(Ratio(-excess, range, 1), 1.0f));
}

static void LimitSpeeds(BikeOwner& owner, RiderDemand& demand)
{
    if (owner.inPitLane)
        LimitSpeed(demand, owner.pose.speed - bikeTweaks.input.pitLaneLimit, 1);
    if (owner.slowdownSpeed == -1)
        return;
    if (owner.slowdownSpeed == 0)
        owner.slowdownSpeed = int(bikeTweaks.input.slowDownSpeed);
    // Over this limit the brake is full at once.
    LimitSpeed(demand, float(double(owner.pose.speed) * kmPerMile - owner.slowdownSpeed), 255);
}

/// The rider's own gear changes. The first tick of the race engages the gear.
static void HandleGearButtons(BikePhysics& bike)
{
    Gearbox& gearbox = bike.body.gearbox;
    const BikeInput& input = bike.owner.input;
    if (gearbox.shiftRequest == ShiftRequest::Reverse)
        return;
    if (gearbox.shiftRequest == ShiftRequest::Hold)
        gearbox.EngageDrive();
    else if (input.shiftUp)
        gearbox.RequestShiftUp();
    if (input.shiftDown && gearbox.currentGear > 1)
        gearbox.RequestShiftDown();
}

/// Pressing the brake of a standing bike engages reverse; the throttle leaves it.
static void HandleReverse(BikePhysics& bike)
{
    Gearbox& gearbox = bike.body.gearbox;
    const float speed = Dot(bike.body.linearVelocity, bike.body.groundFrame.row[2]);
    const bool reverses = gearbox.shiftRequest == ShiftRequest::Reverse;
    const bool pressed = bike.owner.input.brake > 128 && bike.owner.previousInput.brake <= 128;
    if (!reverses && speed < 0.1f && pressed)
        gearbox.EngageReverse();
    else if (reverses && speed > -0.1f && bike.owner.input.throttle > 0)
    {
        gearbox.EngageDrive();
        if (bike.owner.entry.manualGears)
            gearbox.StartShift(1); // reversing has left it in neutral
    }
}

void UpdateBikeInputs(BikePhysics& bike)
{
    BikeOwner& owner = bike.owner;
    GPBike& body = bike.body;
    bike.physObj.collidesWithBikes = !owner.entry.ghosted && !owner.wrongWay;

    UpdateTractionControl(bike);
    RiderDemand demand = ReadInput(bike);
    LimitSpeeds(owner, demand);
    body.throttleTarget = demand.throttle;
    body.brakeTarget = demand.brake;
    body.steerTarget = -demand.steer; // the rider's right is the body's -x
    body.riderTarget = demand.weight;
    body.frontBrakeTarget = demand.frontBrake;
    body.backBrakeTarget = demand.backBrake;

    if (raceConditions.clock >= 0)
    {
        if (owner.entry.manualGears)
            HandleGearButtons(bike);
        HandleReverse(bike);
    }
    body.UpdateControls(1.0f / 60);

    if (bikeModel.setUpBike && owner.index == 0)
    {
        bikeModel.setUpBike.SetValidated(false);
        ApplyRiderAttributes(owner);
        SetUpBikePhysics(body);
    }
}
