#include "view/TrackSettings.h"

static const char* const blendModes[] = {"Opaque", "XLU", "Add",  "Mul",  "Mul2",    "AMul",   "Screen",
                                         "IMul",   "Sub", "Subs", "DSub", "DMulSub", "DAlpha", "NOOP"};
const EnumNames blendModeNames = blendModes;

TrackSettings trackView;
SunSettings sunView;
SunGlareSettings sunGlareView;
SkidSettings skidView;
WaterTrailSettings waterTrailView;
ParticleSettings particleView;
