#pragma once
// All the numbers by which one bike rides: its model, its rider's skills and the machine set-up taken together.
// The bike keeps them from the moment it is made. Most are settings, with these defaults and the keys of
// BikeModelTweaks.cpp; SetUpBikePhysics works out the others, and what the rider and the set-up change. Riding only
// reads them.
//
// Units: metres, seconds, degrees of lean, and forces in units of mass x metres per second squared. Curves
// and speeds marked "mph" are read at miles per hour.

#include "physics/bike/Curve.h"

#include <array>

constexpr float mphPerMetre = 2.2374146f; ///< miles per hour in one metre per second
constexpr float metrePerMph = 0.44694445f;
constexpr double kmPerMile = 1.609;

struct BikeHandling
{
    // Where forces act, as heights above the centre of mass

    float riderForcePoint = 0;    ///< the rider's air drag
    float frontForcePoint = 0;    ///< grip of the front tyre; higher stands the bike up in a corner
    float backForcePoint = 0;     ///< grip of the rear tyre
    float floorForcePoint = 0.5f; ///< drag of the tyres
    float wheelbase = 0;          ///< from the centre of mass to either tyre's force

    // Body

    float centreY = 0.5f, centreZ = -0.5f; ///< of mass, from the bike's reference point on the ground
    float sag = 0;    ///< how far the standing bike's own weight presses its springs in, metres
    float length = 0; ///< room that a placed bike needs

    float gravScale = 0, airGravScale = 1.5f; ///< of gravity, with and without ground contact
    float airResistance = 0;
    float riderAirResistanceMin = 0, riderAirResistanceMid = 0.4f, riderAirResistanceMax = 0.8f; ///< by tuck
    float tyreDrag = 1;

    // Lean

    cBinCurve1D leanAngleCurve;          ///< mph: degrees at full steer
    cBinCurve1D crashLeanAngleCurve;     ///< mph: degrees from which the bike falls
    cBinCurve1D leanRateCurve;           ///< mph: torque for each degree missing, leaning in
    cBinCurve1D leanRateUpCurve;         ///< mph: the same, standing up
    cBinCurve1D leanRateAngleScaleCurve; ///< degrees of lean: factor on the torque
    cBinCurve1D leanRateAngleDiffCurve;  ///< degrees missing: degrees counted
    cBinCurve1D leanBrakeScaleCurve;     ///< mph: more lean while braking
    cBinCurve1D leanAccScaleCurve;       ///< mph: more lean while accelerating
    float leanAngleMax = 0;
    float leanAngleCap = 90, leanAngleCapSoftness = 5; ///< where the torque into a lean ends
    float leanAngleFrictionScale = 0;                  ///< more lean on poor ground
    float leanRateFrictionScale = 0;                   ///< less torque on poor ground
    float leanRateDamping = 0;
    float leanRateSteerBias = 0; ///< how much the present lean moves the centre of the steering
    float leanRateBrakeScale = 0, leanRateAccScale = 0; ///< more torque while braking or accelerating
    float leanAccRate = 0;      ///< how fast a steady acceleration stops counting, per sub-step
    float stuntSteerAdjust = 1; ///< how far a wheelie weakens the steering

    // Cornering

    cBinCurve1D turnForceCurve;           ///< mph: share of `turnForceMax`
    cBinCurve1D turnForceAngleScaleCurve; ///< degrees of lean: factor on the force
    float turnForceMax = 0;
    float turnForceDragMax = 0;    ///< what a full corner costs
    float turnForceNoAccScale = 0; ///< how much tighter the bike turns off the throttle
    float wheelFriction = 0;       ///< damping of sideways movement, for each tyre

    // What the tyres carry

    float frontSlideForceMax = 0, backSlideForceMax = 0;
    float frontDriveForceMax = 0, backDriveForceMax = 0;
    float frontBrakeForceMax = 0, backBrakeForceMax = 0;
    float weatherGrip = 1;       ///< share of the grip that rain leaves
    float backReactionScale = 0; ///< how much an unloaded rear tyre loses, in a crash

    // A spinning rear wheel

    float spinDriveScale = 1.78f, spinSlideScale = 0.65f; ///< drive and side grip lost at full spin
    float spinRevScale = 0;                               ///< share of the highest revs reached at full spin
    float donutForceScale = 0, donutSpeed = 40;           ///< turning on the spot; mph
    float powerslideMagnitude = 0.05f, powerslideMinLean = 0, powerslideMinAcc = 0;

