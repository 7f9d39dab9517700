#include "files/WrappingChannels.h"

ChannelError UnpackFactory::OpenLoader(const ChannelPath& path, std::unique_ptr<CovLoader>& loader)
{
    ChannelError error;
    const std::vector<std::byte> packed = ReadWholeFile(path.path, &error);
    if (error != ChannelError::None)
        return error;
    auto plain = Unpack(method, packed);
    if (!plain)
        return ChannelError::InvalidArgument;
    loader = std::make_unique<MemoryLoader>(std::move(*plain));
    return ChannelError::None;
}
