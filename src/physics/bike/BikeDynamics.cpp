#include "physics/bike/BikeDynamics.h"

#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/HandlingTweaks.h"

void GPBike::ApplyForces(float h)
{
    const bool grounded = wheelContactCount != 0;
    force += gravity * (mass * (grounded ? handling.gravScale : handling.airGravScale));
    // The body damps evenly, by the first value.
    angularDamping = crashed ? Vector3{} : grounded ? Vector3{0.8f, 0, 0} : Vector3{1, 1, 1};
    if (grounded)
        BikeDynamics(*this, h).Run();

    // Through the centre of mass: lower down it would throw a fast bike over its front wheel.
    const int limit = owner.slowdownSpeed;
    if (limit != -1 && speed * 3.6f > float(limit))
        AddForceAtOffset(-linearVelocity * mass, {});
}

BikeDynamics::BikeDynamics(GPBike& bike, float h)
    : bike(bike),
      handling(bike.handling),
      h(h),
      computer(bike.owner.entry.IsComputer()),
      v(bike.ForwardSpeed()),
      mph(v * mphPerMetre),
      side(bike.groundFrame.row[0]),
      normal(bike.groundFrame.row[1]),
      forward(bike.groundFrame.row[2]),
      frontWheel(bike.wheels[0]),
      rearWheel(bike.wheels[1]),
      rearGrip(bike.wheelFrictionFactor[1]),
      ratio(bike.gearbox.gears[bike.gearbox.currentGear].ratio),
      throttle(std::max(bike.throttle - 5 * bike.backBrake, 0.0f))
{
}

void BikeDynamics::Run()
{
    FilterAcceleration();
    if (bike.crashed)
    {
        LetWheelsSpinDown();
        return;
    }

    ChooseLean();
    FallOver();
    CheckDonutLean();
    RollTowardsLean();
    FindForceHeights();

    UpdateRevs();
    if (bike.gearbox.shiftRequest == ShiftRequest::Reverse)
        DriveBackwards();
    else
        DriveForwards();
    AddDrag();

    Corner();
    SpinRearWheel(SpinDemand());
    LockWheels();
    LoseGrip();
    WobbleUnderBraking();
    ShareRearGrip();
    LimitTyreForces();
    LimitToCaps();
    Apply();

    DoStunts();
    HoldGear();
}

void BikeDynamics::FilterAcceleration()
{
    const float s = handling.actualAccSmoothing;
    const float now = Dot(bike.rotation.row[2], bike.linearVelocity - bike.previousLinearVelocity) / h;
    const float a = now * (1 - s) + s * bike.smoothedAcc;
    bike.smoothedAcc = a;
    bike.actualAcc = Limit(Ratio(a, a > 0 ? handling.actualAccRange : handling.actualDecRange), 1);
}

void BikeDynamics::LetWheelsSpinDown()
{
    frontWheel.locked = rearWheel.locked = rearWheel.spinning = false;
    frontWheel.lock = rearWheel.lock = rearWheel.spin = 0;
    bike.targetRevs = std::max(bike.minRevs, 0.0f);
    frontWheel.angularSpeed *= 0.8f;
    rearWheel.angularSpeed *= 0.8f;
}

/// How much of the air's drag the bike is spared behind another one.
static float Slipstream(float mph)
{
    constexpr float draftSpeed = 0; // nobody measures the air behind a bike
    const HandlingTweaks& t = handlingTweaks;
    const float draft =
        Ratio(draftSpeed - t.slipstreamMinDraft, t.slipstreamPeakDraft - t.slipstreamMinDraft);
    const float pace = Ratio(mph - t.slipstreamMinSpeed, t.slipstreamPeakSpeed - t.slipstreamMinSpeed);
    return draft > 0 && pace > 0 ? t.slipstreamBoost * std::min(pace, 1.0f) * std::min(draft, 1.0f) : 0;
}

void BikeDynamics::AddDrag()
{
    constexpr float air = -0.000625f;
    const float push = air * v * std::fabs(v);
    const float slide = bike.groundVelocity.x;

    const float tuck = bike.riderPosition;
    const float riderArea = tuck > 0
                                ? Lerp(handling.riderAirResistanceMid, handling.riderAirResistanceMin, tuck)
                                : Lerp(handling.riderAirResistanceMid, handling.riderAirResistanceMax, -tuck);

    bodyDrag = handling.airResistance * push * 0.5f + Slipstream(mph);
    riderDrag = riderArea * push * 0.5f;
    sideDrag = air * slide * std::fabs(slide) * bike.groundDrag;
    tyreDrag = handling.tyreDrag * push * bike.groundDrag;
}

/// What the game mode allows: the drive fades over the last tenth of the top speed
/// to what overcomes the drag.
void BikeDynamics::LimitToCaps()
{
    const float drag = tyreDrag + riderDrag + bodyDrag;
    if (rear.along > -drag)
    {
        const float left = std::clamp((1 - v * 3.6f / handling.topSpeed) * 10, 0.0f, 1.0f);
        rear.along = (rear.along + drag) * handling.capAccel * left - drag;
    }
    if (rear.along < 0)
        rear.along *= handling.capBraking;
    if (front.along < 0)
        front.along *= handling.capBraking;
}

void BikeDynamics::Apply()
{
    // Heights are measured plumb, as the springs push: along the normal of a cambered road they would steer.
    constexpr Vector3 plumb{0, 1, 0};
    const Vector3& up = bike.rotation.row[1];
    const float base = handling.wheelbase;

    bike.AddForceAtOffset(forward * front.along + side * front.side, forward * base + plumb * frontHeight);

    // Driving lifts the front; braking at the rear must not push it down.
    Vector3 rearForce = side * rear.side;
    if (rear.along < 0)
        bike.force += forward * rear.along;
    else
        rearForce += forward * rear.along;
    bike.AddForceAtOffset(rearForce, forward * -base + plumb * rearHeight);

    bike.AddForceAtOffset(side * sideDrag, plumb * ((frontHeight + rearHeight) * 0.5f));
    bike.AddForceAtOffset(forward * tyreDrag, up * handling.floorForcePoint);
    bike.AddForceAtOffset(forward * riderDrag, up * handling.riderForcePoint);
    bike.force += forward * bodyDrag;

    const auto loadStrut = [](GPBikeWheel& wheel, const TyreForce& tyre)
    {
        if (wheel.onGround)
            wheel.suspensionForce += (1 - std::fabs(wheel.alignment)) * tyre.side;
    };
    loadStrut(frontWheel, front);
    loadStrut(rearWheel, rear);
    bike.driveForce = rear.along + front.along;
}

/// The automatic gearbox does not shift while the bike coasts through a corner, slides,
/// or waits for the start.
void BikeDynamics::HoldGear()
{
    const bool coasts =
        bike.throttle < handling.gearboxMinAcc && std::fabs(bike.leanAngle) > handling.gearboxMaxAngle;
    const bool started = raceConditions.clock >= 0 || raceConditions.startSignal;
    bike.gearbox.autoShiftOff = coasts || !started || bike.powersliding;
}
