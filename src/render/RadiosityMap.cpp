#include "render/RadiosityMap.h"

#include "core/Log.h"
#include "files/Channels.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>

/// Numbers at the start of a file that may be shorter: those that are missing are 0.
template <class Number, size_t Count>
static std::array<Number, Count> ReadNumbers(std::span<const std::byte> bytes)
{
    std::array<Number, Count> numbers{};
    std::copy_n(bytes.begin(), std::min(bytes.size(), sizeof numbers),
                std::as_writable_bytes(std::span(numbers)).begin());
    return numbers;
}

void RadiosityMap::Load(std::string_view path)
{
    blocks.clear();
    ChannelError error;
    const std::vector<std::byte> bytes = ReadWholeFile(path, &error);
    if (error != ChannelError::None)
        return;

    constexpr size_t headerSize = 20;
    const auto header = ReadNumbers<uint32_t, headerSize / 4>(bytes);
    width = 1 << (header[3] >> 20 & 0xF);
    height = 1 << (header[3] >> 24 & 0xF);
    const size_t count = size_t(width / 4) * size_t(height / 4), size = count * sizeof(Block);
    if (count == 0 || size > header[1] || headerSize + size > bytes.size())
    {
        LogPrintf("The light map \"%s\" is damaged\n", std::string(path));
        return;
    }
    blocks.resize(count);
    std::memcpy(blocks.data(), bytes.data() + headerSize, size);
}

void RadiosityMap::LoadBounds(std::string_view path, const Vector3& trackOffset)
{
    bounds = {};
    ChannelError error;
    const auto [minX, maxX, minZ, maxZ] = ReadNumbers<float, 4>(ReadWholeFile(path, &error));
    if (error != ChannelError::None)
        return;
    if (!(maxX > minX && maxZ > minZ))
    {
        LogPrintf("The light map's bounds \"%s\" are damaged\n", std::string(path));
        return;
    }
    bounds = {.originX = trackOffset.x + minX * 0.01f,
              .originZ = trackOffset.z + minZ * 0.01f,
              .scaleX = 100 / (maxX - minX),
              .scaleZ = 100 / (maxZ - minZ)};
}

static LightColour Expand(uint16_t colour)
{
    return {float(colour >> 11 << 3), float((colour >> 5 & 0x3F) << 2), float((colour & 0x1F) << 3)};
}

static LightColour Mix(const LightColour& a, const LightColour& b, float share)
{
    const float rest = 1 - share;
    return {a.red * rest + b.red * share, a.green * rest + b.green * share, a.blue * rest + b.blue * share};
}

LightColour RadiosityMap::DecodeTexel(int x, int y) const
{
    const Block& block = blocks[size_t(width / 4) * size_t(y / 4) + size_t(x / 4)];
    constexpr float shares[4] = {0, 1, 1.0f / 3, 2.0f / 3}; // of the second colour
    const uint32_t index = block.indices >> 2 * (x % 4 + 4 * (y % 4)) & 3;
    return Mix(Expand(block.colours[0]), Expand(block.colours[1]), shares[index]);
}

/// A place between two texels.
struct Between
{
    Between(float place, int size)
    {
        place = std::min(std::max(0.0f, place), float(size - 1));
        first = int(place);
        second = std::min(first + 1, size - 1);
        share = place - float(first);
    }
    int first, second;
    float share; ///< of the second
};

LightColour RadiosityMap::Sample(const Vector3& position) const
{
    if (!IsThere())
        return {128, 128, 128};
    const Between x((position.x - bounds.originX) * bounds.scaleX * float(width), width);
    const Between z((position.z - bounds.originZ) * bounds.scaleZ * float(height), height);
    return Mix(Mix(DecodeTexel(x.first, z.first), DecodeTexel(x.second, z.first), x.share),
               Mix(DecodeTexel(x.first, z.second), DecodeTexel(x.second, z.second), x.share), z.share);
}
