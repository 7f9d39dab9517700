// Settings that nothing reads any more. Players' files and command lines may still name them.

#include "core/TweakVariables.h"

static BoolTweakVariable switches[] = {
    {"camera/depth_of_field/always_on", false},
    {"camera/depth_of_field/enabled", true},
    {"camera/depth_of_field/max", false},
    {"skids/debugrenderstate", false},
    {"skids/drawbounding", false},
    {"track/show/seats", true},
};

static IntTweakVariable numbers[] = {
    {"camera/heli/change_mask", 15, 0, 1023},
    {"camera/heli/wobble_gran", 3, 0, 15},
    {"pc/input/report_controller", -1, -1, 4},
    {"skids/initial_age", 600, 0, 4000},
    {"sound/bike/EnableRumble", 1, 0, 1},
    {"sun2/glow/zmode", 0, 0, 3},
};

static FloatTweakVariable measures[] = {
    {"camera/crash/accel_to_up", 0.01f, 0, 2},
    {"camera/crash/front", 0.5f, 0, 1},
    {"camera/crash/target_interp", 0.05f, 0, 1},
    {"camera/crash/up", 0.2f, 0, 1},
    {"camera/crash/up_speed", 0.1f, 0, 1},
    {"camera/debug/free_up_down_speed", 0.15f, 0, 10},
    {"camera/depth_of_field/blurriness", 1, 0, 5},
    {"camera/depth_of_field/minFoV", 0.5f, 0, 2},
    {"camera/depth_of_field/percentage_in_focus", 25, 0, 100},
    {"camera/film_grain/other_acceleration_factor", 50, 0, 100},
    {"camera/heli/wobble_mag", 0.3f, 0, 2},
    {"camera/start/start_grid_increment", 0.01f, 0, 0.05f},
    {"particles/smoke/smoke_num_mul", 0.15f, 0, 2},
    {"particles/smoke/smoke_thresh_2s", 13791, 0, 20000},
    {"particles/smoke/smoke_thresh_4s", 12973, 0, 20000},
    {"sound/bike/cockpit_centervol", 0.4f, 0, 1},
    {"sound/bike/cockpit_threedeevol", 0.95f, 0, 1},
    {"sound/bike/fake_revving/dec_speed", 0.0198f, 0, 0.2f},
    {"sound/bike/fake_revving/inc_speed", 0.0447f, 0, 0.2f},
    {"sound/bike/fake_revving/inc_speed_rand", 0.01f, 0, 0.2f},
    {"sound/bike/fake_revving/max_revs", 0.6272f, 0, 1},
    {"sound/bike/fake_revving/min_vel", 0.02f, 0, 1},
    {"sound/bike/fake_revving/probability_mult", 0.08f, 0, 0.1f},
    {"sound/bike/fake_revving/start_below_rev_level", 0.4f, 0, 1},
    {"sound/bike/normal_centervol", 0.5022f, 0, 1},
    {"sound/bike/normal_threedeevol", 0.905f, 0, 1},
    {"sound/bike/wheel_centervol", 0.3f, 0, 1},
    {"sound/bike/wheel_threedeevol", 0.9f, 0, 1},
    {"watertrail/fade", 0.5621f, 0, 1},
};
