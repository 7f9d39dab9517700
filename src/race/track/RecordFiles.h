#pragma once
// Files that hold a count and that many records of one kind, laid out as in memory.

#include "files/Channels.h"

#include <algorithm>
#include <string>
#include <vector>

/// As many records as a file announces, but no more than it holds.
template <class T>
std::vector<T> ReadRecords(Loader& loader, size_t count)
{
    if (count > size_t(loader.BytesLeft()) / sizeof(T))
    {
        loader.Fail();
        return {};
    }
    std::vector<T> records(count);
    loader.Read(records.data(), count * sizeof(T));
    return records;
}
template <class T>
std::vector<T> ReadCountedRecords(Loader& loader, size_t maxCount = SIZE_MAX)
{
    const size_t count = loader.ReadU32();
    if (count > maxCount)
        loader.Fail();
    return ReadRecords<T>(loader, std::min(count, maxCount));
}
template <class T>
std::vector<T> ReadRecordFile(const std::string& path)
{
    Loader loader(path);
    return ReadCountedRecords<T>(loader);
}
