#include "files/Archives.h"

#include "core/Strings.h"
#include "files/WrappingChannels.h"

#include <algorithm>

struct Archive
{
    std::string path;
    std::unique_ptr<Loader> body;
    std::vector<ArchiveEntry> byHash, byName;
    std::vector<char> directory;

    const ArchiveEntry* Find(const std::string& member) const;
    /// Takes the tables over; false when they reach beyond the directory, or a member beyond the body.
    bool ReadDirectory();
    bool ReadTable(size_t header, std::vector<ArchiveEntry>& entries) const;
};

/// The directory of the last archive stays in memory: its members are opened one after the other.
static std::shared_ptr<Archive> openArchive;

void CloseArkArchive()
{
    openArchive.reset();
}

bool Archive::ReadTable(size_t header, std::vector<ArchiveEntry>& entries) const
{
    uint32_t count, place;
    std::memcpy(&count, &directory[header], 4);
    std::memcpy(&place, &directory[header + 4], 4);
    if (place > directory.size() || count > (directory.size() - place) / sizeof(ArchiveEntry))
        return false;
    entries.resize(count);
    if (count > 0)
        std::memcpy(entries.data(), &directory[place], count * sizeof(ArchiveEntry));
    const uint64_t bodySize = uint64_t(body->Tell()) + uint64_t(body->BytesLeft());
    return std::all_of(entries.begin(), entries.end(),
                       [&](const ArchiveEntry& entry)
                       { return uint64_t(entry.position) + entry.size <= bodySize; });
}

bool Archive::ReadDirectory()
{
    const uint32_t size = body->ReadU32();
    constexpr uint32_t headerSize = 16;
    if (size < headerSize || size > uint32_t(body->BytesLeft()))
        return false;
    directory.resize(size + 1); // with a terminator after the last name
    body->Read(directory.data(), size);
    return body->Error() == ChannelError::None && ReadTable(0, byHash) && ReadTable(8, byName) &&
           std::all_of(byName.begin(), byName.end(),
                       [&](const ArchiveEntry& entry) { return entry.key < size; });
}

const ArchiveEntry* Archive::Find(const std::string& member) const
{
    const uint32_t hash = ArchiveNameHash(member);
    const auto hashed =
        std::lower_bound(byHash.begin(), byHash.end(), hash,
                         [](const ArchiveEntry& entry, uint32_t hash) { return entry.key < hash; });
    if (hashed != byHash.end() && hashed->key == hash)
        return &*hashed;

    const auto compare = [&](const ArchiveEntry& entry, const std::string& name)
    { return CompareTextNoCase(&directory[entry.key], name.c_str()); };
    const auto named = std::lower_bound(byName.begin(), byName.end(), member,
                                        [&](const ArchiveEntry& entry, const std::string& name)
                                        { return compare(entry, name) < 0; });
    return named != byName.end() && compare(*named, member) == 0 ? &*named : nullptr;
}

static std::shared_ptr<Archive> OpenArchive(const std::string& path, ChannelError& error)
{
    if (openArchive && openArchive->path == path)
        return openArchive;
    openArchive.reset();

    auto archive = std::make_shared<Archive>();
    archive->path = path;
    archive->body = std::make_unique<Loader>(path);
    Loader& file = *archive->body;
    const auto method = PackMethod(file.ReadU32());
    if (method == PackMethod::Lzss || method == PackMethod::Lzhuf)
    {
        std::vector<std::byte> packed(size_t(file.BytesLeft()));
        file.Read(packed.data(), packed.size());
        if (auto plain = Unpack(method, packed))
            archive->body = std::make_unique<Loader>(std::make_unique<MemoryLoader>(std::move(*plain)));
        else
            file.Fail();
    }
    if (archive->body->Error() == ChannelError::None && !archive->ReadDirectory())
        archive->body->Fail();
    error = archive->body->Error();
    if (error != ChannelError::None)
        return nullptr;
    openArchive = archive;
    return archive;
}

/// A member that is not packed: a part of the archive's body.
class ArkLoader : public CovLoader
{
public:
    ArkLoader(std::shared_ptr<Archive> archive, const ArchiveEntry& entry)
        : archive(std::move(archive)), start(int(entry.position))
    {
        size = int(entry.size);
        blockSize = 16384;
        endIsInside = false;
    }
    ChannelError ReadAt(int position, std::byte* dest, int count) override
    {
        Loader& body = *archive->body;
        body.Seek(start + position);
        body.Read(dest, size_t(count));
        if (body.Error() != ChannelError::None && openArchive == archive)
            openArchive.reset(); // the next member tries again
        return body.Error();
    }

private:
    std::shared_ptr<Archive> archive;
    int start;
};

ChannelError ArkFactory::OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader)
{
    const size_t slash = path.path.find_last_of("/\\");
    if (slash == path.path.npos)
        return ChannelError::FileNotFound;
    const std::string member(path.path.substr(slash + 1));
    ChannelError error = ChannelError::None;
    const std::shared_ptr<Archive> archive =
        OpenArchive(below + std::string(path.path.substr(0, slash)) + ".ark", error);
    if (!archive)
        return error;
    const ArchiveEntry* entry = archive->Find(member);
    if (!entry)
        return ChannelError::FileNotFound;

    auto stored = std::make_unique<ArkLoader>(archive, *entry);
    const auto method = PackMethod(entry->method);
    if (method != PackMethod::Lzss && method != PackMethod::Lzhuf)
    {
        loader = std::move(stored);
        return ChannelError::None;
    }
    std::vector<std::byte> packed(entry->size);
    if (error = stored->ReadAt(0, packed.data(), stored->size); error != ChannelError::None)
        return error;
    auto plain = Unpack(method, packed);
    if (!plain)
        return ChannelError::InvalidArgument;
    loader = std::make_unique<MemoryLoader>(std::move(*plain));
    return ChannelError::None;
}
