// Settings that nothing reads any more. Players' files and command lines may still name them.

#include "core/TweakVariables.h"

static BoolTweakVariable switches[] = {
    {"debug/dxmesh", false},
    {"display/ai/obstacles", false},
    {"display/ai/path_taken", false},
    {"display/ai/target_pos", false},
    {"display/bike/draw/cofm", false},
    {"display/bike/draw/collskin", false},
    {"display/bloom/always_on", false},
    {"display/bloom/skip_true_bloom", false},
    {"display/detail_blur/mip_fade", true},
    {"display/detail_blur/mipcolor", false},
    {"display/race_positions", false},
    {"display/rider/debug", false},
    {"display/rider/debug_collision", false},
    {"display/shadow/dest_alpha", false},
    {"display/spline/draw", false},
    {"display/spline/draw_racing_line", false},
    {"display/spline/draw_track_edges", false},
    {"display/water_reflection/print_vis", false},
    {"dx/broken_specular", false},
    {"dx/lockable_backbuffer", false},
    {"dx/no_maxmiplevel", false},
    {"dx/no_z_masks", false},
    {"dx/pshader_assert", false},
    {"dx/refrast", false},
    {"lod/debug", false},
};

static IntTweakVariable numbers[] = {
    {"display/bloom/skip_compose_frames", 2, 1, 20},
};

static FloatTweakVariable measures[] = {
    {"display/detail_blur/color_bias", 10, -100, 100},
    {"display/detail_blur/mip_color_bias", 10, -100, 100},
    {"display/livery/logo/scale", 0.6f, 0, 1},
    {"display/livery/logo/x", 0.7f, 0, 1},
    {"display/livery/logo/y", 0.37f, 0, 1},
    {"display/reflection/ang_scale", 1, 0, 2},
    {"display/reflection/height_scale", 0.8f, 0, 2},
    {"display/reflection/pitch_base", 1.2f, 0, 2},
    {"display/reflection/pitch_scale", 1, 0, 2},
    {"display/reflection/rvoffset", 0, 0, 2},
    {"display/rider/big_lean", 0.2f, 0, 1},
    {"display/rider/no_lean", 0.01f, 0, 1},
};
