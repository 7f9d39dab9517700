#include "files/FolderChannel.h"

#include "core/Strings.h"
#include "platform/Files.h"

#include <climits>

// Names

std::optional<std::string> NormalisePath(std::string_view path)
{
    std::string result;
    while (!path.empty())
    {
        const size_t length = std::min(path.find_first_of("/\\"), path.size());
        const std::string_view part = path.substr(0, length);
        path.remove_prefix(std::min(length + 1, path.size()));
        if (part.empty() || part == ".")
            continue;
        if (part.find('\0') != part.npos)
            return std::nullopt;
        if (part == "..")
        {
            if (result.empty())
                return std::nullopt;
            const size_t slash = result.rfind('/');
            result.resize(slash == result.npos ? 0 : slash);
            continue;
        }
        if (!result.empty())
            result += '/';
        result += part;
    }
    return result;
}

static std::u32string FoldCase(const std::string& text)
{
    std::u32string folded;
    for (const char* at = text.c_str(); const int32_t c = Utf8Next(at);)
        folded += char32_t(ToLowerCodePoint(c));
    return folded;
}

static bool MatchesFolded(std::u32string_view name, std::u32string_view pattern)
{
    // Where to go on when the rest does not fit: the last star takes one character more.
    size_t n = 0, p = 0, star = pattern.npos, taken = 0;
    while (n < name.size())
    {
        if (p < pattern.size() && pattern[p] == U'*')
            star = p++, taken = n;
        else if (p < pattern.size() && (pattern[p] == U'?' || pattern[p] == name[n]))
            ++n, ++p;
        else if (star != pattern.npos)
            p = star + 1, n = ++taken;
        else
            return false;
    }
    return pattern.find_first_not_of(U'*', p) == pattern.npos;
}

bool MatchesPattern(const std::string& name, const std::string& pattern)
{
    return pattern == "*.*" || MatchesFolded(FoldCase(name), FoldCase(pattern));
}

/// The name in `folder` that differs from `name` in letter case only.
static std::string FindName(const std::string& folder, const std::string& name)
{
    const std::u32string wanted = FoldCase(name);
    std::string found;
    for (const std::string& other : platform::ListNames(folder))
        if (FoldCase(other) == wanted && (found.empty() || other < found))
            found = other;
    return found.empty() ? name : found;
}

// The channel

FolderFactory::FolderFactory(std::string name, std::string folder, int blockSize)
    : CovFactory(std::move(name)), folder(std::move(folder)), blockSize(blockSize)
{
    while (this->folder.size() > 1 && this->folder.ends_with('/'))
        this->folder.pop_back();
}

/// The full name of a file or folder: the one that exists, or the one that it would get.
std::optional<std::string> FolderFactory::Locate(std::string_view path) const
{
    const std::optional<std::string> inner = NormalisePath(path);
    if (!inner)
        return std::nullopt;
    if (inner->empty())
        return folder;
    std::string full = folder + '/' + *inner;
    if (platform::Exists(full))
        return full;

    full = folder;
    for (size_t start = 0; start < inner->size();)
    {
        const size_t end = std::min(inner->find('/', start), inner->size());
        const std::string part = inner->substr(start, end - start);
        const std::string exact = full + '/' + part;
        full = platform::Exists(exact) ? exact : full + '/' + FindName(full, part);
        start = end + 1;
    }
    return full;
}

/// The same for what may be created. A name with a wildcard could later be taken
/// for a pattern and remove others.
std::optional<std::string> FolderFactory::LocateNew(std::string_view path) const
{
    return path.find_first_of("*?") == path.npos ? Locate(path) : std::nullopt;
}

class FolderLoader : public CovLoader
{
public:
    ChannelError ReadAt(int position, std::byte* dest, int count) override
    {
        return file.ReadAt(position, dest, size_t(count));
    }
    platform::File file;
};

ChannelError FolderFactory::OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader)
{
    const std::optional<std::string> full = Locate(path.path);
    if (!full)
        return ChannelError::InvalidArgument;
    auto opened = std::make_unique<FolderLoader>();
    if (const auto error = opened->file.Open(*full, platform::File::Mode::Read); error != ChannelError::None)
        return error;
    if (opened->file.Size() > INT_MAX)
        return ChannelError::InvalidArgument;
    opened->size = int(opened->file.Size());
    opened->blockSize = blockSize;
    loader = std::move(opened);
    return ChannelError::None;
}

