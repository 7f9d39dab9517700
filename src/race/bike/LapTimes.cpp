#include "race/bike/LapTimes.h"

#include "race/Race.h"

void LapTimes::Reset(const RaceBike& /*bike*/, bool /*whole*/)
{
    *this = {};
    bestSplits.fill(none);
}

void LapTimes::Update(RaceBike& /*bike*/) {}
