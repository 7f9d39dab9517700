#pragma once
// Files and folders by their full names, as the machine knows them: exact letter case, '/' between folders.
// The game reaches them through the channels of src/files/, which bring its own rules for names.

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace platform
{
/// What went wrong. The numbers are part of the game's messages and save rules.
enum class FileError : int
{
    None = 0,
    Other = 1,
    EndOfData = 2,
    PathNotFound = 3, ///< a folder on the way is missing
    FileNotFound = 4,
    TooManyOpenFiles = 5,
    AccessDenied = 6,
    OutOfMemory = 7,
    DiskFull = 11,
    AlreadyExists = 12,
    SharingViolation = 13,
    InvalidArgument = 14,  ///< also: the file's own format is broken
    ChecksumMismatch = 15, ///< told by src/files/
};

class File
{
public:
    enum class Mode
    {
        Read,
        Create, ///< empties a file that exists
        Append,
    };

    File() = default;
    ~File() { Close(); }
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    /// Only plain files open: a folder or a device is refused.
    FileError Open(const std::string& path, Mode mode);
    FileError Close();
    int64_t Size() const { return size; } ///< as it was when the file was opened for reading

    /// Reads exactly `count` bytes; EndOfData when the file has become shorter than that.
    FileError ReadAt(int64_t position, void* dest, size_t count);
    FileError Write(const void* source, size_t count);

private:
    int handle = -1;
    bool writing = false;
    int64_t size = 0;
    std::string path;
};

FileError RemoveFile(const std::string& path);
/// A file that already has the new name is replaced, in one step.
FileError RenameFile(const std::string& path, const std::string& newPath);
/// Returns when the file's bytes, or the folder's names, are on the disk.
FileError SyncToDisk(const std::string& path);
FileError MakeFolder(const std::string& path);
/// Removes an empty folder.
FileError RemoveFolder(const std::string& path);

bool Exists(const std::string& path);

/// Times are in units of 100 ns since the year 1601.
struct FolderEntry
{
    std::string name;
    bool isFolder = false; ///< a link counts as what it leads to
    bool isLink = false;
    uint64_t creationTime = 0;
    uint64_t lastWriteTime = 0;
    uint64_t lastAccessTime = 0;
    uint64_t size = 0;
};
/// Everything in a folder but "." and "..", sorted by name; nothing when the folder can't be read.
std::vector<FolderEntry> ListFolder(const std::string& path);
/// The names alone, in no particular order.
std::vector<std::string> ListNames(const std::string& path);

/// The folder of the running program, with a '/' at its end.
std::string ProgramFolder();

/// For tests: asked before every step that changes the disk ("create", "write", "sync", "close", "rename",
/// "remove", "folder"). An answer other than None makes the step fail with that error before it changes anything.
extern FileError (*FileFaultHook)(const char* step, const std::string& path);
}
