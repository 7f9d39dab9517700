#include "sound/StreamPlayer.h"

#include <algorithm>
#include <utility>

void StreamPlayer::Ask(const StreamWish& newWish)
{
    const std::lock_guard lock(mutex);
    wish = newWish;
    isNew = true;
    state = State::Busy;
}

StreamPlayer::State StreamPlayer::GetState()
{
    const std::lock_guard lock(mutex);
    return state;
}

bool StreamPlayer::TakeWish()
{
    const std::lock_guard lock(mutex);
    if (isNew)
        playing = wish;
    return std::exchange(isNew, false);
}

void StreamPlayer::Finish(State newState)
{
    playing = {};
    const std::lock_guard lock(mutex);
    if (!isNew)
        state = newState;
}

bool StreamPlayer::OpenFile()
{
    decoder.reset();
    file.emplace(playing.path);
    decoder.emplace([this](std::span<std::byte> bytes)
                    { return file->Read(bytes.data(), std::min(bytes.size(), size_t(file->BytesLeft()))); });
    if (!*decoder || decoder->Rate() != streamRate || decoder->Channels() > 2)
        decoder.reset();
    return decoder.has_value();
}

/// Fills frames from the file and returns how many there were. A single channel is heard on both sides.
size_t StreamPlayer::ReadFrames(std::span<int16_t> frames)
{
    if (decoder->Channels() == 2)
        return decoder->Read(frames) / 2;
    const size_t count = decoder->Read(frames.first(frames.size() / 2));
    for (size_t i = count; i-- > 0;)
        frames[2 * i] = frames[2 * i + 1] = frames[i];
    return count;
}

/// Music that begins again does so within the block: the beat goes on.
void StreamPlayer::FillBlock()
{
    std::span<int16_t> rest = ring.Next();
    for (bool hasRestarted = false; !rest.empty(); hasRestarted = true)
    {
        const size_t count = ReadFrames(rest);
        rest = rest.subspan(2 * count);
        const bool isEmpty = hasRestarted && count == 0;
        if (!rest.empty() && (!playing.again || isEmpty || !OpenFile()))
        {
            std::fill(rest.begin(), rest.end(), int16_t(0));
            decoder.reset();
            break;
        }
    }
    ring.Publish();
}

void StreamPlayer::Serve()
{
    if (TakeWish())
    {
        ring.Discard();
        decoder.reset();
        if (playing.path.empty())
            Finish(State::Over);
        else if (!OpenFile())
            Finish(State::Failed);
    }
    while (decoder && isHeard && ring.HasRoom())
        FillBlock();
    if (!decoder && !playing.path.empty() && ring.IsPlayed())
        Finish(State::Over);
}

void StreamPlayer::Mix(std::span<float> bus)
{
    const bool isCut = ring.IsDiscarded();
    const float target = isHeard && !isCut ? float(level) : 0.0f;
    const std::span<const int16_t> block = ring.Front();
    if (!block.empty() && (target > 0 || heardLevel > 0))
    {
        const size_t frames = bus.size() / 2, blockFrames = block.size() / 2;
        const float change = (target - heardLevel) / float(frames);
        for (size_t i = 0; i < frames; ++i, heardLevel += change)
        {
            const size_t from = i * blockFrames / frames; // another rate has another number of frames
            bus[2 * i] += float(block[2 * from]) * heardLevel;
            bus[2 * i + 1] += float(block[2 * from + 1]) * heardLevel;
        }
        heardLevel = target;
        ring.Pop();
    }
    if (!isCut)
        return;
    ring.PassOver();
    heardLevel = isHeard ? float(level) : 0.0f; // the next piece begins without a fade
}
