#pragma once
// How much of something could be seen: bracket a draw with Begin and End,
// and ask for the pixels in a later frame.
//
// Each view has 64 slots, from 64 x view on: 0 to 15 are the sun's, 16 to 31 its glare's, 32 the water's.

#include <cstdint>

constexpr int VisibilityTestCount = 256;

/// Once, after the device has been made.
void CreateVisibilityTests();

void BeginVisibilityQuery(int slot);
void EndVisibilityQuery(int slot);
/// True when a value was stored. Each End gives one result;
/// a card that can't count gives the fall-back at once.
bool GetVisibilityQueryResult(int slot, uint32_t& pixels, uint32_t fallback);
