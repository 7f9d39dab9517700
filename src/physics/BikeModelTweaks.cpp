#include "physics/BikeModelTweaks.h"

BikeModelTweaks bikeModel;
