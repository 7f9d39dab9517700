#pragma once
// The description of one bike model: every key under "bike/data/". A bike's parameter files set them, and the
// set-up of its physics copies them into the bike (BikeHandling.h says what each value does). So the values
// in force are those of the file read last.

#include "core/TweakVariables.h"

/// The value of a machine setting from -1 (low) over 0 to 1 (high).
constexpr float ThreePoint(float low, float middle, float high, float setting)
{
    return middle + (setting >= 0 ? high - middle : middle - low) * setting;
}

/// One value for each of the three choices of a set-up screen, such as a soft, a medium and a hard tyre.
struct ThreePointTweak
{
    FloatTweakVariable low, middle, high;
    float At(float setting) const { return ThreePoint(low, middle, high, setting); }
};

/// Keys "bike/data/wheels/0/..." (front) and "bike/data/wheels/1/..." (rear).
struct WheelModelTweaks
{
    explicit WheelModelTweaks(const char* folder) : folder(folder) {}
    const char* folder;

    VectorTweakVariable offset{TweakKey(folder, "Offset"), 0, 0, 0};
    VectorTweakVariable axis{TweakKey(folder, "Axis"), 1, 0, 0};
    FloatTweakVariable mass{TweakKey(folder, "Mass"), 0, 0, 10};
    FloatTweakVariable radius{TweakKey(folder, "Radius"), 0, 0, 1};
    FloatTweakVariable width{TweakKey(folder, "Width"), 0, 0, 1};
    FloatTweakVariable minPos{TweakKey(folder, "MinPos"), 0, -2, 2};
    FloatTweakVariable maxPos{TweakKey(folder, "MaxPos"), 0, -2, 2};
    FloatTweakVariable maxVel{TweakKey(folder, "MaxVel"), 0, 0, 20};
    FloatTweakVariable stiffness{TweakKey(folder, "Stiffness"), 0, 0, 1000};
    FloatTweakVariable damping{TweakKey(folder, "Damping"), 0, 0, 50};
    FloatTweakVariable spinRate{TweakKey(folder, "SpinRate"), 0, 0, 20};
    FloatTweakVariable lockRate{TweakKey(folder, "LockRate"), 0, 0, 20};
};

/// Keys "bike/data/setup/suspension/front/..." and ".../rear/...": the ends of the set-up screen's range; its
/// middle is the wheel's own value.
struct SuspensionRangeTweaks
{
    explicit SuspensionRangeTweaks(const char* folder) : folder(folder) {}
    const char* folder;

    FloatTweakVariable minStiffness{TweakKey(folder, "min_stiffness"), 0, 0, 1000};
    FloatTweakVariable maxStiffness{TweakKey(folder, "max_stiffness"), 0, 0, 1000};
    FloatTweakVariable minDamping{TweakKey(folder, "min_damping"), 0, 0, 50};
    FloatTweakVariable maxDamping{TweakKey(folder, "max_damping"), 0, 0, 50};
};

/// Keys "bike/data/brakes/0/..." (front) and "bike/data/brakes/1/..." (rear).
struct BrakeModelTweaks
{
    explicit BrakeModelTweaks(const char* folder) : folder(folder) {}
    const char* folder;

    FloatTweakVariable force{TweakKey(folder, "Force"), 0, 0, 50};
    FloatTweakVariable minVel{TweakKey(folder, "MinVel"), 0, 0, 100};
    FloatTweakVariable maxVel{TweakKey(folder, "MaxVel"), 0, 0, 200};
    FloatTweakList<30> binData{TweakKey(folder, "BinData"), 0, 1};
    FloatTweakVariable lockGrace{TweakKey(folder, "LockGrace"), 0, 0, 1};
    FloatTweakVariable lockRate{TweakKey(folder, "LockRate"), 0, 0, 100};
};

