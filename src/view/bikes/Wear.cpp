#include "view/bikes/Wear.h"

#include "core/Random.h"

#include <algorithm>
#include <cmath>
#include <vector>

constexpr int size = 256;

/// Smooth noise from 0 to 1 that repeats at the texture's edges.
class Noise
{
public:
    Noise(int columns, int rows, uint64_t seed) : columns(columns), rows(rows)
    {
        for (int i = 0; i < columns * rows; ++i)
            values.push_back(float(NextRandom(seed) & 0xFFFF) / 65535);
    }
    float At(float u, float v) const
    {
        const float x = u * float(columns), y = v * float(rows);
        const int i = int(x), j = int(y);
        const float fx = Smooth(x - float(i)), fy = Smooth(y - float(j));
        const auto value = [&](int di, int dj)
        { return values[size_t((j + dj) % rows * columns + (i + di) % columns)]; };
        return std::lerp(std::lerp(value(0, 0), value(1, 0), fx), std::lerp(value(0, 1), value(1, 1), fx),
                         fy);
    }

private:
    static float Smooth(float t) { return t * t * (3 - 2 * t); }

    int columns, rows;
    std::vector<float> values;
};

/// The levels below are means of the ones above.
static void WriteLevels(platform::Surface& surface, std::vector<std::byte> pixels)
{
    for (int level = 0; level < surface.Layout().levels; ++level)
    {
        surface.Write(pixels, level);
        const int width = surface.LevelWidth(level), half = width / 2;
        std::vector<std::byte> smaller(size_t(half * half) * 4);
        for (int y = 0; y < half; ++y)
            for (int x = 0; x < half; ++x)
                for (int channel = 0; channel < 4; ++channel)
                {
                    int sum = 0;
                    for (int i = 0; i < 4; ++i)
                        sum += int(
                            pixels[size_t((2 * y + i / 2) * width + 2 * x + i % 2) * 4 + size_t(channel)]);
                    smaller[size_t(y * half + x) * 4 + size_t(channel)] = std::byte(sum / 4);
                }
        pixels = std::move(smaller);
    }
}

/// Bikes slide along their length, so scratches are long in u. Dirt comes in splashes, with drops around them.
std::unique_ptr<Texture> PaintWear()
{
    const Noise areas(4, 4, 1), scratches(6, 128, 2), fineScratches(16, 256, 3);
    const Noise splashes(6, 6, 4), drops(40, 40, 5), grain(120, 120, 6);
    std::vector<std::byte> pixels;
    pixels.reserve(size_t(size) * size * 4);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
        {
            const float u = float(x) / size, v = float(y) / size;
            const float scratched =
                0.35f * areas.At(u, v) + 0.4f * scratches.At(u, v) + 0.25f * fineScratches.At(u, v);
            const float dirty = 0.45f * splashes.At(u, v) + 0.35f * drops.At(u, v) + 0.2f * grain.At(u, v);
            const auto byte = [](float value) { return std::byte(std::clamp(value, 0.0f, 1.0f) * 255); };
            pixels.insert(pixels.end(), {std::byte(0), byte(dirty), byte(scratched), std::byte(255)});
        }
    platform::Surface surface = CreateDeviceTexture(size, size, 7, platform::PixelFormat::A8R8G8B8);
    WriteLevels(surface, std::move(pixels));
    return std::make_unique<Texture>(std::move(surface), 6 | TextureWrapU | TextureWrapV);
}
