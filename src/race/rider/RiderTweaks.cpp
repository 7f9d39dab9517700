#include "race/rider/RiderTweaks.h"

RiderTweaks riderTweaks;
