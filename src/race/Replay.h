#pragma once
// Records a race by what people do, and plays it again: while it is on, after it, or from a file.
//
//     race->replay.Watch(*race, [] { ... });      // a page shows it; called back when the player has had enough
//     race->replay.Ask(ReplayRequest::SlowMotion);
//     SaveReplay(name, recordedRace);             // gamedata/ReplayFiles.h

#include "race/Ghosts.h"
#include "race/ReplayBuffer.h"

#include <deque>
#include <functional>

/// The last race that was recorded, or the one that LoadReplay has read.
extern RecordedStream recordedRace;

enum class ReplayRequest : uint8_t
{
    None,
    Pause,
    Rewind,
    Back, ///< to the keyframe before
    Step, ///< one tick
    SlowMotion,
    Play,
    Loop,
    Fast,
    Forward, ///< to the next keyframe
    End,     ///< to the last one
    Leave
};

class Replay
{
public:
    /// At each start of the race. Only a recording from a file outlasts it.
    void Reset(Race& race);

    /// Begins to show what is recorded; false when there is nothing. `left` is called when the player has had enough. A
    /// race that is still on then continues from where it was.
    bool Watch(Race& race, std::function<void()> left = {});
    void Ask(ReplayRequest request);
    /// Before each tick: does what was asked for, and fills in the controls of those who are played back.
    void PrepareTick(Race& race);
    /// After each tick.
    void Record(Race& race);
    /// The race's clock where the recording begins and ends; one from a file plays on for some seconds after that.
    std::pair<int, int> Clocks() const { return buffer.Clocks(); }

    int target = -1;                           ///< the bike that is worth watching
    bool isPlaying = false;                    ///< people's controls come from the recording
    ReplayRequest pace = ReplayRequest::Pause; ///< how it plays: Pause, or SlowMotion to Fast
    bool hasEnded = false;                     ///< nothing is left to play
    int jumps = 0;                             ///< rises when the race jumps to another moment

    Ghosts ghosts;

private:
    void ChooseTarget(Race& race);
    void NoteJump(const Race& race);
    bool Move(ReplayRequest request);
    void PlayTick(Race& race);
    void Leave(Race& race);

    ReplayBuffer buffer{recordedRace};
    bool isRecording = false;
    int interval = 0;                ///< ticks from keyframe to keyframe
    std::deque<ReplayRequest> asked; ///< at most four
    int wipeTicks = 0;               ///< until it starts over, behind the logo
    std::vector<std::byte> present;  ///< the race that was on when watching began
    std::function<void()> hasLeft;
};
