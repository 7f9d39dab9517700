#include "render/SourceTexture.h"

#include "files/Channels.h"
#include "render/DisplaySettings.h"

#include <algorithm>

SourceTexture::SourceTexture(Loader& loader, const SourceTextureOptions& options)
{
    const uint32_t fileWidth = loader.ReadU32(), fileHeight = loader.ReadU32(), count = loader.ReadU32();
    constexpr uint32_t largest = 1 << 14, maxLevels = 10;
    if (fileWidth == 0 || fileWidth > largest || fileHeight == 0 || fileHeight > largest || count == 0 ||
        count > maxLevels)
    {
        if (loader.Error() == ChannelError::None)
            loader.Fail();
        return;
    }

    const int last = int(count) - 1;
    int first = std::min(std::max<int>(textureSettings.downsize, options.skipped), last);
    while (first < last && textureSettings.maxsize < int(std::max(fileWidth, fileHeight) >> first))
        ++first;

    const auto levelBytes = [&](int level)
    {
        const size_t least = options.blocks ? 4 : 1;
        const size_t pixels =
            std::max<size_t>(fileWidth >> level, least) * std::max<size_t>(fileHeight >> level, least);
        return options.blocks ? pixels * 5 / 8 : pixels;
    };
    for (int level = last; level >= (options.moreFollows ? 0 : first); --level)
    {
        std::vector<std::byte> pixels(levelBytes(level));
        loader.Read(pixels.data(), pixels.size());
        if (level >= first && (!options.singleLevel || level == first))
            levels.insert(levels.begin(), std::move(pixels));
    }
    if (loader.Error() != ChannelError::None)
    {
        levels.clear();
        return;
    }
    width = std::max(int(fileWidth >> first), 4);
    height = std::max(int(fileHeight >> first), 4);
}
