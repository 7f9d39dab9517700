#include "core/Random.h"

constinit uint64_t globalRandomState = 0; // drawn from before main() by static tables
