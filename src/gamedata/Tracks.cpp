#include "gamedata/Tracks.h"

#include "core/Random.h"
#include "core/Strings.h"
#include "files/DataFiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RecordFields.h"

#include <algorithm>

// Profiles, settings and packets hold the numbers: the order never changes.
constexpr std::array<const char*, trackCount> trackKeys = {
    "phakisa_2004",
    "jerez_2004",
    "lemans_2004",
    "mugello_2004",
    "catalunya_2004",
    "assen_2004",
    "rio_2004",
    "sachsenring_2004",
    "donington_2004",
    "brno_2004",
    "estoril_2004",
    "motegi_2004",
    "qatar_2004",
    "sepang_2004",
    "philip_2004",
    "valencia_2004",
    "training_2004",
    "capegoodhopeex_2004",
    "barcelonaoneex_2004",
    "frenchcoastex_2004",
    "italiancoastex_2004",
    "barcelonatwoex_2004",
    "hollandex_2004",
    "copacobanaex_2004",
    "autobahnex_2004",
    "ukex_2004",
    "pragex_2004",
    "portugalex_2004",
    "tokyoex_2004",
    "qatarex_2004",
    "sepangex_2004",
    "australiaex_2004",
    "sevillaex_2004",
};

std::array<TrackData, trackCount> tracks;

static const ConceptList<TrackData> trackFields =
    ConceptList<TrackData>()
        .Add("name", &TrackData::name)
        .Add("location_name", &TrackData::locationName)
        .Add("gp_name", &TrackData::gpName)
        .Add("track_type", &TrackData::type)
        .Add("demoable", &TrackData::demoable)
        .Add("tutorial", &TrackData::tutorial)
        .Add("qualify_type", &TrackData::qualifyType)
        .Add("position", &TrackData::position)
        .Add("next_track", &TrackData::nextTrack)
        .Add("filename", &TrackData::filename)
        .Add("country", &TrackData::country)
        .Add("length", &TrackData::length)
        .Add("num_turns", &TrackData::numTurns)
        .Add("start_left", &TrackData::startLeft)
        .Add("lightning", &TrackData::lightning)
        .Add("heat_haze", &TrackData::heatHaze)
        .Add("real_laps", &TrackData::realLaps)
        .Add("has_skid_cams", &TrackData::hasSkidCams)
        .Add("sunny_probability", &TrackData::sunnyProbability)
        .Add("cloudy_probability", &TrackData::cloudyProbability)
        .Add("rainy_probability", &TrackData::rainyProbability)
        .Add("real_weather_season_1", &TrackData::realWeatherSeason1)
        .Add("real_weather_season_2", &TrackData::realWeatherSeason2)
        .Add("real_weather_season_3", &TrackData::realWeatherSeason3)
        .Add("real_weather_season_4", &TrackData::realWeatherSeason4)
        .Add("track_min_fov", &TrackData::trackMinFov)
        .Add("tolm_min_fov", &TrackData::tolmMinFov)
        .Add("has_bloom", &TrackData::hasBloom)
        .Add("has_detail_blur", &TrackData::hasDetailBlur);

void LoadTrackDatabase(ScriptState& script)
{
    tracks.fill({});
    ForEachRecord(script, "tracks",
                  [](const char* key, const Scripting::LuaObject& record)
                  {
                      const int i = FindKey(trackKeys, key);
                      if (i < 0)
                          return true;
                      tracks[i].key = InternText(key);
                      trackFields.ReadAll(record, tracks[i], FormatText("tracks/%s", key).c_str());
                      tracks[i].index = i;
                      for (int* const odds : {&tracks[i].sunnyProbability, &tracks[i].cloudyProbability,
                                              &tracks[i].rainyProbability})
                          *odds = std::clamp(*odds, 0, 100);
                      return true;
                  });
}

int FindTrackByName(const char* name)
{
    for (const TrackData& track : tracks)
        if (track.key.IsSet() && CompareTextNoCase(track.key, name) == 0)
            return track.index;
    return 0;
}

void ApplyTrackWeatherTweaks(const TrackData& track)
{
    const char* weather = weatherNames[size_t(Weather(raceSettings.weather))];
    LoadTweakFile(FormatText("(noassert)|tracks/%s/%s.%s.tweaks", track.filename, track.filename, weather));

    // The switch belongs to the drawing of the track, above this folder.
    if (auto* bloom = dynamic_cast<BoolTweakVariable*>(FindTweakVariable("display/bloom/enabled_per_track")))
        bloom->SetValidated(track.hasBloom);
}

Weather PickWeather(const TrackData& track, Weather choice)
{
    if (choice == Weather::Real)
        return track.realWeatherSeason1;
    if (choice != Weather::Random)
        return choice <= Weather::Rainy ? choice : Weather::Sunny;

    int draw = NextRandom(globalRandomState) % 100;
    const std::pair<Weather, int> odds[] = {{Weather::Sunny, track.sunnyProbability},
                                            {Weather::Cloudy, track.cloudyProbability},
                                            {Weather::Rainy, track.rainyProbability}};
    for (const auto& [weather, probability] : odds)
        if ((draw -= probability) < 0)
            return weather;
    return Weather::Sunny;
}

int GetRaceLapCount(int track, int lengthOption)
{
    static constexpr int laps[] = {1, 2, 3, 4, 5, 10, 15, 20};
    constexpr int fullLengthOption = raceLengthCount - 1;
    static_assert(std::size(laps) == fullLengthOption);

    if (raceSettings.overrideNumLaps > 0)
        return raceSettings.overrideNumLaps;
    if (lengthOption >= 0 && lengthOption < fullLengthOption)
        return laps[lengthOption];
    return lengthOption == fullLengthOption && IsTrack(track) ? tracks[track].realLaps : 3;
}
