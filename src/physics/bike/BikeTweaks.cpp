#include "physics/bike/BikeTweaks.h"

BikeTweaks bikeTweaks;
