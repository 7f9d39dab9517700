#pragma once
// The description of one bike model: every key under "bike/data/". A bike's parameter files set them, and its
// set-up turns them into the handling that the bike keeps. So the values in force are those of the files read last.

#include "core/TweakVariables.h"
#include "physics/bike/BikeHandling.h"

/// The value of a machine setting from -1 (low) through 0 to 1 (high).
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
};

struct BikeModelTweaks
{
    /// What a bike copies, before its set-up and its rider change some of it. The keys of these values are in
    /// BikeModelTweaks.cpp, those of the others below.
    BikeHandling handling;

    WheelModelTweaks wheel[2] = {WheelModelTweaks("bike/data/wheels/0"),
                                 WheelModelTweaks("bike/data/wheels/1")};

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
        FloatTweakVariable velMax{"bike/data/lean/angle/VelMax", 0, 0, 150};
        FloatTweakList<20> brakeScale{"bike/data/lean/Angle/BrakeScale", -2, 2};
        FloatTweakVariable brakeScaleVelMax{"bike/data/lean/Angle/BrakeScaleVelMax", 60, 0, 200};
        FloatTweakList<20> accScale{"bike/data/lean/Angle/AccScale", -2, 2};
        FloatTweakVariable accScaleVelMax{"bike/data/lean/Angle/AccScaleVelMax", 60, 0, 200};
    } leanAngle;

    struct
    {
        FloatTweakList<20> curve{"bike/data/lean/Rate/Curve", 0, 1};
        FloatTweakList<20> upCurve{"bike/data/lean/Rate/UpCurve", 0, 1};
        FloatTweakVariable torqueMax{"bike/data/lean/Rate/TorqueMax", 0, 0, 5};
        FloatTweakVariable velMax{"bike/data/lean/Rate/VelMax", 0, 0, 150};
        FloatTweakList<20> angleScale{"bike/data/lean/Rate/AngleScale", 0, 2};
        FloatTweakList<20> angleDiff{"bike/data/lean/Rate/AngleDiff", 0, 90};
    } leanRate;

    struct
    {
        FloatTweakList<20> curve{"bike/data/lean/TurnForce/Curve", 0, 1};
        FloatTweakVariable velMax{"bike/data/lean/TurnForce/VelMax", 0, 0, 150};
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
    } gearbox;

    BrakeModelTweaks brake[2] = {BrakeModelTweaks("bike/data/brakes/0"),
                                 BrakeModelTweaks("bike/data/brakes/1")};

    struct
    {
        FloatTweakVariable torqueMax{"bike/data/engine/TorqueMax", 0, 0, 5};
        FloatTweakVariable torqueExtra{"bike/data/engine/TorqueExtra", 0, 0, 5};
        FloatTweakList<10> torqueBoost{"bike/data/engine/TorqueBoost", 0, 5};
        FloatTweakList<10> torqueBoostTopSpeed{"bike/data/engine/TorqueBoostTopSpeed", 0, 5};
        FloatTweakVariable minRevs{"bike/data/engine/MinRevs", 0, 0, 20000};
        FloatTweakVariable revRate{"bike/data/engine/RevRate", 0, 0, 40};
        FloatTweakVariable friction{"bike/data/engine/Friction", 0, 0, 100};
        FloatTweakList<20> torque{"bike/data/engine/BinData", 0, 1};
    } engine;

    struct
    {
        FloatTweakList<10> backTiltModifierCurve{"bike/data/RiderPos/BackTiltModifierCurve", 0, 4};
        FloatTweakVariable backTiltModifier{"bike/data/RiderPos/BackTiltModifier", 0, 0, 10};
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
        FloatTweakList<10> gearAccelerationScale{"bike/data/power/GearAccelerationScale", 0, 5};
        FloatTweakList<5> leanForwardScale{"bike/data/power/LeanForwardScale", 0, 1};
    } power;

    /// Builds the physics of the first bike again, then goes back to false.
    BoolTweakVariable setUpBike{"bike/data/setupbike", false};
};

inline BikeModelTweaks bikeModel;
