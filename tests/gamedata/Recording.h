#pragma once
// A small recording, as the recorder would make it.

#include "gamedata/RecordedStream.h"

#include <cstring>

/// Keyframes with some inputs after each.
class Recording
{
public:
    explicit Recording(size_t bufferSize, int keyframes = 3) : memory(bufferSize)
    {
        stream.buffer = memory;
        stream.lapTime = 5000;
        stream.lapInvalid = false;
        for (int i = 0; i < keyframes; ++i)
            AddKeyframe();
    }
    Recording(const Recording&) = delete;

    void AddKeyframe()
    {
        Keyframe keyframe;
        keyframe.clock = clock += 150;
        keyframe.previous = stream.last;
        const StreamPosition at((stream.size + 3) / 4 * 4);
        if (stream.last)
        {
            Keyframe before = At(stream.last);
            before.endOfInputs = StreamPosition(stream.size);
            before.next = at;
            Put(stream.last, before);
        }
        else
            stream.first = at;
        Put(at, keyframe);
        stream.last = at;
        const size_t state = at.Offset() + sizeof keyframe;
        std::memset(&memory[state], 'k', 100);
        std::memset(&memory[state + 100], 'i', 33);
        stream.size = state + 133;
    }

    Keyframe At(StreamPosition at) const
    {
        Keyframe keyframe;
        std::memcpy(&keyframe, &memory[at.Offset()], sizeof keyframe);
        return keyframe;
    }
    void Put(StreamPosition at, const Keyframe& keyframe)
    {
        std::memcpy(&memory[at.Offset()], &keyframe, sizeof keyframe);
    }

    RecordedStream stream;
    std::vector<std::byte> memory;

private:
    int clock = 0;
};
