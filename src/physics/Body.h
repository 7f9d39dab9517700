#pragma once
// A rigid body. It is moved by its momenta; velocities follow from them. A body that stays slow and supported
// for a while falls asleep, and costs nothing until something wakes it.

#include "core/Maths.h"
#include "physics/Contacts.h"
#include "physics/ObjectType.h"

#include <cstdint>

struct BodyDesc
{
    float mass = 1;                    ///< 0 makes the body immovable
    Matrix3 inertia;                   ///< about the centre of mass, in the body's own axes
    Vector3 linearDamping;             ///< per second
    Vector3 angularDamping;            ///< per second
    float contactFriction = 1;         ///< multiplied by the other party's
    float contactRestitution = 0.3f;   ///< multiplied by the other party's
    float contactMergeDistance = 0.3f; ///< contacts closer than this, on every axis, count as one
    int minSupportContacts = 1;        ///< fewer leave the body unsupported
    float restDelay = 0.2f;            ///< seconds of settling before sleep
};

/// The inertia of a solid box with these edge lengths.
Matrix3 BoxInertia(float mass, const Vector3& size);

/// Whether numbers from outside can be a place or a movement: not infinite, not NaN, not far outside any track.
bool IsSane(const Vector3& v);

enum class RestState : int32_t
{
    Awake,
    Settling,
    Asleep
};

/// What replays and save states keep of a body.
struct BodyState
{
    Vector3 position;
    Vector3 linearMomentum;
    Vector3 angularMomentum;
    Quaternion orientation;
    RestState restState = RestState::Awake;
    float restTimer = 0;
    float unsupportedTime = 0;
    Vector3 previousLinearVelocity;
};
static_assert(sizeof(BodyState) == 76);

class cBody
{
public:
    /// At the origin, with the default description.
    cBody();
    virtual ~cBody() = default;
    cBody(const cBody&) = delete;
    cBody& operator=(const cBody&) = delete;

    virtual ObjectType GetType() const { return ObjectType::Plop; }
    /// Whether this is a bike that has thrown its rider.
    virtual bool HasCrashed() const { return false; }

    void SetMassProperties(const BodyDesc& desc);
    /// Puts the body at rest somewhere and wakes it.
    virtual void Teleport(const Vector3& position, const Matrix3& rotation);
    /// Moves the body without touching its momenta. Values that are not finite are refused.
    bool SetPose(const Vector3& position, const Quaternion& orientation);
    bool SetMomenta(const Vector3& linear, const Vector3& angular);

    BodyState SaveState() const;
    /// Refuses a state that is not finite, and leaves the body as it was.
    bool LoadState(const BodyState& state);

    /// The velocity of the point that moves with the body at this offset from its position.
    Vector3 VelocityAt(const Vector3& offset) const
    {
        return linearVelocity + Cross(angularVelocity, offset);
    }
    /// How much a unit impulse along the normal at this offset changes the speed there along the normal.
    float InverseMassAt(const Vector3& offset, const Vector3& normal) const;

    /// Changes the momenta at once. `contact` names the cause, or is null.
    virtual void ApplyImpulse(const Vector3& impulse, const Vector3& offset, const Contact* contact);
    /// Acts in the next integration, as the other forces do.
    virtual void AddForceAtOffset(const Vector3& force, const Vector3& offset);
    void AddTorque(const Vector3& t) { torque += t; }
    /// Asks for a shift of the position in the next integration.
    /// Of several in one direction the largest counts.
    void AccumulatePush(const Vector3& push);

    // The phases of a sub-step of h seconds, in their order.
    virtual void BeginStep();
    virtual void ProcessContacts(float h);
    virtual void ApplyForces(float h);
    virtual void ResolveCollisions(float h);
    virtual void Integrate(float h);

    bool IsAsleep() const { return restState == RestState::Asleep; }

    Vector3 position; ///< of the centre of mass
    Quaternion orientation;
    Matrix3 rotation; ///< the same as `orientation`
    Vector3 linearMomentum, angularMomentum;
    Vector3 linearVelocity, angularVelocity;
    Vector3 previousLinearVelocity; ///< before the last integration
    float speed = 0;

    Vector3 force, torque; ///< collected until the next integration
    Vector3 push;          ///< collected until the next integration

    float mass = 1, inverseMass = 1; ///< both 0: immovable
    Matrix3 inertia, inverseInertia, worldInverseInertia;
    Vector3 linearDamping, angularDamping;
    float contactFriction = 1, contactRestitution = 0.3f;

    ContactList<Contact> contacts;
    int staticContactCount = 0; ///< with things that never move, in this sub-step
    int bodyContactCount = 0;   ///< with things that do

    RestState restState = RestState::Awake;
    float restTimer = 0;       ///< seconds of settling
    float unsupportedTime = 0; ///< seconds with too few contacts

protected:
    /// Decides whether the body settles, sleeps or stays awake.
    virtual void UpdateSleep(float h);
    /// Velocities from momenta.
    void UpdateVelocities();

private:
    void UpdateRotation();
    void Damp();
    void UpdateRelativeVelocity(Contact& contact) const;
    void CountContact(const Contact& contact);
    bool MergeLaterContacts(const Contact& contact);
    void PushApart(const Contact& contact);
    void BounceOff(Contact& contact);
    void ApplyFriction(const Contact& contact);

    /// Fixed by the mass properties: a bike rewrites its damping values but stays damped evenly.
    bool dampsPerAxis = false;
    float contactMergeDistance = 0.3f;
    int minSupportContacts = 1;
    float restDelay = 0.2f;
};
