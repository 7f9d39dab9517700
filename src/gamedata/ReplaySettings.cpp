#include "gamedata/ReplaySettings.h"

ReplaySettings replaySettings;
