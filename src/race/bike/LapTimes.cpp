#include "race/bike/LapTimes.h"

#include "core/Cheats.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "race/Race.h"

#include <algorithm>

constexpr uint32_t shortestLap = 900; ///< 15 seconds; a quicker one is a mistake

static bool IsComputerInGPQualify(const RaceBike& bike)
{
    return raceSettings.mode == GameMode::GPQualify && bike.entry.IsComputer();
}

/// A computer rider's time in the qualifying of the career's event; 0 without one.
static uint32_t QualifyingTime(const RaceBike& bike)
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    const int event = TrackToEvent(raceSetup.track);
    if (players.empty() || !bike.data.rider || event < 0)
        return 0;
    const ResultRow* row =
        players.front()->record.career.Current().qualifying[size_t(event)].FindRider(*bike.data.rider);
    return row ? uint32_t(std::max(row->value, 0)) : 0;
}

/// The best lap that a bike brings with it.
static uint32_t KnownBestLap(const RaceBike& bike)
{
    const GameMode mode = raceSettings.mode;
    if (bike.entry.IsComputer() && (mode == GameMode::GPQualify || mode == GameMode::ExtremeQualify))
        return QualifyingTime(bike);
    const int player = bike.data.LocalPlayer();
    if (player < 0 || raceSettings.scoring == Scoring::Qualify || mode != GameMode::TimeTrial)
        return LapTimes::none;
    return uint32_t(int(playerGameData[size_t(player)].bestLap));
}

void LapTimes::Reset(RaceBike& bike, bool whole)
{
    const LapTimes before = *this;
    *this = {};
    if (whole)
    {
        bestLap = bestLapInRace = KnownBestLap(bike);
        timeLimit = raceSettings.timeLimit * 60;
    }
    else
    {
        lastLap = before.lastLap;
        bestLap = before.bestLap;
        lastLapShown = before.lastLapShown;
        bestLapInRace = before.bestLapInRace;
        bestSectors = before.bestSectors;
        timeLimit = before.timeLimit;
        lapStart = bike.race.clock;
    }
    bestSplits.fill(none);
    bike.splitInvalid = bike.lastSplitInvalid = bike.lapInvalid = bike.lapExcluded = false;
}

// Sectors

int FindTimingSector(const Track& track, LapPlace place)
{
    const int last = int(track.sectors.size());
    const LapPlace r = track.FromStart(place);
    for (int i = 0; i <= last; ++i)
    {
        const LapPlace from = i ? track.sectors[size_t(i - 1)] : LapPlace(0);
        const LapPlace to = i < last ? track.sectors[size_t(i)] : LapPlace(0);
        const bool holds = to == 0     ? r >= from
                           : from < to ? r >= from && r < to
                                       : from > to && (r >= from || r <= to); // across the start line
        if (holds)
            return i;
    }
    return 0;
}

void LapTimes::EndSector(RaceBike& bike)
{
    Race& race = bike.race;
    const int sectors = int(race.track.sectors.size()) + 1;
    lastSector = previousFarthest;
    sectorTime = uint32_t(race.clock - lapStart);
    const int sector = (lastSector % sectors + sectors) % sectors;

    SectorResult result = Normal;
    if (sectorTime < bestSectors[size_t(sector)])
    {
        bestSectors[size_t(sector)] = sectorTime;
        result = OwnBest;
    }
    auto& best = race.bestSectors[size_t(sector)];
    if (sectorTime < best.second)
    {
        result = BestOfAll;
        if (lastSector >= 0 && !bike.lapExcluded && !bike.entry.IsGhost())
            best = {bike.index, sectorTime};
    }

    if (sector == sectors - 1)
        sectorsShownUntil = {race.clock + 15, race.clock + 10, race.clock + 5};
    else
    {
        sectorResults[size_t(sector)] = result;
        sectorClocks[size_t(sector)] = race.clock;
        sectorsShownUntil[size_t(sector)] = -1;
    }
}

void LapTimes::UpdateSector(RaceBike& bike)
{
    const Track& track = bike.race.track;
    const int sectors = int(track.sectors.size()) + 1;
    farthestSector = std::max(farthestSector,
                              (bike.cursor.lap - 1) * sectors + FindTimingSector(track, bike.cursor.place));
    if (previousFarthest != -1 && farthestSector > previousFarthest)
        EndSector(bike);
}

// Laps

