#include "race/Standings.h"

#include "gamedata/Profiles.h"
#include "gamedata/RaceResults.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"

#include <algorithm>
#include <climits>
#include <cmath>

// The running order

/// Like RaceDistance(), but it ends at the finish.
static int64_t Progress(const RaceBike& bike)
{
    return bike.HasFinished() ? (int64_t(bike.laps) + 1) * 65536 : bike.RaceDistance();
}

static bool IsAhead(const RaceBike& a, const RaceBike& b)
{
    if (a.HasFinished() && b.HasFinished() && a.result != b.result)
        return a.result < b.result;
    const int64_t progressA = Progress(a), progressB = Progress(b);
    return progressA != progressB ? progressA > progressB : a.index > b.index;
}

/// By insertion: places and progress may contradict each other, which a library's sort can't cope with. The order of
/// the last tick is nearly right already.
template <class Bikes, class Compare>
static void Sort(Bikes& bikes, Compare isBefore)
{
    for (size_t i = 1; i < bikes.size(); ++i)
        for (size_t at = i; at > 0 && isBefore(*bikes[at], *bikes[at - 1]); --at)
            std::swap(bikes[at], bikes[at - 1]);
}

std::vector<RaceBike*> OrderByBestLap(const Race& race)
{
    std::vector<RaceBike*> bikes = race.order;
    Sort(bikes,
         [](const RaceBike& a, const RaceBike& b)
         {
             const uint32_t lapA = a.times.bestLap, lapB = b.times.bestLap;
             return lapA != lapB ? lapA < lapB : a.index < b.index;
         });
    return bikes;
}

static std::vector<RaceBike*> OrderByTagScore(const Race& race)
{
    std::vector<RaceBike*> bikes = race.order;
    Sort(bikes, [](const RaceBike& a, const RaceBike& b) { return a.tagScore > b.tagScore; });
    return bikes;
}

// The laps that are still to be ridden

static void UpdateLaps(Race& race, size_t position)
{
    RaceBike& bike = *race.order[position];
    switch (RaceEndCondition(raceSettings.raceEnd))
    {
    case RaceEndCondition::LapCount:
        EndRaceForBikesBehind(race, int(position));
        break;
    case RaceEndCondition::TimeLimit:
        // When the clock follows a session's, it may skip the exact tick.
        if (race.clock < bike.times.timeLimit)
            bike.laps = bike.cursor.highestLap + 1;
        else if (race.lastClock < bike.times.timeLimit)
            bike.laps = bike.cursor.highestLap;
        break;
    case RaceEndCondition::Never:
        bike.laps = bike.cursor.highestLap + 1;
        bike.times.timeLimit = race.clock + 1;
        break;
    default:
        break;
    }
}

// Places

/// Gives the places from `next` on to the bikes of one group. Bikes that have finished keep theirs.
template <class TakesPart>
static void GivePlaces(const std::vector<RaceBike*>& bikes, int& next, bool finishersKeepTheirs,
                       TakesPart takesPart)
{
    for (RaceBike* const bike : bikes)
        if (takesPart(*bike))
        {
            const bool finishesNow = bike->crossedLine && bike->cursor.highestLap == bike->laps + 1;
            if (!finishersKeepTheirs || !bike->HasFinished() || finishesNow)
                bike->result = next;
            ++next;
        }
}

static void UpdatePlaces(Race& race)
{
    const Scoring scoring = raceSettings.scoring;
    const std::vector<RaceBike*> others = scoring == Scoring::Qualify ? OrderByBestLap(race)
                                          : scoring == Scoring::Tag   ? OrderByTagScore(race)
                                                                      : std::vector<RaceBike*>();
    const std::vector<RaceBike*>& bikes = others.empty() ? race.order : others;
    int next = 0;
    for (const bool ghosted : {false, true})
        GivePlaces(bikes, next, others.empty(),
                   [&](const RaceBike& bike) {
                       return bike.data.ghosted == ghosted &&
                              (scoring != Scoring::Stunt || bike.stunts.timeIsUp == ghosted);
                   });
}

void Race::FindOrder()
{
    Sort(order, IsAhead);
    for (size_t i = 0; i < order.size(); ++i)
    {
        order[i]->events.overtake |= int(i) < order[i]->position;
        order[i]->position = int(i);
    }
}

void UpdatePositions(Race& race)
{
    race.FindOrder();
    for (size_t i = 0; i < race.order.size(); ++i)
        UpdateLaps(race, i);
    race.lastClock = race.clock;
    UpdatePlaces(race);
    for (RaceBike* const bike : race.order)
        if (bike->HasFinished())
        {
            bike->events.finish = true;
            bike->events.victory |= bike->result == 0;
        }
}

// The table at the end

/// What the session says about a bike, or else this machine's own count.
static uint32_t ResolveNetworkScore(const RaceBike& bike, uint32_t own)
{
    return bike.race.isShared && bike.hostResult >= 0 ? uint32_t(bike.hostResult) : own;
}

int PointsInRace(const RaceBike& bike)
{
    const Scoring scoring = raceSettings.scoring;
    if (scoring != Scoring::Tag && scoring != Scoring::Stunt)
        return -1;
    const int own = scoring == Scoring::Tag ? ScaleTagScore(bike.race, bike.tagScore) : bike.stunts.total;
    return int(ResolveNetworkScore(bike, uint32_t(own)));
}

