// Links: common render
// Turns a texture into a picture that other programs can read:
//
//     topng PICTURE.tex TARGET.png

#include "common/ReadFiles.h"

#include <iostream>
#include <png.h>
#include <stdexcept>

static void SavePng(const Image& picture, const std::string& path)
{
    std::vector<uint8_t> pixels;
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x)
        {
            const Colour colour = picture.GetPixel(x, y);
            pixels.insert(pixels.end(), {colour.red, colour.green, colour.blue, colour.alpha});
        }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(picture.Width());
    image.height = png_uint_32(picture.Height());
    image.format = PNG_FORMAT_RGBA;
    if (!png_image_write_to_file(&image, path.c_str(), 0, pixels.data(), 0, nullptr))
        throw std::runtime_error(path + " can't be written");
}

int main(int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << "topng PICTURE.tex TARGET.png\n";
        return 2;
    }
    try
    {
        SavePng(ReadTexture(argv[1]), argv[2]);
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
