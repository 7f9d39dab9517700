#pragma once
// A picture in the making: layers of colour that are laid over one another.

#include "Path.h"

#include <functional>
#include <string_view>

/// Red, green, blue and alpha from 0 to 1; the colours are multiplied by alpha.
struct Paint
{
    float red = 0, green = 0, blue = 0, alpha = 0;

    constexpr Paint operator*(float f) const { return {red * f, green * f, blue * f, alpha * f}; }
    constexpr Paint operator+(const Paint& p) const
    {
        return {red + p.red, green + p.green, blue + p.blue, alpha + p.alpha};
    }
};

enum class BlendMode
{
    Normal,
    Multiply,
    Screen,
    SoftLight,
    Add
};
/// The names that style sheets have for them; false when there is none.
bool FindBlendMode(std::string_view name, BlendMode& mode);

/// The colour at a point of the picture, in pixels.
using PaintAt = std::function<Paint(const Point&)>;

struct Canvas
{
    Canvas(int width, int height) : width(width), height(height), pixels(size_t(width) * height) {}

    Paint& At(int x, int y) { return pixels[size_t(y) * width + x]; }
    const Paint& At(int x, int y) const { return pixels[size_t(y) * width + x]; }

    void Fill(const Coverage& cover, const Paint& paint);
    void Fill(const Coverage& cover, const PaintAt& paint);
    void Draw(const Canvas& layer, float opacity, BlendMode mode);

    int width, height;
    std::vector<Paint> pixels;
};
