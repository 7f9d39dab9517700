#pragma once
// A recorded stream with the head that writes and reads it. It holds the whole race, or the one bike of a ghost.
// Keyframes hold every state; between them are only people's controls, tick by tick, from which the race is simulated
// again.

#include "gamedata/RecordedStream.h"

#include <utility>

class AlignedStream;
class RaceBike;
struct Race;

class ReplayBuffer
{
public:
    explicit ReplayBuffer(RecordedStream& stream) : stream(stream) {}

    // Below, `ghost` is the only bike that is recorded or played; null: the whole race.

    // Recording

    /// Forgets what was recorded and writes the first keyframe.
    void StartRecording(Race& race, RaceBike* ghost = nullptr);
    /// One tick: its controls, and a keyframe after them when it is time for one. A full stream ends with the last tick
    /// that fits.
    void RecordTick(Race& race, RaceBike* ghost, bool withKeyframe);

    // Playing

    /// Reads a tick's controls, and a keyframe before them where there is one. False at the end, or where the recording
    /// is damaged.
    bool PlayTick(Race& race, RaceBike* ghost = nullptr);
    /// Go to a keyframe: the tick after it is played next. False when there is none.
    bool GoToStart();
    bool GoToPrevious();
    bool GoToNext();
    bool GoToEnd();
    void StopPlaying() { current = {}; }

    bool IsEmpty() const { return !stream.first; }
    /// The race's clock where the recording begins and ends; for one from a file, the end is its last keyframe.
    std::pair<int, int> Clocks() const;
    bool IsPlaying() const { return bool(current); }

    RecordedStream& stream;

private:
    bool WriteKeyframe(Race& race, RaceBike* ghost);
    bool ReadKeyframe(Race& race, RaceBike* ghost, bool isContinuous);
    Keyframe HeadOf(StreamPosition keyframe) const;
    void StoreHead(StreamPosition keyframe, const Keyframe& head);
    bool GoTo(StreamPosition keyframe);

    size_t keyframeSize = 0;  ///< of the first one
    bool isFull = false;      ///< nothing is recorded any more
    int lastClock = 0;        ///< of the race, when the last tick was recorded
    StreamPosition current{}; ///< the keyframe whose inputs are played
    size_t cursor = 0;        ///< the next byte to read
};

/// The whole state of a race, for keyframes and for returning to a race that only stopped for its replay.
void WriteRaceState(AlignedStream& stream, Race& race);
/// False when the recording is damaged, and only part of it was read. `isContinuous`: the race came here tick by tick,
/// without a jump.
bool ReadRaceState(AlignedStream& stream, Race& race, bool isContinuous = false);
