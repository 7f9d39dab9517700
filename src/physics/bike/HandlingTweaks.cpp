#include "physics/bike/HandlingTweaks.h"

HandlingTweaks handlingTweaks;
