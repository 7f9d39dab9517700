#pragma once
// The race settings that each kind of race chooses for itself, as values. This is their only list: it is used to
// reset them to what the settings files say before the next race, and to keep them in replays.

#include "gamedata/Enumerations.h"

/// As replays store them.
struct StoredRaceRules
{
    GameMode mode{};
    AIDifficulty aiDifficulty{};
    int32_t numLaps = 0;
    uint8_t noCollisions = 0, pitLaneStart = 0, aiCatchUp = 0, ghostBike = 0, storeReplay = 0;
    uint8_t spare[3] = {};
    Scoring scoring{};
    TagMode tagMode{};
    RaceEndCondition raceEnd{};
    uint8_t startingGrid = 0, umbrellaGirls = 0, spinCamera = 0, startingLights = 0;
    struct Messages
    {
        OverlayMessageOption leader{}, crash{}, split{}, section{}, fastestLap{}, winner{};
    } messages;
    struct Stunts
    {
        int32_t wheelie = 0, endo = 0, burnout = 0, overtake = 0, powerslide = 0, jump = 0, kill = 0,
                cleanSection = 0, cleanSectionAccumulate = 0, finishPosition = 0, timeLimitScale = 0;
    } stunts;
    int32_t timeLimit = 0; ///< seconds
};
static_assert(sizeof(StoredRaceRules) == 108);

/// All of them.
struct RaceRules : StoredRaceRules
{
    int32_t tutorialMode = 0;
    uint8_t noBackwardRiders = 0, demoLap = 0, startGridScoringMode = 0;
};

RaceRules GetRaceRules();
/// Each value passes through its setting's own rules.
void SetRaceRules(const RaceRules& rules);