void LapTimes::EndLap(RaceBike& bike)
{
    const int clock = bike.race.clock;
    const auto lap = uint32_t(clock - lapStart);
    lapStart = clock;
    penalty = 0;
    const bool isInvalid = bike.lapInvalid || lap < shortestLap;
    const bool keepsBest = IsComputerInGPQualify(bike);
    if (lap < bestLapInRace && !keepsBest && !bike.lapExcluded)
        bestLapInRace = lap;
    if (lap < bestLap && !keepsBest && !isInvalid)
        bestLap = lap;
    lastLapShown = lap;
    lastLap = isInvalid ? none : lap;
    lastLapExcluded = bike.lapExcluded;
    if (!raceSettings.ghostBike)
        bike.lapExcluded = false;
}

// Splits

/// The split that the bike is riding through, counted over the whole race.
static int SplitInRace(const RaceBike& bike)
{
    const Track& track = bike.race.track;
    const int count = int(track.splits.size());
    const bool reversed = initCheats[Cheat::ReverseTrack];
    int split = track.FindSplit(bike.cursor.point);
    if (reversed)
        split = (split + 1) % count;
    // The last split reaches over the start line into the next lap.
    const bool isBehindLine = track.FromStart(bike.cursor.place) < 32767;
    const int lapsBefore = bike.cursor.lap - (split == count - 1 && isBehindLine ? 2 : 1);
    return split + lapsBefore * count - (reversed ? 1 : 0);
}

void LapTimes::UpdateSplit(RaceBike& bike)
{
    Track& track = bike.race.track;
    if (track.splits.empty())
        return;
    const int clock = bike.race.clock, now = SplitInRace(bike), count = int(track.splits.size());
    if (split == -1)
    {
        if (now != 0)
            return;
        split = 0;
        splitStart = clock;
        return;
    }
    if (now <= split)
        return;
    const int ended = split % count;
    splitTime = uint32_t(clock) - uint32_t(splitStart); // it may have begun before the clock was set
    // Other machines report their players' times themselves: copies are some ticks early or late.
    if (bike.IsLocalPlayer() && !bike.splitInvalid && !bike.entry.ghosted)
    {
        track.RecordSplitBest(ended, splitTime, bike.index, bike.race.isShared);
        if (ended < int(bestSplits.size()))
            bestSplits[size_t(ended)] = std::min(bestSplits[size_t(ended)], splitTime);
    }
    split = now;
    splitStart = clock;
    bike.lastSplitInvalid = bike.splitInvalid;
    bike.splitInvalid = false;
}

// A tick

/// Whether the time runs from this tick on.
static bool Starts(const RaceBike& bike)
{
    if (bike.HasFinished())
        return false;
    if (raceSettings.pitLaneStart && raceSettings.scoring != Scoring::Qualify)
        return bike.cursor.lap > 0;
    return bike.race.clock >= 0;
}

/// The race's clock jumps when it follows a session's. Whoever skips ticks must not gain by it.
static int MissedTicks(const Race& race)
{
    return std::max(race.clock - std::max(race.lastClock, -1) - 1, 0);
}

void LapTimes::AddMissedTicks(int ticks)
{
    race += uint32_t(ticks);
    if (raceSettings.scoring == Scoring::Stunt)
        timeLimit += ticks;
}

void LapTimes::Update(RaceBike& bike)
{
    if (bike.race.replay.isPlaying)
        return;
    if (!running && Starts(bike))
    {
        running = true;
        if (raceSettings.pitLaneStart && raceSettings.scoring != Scoring::Qualify)
        {
            lapStart = std::max(bike.race.clock, 0); // the way to the line is not part of the lap
            return;
        }
    }
    if (running)
    {
        if (bike.isPenalised)
        {
            --lapStart;
            ++penalty;
        }
        AddMissedTicks(MissedTicks(bike.race));
        if (!bike.HasFinished())
            ++race;
        const auto& order = bike.race.order;
        lapsDown = order.empty() ? 0 : std::clamp(order.front()->laps - bike.laps, 0, 3);
        UpdateSector(bike);
        if (bike.crossedLine)
            EndLap(bike);
        previousFarthest = farthestSector;
        UpdateSplit(bike);
        if (bike.HasFinished())
            running = false;
    }
    if (const int player = bike.data.LocalPlayer(); player >= 0)
        playerGameData[size_t(player)].bestLap = int(bestLap);
}

void EndRaceForBikesBehind(Race& race, int position)
{
    const RaceBike& first = *race.order[size_t(position)];
    if (!first.HasFinished() || !first.crossedLine)
        return;
    for (size_t i = size_t(position) + 1; i < race.order.size(); ++i)
        if (RaceBike& bike = *race.order[i]; !bike.HasFinished())
            bike.laps = bike.cursor.highestLap;
}
