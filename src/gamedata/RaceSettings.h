#pragma once
// How the next race is set up, besides its entries (BikeGameData.h). The frontend and the network session
// write these settings before a race; the race, its rules and its HUD read them. Settings files and
// command-line words reach them by their keys like any other.

#include "gamedata/Enumerations.h"

constexpr int maxTutorials = 8;

struct RaceSettings
{
    StringTweakVariable<80> track{"game/track", ""}; ///< a track's folder name: forces that track
    EnumTweakVariable<Weather> weather{"game/weather", Weather::Sunny, weatherNames};
    EnumTweakVariable<GameMode> mode{"game/mode", GameMode::QuickRace, gameModeNames};
    EnumTweakVariable<AIDifficulty> aiDifficulty{"game/ai_difficulty", AIDifficulty::Easy, aiDifficultyNames};
    IntTweakVariable tutorialMode{"game/tutorial_mode", 0, 0, 2};
    IntTweakVariable tutorial{"game/tutorial", 0, 0, maxTutorials - 1};

    IntTweakVariable numLaps{"game/numlaps", 3, 1, 50};
    /// The laps of every race, when positive.
    IntTweakVariable overrideNumLaps{"debug/override_num_laps", 0, 0, 2147483647};
    IntTweakVariable maxBikes{"game/max_bikes", 20, 1, 20};
    BoolTweakVariable noCollisions{"game/no_collisions", false};
    BoolTweakVariable noBackwardRiders{"game/no_backward_riders", false};
    BoolTweakVariable pitLaneStart{"game/pit_lane_start", false};
    BoolTweakVariable aiCatchUp{"ai/catchup/on", true};
    BoolTweakVariable ghostBike{"game/ghost_bike", false};
    BoolTweakVariable storeReplay{"game/store_replay", true};
    BoolTweakVariable startGridScoringMode{"overlays/messages/startgridscoringmode", true};
    BoolTweakVariable disableGridOverlay{"ui/startinggridscreen/disablegridoverlay", false};
    EnumTweakVariable<Scoring> scoring{"game/scoring_mode", Scoring::Championship, scoringNames};
    EnumTweakVariable<TagMode> tagMode{"game/tag/mode", TagMode::Ownership, tagModeNames};
    EnumTweakVariable<RaceEndCondition> raceEnd{"game/race_end", RaceEndCondition::LapCount, raceEndNames};

    struct Phases ///< the steps before the start
    {
        BoolTweakVariable startingGrid{"game/phase/starting_grid", false};
        BoolTweakVariable umbrellaGirls{"game/phase/umbrella_girls", true};
        BoolTweakVariable spinCamera{"game/phase/spin_camera", true};
        BoolTweakVariable startingLights{"game/phase/starting_lights", true};
        BoolTweakVariable demoLap{"game/phase/demo_lap", false};
    } phases;

    struct StuntScores ///< points for each kind of stunt
    {
        static constexpr int maxScore = 10000; ///< points are multiplied and added up: this leaves room
        IntTweakVariable wheelie{"game/stunt/WheelieScore", 0, -maxScore, maxScore};
        IntTweakVariable endo{"game/stunt/EndoScore", 0, -maxScore, maxScore};
        IntTweakVariable burnout{"game/stunt/BurnoutScore", 0, -maxScore, maxScore};
        IntTweakVariable overtake{"game/stunt/OvertakeScore", 0, -maxScore, maxScore};
        IntTweakVariable powerslide{"game/stunt/PowerslideScore", 0, -maxScore, maxScore};
        IntTweakVariable jump{"game/stunt/JumpScore", 0, -maxScore, maxScore};
        IntTweakVariable kill{"game/stunt/KillScore", 0, -maxScore, maxScore};
        IntTweakVariable cleanSection{"game/stunt/CleanSectionScore", 0, -maxScore, maxScore};
        IntTweakVariable cleanSectionAccumulate{"game/stunt/CleanSectionAccumulate", 0, -maxScore, maxScore};
        IntTweakVariable finishPosition{"game/stunt/FinishPositionScore", 0, -maxScore, maxScore};
        IntTweakVariable timeLimitScale{"game/stunt/TimeLimitScale", 0, -maxScore, maxScore};
    } stunts;

    struct Messages ///< whose events are reported during the race
    {
        using Option = OverlayMessageOption;
        EnumTweakVariable<Option> leader{"overlays/messages/leader", Option::Always, overlayMessageNames};
        EnumTweakVariable<Option> crash{"overlays/messages/crash", Option::Remote, overlayMessageNames};
        EnumTweakVariable<Option> split{"overlays/messages/split", Option::Local, overlayMessageNames};
        EnumTweakVariable<Option> section{"overlays/messages/section", Option::Never, overlayMessageNames};
        EnumTweakVariable<Option> fastestLap{"overlays/messages/fastest_lap", Option::Humans,
                                             overlayMessageNames};
        EnumTweakVariable<Option> winner{"overlays/messages/winner", Option::Always, overlayMessageNames};
    } messages;

    BoolTweakVariable showMap{"overlays/map/show", true};
    IntTweakVariable timeLimit{"game/timelimit", 120, 0, 24 * 3600};        ///< seconds
    StringTweakVariable<80> startPointFile{"game/startpoint/filename", ""}; ///< empty: the track's own grid
    IntTweakVariable startPointFlags{"game/startpoint/flags", 1};
    IntTweakVariable challenge{"challenge/number", 0};

    // Beginning and end

    /// Seconds for each step of the countdown.
    IntTweakVariable startSequenceInterval{"game/state/start_sequence_interval_time", 3, 3, 100};
    BoolTweakVariable forcePitStart{"game/force_pit_start", false};

    FloatTweakVariable demoTime{"game/demo_time", 60.0f}; ///< seconds that the demonstration race lasts
    BoolTweakVariable inGameTimeout{"game/in_game_timeout", false}; ///< a race that nobody steers is left
    FloatTweakVariable demoTimeout{"game/demo_timeout", 30.0f};     ///< after so many seconds
};
extern RaceSettings raceSettings;
