#include "gamedata/RaceRules.h"

#include "gamedata/RaceSettings.h"
#include "gamedata/SettingValues.h"

/// Calls back with each value and its setting.
template <class Rules, class Callback>
static void ForEachRule(Rules& rules, Callback callback)
{
    RaceSettings& race = raceSettings;
    callback(rules.mode, race.mode);
    callback(rules.aiDifficulty, race.aiDifficulty);
    callback(rules.numLaps, race.numLaps);
    callback(rules.noCollisions, race.noCollisions);
    callback(rules.pitLaneStart, race.pitLaneStart);
    callback(rules.aiCatchUp, race.aiCatchUp);
    callback(rules.ghostBike, race.ghostBike);
    callback(rules.storeReplay, race.storeReplay);
    callback(rules.scoring, race.scoring);
    callback(rules.tagMode, race.tagMode);
    callback(rules.raceEnd, race.raceEnd);
    callback(rules.startingGrid, race.phases.startingGrid);
    callback(rules.umbrellaGirls, race.phases.umbrellaGirls);
    callback(rules.spinCamera, race.phases.spinCamera);
    callback(rules.startingLights, race.phases.startingLights);
    callback(rules.messages.leader, race.messages.leader);
    callback(rules.messages.crash, race.messages.crash);
    callback(rules.messages.split, race.messages.split);
    callback(rules.messages.section, race.messages.section);
    callback(rules.messages.fastestLap, race.messages.fastestLap);
    callback(rules.messages.winner, race.messages.winner);
    callback(rules.stunts.wheelie, race.stunts.wheelie);
    callback(rules.stunts.endo, race.stunts.endo);
    callback(rules.stunts.burnout, race.stunts.burnout);
    callback(rules.stunts.overtake, race.stunts.overtake);
    callback(rules.stunts.powerslide, race.stunts.powerslide);
    callback(rules.stunts.jump, race.stunts.jump);
    callback(rules.stunts.kill, race.stunts.kill);
    callback(rules.stunts.cleanSection, race.stunts.cleanSection);
    callback(rules.stunts.cleanSectionAccumulate, race.stunts.cleanSectionAccumulate);
    callback(rules.stunts.finishPosition, race.stunts.finishPosition);
    callback(rules.stunts.timeLimitScale, race.stunts.timeLimitScale);
    callback(rules.timeLimit, race.timeLimit);
    callback(rules.tutorialMode, race.tutorialMode);
    callback(rules.noBackwardRiders, race.noBackwardRiders);
    callback(rules.demoLap, race.phases.demoLap);
    callback(rules.startGridScoringMode, race.startGridScoringMode);
}

RaceRules GetRaceRules()
{
    RaceRules rules;
    ForEachRule(rules, GetSetting());
    return rules;
}

void SetRaceRules(const RaceRules& rules)
{
    ForEachRule(rules, SetSetting());
}
