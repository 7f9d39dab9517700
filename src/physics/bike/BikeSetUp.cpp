// From settings to handling: a bike copies the numbers of its model, and its rider's skills and the machine set-up
// change them.

#include "core/SettingsLines.h"
#include "physics/Physics.h"
#include "physics/RaceConditions.h"
#include "physics/bike/BikeMaths.h"
#include "physics/bike/BikeModelTweaks.h"
#include "physics/bike/BikeOwner.h"
#include "physics/bike/BikeTweaks.h"
#include "physics/bike/GPBike.h"

#include <algorithm>

/// A curve over [0, range]. An empty list leaves the curve as it is.
static void SetCurve(cBinCurve1D& curve, const FloatTweakListWorker& list, float range = 1, float scale = 1)
{
    curve.Set(list.Values(), range, scale);
}

/// Fills a list that no file has set, as a settings line would.
static void SetDefault(FloatTweakListWorker& list, const char* text)
{
    if (list.Count() == 0)
        ApplyTweakText(list, text, false);
}

static void SetUpBody(GPBike& bike)
{
    const auto& model = bikeModel.body;
    const auto damping = [](const VectorTweakVariable& v)
    {
        constexpr float strongest = 60; // per second; more would throw the bike back and forth
        return Vector3{std::clamp(v.x, 0.0f, strongest), std::clamp(v.y, 0.0f, strongest),
                       std::clamp(v.z, 0.0f, strongest)};
    };
    const float mass = std::max(float(model.mass), 0.01f); // a bike without mass could not be moved
    const Vector3 size{std::max(float(model.width), 0.1f), std::max(float(model.height), 0.1f),
                       std::max(float(model.length), 0.1f)};
    bike.SetMassProperties({.mass = mass,
                            .inertia = BoxInertia(mass, size),
                            .linearDamping = damping(model.resistance),
                            .angularDamping = damping(model.angResistance),
                            .contactFriction = model.friction,
                            .contactRestitution = model.hardness,
                            .contactMergeDistance = model.closeCollision,
                            .minSupportContacts = model.minDeactivateCollisions,
                            .restDelay = model.deactivateTime});

    BikeHandling& to = bike.handling;
    for (float* height : {&to.frontForcePoint, &to.backForcePoint, &to.riderForcePoint, &to.floorForcePoint})
        *height -= to.centreY; // settings measure from the ground
}

/// Boosts of gears 1 to 6. Five values or fewer say only what the highest gear gets.
static std::array<float, 6> GearBoosts(const FloatTweakListWorker& list)
{
    std::array<float, 6> boosts{1, 1, 1, 1, 1, 1};
    if (list.Count() >= 6)
        std::copy_n(list.Values().begin(), 6, boosts.begin());
    else if (list.Count() > 0)
        boosts[5] = list[0];
    return boosts;
}

static void SetUpEngine(GPBike& bike)
{
    const auto& engine = bikeModel.engine;
    BikeHandling& to = bike.handling;
    const float torque = bikeModel.attributes.torqueMax * engine.torqueMax + engine.torqueExtra;
    to.maxRevs = std::max(to.maxRevs, 1.0f);
    SetCurve(bike.torqueCurve, engine.torque, to.maxRevs, torque);
    bike.minRevs = engine.minRevs;
    bike.revRate = engine.revRate;
    bike.engineFriction = engine.friction;

    to.torqueBoost = GearBoosts(engine.torqueBoost);
    to.torqueBoostTopSpeed = GearBoosts(engine.torqueBoostTopSpeed);
}

/// The factor on every gear, from the model or from the player's choice of 1 to 50.
static float FinalDrive(const BikeEntry& entry, float topSpeed)
{
    const auto& model = bikeModel.gearbox;
    const float choice = entry.gearRatioMultiplier;
    float factor = model.ratioMultiplier;
    if (choice > 0)
        factor = (entry.extremeModel ? 75.0f : 60.0f) * 0.04f * (51 - choice);
    else if (choice < 0)
        factor *= 300 / topSpeed;
    return model.ratioMultiplierExtra * factor;
}

