#pragma once
// The byte stream of replays and ghosts: a cursor over a fixed buffer, values at their natural alignment, no
// tags. Reader and writer perform the same sequence of operations.

#include "core/Maths.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

class AlignedStream
{
public:
    /// A stream without a buffer counts what would be written.
    AlignedStream() = default;
    explicit AlignedStream(std::span<std::byte> buffer) : buffer(buffer), sizing(false) {}

    template <class T>
    void Write(const T& value)
    {
        if (void* place = Advance(sizeof(T), Alignment<T>()))
            std::memcpy(place, &value, sizeof(T));
    }
    /// Past the end: sets the overflow flag and gives a zero value.
    template <class T>
    T Read()
    {
        T value{};
        if (const void* place = Advance(sizeof(T), Alignment<T>()))
            std::memcpy(&value, place, sizeof(T));
        return value;
    }

    size_t Position() const { return position; }
    void SetPosition(size_t offset) { position = offset; }
    /// Set by the first value that did not fit; from then on nothing moves.
    bool Overflowed() const { return overflow; }

private:
    /// 1, 2 or 4 bytes: larger values are made of words.
    template <class T>
    static constexpr size_t Alignment()
    {
        static_assert(std::is_trivially_copyable_v<T>);
        return alignof(T) < 4 ? alignof(T) : 4;
    }

    void* Advance(size_t size, size_t alignment)
    {
        position = (position + alignment - 1) / alignment * alignment;
        if (overflow)
            return nullptr;
        if (!sizing && (position > buffer.size() || size > buffer.size() - position))
        {
            overflow = true;
            return nullptr;
        }
        void* place = sizing ? nullptr : buffer.data() + position;
        position += size;
        return place;
    }

    std::span<std::byte> buffer;
    size_t position = 0;
    bool sizing = true;
    bool overflow = false;
};
