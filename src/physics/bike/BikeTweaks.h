#pragma once
// How every bike behaves, whatever its model: falls and crashes, wet weather, input aids and the small
// movements of the drawn bike. Read wherever they act, so a change works at once. What tyres do is in
// HandlingTweaks.h.

#include "core/TweakVariables.h"

/// One of the spheres around a bike's body, by which it meets the world. Keys "bike/coll/sphere/N/...", in
/// metres from the bike's reference point.
struct BikeSphereTweaks
{
    BikeSphereTweaks(const char* folder, float x, float y, float z, float radius)
        : x(TweakKey(folder, "x"), x, -2, 2),
          y(TweakKey(folder, "y"), y, -2, 2),
          z(TweakKey(folder, "z"), z, -2, 2),
          radius(TweakKey(folder, "r"), radius, 0, 2)
    {
    }
    FloatTweakVariable x, y, z, radius;
};

struct BikeTweaks
{
    /// A fallen bike sliding over the ground.
    struct
    {
        FloatTweakVariable angularDamping{"bike/crash/angmom_damping", 0.97f, 0, 1};
        FloatTweakVariable angularMax{"bike/crash/angmom_max", 1.5f};
        FloatTweakVariable tumble{"bike/crash/tumble", -0.44f, -10, 10};
        FloatTweakVariable drag{"bike/crash/drag", 3, 0, 100};
        FloatTweakVariable dragMax{"bike/crash/drag_max", 100, 0, 1000};
        FloatTweakVariable upForce{"bike/crash/upforce", 0.0f};
        FloatTweakVariable upForceMax{"bike/crash/upforcemax", 1};
        FloatTweakVariable hitOffsetScale{"bike/crash/collposscale", 1, 0, 1};
        FloatTweakVariable hitScale{"bike/crash/collmagscale", 1, 0, 1};
        FloatTweakVariable maxVel{"bike/crash/maxvel", 1000};
        FloatTweakVariable extraDrag{"bike/crash/extradrag", 100};
    } crash;

    /// A bike too slow for its lean, in degrees.
    struct
    {
        FloatTweakVariable dropRate{"bike/fall/droprate", 20, -50, 50};
        FloatTweakVariable steerRecover{"bike/fall/steerrecover", 50, 0, 100};
        FloatTweakVariable stopAngle{"bike/fall/stopangle", 20, 0, 90};
        FloatTweakVariable crashAngle{"bike/fall/crashangle", 50, 0, 90};
    } fall;

    /// The player's simulation settings.
    struct
    {
        FloatTweakVariable handlingEffect{"bike/sim/handling_effect", 0.3f, 0, 1};
        FloatTweakVariable offroadEffect{"bike/sim/offroad_effect", 0.5f, 0, 1};
        FloatTweakVariable offroadMinFriction{"bike/sim/offroad_min_friction", 0.2f, 0, 1};
    } sim;

    /// Wet weather; a "sim" value holds at full simulation. A bike keeps the first four from its set-up on.
    struct
    {
        FloatTweakVariable friction{"bike/rainy/friction_factor", 0.9f, 0, 1};
        FloatTweakVariable simFriction{"bike/rainy/sim_friction_factor", 0.8f, 0, 1};
        FloatTweakVariable powerslide{"bike/rainy/powerslide_factor", 1.2f, 0, 10};
        FloatTweakVariable simPowerslide{"bike/rainy/sim_powerslide_factor", 1.3f, 0, 10};
        FloatTweakVariable overRevMag{"bike/rainy/overrev/mag", 0.8f, 0, 10};
        FloatTweakVariable overRevFriction{"bike/rainy/overrev/friction", 0.4f, 0, 10};
        FloatTweakVariable overRevRiderPos{"bike/rainy/overrev/riderpos", 0.4f, 0, 10};
        FloatTweakVariable simOverRevMag{"bike/rainy/overrev/sim_mag", 0.875f, 0, 10};
        FloatTweakVariable simOverRevFriction{"bike/rainy/overrev/sim_friction", 0.7f, 0, 10};
        FloatTweakVariable simOverRevRiderPos{"bike/rainy/overrev/sim_riderpos", 0.6f, 0, 10};
    } rain;