static void SetUpGearbox(GPBike& bike)
{
    const auto& model = bikeModel.gearbox;
    const BikeEntry& entry = bike.owner.entry;
    const bool ownRatios = entry.gearRatioMultiplier > 0;

    std::array<GearEntry, Gearbox::maxGears> gears;
    const int count = std::clamp<int>(model.gearCount, 1, Gearbox::maxGears);
    for (int i = 0; i < count; ++i)
    {
        const float chosen =
            ownRatios && i >= 1 && i < int(entry.gearRatios.size()) ? entry.gearRatios[i] : 0;
        gears[i].ratio = chosen > 0 ? 1 / chosen : model.ratio[i];
        gears[i].downShiftRpm = model.downShiftRpm[i];
        gears[i].upShiftRpm = model.upShiftRpm[i];
        gears[i].upShiftRpmMin = model.upShiftRpmMin.Count() ? model.upShiftRpmMin[i] : gears[i].upShiftRpm;
    }
    Gearbox& gearbox = bike.gearbox;
    gearbox.SetGears({gears.data(), size_t(count)});
    gearbox.finalDrive = FinalDrive(entry, bike.handling.topSpeed);
    gearbox.shiftTime = bikeModel.attributes.changeTime * model.changeTime;
    if (entry.IsComputer() && raceConditions.legendaryRiders)
        gearbox.shiftTime = 0;
    gearbox.windowBelow = bikeTweaks.goodShift.below;
    gearbox.windowAbove = bikeTweaks.goodShift.above;
}

static void SetUpWheels(GPBike& bike)
{
    // All bikes stand on the same wheels, whatever their files say.
    const auto fix = [](WheelModelTweaks& wheel, float radius, float width, const char* offset)
    {
        wheel.radius.SetClamped(radius);
        wheel.width.SetClamped(width);
        ApplyTweakText(wheel.offset, offset, false);
    };
    fix(bikeModel.wheel[0], 0.23f, 0.067f, "( 0, 0.297, 0 )");
    fix(bikeModel.wheel[1], 0.21f, 0.104f, "( 0, 0.314, -1.43 )");

    const BikeEntry& entry = bike.owner.entry;
    for (int i = 0; i < 2; ++i)
    {
        const WheelModelTweaks& from = bikeModel.wheel[i];
        const SuspensionRangeTweaks& ends = bikeModel.setup.suspension[i];
        const float setting = i == 0 ? entry.suspensionFront : entry.suspensionRear;
        GPBikeWheel& wheel = bike.wheels[i];
        wheel.offset = {from.offset.x, from.offset.y - bike.handling.centreY,
                        from.offset.z - bike.handling.centreZ};
        wheel.axis = Vec3Normalise({from.axis.x, from.axis.y, from.axis.z});
        if (!(Dot(wheel.axis, wheel.axis) > 0.9f))
            wheel.axis = {0, 1, 0};
        wheel.mass = std::max(float(from.mass), 0.001f);
        wheel.radius = std::max(from.radius + from.width, 0.01f);
        wheel.width = std::max(float(from.width), 0.01f);
        wheel.stiffness = ThreePoint(ends.minStiffness, from.stiffness, ends.maxStiffness, setting);
        wheel.damping = ThreePoint(ends.minDamping, from.damping, ends.maxDamping, setting);
        wheel.minPos = from.minPos;
        wheel.maxPos = std::max(from.maxPos, from.minPos);
        wheel.maxVel = from.maxVel;
        wheel.spinRate = from.spinRate;
        wheel.lockRate = from.lockRate;
        wheel.Reset();
    }
    // Both struts carry their share of the weight; the pose takes what they give on average.
    const float front = bike.wheels[0].offset.z, rear = bike.wheels[1].offset.z, base = front - rear;
    const float load = bike.mass * -gravity.y;
    const float frontSag = Ratio(load * -rear, base * bike.wheels[0].stiffness);
    const float rearSag = Ratio(load * front, base * bike.wheels[1].stiffness);
    bike.handling.sag = std::clamp((frontSag + rearSag) / 2, 0.0f, 0.1f);
    bike.handling.wheelbase *= bikeModel.setup.wheelbase.At(entry.rakeTrail);
}