struct BikeModelTweaks
{
    struct
    {
        FloatTweakVariable wheelbase{"bike/data/wheels/Wheelbase", 0, 0, 5};
        FloatTweakVariable friction{"bike/data/wheels/Friction", 0, 0, 15};
        FloatTweakVariable spinDriveScale{"bike/data/wheels/SpinDriveScale", 1.78f, 0, 2};
        FloatTweakVariable spinSlideScale{"bike/data/wheels/SpinSlideScale", 0.65f, 0, 2};
        FloatTweakVariable lockDriveScale{"bike/data/wheels/LockDriveScale", 0.5f, 0, 1};
        FloatTweakVariable frontLockSlideScale{"bike/data/wheels/FrontLockSlideScale", 0.5f, 0, 2};
        FloatTweakVariable backLockSlideScale{"bike/data/wheels/BackLockSlideScale", 0.5f, 0, 2};
        FloatTweakVariable spinRevScale{"bike/data/wheels/SpinRevScale", 0, 0, 2};
        FloatTweakVariable donutForceScale{"bike/data/wheels/DonutForceScale", 0, 0, 10};
        FloatTweakVariable donutSpeed{"bike/data/wheels/DonutSpeed", 40, 0, 60};
        FloatTweakVariable frontSlideForceMax{"bike/data/wheels/FrontSlideForceMax", 0, 0, 100};
        FloatTweakVariable frontDriveForceMax{"bike/data/wheels/FrontDriveForceMax", 0, 0, 100};
        FloatTweakVariable frontBrakeForceMax{"bike/data/wheels/FrontBrakeForceMax", 0, 0, 100};
        FloatTweakVariable backSlideForceMax{"bike/data/wheels/BackSlideForceMax", 0, 0, 100};
        FloatTweakVariable backDriveForceMax{"bike/data/wheels/BackDriveForceMax", 0, 0, 100};
        FloatTweakVariable backBrakeForceMax{"bike/data/wheels/BackBrakeForceMax", 0, 0, 100};
        FloatTweakVariable frontReactionScale{"bike/data/wheels/FrontReactionScale", 0, 0, 1}; ///< no effect
        FloatTweakVariable backReactionScale{"bike/data/wheels/BackReactionScale", 0, 0, 1};
        FloatTweakVariable crashFriction{"bike/data/wheels/crashfriction", 1, 0, 10}; ///< no effect
    } wheels;

    WheelModelTweaks wheel[2] = {WheelModelTweaks("bike/data/wheels/0"),
                                 WheelModelTweaks("bike/data/wheels/1")};

    struct
    {
        FloatTweakVariable leanTorqueLossScale{"bike/data/wheels/lock/LeanTorqueLossScale", 0.5f, 0, 1};
        FloatTweakVariable leanDampingLossScale{"bike/data/wheels/lock/LeanDampingLossScale", 0.5f, 0, 1};
        FloatTweakVariable minSpeed{"bike/data/wheels/lock/MinSpeed", 200, 0, 200};
        FloatTweakVariable fullOnSpeed{"bike/data/wheels/lock/FullOnSpeed", 200, 0, 200};
        FloatTweakVariable frontMaxLean{"bike/data/wheels/lock/FrontLockedMaxLean", 90, 0, 90};
        FloatTweakVariable frontMinSideForceMult{"bike/data/wheels/lock/FrontLockedMinSideForceMult", 0,
                                                 -10000, 1};
        FloatTweakVariable frontCounterForceMax{"bike/data/wheels/lock/FrontLockedCounterForceMax", 5, 0,
                                                100};
        FloatTweakVariable frontLeanAbilityLoss{"bike/data/wheels/lock/FrontLockedLeanAbilityLoss", 1, 0, 1};
    } lock;

