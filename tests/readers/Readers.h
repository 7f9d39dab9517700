#pragma once
// Every reader of outside bytes joins this table with one small valid file. The test then feeds it that file,
// and copies of it that are cut short or have bits flipped: the reader may refuse them, but must come back.
//
//     static RegisterReader archive{{"archive.ark", MakeSmallArchive, [](const std::string& path) { ... }}};
//
// `make` returns the bytes of the valid file. `read` gets the channel path of a file with these bytes,
// changed or not, and returns whether it accepted them: "data(noassert)|readers/archive.ark" here. It must
// not write to the disk.

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

struct ReaderCase
{
    const char* name;
    std::function<std::vector<std::byte>()> make;
    std::function<bool(const std::string& path)> read;
    bool refusesCuts = true; ///< a file that lacks its end is never accepted
};

std::vector<ReaderCase>& ReaderCases();

struct RegisterReader
{
    RegisterReader(ReaderCase reader) { ReaderCases().push_back(std::move(reader)); }
};
