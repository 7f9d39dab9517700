#include "render/Screenshots.h"

#include "core/Log.h"
#include "files/Channels.h"
#include "platform/Graphics.h"

#include <algorithm>

static std::string NextName()
{
    static int counter = 0; // names below it are taken
    std::string name;
    do
        name = FormatText("gp%03d.tga", ++counter);
    while (AnyFileMatches("exe|" + name));
    return name;
}

void SaveScreenshot()
{
    const platform::Surface& picture = platform::BackBuffer();
    const std::vector<std::byte> pixels = picture.Read();
    if (pixels.empty())
        return;
    const int width = picture.Layout().width, height = picture.Layout().height;
    const std::string name = NextName();
    Saver file("exe(noassert)|" + name);

    // TGA: true colour, 24 bits, the bottom row first.
    constexpr uint8_t start[12] = {0, 0, 2};
    file.Write(start, sizeof start);
    file.WriteU16(uint16_t(width));
    file.WriteU16(uint16_t(height));
    file.WriteU8(24);
    file.WriteU8(0);
    std::vector<std::byte> row(size_t(width) * 3);
    for (int y = height - 1; y >= 0; --y)
    {
        const std::byte* from = pixels.data() + size_t(y) * width * 4;
        for (int x = 0; x < width; ++x)
            std::copy_n(from + 4 * x, 3, row.data() + 3 * x);
        file.Write(row.data(), row.size());
    }
    if (!file.Close())
        LogPrintf("Can't save the picture \"%s\"\n", name);
}
