#include "race/LogoWipe.h"

FloatTweakVariable logoWipeSpeed{"overlays/logowipe/speed", 0.02f, 0, 0.1f};
