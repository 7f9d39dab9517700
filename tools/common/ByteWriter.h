#pragma once
// A file in the making, numbers little-endian.

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class ByteWriter
{
public:
    void U8(uint32_t value) { bytes.push_back(std::byte(value)); }
    void U16(uint32_t value) { Number(value, 2); }
    void U32(uint32_t value) { Number(value, 4); }
    void Float(float value) { Put(std::as_bytes(std::span(&value, 1))); }
    void Put(std::span<const std::byte> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
    /// As it lies in memory.
    template <class T>
    void Value(const T& value)
    {
        Put(std::as_bytes(std::span(&value, 1)));
    }
    template <class T>
    void Array(std::span<const T> values)
    {
        Put(std::as_bytes(values));
    }

    std::vector<std::byte> bytes;

private:
    void Number(uint32_t value, int size)
    {
        for (int i = 0; i < size; ++i)
            U8(value >> 8 * i);
    }
};
