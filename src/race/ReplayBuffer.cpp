#include "race/ReplayBuffer.h"

#include "files/AlignedStream.h"
#include "physics/Instances.h"
#include "physics/RaceConditions.h"
#include "race/Race.h"
#include "race/bike/ReplayFrame.h"

// The state of a race

void WriteRaceState(AlignedStream& stream, Race& race)
{
    for (const auto& bike : race.bikes)
        WriteBikeFrame(stream, *bike);
    for (const auto& bike : race.bikes)
        SerializeInputState(stream, bike->controls, true);
    for (const auto& instance : WorldInstances())
        WriteInstanceState(stream, *instance);
}

bool ReadRaceState(AlignedStream& stream, Race& race, bool isContinuous)
{
    for (const auto& bike : race.bikes)
        if (!ReadBikeFrame(stream, *bike, isContinuous))
            return false;
    for (const auto& bike : race.bikes)
        DeserializeInputState(stream, bike->controls, true);
    for (const auto& instance : WorldInstances())
        ReadInstanceState(stream, *instance);
    race.FindOrder();
    return !stream.Overflowed();
}

// Keyframes

/// What the game was doing, as recordings store it: a race, whose players may have finished.
static uint32_t StateWord(const Race& race)
{
    return race.start.step >= StartStep::PlayersFinished ? 0x41 : 1;
}

Keyframe ReplayBuffer::HeadOf(StreamPosition keyframe) const
{
    Keyframe head;
    std::memcpy(&head, &stream.buffer[keyframe.Offset()], sizeof head);
    return head;
}

std::pair<int, int> ReplayBuffer::Clocks() const
{
    return IsEmpty() ? std::pair(0, 0)
                     : std::pair(int(HeadOf(stream.first).clock),
                                 std::max(int(HeadOf(stream.last).clock), lastClock));
}

void ReplayBuffer::StoreHead(StreamPosition keyframe, const Keyframe& head)
{
    std::memcpy(&stream.buffer[keyframe.Offset()], &head, sizeof head);
}

static size_t AlignedSize(size_t size)
{
    return (size + 3) / 4 * 4;
}

bool ReplayBuffer::WriteKeyframe(Race& race, RaceBike* ghost)
{
    const size_t place = AlignedSize(stream.size);
    const ComputerRiders::Pedals& pedals = race.computerRiders.pedals;
    AlignedStream out(stream.buffer);
    out.SetPosition(place);
    out.Write(Keyframe{.gameStateFlags = StateWord(race),
                       .clock = race.clock,
                       .reserved = pedals.throttle | uint32_t(pedals.brake) << 16,
                       .next = {},
                       .previous = stream.last,
                       .target = ghost ? -1 : race.replay.target,
                       .endOfInputs = {}});
    if (ghost)
    {
        WriteBikeFrame(out, *ghost);
        SerializeInputState(out, ghost->controls, true);
    }
    else
        WriteRaceState(out, race);
    if (out.Overflowed() || AlignedSize(out.Position()) > stream.buffer.size())
        return false;

    const StreamPosition keyframe(place);
    if (stream.last)
    {
        Keyframe before = HeadOf(stream.last);
        before.next = keyframe;
        before.endOfInputs = StreamPosition(stream.size);
        StoreHead(stream.last, before);
    }
    else
        stream.first = keyframe;
    stream.last = keyframe;
    stream.size = AlignedSize(out.Position());
    return true;
}

bool ReplayBuffer::ReadKeyframe(Race& race, RaceBike* ghost, bool isContinuous)
{
    const Keyframe head = HeadOf(current);
    if (head.clock < 0) // a recording begins at the start signal
        return false;
    AlignedStream in(stream.buffer.first(stream.size));
    in.SetPosition(current.Offset() + sizeof(Keyframe));
    if (ghost)
    {
        if (!ReadBikeFrame(in, *ghost, isContinuous))
            return false;
        DeserializeInputState(in, ghost->controls, true);
    }
    else
    {
        race.clock = head.clock;
        race.lastClock = head.clock - 1;
        race.computerRiders.pedals = {uint16_t(head.reserved), uint16_t(head.reserved >> 16)};
        race.replay.target = head.target;
        if (!ReadRaceState(in, race, isContinuous))
            return false;
        race.start = {.step = FindRaceStep(race)};
    }
    cursor = AlignedSize(in.Position());
    return !in.Overflowed();
}

// Recording

void ReplayBuffer::StartRecording(Race& race, RaceBike* ghost)
{
    const std::span<std::byte> buffer = stream.buffer;
    stream = {.buffer = buffer};
    stream.turbo = raceConditions.turbo;
    current = {};
    isFull = !WriteKeyframe(race, ghost);
    keyframeSize = stream.size;
}

void ReplayBuffer::RecordTick(Race& race, RaceBike* ghost, bool withKeyframe)
{
    if (isFull)
        return;
    // The last keyframe must fit too: it shows how the recording ends.
    const bool isLast = stream.size + 2 * keyframeSize > stream.buffer.size();
    AlignedStream out(stream.buffer);
    out.SetPosition(stream.size);
    if (ghost)
        SerializeInputState(out, ghost->controls, false);
    else
        for (const auto& bike : race.bikes)
            if (bike->entry.IsPerson())
                SerializeInputState(out, bike->controls, false);
    isFull = out.Overflowed();
    if (isFull)
        return;
    stream.size = out.Position();
    lastClock = race.clock;
    if (withKeyframe || isLast)
        isFull = !WriteKeyframe(race, ghost) || isLast;
}

// Playing

bool ReplayBuffer::GoTo(StreamPosition keyframe)
{
    if (!keyframe)
        return false;
    current = keyframe;
    cursor = keyframe.Offset();
    return true;
}

bool ReplayBuffer::GoToStart()
{
    return GoTo(stream.first);
}
bool ReplayBuffer::GoToPrevious()
{
    return current && GoTo(HeadOf(current).previous);
}
bool ReplayBuffer::GoToNext()
{
    return current && GoTo(HeadOf(current).next);
}
bool ReplayBuffer::GoToEnd()
{
    return GoTo(stream.last);
}

bool ReplayBuffer::PlayTick(Race& race, RaceBike* ghost)
{
    if (!current)
        return false;
    const Keyframe head = HeadOf(current);
    const bool isContinuous = head.next && cursor == head.endOfInputs.Offset() && GoToNext();
    if (cursor == current.Offset() && !ReadKeyframe(race, ghost, isContinuous))
        return false;
    if (cursor >= stream.size)
        return false;

    AlignedStream in(stream.buffer.first(stream.size));
    in.SetPosition(cursor);
    const auto read = [&](RaceBike& bike)
    {
        CopyInputRecord(bike.controls, bike.previousControls);
        DeserializeInputState(in, bike.controls, false);
    };
    if (ghost)
        read(*ghost);
    else
        for (const auto& bike : race.bikes)
            if (bike->entry.IsPerson())
                read(*bike);
    cursor = in.Position();
    return !in.Overflowed();
}
