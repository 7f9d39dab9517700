#include "render/TextureFiles.h"

#include "core/Heap.h"
#include "core/Log.h"
#include "files/Channels.h"
#include "render/Filters.h"
#include "render/VectorCode.h"

#include <algorithm>
#include <bit>
#include <cstring>

static constexpr int bitsPerPixel[TEX_COUNT] = {0, 4, 8, 8, 8, 16, 24, 32, 16, 16, 32, 16};

static bool HasBlocks(TEXTURE_TYPE type)
{
    return type == TEX_DXT1 || type == TEX_DXT5;
}

/// Levels of blocks never get smaller than one block.
static int LevelSize(TEXTURE_TYPE type, int size, int level)
{
    return std::max(size >> level, HasBlocks(type) ? 4 : 1);
}

int TextureHeader::LevelWidth(int level) const
{
    return LevelSize(type, width, level);
}
int TextureHeader::LevelHeight(int level) const
{
    return LevelSize(type, height, level);
}

int64_t TextureHeader::LevelBytes(int level) const
{
    return int64_t(LevelWidth(level)) * LevelHeight(level) * Faces() * bitsPerPixel[type] / 8;
}

// Reading

/// Checked once here, so that nothing later on meets a level that makes no sense or is not there.
static bool IsSane(const TextureHeader& header, int bytesLeft)
{
    if (header.type <= TEX_NONE || header.type >= TEX_YUY2 || header.width == 0 || header.height == 0 ||
        header.levels == 0 ||
        header.levels > int(std::bit_width(unsigned(std::max(header.width, header.height)))) ||
        (header.Faces() == 6 && header.width != header.height))
        return false;
    int64_t bytes = 0;
    for (int level = 0; level < header.levels; ++level)
    {
        const int beyondBlocks = (header.LevelWidth(level) | header.LevelHeight(level)) % 4;
        if (HasBlocks(header.type) && beyondBlocks)
            return false;
        bytes += header.LevelBytes(level);
    }
    return bytes <= bytesLeft;
}

bool ReadTextureHeader(Loader& loader, TextureHeader& header)
{
    // The highest bit stands for all those above it as well.
    header.flags = uint32_t(int16_t(loader.ReadU16()));
    header.type = TEXTURE_TYPE(loader.ReadU8());
    header.levels = loader.ReadU8();
    header.width = loader.ReadU16();
    header.height = loader.ReadU16();
    header.generatedScale = header.flags & TextureGenerated ? loader.ReadFloat() : 0;
    header.scrollU = header.flags & TextureScrolls ? loader.ReadFloat() : 0;
    header.scrollV = header.flags & TextureScrolls ? loader.ReadFloat() : 0;
    header.palette.clear();
    if (header.type == TEX_PAL)
    {
        const int count = loader.ReadU8();
        header.palette.resize(count ? size_t(count) : 256);
        loader.Read(header.palette.data(), header.palette.size() * sizeof(Colour));
    }

    if (loader.Error() == ChannelError::None && !IsSane(header, loader.BytesLeft()))
        loader.Fail();
    return loader.Error() == ChannelError::None;
}

/// Some channels refuse to seek to the very end, where a texture may well end.
static void SkipBytes(Loader& loader, int64_t count)
{
    if (count > 1)
        loader.Seek(int(count - 1), true);
    if (count > 0)
        loader.ReadU8();
}

static void SkipLevels(Loader& loader, const TextureHeader& header, int first, int end)
{
    int64_t bytes = 0;
    for (int level = first; level < end; ++level)
        bytes += header.LevelBytes(level);
    SkipBytes(loader, bytes);
}

bool SkipTextureData(Loader& loader)
{
    TextureHeader header;
    if (!ReadTextureHeader(loader, header))
        return false;
    SkipLevels(loader, header, 0, header.levels);
    return loader.Error() == ChannelError::None;
}

// Loading

TexturePlan PlanTexture(const TextureHeader& header, bool fullSize)
{
    // A line of a settings file may bring a range of its own.
    const int halvings = std::clamp<int>(textureSettings.downsize, 0, 16);
    const int largest = std::max<int>(textureSettings.maxsize, 1),
              smallestSize = std::clamp<int>(textureSettings.minsize, 1, 256);
    const int aspect = std::max<int>(textureSettings.maxaspect, 1);

    TexturePlan plan;
    int width = header.width, height = header.height;
    if (!fullSize)
    {
        width >>= halvings;
        height >>= halvings;
    }
    while (width > largest || height > largest)
    {
        width /= 2;
        height /= 2;
    }
    width = std::max(width, smallestSize);
    height = std::max(height, smallestSize);

    // Too long a texture loses length, or gains height where every pixel counts.
    while (width / aspect > height)
        fullSize ? height *= 2 : width /= 2;
    while (height / aspect > width)
        fullSize ? width *= 2 : height /= 2;

    plan.levels = header.levels;
    while (plan.levels > 1 && header.width >> plan.skipped >= 2 * width &&
           header.height >> plan.skipped >= 2 * height)
    {
        ++plan.skipped;
        --plan.levels;
    }
    const int smallest = textureSettings.minmipmap;
    while (plan.levels > 1 && width >> (plan.levels - 1) < smallest && height >> (plan.levels - 1) < smallest)
        --plan.levels;

    plan.width = width;
    plan.height = height;
    plan.resampled = header.width >> plan.skipped != width || header.height >> plan.skipped != height;
    plan.type = textureSettings.LoadType(header.type);
    if (plan.resampled && plan.type == TEX_PAL)
        plan.type = textureSettings.rgb16;
    return plan;
}

