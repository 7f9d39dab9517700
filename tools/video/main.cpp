// Links: common render
// Makes the game's videos:
//
//     video TARGET frames/gp%03d.tga      from numbered pictures, 25 a second
//     video TARGET background             the one behind the menus
//
// Pictures are uncompressed TGA files of 24 or 32 bits, such as the game saves itself.

#include "Background.h"

#include "common/Save.h"
#include "common/VideoWriter.h"
#include "core/Format.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <stdexcept>
#include <string>

namespace fs = std::filesystem;

static Image ReadPicture(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    const std::vector<char> characters{std::istreambuf_iterator<char>(file), {}};
    const auto byte = [&](size_t i) { return uint8_t(characters[i]); };
    constexpr size_t headerSize = 18;
    if (characters.size() < headerSize || byte(1) != 0 || byte(2) != 2 || (byte(16) != 24 && byte(16) != 32))
        throw std::runtime_error(path.string() + " is no uncompressed TGA file of 24 or 32 bits");
    const int width = byte(12) + 256 * byte(13), height = byte(14) + 256 * byte(15);
    const size_t first = headerSize + byte(0), pixel = byte(16) / 8u;
    if (characters.size() < first + size_t(width * height) * pixel)
        throw std::runtime_error(path.string() + " is too short");

    const bool topFirst = byte(17) & 0x20;
    Image picture(TEX_RGBA32);
    picture.Create(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
        {
            const size_t at = first + size_t((topFirst ? y : height - 1 - y) * width + x) * pixel;
            picture.SetPixel(x, y, {byte(at + 2), byte(at + 1), byte(at)});
        }
    return picture;
}

static std::vector<std::byte> FilmPictures(const std::string& pattern)
{
    const auto path = [&](int number) { return FormatText(pattern.c_str(), number); };
    int number = 0;
    while (number < 1000 && !fs::exists(path(number)))
        ++number;
    if (number == 1000)
        throw std::runtime_error("there are no pictures " + pattern);

    Image picture = ReadPicture(path(number));
    const int width = picture.Width(), height = picture.Height();
    VideoWriter writer(width, height);
    for (;;)
    {
        writer.Add(picture);
        if (!fs::exists(path(++number)))
            return writer.Finish();
        picture = ReadPicture(path(number));
        if (picture.Width() != width || picture.Height() != height)
            throw std::runtime_error(path(number) + " has another size");
    }
}

int main(int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << "video TARGET PICTURES|background\n";
        return 2;
    }
    try
    {
        const fs::path target = argv[1];
        const std::string source = argv[2];
        const std::vector<std::byte> file = source == "background" ? FilmBackground() : FilmPictures(source);
        Save(target, file);
    }
    catch (const std::exception& error)
    {
        std::cerr << "video: " << error.what() << "\n";
        return 1;
    }
}
