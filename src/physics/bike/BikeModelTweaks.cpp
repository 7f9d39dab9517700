#include "physics/bike/BikeModelTweaks.h"

BikeModelTweaks bikeModel;
