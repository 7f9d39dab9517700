#pragma once
// Pictures that are painted by programs. What leaves a picture at one edge comes in again at the other, so
// that it can be laid side by side with itself.

#include "Scene.h"
#include "common/Noise.h"
#include "common/Parallel.h"

#include "common/TextureWriter.h"

#include <algorithm>

struct Pixel
{
    Tint colour{0, 0, 0};
    float alpha = 1;
};

class Picture
{
public:
    Picture(int width, int height, const Pixel& ground = {})
        : width(width), height(height), pixels(size_t(width) * height, ground)
    {
    }

    Pixel& At(int x, int y)
    {
        return pixels[size_t((y % height + height) % height) * width + (x % width + width) % width];
    }
    const Pixel& At(int x, int y) const { return const_cast<Picture*>(this)->At(x, y); }

    /// paint(u, v) gives each pixel, u and v from 0 to 1.
    template <class Paint>
    void Fill(Paint paint)
    {
        ForAll(height,
               [&](int y)
               {
                   for (int x = 0; x < width; ++x)
                       At(x, y) = paint((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height));
               });
    }

    /// A line with round ends, in pixels; `end` is its width at the far end.
    void Stroke(float x, float y, float toX, float toY, float lineWidth, float endWidth, const Tint& colour,
                float cover = 1)
    {
        const float most = std::max(lineWidth, endWidth) / 2 + 1;
        const float dx = toX - x, dy = toY - y, squared = std::max(dx * dx + dy * dy, 1e-6f);
        for (int py = int(std::floor(std::min(y, toY) - most)); py <= int(std::ceil(std::max(y, toY) + most));
             ++py)
            for (int px = int(std::floor(std::min(x, toX) - most));
                 px <= int(std::ceil(std::max(x, toX) + most)); ++px)
            {
                const float t =
                    std::clamp(((float(px) - x) * dx + (float(py) - y) * dy) / squared, 0.0f, 1.0f);
                const float away = std::hypot(float(px) - x - dx * t, float(py) - y - dy * t);
                const float inside =
                    std::clamp((lineWidth + (endWidth - lineWidth) * t) / 2 + 0.5f - away, 0.0f, 1.0f) *
                    cover;
                if (inside > 0)
                    Cover(At(px, py), colour, inside);
            }
    }
    void Dot(float x, float y, float radius, const Tint& colour, float cover = 1)
    {
        Stroke(x, y, x, y, 2 * radius, 2 * radius, colour, cover);
    }

    /// In another size that is no larger. Its first and last rows stay what they are.
    Picture Reduced(int newWidth, int newHeight) const
    {
        Picture small(newWidth, newHeight);
        const int columns = width / newWidth;
        for (int y = 0; y < newHeight; ++y)
        {
            const float row = float(y) * float(height - 1) / float(newHeight - 1);
            const int above = int(row), below = std::min(above + 1, height - 1);
            for (int x = 0; x < newWidth; ++x)
            {
                Tint sum{0, 0, 0};
                for (int k = 0; k < columns; ++k)
                    sum = sum + Mix(At(x * columns + k, above).colour, At(x * columns + k, below).colour,
                                    row - float(above));
                small.At(x, y).colour = sum * (1 / float(columns));
            }
        }
        return small;
    }

    Image ToImage() const
    {
        Image image(TEX_RGBA32);
        image.Create(width, height);
        image.wrapX = image.wrapY = true;
        const auto byte = [](float value) { return uint8_t(std::clamp(value * 255 + 0.5f, 0.0f, 255.0f)); };
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
            {
                const Pixel& pixel = At(x, y);
                image.SetPixel(x, y,
                               {byte(pixel.colour.red), byte(pixel.colour.green), byte(pixel.colour.blue),
                                byte(pixel.alpha)});
            }
        return image;
    }

    const int width, height;

private:
    static void Cover(Pixel& pixel, const Tint& colour, float part)
    {
        const float alpha = part + pixel.alpha * (1 - part);
        pixel.colour = Mix(pixel.colour, colour, part / std::max(alpha, 1e-6f));
        pixel.alpha = alpha;
    }

    std::vector<Pixel> pixels;
};
