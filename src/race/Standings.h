#pragma once
// Who is ahead, who has finished, and what the race leaves in the profiles of its players.

#include <cstdint>
#include <optional>
#include <vector>

class RaceBike;
struct Race;

/// Once a tick, when all bikes have moved: the running order, places, and the laps that are still to be ridden.
void UpdatePositions(Race& race);
/// From 0, by whatever the race counts; the same on the road as in the table at the end.
int PlaceInRace(const RaceBike& bike);
/// The bikes by their best laps.
std::vector<RaceBike*> OrderByBestLap(const Race& race);
/// Time and laps behind in one number that can be compared, as sessions exchange it.
uint32_t PackFinish(const RaceBike& bike);
int TicksOf(uint32_t packedFinish);
int LapsDownOf(uint32_t packedFinish);
/// What a rider has scored by stunts or in a game of tag; -1 in other races.
int PointsInRace(const RaceBike& bike);

/// How a race went for a rider, whose gestures show it. Replays store the numbers.
enum class Outcome : int32_t
{
    None, ///< nothing was at stake
    Won,
    TopTen, ///< among the first ten
    Other
};
/// By place; Other where nobody rides for places.
Outcome OutcomeFor(const RaceBike& bike);

/// A line of the table at the end. See-through bikes come last, below two empty lines.
struct Standing
{
    const RaceBike* bike = nullptr;  ///< null: an empty line
    int place = 0;                   ///< from 0
    int ticks = 0;                   ///< of the whole race
    int gap = 0;                     ///< ticks behind the first line
    int lapsDown = 0;                ///< behind the leader, up to 3; the gap means nothing then
    std::optional<int> ratingGain{}; ///< only in career races: no others keep ratings
};
std::vector<Standing> ListStandings(const Race& race);
/// Where players on one screen ride for points, computer riders are left out.
bool IsInTable(const RaceBike& bike);

/// Before the race is started over: players keep the times that they have ridden.
void RecordBestTimes(const Race& race);
/// When the race is left: best times and the career of everybody who plays here.
void RecordRace(const Race& race, bool wasQuit);
