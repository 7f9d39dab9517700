#include "platform/Files.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace platform
{
FileError (*FileFaultHook)(const char* step, const std::string& path) = nullptr;

static FileError Fault(const char* step, const std::string& path)
{
    return FileFaultHook ? FileFaultHook(step, path) : FileError::None;
}

static FileError ErrorOf(int error)
{
    switch (error)
    {
    case ENOENT:
        return FileError::FileNotFound;
    case ENOTDIR:
        return FileError::PathNotFound;
    case EMFILE:
    case ENFILE:
        return FileError::TooManyOpenFiles;
    case EACCES:
    case EPERM:
    case EROFS:
    case EISDIR:
    case ELOOP:
        return FileError::AccessDenied;
    case ENOMEM:
        return FileError::OutOfMemory;
    case ENOSPC:
    case EDQUOT:
    case EFBIG:
        return FileError::DiskFull;
    case EEXIST:
        return FileError::AlreadyExists;
    case EBUSY:
    case ETXTBSY:
        return FileError::SharingViolation;
    case EINVAL:
    case ENAMETOOLONG:
        return FileError::InvalidArgument;
    default:
        return FileError::Other;
    }
}

static std::string FolderOf(const std::string& path)
{
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "." : path.substr(0, std::max<size_t>(slash, 1));
}

/// The last error of a call on `path`. The system says the same for a missing file and a missing folder above
/// it; the game does not.
static FileError LastError(const std::string& path)
{
    const FileError error = ErrorOf(errno);
    struct stat folder;
    if (error == FileError::FileNotFound && stat(FolderOf(path).c_str(), &folder) != 0)
        return FileError::PathNotFound;
    return error;
}

template <class Call>
static auto Retry(Call call)
{
    auto result = call();
    while (result < 0 && errno == EINTR)
        result = call();
    return result;
}

// File

FileError File::Open(const std::string& newPath, Mode mode)
{
    Close();
    // A file that grows beyond what the user may write is an error like a full disk, not the program's end.
    [[maybe_unused]] static const auto before = std::signal(SIGXFSZ, SIG_IGN);
    if (mode != Mode::Read)
        if (const FileError fault = Fault("create", newPath); fault != FileError::None)
            return fault;

    // O_NONBLOCK keeps a pipe that has this name from stopping the game.
    constexpr int always = O_CLOEXEC | O_NONBLOCK;
    const int flags = mode == Mode::Read     ? O_RDONLY
                      : mode == Mode::Create ? O_WRONLY | O_CREAT | O_TRUNC
                                             : O_WRONLY | O_CREAT | O_APPEND;
    const int opened = Retry([&] { return open(newPath.c_str(), flags | always, 0666); });
    if (opened < 0)
        return LastError(newPath);

    struct stat status;
    if (fstat(opened, &status) != 0 || !S_ISREG(status.st_mode))
    {
        close(opened);
        return FileError::AccessDenied;
    }
    if (mode == Mode::Read)
        posix_fadvise(opened, 0, 0, POSIX_FADV_SEQUENTIAL);
    handle = opened;
    writing = mode != Mode::Read;
    size = status.st_size;
    path = newPath;
    return FileError::None;
}

FileError File::Close()
{
    if (handle < 0)
        return FileError::None;
    const int closing = std::exchange(handle, -1);
    const FileError fault = writing ? Fault("close", path) : FileError::None;
    if (close(closing) != 0 && errno != EINTR)
        return ErrorOf(errno);
    return fault;
}

FileError File::ReadAt(int64_t position, void* dest, size_t count)
{
    auto* place = static_cast<char*>(dest);
    while (count > 0)
    {
        const ssize_t got = Retry([&] { return pread(handle, place, count, position); });
        if (got < 0)
            return ErrorOf(errno);
        if (got == 0)
            return FileError::EndOfData;
        place += got;
        position += got;
        count -= size_t(got);
    }
    return FileError::None;
}

FileError File::Write(const void* source, size_t count)
{
    if (const FileError fault = Fault("write", path); fault != FileError::None)
        return fault;
    const auto* place = static_cast<const char*>(source);
    while (count > 0)
    {
        const ssize_t written = Retry([&] { return write(handle, place, count); });
        if (written < 0)
            return ErrorOf(errno);
        place += written;
        count -= size_t(written);
    }
    return FileError::None;
}

// Names

template <class Call>
static FileError Change(const char* step, const std::string& path, Call call)
{
    if (const FileError fault = Fault(step, path); fault != FileError::None)
        return fault;
    return Retry(call) == 0 ? FileError::None : LastError(path);
}

FileError RemoveFile(const std::string& path)
{
    return Change("remove", path, [&] { return unlink(path.c_str()); });
}

FileError RenameFile(const std::string& path, const std::string& newPath)
{
    return Change("rename", path, [&] { return rename(path.c_str(), newPath.c_str()); });
}

FileError SyncToDisk(const std::string& path)
{
    return Change("sync", path,
                  [&]
                  {
                      const int opened = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
                      if (opened < 0)
                          return -1;
                      const int result = fsync(opened);
                      const int error = errno;
                      close(opened);
                      errno = error;
                      return result;
                  });
}

FileError MakeFolder(const std::string& path)
{
    return Change("folder", path, [&] { return mkdir(path.c_str(), 0777); });
}

FileError RemoveFolder(const std::string& path)
{
    return Change("remove", path, [&] { return rmdir(path.c_str()); });
}

bool Exists(const std::string& path)
{
    struct stat status;
    return lstat(path.c_str(), &status) == 0;
}

// Listing

static uint64_t FileTime(const struct statx_timestamp& time)
{
    constexpr int64_t secondsFrom1601To1970 = 11'644'473'600;
    return uint64_t((time.tv_sec + secondsFrom1601To1970) * 10'000'000 + time.tv_nsec / 100);
}

std::vector<std::string> ListNames(const std::string& path)
{
    std::vector<std::string> names;
    DIR* folder = opendir(path.c_str());
    if (!folder)
        return names;
    while (const dirent* entry = readdir(folder))
        if (const std::string name = entry->d_name; name != "." && name != "..")
            names.push_back(name);
    closedir(folder);
    return names;
}

std::vector<FolderEntry> ListFolder(const std::string& path)
{
    std::vector<std::string> names = ListNames(path);
    std::sort(names.begin(), names.end());

    std::vector<FolderEntry> entries;
    for (std::string& name : names)
    {
        const std::string full = path + "/" + name;
        struct stat own;
        struct statx status;
        if (lstat(full.c_str(), &own) != 0)
            continue;
        // A link that leads nowhere is still there to be removed.
        if (statx(AT_FDCWD, full.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) != 0 &&
            statx(AT_FDCWD, full.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BASIC_STATS | STATX_BTIME, &status) != 0)
            continue;
        FolderEntry& entry = entries.emplace_back();
        entry.name = std::move(name);
        entry.isFolder = S_ISDIR(status.stx_mode);
        entry.isLink = S_ISLNK(own.st_mode);
        entry.creationTime = FileTime(status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime);
        entry.lastWriteTime = FileTime(status.stx_mtime);
        entry.lastAccessTime = FileTime(status.stx_atime);
        entry.size = status.stx_size;
    }
    return entries;
}

std::string ProgramFolder()
{
    std::string path(4096, '\0');
    const ssize_t length = readlink("/proc/self/exe", path.data(), path.size());
    if (length <= 0)
        return "./";
    path.resize(size_t(length));
    return path.substr(0, path.rfind('/') + 1);
}
}
