#include "files/WrappingChannels.h"

class ChecksumHash
{
public:
    explicit ChecksumHash(const ChannelPath& path)
    {
        if (const auto seed = path.Option("hash"))
            value = seed->empty() ? 1 : uint32_t(OptionNumber(*seed));
    }
    void Update(const std::byte* bytes, size_t count)
    {
        for (size_t i = 0; i < count; ++i)
            value = value * 31 + uint8_t(bytes[i]);
    }
    uint32_t value = 0;
};

ChannelError ChecksumFactory::OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader)
{
    ChannelError error;
    std::vector<std::byte> bytes = ReadWholeFile(path.path, &error);
    if (error != ChannelError::None)
        return error;

    uint32_t stored;
    if (bytes.size() < sizeof stored)
        return ChannelError::ChecksumMismatch;
    const size_t payload = bytes.size() - sizeof stored;
    std::memcpy(&stored, &bytes[payload], sizeof stored);
    ChecksumHash hash(path);
    hash.Update(bytes.data(), payload);
    if (hash.value != stored)
        return ChannelError::ChecksumMismatch;
    bytes.resize(payload);
    loader = std::make_unique<MemoryLoader>(std::move(bytes));
    return ChannelError::None;
}

class ChecksumSaver : public CovSaver
{
public:
    explicit ChecksumSaver(const ChannelPath& path) : hash(path), file(path.path) {}

    ChannelError Write(const std::byte* source, size_t count) override
    {
        hash.Update(source, count);
        file.Write(source, count);
        return file.Error();
    }
    ChannelError Close() override
    {
        file.WriteU32(hash.value);
        file.Close();
        return file.Error();
    }

    ChecksumHash hash;
    Saver file;
};

ChannelError ChecksumFactory::OpenSaver(const ChannelPath& path, std::unique_ptr<CovSaver>& saver)
{
    auto opened = std::make_unique<ChecksumSaver>(path);
    const ChannelError error = opened->file.Error();
    saver = std::move(opened);
    return error;
}
