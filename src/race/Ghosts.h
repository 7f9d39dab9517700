#pragma once
// The player's best lap rides along, see-through: first the one that was loaded before the race, then the best one of
// the race itself.

#include "race/ReplayBuffer.h"

#include <array>

/// The lap that LoadBuiltInGhost has read for the next race; empty for none.
extern RecordedStream loadedGhost;

class Ghosts
{
public:
    Ghosts();

    /// At each start of the race.
    void Reset(Race& race);
    /// Before each tick.
    void Ride(Race& race);
    /// After each tick: records the player, and keeps a better lap.
    void Record(Race& race);

    /// The lap that the ghost rides.
    const RecordedStream& BestLap() const { return playing->stream; }
    bool isWorthSaving = false; ///< it was ridden since the race was loaded

private:
    void FinishLap(Race& race);
    void KeepLap(Race& race);

    std::array<ReplayBuffer, 2> buffers;
    ReplayBuffer *playing = &buffers[0], *recording = &buffers[1];
    int ridden = 1;           ///< entry of the ghost that rides: the loaded lap's, then the race's own
    bool isRecording = false; ///< a lap has begun
    bool starts = false;      ///< the ghost sets out with the next tick
};