    /// Factors of the machine set-up: tyre compounds, rake and trail, suspension.
    struct
    {
        ThreePointTweak wetBackDriveForceMax{
            {"bike/data/setup/tyres/wet/soft_BackDriveForceMax_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wet/med_BackDriveForceMax_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wet/hard_BackDriveForceMax_multiplier", 1, 0, 10}};
        ThreePointTweak dryBackDriveForceMax{
            {"bike/data/setup/tyres/dry/soft_BackDriveForceMax_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/dry/med_BackDriveForceMax_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/dry/hard_BackDriveForceMax_multiplier", 1, 0, 10}};
        ThreePointTweak tyreDrag{{"bike/data/setup/tyres/drag/soft_multiplier", 1.2f, 0.1f, 10},
                                 {"bike/data/setup/tyres/drag/med_multiplier", 1, 0.1f, 10},
                                 {"bike/data/setup/tyres/drag/hard_multiplier", 0.8f, 0.1f, 10}};
        ThreePointTweak brakeForce[2]{{{"bike/data/setup/brakes/0/force/soft_multiplier", 1.1f, 0.1f, 10},
                                       {"bike/data/setup/brakes/0/force/med_multiplier", 1.1f, 0.1f, 10},
                                       {"bike/data/setup/brakes/0/force/hard_multiplier", 1.1f, 0.1f, 10}},
                                      {{"bike/data/setup/brakes/1/force/soft_multiplier", 1, 0.1f, 10},
                                       {"bike/data/setup/brakes/1/force/med_multiplier", 1, 0.1f, 10},
                                       {"bike/data/setup/brakes/1/force/hard_multiplier", 1, 0.1f, 10}}};
        ThreePointTweak frontSlideForceMax{
            {"bike/data/setup/tyres/wheels/FrontSlideForceMax_soft_multiplier", 1, 0, 50},
            {"bike/data/setup/tyres/wheels/FrontSlideForceMax_med_multiplier", 1, 0, 50},
            {"bike/data/setup/tyres/wheels/FrontSlideForceMax_hard_multiplier", 1, 0, 50}};
        ThreePointTweak frontLockSlideScale{
            {"bike/data/setup/tyres/wheels/FrontLockSlideScale_soft_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/FrontLockSlideScale_med_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/FrontLockSlideScale_hard_multiplier", 1, 0, 10}};
        ThreePointTweak spinSlideScale{
            {"bike/data/setup/tyres/wheels/SpinSlideScale_soft_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/SpinSlideScale_med_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/SpinSlideScale_hard_multiplier", 1, 0, 10}};
        ThreePointTweak backLockSlideScale{
            {"bike/data/setup/tyres/wheels/BackLockSlideScale_soft_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/BackLockSlideScale_med_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/BackLockSlideScale_hard_multiplier", 1, 0, 10}};
        ThreePointTweak backSlideForceMax{
            {"bike/data/setup/tyres/wheels/BackSlideForceMax_soft_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/BackSlideForceMax_med_multiplier", 1, 0, 10},
            {"bike/data/setup/tyres/wheels/BackSlideForceMax_hard_multiplier", 1, 0, 10}};
        ThreePointTweak wheelbase{{"bike/data/setup/raketrail/wheelbase_min_multiplier", 1, 0, 10},
                                  {"bike/data/setup/raketrail/wheelbase_med_multiplier", 1, 0, 10},
                                  {"bike/data/setup/raketrail/wheelbase_max_multiplier", 1, 0, 10}};
        SuspensionRangeTweaks suspension[2] = {SuspensionRangeTweaks("bike/data/setup/suspension/front"),
                                               SuspensionRangeTweaks("bike/data/setup/suspension/rear")};
    } setup;

    struct
    {
        FloatTweakList<20> curve{"bike/data/lean/angle/Curve", 0, 1};
        FloatTweakList<20> crashCurve{"bike/data/lean/angle/CrashCurve", 0, 180};
        FloatTweakVariable max{"bike/data/lean/angle/Max", 0, 0, 90};
        FloatTweakVariable velMax{"bike/data/lean/angle/VelMax", 0, 0, 150};
        FloatTweakVariable frictionScale{"bike/data/lean/angle/FrictionScale", 0, -2, 2};
        FloatTweakVariable cap{"bike/data/lean/angle/Cap", 90, 0, 90};
        FloatTweakVariable capSoftness{"bike/data/lean/angle/CapSoftness", 5, 0, 10};
        FloatTweakList<20> brakeScale{"bike/data/lean/Angle/BrakeScale", -2, 2};
        FloatTweakVariable brakeScaleVelMax{"bike/data/lean/Angle/BrakeScaleVelMax", 60, 0, 200};
        FloatTweakList<20> accScale{"bike/data/lean/Angle/AccScale", -2, 2};
        FloatTweakVariable accScaleVelMax{"bike/data/lean/Angle/AccScaleVelMax", 60, 0, 200};
        FloatTweakVariable accRate{"bike/data/lean/Angle/AccRate", 0, 0, 1};
    } leanAngle;

