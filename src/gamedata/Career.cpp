#include "gamedata/Career.h"

#include "core/GameState.h"
#include "core/Random.h"
#include "core/Strings.h"
#include "gamedata/AiList.h"
#include "gamedata/CareerSettings.h"
#include "gamedata/Liveries.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"

#include <algorithm>
#include <cstddef>

static_assert(offsetof(CareerRecord, difficulty) == 20 && offsetof(CareerRecord, season) == 32 &&
              offsetof(CareerRecord, weather) == 40 && offsetof(CareerRecord, qualifying) == 232 &&
              offsetof(CareerRecord, races) == 11432 && offsetof(CareerRecord, standings) == 22632 &&
              offsetof(CareerRecord, ratings) == 33832 && offsetof(CareerRecord, garage) == 34532 &&
              offsetof(CareerRecord, garageSlot) == 34676);
static_assert(offsetof(CareerArea, identity) == 12 && offsetof(CareerArea, rider) == 60 &&
              offsetof(CareerArea, riderMade) == 976 && offsetof(CareerArea, records) == 984 &&
              offsetof(CareerArea, rating) == 139708 && offsetof(CareerArea, currency) == 139716);

int EventToTrack(int championship, int event)
{
    if (event < 0 || event >= careerEventCount)
        return -1;
    return raceClasses[championship].type == GameType::GP ? event : event + firstExtremeTrack;
}

int TrackToEvent(int track)
{
    if (!IsTrack(track) || track == trainingTrack)
        return -1;
    return track < trainingTrack ? track : track - firstExtremeTrack;
}

static bool IsEvent(int event)
{
    return event >= 0 && event < careerEventCount;
}

// Season

void CareerRecord::Restart()
{
    season = (season + 1) % 1000;
    difficulty = -1;
    event = nextEvent = 0;
    state = nextState = WeekendStart;
    seasonComplete = 0;
    recordedRaces = 0;
    qualifying.fill({});
    races.fill({});
    standings.fill({});
    ratings = {};
}

void CareerRecord::RollCareerWeather(int championship)
{
    static uint64_t state = uint64_t(int64_t(StepCounter));
    for (int i = 0; i < careerEventCount; ++i)
    {
        const TrackData& track = tracks[EventToTrack(championship, i)];
        for (int32_t& stage : weather[i])
        {
            const int draw = NextRandom(state) % 100;
            stage = int32_t(draw <= track.sunnyProbability                             ? Weather::Sunny
                            : draw <= track.sunnyProbability + track.cloudyProbability ? Weather::Cloudy
                                                                                       : Weather::Rainy);
        }
    }
    weather[0].fill(int32_t(Weather::Sunny)); // a season begins dry
}

/// A computer rider's time in a qualifying that nobody watches, worked out from a reference lap.
static int SimulateQualifyingTime(int difficulty, int reference)
{
    const auto& times = careerSettings.qualifying[std::max(0, difficulty)];
    globalRandomState += uint64_t(int64_t(StepCounter));
    const int extra = NextRandom(globalRandomState) % std::max<int>(times.randomAmount, 1);
    return int(float(extra) + float(reference) * times.scale + times.offset);
}

void CareerRecord::SeedQualifying(int event, int championship)
{
    if (!IsEvent(event) || qualifying[event].rows[0].kind != ResultRow::Empty)
        return;
    ResultTable& table = qualifying[event];
    int slowest = 0;
    size_t row = 0;
    for (const AiListEntry& entry : LoadAiList(EventToTrack(championship, event), championship))
    {
        slowest = std::max(slowest, SimulateQualifyingTime(difficulty, entry.lap));
        table.rows[row++] = {*GetBuiltInRider(entry.rider), slowest, 100.0f};
    }
}

bool CareerRecord::RecordStageResult(const RiderData& rider)
{
    if (!IsEvent(event))
        return false;
    const ResultRow* result = raceResults.FindRider(rider);
    if (state == Qualifying && result)
        qualifying[event].Store(*result);
    if (raceResults.wasQuit)
        return false;
    if (state == Race && !IsRaceRecorded(event))
        for (size_t i = 0; i < raceResults.rows.size(); ++i)
            if (raceResults.rows[i].kind != ResultRow::Empty)
                races[event].rows[i] = raceResults.rows[i];
    if (state != Race && state != LaterRace)
        return false;
    recordedRaces |= uint16_t(1 << event);
    return true;
}

void CareerRecord::AddRacePoints(int event, int championship)
{
    if (!IsRaceRecorded(event))
        return;
    // Events may have been skipped: points are added to those of the last event that has any.
    int before = event - 1;
    while (before >= 0 && standings[before].IsEmpty())
        --before;
    ResultTable table = before >= 0 ? standings[before] : ResultTable();
    int position = 0;
    for (const ResultRow* result : InResultOrder(races[event]))
    {
        ResultRow row = *result;
        row.value = PointsForPosition(championship, position++);
        row.lapsBehind = 0;
        for (const ResultRow& before : table.rows)
            if (before.IsOfSameRider(row))
                row.value += before.value;
        table.Store(row);
    }
    standings[event] = table;
}

void CareerRecord::AdvanceAfterRace(const RiderData& rider)
{
    if (nextEvent >= careerEventCount)
        return;
    if (state == WeekendStart)
        nextState = Qualifying;
    else if (state == Qualifying)
    {
        if (!stepAnyway && QualifyingPosition(event, rider) < 0)
            return;
        nextState = Race;
    }
    else if (state != Race)
        return;
    else if (!raceResults.wasQuit || stepAnyway)
    {
        nextState = WeekendStart;
        if (++nextEvent == careerEventCount)
        {
            seasonComplete = 1;
            if (difficulty >= 0 && difficulty < int(wonAtDifficulty.size()))
                wonAtDifficulty[difficulty] = 1;
        }
    }
    state = nextState;
    event = nextEvent;
    stepAnyway = 0;
}

