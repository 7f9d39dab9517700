#include "race/bike/RaceBikeTweaks.h"

RaceBikeTweaks raceBikeTweaks;