    // Locked wheels; index 0 is the front

    cBinCurve1D frontLockCurve, backLockCurve;       ///< mph: brake input that the tyre holds
    std::array<float, 2> brakeLockGrace{};           ///< brake input beyond it before the wheel locks
    std::array<float, 2> brakeLockRate{};            ///< how much it locks for each unit beyond that
    float lockMinSpeed = 200, lockFullOnSpeed = 200; ///< mph
    float lockDriveScale = 0.5f;                     ///< braking lost
    float frontLockSlideScale = 0.5f, backLockSlideScale = 0.5f; ///< side grip lost
    float lockLeanTorqueLossScale = 0.5f, lockLeanDampingLossScale = 0.5f;
    float frontLockedMaxLean = 90; ///< beyond it the bike falls
    float frontLockedMinSideForceMult = 0, frontLockedCounterForceMax = 5;
    float frontLockedLeanAbilityLoss = 1;

    // Engine and gearbox, apart from what every vehicle has

    float maxRevs = 0;                                         ///< rpm
    float lowSpeedFriction = 0, lowSpeedFrictionMaxVel = 30;   ///< engine braking added below a speed
    std::array<float, 6> torqueBoost{}, torqueBoostTopSpeed{}; ///< of gears 1 to 6
    float torqueBoostSlow = 1, torqueBoostSlowMaxSpeed = 60;   ///< of first gear, fading up to a speed
    float reverseSpeed = 0;                                    ///< mph
    float reverseForce = 0;
    float gearboxMinAcc = 0.01f, gearboxMaxAngle = 10; ///< coasting at more lean than this keeps the gear

    // Brakes

    OffsetCurve frontBrakeCurve, backBrakeCurve;                   ///< mph: force of a full brake
    float brakeFadeoutLevel = 0.1f;                                ///< metres per second
    float frontBrakeAutoAmount = 0.6f, backBrakeAutoAmount = 0.4f; ///< shares of the combined brake
    float wobbleBrakeMin = -5, wobbleBrakeScale = 2,
          wobbleBrakeMax = 10; ///< shaking under hard front braking

    // The rider's weight

    float frontTiltModifier = 0, frontTiltDefault = 0; ///< lifts the rear under front braking
    std::array<float, 10> backTiltModifierByGear{};    ///< lifts the front under power
    float backTiltModifierMinSpeed = 0;                ///< below it that fades
    float backTiltDefault = 0, backTiltDefaultMinSpeed = 0;
    float riderBrakeModifier = 0, riderAccModifier = 0;
    cBinCurve1D gearAccelerationScaleCurve; ///< read by gear, without blending
    cBinCurve1D leanForwardScaleCurve;      ///< rider position: share of the automatic lift
    float wheelieAutoAmount = 3, wheelieAutoTorqueDamping = 0.005f;
    float wheelieDamping = 1, wheelieDragEffect = 0.1f;
    float endoDamping = 0.25f, endoDragEffect = 0.1f;

    // Controls: how fast each follows the rider, away from its rest and back, per second

    cBinCurve1D accelerationInputCurve, brakeInputCurve, frontBrakeInputCurve, backBrakeInputCurve,
        steerInputCurve, riderInputCurve;
    float accRate = 0, accRateReturn = 0;
    float steerRate = 0, steerRateReturn = 0;
    float brakeRate = 0, brakeRateReturn = 0;
    float frontBrakeRate = 2, frontBrakeRateReturn = 4;
    float backBrakeRate = 2, backBrakeRateReturn = 4;
    float riderPosRate = 0, riderPosRateReturn = 0;
    float doubleTapRate = 0.8f, doubleTapReturn = 0.02f;

    // Crashes

    float crashMaxBumpVel = 0;  ///< mph; bumps never pass by faster than this
    float crashMaxSlideVel = 0; ///< mph, sideways
    float crashMaxAngVel = 0;   ///< radians per second, rolling over
    float slideCrashTime = 0;   ///< seconds that a slide or spin may last
    float worldHitScale = 1, bikeHitScale = 1, objectHitScale = 1; ///< how hard a hit counts
    float bikeHitOffsetScale = 1; ///< how much another bike's hit turns the bike

    // Others

    float topSpeed = 0; ///< km/h
    float capAccel = 1, capCornering = 1, capBraking = 1;
    float actualAccSmoothing = 0.9f, actualAccRange = 15, actualDecRange = 50;
    bool appliesHumanAssists = true;
};
