#pragma once
// Files. Everything the game reads, writes, lists or deletes is named by a channel path and reached through a
// handle:
//
//     Loader loader("data|cards/list.bin");
//     const uint32_t count = loader.ReadU32();
//
// A channel path is "root(options)|path". The root chooses a channel, that is a folder or a way of reading; a
// path without a root belongs to the game data. The path may itself be a channel path where a channel works
// on another one, as in "checksum(noassert)|save(noassert)|settings".
//
// Rules of the house:
// - A file that can't be read ends the program, unless its path says "noassert"; then the handle keeps the
// error.
//   A wrapped path needs a "noassert" of its own.
// - Both slashes are accepted, letter case does not matter, and no path climbs out of its channel's folder.
// - Numbers in files are little-endian.

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

/// What went wrong with a handle's last operation. The numbers are part of the game's messages and save
/// rules.
enum class ChannelError : int
{
    None = 0,
    Other = 1,
    EndOfData = 2,
    PathNotFound = 3,
    FileNotFound = 4,
    TooManyOpenFiles = 5,
    AccessDenied = 6,
    OutOfMemory = 7,
    DiskFull = 11,
    AlreadyExists = 12,
    SharingViolation = 13,
    InvalidArgument = 14, ///< also: the file's own format is broken
    ChecksumMismatch = 15,
};

/// Called with every error that no "noassert" holds back; src/app/ ends the program here.
extern void (*ReadErrorHook)(ChannelError error);
/// Called on the main thread before each block that is read; the loading screen moves here.
extern void (*FileReadHook)();

class CovLoader;
class CovSaver;
class CovFinder;

/// Reads a file from its beginning.
class Loader
{
public:
    Loader();
    explicit Loader(std::string_view path);
    ~Loader();
    Loader(const Loader&) = delete;
    Loader& operator=(const Loader&) = delete;

    bool Open(std::string_view path);
    /// True when nothing has gone wrong since Open.
    bool Close();
    bool IsOpen() const;
    ChannelError Error() const;
    /// Gives up on the file because its content is broken: the error follows the path's rule.
    void Fail(ChannelError error = ChannelError::InvalidArgument);

    /// Reads what there is of `count` bytes, clears the rest and returns how many came.
    size_t Read(void* dest, size_t count);
    uint8_t ReadU8();
    uint16_t ReadU16();
    uint32_t ReadU32();
    float ReadFloat();

    void Seek(int offset, bool relative = false);
    int Tell() const;
    int BytesLeft() const;

private:
    std::unique_ptr<CovLoader> file;
};

/// Writes a file anew.
class Saver
{
public:
    Saver();
    explicit Saver(std::string_view path);
    ~Saver();
    Saver(const Saver&) = delete;
    Saver& operator=(const Saver&) = delete;

    bool Open(std::string_view path);
    /// True when every byte has arrived.
    bool Close();
    bool IsOpen() const;
    ChannelError Error() const;

    void Write(const void* source, size_t count);
    void WriteU8(uint8_t value);
    void WriteU16(uint16_t value);
    void WriteU32(uint32_t value);
    void WriteFloat(float value);
    bool Flush();

private:
    std::unique_ptr<CovSaver> file;
};

/// What a finder knows of a match. Times count 100 ns since the year 1601.
struct FindInfo
{
    std::string name; ///< with its folder, ready to be put behind the same root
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
    ~FileFinder();
    FileFinder(const FileFinder&) = delete;
    FileFinder& operator=(const FileFinder&) = delete;

    /// The next match relative to the channel ("cards/a.cfg"), valid until the next call; null at the end.
    const char* NextMatch(FindInfo* info = nullptr);

private:
    std::unique_ptr<CovFinder> search;
};

bool AnyFileMatches(std::string_view pattern, bool directories = false);

// Each of these reports its failure by the path's rule and returns the error.

ChannelError RemoveFile(std::string_view path);
ChannelError CreateDirectory(std::string_view path);
ChannelError RemoveDirectory(std::string_view path);

/// The whole file. Empty when it can't be read; `error` tells that from an empty file.
std::vector<std::byte> ReadWholeFile(std::string_view path, ChannelError* error = nullptr);

/// Deletes every file and folder below a folder or pattern. Links are removed, never entered.
void RemoveDirectoryTree(std::string_view pattern);