    /// A change of gear at a good moment, and what it earns.
    struct
    {
        FloatTweakVariable boost{"bike/goodshift/goodshift_boost", 6, 0, 10};
        FloatTweakVariable below{"bike/gearbox/goodShiftMinRange", 6000, 0, 10000}; ///< rpm
        FloatTweakVariable above{"bike/gearbox/goodShiftMaxRange", 6000, 0, 10000}; ///< rpm
    } goodShift;

    struct
    {
        FloatTweakVariable brakeForce{"bike/reverse/brakeforce", 5, 0, 100};
        FloatTweakVariable turnForce{"bike/reverse/turnforce", 25, 0, 100};
    } reverse;

    FloatTweakVariable donutMaxSpeed{"bike/donut/maxspeed", 20, 0, 100};
    FloatTweakVariable simulatedCornerDrag{"bike/cornerdrag/simulate", 0, 0,
                                           1}; ///< above 0.1: as if the bike leaned this much

    /// How far the combined brake may be pulled before it locks the wheels.
    struct
    {
        FloatTweakVariable level{"bike/lock/combined/level", 0.97f, 0, 10};
        FloatTweakVariable grace{"bike/lock/combined/grace", 0.01f, 0, 10};
        FloatTweakVariable front{"bike/lock/combined/front_factor", 0.2f, 0, 10};
        FloatTweakVariable back{"bike/lock/combined/back_factor", 0.5f, 0, 10};
    } combinedLock;

    /// Limits of the game modes, on top of what a model can do.
    struct
    {
        FloatTweakVariable topSpeed{"bike/cap/top_speed", 300, 200, 300}; ///< km/h
        FloatTweakVariable acceleration{"bike/cap/accel", 1, 0, 1};
        FloatTweakVariable cornering{"bike/cap/cornering", 1, 0, 1};
        FloatTweakVariable braking{"bike/cap/braking", 1, 0, 1};
    } cap;

    /// What the choice of rake and trail does to lean limits and stability.
    struct
    {
        FloatTweakVariable crashAngleMin{"bike/wheelbase/crashanglemult/min", 1, 0, 2};
        FloatTweakVariable crashAngleMax{"bike/wheelbase/crashanglemult/max", 1, 0, 2};
        FloatTweakVariable leanDampingMin{"bike/wheelbase/leanratedampingmult/min", 0.9f, 0, 2};
        FloatTweakVariable leanDampingMed{"bike/wheelbase/leanratedampingmult/med", 1, 0, 2};
        FloatTweakVariable leanDampingMax{"bike/wheelbase/leanratedampingmult/max", 1.1f, 0, 2};
    } rakeTrail;

    struct
    {
        FloatTweakVariable decrease{"bike/enginetemp/decrease", 0.99998f, 0, 1};
        FloatTweakVariable minRevs{"bike/enginetemp/minrevs", 6000, 0, 20000};
        FloatTweakVariable min{"bike/enginetemp/min", 0, 0, 100};
        FloatTweakVariable critical{"bike/enginetemp/critical", 50, 0, 100};
        FloatTweakVariable max{"bike/enginetemp/max", 60, 0, 100};
    } engineTemperature;

    /// What a rider's input passes through.
    struct
    {
        IntTweakVariable tractionRate{"bike/traction_control/rate", 19, 0, 255};
        IntTweakVariable tractionReturn{"bike/traction_control/return", 255, 0, 255};
        IntTweakVariable tractionMin{"bike/traction_control/min", 255, 0, 255};
        FloatTweakVariable pitLaneLimit{"bike/pitlane_speed_limit", 60.5f, 0, 100}; ///< mph
        FloatTweakVariable limiterRange{"bike/pitlane_speed_limit_sens", 0.5f, 0, 1};
        FloatTweakVariable slowDownSpeed{"bike/default_slowdown_topspeed", 30, 0, 300}; ///< km/h
        BoolTweakVariable autoLean{"bike/auto_lean_based_on_acceleration", false};
    } input;