    struct
    {
        FloatTweakList<20> curve{"bike/data/lean/Rate/Curve", 0, 1};
        FloatTweakList<20> upCurve{"bike/data/lean/Rate/UpCurve", 0, 1};
        FloatTweakVariable torqueMax{"bike/data/lean/Rate/TorqueMax", 0, 0, 5};
        FloatTweakVariable damping{"bike/data/lean/Rate/Damping", 0, 0, 15};
        FloatTweakVariable velMax{"bike/data/lean/Rate/VelMax", 0, 0, 150};
        FloatTweakVariable frictionScale{"bike/data/lean/rate/FrictionScale", 0, 0, 1};
        FloatTweakVariable steerBias{"bike/data/lean/rate/SteerBias", 0, 0, 1};
        FloatTweakList<20> angleScale{"bike/data/lean/Rate/AngleScale", 0, 2};
        FloatTweakList<20> angleDiff{"bike/data/lean/Rate/AngleDiff", 0, 90};
        FloatTweakVariable brakeScale{"bike/data/lean/Rate/BrakeScale", 0, -2, 2};
        FloatTweakVariable accScale{"bike/data/lean/Rate/AccScale", 0, -2, 2};
    } leanRate;

    struct
    {
        FloatTweakList<20> curve{"bike/data/lean/TurnForce/Curve", 0, 1};
        FloatTweakVariable max{"bike/data/lean/TurnForce/Max", 0, 0, 50};
        FloatTweakVariable velMax{"bike/data/lean/TurnForce/VelMax", 0, 0, 150};
        FloatTweakVariable dragMax{"bike/data/lean/TurnForce/DragMax", 0, 0, 10};
        FloatTweakVariable noAccScale{"bike/data/lean/TurnForce/NoAccScale", 0, 0, 2};
        FloatTweakList<20> angleScale{"bike/data/lean/TurnForce/AngleScale", 0, 1};
    } turnForce;

    struct
    {
        VectorTweakVariable resistance{"bike/data/body/Resistance", 0, 0, 0};
        VectorTweakVariable angResistance{"bike/data/body/AngResistance", 0, 0, 0};
        FloatTweakVariable mass{"bike/data/body/Mass", 0, 0, 2};
        FloatTweakVariable friction{"bike/data/body/Friction", 0, 0, 5};
        FloatTweakVariable hardness{"bike/data/body/Hardness", 0, 0, 5};
        FloatTweakVariable deactivateTime{"bike/data/body/DeactivateTime", 0, 0, 5};
        FloatTweakVariable closeCollision{"bike/data/body/CloseCollision", 0, 0, 5};
        IntTweakVariable minDeactivateCollisions{"bike/data/body/MinDeactivateCollisions", 0, 0, 5};
        FloatTweakVariable width{"bike/data/body/Width", 0, 0, 2};
        FloatTweakVariable height{"bike/data/body/Height", 0, 0, 2};
        FloatTweakVariable length{"bike/data/body/Length", 0, 0, 3};
        FloatTweakVariable gravScale{"bike/data/body/GravScale", 0, 0, 5};
        FloatTweakVariable airGravScale{"bike/data/body/xAirGravScale", 1.5f, 0, 5};
        FloatTweakVariable airResistance{"bike/data/body/AirResistance", 0, 0, 5};
        FloatTweakVariable riderAirResistanceMin{"bike/data/body/RiderAirResistanceMin", 0, 0, 10};
        FloatTweakVariable riderAirResistanceMid{"bike/data/body/RiderAirResistanceMid", 0.4f, 0, 10};
        FloatTweakVariable riderAirResistanceMax{"bike/data/body/RiderAirResistanceMax", 0.8f, 0, 10};
        FloatTweakVariable centreY{"bike/data/body/cofm_y", 0.5f, -2, 2};
        FloatTweakVariable centreZ{"bike/data/body/cofm_z", -0.5f, -2, 2};
    } body;

