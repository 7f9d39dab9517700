#pragma once
// A list of all riders as pages in a race show it: place, name, what the rating gains, and up to two times.

#include "ui/Look.h"

struct RiderRow
{
    std::string place = {}, name = {}, rating = {}, time = {}, best = {};
    bool isPlayer = false;   ///< of this machine: the row has a light plate
    bool isQuickest = false; ///< rode the fastest lap
};

/// From the top bar down, on the left side of the page. Twenty rows fill it.
void DrawRiderTable(const std::vector<RiderRow>& rows);
constexpr float riderTableEnd = 0.605f, riderTableBest = 0.575f;

class RaceBike;
struct Race;
/// The time of a lap, or dashes.
std::string LapText(uint32_t ticks);
/// The lap that a rider is on, and of how many if that is known.
std::string DescribeLap(const RaceBike& bike);
/// Computer riders earn no points: where those count, they have no place.
bool HasPlace(const RaceBike& bike);
int CountPlaces(const Race& race);
/// Whether a player of this machine rides it.
bool IsPlayedHere(const RaceBike& bike);