    /// The bike trembling after a knock.
    struct
    {
        FloatTweakVariable amount{"bike/jitter/coll_amount", 0.1f};
        FloatTweakVariable max{"bike/jitter/coll_max", 1};
        FloatTweakVariable fadeout{"bike/jitter/fadeout", 1, 0, 1};
        FloatTweakVariable decrement{"bike/jitter/decrement", 0.01f, 0, 1};
        FloatTweakVariable frequency{"bike/jitter/freq", 10, 0, 20};
        FloatTweakVariable yaw{"bike/jitter/mag", 0.8f, -10, 10};
        FloatTweakVariable roll{"bike/jitter/roll", 0.3f, -10, 10};
    } jitter;

    /// How the drawn bike moves apart from its body.
    struct
    {
        FloatTweakVariable pitch{"bike/suspense/mag", -0.7f, -5, 5};
        FloatTweakVariable pitchDamping{"bike/suspense/damping", 0.9f, 0, 1};
        FloatTweakVariable wobble{"bike/yaw/mag", 0.004f, 0, 0.05f};
        FloatTweakVariable wobbleFrequency{"bike/yaw/freq", 1.5f, 0, 5};
        FloatTweakVariable yawDamping{"bike/yaw/damping", 0.9f, 0, 1};
        FloatTweakVariable rollDamping{"bike/roll/damping", 0.9f, 0, 1};
    } pose;

    struct
    {
        /// Metres a tick to miles per hour.
        FloatTweakVariable scale{"bike/phys/metre_per_frame_scaler", 134.2f, 0, 999};
        BoolTweakVariable exact{"bike/dont_fudge_speedo", true};
        FloatTweakVariable idleRevs{"bike/fakerevs/min", 6000, 0, 15000};
        FloatTweakVariable blipRevs{"bike/fakerevs/max", 14000, 0, 15000};
    } instruments;

    /// By how much a wheel's push follows the slope ahead of it.
    struct
    {
        FloatTweakVariable speedMin{"bike/tweaknormal/forward/speed_min", 5, 0, 100};
        FloatTweakVariable speedRate{"bike/tweaknormal/forward/speed_rate", 5, 0, 100};
        FloatTweakVariable max{"bike/tweaknormal/forward/terp_max", 0.5f, 0, 1};
    } slope;

    IntTweakVariable sphereCount{"bike/coll/num_spheres", 6, 0, 10};
    BikeSphereTweaks sphere[10] = {
        {"bike/coll/sphere/0", 0, 0.41f, -0.4848f, 0.15f},
        {"bike/coll/sphere/1", 0, 0.7273f, -1.0909f, 0.2121f},
        {"bike/coll/sphere/2", 0, 0.6667f, -0.6061f, 0.2424f},
        {"bike/coll/sphere/3", 0, 0.7879f, -0.1818f, 0.2424f},
        {"bike/coll/sphere/4", 0, 0.4242f, -0.9091f, 0.15f},
        {"bike/coll/sphere/5", 0, 0.9091f, -1.4545f, 0.1818f},
        {"bike/coll/sphere/6", 0, 0, 0, 0},
        {"bike/coll/sphere/7", 0, 0, 0, 0},
        {"bike/coll/sphere/8", 0, 0, 0, 0},
        {"bike/coll/sphere/9", 0, 0, 0, 0},
    };

    /// Replaces the skills of every rider, in percent.
    struct
    {
        BoolTweakVariable active{"debug/override_attributes", false};
        FloatTweakVariable cornering{"debug/override_cornering", 0, 0, 100};
        FloatTweakVariable braking{"debug/override_braking", 0, 0, 100};
        FloatTweakVariable throttle{"debug/override_throttle", 0, 0, 100};
        FloatTweakVariable transmission{"debug/override_transmission", 0, 0, 100};
    } skillOverride;
};

inline BikeTweaks bikeTweaks;
