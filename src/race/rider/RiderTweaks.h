#pragma once
// What a rider does on the bike, in a fall and on the way back: speeds and angles at which one movement takes
// over from another.

#include "core/TweakVariables.h"

struct RiderTweaks
{
    // Falling and getting up, in metres a tick

    FloatTweakVariable tumbleSpeed{"rider/tumble_vel", 0.3f, 0, 2};
    FloatTweakVariable recoverSpeed{"rider/recover_vel", 0.1f, 0, 2};
    FloatTweakVariable slowReboundSpeed{"rider/slowrebound_vel", 0.2f, 0, 2};
    IntTweakVariable ownBikeCollideTime{"rider/own_bike_collide_time", 60, 0, 600}; ///< ticks
    IntTweakVariable maxCollisionRepeat{"rider/max_collision_repeat", 120, 0, 600}; ///< ticks
    FloatTweakVariable highsideThreshold{"rider/highside_thresh", 6, 0, 30};
    FloatTweakVariable slowEndoThreshold{"rider/endoslow_thresh", 0.5f, 0, 5};
    FloatTweakVariable slowWheelieThreshold{"rider/wheelieslow_thresh", 0.5f, 0, 5};
    BoolTweakVariable pauseOnCrash{"rider/pause_on_crash", false};

    // Riding

    FloatTweakVariable startSpeed{"rider/start_vel", 0.02f, 0, 10};
    FloatTweakVariable stopSpeed{"rider/stop_vel", 0.02f, 0, 10};
    FloatTweakVariable acceleration{"rider/accel", 0.01f, 0, 1};
    FloatTweakVariable maxGentleSpeed{"rider/max_gentle_speed", 150, 0, 300};
    FloatTweakVariable maxDonutSpeedSquared{"rider/max_donut_vel", 235, 0, 500};
    FloatTweakVariable tiltMin{"rider/tilt/min", -1, -1, 1};
    FloatTweakVariable tiltMax{"rider/tilt/max", 1, -1, 1};

    /// The foot that changes gear.
    struct
    {
        FloatTweakVariable step{"rider/gearchange_step", -0.1f, -1, 1};
        FloatTweakVariable start{"rider/gearchange_start", 4, -5, 5};
        FloatTweakVariable end{"rider/gearchange_end", 3, -5, 5};
    } gearChange;

    /// How close to a crash a rider must come to flinch: the body's crash-risk gauges.
    struct
    {
        FloatTweakVariable collisionSoft{"rider/fakecrash/collision_soft", 0.02f, 0, 0.1f};
        FloatTweakVariable collisionGentle{"rider/fakecrash/collision_gentle", 0.07f, 0, 0.1f};
        FloatTweakVariable collisionMedium{"rider/fakecrash/collision_medium", 0.09f, 0, 0.1f};
        FloatTweakVariable collisionHard{"rider/fakecrash/collision_hard", 0.1f, 0, 0.1f};
        FloatTweakVariable steerGentle{"rider/fakecrash/steer_gentle", 2, 0, 4};
        FloatTweakVariable steerHard{"rider/fakecrash/steer_hard", 2.2f, 0, 4};
        FloatTweakVariable slideGentle{"rider/fakecrash/slide_gentle", 0.7f, 0, 1};
        FloatTweakVariable slideHard{"rider/fakecrash/slide_hard", 0.2f, 0, 1};
        FloatTweakVariable leanGentle{"rider/fakecrash/lean_gentle", 1.9f, 0, 3};
        FloatTweakVariable leanHard{"rider/fakecrash/lean_hard", 2, 0, 3};
    } fakeCrash;

    // Looking back, and the ride after the finish

    FloatTweakVariable lookBackDistanceSquared{"rider/look_back_dist", 20, 0, 500};
    IntTweakVariable lookBackInterval{"rider/max_betwen_look_back", 3200, 0, 100000}; ///< ticks, at most
    IntTweakVariable lookBackTime{"rider/max_look_back_time", 100, 0, 6000};          ///< ticks, at most
    FloatTweakVariable endRaceMaxCurvature{"rider/end_race_max_curvature", 0.2f, 0, 1};
    IntTweakVariable endRaceLookAhead{"rider/end_race_look_ahead", 30, 0, 5000}; ///< spline points
};

inline RiderTweaks riderTweaks;
