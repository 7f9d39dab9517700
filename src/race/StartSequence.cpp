#include "race/StartSequence.h"

#include "gamedata/RaceSettings.h"
#include "race/Race.h"

void AdvanceStart(Race& race)
{
    race.start.step = StartStep::Lights;
    race.clock = -60 * raceSettings.startSequenceInterval;
}

void UpdateStart(Race& race)
{
    if (race.start.step == StartStep::Lights && race.clock >= 0)
        race.start.step = StartStep::Racing;
}

void SkipToLights(Race& /*race*/) {}

void AdvanceClock(Race& race)
{
    ++race.clock;
}
