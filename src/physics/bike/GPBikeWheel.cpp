#include "physics/bike/GPBikeWheel.h"

#include "physics/Surfaces.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/GPBike.h"

#include <algorithm>
#include <cmath>

constexpr float opposing = -0.087155744f; ///< cosine of 95 degrees
constexpr float wallCosine = 0.17364818f; ///< cosine of 80 degrees: flatter contacts are walls to the wheel

GPBikeWheel::GPBikeWheel(GPBike& bike) : cWheel(bike), bike(bike) {}

void GPBikeWheel::Reset()
{
    cWheel::Reset();
    airTime = suspensionForce = penetration = 0;
}

GPBikeWheelState GPBikeWheel::SaveState()
{
    return {cWheel::SaveState(), airTime};
}

void GPBikeWheel::LoadState(const GPBikeWheelState& state)
{
    cWheel::LoadState(state.wheel);
    airTime = state.airTime;
}

/// Chooses the ground that carries the wheel.
void GPBikeWheel::ProcessContacts(float h)
{
    airTime += h;
    suspensionForce = penetration = 0;
    DropCoveredEdges(); // first: a covered edge may seem to face the ground that covers it
    DropOpposingContacts();

    const SkinContact* chosen = nullptr;
    for (const SkinContact& contact : contacts)
    {
        const float cosine = Dot(worldAxis, contact.plane.normal);
        if (std::fabs(cosine) < wallCosine)
        {
            PushOffWall(contact, std::fabs(cosine));
            continue;
        }
        onGround = true;
        if (contact.depth > depth)
        {
            chosen = &contact;
            alignment = cosine;
            depth = contact.depth;
        }
    }
    if (!chosen)
        return;

    airTime = 0;
    contactPlane = chosen->plane;
    contactPoint = body->position + chosen->offset + contactPlane.normal * depth;
    materialId = chosen->material;
    bumpId = chosen->bump;
    surfaceDrag = materialId ? materialTable[materialId].drag : 1;
    FollowBumps();
    penetration = std::max(depth, 0.0f);
    if (travel + penetration < 0)
        onGround = false;
}

/// Of two grounds that face each other, the wheel came from the one in which it was less deep.
void GPBikeWheel::DropOpposingContacts()
{
    for (SkinContact& later : contacts)
        for (SkinContact* earlier = contacts.head; earlier != &later; earlier = earlier->next)
        {
            if (Dot(earlier->plane.normal, later.plane.normal) >= opposing)
                continue;
            if (earlier->depthAtStart < later.depthAtStart)
            {
                contacts.Remove(later);
                break;
            }
            contacts.Remove(*earlier);
        }
}

/// Where the ground goes on beyond a triangle, its edge is no obstacle:
/// a leaned wheel would take it for a wall.
void GPBikeWheel::DropCoveredEdges()
{
    for (SkinContact& edge : contacts)
    {
        if (!edge.onEdge)
            continue;
        const Vector3 point = body->position + edge.offset + edge.plane.normal * edge.depth;
        for (const SkinContact& face : contacts)
            if (!face.onEdge && Dot(face.plane.normal, point) + face.plane.distance < 0.01f)
            {
                contacts.Remove(edge);
                break;
            }
    }
}

void GPBikeWheel::PushOffWall(const SkinContact& contact, float alignment)
{
    const Vector3& normal = contact.plane.normal;
    const float speed = Dot(body->VelocityAt(contact.offset), normal);
    if (speed >= 0)
        return;
    const float inverseMass = body->InverseMassAt(contact.offset, normal);
    const float impulse = std::fabs(inverseMass) > 1e-6f ? (1 - alignment) * speed * -0.5f / inverseMass : 0;
    body->ApplyImpulse(normal * impulse, contact.offset, nullptr);
    body->AccumulatePush(normal * ((1 - alignment) * contact.depth));
}

/// Waves in the road lower the ground. Where the wheel stands along the bike decides when it meets them.
void GPBikeWheel::FollowBumps()
{
    if (!bumpId)
        return;
    const BumpProfile& bump = bumpTable[bumpId];
    if (bump.amp != 0 && bump.wavelength > 0.001f)
        depth -= Wave((bike.distanceTravelled + offset.z) / bump.wavelength) * bump.amp;
    if (depth < -0.03f)
        onGround = false;
}