    struct
    {
        IntTweakVariable gearCount{"bike/data/gearbox/NGears", 0, 0, 10};
        FloatTweakList<10> ratio{"bike/data/gearbox/Ratio", -1, 5};
        FloatTweakList<10> upShiftRpm{"bike/data/gearbox/UpShiftRPM", 0, 20000};
        FloatTweakList<10> upShiftRpmMin{"bike/data/gearbox/UpShiftRPMmin", 0, 20000};
        FloatTweakList<10> downShiftRpm{"bike/data/gearbox/DownShiftRPM", 0, 20000};
        FloatTweakVariable ratioMultiplier{"bike/data/gearbox/RatioMultiplier", 0, 0, 50};
        FloatTweakVariable ratioMultiplierExtra{"bike/data/gearbox/RatioMultiplierExtra", 1, 0, 10};
        FloatTweakVariable changeTime{"bike/data/gearbox/ChangeTime", 0, 0, 5};
        FloatTweakVariable reverseSpeed{"bike/data/gearbox/ReverseSpeed", 0, 0, 20};
        FloatTweakVariable reverseForce{"bike/data/gearbox/ReverseForce", 0, 0, 100};
        FloatTweakVariable minAcc{"bike/data/gearbox/minacc", 0.01f, 0, 1};
        FloatTweakVariable maxAngle{"bike/data/gearbox/maxangle", 10, 0, 90};
        FloatTweakList<20> clutch{"bike/data/gearbox/clutch/BinData", 0, 1};             ///< no effect
        FloatTweakVariable clutchMin{"bike/data/gearbox/clutch/BinDataMin", 0.1f, 0, 1}; ///< no effect
        FloatTweakVariable clutchMax{"bike/data/gearbox/clutch/BinDataMax", 1, 0, 1};    ///< no effect
    } gearbox;

    struct
    {
        FloatTweakVariable fadeoutLevel{"bike/data/brakes/_brake_fadeout_level", 0.1f, 0, 0.5f};
        FloatTweakVariable frontAutoAmount{"bike/data/brakes/FrontBrakeAutoAmount", 0.6f, 0, 1};
        FloatTweakVariable backAutoAmount{"bike/data/brakes/BackBrakeAutoAmount", 0.4f, 0, 1};
    } brakes;

    BrakeModelTweaks brake[2] = {BrakeModelTweaks("bike/data/brakes/0"),
                                 BrakeModelTweaks("bike/data/brakes/1")};

    struct
    {
        FloatTweakVariable accRate{"bike/data/control/AccRate", 0, 0, 10};
        FloatTweakVariable accRateReturn{"bike/data/control/AccRateReturn", 0, 0, 10};
        FloatTweakVariable steerRate{"bike/data/control/SteerRate", 0, 0, 10};
        FloatTweakVariable steerRateReturn{"bike/data/control/SteerRateReturn", 0, 0, 10};
        FloatTweakVariable brakeRate{"bike/data/control/BrakeRate", 0, 0, 10};
        FloatTweakVariable brakeRateReturn{"bike/data/control/BrakeRateReturn", 0, 0, 10};
        FloatTweakVariable frontBrakeRate{"bike/data/control/FrontBrakeRate", 2, 0, 10};
        FloatTweakVariable frontBrakeRateReturn{"bike/data/control/FrontBrakeRateReturn", 4, 0, 10};
        FloatTweakVariable backBrakeRate{"bike/data/control/BackBrakeRate", 2, 0, 10};
        FloatTweakVariable backBrakeRateReturn{"bike/data/control/BackBrakeRateReturn", 4, 0, 10};
        FloatTweakVariable riderPosRate{"bike/data/control/RiderPosRate", 0, 0, 10};
        FloatTweakVariable riderPosRateReturn{"bike/data/control/RiderPosRateReturn", 0, 0, 10};
        FloatTweakVariable doubleTapRate{"bike/data/control/doubletap/rate", 0.8f, 0, 5};
        FloatTweakVariable doubleTapReturn{"bike/data/control/doubletap/return", 0.02f, 0, 1};
    } control;

