#pragma once
// The numbers by which cameras film: the settings "camera/...". Lengths are metres and angles radians; speeds are
// metres a tick, so that 1 is 216 km/h. In a bike's frame x points left, y up and z ahead.

#include "core/TweakVariables.h"

#include <array>

/// One of the three views from behind the bike: "camera/normal/1/..." and so on.
struct ChaseSettings
{
    struct Defaults
    {
        float front, up, targetUp, lean, speedFront, speedUp;
    };
    ChaseSettings(const char* folder, const Defaults& d)
        : front(TweakKey(folder, "pos_front"), d.front, -5, 0),
          up(TweakKey(folder, "pos_up"), d.up, 0, 5),
          targetUp(TweakKey(folder, "target_up"), d.targetUp, 0, 5),
          lean(TweakKey(folder, "lean"), d.lean, 0, 2),
          speedFront(TweakKey(folder, "speed_front"), d.speedFront, -2, 2),
          speedUp(TweakKey(folder, "speed_up"), d.speedUp, -2, 2),
          fov(TweakKey(folder, "fov"), 1.15f, 0.1f, 3.2f),
          leanPosition(TweakKey(folder, "lean_posadjust"), -5, 5),
          leanTarget(TweakKey(folder, "lean_targetadjust"), -5, 5)
    {
    }

    FloatTweakVariable front, up;           ///< of the eye at rest
    FloatTweakVariable targetUp;            ///< of the place looked at
    FloatTweakVariable lean;                ///< share of the bike's lean that the picture has
    FloatTweakVariable speedFront, speedUp; ///< added to `front` and `up`, for each unit of speed
    FloatTweakVariable fov;
    FloatTweakList<20> leanPosition, leanTarget; ///< sideways shift, over the lean from 0 to 90 degrees
};

/// What the views from behind share.
struct ChaseSharedSettings
{
    FloatTweakVariable crashFront{"camera/normal/crash_front", -3, -5, 0};
    FloatTweakVariable crashUp{"camera/normal/crash_up", 0.3f, 0, 5};
    FloatTweakVariable crashTarget{"camera/normal/crash_target", 0.4f, 0, 5};
    FloatTweakVariable crashMoveTicks{"camera/normal/crash_pos_speed", 40, 1, 1000};
    FloatTweakVariable crashHeightTicks{"camera/normal/crash_height_speed", 60, 1, 1000};
    FloatTweakVariable fovMinSpeed{"camera/normal/fovtweak_minspeed", 0.65f, 0, 2};
    FloatTweakVariable fovMultiplier{"camera/normal/fovtweak_multiplier", 0.76f, 0, 10};
    FloatTweakVariable stackedFov{"camera/normal/horiz_split_fov", 0.333f, -1,
                                  1}; ///< subtracted from the field of view
    FloatTweakVariable sideBySideFov{"camera/normal/vert_split_fov", -0.333f, -1, 1};
    FloatTweakVariable quarterFov{"camera/normal/quad_split_fov", 0.2f, -1, 1};
    /// How fast the eye follows sideways: with tyres that grip, and with tyres that slide.
    FloatTweakVariable maxSkidScale{"camera/normal/max_skid_scale", 0.5f, 0, 1};
    FloatTweakVariable minSkidScale{"camera/normal/min_skid_scale", 0.1f, 0, 1};
    FloatTweakVariable lockScale{"camera/normal/lock_amount_scale", 2, 0, 50};
    FloatTweakVariable spinScale{"camera/normal/spin_amount_scale", 20, 0, 50};
    FloatTweakVariable skidSmoothUp{"camera/normal/skid_smooth_up", 0.05f, 0, 1};
    FloatTweakVariable skidSmoothDown{"camera/normal/skid_smooth_down", 0.005f, 0, 1};
    FloatTweakVariable clearance{"camera/coll/smoothing", 0.8f, 0.1f,
                                 1}; ///< the eye stands at this share of the way that must be free
};

struct RearSettings
{
    FloatTweakVariable front{"camera/rear/pos_front", 2, 0, 5};
    FloatTweakVariable up{"camera/rear/pos_up", 0, -2, 5};
    FloatTweakVariable worldUp{"camera/rear/pos_worldup", 2, 0, 5};
    FloatTweakVariable pitch{"camera/rear/look_pitch", -0.4f, -1, 0};
    FloatTweakVariable lean{"camera/rear/lean", 0.4f, 0, 2};
};

