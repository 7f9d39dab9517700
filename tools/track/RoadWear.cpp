// What years of races leave on a road. The picture lies along it, so that everything in it runs the way that bikes ride.

#include "Materials.h"

#include <algorithm>
#include <cmath>

static constexpr int size = 1024;

/// Its last row continues in its first one.
template <class Value>
static float Seamless(float v, Value value)
{
    const float last = float(SmoothStep(0.85, 1, v));
    return value(v) * (1 - last) + (last > 0 ? value(v - 1) * last : 0);
}

/// Tyres that slid, thin cracks, and what fell from bikes.
static void AddTraces(Picture& picture)
{
    constexpr float wide = size / wearWidth, high = size / wearLength; // pixels to a metre
    const Tint rubber = Tint{} * 0.26f;
    for (int i = 0; i < 90; ++i)
    {
        const auto chance = [i](int k) { return Chance(i, k, 130); };
        const float x = size / 2 + 9 * (chance(1) + chance(2) - 1) * wide, y = chance(3) * size,
                    length = (3 + 15 * chance(4)) * high, drift = 0.8f * (chance(5) - 0.5f) * wide;
        picture.Stroke(x, y, x + drift, y + length, (0.07f + 0.09f * chance(6)) * wide, 0.05f * wide, rubber,
                       0.06f + 0.20f * chance(7) * chance(8));
    }
    for (int i = 0; i < 14; ++i)
    {
        float x = Chance(i, 1, 131) * size, y = Chance(i, 2, 131) * size,
              way = 1.57f + 0.3f * (Chance(i, 3, 131) - 0.5f) + (i % 4 ? 0 : 1.57f);
        for (int k = 0; k < 14; ++k)
        {
            way += 0.7f * (Chance(i, k, 132) - 0.5f);
            const float toX = x + std::cos(way) * 0.28f * wide, toY = y + std::sin(way) * 0.28f * high;
            picture.Stroke(x, y, toX, toY, 1.1f, 1.1f, rubber, 0.3f);
            x = toX;
            y = toY;
        }
    }
    for (int i = 0; i < 1500; ++i)
        picture.Dot(Chance(i, 1, 133) * size, Chance(i, 2, 133) * size, 0.5f + 0.8f * Chance(i, 3, 133),
                    Tint{} * (Chance(i, 4, 133) < 0.6f ? 0.3f : 0.7f), 0.3f);
}

/// Grey leaves the asphalt as it is.
Picture MakeWear()
{
    Picture picture(size, size);
    picture.Fill(
        [](float u, float v)
        {
            const float right = (u - 0.5f) * wearWidth;
            const float level = Seamless(
                v,
                [right](float v)
                {
                    const float ahead = v * wearLength;
                    // Where the tar has gone, stones are light; pavers and tyres draw everything out.
                    const float bare = float(SmoothStep(0.0, 0.5, Fractal(right / 2.2, ahead / 7, 4, 135)));
                    return 0.5f + 0.075f * Fractal(right * 1.9, ahead / 9, 4, 136) +
                           0.06f * Fractal(right * 1.4, ahead * 1.1, 4, 137) + 0.045f * (bare - 0.3f);
                });
            // Between two lanes the joint was sealed, here more and there less.
            const float sway =
                0.03f * Seamless(v, [](float v) { return Noise(v * wearLength / 2.5, 0.5, 138); });
            const float lane = (right - firstLane + sway) / laneWidth,
                        toSeam = std::fabs(lane - std::round(lane)) * laneWidth;
            const float sealed =
                0.55f + 0.6f * Seamless(v, [lane](float v)
                                        { return Noise(v * wearLength / 6, std::round(lane) * 7.3, 139); });
            const float seam = std::clamp(sealed, 0.0f, 1.0f) * float(1 - SmoothStep(0.018, 0.045, toSeam));
            return Pixel{Tint{} * (level * (1 - 0.45f * seam))};
        });
    AddTraces(picture);
    return picture;
}