    struct
    {
        FloatTweakVariable torqueMax{"bike/data/engine/TorqueMax", 0, 0, 5};
        FloatTweakVariable torqueExtra{"bike/data/engine/TorqueExtra", 0, 0, 5};
        FloatTweakList<10> torqueBoost{"bike/data/engine/TorqueBoost", 0, 5};
        FloatTweakList<10> torqueBoostTopSpeed{"bike/data/engine/TorqueBoostTopSpeed", 0, 5};
        FloatTweakVariable torqueBoostSlow{"bike/data/engine/TorqueBoostSlow", 1, 0, 5};
        FloatTweakVariable torqueBoostSlowMaxSpeed{"bike/data/engine/TorqueBoostSlow_MaxSpeed", 60, 0, 100};
        FloatTweakVariable minRevs{"bike/data/engine/MinRevs", 0, 0, 20000};
        FloatTweakVariable maxRevs{"bike/data/engine/MaxRevs", 0, 0, 20000};
        FloatTweakVariable revRate{"bike/data/engine/RevRate", 0, 0, 40};
        FloatTweakVariable friction{"bike/data/engine/Friction", 0, 0, 100};
        FloatTweakVariable lowSpeedFriction{"bike/data/engine/LowSpeedFriction", 0, 0, 2};
        FloatTweakVariable lowSpeedFrictionMaxVel{"bike/data/engine/LowSpeedFrictionMaxVel", 30, 0, 200};
        FloatTweakList<20> torque{"bike/data/engine/BinData", 0, 1};
    } engine;

    struct
    {
        FloatTweakVariable frontTiltModifier{"bike/data/RiderPos/FrontTiltModifier", 0, 0, 5};
        FloatTweakVariable frontTiltDefault{"bike/data/RiderPos/FrontTiltDefault", 0, 0, 5};
        FloatTweakList<10> backTiltModifierCurve{"bike/data/RiderPos/BackTiltModifierCurve", 0, 4};
        FloatTweakVariable backTiltModifier{"bike/data/RiderPos/BackTiltModifier", 0, 0, 10};
        FloatTweakVariable backTiltModifierMinSpeed{"bike/data/RiderPos/BackTiltModifierMinSpeed", 0, 0, 100};
        FloatTweakVariable backTiltDefault{"bike/data/RiderPos/BackTiltDefault", 0, 0, 5};
        FloatTweakVariable backTiltDefaultMinSpeed{"bike/data/RiderPos/BackTiltDefaultMinSpeed", 0, 0, 100};
        FloatTweakVariable brakeModifier{"bike/data/RiderPos/BrakeModifier", 0, 0, 5};
        FloatTweakVariable accModifier{"bike/data/RiderPos/AccModifier", 0, 0, 5};
    } riderPos;

    /// Factors that the parameter files blend by the rider's skills.
    struct
    {
        FloatTweakVariable changeTime{"bike/data/generic_attributes/gearbox/ChangeTime_multiplier", 1, 0, 10};
        FloatTweakVariable torqueMax{"bike/data/generic_attributes/engine/TorqueMax_multiplier", 1, 0, 10};
        FloatTweakVariable leanTorqueMax{"bike/data/generic_attributes/lean/rate/TorqueMax_multiplier", 1, 0,
                                         10};
        FloatTweakVariable turnForceMax{"bike/data/generic_attributes/lean/TurnForce/Max_multiplier", 1, 0,
                                        10};
        FloatTweakVariable turnForceDragMax{"bike/data/generic_attributes/lean/TurnForce/DragMax_multiplier",
                                            1, 0, 10};
        FloatTweakVariable turnForceNoAccScale{
            "bike/data/generic_attributes/lean/TurnForce/NoAccScale_multiplier", 1, 0, 10};
        FloatTweakVariable brakeForce[2]{
            {"bike/data/generic_attributes/brakes/0/Force_multiplier", 1, 0, 10},
            {"bike/data/generic_attributes/brakes/1/Force_multiplier", 1, 0, 10}};
    } attributes;

    struct
    {
        FloatTweakVariable wheelieDamping{"bike/data/stunts/wheelie/damping", 1, 0, 1};
        FloatTweakVariable wheelieDragEffect{"bike/data/stunts/wheelie/drageffect", 0.1f, 0, 1};
        FloatTweakVariable wheelieAutoTorqueDamping{"bike/data/stunts/wheelie/AutoTorqueDamping", 0.005f, 0,
                                                    1};
        FloatTweakVariable wheelieAutoAmount{"bike/data/stunts/wheelie/AutoAmount", 3, 0, 10};
        FloatTweakVariable endoDamping{"bike/data/stunts/endo/damping", 0.25f, 0, 1};
        FloatTweakVariable endoDragEffect{"bike/data/stunts/endo/drageffect", 0.1f, 0, 1};
        FloatTweakVariable steerAdjust{"bike/data/stunts/SteerAdjust", 1, 0, 1};
    } stunts;

