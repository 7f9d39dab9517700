// Settings that nothing reads any more. Files and command lines of players may still name them.

#include "core/TweakVariables.h"

static BoolTweakVariable switches[] = {
    {"bike/alwayscopycameras", false},
    {"bike/damage/debug", false},
    {"debug/camera", false},
    {"debug/collision", false},
    {"debug/load_tweak_vars", false},
    {"debug/physbike", false},
    {"debug/replay", false},
    {"debugcheat/freecredits", false},
    {"game/max_bikes/limit", false},
    {"game/max_bikes/limit_debug", false},
    {"game/test_settings_mode", false},
    {"game/tutorial_ghost", false},
    {"physics/print_update_physics_profile", false},
    {"replay/frame/debug", false},
    {"replay/targetbestactionbike", false},
    {"rider/celebrations", false},
    {"tutorial/debug", false},
    {"tutorial/ghost/clamp", true},
    {"tutorial/override/finish_race", false},
    {"tutorial/override/ghost", false},
};

static IntTweakVariable numbers[] = {
    {"game/max_bikes/extreme", 10, 1, 10},
    {"game/max_bikes/gp", 16, 1, 20},
    {"game/qualify_ai_control_time", 210},
    {"game/race_end_timeout", 30, 0, 3600},
};

static FloatTweakVariable measures[] = {
    {"ai/catchup/forceaccelmult", 0, 0, 1},
    {"ai/first_bike_slow_down", 1, 1, 10},
    {"ai/overtake/min_diff", 2, -10, 100},
    {"ai/overtake/min_dist", 0.5f, 0, 100},
    {"ai/slow_down", 1, 1, 10},
    {"ai/speed/max", 120, 0, 120},
    {"ai/speed/min", 0, 0, 100},
    {"game/simbase/easy", 0, 0, 1},
    {"game/simbase/hard", 0, 0, 1},
    {"game/simbase/legend", 0, 0, 1},
    {"game/simbase/normal", 0, 0, 1},
    {"game/simbase/off", 0, 0, 1},
    {"rider/friction", 7, 0, 20},
    {"rider/handlebar/x", 0, -1, 1},
    {"rider/handlebar/y", 0, -1, 1},
    {"rider/handlebar/z", 0, -1, 1},
    {"rider/hardness", 0.1f, 0, 1},
    {"tutorial/delay_after_preview_race", 2, 0, 10},
    {"tutorial/message/display_time", 3, 0, 10},
    {"tutorial/message/warning_distance_less_throttle", 3, 0, 10},
    {"tutorial/message/warning_distance_more_throttle", 3, 0, 10},
    {"tutorial/message/warning_stay_on_racing_line", 3, 0, 10},
    {"tutorial/message/warning_stay_on_track", 3, 0, 10},
};

static StringTweakVariable<80> names[] = {
    {"game/bikeset", "bikes_extreme"},
    {"game/first_track_extreme", "tokyoex_2004"},
    {"game/first_track_gp", "lemans_2004"},
};
