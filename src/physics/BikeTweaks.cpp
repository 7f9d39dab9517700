#include "physics/BikeTweaks.h"

BikeTweaks bikeTweaks;
