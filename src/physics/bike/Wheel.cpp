#include "physics/bike/Wheel.h"

#include "physics/bike/Vehicle.h"

#include <algorithm>
#include <cmath>
#include <numbers>

void cWheel::UpdateMount()
{
    mount = offset * body->rotation;
    worldAxis = axis * body->rotation;
}

void cWheel::BeginStep()
{
    contacts.Clear();
    onGround = false;
    materialId = bumpId = 0;
    surfaceDrag = 1;
    alignment = -2;
    depth = -1;
}

void cWheel::Reset()
{
    UpdateMount();
    BeginStep();
    travel = velocity = angle = angularSpeed = 0;
    spinning = locked = false;
    spin = lock = 0;
    positionCorrection = {};
}

void cWheel::TurnBy(float radians)
{
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    angle += radians;
    angle -= turn * std::floor(angle / turn);
    if (!(angle < turn)) // rounded up
        angle = 0;
}

void cWheel::Update(float h)
{
    UpdateMount();
    float wanted;
    if (onGround)
        wanted = Dot(body->VelocityAt(mount), body->rotation.row[2]) / radius;
    else
    {
        velocity += (-stiffness * travel - damping * velocity) / mass * h;
        velocity = std::clamp(velocity, -maxVel, maxVel);
        travel = std::clamp(travel + velocity * h, minPos, maxPos);
        const float ratio = body->gearbox.gears[body->gearbox.currentGear].ratio;
        wanted = ratio == 0 ? 0 : body->engineRpm / (ratio * radius) * radiansPerRpm * body->throttle;
    }
    angularSpeed += (wanted - angularSpeed) * 10 * h;
    TurnBy(angularSpeed * h);
    previousCentre = centre;
    centre = body->position + mount + worldAxis * travel;
}

WheelState cWheel::SaveState()
{
    spinning = spinning && spin != 0;
    spin = spinning ? spin : 0;
    locked = locked && lock != 0;
    lock = locked ? lock : 0;
    return {travel, velocity, angle, angularSpeed, spin, lock, previousCentre};
}

bool IsSane(const WheelState& state)
{
    constexpr float limit = 1e6f; // far beyond what wheels do, where their next step still gives numbers
    for (const float value :
         {state.travel, state.velocity, state.angle, state.angularSpeed, state.spin, state.lock})
        if (!(std::fabs(value) < limit))
            return false;
    return IsSane(state.previousCentre);
}

bool cWheel::LoadState(const WheelState& state)
{
    if (!IsSane(state))
        return false;
    Reset();
    travel = state.travel;
    velocity = state.velocity;
    angle = state.angle;
    angularSpeed = state.angularSpeed;
    spin = state.spin;
    lock = state.lock;
    previousCentre = state.previousCentre;
    spinning = spin != 0;
    locked = lock != 0;
    centre = body->position + mount + worldAxis * travel;
    return true;
}
