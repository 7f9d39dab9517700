// Settings that nothing reads any more. Files and command lines of players may still name them.

#include "core/TweakVariables.h"

static BoolTweakVariable switches[] = {
    {"bike/coll/activate", false},
    {"instance/assert", true},
};

static FloatTweakVariable measures[] = {
    {"bike/airtime/airtime_fade_time", 4, 0, 10},
    {"bike/airtime/airtime_safe_time", 1, 0, 10},
    {"bike/data/coll/height", 0.0f},
    {"bike/data/coll/width", 0.0f},
    {"bike/data/gearbox/clutch/BinDataMax", 1, 0, 1},
    {"bike/data/gearbox/clutch/BinDataMin", 0.1f, 0, 1},
    {"bike/data/jitter/minsideforce", 5, 0, 20},
    {"bike/data/jitter/sideforcemult", -5, -20, 20},
    {"bike/data/jitter/spinscalemult", 0.1f, -1, 1},
    {"bike/data/wheels/FrontReactionScale", 0, 0, 1},
    {"bike/data/wheels/crashfriction", 1, 0, 10},
    {"bike/data/wobble/Freq", 3, 0, 10},
    {"bike/data/wobble/Mag", 0, 0, 5},
    {"bike/enginetemp/AccelModifier", 1, 0, 5},
    {"bike/enginetemp/cold", 10, 0, 100},
    {"bike/enginetemp/decrease2", 0.99995f, 0, 1},
    {"bike/enginetemp/incrate", 0.0133f, 0, 0.1f},
    {"bike/fakerevs/decrate", 150, 0, 15000},
    {"bike/fakerevs/incrate", 500, 0, 15000},
    {"bike/jitter/twist_amount", 10, 0, 10},
    {"bike/jitter/twist_scale", 1, 0, 10},
    {"bike/slipstream/min_speed", 100},
    {"bike/slipstream/speedsens1", 0.0f},
    {"bike/slipstream/speedsens2", 1},
    {"bike/speed_multiplier", 1, 0, 2},
    {"slipstream/factor", 1, 0, 1},
    {"slipstream/length", 1, 0, 2},
    {"slipstream/minwidth", 0.1f, 0, 0.25f},
    {"slipstream/width", 2, 0, 5},
};

static FloatTweakList<20> clutch{"bike/data/gearbox/clutch/BinData", 0, 1};
