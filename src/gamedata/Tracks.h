#pragma once
// The tracks, from the "tracks" script. A track's number is fixed: 0 to 15 are the Grand Prix circuits, 16
// the training track, 17 to 32 the extreme circuits.

#include "core/StringPool.h"
#include "gamedata/Enumerations.h"

#include <array>

class ScriptState;

constexpr int trackCount = 33;
constexpr int trainingTrack = 16;
constexpr int firstExtremeTrack = 17;
/// Their folder names.
extern const std::array<const char*, trackCount> trackKeys;

struct TrackData
{
    int index = trackCount; ///< the track's number; trackCount while the slot is empty
    Spaghetto key;          ///< its folder name
    Spaghetto name, locationName, gpName;
    GameType type{};
    QualifyType qualifyType{};
    bool demoable = false; ///< may be chosen for a demonstration race
    bool tutorial = false;
    int position = 0;    ///< in lists of tracks
    Spaghetto nextTrack; ///< folder name of the one that follows
    Spaghetto filename;  ///< base name of its files, "tracks/NAME/NAME.spline" and so on
    Country country{};
    int length = 0; ///< metres
    int numTurns = 0;
    int realLaps = 0;       ///< of a race at full length
    bool startLeft = false; ///< side of the first grid place

    // Weather: chances in percent, and what each season of the "real" weather option brings

    int sunnyProbability = 0, cloudyProbability = 0, rainyProbability = 0;
    Weather realWeatherSeason1{}, realWeatherSeason2{}, realWeatherSeason3{}, realWeatherSeason4{};

    // How it is shown

    bool lightning = false;
    float heatHaze = 0;
    bool hasSkidCams = false;
    float trackMinFov = 0, tolmMinFov = 0; ///< limits of the zoom of two sets of cameras
    bool hasDetailBlur = false;
    bool hasBloom = false;
};

/// By number. A slot that the script lacks has no key.
extern std::array<TrackData, trackCount> tracks;

constexpr bool IsTrack(int number)
{
    return number >= 0 && number < trackCount;
}

/// The tracks that can be ridden. The others are listed in the menus, without a road.
constexpr std::array openTracks{2, 28};
constexpr bool IsOpenTrack(int number)
{
    return number == openTracks[0] || number == openTracks[1];
}

/// Fills the table from the script's table "tracks".
void LoadTrackDatabase(ScriptState& script);
/// The number of a track by its folder name, ignoring case; 0 when there is none.
int FindTrackByName(const char* name);
/// Executes the settings that a track has for the chosen weather, "tracks/NAME/NAME.WEATHER.tweaks", if any.
void ApplyTrackWeatherTweaks(const TrackData& track);

// What a player's choice stands for on a track

/// Random draws the weather by the track's odds.
Weather PickWeather(const TrackData& track, Weather choice);
constexpr int raceLengthCount = 9; ///< choices for GetRaceLapCount; the last is the track's own length
int GetRaceLapCount(int track, int lengthOption);