/// A view through the rider's eyes: "camera/cockpit/1/..." and "camera/cockpit/2/...".
struct CockpitSettings
{
    struct Defaults
    {
        float y, z, turnX, turnY, damping, clampX, clampY, upness, fov, wheelieShift, wheelieForwards,
            wheelieDamping;
    };
    CockpitSettings(const char* folder, const Defaults& d)
        : x(TweakKey(folder, "x"), 0, -1, 1),
          y(TweakKey(folder, "y"), d.y, -1, 2),
          z(TweakKey(folder, "z"), d.z, -2, 1),
          movesWithRider(TweakKey(folder, "move_with_rider"), true),
          leanY(TweakKey(folder, "lean_y"), -0.05f, -1, 1),
          leanZ(TweakKey(folder, "lean_z"), 0.1f, -1, 1),
          turnX(TweakKey(folder, "turn_x"), d.turnX, -1, 1),
          turnY(TweakKey(folder, "turn_y"), d.turnY, -1, 1),
          damping(TweakKey(folder, "offset_damping"), d.damping, 0, 1),
          clampX(TweakKey(folder, "offset_clamp_x"), d.clampX, 0, 1),
          clampY(TweakKey(folder, "offset_clamp_y"), d.clampY, 0, 1),
          clampZ(TweakKey(folder, "offset_clamp_z"), 1, 0, 1),
          upness(TweakKey(folder, "upness"), d.upness, 0, 1),
          fov(TweakKey(folder, "fov"), d.fov, 0.1f, 3.2f),
          targetUp(TweakKey(folder, "target_up"), 0, -5, 5),
          wheelieShift(TweakKey(folder, "wheelie_shift"), d.wheelieShift, 0, 3),
          wheelieForwards(TweakKey(folder, "wheelie_look_forwards"), d.wheelieForwards, 0, 1),
          wheelieDamping(TweakKey(folder, "wheelie_damping"), d.wheelieDamping, 0, 1)
    {
    }

    FloatTweakVariable x, y, z; ///< of the eye in the bike's frame
    BoolTweakVariable movesWithRider;
    FloatTweakVariable leanY, leanZ; ///< with the rider's weight
    FloatTweakVariable turnX, turnY; ///< with steering and lean
    FloatTweakVariable damping, clampX, clampY, clampZ;
    FloatTweakVariable upness; ///< 1 keeps the horizon level
    FloatTweakVariable fov, targetUp;
    FloatTweakVariable wheelieShift, wheelieForwards, wheelieDamping;
};

struct CockpitSharedSettings
{
    FloatTweakVariable fovMinSpeed{"camera/cockpit/fovtweak_minspeed", 0.8f, 0, 2};
    FloatTweakVariable fovMultiplier{"camera/cockpit/fovtweak_multiplier", 0.6f, 0, 10};
    FloatTweakVariable stackedFov{"camera/cockpit/horiz_split_fov", 0.2f, -1, 1};
    FloatTweakVariable sideBySideFov{"camera/cockpit/vert_split_fov", 0, -1, 1};
};

/// The view of a fall, from the edge of the road.
struct CrashSettings
{
    FloatTweakVariable keptPosition{"camera/crash/vel", 0.95f, 0, 1};
    FloatTweakVariable height{"camera/crash/start_height", 0.1f, 0, 20};
    FloatTweakVariable zoomSize{"camera/crash/zoom_size", 5, 0, 50};
    FloatTweakVariable keptZoom{"camera/crash/zoom_speed", 0.93f, 0, 1};
    IntTweakVariable pointsAhead{"camera/crash/spline_off", 1, -100, 100};
    FloatTweakVariable pull{"camera/crash/accel_damp", 2, 0, 2}; ///< of the look towards what it follows
    FloatTweakVariable gentlePull{"camera/crash/accel_gentle_damp", 0.8f, 0, 2};
    IntTweakVariable riderTicks{"camera/crash/target_switch", 120, 0, 600}; ///< then it looks at the bike
    IntTweakVariable gentleTicks{"camera/crash/gentle_time", 60, 0, 600};
    FloatTweakVariable turnShake{"camera/crash/dir_shake", 0.07f, 0, 5};
    FloatTweakVariable moveShake{"camera/crash/pos_shake", 0.1f, 0, 5};
    IntTweakVariable blur{"camera/crash/blur_amount", 64, 0, 255};
    FloatTweakVariable maxDistance{"camera/crash/max_distance", 100, 0, 100}; ///< squared
    FloatTweakVariable minDistance{"camera/crash/min_distance", 1, 0, 100};
    FloatTweakVariable maxMove{"camera/crash/max_vel", 0.2f, 0, 100};
};

