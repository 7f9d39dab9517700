#pragma once
// How long a stunt may pause, and what finishing and a new lap bring. What stunts are worth is in
// RaceSettings::stunts.

#include "core/TweakVariables.h"

struct StuntSettings
{
    IntTweakVariable timeBetweenBonus{"arcade/time_between_bonus",
                                      60}; ///< ticks until a paused stunt's points count
    BoolTweakVariable alwaysClean{"arcade/force_always_clean", false};

    /// By finishing place.
    IntTweakVariable finishBonus[9] = {
        {"arcade/position/1st", 50000, 0, 100000}, {"arcade/position/2nd", 30000, 0, 100000},
        {"arcade/position/3rd", 20000, 0, 100000}, {"arcade/position/4th", 10000, 0, 100000},
        {"arcade/position/5th", 5000, 0, 100000},  {"arcade/position/6th", 4000, 0, 100000},
        {"arcade/position/7th", 3000, 0, 100000},  {"arcade/position/8th", 2000, 0, 100000},
        {"arcade/position/9th", 1000, 0, 100000}};
    /// What a lap adds to the time limit, by track: about 140 km/h on circuits and 120 in cities. Lemans and tokyoex,
    /// which are open, leave a beginner time for a fall.
    IntTweakVariable lapSeconds[33] = {{"arcade/phakisa/initial", 108, 0, 240},
                                       {"arcade/jerez/initial", 113, 0, 240},
                                       {"arcade/lemans/initial", 127, 0, 240},
                                       {"arcade/mugello/initial", 133, 0, 240},
                                       {"arcade/catalunya/initial", 120, 0, 240},
                                       {"arcade/assen/initial", 154, 0, 240},
                                       {"arcade/rio/initial", 126, 0, 240},
                                       {"arcade/sachsenring/initial", 93, 0, 240},
                                       {"arcade/donington/initial", 102, 0, 240},
                                       {"arcade/brno/initial", 138, 0, 240},
                                       {"arcade/estoril/initial", 106, 0, 240},
                                       {"arcade/motegi/initial", 122, 0, 240},
                                       {"arcade/qatar/initial", 137, 0, 240},
                                       {"arcade/sepang/initial", 141, 0, 240},
                                       {"arcade/phillip/initial", 113, 0, 240},
                                       {"arcade/valencia/initial", 102, 0, 240},
                                       {"arcade/sheridan/initial", 79, 0, 240},
                                       {"arcade/capegoodhopeex/initial", 136, 0, 240},
                                       {"arcade/barcelonaoneex/initial", 102, 0, 240},
                                       {"arcade/frenchcoastex/initial", 152, 0, 240},
                                       {"arcade/italiancoastex/initial", 146, 0, 240},
                                       {"arcade/barcelonatwoex/initial", 110, 0, 240},
                                       {"arcade/hollandex/initial", 167, 0, 240},
                                       {"arcade/copacobanaex/initial", 125, 0, 240},
                                       {"arcade/autobahnex/initial", 232, 0, 240},
                                       {"arcade/ukex/initial", 158, 0, 240},
                                       {"arcade/pragex/initial", 107, 0, 240},
                                       {"arcade/portugalex/initial", 116, 0, 240},
                                       {"arcade/tokyoex/initial", 136, 0, 240},
                                       {"arcade/qatarex/initial", 184, 0, 240},
                                       {"arcade/sepangex/initial", 140, 0, 240},
                                       {"arcade/australiaex/initial", 240, 0, 240},
                                       {"arcade/sevillaex/initial", 98, 0, 240}};
};
inline StuntSettings stuntSettings;
