#include "gamedata/RaceResults.h"

#include "gamedata/CareerSettings.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"

#include <algorithm>

RaceResults raceResults;

// Rows

constexpr int32_t noSlot = 0xFFFF;

static int32_t SlotOf(const RiderData& rider)
{
    for (int slot = 0; slot < maxLocalPlayers; ++slot)
        if (&GetPlayerProfile(slot).rider == &rider)
            return slot;
    return noSlot;
}

ResultRow::ResultRow(const RiderData& who, int value, float seed, int lapsBehind)
    : rider(who.IsCustom() ? SlotOf(who) : who.GetRiderKey()),
      kind(who.IsCustom() ? Player : BuiltIn),
      value(value),
      lapsBehind(lapsBehind),
      seed(seed),
      bikeModel(uint16_t(who.GetBikeModel()))
{
}

const RiderData* ResultRow::GetRider() const
{
    if (kind == Player)
        return rider >= 0 && rider < maxLocalPlayers ? &GetPlayerProfile(rider).rider : nullptr;
    return kind == BuiltIn ? GetBuiltInRider(rider) : nullptr;
}

bool ResultRow::IsOfSameRider(const ResultRow& other) const
{
    return kind != Empty && kind == other.kind && rider == other.rider &&
           !(kind == Player && rider == noSlot);
}

// Tables

bool ResultTable::IsEmpty() const
{
    return std::all_of(rows.begin(), rows.end(),
                       [](const ResultRow& row) { return row.kind == ResultRow::Empty; });
}

const ResultRow* ResultTable::FindRider(const RiderData& rider) const
{
    const ResultRow wanted(rider, 0, 0);
    const auto found = std::find_if(rows.begin(), rows.end(),
                                    [&](const ResultRow& row) { return row.IsOfSameRider(wanted); });
    return found == rows.end() ? nullptr : &*found;
}

void ResultTable::Store(const ResultRow& row)
{
    auto place =
        std::find_if(rows.begin(), rows.end(), [&](const ResultRow& r) { return r.IsOfSameRider(row); });
    if (place == rows.end())
        place = std::find_if(rows.begin(), rows.end(),
                             [](const ResultRow& r) { return r.kind == ResultRow::Empty; });
    if (place != rows.end())
        *place = row;
}

template <class Compare>
static std::vector<const ResultRow*> Sorted(const ResultTable& table, Compare isBefore)
{
    std::vector<const ResultRow*> order;
    for (const ResultRow& row : table.rows)
        if (row.kind != ResultRow::Empty)
            order.push_back(&row);
    std::stable_sort(
        order.begin(), order.end(),
        [&](const ResultRow* a, const ResultRow* b)
        { return isBefore(std::pair(a->lapsBehind, a->value), std::pair(b->lapsBehind, b->value)); });
    return order;
}

std::vector<const ResultRow*> InResultOrder(const ResultTable& table)
{
    return Sorted(table, std::less());
}

std::vector<const ResultRow*> InStandingsOrder(const ResultTable& table)
{
    return Sorted(table, std::greater());
}

int PositionOfRider(std::span<const ResultRow* const> order, const RiderData& rider)
{
    const ResultRow wanted(rider, 0, 0);
    for (size_t i = 0; i < order.size(); ++i)
        if (order[i]->IsOfSameRider(wanted))
            return int(i);
    return -1;
}

// Points and money

int PointsForPosition(int championship, int position)
{
    if (championship < 0 || championship >= championshipCount)
        return 0;
    const auto& points = raceClasses[championship].points;
    return position >= 0 && position < int(points.size()) ? points[position] : 0;
}

int ComputeRaceReward(int championship, int difficulty, int position)
{
    constexpr int rewardedPositions = 5;
    if (championship <= 0 || championship >= championshipCount)
        return 0;
    const auto& rewards = careerSettings.rewards;
    const int win = rewards.championships[championship] + rewards.difficultyAddition * difficulty;
    return std::max(0, win * (rewardedPositions - position) / rewardedPositions);
}

// Ratings

float RatingToSeed(float rating)
{
    const float range = careerSettings.elo.range;
    const float share = range > 0 ? std::clamp(rating / range, 0.0f, 1.0f) : 0.0f;
    return std::clamp(careerSettings.elo.seed.Sample(share), 1.0f, 100.0f);
}

int RatingBandTotal(const CareerArea& career)
{
    constexpr int firstPoints = 25;
    const auto& bands = careerSettings.attributes;
    int total = firstPoints;
    for (int seed = 99; seed >= int(RatingToSeed(career.bestRating)); --seed)
        total += seed > 80   ? bands.from99To81
                 : seed > 60 ? bands.from80To61
                 : seed > 40 ? bands.from60To41
                 : seed > 20 ? bands.from40To21
                             : bands.from20To1;
    return total;
}

std::vector<float> ComputeEloChanges(std::span<const float> ratings)
{
    const float certain = careerSettings.elo.diffClamp; // a difference at which the better one always wins
    const size_t count = ratings.size();
    const float atStake = careerSettings.elo.race / (float(count * (count + 1)) / 2);

    std::vector<float> changes(count);
    for (size_t i = 0; i < count; ++i)
        for (size_t j = 0; j < count; ++j)
        {
            const float difference = std::clamp(ratings[i] - ratings[j], -certain, certain);
            const float expected = j + 1 == count ? 1.0f
                                   : certain > 0  ? (difference / certain + 1) * 0.5f
                                                  : 0.5f;
            const float actual = i <= j ? 1.0f : 0.0f;
            changes[i] += float(j + 1) * atStake * (actual - expected);
        }
    return changes;
}

// The last race

static bool IsQualifying(GameMode mode)
{
    return mode == GameMode::GPQualify || mode == GameMode::ExtremeQualify;
}

static ResultRow MakeRow(const BikeOutcome& bike)
{
    const bool qualifying = IsQualifying(raceSettings.mode);
    const RiderData* rider = bike.entry->rider;
    if (!rider || !(qualifying ? bike.bestLap != -1 : bike.finished))
        return {};

    const std::vector<PlayerProfile*> players = ActivePlayers();
    const float rating = players.empty() ? rider->GetStartingRating(raceSettings.aiDifficulty)
                                         : GetRiderRating(*players.front(), *rider);
    if (qualifying)
        return {*rider, bike.bestLap, RatingToSeed(rating)};
    const bool fromElsewhere = bike.entry->type == BikeType::HumanNet || bike.entry->type == BikeType::AINet;
    return {*rider, bike.finishTicks, rider->IsCustom() && fromElsewhere ? -1.0f : RatingToSeed(rating),
            bike.lapsBehind};
}

void RecordRaceResults(std::span<const BikeOutcome> bikes, bool wasQuit)
{
    raceResults = {};
    raceResults.wasQuit = wasQuit;
    const GameMode mode = raceSettings.mode;
    if (mode != GameMode::None && mode != GameMode::Tutorial && mode != GameMode::Replay)
        for (size_t i = 0; i < bikes.size() && i < raceResults.rows.size(); ++i)
            raceResults.rows[i] = MakeRow(bikes[i]);

    if (frontendGameType == FrontendGameType::Career)
        for (PlayerProfile* player : ActivePlayers())
            if (player->record.career.Current().RecordStageResult(player->rider))
                UpdateRatingsAfterRace(*player);
    AutoSaveSettingsAndProfiles();
}
