#pragma once
// Records a race by what people do, and rides it again.

#include <cstdint>

enum class ReplayRequest : uint8_t
{
    None,
    Pause,
    Rewind,
    Back,
    Step,
    SlowMotion,
    Play,
    Loop,
    Fast,
    Forward,
    End,
    Leave
};

struct Replay
{
    void Ask(ReplayRequest /*request*/) {}
    /// Once a step: does what was asked for.
    void Obey() {}
    int target = -1;        ///< the bike that is worth watching
    bool isPlaying = false; ///< people's controls come from the recording
};
