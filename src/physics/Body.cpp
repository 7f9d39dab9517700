#include "physics/Body.h"

#include "physics/Physics.h"

#include <algorithm>
#include <cmath>

constexpr float restSpeed = 0.44694445f; ///< metres per second; one mile per hour
constexpr float restSpin = 0.2f;         ///< radians per second
constexpr int maxImpulsePasses = 4;
constexpr float opposing = -0.087155744f; ///< cosine of 95 degrees

bool IsSane(const Vector3& v)
{
    constexpr float limit = 1e7f;
    return std::fabs(v.x) < limit && std::fabs(v.y) < limit && std::fabs(v.z) < limit;
}
static bool IsSane(const Quaternion& q)
{
    const float square = q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w;
    return square > 0.5f && square < 2;
}

Matrix3 BoxInertia(float mass, const Vector3& size)
{
    const float x = size.x * size.x, y = size.y * size.y, z = size.z * size.z, k = mass / 12;
    return {{{k * (y + z), 0, 0}, {0, k * (x + z), 0}, {0, 0, k * (x + y)}}};
}

cBody::cBody()
{
    SetMassProperties({});
}

void cBody::SetMassProperties(const BodyDesc& desc)
{
    const bool movable = desc.mass > 0;
    mass = movable ? desc.mass : 0;
    inverseMass = movable ? 1 / desc.mass : 0;
    inertia = desc.inertia;
    inverseInertia = movable ? InvertMatrix3(desc.inertia) : Matrix3{{{}, {}, {}}};
    linearDamping = desc.linearDamping;
    angularDamping = desc.angularDamping;
    const auto even = [](const Vector3& v) { return v.x == v.y && v.y == v.z; };
    dampsPerAxis = !even(linearDamping) || !even(angularDamping);
    contactFriction = desc.contactFriction;
    contactRestitution = desc.contactRestitution;
    contactMergeDistance = desc.contactMergeDistance;
    minSupportContacts = desc.minSupportContacts;
    restDelay = desc.restDelay;
    UpdateRotation();
    UpdateVelocities();
}

void cBody::Teleport(const Vector3& newPosition, const Matrix3& newRotation)
{
    cBody::BeginStep();
    force = torque = push = {};
    linearMomentum = angularMomentum = {};
    previousLinearVelocity = {};
    position = newPosition;
    orientation = MatrixToQuaternion(newRotation);
    NormaliseQuaternion(orientation);
    UpdateRotation();
    UpdateVelocities();
    restState = RestState::Awake;
    restTimer = unsupportedTime = 0;
}

bool cBody::SetPose(const Vector3& newPosition, const Quaternion& newOrientation)
{
    if (!IsSane(newPosition) || !IsSane(newOrientation))
        return false;
    position = newPosition;
    orientation = newOrientation;
    UpdateRotation();
    UpdateVelocities();
    return true;
}

bool cBody::SetMomenta(const Vector3& linear, const Vector3& angular)
{
    if (!IsSane(linear) || !IsSane(angular))
        return false;
    linearMomentum = linear;
    angularMomentum = angular;
    UpdateVelocities();
    return true;
}

BodyState cBody::SaveState() const
{
    return {position,  linearMomentum, angularMomentum, orientation,
            restState, restTimer,      unsupportedTime, previousLinearVelocity};
}

bool cBody::LoadState(const BodyState& state)
{
    if (!IsSane(state.position) || !IsSane(state.orientation) || !IsSane(state.linearMomentum) ||
        !IsSane(state.angularMomentum) || !IsSane(state.previousLinearVelocity) ||
        !IsSane(Vector3{state.restTimer, state.unsupportedTime, 0}) || uint32_t(state.restState) > 2)
        return false;
    cBody::BeginStep();
    force = torque = push = {};
    position = state.position;
    orientation = state.orientation;
    linearMomentum = state.linearMomentum;
    angularMomentum = state.angularMomentum;
    previousLinearVelocity = state.previousLinearVelocity;
    restState = state.restState;
    restTimer = state.restTimer;
    unsupportedTime = state.unsupportedTime;
    UpdateRotation();
    UpdateVelocities();
    return true;
}

void cBody::UpdateRotation()
{
    rotation = QuaternionToMatrix3(orientation);
    worldInverseInertia = Transpose(rotation) * inverseInertia * rotation;
}

