#pragma once
// How riders did: the result of a race, and the tables of the same form in which careers keep qualifying sessions,
// races, standings and ratings.

#include "gamedata/Enumerations.h"

#include <array>
#include <span>
#include <vector>

class BikeGameData;
class RiderData;
struct CareerArea;

/// One rider in a table, stored in profiles in this layout.
struct ResultRow
{
    enum Kind : int32_t
    {
        Empty,
        Player, ///< the profile's own rider, in a player's slot
        BuiltIn
    };
    /// The most laps behind the winner that are counted.
    static constexpr int maxLapsBehind = 3;

    int32_t rider = -1; ///< number of the built-in rider, or of the slot in the low 16 bits
    int32_t kind = Empty;
    int32_t value = -1; ///< by table: ticks of the race or of the best lap, points, rating
    int32_t lapsBehind = -1;
    float seed = -1.0f; ///< 1 for the best rated rider to 100; -1 none
    uint16_t bikeModel = 0xFFFF;
    uint16_t spare[2] = {0xFFFF, 0xFFFF};
    uint8_t reserved[2] = {};

    ResultRow() = default;
    ResultRow(const RiderData& rider, int value, float seed, int lapsBehind = 0);

    /// Null for an empty row, and for a rider who is no longer there.
    const RiderData* GetRider() const;
    bool IsOfSameRider(const ResultRow& other) const;
};
static_assert(sizeof(ResultRow) == 28);

struct ResultTable
{
    std::array<ResultRow, 25> rows;

    bool IsEmpty() const;
    /// Null when the rider isn't there.
    const ResultRow* FindRider(const RiderData& rider) const;
    /// Puts a row into the place of the same rider's, or into the first empty one. A full table stays as it is.
    void Store(const ResultRow& row);
};
static_assert(sizeof(ResultTable) == 700);

/// The rows in use, best first, where less is better: times, and the rating table.
std::vector<const ResultRow*> InResultOrder(const ResultTable& table);
/// The same where more is better: points.
std::vector<const ResultRow*> InStandingsOrder(const ResultTable& table);
/// The place of a rider, from 0; -1 when the rider isn't there.
int PositionOfRider(std::span<const ResultRow* const> order, const RiderData& rider);

// Points and money; positions count from 0

/// By the rules of a championship; 0 for an unknown one.
int PointsForPosition(int championship, int position);
/// Difficulties count from 0, easy.
int ComputeRaceReward(int championship, int difficulty, int position);

// Ratings

/// The seed of a rating: 100 for a beginner to 1.
float RatingToSeed(float rating);
/// The points that a player may spend on a rider's skills, by the best rating ever reached.
int RatingBandTotal(const CareerArea& career);
/// What each rider's rating gains in a race; the ratings are given in finishing order.
std::vector<float> ComputeEloChanges(std::span<const float> ratings);

// The last race

struct RaceResults : ResultTable
{
    bool wasQuit = false; ///< the player gave up
};
/// Filled when a race is left, and kept until the next one.
extern RaceResults raceResults;

/// How one bike came through a race or a qualifying.
struct BikeOutcome
{
    const BikeGameData* entry = nullptr;
    bool finished = false;
    int finishTicks = 0, lapsBehind = 0;
    int bestLap = -1; ///< in ticks; -1 none
};
/// Called when a race is left, with its bikes in the order of their entries. Careers take what concerns them,
/// and what has changed is saved.
void RecordRaceResults(std::span<const BikeOutcome> bikes, bool wasQuit);
