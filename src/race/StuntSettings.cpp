#include "race/StuntSettings.h"

StuntSettings stuntSettings;