/// The views before the start.
struct GridSettings
{
    IntTweakVariable tweakShot{"camera/brolly/tweak", 0, 0, 4}; ///< shows the shot below in every step
    FloatTweakVariable progress{"camera/brolly/mu", 0, 0, 1};
    IntTweakVariable shot{"camera/brolly/which", 0, 0, 7};
    FloatTweakVariable figuresRate{"camera/start/umbrella_girls_increment", 0.005f, 0, 0.05f};
    FloatTweakVariable spinRate{"camera/start/spin_bike_increment", 0.005f, 0, 0.05f};
    FloatTweakVariable front{"camera/start/front", 7.5f, 0, 10};
    FloatTweakVariable frontWide{"camera/start/front_wide", 6, 0, 10};
    FloatTweakVariable up{"camera/start/up", 2.5f, 0, 10};
    FloatTweakVariable pitch{"camera/start/pitch", 2, 0, 10};
    FloatTweakVariable fov{"camera/start/fov", 0.9f, 0, 2};
};

/// How a camera that doesn't ride along turns towards the bike.
struct SteeringSettings
{
    FloatTweakVariable inertia, force;
};

struct TracksideSettings
{
    IntTweakVariable zoomChangeMask{"camera/track/zoomchangemask", 63, 0,
                                    65535}; ///< the more bits, the rarer
    IntTweakVariable zoomMask{"camera/track/zoommask", 7, 0, 255};
    IntTweakVariable zoomTicks{"camera/track/zoomtime", 500, 0, 1000}; ///< between two changes, at least
    IntTweakVariable minZoomAhead{"camera/track/notrackingminzoom", 2, 0, 255};
    FloatTweakVariable zoomRateAhead{"camera/track/notrackingzoomrate", 0.1f, 0, 1};
    FloatTweakVariable keptMove{"camera/track/notrackingdamping", 0.95f, 0, 1};
    struct
    {
        FloatTweakVariable maxDistanceSquared{"camera/track/shake/maxlengthsq", 50, 0, 100};
        FloatTweakVariable scale{"camera/track/shake/scale", 0.0197f, 0, 0.1f};
        FloatTweakVariable frequency{"camera/track/shake/freq", 1, 0, 100}; ///< radians a tick
    } shake;
    SteeringSettings steering{{"camera/track/inertia", 0.97f, 0, 1}, {"camera/track/force", 0.5f, 0, 1}};
};

struct HelicopterSettings
{
    FloatTweakVariable maxMove{"camera/heli/maxvel", 1, 0, 10};
    FloatTweakVariable zoomRate{"camera/heli/zoomrate", 0.05f, 0, 0.1f};
    IntTweakVariable minZoom{"camera/heli/minzoom", 3, 0, 5};
    FloatTweakVariable smoothness{"camera/heli/smoothness", 0.3f, 0, 1};
    FloatTweakVariable upDamping{"camera/heli/updamping", 10, 1, 1000};
    FloatTweakVariable offTrackRange{"camera/heli/offtrack_sens", 2, 0.5f, 5};
    FloatTweakVariable wobbleStep{"camera/heli/damp1", 0.00005f, 0, 1};
    FloatTweakVariable wobbleSpan{"camera/heli/damp2", 0.01f, 0, 1};
    FloatTweakVariable keptWobble{"camera/heli/damp3", 0.9f, 0, 1};
    SteeringSettings steering{{"camera/heli/inertia", 0.97f, 0, 1}, {"camera/heli/force", 0.5f, 0, 1}};
};

struct WheelSettings
{
    FloatTweakVariable frontY{"camera/wheel/front/y", 0.5f, -1, 2};
    FloatTweakVariable frontZ{"camera/wheel/front/z", 0, -2, 1};
    FloatTweakVariable rearY{"camera/wheel/rear/y", 0.5f, -1, 2};
    FloatTweakVariable rearZ{"camera/wheel/rear/z", -1.5f, -2, 1};
    FloatTweakVariable fov{"camera/wheel/fov", 1.15f, 0.1f, 3};
};