void cBody::UpdateVelocities()
{
    linearVelocity = linearMomentum * inverseMass;
    angularVelocity = angularMomentum * worldInverseInertia;
    speed = Vec3Length(linearVelocity);
}

float cBody::InverseMassAt(const Vector3& offset, const Vector3& normal) const
{
    return inverseMass + Dot(normal, Cross(Cross(offset, normal) * worldInverseInertia, offset));
}

void cBody::ApplyImpulse(const Vector3& impulse, const Vector3& offset, const Contact*)
{
    linearMomentum += impulse;
    angularMomentum += Cross(offset, impulse);
    UpdateVelocities();
}

void cBody::AddForceAtOffset(const Vector3& f, const Vector3& offset)
{
    force += f;
    torque += Cross(offset, f);
}

void cBody::AccumulatePush(const Vector3& p)
{
    for (int axis = 0; axis < 3; ++axis)
    {
        const float a = push[axis], b = p[axis];
        if (a * b < 0)
            push[axis] = a + b;
        else if (std::fabs(b) > std::fabs(a))
            push[axis] = b;
    }
}

void cBody::BeginStep()
{
    contacts.Clear();
    staticContactCount = bodyContactCount = 0;
}

void cBody::ApplyForces(float)
{
    if (!IsAsleep())
        force += gravity * mass;
}

void cBody::UpdateSleep(float h)
{
    if (IsAsleep())
        return;
    const bool atRest = staticContactCount > 0 && unsupportedTime < 0.3f && speed < restSpeed &&
                        Vec3Length(angularVelocity) < restSpin;
    if (!atRest)
    {
        restState = RestState::Awake;
        return;
    }
    if (restState == RestState::Awake)
    {
        restState = RestState::Settling;
        restTimer = 0;
    }
    restTimer += h;
    if (restTimer > restDelay)
        restState = RestState::Asleep;
}

// Contacts, first half: which of them count

void cBody::ProcessContacts(float h)
{
    for (Contact* contact = contacts.head; contact;)
    {
        UpdateRelativeVelocity(*contact);
        bool kept = contact->normalSpeed <= 0;
        if (kept)
        {
            CountContact(*contact);
            kept = MergeLaterContacts(*contact);
        }
        Contact* next = contact->next; // only now: the comparison may have removed the old successor
        if (!kept)
            contacts.Remove(*contact);
        contact = next;
    }
    unsupportedTime = contacts.count < minSupportContacts ? unsupportedTime + h : 0;
    UpdateSleep(h);
}

void cBody::UpdateRelativeVelocity(Contact& contact) const
{
    contact.relativeVelocity = VelocityAt(contact.offset);
    if (contact.otherBody)
        contact.relativeVelocity -= contact.otherBody->VelocityAt(contact.otherOffset);
    contact.normalSpeed = Dot(contact.relativeVelocity, contact.normal);
}

void cBody::CountContact(const Contact& contact)
{
    cBody* other = contact.otherBody;
    if (!other || other->inverseMass == 0)
    {
        ++staticContactCount;
        return;
    }
    if (!IsAsleep())
        other->restState = RestState::Awake;
    else if (!other->IsAsleep())
        restState = RestState::Awake;
    bodyContactCount += !IsAsleep();
}

/// Of two contacts that push against each other, as in a crack in the ground, or that nearly coincide, one
/// is dropped. Returns whether this one stays.
bool cBody::MergeLaterContacts(const Contact& contact)
{
    for (Contact* later = contact.next; later;)
    {
        Contact* next = later->next;
        const Vector3 gap = contact.offset - later->offset;
        if (!contact.otherBody && !later->otherBody && Dot(contact.normal, later->normal) < opposing)
        {
            if (contact.depthAtStart > later->depthAtStart)
                return false;
            contacts.Remove(*later);
        }
        else if (std::fabs(gap.x) < contactMergeDistance && std::fabs(gap.y) < contactMergeDistance &&
                 std::fabs(gap.z) < contactMergeDistance)
        {
            if (contact.depth <= later->depth)
                return false;
            contacts.Remove(*later);
        }
        later = next;
    }
    return true;
}

// Contacts, second half: what they do

/// How fast the two are to part. Slow ones don't bounce, since what gravity adds in a sub-step would keep a
/// resting body hopping for ever; they only close the gap.
static float ReboundSpeed(const Contact& contact, float h)
{
    return contact.normalSpeed < -restSpeed ? -contact.restitution * contact.normalSpeed : -contact.gap / h;
}

