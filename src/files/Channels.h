#pragma once
// Files. Everything the game reads, writes, lists or deletes is named by a channel path
// and reached through a handle:
//
//     Loader loader("data|cards/list.bin");
//     const uint32_t count = loader.ReadU32();
//
// A channel path is "root(options)|path". The root chooses a channel, that is a folder or a way of reading; a
// path without a root belongs to the game data. The path may itself be a channel path where a channel works
// on another one, as in "checksum(noassert)|save(noassert)|settings".
//
// Rules of the house:
// - A file that can't be read ends the program, unless its path says "noassert": then the handle keeps the
//   error. A wrapped path needs a "noassert" of its own.
// - Both slashes are accepted, letter case does not matter, and no path climbs out of its channel's folder.
// - Numbers in files are little-endian.

#include "platform/Files.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// What went wrong with a handle's last operation.
using ChannelError = platform::FileError;

/// Called on the main thread with every error that no "noassert" holds back; src/app/ ends the program here.
/// While there is none, during start-up, such errors are logged.
extern void (*ReadErrorHook)(ChannelError error, const std::string& path);
/// Reports the errors of other threads, which wait for the main thread. The main loop calls it once a frame.
void ReportErrorsOfOtherThreads();
/// Called on the main thread before each block that is read; the loading screen moves here.
extern void (*FileReadHook)();

struct ChannelPath;
class CovFactory;
class CovLoader;
class CovSaver;

/// What loaders and savers share: their channel, which the first path chooses for good, and their error.
class FileHandle
{
public:
    FileHandle() = default;
    FileHandle(const FileHandle&) = delete;
    FileHandle& operator=(const FileHandle&) = delete;

    /// The first thing that has gone wrong since Open.
    ChannelError Error() const { return error; }

protected:
    ~FileHandle() = default;
    /// The path's channel; null, with an error, when there is none.
    CovFactory* Begin(const ChannelPath& path);
    void Report(ChannelError newError);

    ChannelError error = ChannelError::None;

private:
    std::string text; ///< the path as it was given
    int channel = -1;
    bool suppressed = true; ///< errors stay here
};

/// Reads a file from its beginning. After an error nothing is left to read: numbers are 0.
class Loader : public FileHandle
{
public:
    Loader();
    explicit Loader(std::string_view path);
    /// Reads from a back-end that is not a channel's; its errors stay in the handle.
    explicit Loader(std::unique_ptr<CovLoader> source);
    ~Loader();

    bool Open(std::string_view path);
    /// True when nothing has gone wrong since Open.
    bool Close();
    bool IsOpen() const { return file != nullptr; }
    /// Gives up on the file because its content is broken: the error follows the path's rule.
    void Fail(ChannelError reason = ChannelError::InvalidArgument);

    /// Reads what there is of `count` bytes, clears the rest and returns how many came.
    size_t Read(void* dest, size_t count);
    uint8_t ReadU8() { return ReadNumber<uint8_t>(); }
    uint16_t ReadU16() { return ReadNumber<uint16_t>(); }
    uint32_t ReadU32() { return ReadNumber<uint32_t>(); }
    float ReadFloat() { return ReadNumber<float>(); }

    void Seek(int offset, bool relative = false);
    int Tell() const { return blockEnd - int(bufferEnd - cursor); }
    int BytesLeft() const { return size - Tell(); }

private:
    template <class T>
    T ReadNumber()
    {
        T value;
        // As numbers, since both are null in a closed handle.
        if (uintptr_t(cursor) + sizeof(T) > uintptr_t(bufferEnd)) [[unlikely]]
            return Read(&value, sizeof(T)) == sizeof(T) ? value : T();
        std::memcpy(&value, cursor, sizeof(T));
        cursor += sizeof(T);
        return value;
    }
    void Start(std::unique_ptr<CovLoader> source);
    /// Reads the bytes after the block, which must be used up.
    bool ReadMore(std::byte* dest, int count);
    bool NextBlock();

    std::unique_ptr<CovLoader> file;
    std::unique_ptr<std::byte[]> buffer;
    const std::byte* cursor = nullptr;
    const std::byte* bufferEnd = nullptr; ///< after the last byte of the block
    int blockEnd = 0;                     ///< its position in the file
    int size = 0;
};

/// Writes a file from its beginning.
class Saver : public FileHandle
{
public:
    Saver();
    explicit Saver(std::string_view path);
    ~Saver();

    bool Open(std::string_view path);
    /// True when every byte has arrived.
    bool Close();
    bool IsOpen() const { return file != nullptr; }

    void Write(const void* source, size_t count);
    void WriteU8(uint8_t value) { Write(&value, sizeof value); }
    void WriteU16(uint16_t value) { Write(&value, sizeof value); }
    void WriteU32(uint32_t value) { Write(&value, sizeof value); }
    void WriteFloat(float value) { Write(&value, sizeof value); }
    bool Flush();

private:
    std::unique_ptr<CovSaver> file;
    std::vector<std::byte> buffer;
};

/// What a finder knows about a match. Times are in units of 100 ns since the year 1601.
struct FindInfo
{
    std::string name; ///< with its folder, ready to be put after the same root
    uint64_t creationTime = 0;
    uint64_t lastWriteTime = 0;
    uint64_t lastAccessTime = 0;
    uint64_t size = 0;
};

/// Lists the files, or the folders, that match a pattern such as "data|cards/*.cfg", sorted by name.
class FileFinder
{
public:
    explicit FileFinder(std::string_view pattern, bool directories = false);

    /// The next match relative to the channel ("cards/a.cfg"), valid until the next call; null at the end.
    const char* NextMatch(FindInfo* info = nullptr);

private:
    std::vector<FindInfo> matches;
    size_t next = 0;
};

bool AnyFileMatches(std::string_view pattern, bool directories = false);

/// Whether a text that somebody typed or a file holds may name a file or folder: a single part of a path, not hidden
/// and without wildcards.
bool IsFileName(std::string_view name);

// Each of these reports its failure by the path's rule and returns the error.

ChannelError RemoveFile(std::string_view path);
/// Puts a finished file into the place of another one of the same channel, in one step. Returns when both its
/// bytes and its name are on the disk.
ChannelError ReplaceFile(std::string_view path, std::string_view newPath);
ChannelError CreateDirectory(std::string_view path);
ChannelError RemoveDirectory(std::string_view path);

/// The whole file. Empty when it can't be read; `error` tells that from an empty file.
std::vector<std::byte> ReadWholeFile(std::string_view path, ChannelError* error = nullptr);

/// Deletes every file and folder below a folder or pattern. Links are removed, never entered.
ChannelError RemoveDirectoryTree(std::string_view pattern);
