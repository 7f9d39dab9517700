#pragma once
// Several messages in one datagram. Each begins with its type byte; the lengths of all but the last are at the end of
// the datagram, in reverse order.
//
//     id (high byte first) | type, bytes | type, bytes | ... | lengths
//
// Bits 5 and 6 of a type byte say how many bytes its length takes, none for the last message.

#include "net/Packets.h"

#include <functional>

constexpr size_t longestDatagram = 1304;

/// Collects the messages for one receiver.
class DatagramBuilder
{
public:
    bool IsEmpty() const { return packet.size == 0; }
    /// Whether the datagram must be sent before a message of this size can be added.
    bool IsFullFor(size_t messageSize) const;
    /// A message that no datagram can hold is left out.
    void Add(std::span<const uint8_t> message);
    /// The finished datagram. Clear() comes next.
    std::span<const uint8_t> Finish(uint16_t sender);
    void Clear();

private:
    static constexpr size_t maxLengths = 8;

    SizedOutputPacket<longestDatagram> packet;
    size_t lastMessage = 0; ///< where it begins
    std::array<uint16_t, maxLengths> lengths{};
    size_t lengthCount = 0;
};

constexpr size_t datagramHeader = 2;
/// Who claims to have sent it; 0 for nobody in a session.
uint16_t ReadSender(std::span<const uint8_t> datagram);

/// Calls back with each message and its type until one is refused. What follows a damaged length is dropped.
/// False when a message was refused.
bool ForEachMessage(std::span<const uint8_t> datagram,
                    const std::function<bool(int type, std::span<const uint8_t> message)>& visit);