/// Puts an empty byte after each blue, green and red. The pixels of 24 bits start out at the end, where those
/// of 32 bits never catch up with them.
ALSO_FOR("ssse3") static void WidenPixels(std::span<std::byte> pixels)
{
    using Bytes = uint8_t __attribute__((vector_size(16)));
    const size_t count = pixels.size() / 4;
    std::byte* const to = pixels.data();
    const std::byte* const from = to + count;
    size_t i = 0;
    for (; i + 6 <= count; i += 4) // the last four of sixteen bytes belong to the next round
    {
        Bytes four;
        std::memcpy(&four, from + 3 * i, 16);
        four = __builtin_shufflevector(four, Bytes{}, 0, 1, 2, 16, 3, 4, 5, 16, 6, 7, 8, 16, 9, 10, 11, 16);
        std::memcpy(to + 4 * i, &four, 16);
    }
    for (; i < count; ++i)
    {
        const std::byte pixel[4] = {from[3 * i], from[3 * i + 1], from[3 * i + 2]};
        std::memcpy(to + 4 * i, pixel, 4);
    }
}

/// The levels go to the card as they are stored; those of 24 bits are widened, which every card wants.
static void CopyLevels(Loader& loader, const TextureHeader& header, platform::Surface& surface, bool widen)
{
    const auto buffer = std::make_unique_for_overwrite<std::byte[]>(surface.LevelBytes(0));
    for (int level = 0; level < surface.Layout().levels; ++level)
    {
        const std::span pixels(buffer.get(), surface.LevelBytes(level));
        const std::span stored = widen ? pixels.subspan(pixels.size() / 4) : pixels;
        for (int face = 0; face < header.Faces(); ++face)
        {
            loader.Read(stored.data(), stored.size());
            if (widen)
                WidenPixels(pixels);
            surface.Write(pixels, level, face);
        }
    }
}

/// Converts a level to another type or size. The target has its size already.
static void ConvertLevel(Image& from, Image& to)
{
    const bool sameSize = from.Width() == to.Width() && from.Height() == to.Height();
    if (sameSize && from.Layout().dxtType == 1 && to.Layout().dxtType == 5)
    {
        Filter_DXTn(to, WholeOf(to), from, WholeOf(from));
        return;
    }
    from.DecodeAllBlocks();
    if (sameSize)
        Filter_None(to, WholeOf(to), from, WholeOf(from));
    else
        Filter_Clamped(to, from, ClampedFilter::Box);
}

static void ConvertLevels(Loader& loader, TextureHeader& header, const TexturePlan& plan,
                          platform::Surface& surface)
{
    const auto palette = std::make_shared<ImagePalette>();
    palette->entries = std::move(header.palette);
    for (int level = 0; level < surface.Layout().levels; ++level)
        for (int face = 0; face < header.Faces(); ++face)
        {
            Image stored(header.type), wanted(plan.type);
            stored.Create(header.LevelWidth(plan.skipped + level), header.LevelHeight(plan.skipped + level));
            stored.wrapX = header.flags & TextureWrapU;
            stored.wrapY = header.flags & TextureWrapV;
            stored.palette = palette;
            loader.Read(stored.GetData().data(), stored.GetData().size());
            wanted.Create(LevelSize(plan.type, plan.width, level), LevelSize(plan.type, plan.height, level));
            ConvertLevel(stored, wanted);
            surface.Write(wanted.GetData(), level, face);
        }
}

Texture::Texture(Loader& loader, bool fullSize)
{
    TextureHeader header;
    if (!ReadTextureHeader(loader, header))
        return;
    const TexturePlan plan = PlanTexture(header, fullSize);
    flags = header.flags | uint32_t(plan.levels - 1);
    generatedScale = header.generatedScale;
    scrollU = header.scrollU;
    scrollV = header.scrollV;
    width = header.width;
    height = header.height;

    const bool cube = header.Faces() == 6;
    const int levels = cube && !dx.cubemipmap ? 1 : plan.levels;
    surface = cube ? CreateDeviceCubeTexture(plan.width, levels, plan.type)
                   : CreateDeviceTexture(plan.width, plan.height, levels, GetTextureFormat(plan.type));

    SkipLevels(loader, header, 0, plan.skipped);
    const bool widen = header.type == TEX_RGB24 && plan.type == TEX_RGB32;
    if (!plan.resampled && (plan.type == header.type || widen))
        CopyLevels(loader, header, surface, widen);
    else
        ConvertLevels(loader, header, plan, surface);
    SkipLevels(loader, header, plan.skipped + levels, header.levels);
    if (loader.Error() != ChannelError::None)
        surface = {};
}

Texture* OpenTextureFromFile(const char* path, bool fullSize)
{
    Loader loader(path);
    if (!loader.IsOpen())
        LogPrintf("There is no picture %s\n", path);
    return NewInScope<Texture>(loader, fullSize);
}

Texture* LoadTextureRequest(const std::string& path)
{
    return OpenTextureFromFile(path.c_str());
}
