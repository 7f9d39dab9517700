#include "bike/RaceBikeTweaks.h"

RaceBikeTweaks raceBikeTweaks;