/// For developers.
struct DebugCameraSettings
{
    BoolTweakVariable isFree{"camera/debug/free", false}; ///< the free camera replaces every view
    BoolTweakVariable movesCulling{"camera/debug/free_moves_cull", true};
    BoolTweakVariable movesEffects{"camera/debug/free_moves_effects", true};
    FloatTweakVariable fov{"camera/debug/fov", 1.15f, 0.0001f, 1.8f};
    FloatTweakVariable moveSpeed{"camera/debug/free_translate_speed", 1, 0, 10};
    FloatTweakVariable turnSpeed{"camera/debug/free_rotate_speed", 1, 0, 2};
    FloatTweakVariable roll{"camera/debug/roll", 0, -2, 2}; ///< once, then it is 0 again
    struct
    {
        FloatTweakVariable distance{"camera/debug2/dist", 3, 0.0001f, 1000};
        FloatTweakVariable rotate{"camera/debug2/rotate", 3.14159f, -1000000, 1000000};
        FloatTweakVariable angle{"camera/debug2/angle", -0.5f, -1.56298f, 1.56298f};
        VectorTweakVariable offset{"camera/debug2/offset", 0, 0, 0};
        BoolTweakVariable followsLean{"camera/debug2/lock", false};
    } orbit;
};

struct CameraSettings
{
    FloatTweakVariable bikeFront{"camera/offset/bikefront", -0.7f, -2,
                                 2}; ///< the bike's middle, from its position
    FloatTweakVariable bikeUp{"camera/offset/bikeup", 0.5f, -2, 2};
    FloatTweakVariable aimLead{"camera/offset/bikevel", 0.45f, 0, 10}; ///< ticks

    std::array<ChaseSettings, 3> chase{
        ChaseSettings{"camera/normal/1", {-3.5f, 1.25f, 1.1f, 0.55f, 0.75f, 1}},
        {"camera/normal/2", {-3.5f, 1.25f, 1.1f, 0, 0.5f, 1.25f}},
        {"camera/normal/3", {-4.9f, 2.27f, 1.7f, 0.4f, 1, 0.25f}}};
    ChaseSharedSettings chaseShared;
    RearSettings rear;
    std::array<CockpitSettings, 2> cockpit{
        CockpitSettings{
            "camera/cockpit/1",
            {1.1718f, -0.6037f, -0.5632f, -0.0399f, 0.98f, 0.075f, 0.0632f, 0.5f, 1.25f, 0.7f, 0.6f, 0.8f}},
        {"camera/cockpit/2", {1.15f, -0.6f, 0.05f, -0.01f, 0.9f, 1, 1, 0, 1.35f, 0.6741f, 0.4494f, 0.8972f}}};
    CockpitSharedSettings cockpitShared;
    CrashSettings crash;
    GridSettings grid;
    TracksideSettings trackside;
    HelicopterSettings helicopter;
    WheelSettings wheel;
    DebugCameraSettings debug;

    struct ///< above certain speeds, some of the previous frame stays, and the picture shakes
    {
        FloatTweakVariable blurMinSpeed{"camera/blur_minspeed", 0.75f, 0, 2};
        FloatTweakVariable blurMultiplier{"camera/blur_multiplier", 500, 0, 1500};
        IntTweakVariable blurMax{"camera/blur_max", 200, 0, 255};
        FloatTweakVariable shakeMinSpeed{"camera/shake_minspeed", 0, 0, 2};
        FloatTweakVariable shakeMax{"camera/shake_max", 0.05f, 0, 2};
        FloatTweakVariable chaseShake{"camera/normal_shake", 0, 0, 2};
        FloatTweakVariable cockpitShake{"camera/cockpit_shake", 0, 0, 2};
        FloatTweakVariable wheelShake{"camera/wheel_shake", 0.025f, 0, 2};
    } speed;

    BoolTweakVariable mountsChange{"camera/bikecam/random_switch", false};
    IntTweakVariable mountTicks{"camera/bikecam/switch_time", 120, 0, 3600};

    struct ///< what changes by itself
    {
        BoolTweakVariable bike{"camera/autoswitch/bike", false};
        BoolTweakVariable camera{"camera/autoswitch/camera", false}; ///< as television does
        BoolTweakVariable filter{"camera/autoswitch/filter",
                                 false}; ///< a cut ends the cheats that change the picture
        BoolTweakVariable unlockFilters{"camera/autoswitch/unlock_filters", false};
    } automatic;
};
extern CameraSettings cameraSettings;

/// The least field of view of the cameras beside each track, by its number: "camera/track/min_fov/..." and
/// "camera/tolm/min_fov/...".
FloatTweakVariable& MinTracksideFov(int track);
FloatTweakVariable& MinTolmFov(int track);
/// With every race the second kind begins at 0.4, whatever settings say.
void ResetTolmMinFov();
