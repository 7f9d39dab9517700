#include "Background.h"

#include "common/VideoWriter.h"
#include "render/VideoPlayer.h"

#include <algorithm>
#include <cmath>

constexpr int width = 1024, height = 768, frames = 200;
constexpr float slope = 0.55f; ///< to the right for each unit upwards, as the menus' bars lean

struct Light
{
    float red, green, blue;
};

struct Beam
{
    float place; ///< at the start, from 0 to 1 across the picture and what it wraps around in
    float width;
    int rounds; ///< in one loop; whole ones, so that the last picture leads to the first
    Light light;
};
static constexpr Beam beams[] = {
    // soft
    {0.10f, 0.16f, 1, {14, 26, 50}},
    {0.60f, 0.20f, 1, {12, 22, 44}},
    {0.35f, 0.14f, -1, {8, 18, 30}},
    {0.85f, 0.18f, 2, {8, 12, 26}},
    // sharp
    {0.30f, 0.012f, 1, {60, 24, 6}},
    {0.34f, 0.004f, 1, {110, 60, 20}},
    {0.81f, 0.010f, 1, {50, 22, 8}},
    {0.72f, 0.006f, 2, {26, 40, 60}},
    {0.22f, 0.004f, 2, {30, 44, 60}},
    {0.05f, 0.003f, 3, {50, 60, 70}},
    {0.55f, 0.003f, 3, {40, 50, 60}},
};

/// The light along a line across the picture, which wraps around.
static std::vector<Light> ShineAcross(float time)
{
    constexpr int span = width * 2;
    std::vector<Light> line(span);
    for (const Beam& beam : beams)
        for (int i = 0; i < span; ++i)
        {
            float distance = float(i) / span - beam.place - time * float(beam.rounds);
            distance -= std::round(distance);
            const float strength = std::exp(-distance * distance / (beam.width * beam.width));
            line[i].red += beam.light.red * strength;
            line[i].green += beam.light.green * strength;
            line[i].blue += beam.light.blue * strength;
        }
    return line;
}

std::vector<std::byte> FilmBackground()
{
    VideoWriter writer(width, height, 54);
    Image picture(TEX_RGBA32);
    picture.Create(width, height);
    std::vector<Colour> row(width);
    for (int frame = 0; frame < frames; ++frame)
    {
        const std::vector<Light> line = ShineAcross(float(frame) / frames);
        for (int y = 0; y < height; ++y)
        {
            const float down = float(y) / height, lift = 1 - 0.6f * down;
            for (int x = 0; x < width; ++x)
            {
                const Light& light = line[size_t(x + int(slope * float(y))) % line.size()];
                const float across = float(x) / width - 0.5f;
                const float fade = lift * (1 - 0.9f * across * across);
                const auto channel = [&](float base, float added)
                { return uint8_t(std::min(255.0f, backgroundGain * (base * lift + added * fade) + 0.5f)); };
                row[x] = {channel(9, light.red), channel(12, light.green), channel(20, light.blue)};
            }
            picture.WriteRow(0, y, row);
        }
        writer.Add(picture);
    }
    return writer.Finish();
}
