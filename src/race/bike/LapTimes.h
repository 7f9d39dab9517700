#pragma once
// How long a bike's race, laps, sectors and splits took. All times are ticks of 1/60 s.

#include <array>
#include <cstdint>

class RaceBike;
struct Race;
struct Track;

struct LapTimes
{
    static constexpr uint32_t none = UINT32_MAX; ///< slower than any time

    /// `whole` also forgets the best times.
    void Reset(RaceBike& bike, bool whole);
    /// Once a tick.
    void Update(RaceBike& bike);
    /// The race has gone on for so many ticks without the bike. Its laps take longer, but its stunts have as much time
    /// as those of the others.
    void AddMissedTicks(int ticks);

    uint32_t race = 0;    ///< while there were laps to ride
    int lapsDown = 0;     ///< behind the leader, up to 3
    uint32_t lastLap = 0; ///< none when it did not count
    uint32_t bestLap = none;
    uint32_t lastLapShown = none; ///< whether it counted or not
    uint32_t bestLapInRace = none;
    bool lastLapExcluded = false;

    int lapStart = 0; ///< on the race's clock
    int penalty = 0;  ///< ticks added to this lap for leaving the road
    bool running = false;
    int timeLimit = 0;

    enum SectorResult : uint8_t
    {
        NoResult,
        Normal,
        OwnBest,
        BestOfAll
    };
    /// Sectors are counted over the whole race: (lap - 1) x sectors of a lap + sector.
    int farthestSector = 0, previousFarthest = -1, lastSector = -1;
    uint32_t sectorTime = none; ///< of the lap, at the end of the last sector
    std::array<uint32_t, 4> bestSectors{none, none, none, none};
    std::array<SectorResult, 3> sectorResults{};
    std::array<int, 3> sectorClocks{};
    std::array<int, 3> sectorsShownUntil{-1, -1, -1}; ///< -1: until the next one

    int split = -1, splitStart = -1;
    uint32_t splitTime = none;
    std::array<uint32_t, 45> bestSplits{};

private:
    void UpdateSector(RaceBike& bike);
    void EndSector(RaceBike& bike);
    void EndLap(RaceBike& bike);
    void UpdateSplit(RaceBike& bike);
};

/// The sector of a place along the lap, from 0.
int FindTimingSector(const Track& track, uint16_t place);
/// When the bike at a running position finishes in this tick, everybody behind it finishes at the next crossing of
/// the line.
void EndRaceForBikesBehind(Race& race, int position);
