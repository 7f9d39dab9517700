// What touches a bike: hits that may throw its rider, and the ground under its wheels.

#include "physics/Surfaces.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/GPBike.h"
#include "physics/bike/HandlingTweaks.h"

constexpr float hardHit = 44.945854f; ///< squared impulse that throws a rider: 15 mph of a bike of mass 1

void GPBike::ApplyImpulse(const Vector3& impulse, const Vector3& offset, const Contact* contact)
{
    const float strength = Dot(impulse, impulse);
    const float size = std::sqrt(strength);
    const cBody* other = !contact ? nullptr : contact->body != this ? contact->body : contact->otherBody;
    const ObjectType otherType = other ? other->GetType() : ObjectType::Plop;
    Vector3 lever = offset;

    if (contact)
    {
        lever *= bikeTweaks.crash.hitOffsetScale;
        const float hit = strength * HitScale(other, otherType, impulse, lever);
        if (hit <= hardHit)
            crashRiskImpact += hit / hardHit;
        else if (std::fabs(impulse.y) < 0.5f)
            RequestCrash(CrashKind::Hit);
        else
            crashRiskImpact += 2 * std::fabs(impulse.y); // a hard landing is no collision
    }

    if (size > hardestHit)
    {
        hardestHit = size;
        hardestHitOtherType = otherType;
        hardestHitMaterial = contact ? contact->material : 0;
        hardestHitPoint = position + offset;
    }
    Shake(strength);
    cVehicle::ApplyImpulse(impulse, lever, contact);
}

/// How much a hit counts towards a crash. Tells another bike's owner, and spares this bike some of the turn
/// that another one would give it.
float GPBike::HitScale(const cBody* other, ObjectType otherType, const Vector3& impulse, Vector3& lever)
{
    if (!other)
        return crashed ? bikeTweaks.crash.hitScale : handling.worldHitScale;
    if (IsPlacedObject(otherType))
        return handling.objectHitScale;
    if (otherType != ObjectType::Bike)
        return 1;

    BikeOwner& otherOwner = static_cast<const GPBike*>(other)->owner;
    otherOwner.NoteContact(owner, impulse);
    if (owner.entry.IsComputer() && otherOwner.entry.IsComputer())
    {
        lever = {};
        return handling.bikeHitScale * 0.5f;
    }
    lever *= handling.bikeHitOffsetScale;
    return handling.bikeHitScale;
}

/// Sets the bike trembling, to a side and by an amount that look like chance.
void GPBike::Shake(float strength)
{
    const bool left = jitter != 0 ? jitter > 0 : RandomBits(strength, 1) == 0;
    const float amount = float(RandomBits(position.x, 3) + 1) * 0.25f * bikeTweaks.jitter.amount * strength;
    jitter = Limit(jitter + (left ? amount : -amount) * (mphPerMetre / 15), bikeTweaks.jitter.max);
}

void GPBike::ProcessContacts(float h)
{
    FindGround(h);
    if (crashed)
        SlideOnGround();
    for (Contact& contact : contacts)
        if (contact.otherBody && contact.otherBody->GetType() == ObjectType::Bike)
            contact.restitution = 0;
    cVehicle::ProcessContacts(h);
}

void GPBike::FindGround(float h)
{
    groundFriction = 1;
    groundDrag = 0;
    Vector3 normals;
    for (int i = 0; i < 2; ++i)
    {
        wheels[i].ProcessContacts(h);
        wheelFrictionFactor[i] = 1;
        if (!wheels[i].onGround)
            continue;
        ++wheelContactCount;
        normals += wheels[i].contactPlane.normal;
        wheelFrictionFactor[i] = FrictionFactor(i);
        groundFriction *= materialTable[wheels[i].materialId].friction;
        groundDrag = std::max(groundDrag, wheels[i].surfaceDrag);
    }
    if (wheelContactCount && !UpdateGroundFrame(normals))
        wheelContactCount = 0;
}

/// The grip of a wheel on its ground, by weather, suspension and how true to life the player wants it.
float GPBike::FrictionFactor(int wheel) const
{
    const BikeEntry& entry = owner.entry;
    const float surface = materialTable[wheels[wheel].materialId].friction;
    float factor = 1 - (1 - surface) * (1 + entry.offroad * bikeTweaks.sim.offroadEffect);
    factor = std::min(factor, 1 - entry.handling * bikeTweaks.sim.handlingEffect);
    factor *= handling.weatherGrip;
    factor = std::max(factor, float(bikeTweaks.sim.offroadMinFriction));

    const float over100mph = std::min(speed * (mphPerMetre / 100) - 1, 1.0f);
    const float suspension = wheel == 0 ? entry.suspensionFront : entry.suspensionRear;
    return factor * (1 + over100mph * handlingTweaks.suspensionEffect * suspension);
}

/// The frame of the ground under the bike, along its heading. False when the bike has no heading on it.
bool GPBike::UpdateGroundFrame(const Vector3& normals)
{
    const float length = Vec3Length(normals);
    if (length <= 1e-6f)
        return false;
    const Vector3 normal = normals * (1 / length);
    const auto along = [&](const Vector3& v) { return v - normal * Dot(v, normal); };

    Vector3 forward = along(rotation.row[2]);
    if (Vec3Length(forward) < 1e-6f)
    {
        // Standing on its tail, the bike heads where its wheels point.
        if (Dot(rotation.row[2], normal) <= 0)
            return false;
        forward = -along(rotation.row[1]);
    }
    forward *= 1 / Vec3Length(forward);

    groundFrame = {{Cross(normal, forward), normal, forward}};
    const auto inFrame = [&](const Vector3& v) {
        return Vector3{Dot(v, groundFrame.row[0]), Dot(v, normal), Dot(v, forward)};
    };
    groundVelocity = inFrame(linearVelocity);
    groundAngularVelocity = inFrame(angularVelocity);
    return true;
}

/// A fallen bike is braked by what it slides over, be it with its frame or its wheels, and may tumble.
void GPBike::SlideOnGround()
{
    wheelContactCount = 0;
    float surface = 0.1f;
    const auto touch = [&](const auto& contact)
    {
        ++wheelContactCount;
        surface = std::max(surface, materialTable[contact.material].drag);
    };
    for (Contact& contact : contacts)
        if (!contact.otherBody)
        {
            touch(contact);
            contact.restitution = 0;
        }
    for (const GPBikeWheel& wheel : wheels)
        for (const SkinContact& contact : wheel.contacts)
            touch(contact);
    if (!wheelContactCount)
        return;

    const auto& crash = bikeTweaks.crash;
    const Vector3& v = linearVelocity;
    const Vector3 way = Vec3Normalise({v.x, 0, v.z});
    force -= way * std::min(std::sqrt(surface) * crash.drag, float(crash.dragMax));
    angularMomentum.y *= crash.angularDamping;
    if (Dot(v, v) > crash.maxVel * metrePerMph)
    {
        torque += Vector3{-v.z, 0, v.x} * (crash.tumble * std::min(surface, 25.0f));
        force.y += std::min(speed * crash.upForce, float(crash.upForceMax));
        force -= way * crash.extraDrag;
    }

    // Without its rider it does not balance: neither on its wheels nor on its nose or tail.
    const float side = rotation.row[0].y;
    if (std::fabs(side) < lyingSine)
        torque += Cross(rotation.row[0], {0, 1, 0}) * std::copysign(2 * mass, side);
}

void GPBike::ResolveCollisions(float h)
{
    for (GPBikeWheel& wheel : wheels)
        wheel.ResolveCollisions(h);
    cVehicle::ResolveCollisions(h);
}
