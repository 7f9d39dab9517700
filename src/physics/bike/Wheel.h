#pragma once
// A wheel at the end of a strut: where it hangs on its vehicle, how far the strut is pressed in, how fast the
// wheel turns. This base only knows a free wheel; grip and suspension forces are up to the derived one.

#include "core/Maths.h"
#include "physics/Contacts.h"

class cVehicle;

/// What replays and save states keep of a wheel.
struct WheelState
{
    float travel = 0, velocity = 0, angle = 0, angularSpeed = 0;
    float spin = 0, lock = 0;
    Vector3 previousCentre;
};
static_assert(sizeof(WheelState) == 36);
/// False for numbers that no wheel reaches.
bool IsSane(const WheelState& state);

class cWheel
{
public:
    explicit cWheel(cVehicle& body) : body(&body) {}
    virtual ~cWheel() = default;

    /// At rest and clear of the ground.
    virtual void Reset();
    /// Answers the contacts of this sub-step.
    virtual void ProcessContacts(float h) = 0;
    virtual void ResolveCollisions(float h) = 0;
    /// Moves strut and wheel; the base's turns freely in the air and rolls on the ground.
    virtual void Update(float h);

    WheelState SaveState();
    /// Refuses a state that no wheel can have.
    bool LoadState(const WheelState& state);

    /// Empties the contacts before a new sub-step gathers them.
    void BeginStep();

    cVehicle* body;

    // Settings.
    Vector3 offset;        ///< mounting point from the vehicle's centre of mass, in its frame
    Vector3 axis{0, 1, 0}; ///< of the strut, in the vehicle's frame
    float mass = 1;
    float radius = 0.3f; ///< to the tread
    float width = 0.1f;
    float stiffness = 0, damping = 0;
    float minPos = 0, maxPos = 0;     ///< ends of the travel, metres
    float maxVel = 0;                 ///< of the travel, metres per second
    float spinRate = 0, lockRate = 0; ///< how fast spin and lock build up, per second
    bool driven = false;              ///< turned by the engine

    // State.
    float travel = 0;       ///< how far the strut is pressed in, metres
    float velocity = 0;     ///< of the travel
    float angle = 0;        ///< of the wheel, 0 to 2 pi
    float angularSpeed = 0; ///< radians per second
    bool spinning = false;
    float spin = 0; ///< 0 to 1
    bool locked = false;
    float lock = 0; ///< 0 to 1

    // In the world.
    Vector3 mount;     ///< mounting point from the vehicle's position
    Vector3 worldAxis; ///< of the strut
    Vector3 centre, previousCentre;
    Vector3 positionCorrection; ///< the vehicle's push in this sub-step, which the sweep must not see

    // The ground.
    ContactList<SkinContact> contacts;
    bool onGround = false;
    Plane contactPlane;
    Vector3 contactPoint;
    float surfaceDrag = 1;
    int materialId = 0;
    int bumpId = 0;
    float alignment = -2; ///< cosine between strut and ground normal
    float depth = -1;     ///< of the chosen contact

protected:
    /// Mounting point and strut axis from the vehicle's rotation.
    void UpdateMount();
    void TurnBy(float radians);
};
