#include "gamedata/RecordedStream.h"

#include "gamedata/BikeGameData.h"

#include <algorithm>
#include <cstring>
#include <tuple>

bool IsBetterLap(const RecordedStream& lap, const RecordedStream& held)
{
    const auto rank = [](const RecordedStream& stream)
    { return std::tuple(stream.lapTime < 0, stream.lapInvalid, stream.lapTime); };
    return rank(lap) < rank(held);
}

bool HasValidLinks(const RecordedStream& stream)
{
    if (stream.size > stream.buffer.size())
        return false;
    size_t earliest = 0; // place of the next keyframe
    StreamPosition previous;
    for (StreamPosition at = stream.first;;)
    {
        const size_t offset = at.Offset();
        if (offset % 4 != 0 || offset < earliest || offset > stream.size ||
            stream.size - offset < sizeof(Keyframe))
            return false;
        Keyframe keyframe;
        std::memcpy(&keyframe, &stream.buffer[offset], sizeof keyframe);
        if (keyframe.previous != previous || keyframe.target < -1 || keyframe.target >= maxRaceBikes)
            return false;
        if (at == stream.last)
            return !keyframe.next;

        earliest = keyframe.endOfInputs.Offset();
        if (earliest < offset + sizeof keyframe)
            return false;
        previous = at;
        at = keyframe.next;
    }
}

bool StoreStream(const RecordedStream& stream, StreamHeader& header, std::vector<std::byte>& content)
{
    if (stream.size > stream.buffer.size())
        return false;
    content.assign(stream.buffer.begin(), stream.buffer.end());
    std::fill(content.begin() + long(stream.size), content.end(), std::byte(0));

    header = {.holdsStream = 1,
              .base = StreamPosition::base,
              .length = uint32_t(content.size()),
              .lapTime = stream.lapTime,
              .lapInvalid = stream.lapInvalid,
              .first = stream.first,
              .last = stream.last,
              .end = StreamPosition(stream.size)};
    return FindStoredStream(header, content).has_value();
}

std::optional<RecordedStream> FindStoredStream(const StreamHeader& header, std::span<std::byte> content)
{
    const RecordedStream stream{.buffer = content,
                                .size = header.end.Offset(),
                                .first = header.first,
                                .last = header.last,
                                .lapTime = header.lapTime,
                                .lapInvalid = header.lapInvalid != 0};
    const bool good = header.holdsStream == 1 && header.base == StreamPosition::base &&
                      header.length == content.size() && HasValidLinks(stream);
    return good ? std::optional(stream) : std::nullopt;
}

void CopyStream(const RecordedStream& from, RecordedStream& to)
{
    const std::span<std::byte> buffer = to.buffer;
    std::copy(from.buffer.begin(), from.buffer.end(), buffer.begin());
    to = from;
    to.buffer = buffer;
}
