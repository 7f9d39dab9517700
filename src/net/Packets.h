#pragma once
// Messages as bytes. Numbers are little-endian.
//
//     SizedOutputPacket<16> packet;      InputPacket message(bytes);
//     packet.Put(uint8_t(24), peer.id);  const auto type = message.Get<uint8_t>();
//                                        if (message.IsShort()) ... // nothing read from it counts

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>

class OutputPacket
{
public:
    OutputPacket(const OutputPacket&) = delete;

    /// At the position, which moves on. What doesn't fit is cut: no message of ours is that long.
    void Write(std::span<const uint8_t> bytes)
    {
        const size_t count = bytes.size() < capacity - position ? bytes.size() : capacity - position;
        if (count == 0)
            return;
        changed |= std::memcmp(buffer + position, bytes.data(), count) != 0;
        std::memcpy(buffer + position, bytes.data(), count);
        position += count;
        size = size > position ? size : position;
    }
    /// One after the other.
    template <class... T>
    void Put(const T&... values)
    {
        static_assert((std::is_trivially_copyable_v<T> && ...));
        (Write({reinterpret_cast<const uint8_t*>(&values), sizeof values}), ...);
    }
    /// Empty; the old bytes stay below, to be compared with the new ones.
    void Rewind()
    {
        size = position = 0;
        changed = false;
    }
    std::span<const uint8_t> Bytes() const { return {buffer, size}; }

    size_t size = 0, position = 0;
    bool changed = false; ///< some byte is not what it was; growing alone does not count

protected:
    OutputPacket(uint8_t* buffer, size_t capacity) : buffer(buffer), capacity(capacity) {}

private:
    uint8_t* const buffer;
    const size_t capacity;
};

template <size_t Size>
class SizedOutputPacket : public OutputPacket
{
public:
    SizedOutputPacket() : OutputPacket(data, Size) {}

private:
    uint8_t data[Size] = {};
};

/// Reads a message that may end anywhere. Past its end everything is 0.
class InputPacket
{
public:
    explicit InputPacket(std::span<const uint8_t> bytes) : bytes(bytes) {}

    template <class T>
    T Get()
    {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_same_v<T, bool>);
        T value{};
        if (Left() < sizeof value)
        {
            isShort = true;
            position = bytes.size();
        }
        else
        {
            std::memcpy(&value, bytes.data() + position, sizeof value);
            position += sizeof value;
        }
        return value;
    }
    size_t Left() const { return bytes.size() - position; }
    bool IsShort() const { return isShort; }

private:
    std::span<const uint8_t> bytes;
    size_t position = 0;
    bool isShort = false;
};
