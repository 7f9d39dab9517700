#include "gamedata/SessionOptions.h"

#include "core/Random.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/StoredValues.h"
#include "gamedata/TextIds.h"

#include <cstddef>
#include <utility>

static_assert(offsetof(SessionOptions, races) == 4 && offsetof(SessionOptions, raceCount) == 268 &&
              offsetof(SessionOptions, tagMode) == 277 && offsetof(SessionOptions, stuntScores) == 280 &&
              offsetof(SessionOptions, name) == sharedSessionOptionsSize &&
              offsetof(SessionOptions, isPreset) == 444);

SessionOptions sessionOptions;

// Race entries: ((track * 3 + weather) * 2 + mirrored) * 2 + reversed

static SessionRace Unpack(uint16_t entry)
{
    return {entry / 12, Weather(entry / 4 % 3), (entry & 2) != 0, (entry & 1) != 0};
}

SessionRace SessionOptions::CurrentRace() const
{
    SessionRace race = Unpack(races[raceNumber < maxRaces ? raceNumber : 0]);
    race.track = FindTrackOfType(race.track, IsTrack(race.track) ? tracks[race.track].type : GameType::GP);
    return race;
}

void SessionOptions::SetCurrentRace(const SessionRace& race)
{
    const Weather picked = race.weather <= Weather::Rainy ? race.weather : Weather::Sunny;
    races[raceNumber < maxRaces ? raceNumber : 0] =
        uint16_t(((race.track * 3 + int(picked)) * 2 + race.mirrored) * 2 + race.reversed);
}

void SessionOptions::AddRaceEntry(int track, Weather choice, int mirror, int reverse)
{
    const Weather picked = PickWeather(tracks[track], choice);
    if (mirror != 1 && reverse != 1 && raceCount < maxRaces)
        races[raceCount++] = uint16_t((track * 3 + int(picked)) * 4);
}

void SessionOptions::Prepare(GameType series)
{
    raceCount = raceNumber = 0;
    if (trackOrder == SingleRace)
    {
        const SessionRace race = Unpack(races[0]);
        if (const int track = FindTrackOfType(race.track, series); track >= 0)
            AddRaceEntry(track, race.weather, race.mirrored, race.reversed);
        return;
    }
    for (const int track : openTracks)
        if (tracks[track].type == series)
            AddRaceEntry(track, Weather(weather), mirror, reverse);
    if (trackOrder == Shuffled && raceCount > 0)
        for (int swaps = raceCount * 23; swaps > 0; --swaps)
        {
            const int i = NextRandom(globalRandomState) % raceCount;
            const int j = NextRandom(globalRandomState) % raceCount;
            std::swap(races[i], races[j]);
        }
}

void SessionOptions::Check()
{
    const SessionOptions standard;
    KeepInRange(trackOrder, SingleRace, Shuffled, standard.trackOrder);
    KeepInRange(weather, int(Weather::Sunny), int(Weather::Random), standard.weather);
    KeepInRange(mirror, 0, 3, 0);
    KeepInRange(reverse, 0, 3, 0);
    for (uint16_t& race : races)
        KeepInRange(race, 0, trackCount * 12 - 1, 0);
    KeepInRange(raceCount, 0, maxRaces, maxRaces);
    KeepInRange(raceNumber, 0, std::max(0, raceCount - 1), 0);
    NormaliseSwitch(qualifyingLeg);
    KeepInRange(qualifyingMinutes, 2, 60, standard.qualifyingMinutes);
    KeepInRange(collisions, 0, 2, 0);
    KeepInRange(laps, 0, raceLengthCount - 1, standard.laps);
    KeepInRange(grid, LastResult, PointsReversed, standard.grid);
    KeepInRange(aiDifficulty, int(AIDifficulty::Off), int(AIDifficulty::Legend), standard.aiDifficulty);
    KeepInRange(scoring, int(Scoring::Championship), int(Scoring::None), standard.scoring);
    KeepInRange(tagMode, int(TagMode::Ownership), int(TagMode::Monopoly), standard.tagMode);
    for (size_t i = 0; i < stuntScores.size(); ++i)
        KeepInRange(stuntScores[i], 0, maxStuntScores[i], standard.stuntScores[i]);
    TerminateText(name);
    NormaliseSwitch(isPreset);
}

SessionOptions MakeBuiltInPreset(int preset)
{
    SessionOptions options;
    switch (preset)
    {
    case 0:
        options.trackOrder = SessionOptions::SingleRace;
        options.weather = uint8_t(Weather::Sunny);
        options.grid = SessionOptions::RandomGrid;
        break;
    case 1:
        options.aiDifficulty = uint8_t(AIDifficulty::Normal);
        break;
    case 2:
        options.qualifyingMinutes = 5;
        options.laps = 4;
        options.grid = SessionOptions::Qualified;
        options.aiDifficulty = uint8_t(AIDifficulty::Hard);
        break;
    case 3:
    case 4:
        options.trackOrder = SessionOptions::Shuffled;
        options.mirror = options.reverse = 3;
        options.grid = SessionOptions::PointsReversed;
        options.aiDifficulty = uint8_t(AIDifficulty::Normal);
        options.scoring = uint8_t(preset == 3 ? Scoring::Tag : Scoring::Stunt);
        if (preset == 4)
            options.laps = 0;
        break;
    case 5:
        options.scoring = uint8_t(Scoring::Qualify);
        break;
    }
    CopyText(options.name, LookupText(textFirstSessionPreset + preset));
    options.isPreset = 1;
    return options;
}
