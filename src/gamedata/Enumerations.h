#pragma once
// The enumerations of settings and data scripts. Their names appear in settings files and scripts: settings
// match them ignoring case, scripts exactly, and an unknown name in a script is value 0.

#include "core/TweakVariables.h"

enum class GameMode
{
    None,
    QuickRace,
    GPQualify,
    GPRace,
    ExtremeQualify,
    ExtremeRace,
    Practice,
    Preview,
    Training,
    Tutorial,
    TimeTrial,
    SplitScreen,
    Lan,
    Live,
    Demo,
    Replay
};
extern const EnumNames gameModeNames;

/// Sunny, Cloudy and Rainy are weathers; the others choose one:
/// the season's real weather, or a draw by the track's odds.
enum class Weather
{
    Sunny,
    Cloudy,
    Rainy,
    Real,
    Random,
    Max
};
extern const EnumNames weatherNames;
extern const EnumNames realWeatherNames; ///< the three that a script may name

enum class AIDifficulty
{
    Off,
    Easy,
    Normal,
    Hard,
    Legend
};
extern const EnumNames aiDifficultyNames;
constexpr int difficultyCount = 4; ///< without Off

enum class Scoring
{
    Championship,
    Tag,
    Stunt,
    Qualify,
    None
};
extern const EnumNames scoringNames;

enum class TagMode
{
    Ownership,
    KingOfTheHill,
    Monopoly
};
extern const EnumNames tagModeNames;

enum class RaceEndCondition
{
    LapCount,
    Distance,
    TimeLimit,
    Event,
    Never
};
extern const EnumNames raceEndNames;

/// Whose events a race message reports.
enum class OverlayMessageOption
{
    Never,
    Always,
    Humans,
    Local,
    Remote,
    AIRemote
};
extern const EnumNames overlayMessageNames;

/// The actions that a pad input can be bound to, by number. Profiles store the numbers.
extern const EnumNames controlNames;

/// The two kinds of racing: Grand Prix on closed circuits, extreme on public roads.
enum class GameType
{
    GP,
    Extreme
};
extern const EnumNames gameTypeNames;

enum class QualifyType
{
    GP,
    Drag,
    Stunt,
    Timed,
    CheckPoint,
    Jump,
    Bulldog,
    Lap
};
extern const EnumNames qualifyTypeNames;

/// A country's number, the place of its three-letter code.
enum class Country : int
{
};
extern const EnumNames countryCodes;
constexpr int countryCount = 43;

/// The name of a country in the chosen language.
const char* CountryName(int country);

/// The label of an option with the values 0 to 2; null for others.
const char* GetOptionValueLabel(int value, int mode);
