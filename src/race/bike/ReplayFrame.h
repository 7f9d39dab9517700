#pragma once
// What a replay's keyframe holds of one bike, its computer rider and its rider. The controls follow separately.

class AlignedStream;
class RaceBike;

/// Writing brings the bike into exactly the state that reading will give, so the race may go on after it.
void WriteBikeFrame(AlignedStream& stream, RaceBike& bike);
/// False when the recording is damaged: playback must end, for the bike may be half restored. `isContinuous`: it came
/// here tick by tick, without a jump.
bool ReadBikeFrame(AlignedStream& stream, RaceBike& bike, bool isContinuous = false);
