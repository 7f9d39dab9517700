#include "common/SavePicture.h"

#include "platform/Graphics.h"

#include <png.h>
#include <stdexcept>

void SavePicture(const std::filesystem::path& path, const platform::Surface& surface)
{
    const std::vector<std::byte> pixels = surface.Read();
    const int width = surface.Layout().width, height = surface.Layout().height;
    std::vector<std::byte> colours; // their alpha says how much they glow
    for (size_t i = 0; i < pixels.size(); i += 4)
        colours.insert(colours.end(), pixels.begin() + std::ptrdiff_t(i),
                       pixels.begin() + std::ptrdiff_t(i) + 3);
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(width);
    image.height = png_uint_32(height);
    image.format = PNG_FORMAT_BGR;
    if (!png_image_write_to_file(&image, path.c_str(), 0, colours.data(), 0, nullptr))
        throw std::runtime_error("can't write " + path.string());
}
