#include "gamedata/DebugSettings.h"

DebugSettings debugSettings;
