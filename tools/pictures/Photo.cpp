#include "Photo.h"

#include <algorithm>
#include <cmath>
#include <png.h>
#include <stdexcept>

Canvas ReadPhoto(const std::filesystem::path& path)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, path.c_str()))
        throw std::invalid_argument(path.string() + " is no PNG file that can be read");
    image.format = PNG_FORMAT_RGBA;
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    if (!png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr))
        throw std::invalid_argument(path.string() + " is damaged");

    Canvas photo(int(image.width), int(image.height));
    for (size_t i = 0; i < photo.pixels.size(); ++i)
    {
        const uint8_t* const p = &pixels[4 * i];
        photo.pixels[i] = Paint{p[0] / 255.0f, p[1] / 255.0f, p[2] / 255.0f, 1} * (p[3] / 255.0f);
    }
    return photo;
}

/// Mixed from the four pixels around a place.
static Paint PaintBetween(const Canvas& photo, const Point& place)
{
    const double x = std::clamp(place.x - 0.5, 0.0, photo.width - 1.0),
                 y = std::clamp(place.y - 0.5, 0.0, photo.height - 1.0);
    const int left = int(x), top = int(y);
    const int right = std::min(left + 1, photo.width - 1), bottom = std::min(top + 1, photo.height - 1);
    const float across = float(x - left), down = float(y - top);
    return (photo.At(left, top) * (1 - across) + photo.At(right, top) * across) * (1 - down) +
           (photo.At(left, bottom) * (1 - across) + photo.At(right, bottom) * across) * down;
}

PaintAt MakePhotoPaint(const Canvas& photo, const Matrix& toPhoto)
{
    return [&photo, toPhoto](const Point& pixel)
    {
        Paint sum;
        for (const Point& part : {Point{-0.25, -0.25}, {0.25, -0.25}, {-0.25, 0.25}, {0.25, 0.25}})
            sum = sum + PaintBetween(photo, toPhoto * (pixel + part));
        return sum * 0.25f;
    };
}
