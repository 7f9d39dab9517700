#include "gamedata/CareerSettings.h"

CareerSettings careerSettings;