void CareerRecord::ClearStandings()
{
    nextState = state = WeekendStart;
    if (IsEvent(nextEvent))
        qualifying[nextEvent] = {};
}

int CareerRecord::QualifyingPosition(int event, const RiderData& rider) const
{
    constexpr int lastPosition = 19;
    return IsEvent(event) ? std::min(PositionOfRider(InResultOrder(qualifying[event]), rider), lastPosition)
                          : -1;
}

int CareerRecord::StandingsPosition(int event, const RiderData& rider) const
{
    return IsRaceRecorded(event) ? PositionOfRider(InStandingsOrder(standings[event]), rider) : -1;
}

int CareerRecord::StandingsPoints(int event, const RiderData& rider) const
{
    const ResultRow* row = IsRaceRecorded(event) ? standings[event].FindRider(rider) : nullptr;
    return row ? row->value : 0;
}

bool CareerRecord::IsRaceRecorded(int event) const
{
    return IsEvent(event) && recordedRaces >> event & 1;
}

// Garage

void CareerRecord::StockGarage(int championship)
{
    garage.fill({});
    for (int livery = 0; livery < bikeLiveryCount; ++livery)
    {
        const BikeModelData* model = GetLiveryModel(livery);
        if (model && int(model->championship) == championship && bikeLiveries[livery].ownedAtStartup)
            AddBikeToGarage(livery);
    }
}

int CareerRecord::AddBikeToGarage(int livery)
{
    for (int slot = 0; slot < garageSize; ++slot)
        if (garage[slot].livery == -1)
        {
            garage[slot] = {};
            garage[slot].livery = livery;
            return slot;
        }
    return -1;
}

void CareerRecord::RemoveBikeFromGarage(int slot)
{
    if (slot < 0 || slot >= garageSize)
        return;
    garage[slot] = {};
    if (garageSlot != slot)
        return;
    // The next bike takes its place, or the last one when none follows.
    while (garageSlot < garageSize && garage[garageSlot].livery == -1)
        ++garageSlot;
    if (garageSlot == garageSize)
        for (garageSlot = slot; garageSlot >= 0 && garage[garageSlot].livery == -1;)
            --garageSlot;
}

int CareerRecord::CountGarageBikes() const
{
    return int(
        std::count_if(garage.begin(), garage.end(), [](const GarageEntry& e) { return e.livery != -1; }));
}

// The career

void CareerArea::Reset()
{
    *this = {};
    identity.country = Country(NextRandom(globalRandomState) % countryCount);
    rating = bestRating = careerSettings.elo.startingPlayerElo;
    currency = careerSettings.initialCurrency;
}

void CareerArea::SetNames(const char* name)
{
    rider = {};
    CopyText(rider.name, name);
    CopyText(rider.teamName, name);
}

void StartNewCareer(PlayerProfile& profile)
{
    CareerArea& career = profile.record.career;
    career.Reset();
    career.SetNames(profile.record.name);
    for (int i = 0; i < championshipCount; ++i)
    {
        career.records[i].RollCareerWeather(i);
        career.records[i].StockGarage(i);
    }
    career.fresh = 0;
}

float GetRiderRating(const PlayerProfile& profile, const RiderData& rider)
{
    if (&rider == &profile.rider)
        return profile.record.career.rating;
    const ResultRow* row = profile.record.career.Current().ratings.FindRider(rider);
    return row ? float(row->value) : rider.GetStartingRating(raceSettings.aiDifficulty);
}

void SetRiderRating(PlayerProfile& profile, const RiderData& rider, float rating)
{
    rating = std::max(0.0f, rating);
    CareerArea& career = profile.record.career;
    if (&rider == &profile.rider)
        career.rating = rating;
    career.Current().ratings.Store({rider, int(rating), RatingToSeed(rating)});
}

void UpdateRatingsAfterRace(PlayerProfile& profile)
{
    std::vector<const RiderData*> riders;
    std::vector<float> ratings;
    for (const ResultRow* row : InResultOrder(raceResults))
        if (const RiderData* rider = row->GetRider())
        {
            riders.push_back(rider);
            ratings.push_back(GetRiderRating(profile, *rider));
        }
    const std::vector<float> changes = ComputeEloChanges(ratings);
    for (size_t i = 0; i < riders.size(); ++i)
        SetRiderRating(profile, *riders[i], ratings[i] + changes[i]);

    CareerArea& career = profile.record.career;
    career.bestRating = std::max(career.bestRating, career.rating);
}

int ScoreCareerRace(PlayerProfile& profile)
{
    CareerArea& career = profile.record.career;
    CareerRecord& record = career.Current();
    if (!record.IsRaceRecorded(record.event) || !record.standings[record.event].IsEmpty())
        return 0;
    record.AddRacePoints(record.event, career.championship);

    const int position = PositionOfRider(InResultOrder(record.races[record.event]), profile.rider);
    const int reward =
        position < 0 ? 0 : ComputeRaceReward(career.championship, std::max(0, record.difficulty), position);
    career.currency += reward;
    return reward;
}

void RecordChampionshipRaceAndSave(PlayerProfile& profile, int track)
{
    CareerArea& career = profile.record.career;
    career.Current().SeedQualifying(TrackToEvent(track), career.championship);
    AutoSaveSettingsAndProfiles();
}