class FolderSaver : public CovSaver
{
public:
    ChannelError Write(const std::byte* source, size_t count) override { return file.Write(source, count); }
    ChannelError Close() override { return file.Close(); }
    platform::File file;
};

ChannelError FolderFactory::OpenSaver(const ChannelPath& path, std::unique_ptr<CovSaver>& saver)
{
    const std::optional<std::string> full = LocateNew(path.path);
    if (!full)
        return ChannelError::InvalidArgument;
    auto opened = std::make_unique<FolderSaver>();
    const auto mode = path.Switch("a") ? platform::File::Mode::Append : platform::File::Mode::Create;
    const ChannelError error = opened->file.Open(*full, mode);
    opened->blockSize = blockSize;
    saver = std::move(opened);
    return error;
}

/// Calls back for everything visible that fits a pattern: the entry, its full name,
/// and its path in the channel.
template <class Callback>
void FolderFactory::ForEachMatch(std::string_view pattern, Callback callback) const
{
    // A pattern without a last part, such as "save|Player /", matches nothing rather than the whole folder.
    const size_t slash = pattern.find_last_of("/\\");
    const std::string name(pattern.substr(slash + 1));
    const std::string_view above = pattern.substr(0, slash == pattern.npos ? 0 : slash);
    const std::optional<std::string> inner = NormalisePath(above);
    if (name.empty() || name == "." || name == ".." || !inner)
        return;
    const std::string parent = *Locate(*inner);
    const std::string prefix = inner->empty() ? "" : *inner + '/';
    // A name that exists as it is written means nothing else: whoever deletes "Bob" keeps "bob".
    const bool exact = name.find_first_of("*?") == name.npos && platform::Exists(parent + '/' + name);
    for (const platform::FolderEntry& entry : platform::ListFolder(parent))
        if (entry.name[0] != '.' && (exact ? entry.name == name : MatchesPattern(entry.name, name)))
            callback(entry, parent + '/' + entry.name, prefix + entry.name);
}

ChannelError FolderFactory::Find(std::string_view pattern, bool directories, std::vector<FindInfo>& matches)
{
    ForEachMatch(pattern,
                 [&](const platform::FolderEntry& entry, const std::string&, const std::string& path)
                 {
                     if (entry.isFolder == directories)
                         matches.push_back({path, entry.creationTime, entry.lastWriteTime,
                                            entry.lastAccessTime, entry.size});
                 });
    return ChannelError::None;
}

ChannelError FolderFactory::Remove(std::string_view path)
{
    const std::optional<std::string> full = Locate(path);
    return full ? platform::RemoveFile(*full) : ChannelError::InvalidArgument;
}

ChannelError FolderFactory::Replace(std::string_view path, std::string_view newPath)
{
    const std::optional<std::string> from = Locate(path);
    const std::optional<std::string> to = LocateNew(newPath);
    if (!from || !to)
        return ChannelError::InvalidArgument;
    ChannelError error = platform::SyncToDisk(*from);
    if (error == ChannelError::None)
        error = platform::RenameFile(*from, *to);
    if (error == ChannelError::None)
        error = platform::SyncToDisk(to->substr(0, to->rfind('/')));
    return error;
}

ChannelError FolderFactory::MakeDirectory(std::string_view path)
{
    const std::optional<std::string> full = LocateNew(path);
    return full ? platform::MakeFolder(*full) : ChannelError::InvalidArgument;
}

ChannelError FolderFactory::RemoveDirectory(std::string_view path)
{
    const std::optional<std::string> full = Locate(path);
    return full ? platform::RemoveFolder(*full) : ChannelError::InvalidArgument;
}

/// Removes everything it can and returns the first error.
static ChannelError RemoveAll(const platform::FolderEntry& entry, const std::string& full)
{
    if (!entry.isFolder || entry.isLink)
        return platform::RemoveFile(full);
    ChannelError first = ChannelError::None;
    for (const platform::FolderEntry& below : platform::ListFolder(full))
        if (const auto error = RemoveAll(below, full + '/' + below.name); first == ChannelError::None)
            first = error;
    const auto error = platform::RemoveFolder(full);
    return first == ChannelError::None ? error : first;
}

ChannelError FolderFactory::RemoveTree(std::string_view pattern)
{
    ChannelError first = ChannelError::None;
    ForEachMatch(pattern,
                 [&](const platform::FolderEntry& entry, const std::string& full, const std::string&)
                 {
                     if (const auto error = RemoveAll(entry, full); first == ChannelError::None)
                         first = error;
                 });
    return first;
}