uint32_t PackFinish(const RaceBike& bike)
{
    return ResolveNetworkScore(bike, (bike.times.race & 0x1FFFFFFF) | uint32_t(bike.times.lapsDown) << 29);
}

int TicksOf(uint32_t packedFinish)
{
    return int(packedFinish & 0x1FFFFFFF);
}
int LapsDownOf(uint32_t packedFinish)
{
    return int(packedFinish >> 29 & 3);
}

bool IsInTable(const RaceBike& bike)
{
    if (raceSettings.scoring == Scoring::Championship)
        return bike.HasFinished();
    if (bike.race.isShared)
        return !bike.hasLeft;
    return bike.data.type != BikeType::AI && bike.data.type != BikeType::AINet;
}

static bool StandsAbove(const RaceBike& a, const RaceBike& b)
{
    if (IsInTable(a) != IsInTable(b))
        return IsInTable(a);
    if (a.data.ghosted != b.data.ghosted)
        return b.data.ghosted;
    const auto score = [](const RaceBike& bike) // less is better
    {
        if (raceSettings.scoring != Scoring::Championship)
            return -int64_t(PointsInRace(bike));
        return bike.race.isShared ? int64_t(PackFinish(bike)) : bike.position; // it counts up to three laps
    };
    const int64_t scoreA = score(a), scoreB = score(b);
    if (scoreA != scoreB)
        return scoreA < scoreB;
    // Each machine of a session may have seen a different bike in front. The session's points go by the number, too.
    return a.race.isShared ? a.index < b.index : a.position < b.position;
}

/// Those who are still riding and have lost fewer laps will finish ahead of a bike that has lost more.
static int CountRidersAhead(const Race& race, int lapsDown)
{
    return lapsDown == 0 ? 0
                         : int(std::count_if(race.bikes.begin(), race.bikes.end(),
                                             [&](const auto& bike) {
                                                 return !bike->HasFinished() &&
                                                        LapsDownOf(PackFinish(*bike)) < lapsDown;
                                             }));
}

int PlaceInRace(const RaceBike& bike)
{
    const Race& race = bike.race;
    if (raceSettings.scoring == Scoring::Qualify)
        return bike.result;
    const bool isRace = raceSettings.scoring == Scoring::Championship;
    if (isRace && !(race.isShared && bike.HasFinished()))
        return bike.position;
    return int(std::count_if(race.bikes.begin(), race.bikes.end(),
                             [&](const auto& other) { return StandsAbove(*other, bike); })) +
           (isRace ? CountRidersAhead(race, LapsDownOf(PackFinish(bike))) : 0);
}

/// As if the race ended now.
static void AddRatingGains(std::vector<Standing>& table)
{
    const auto isRated = [](const Standing& standing)
    { return standing.bike && standing.bike->startRating >= 0; };
    std::vector<float> ratings;
    for (const Standing& standing : table)
        if (isRated(standing))
            ratings.push_back(standing.bike->startRating);
    const std::vector<float> gains = ComputeEloChanges(ratings);
    auto gain = gains.begin();
    for (Standing& standing : table)
        if (isRated(standing))
            standing.ratingGain = int(std::lround(*gain++));
}

Outcome OutcomeFor(const RaceBike& bike)
{
    const int place = PlaceInRace(bike);
    switch (raceSettings.mode)
    {
    case GameMode::GPQualify:
    case GameMode::Practice:
    case GameMode::Preview:
    case GameMode::Training:
    case GameMode::TimeTrial:
        return Outcome::Other;
    default:
        return place == 0 ? Outcome::Won : place < 10 ? Outcome::TopTen : Outcome::Other;
    }
}

std::vector<Standing> ListStandings(const Race& race)
{
    std::vector<RaceBike*> bikes;
    for (const auto& bike : race.bikes)
        if (IsInTable(*bike))
            bikes.push_back(bike.get());
    Sort(bikes, StandsAbove);

    std::vector<Standing> table;
    for (size_t i = 0; i < bikes.size(); ++i)
    {
        const RaceBike& bike = *bikes[i];
        if (bike.data.ghosted && (i == 0 || !bikes[i - 1]->data.ghosted))
            table.insert(table.end(), 2, {});
        const uint32_t word = PackFinish(bike);
        table.push_back({.bike = &bike,
                         .place = PlaceInRace(bike),
                         .ticks = TicksOf(word),
                         .gap = TicksOf(word) - TicksOf(PackFinish(*bikes[0])),
                         .lapsDown = LapsDownOf(word)});
    }
    AddRatingGains(table);
    return table;
}

// What remains of a race

void RecordBestTimes(const Race& race)
{
    for (const auto& bike : race.bikes)
        if (const int player = bike->data.LocalPlayer(); player >= 0)
            GetPlayerProfile(player).RecordBestTimes(bike->data,
                                                     bike->HasFinished() ? PlaceInRace(*bike) : -1);
}

void RecordRace(const Race& race, bool wasQuit)
{
    RecordBestTimes(race);
    std::vector<BikeOutcome> outcomes;
    for (const auto& bike : race.bikes)
    {
        const LapTimes& times = bike->times;
        outcomes.push_back({.entry = &bike->data,
                            .finished = bike->HasFinished(),
                            .finishTicks = int(times.race),
                            .lapsBehind = times.lapsDown,
                            .bestLap = times.bestLap > INT_MAX ? -1 : int(times.bestLap)});
    }
    RecordRaceResults(outcomes, wasQuit);
}
