#include "input/Input.h"

#include "files/AlignedStream.h"

#include <algorithm>
#include <cstdlib>

/// The pedals and axes, in the order of a recording.
static std::array<uint8_t, 7> RecordedBytes(const RiderInput& r)
{
    return {uint8_t(r.steer), uint8_t(r.rider), r.throttle, r.brake, r.frontBrake, r.backBrake, r.analogue4};
}

void Input::Clear()
{
    *this = {};
}

/// Worn sticks and triggers don't come to rest where they should.
static bool IsHeld(const RiderInput& r)
{
    constexpr int deadZone = 31;
    const std::initializer_list<int> positions = {
        r.steer, r.rider, r.throttle, r.brake, r.frontBrake, r.backBrake, r.analogue4, r.stick2X, r.stick2Y};
    return r.buttons ||
           std::ranges::any_of(positions, [](int position) { return std::abs(position) > deadZone; });
}

void Input::UpdateEdges(bool deriveAxes)
{
    pressed = repeated = buttons & ~previous;
    previous = buttons;
    for (size_t i = 0; i < heldSteps.size(); ++i)
    {
        int& steps = heldSteps[i];
        steps = buttons >> i & 1 ? steps + 1 : 0;
        if (steps > 32 && (steps - 33) % 6 == 0)
            repeated |= 1u << i;
    }
    if (deriveAxes)
    {
        const auto axis = [&](uint32_t low, uint32_t high) {
            return int8_t(buttons & low ? -127 : buttons & high ? 127 : 0);
        };
        menuX = axis(ButtonLeft, ButtonRight);
        menuY = axis(ButtonDown, ButtonUp);
        stick2X = stick2Y = 0;
    }
    if (IsHeld(*this))
        idleSteps = 0;
}

void CopyInputRecord(const Input& from, Input& to)
{
    const uint8_t left = to.leftControl, right = to.rightControl;
    const RiderInput recorded = to.recorded;
    to = from;
    to.leftControl = left;
    to.rightControl = right;
    to.recorded = recorded;
}

// Recordings

static void SetRecordedBytes(RiderInput& r, const std::array<uint8_t, 7>& bytes)
{
    r.steer = int8_t(bytes[0]);
    r.rider = int8_t(bytes[1]);
    r.throttle = bytes[2];
    r.brake = bytes[3];
    r.frontBrake = bytes[4];
    r.backBrake = bytes[5];
    r.analogue4 = bytes[6];
}

// A change byte tells which of the seven bytes follow, by its low bits, and whether the buttons do, by its
// highest. Only the buttons that act on the bike are worth a record.
constexpr uint8_t buttonsChanged = 0x80;
constexpr uint32_t recordedButtons = ButtonShiftUp | ButtonShiftDown | ButtonGlanceBack;

void SerializeInputState(AlignedStream& stream, Input& input, bool full)
{
    const auto bytes = RecordedBytes(input), before = RecordedBytes(input.recorded);
    if (full)
    {
        stream.Write(input.previous);
        stream.Write(input.buttons);
        for (uint8_t byte : bytes)
            stream.Write(byte);
        stream.Write(uint8_t(0));
    }
    else
    {
        uint8_t changes = (input.buttons ^ input.recorded.buttons) & recordedButtons ? buttonsChanged : 0;
        for (size_t i = 0; i < bytes.size(); ++i)
            changes |= uint8_t((bytes[i] != before[i]) << i);
        stream.Write(changes);
        for (size_t i = 0; i < bytes.size(); ++i)
            if (changes >> i & 1)
                stream.Write(bytes[i]);
        if (changes & buttonsChanged)
            stream.Write(input.buttons);
    }
    input.recorded = input;
}

void DeserializeInputState(AlignedStream& stream, Input& input, bool full)
{
    auto bytes = RecordedBytes(input);
    if (full)
    {
        input.previous = stream.Read<uint32_t>();
        input.buttons = stream.Read<uint32_t>();
        for (uint8_t& byte : bytes)
            byte = stream.Read<uint8_t>();
        stream.Read<uint8_t>();
        SetRecordedBytes(input, bytes);
    }
    else
    {
        const auto changes = stream.Read<uint8_t>();
        for (size_t i = 0; i < bytes.size(); ++i)
            if (changes >> i & 1)
                bytes[i] = stream.Read<uint8_t>();
        SetRecordedBytes(input, bytes);
        if (changes & buttonsChanged)
            input.buttons = stream.Read<uint32_t>();
        input.UpdateEdges(true);
    }
    input.recorded = input;
}
