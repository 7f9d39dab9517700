#include "bike/RiderTweaks.h"

RiderTweaks riderTweaks;
