#pragma once
// How a motorcycle rides: the forces on a bike with a wheel on the ground, worked out afresh in every sub-step.
//
// The rider's steering chooses a lean, a torque rolls the bike there, and the leaned tyres push it round the
// corner. Engine and brakes push along the heading; what the tyres can carry limits all of it. Run() is the
// whole recipe in its order; each step reads what the ones before it have left here.

#include "physics/bike/GPBike.h"

/// Forces between one tyre and the ground.
struct TyreForce
{
    float along = 0; ///< forward
    float side = 0;  ///< to the left
};

class BikeDynamics
{
public:
    /// `h` is the length of the sub-step in seconds.
    BikeDynamics(GPBike& bike, float h);

    void Run();

private:
    void FilterAcceleration();
    void LetWheelsSpinDown();

    // BikeLean.cpp
    void ChooseLean();
    void LeanWithAcceleration(float maxLean, float steer);
    void FallOver();
    void CheckDonutLean();
    void RollTowardsLean();
    void FindForceHeights();

    // BikeDrive.cpp
    void UpdateRevs();
    void DriveBackwards();
    void DriveForwards();
    float EngineForce() const;
    float BoostDemand(float demand) const;
    float EngineBraking() const;
    void Brake(int wheel);

    void AddDrag();

    // BikeTyres.cpp
    void Corner();
    void CornerInDonut();
    void CornerNormally();
    void DampSideways();
    float SpinDemand();
    float WetOverRev() const;
    float ThrottleSpin() const;
    float PowerslideSpin() const;
    void SpinRearWheel(float demand);
    void LockWheels();
    void LockTowards(GPBikeWheel& wheel, float target);
    void LoseGrip();
    void WobbleUnderBraking();
    void ShareRearGrip();
    void LimitTyreForces();

    void LimitToCaps();
    void Apply();

    // BikeStunts.cpp
    void DoStunts();
    void BalanceWheelie();
    void FollowPull();
    void LiftFrontByPower();
    void LiftFrontByWeight();
    void BalanceStoppie();
    void LiftRearByWeight();

    void HoldGear();

    GPBike& bike;
    const BikeHandling& handling;
    const float h;
    const bool computer;                    ///< computer riders get help: no spin, no lock
    const float v;                          ///< forward speed
    const float mph;                        ///< the same in miles per hour
    const Vector3 &side, &normal, &forward; ///< of the ground
    GPBikeWheel &frontWheel, &rearWheel;
    const float rearGrip; ///< friction factor of the rear wheel
    const float ratio;    ///< of the current gear
    float throttle;       ///< what the rear brake leaves of it

    float frontHeight = 0, rearHeight = 0; ///< where the tyres' forces act, above the centre of mass
    float revs = 0;                        ///< engine speed for drive and engine braking, rpm
    TyreForce front, rear;
    float cornering = 0; ///< lean as a share of the most at this speed, with its sign
    float bodyDrag = 0, riderDrag = 0, tyreDrag = 0, sideDrag = 0;
    float sineOfLean = 0; ///< without a sign
    float upright = 0;    ///< for stunts: 1 upright, down to 0 where the lean allows none
};
