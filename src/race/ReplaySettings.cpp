#include "race/ReplaySettings.h"

ReplaySettings replaySettings;
