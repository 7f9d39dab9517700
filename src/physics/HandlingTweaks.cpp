#include "physics/HandlingTweaks.h"

HandlingTweaks handlingTweaks;
