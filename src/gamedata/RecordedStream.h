#pragma once
// The recorded streams of replays and ghosts: what the recorder in src/race/ and the files of this folder both
// know about them. A stream begins with a keyframe, which holds the whole state of what is recorded. The inputs
// of the steps after it follow, then the next keyframe, and so on.

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

constexpr size_t replayStreamSize = 1'048'576;
constexpr size_t ghostStreamSize = 131'072;

/// A place in a stream, as the stream itself names it. The default is none.
class StreamPosition
{
public:
    StreamPosition() = default;
    explicit constexpr StreamPosition(size_t offset) : value(base + uint32_t(offset)) {}

    explicit constexpr operator bool() const { return value != 0; }
    /// From the start of the stream. For none it is beyond the end of any stream.
    constexpr size_t Offset() const { return value - base; }
    constexpr bool operator==(const StreamPosition&) const = default;

    static constexpr uint32_t base = 0x10000000; ///< so that the start of a stream is not none

private:
    uint32_t value = 0;
};

/// The head of a keyframe, at a multiple of 4. The state follows.
struct Keyframe
{
    uint32_t gameStateFlags = 0;
    int32_t clock = 0; ///< of the race, in ticks
    uint32_t reserved = 0;
    StreamPosition next, previous;
    int32_t target = -1;        ///< the bike that the cameras follow; -1 none yet
    StreamPosition endOfInputs; ///< none as long as there is no next keyframe
};
static_assert(sizeof(Keyframe) == 28);

/// What the recorder hands over to be saved, and gets when a file is loaded.
struct RecordedStream
{
    std::span<std::byte> buffer;    ///< the recorder's, as large as it is when nothing is recorded
    size_t size = 0;                ///< how much of it is recorded
    StreamPosition first{}, last{}; ///< keyframes

    int32_t lapTime = -1;   ///< of a ghost's lap, in ticks; -1 none
    bool lapInvalid = true; ///< the lap was not a valid one
    /// The physics ran with the turbo cheat, on longer steps. They must do so again when the stream is played,
    /// whatever the player has chosen by then.
    bool turbo = false;
};

/// Whether a ghost's lap is better than the one that is held. Any that counts is better than one that doesn't.
bool IsBetterLap(const RecordedStream& lap, const RecordedStream& held);

/// Whether the keyframes lie in their order within what is recorded, each linked with its neighbours and the last one
/// with the end. If so, the links are safe to follow.
bool HasValidLinks(const RecordedStream& stream);

// In files. The stream is always stored with its whole buffer, and its header separately.

struct StreamHeader
{
    uint8_t holdsStream = 0;
    uint8_t spare1[3] = {};
    uint32_t base = 0; ///< what the positions count from
    uint32_t length = 0;
    int32_t lapTime = -1;
    uint8_t lapInvalid = 1;
    uint8_t spare2[3] = {};
    StreamPosition first, last, end;
};
static_assert(sizeof(StreamHeader) == 32);

/// Makes a header and the stream's bytes for a file, without what the buffer holds beyond the end. False for
/// a stream that could not be played.
bool StoreStream(const RecordedStream& stream, StreamHeader& header, std::vector<std::byte>& content);
/// The stream that a file holds in `content`; none when it holds none that can be played.
std::optional<RecordedStream> FindStoredStream(const StreamHeader& header, std::span<std::byte> content);
/// Copies a stream into another one's buffer of the same size.
void CopyStream(const RecordedStream& from, RecordedStream& to);