static void SetUpLean(GPBike& bike)
{
    BikeHandling& to = bike.handling;
    const float rakeTrail = bike.owner.entry.rakeTrail;

    const auto& angle = bikeModel.leanAngle;
    const auto& effect = bikeTweaks.rakeTrail;
    const float crashScale =
        1 + (rakeTrail >= 0 ? effect.crashAngleMax - 1 : 1 - effect.crashAngleMin) * rakeTrail;
    SetCurve(to.leanAngleCurve, angle.curve, angle.velMax, to.leanAngleMax);
    SetCurve(to.crashLeanAngleCurve, angle.crashCurve, angle.velMax, crashScale);
    SetCurve(to.leanBrakeScaleCurve, angle.brakeScale, angle.brakeScaleVelMax);
    SetCurve(to.leanAccScaleCurve, angle.accScale, angle.accScaleVelMax);

    auto& rate = bikeModel.leanRate;
    SetDefault(rate.angleScale, "1");
    SetDefault(rate.angleDiff, "0 90");
    const float torque = rate.torqueMax * bikeModel.attributes.leanTorqueMax;
    SetCurve(to.leanRateCurve, rate.curve, rate.velMax, torque);
    SetCurve(to.leanRateUpCurve, rate.upCurve.Count() ? rate.upCurve : rate.curve, rate.velMax, torque);
    SetCurve(to.leanRateAngleScaleCurve, rate.angleScale, 90);
    SetCurve(to.leanRateAngleDiffCurve, rate.angleDiff, 90);
    to.leanRateDamping *=
        ThreePoint(effect.leanDampingMin, effect.leanDampingMed, effect.leanDampingMax, rakeTrail);

    const auto& turn = bikeModel.turnForce;
    const auto& skill = bikeModel.attributes;
    SetCurve(to.turnForceCurve, turn.curve, turn.velMax);
    SetCurve(to.turnForceAngleScaleCurve, turn.angleScale, to.leanAngleMax);
    to.turnForceMax *= skill.turnForceMax;
    to.turnForceDragMax *= skill.turnForceDragMax;
    to.turnForceNoAccScale *= skill.turnForceNoAccScale;
}

static void SetUpTyres(GPBike& bike)
{
    const BikeEntry& entry = bike.owner.entry;
    const float front = entry.tyresFront, back = entry.tyresRear;
    const auto& setup = bikeModel.setup;
    const float shortTrail = std::min(entry.rakeTrail, 0.0f);

    BikeHandling& to = bike.handling;
    to.frontSlideForceMax *= setup.frontSlideForceMax.At(front);
    to.backSlideForceMax *= setup.backSlideForceMax.At(back);
    const ThreePointTweak& drive = entry.wetWeather ? setup.wetBackDriveForceMax : setup.dryBackDriveForceMax;
    to.backDriveForceMax *= drive.At(back);
    if (to.backBrakeForceMax <= 0)
        to.backBrakeForceMax = to.backDriveForceMax;
    if (to.frontBrakeForceMax <= 0)
        to.frontBrakeForceMax = to.frontDriveForceMax;
    const float drag = std::trunc((back + front) * 0.5f);
    to.tyreDrag = setup.tyreDrag.At(drag);

    to.spinSlideScale = to.spinSlideScale * setup.spinSlideScale.At(back) - 0.3f * shortTrail;
    to.frontLockSlideScale *= setup.frontLockSlideScale.At(front);
    to.backLockSlideScale = to.backLockSlideScale * setup.backLockSlideScale.At(back) - 0.3f * shortTrail;
    if (entry.wetWeather)
    {
        const auto& rain = bikeTweaks.rain;
        to.weatherGrip = Lerp(rain.friction, rain.simFriction, entry.handling);
        to.powerslideMagnitude *= Lerp(rain.powerslide, rain.simPowerslide, entry.handling);
    }
}

