#pragma once
// The motorcycle. A rigid body on two sprung wheels that leans because its rider steers,
// and turns because it leans.
//
//     BikeOwner      what the race tells the physics, and gets back         BikeOwner.h
//     BikePhysics    makes a bike, takes its rider's input, places it       BikePhysics.h
//     BikeHandling   the numbers by which it rides                          BikeHandling.h
//     GPBike         its state; contacts, crashes and controls              GPBike.cpp, BikeControls.cpp
//     BikeDynamics   the forces of a sub-step, step by step                 BikeDynamics.h

#include "physics/bike/BikeHandling.h"
#include "physics/bike/GPBikeWheel.h"
#include "physics/bike/Vehicle.h"

#include <array>

class BikeOwner;

/// Why a bike has thrown its rider. Replays and the rider's animation use the numbers.
enum class CrashKind : int32_t
{
    Reported = 0, ///< by the machine that rides the bike
    Hit = 1,
    Slide = 2, ///< sideways, spinning, falling over or rolling backwards
    Roll = 3,
    BodyDown = 4, ///< on its side, wheels in the air
    Lean = 5,
};

/// What replays and save states keep of a bike.
struct GPBikeState
{
    enum Flags : uint32_t
    {
        FallsLeft = 1,
        FallsRight = 2,
        AutoShiftOff = 4
    };

    VehicleState vehicle;
    std::array<GPBikeWheelState, 2> wheels;
    float leanAngle = 0, leanTarget = 0;
    Matrix3 groundFrame;
    Vector3 groundVelocity, groundAngularVelocity;
    int32_t crashed = 0;
    CrashKind crashKind = CrashKind::Reported;
    float slideTimer = 0, wheelSkidTime = 0, distanceTravelled = 0;
    float frontBrake = 0, frontBrakeTarget = 0, backBrake = 0, backBrakeTarget = 0;
    float riderPosition = 0, riderTarget = 0;
    uint32_t flags = 0; ///< Flags
    float combinedLock = 0, shiftBlend = 0;
    float doubleTap = 0, lastThrottleTarget = 0, leanAccThreshold = 0;
    int32_t powersliding = 0;
    float engineTemperature = 0;
    int32_t misfireCounter = 0;
    float wheelieTorque = 0, jitter = 0, brakeWobble = 0, smoothedAcc = 0;
};
static_assert(sizeof(GPBikeState) == 380);

class GPBike : public cVehicle
{
public:
    /// The owner must outlive the bike. Its entry and the "bike/data/" settings of the moment make the handling.
    explicit GPBike(BikeOwner& owner);

    ObjectType GetType() const override { return ObjectType::Bike; }
    bool HasCrashed() const override { return crashed; }

    void Teleport(const Vector3& position, const Matrix3& rotation) override;

    /// Also brings the wheels into exactly the state that loading will give.
    GPBikeState SaveState();
    /// Refuses a state that no bike can have, and leaves the bike as it was.
    bool LoadState(const GPBikeState& state);

    /// Throws the rider, unless another machine decides that.
    void RequestCrash(CrashKind kind);
    void StartCrash(CrashKind kind);

    /// Once a tick: moves the controls towards what the rider wants.
    void UpdateControls(float dt);
    void ClearControls();

    void ApplyImpulse(const Vector3& impulse, const Vector3& offset, const Contact* contact) override;
    void AddForceAtOffset(const Vector3& force, const Vector3& offset) override;
    void BeginStep() override;
    void ProcessContacts(float h) override;
    void ApplyForces(float h) override;
    void ResolveCollisions(float h) override;
    void Integrate(float h) override;

    float ForwardSpeed() const { return groundVelocity.z; }

    BikeOwner& owner;
    BikeHandling handling;
    std::array<GPBikeWheel, 2> wheels; ///< front, rear

    // Controls beyond those of every vehicle: brakes from 0 to 1, the rider's weight from -1 (back) to 1

    float frontBrakeTarget = 0, frontBrake = 0;
    float backBrakeTarget = 0, backBrake = 0;
    float riderTarget = 0, riderPosition = 0;
    float doubleTap = 0; ///< rises with each opening of the throttle and fades; two start a powerslide
    float lastThrottleTarget = 0;
    float combinedLock = 0; ///< how much the combined brake alone locks the wheels

    // The ground in this sub-step

    int wheelContactCount = 0;     ///< wheels on the ground; of a crashed bike, its contacts with the ground
    Matrix3 groundFrame;           ///< side, normal and forward: follows the heading, not the lean
    Vector3 groundVelocity;        ///< in that frame
    Vector3 groundAngularVelocity; ///< in that frame
    float groundFriction = 1;      ///< of the surfaces under both wheels together
    float groundDrag = 0;          ///< the larger of the two
    std::array<float, 2> wheelFrictionFactor{1, 1};

    // Riding

    float leanAngle = 0;  ///< degrees, positive to the left
    float leanTarget = 0; ///< where the rider steers it
    float leanAccThreshold = 0;
    int fallDirection = 0; ///< the side to which the bike is falling over, as the lean's sign
    bool powersliding = false;
    float smoothedAcc = 0; ///< metres per second squared
    float actualAcc = 0;   ///< -1 to 1
    float wheelRevs = 0;   ///< engine speed that the rear wheel asks for, rpm
    float driveForce = 0;
    float wheelieTorque = 0;
    float brakeWobble = 0;
    float jitter = 0; ///< trembling after a knock
    float engineTemperature = 0;
    int misfireCounter = 0;      ///< ticks without drive
    float wheelSkidTime = 0;     ///< seconds, weighted, of the present skid
    float distanceTravelled = 0; ///< metres; decides which part of the road's waves is under the bike

    // Crashes

    bool crashed = false;
    CrashKind crashKind = CrashKind::Reported;
    float slideTimer = 0; ///< seconds of the present slide

    // Sums and maxima of one tick, which the race clears before each

    float hardestHit = 0; ///< impulse
    ObjectType hardestHitOtherType = ObjectType::Plop;
    int hardestHitMaterial = 0;
    Vector3 hardestHitPoint;
    /// How close the bike came to a crash of each kind: for the rider, who flinches, and the crash indicator.
    float crashRiskImpact = 0, crashRiskSlide = 0, crashRiskRoll = 0, crashRiskBodyDown = 0,
          crashRiskLean = 0;

    void ClearTickRecords();

protected:
    /// A bike never sleeps.
    void UpdateSleep(float) override { restState = RestState::Awake; }

private:
    /// How far the side axis points up or down when the bike counts as lying on its side.
    static constexpr float lyingSine = 0.5f;

    void Misfire();
    void ShareBrakes(bool reverse);

    float HitScale(const cBody* other, ObjectType otherType, const Vector3& impulse, Vector3& lever);
    void Shake(float strength);
    void FindGround(float h);
    float FrictionFactor(int wheel) const;
    bool UpdateGroundFrame(const Vector3& normals);
    void SlideOnGround();

    bool CanStandStill() const;
    void LimitTumbling();
    void LimitMotion();
    void UpdateEngineTemperature();
    void UpdateSkidTime(float h);
    void CheckRiding(float h);
    void CheckBodyDown();
};

/// Makes the bike's handling from the "bike/data/" settings in force and its owner's entry. May be called
/// again at any time.
void SetUpBikePhysics(GPBike& bike);
