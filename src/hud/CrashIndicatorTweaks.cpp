#include "hud/CrashIndicatorTweaks.h"

CrashIndicatorTweaks crashIndicatorTweaks;
