#include "common/ReadFiles.h"

#include "files/Backends.h"
#include "render/TextureFiles.h"

#include <fstream>
#include <stdexcept>

std::vector<std::byte> ReadBytes(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    std::vector<std::byte> bytes(file ? std::filesystem::file_size(path) : 0);
    if (!file.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())))
        throw std::runtime_error(path.string() + " can't be read");
    return bytes;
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