static void SetUpBrakes(GPBike& bike)
{
    const BikeEntry& entry = bike.owner.entry;
    BikeHandling& to = bike.handling;
    for (int i = 0; i < 2; ++i)
    {
        const BrakeModelTweaks& model = bikeModel.brake[i];
        const float force = bikeModel.attributes.brakeForce[i] * model.force *
                            bikeModel.setup.brakeForce[i].At(i == 0 ? entry.tyresFront : entry.tyresRear);
        constexpr float even[] = {1, 1, 1};
        (i == 0 ? to.frontBrakeCurve : to.backBrakeCurve).Set(even, model.minVel, model.maxVel, force);
        SetCurve(i == 0 ? to.frontLockCurve : to.backLockCurve, model.binData, model.maxVel);
    }
}

static void SetUpRider(BikeHandling& to)
{
    const auto& input = bikeModel.input;
    SetCurve(to.accelerationInputCurve, input.acceleration);
    SetCurve(to.brakeInputCurve, input.brake);
    SetCurve(to.frontBrakeInputCurve, input.frontBrake);
    SetCurve(to.backBrakeInputCurve, input.backBrake);
    SetCurve(to.steerInputCurve, input.steer);
    SetCurve(to.riderInputCurve, input.rider);
}

static void SetUpStunts(BikeHandling& to)
{
    constexpr float gearScale[] = {2, 1.717f, 1.511f, 1.332f, 1.177f, 1.156f, 0, 0, 0, 0};
    constexpr float forwardScale[] = {0.302f, 0.377f, 0.511f, 0.707f, 1};
    const auto& power = bikeModel.power;
    to.gearAccelerationScaleCurve.Set(gearScale, 1, 1);
    SetCurve(to.gearAccelerationScaleCurve, power.gearAccelerationScale);
    to.leanForwardScaleCurve.Set(forwardScale, 1, 1);
    SetCurve(to.leanForwardScaleCurve, power.leanForwardScale);

    const auto& weight = bikeModel.riderPos;
    for (int gear = 0; gear < int(to.backTiltModifierByGear.size()); ++gear)
        to.backTiltModifierByGear[gear] = weight.backTiltModifierCurve[gear] * weight.backTiltModifier;
    to.wheelieAutoTorqueDamping = std::min(to.wheelieAutoTorqueDamping, 1.0f);
    to.actualAccSmoothing = std::min(to.actualAccSmoothing, 1.0f);
}

static void SetUpCrashes(GPBike& bike)
{
    BikeHandling& to = bike.handling;
    // The first steps towards true-to-life collisions count most.
    const float rest = 1 - bike.owner.entry.collision;
    const float c = 1 - rest * rest;
    to.worldHitScale = 0.25f * c + 0.75f;
    to.bikeHitScale = 0.25f * c + 0.5f;
    to.objectHitScale = c;
    to.bikeHitOffsetScale = std::max(1.5f * c - 1, 0.0f);
}

static void SetUpCaps(GPBike& bike)
{
    const BikeEntry& entry = bike.owner.entry;
    const auto& cap = bikeTweaks.cap;
    BikeHandling& to = bike.handling;
    const float hardness = std::trunc(entry.tyresRear + entry.tyresFront) + 2;
    to.topSpeed = std::max(cap.topSpeed * (1 + 0.025f * hardness), 1.0f);
    to.capAccel = cap.acceleration;
    to.capCornering = cap.cornering;
    to.capBraking = cap.braking;
}

void SetUpBikePhysics(GPBike& bike)
{
    bike.handling = bikeModel.handling;
    bike.handling.appliesHumanAssists = !bike.owner.entry.IsComputer();
    SetUpCaps(bike);
    SetUpBody(bike);
    SetUpEngine(bike);
    SetUpGearbox(bike);
    SetUpWheels(bike);
    SetUpLean(bike);
    SetUpTyres(bike);
    SetUpBrakes(bike);
    SetUpRider(bike.handling);
    SetUpStunts(bike.handling);
    SetUpCrashes(bike);
}
