#include "sound/Sound.h"

void PlaySound(Sample /*sample*/, float /*volume*/) {}
