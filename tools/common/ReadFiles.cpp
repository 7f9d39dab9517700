#include "common/ReadFiles.h"

#include "files/Backends.h"
#include "render/TextureFiles.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

std::vector<std::byte> ReadBytes(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    if (!file)
        throw std::runtime_error(path.string() + " can't be read");
    const std::vector<char> text(std::istreambuf_iterator<char>(file), {});
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

static Image ReadPixels(Loader& loader, const TextureHeader& header)
{
    Image picture(header.type);
    picture.Create(header.width, header.height);
    const std::span<std::byte> pixels = picture.GetData();
    loader.Read(pixels.data(), pixels.size());
    return picture;
}

Image ReadTexture(const std::filesystem::path& path)
{
    Loader loader(std::make_unique<MemoryLoader>(ReadBytes(path)));
    TextureHeader header;
    if (!ReadTextureHeader(loader, header))
        throw std::runtime_error(path.string() + " is no texture");
    Image picture = ReadPixels(loader, header);
    picture.DecodeAllBlocks();
    return picture;
}

Image ReadOpaqueTexture(const std::filesystem::path& path)
{
    Loader loader(std::make_unique<MemoryLoader>(ReadBytes(path)));
    TextureHeader header;
    if (!ReadTextureHeader(loader, header) || header.type != TEX_RGB24)
        throw std::runtime_error(path.string() + " is no opaque picture");
    return ReadPixels(loader, header);
}