    /// How the rider's six inputs, each in [0, 1], are bent.
    struct
    {
        FloatTweakList<16> acceleration{"bike/data/input/AccelerationInputCurve", 0, 1};
        FloatTweakList<16> brake{"bike/data/input/BrakeInputCurve", 0, 1};
        FloatTweakList<16> frontBrake{"bike/data/input/FrontBrakeInputCurve", 0, 1};
        FloatTweakList<16> backBrake{"bike/data/input/BackBrakeInputCurve", 0, 1};
        FloatTweakList<16> steer{"bike/data/input/SteerInputCurve", 0, 1};
        FloatTweakList<16> rider{"bike/data/input/RiderInputCurve", 0, 1};
    } input;

    struct
    {
        FloatTweakVariable brakeMin{"bike/data/wobble/brakemin", -5};
        FloatTweakVariable brakeScale{"bike/data/wobble/brakescale", 2};
        FloatTweakVariable brakeMax{"bike/data/wobble/brakemax", 10};
        FloatTweakVariable magnitude{"bike/data/wobble/Mag", 0, 0, 5};   ///< no effect
        FloatTweakVariable frequency{"bike/data/wobble/Freq", 3, 0, 10}; ///< no effect
    } wobble;

    struct
    {
        FloatTweakVariable front{"bike/data/force/FrontForcePoint", 0, -0.5f, 1.5f};
        FloatTweakVariable back{"bike/data/force/BackForcePoint", 0, -0.5f, 1.5f};
        FloatTweakVariable rider{"bike/data/force/RiderForcePoint", 0, -0.5f, 1.5f};
        FloatTweakVariable floor{"bike/data/force/FloorForcePoint", 0.5f, -0.5f, 1.5f};
    } forcePoint;

    struct
    {
        FloatTweakVariable maxBumpVel{"bike/data/crash/MaxBumpVel", 0, 0, 100};
        FloatTweakVariable maxSlideVel{"bike/data/crash/MaxSlideVel", 0, 0, 100};
        FloatTweakVariable maxAngVel{"bike/data/crash/MaxAngVel", 0, 0, 100};
        FloatTweakVariable slideCrashTime{"bike/data/crash/SlideCrashTime", 0, 0, 2};
    } crash;

    struct
    {
        FloatTweakVariable accRange{"bike/data/actualacc/acc_range", 15, 0.01f, 100};
        FloatTweakVariable decRange{"bike/data/actualacc/dec_range", 50, 0.01f, 100};
        FloatTweakVariable smoothing{"bike/data/actualacc/smoothing", 0.9f, 0, 1};
    } actualAcc;

    /// Without effect.
    struct
    {
        FloatTweakVariable minSideForce{"bike/data/jitter/minsideforce", 5, 0, 20};
        FloatTweakVariable sideForceMult{"bike/data/jitter/sideforcemult", -5, -20, 20};
        FloatTweakVariable spinScaleMult{"bike/data/jitter/spinscalemult", 0.1f, -1, 1};
    } jitter;

    struct
    {
        FloatTweakVariable magnitude{"bike/data/powerslide/magnitude", 0.05f, 0, 1};
        FloatTweakVariable minLean{"bike/data/powerslide/minlean", 0, 0, 90};
        FloatTweakVariable minAcc{"bike/data/powerslide/minacc", 0, 0, 0.99f};
    } powerslide;

    struct
    {
        FloatTweakVariable width{"bike/data/coll/width", 0.0f}; ///< no effect
        FloatTweakVariable length{"bike/data/coll/length", 0.0f};
        FloatTweakVariable height{"bike/data/coll/height", 0.0f}; ///< no effect
    } collision;

    struct
    {
        FloatTweakList<10> gearAccelerationScale{"bike/data/power/GearAccelerationScale", 0, 5};
        FloatTweakList<5> leanForwardScale{"bike/data/power/LeanForwardScale", 0, 1};
    } power;

    /// Builds the physics of the first bike again, then goes back to false.
    BoolTweakVariable setUpBike{"bike/data/setupbike", false};
};

inline BikeModelTweaks bikeModel;