void cBody::ResolveCollisions(float h)
{
    if (IsAsleep())
        return;
    for (Contact& contact : contacts)
    {
        PushApart(contact);
        UpdateRelativeVelocity(contact);
        contact.reboundSpeed = ReboundSpeed(contact, h);
        BounceOff(contact);
    }
    // What lifts one corner of a body drives the next one into the ground: the ground answers all of them again.
    for (int pass = 1; pass < maxImpulsePasses && contacts.count > 1; ++pass)
        for (Contact& contact : contacts)
            if (!contact.otherBody)
            {
                UpdateRelativeVelocity(contact);
                BounceOff(contact);
            }
    for (const Contact& contact : contacts)
        ApplyFriction(contact);
}

/// Out of the ground along the normal; two bodies only sideways, the lighter one further.
void cBody::PushApart(const Contact& contact)
{
    cBody* other = contact.otherBody;
    const Vector3& n = contact.normal;
    if (inverseMass == 0)
    {
        if (other)
            other->AccumulatePush(n * -contact.depth);
    }
    else if (!other || other->inverseMass == 0)
        AccumulatePush(n * contact.depth);
    else
    {
        const float horizontal = std::sqrt(n.x * n.x + n.z * n.z);
        const Vector3 direction{n.x * horizontal, 0, n.z * horizontal};
        const float share = contact.depth / (mass + other->mass);
        AccumulatePush(direction * (other->mass * share));
        other->AccumulatePush(direction * -(mass * share));
    }
}

/// Brings the contact to its rebound speed. It may take back what it gave before, but never pulls.
void cBody::BounceOff(Contact& contact)
{
    cBody* other = contact.otherBody;
    float inverse = InverseMassAt(contact.offset, contact.normal);
    if (other)
        inverse += other->InverseMassAt(contact.otherOffset, contact.normal);
    const float wanted = contact.reboundSpeed - contact.normalSpeed;
    const float impulse =
        std::fabs(inverse) > 0.000001f ? std::max(wanted / inverse, -contact.accumulatedImpulse) : 0;
    if (impulse == 0)
        return;

    ApplyImpulse(contact.normal * impulse, contact.offset, &contact);
    if (other)
        other->ApplyImpulse(contact.normal * -impulse, contact.otherOffset, &contact);
    else
        contact.accumulatedImpulse += impulse;
}

void cBody::ApplyFriction(const Contact& contact)
{
    if (contact.accumulatedImpulse <= 0 || contact.friction <= 0)
        return;
    const Vector3 sliding = contact.relativeVelocity - contact.normal * contact.normalSpeed;
    const float slidingSpeed = Vec3Length(sliding);
    if (slidingSpeed < 0.01f)
        return;
    const float limit = 40 * mass;
    const float strength = std::min(contact.accumulatedImpulse * slidingSpeed * contact.friction * 10, limit);
    AddForceAtOffset(sliding * (-strength / slidingSpeed), contact.offset);
}

// Movement

void cBody::Integrate(float h)
{
    if (IsAsleep())
        return;
    previousLinearVelocity = linearVelocity;
    Damp();
    if (restState == RestState::Settling)
    {
        const float left = 1 - restTimer / restDelay;
        linearMomentum *= left;
        if (contacts.count > 2) // on fewer it may stand on an edge, and must fall off
            angularMomentum *= left;
    }

    position += linearVelocity * h;
    linearMomentum += force * h;
    angularMomentum += torque * h;

    const Vector3 turn = angularVelocity * (h * 0.5f);
    const Quaternion change = MultiplyQuaternions({turn.x, turn.y, turn.z, 0}, orientation);
    orientation = {orientation.x + change.x, orientation.y + change.y, orientation.z + change.z,
                   orientation.w + change.w};
    NormaliseQuaternion(orientation);
    UpdateRotation();
    UpdateVelocities();

    position += push;
    force = torque = push = {};
}

void cBody::Damp()
{
    if (!dampsPerAxis)
    {
        force -= linearMomentum * linearDamping.x;
        torque -= angularMomentum * angularDamping.x;
        return;
    }
    // Damping per axis does nothing but stop a movement, and only where its factor exceeds 1.
    for (int axis = 0; axis < 3; ++axis)
    {
        const float p = linearMomentum[axis];
        if ((p - p * linearDamping[axis] < 0) != (p < 0))
            linearMomentum[axis] = 0;
    }
}
