#include "files/MemoryCache.h"

#include "core/Strings.h"
#include "files/WrappingChannels.h"

struct CacheEntry
{
    std::string path;
    std::weak_ptr<const std::vector<std::byte>> file;
};
static std::vector<CacheEntry> entries;

CachedFile AcquireCachedFile(std::string_view path, ChannelError* error)
{
    const std::string wanted(path);
    std::erase_if(entries, [](const CacheEntry& entry) { return entry.file.expired(); });
    for (const CacheEntry& entry : entries)
        if (CompareTextNoCase(entry.path.c_str(), wanted.c_str()) == 0)
            return entry.file.lock();

    ChannelError result;
    auto file = std::make_shared<const std::vector<std::byte>>(ReadWholeFile(path, &result));
    if (error)
        *error = result;
    if (result != ChannelError::None)
        return nullptr;
    entries.push_back({wanted, file});
    return file;
}

ChannelError MemLoaderFactory::OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader)
{
    ChannelError error = ChannelError::None;
    if (CachedFile file = AcquireCachedFile(path.path, &error))
        loader = std::make_unique<MemoryLoader>(std::move(file));
    return error;
}
