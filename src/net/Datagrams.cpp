#include "net/Datagrams.h"

enum TypeBits : uint8_t
{
    ShortLength = 0x20, ///< one byte
    LongLength = 0x40,  ///< two
    LengthBits = 0x60
};

bool DatagramBuilder::IsFullFor(size_t messageSize) const
{
    if (IsEmpty())
        return false;
    return lengthCount * 2 + 2 + packet.size + messageSize > longestDatagram || lengthCount >= maxLengths;
}

void DatagramBuilder::Add(std::span<const uint8_t> message)
{
    if (message.empty() || datagramHeader + message.size() > longestDatagram)
        return;
    if (IsEmpty())
        packet.Put<uint16_t>(0);
    else
    {
        const size_t length = packet.size - lastMessage;
        const uint8_t type = uint8_t(packet.Bytes()[lastMessage] | (length < 256 ? ShortLength : LongLength));
        packet.position = lastMessage;
        packet.Put(type);
        packet.position = packet.size;
        lengths[lengthCount++] = uint16_t(length);
    }
    lastMessage = packet.size;
    packet.Write(message);
}

std::span<const uint8_t> DatagramBuilder::Finish(uint16_t sender)
{
    while (lengthCount > 0)
        if (const uint16_t length = lengths[--lengthCount]; length < 256)
            packet.Put(uint8_t(length));
        else
            packet.Put(length);
    packet.position = 0;
    packet.Put(uint8_t(sender >> 8), uint8_t(sender));
    return packet.Bytes();
}

void DatagramBuilder::Clear()
{
    packet.Rewind();
    lengthCount = 0;
}

uint16_t ReadSender(std::span<const uint8_t> datagram)
{
    return datagram.size() < datagramHeader ? 0 : uint16_t(datagram[0] << 8 | datagram[1]);
}

bool ForEachMessage(std::span<const uint8_t> datagram,
                    const std::function<bool(int, std::span<const uint8_t>)>& visit)
{
    size_t begin = datagramHeader, end = datagram.size();
    while (begin < end)
    {
        const uint8_t type = datagram[begin];
        size_t length = end - begin;
        if (const int form = type & LengthBits; form == ShortLength || form == LongLength)
        {
            const size_t lengthSize = form == ShortLength ? 1 : 2;
            if (length <= lengthSize)
                return true;
            end -= lengthSize;
            length = form == ShortLength ? datagram[end] : size_t(datagram[end + 1] << 8 | datagram[end]);
        }
        if (length < 1 || length > end - begin)
            return true;
        if (!visit(type & ~LengthBits, datagram.subspan(begin, length)))
            return false;
        begin += length;
    }
    return true;
}