/// Carries the bike on the spring.
void GPBikeWheel::ResolveCollisions(float)
{
    if (bike.crashed)
    {
        // Lying down, the wheels slide like the rest of the bike.
        const float grip = std::max(1 - 4 * std::fabs(body->rotation.row[0].y), 0.0f);
        for (const SkinContact& from : contacts)
            if (Contact* contact = AllocateContact(*from.ownerBody, from.otherBody))
            {
                contact->offset = from.offset;
                contact->otherOffset = from.otherOffset;
                contact->normal = from.plane.normal;
                contact->depth = from.depth;
                contact->depthAtStart = from.depthAtStart;
                contact->material = from.material;
                contact->friction = from.friction * grip;
                contact->restitution = from.restitution;
                LinkContact(*contact);
            }
        return;
    }
    if (!onGround)
        return;

    const Vector3& normal = contactPlane.normal;
    travel += penetration;
    penetration = 0;
    velocity = std::clamp(-Dot(normal, body->VelocityAt(mount)), -maxVel, maxVel);
    if (travel > maxPos)
        body->AccumulatePush(normal * (travel - maxPos));
    else if (travel < minPos)
        body->AccumulatePush(normal * (minPos - travel));
    travel = std::clamp(travel, minPos, maxPos);

    float force = stiffness * travel;
    if (force < 0)
        return;
    // A damper that would pull harder than the spring pushes does nothing.
    const float damper = damping * velocity;
    if (-damper < force)
        force += damper;
    force *= alignment;

    body->AddForceAtOffset(SupportDirection() * force, mount);
    suspensionForce -= force;
}

/// On a gentle slope the push is upright, so that slopes neither slow the bike nor let it roll away;
/// riding down one fast tilts it.
Vector3 GPBikeWheel::SupportDirection() const
{
    const Vector3& normal = contactPlane.normal;
    if (normal.y <= 0.9f)
        return normal;
    const auto& slope = bikeTweaks.slope;
    const float speed = Dot(body->linearVelocity, Vec3Normalise({normal.x, 0, normal.z}));
    if (speed <= slope.speedMin)
        return {0, 1, 0};
    const float t = std::min((speed - slope.speedMin) / slope.speedRate, float(slope.max));
    return Vec3Normalise({normal.x * t, 1 - t + normal.y * t, normal.z * t});
}

void GPBikeWheel::Update(float h)
{
    UpdateMount();
    if (!onGround)
    {
        float damper = damping * velocity;
        const bool reverses = velocity < 0 ? damper * h < mass * velocity : mass * velocity < damper * h;
        if (reverses)
            velocity = damper = 0;
        suspensionForce -= damper + stiffness * travel;
    }
    velocity = std::clamp(velocity + suspensionForce / mass * h, -maxVel, maxVel);
    travel = std::clamp(travel + h * velocity + penetration, minPos, maxPos);

    UpdateSpeed(h);
    TurnBy(angularSpeed * h);

    previousCentre = centre + positionCorrection;
    centre = body->position + mount + worldAxis * travel;
}

/// How fast the wheel turns: with the road, with the engine, or slowly to a stop.
void GPBikeWheel::UpdateSpeed(float h)
{
    const Gearbox& gearbox = body->gearbox;
    const float ratio = gearbox.gears[gearbox.currentGear].ratio;
    const bool drivenNow = driven && ratio >= 1e-6f;
    const float engineSpeed =
        drivenNow ? body->engineRpm / (ratio * radius) * radiansPerRpm * gearbox.clutch : 0;
    const float rollingSpeed = Dot(body->VelocityAt(mount), body->rotation.row[2]) / radius;

    if (spinning)
        angularSpeed += (engineSpeed - angularSpeed) * (drivenNow ? 10 : 0.3f) * h;
    else if (locked)
        angularSpeed += (rollingSpeed * (1 - lock) - angularSpeed) * h * 10;
    else if (onGround)
        angularSpeed = rollingSpeed;
    else
        angularSpeed +=
            (engineSpeed - angularSpeed) * (drivenNow ? std::max(10 * gearbox.clutch, 1.0f) : 1) * h;
}
