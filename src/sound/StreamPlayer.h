#pragma once
// A file that sounds while it is decoded. Three threads share a player: the main thread says what is wanted, the decoder
// fills blocks, and the mixer plays them.

#include "files/Channels.h"
#include "platform/SoundFile.h"
#include "sound/Shared.h"
#include "sound/Streams.h"

#include <atomic>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

constexpr int streamRate = 44100; ///< of every file

/// Decoded sound on its way from one thread to another: frames of left and right in blocks, as many as the mixer wants at
/// a time. Neither side waits for the other.
class BlockRing
{
public:
    void SetBlockSize(int newFrames)
    {
        frames = newFrames;
        samples.resize(blockCount * FrameSpace());
    }

    // The decoder's side

    bool HasRoom() const { return written - read.load(std::memory_order_acquire) < blockCount; }
    std::span<int16_t> Next() { return Block(written); }
    void Publish() { written.store(written + 1, std::memory_order_release); }
    /// The mixer skips what is left.
    void Discard() { discarded.store(written, std::memory_order_release); }
    bool IsPlayed() const { return CountFrom(read.load(std::memory_order_acquire)) == 0; }

    // The mixer's side

    bool IsDiscarded() const { return int32_t(discarded.load(std::memory_order_acquire) - read) > 0; }
    void PassOver() { read.store(discarded, std::memory_order_release); }
    /// Empty when there is nothing to play.
    std::span<const int16_t> Front() { return CountFrom(read) == 0 ? std::span<int16_t>() : Block(read); }
    void Pop() { read.store(read + 1, std::memory_order_release); }

private:
    static constexpr uint32_t blockCount = 128;

    size_t FrameSpace() const { return size_t(2 * frames); }
    std::span<int16_t> Block(uint32_t number)
    {
        return std::span(samples).subspan(number % blockCount * FrameSpace(), FrameSpace());
    }
    /// The newest block waits until another follows: a piece ends with its last whole block, not with padding.
    uint32_t CountFrom(uint32_t first) const
    {
        const uint32_t count = written.load(std::memory_order_acquire) - first;
        return count > 1 ? count - 1 : 0;
    }

    int frames = 0;
    std::vector<int16_t> samples;
    std::atomic<uint32_t> written = 0, read = 0, discarded = 0;
};

/// What is wanted of a player.
struct StreamWish
{
    std::string path;   ///< empty: silence
    bool again = false; ///< it starts again at its end
};

class StreamPlayer
{
public:
    enum class State
    {
        Busy,
        Over,
        Failed
    };

    // The main thread's

    StreamKind kind{};
    std::string path;
    int startStep = 0, delay = 0;
    int failures = 0; ///< pieces in a row that can't be played
    void Ask(const StreamWish& newWish);
    /// What has become of the last wish.
    State GetState();
    Shared<float> level;
    Shared<bool> isHeard = false; ///< else the stream stands still

    // The decoder's

    void SetBlockSize(int frames) { ring.SetBlockSize(frames); }
    void Serve();

    // The mixer's

    void Mix(std::span<float> bus);

private:
    bool TakeWish();
    bool OpenFile();
    size_t ReadFrames(std::span<int16_t> frames);
    void FillBlock();
    void Finish(State newState);

    std::mutex mutex; ///< for the next three
    StreamWish wish;
    bool isNew = false;
    State state = State::Over;

    StreamWish playing;                         ///< the decoder's own
    std::optional<platform::SoundFile> decoder; ///< gone when its file is over
    std::optional<Loader> file;                 ///< a new one each time: it stays with its first channel

    BlockRing ring;
    float heardLevel = 0; ///< the mixer's own
};
