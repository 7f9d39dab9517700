#include "Clouds.h"

#include "common/Noise.h"

#include <algorithm>
#include <vector>

/// The three sides, as the vertex program knows them: to the right, up, towards the viewer.
constexpr Vector3 sides[3] = {
    {0.8165f, 0, 0.5774f}, {-0.4082f, 0.7071f, 0.5774f}, {-0.4082f, -0.7071f, 0.5774f}};

/// One puff, from -1 to 1 each way.
class Puff
{
public:
    Puff(const CloudSource& source, uint32_t seed)
        : source(source), seed(seed), cells(size_t(side) * side * side)
    {
        for (int i = 0; i < side * side * side; ++i)
            cells[size_t(i)] = Density(Centre(i % side, i / side % side, i / side / side));
        for (std::vector<float>& lights : lit)
            lights.resize(cells.size());
        for (int which = 0; which < 3; ++which)
            for (int i = 0; i < side * side * side; ++i)
                lit[which][size_t(i)] =
                    Light(Centre(i % side, i / side % side, i / side / side), sides[which]);
    }

    float Density(const Vector3& p) const
    {
        const float far = Vec3Length(p);
        if (far > 1)
            return 0;
        float lumps = 0, share = 1, sum = 0;
        Vector3 at = p * source.lumps;
        for (int octave = 0; octave < 5; ++octave, share *= source.fine, at = at * 2.03f + Vector3{7, 3, 5})
        {
            lumps += share * (1 - 2.2f * std::abs(Noise(at, seed + uint32_t(octave))));
            sum += share;
        }
        const float edge = 0.86f - far - source.depth * (0.62f - lumps / sum);
        const float t = std::clamp(edge / source.soft, 0.0f, 1.0f);
        return t * t * (3 - 2 * t) * std::clamp((1 - far) * 6, 0.0f, 1.0f);
    }

    /// What reaches a place from a side.
    float LightAt(const Vector3& p, int which) const { return Look(lit[which], p); }

private:
    static constexpr int side = 48;

    static Vector3 Centre(int x, int y, int z)
    {
        const auto at = [](int i) { return (float(i) + 0.5f) * 2 / side - 1; };
        return {at(x), at(y), at(z)};
    }

    static float Look(const std::vector<float>& of, const Vector3& p)
    {
        const auto place = [](float v) { return std::clamp((v + 1) * side / 2 - 0.5f, 0.0f, side - 1.001f); };
        const float x = place(p.x), y = place(p.y), z = place(p.z);
        const int i = int(x), j = int(y), k = int(z);
        const float u = x - float(i), v = y - float(j), w = z - float(k);
        const auto row = [&](int b, int c)
        {
            const float* const at = &of[size_t((k + c) * side + j + b) * side + size_t(i)];
            return at[0] + (at[1] - at[0]) * u;
        };
        const auto sheet = [&](int c) { return row(0, c) + (row(1, c) - row(0, c)) * v; };
        return sheet(0) + (sheet(1) - sheet(0)) * w;
    }

    /// Some of the light goes straight on, some finds its way around.
    float Light(const Vector3& from, const Vector3& towards) const
    {
        constexpr float step = 0.09f;
        float fog = 0;
        for (Vector3 p = from + towards * (step / 2); Dot(p, p) < 1; p += towards * step)
            fog += Look(cells, p) * step;
        fog *= source.thick;
        return 0.62f * std::exp(-fog * 1.3f) + 0.38f * std::exp(-fog * 0.28f);
    }

    const CloudSource& source;
    const uint32_t seed;
    std::vector<float> cells, lit[3];
};

static void PaintPuff(const Puff& puff, const CloudSource& source, uint32_t seed, Image& image, int left,
                      int top, int size)
{
    constexpr float step = 0.04f;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
        {
            const float right = (float(x) + 0.5f) * 2 / float(size) - 1,
                        up = 1 - (float(y) + 0.5f) * 2 / float(size);
            float through = 1, seen[3] = {};
            for (float z = 1; z > -1 && through > 0.004f; z -= step)
            {
                const Vector3 p{right, up, z};
                const float density = puff.Density(p);
                if (density <= 0)
                    continue;
                const float left = through * std::exp(-density * source.thick * step);
                for (int which = 0; which < 3; ++which)
                    seen[which] += (through - left) * puff.LightAt(p, which);
                through = left;
            }
            float alpha = 1 - through;
            const float speck = float(Hash(seed + uint32_t(y * size + x)) & 0xFFFF) / 65535;
            alpha *= 1 - source.drops * (1 - std::pow(speck, 3.0f) * 2);
            const auto channel = [&](int which) {
                return uint8_t(
                    std::clamp(alpha > 0.002f ? seen[which] / (1 - through) * 255 : 128, 0.0f, 255.0f));
            };
            image.SetPixel(
                left + x, top + y,
                {channel(0), channel(1), channel(2), uint8_t(std::clamp(alpha, 0.0f, 1.0f) * 255 + 0.5f)});
        }
}

Image PaintCloud(const CloudSource& source, int size)
{
    Image image(TEX_RGBA32);
    image.Create(size, size);
    for (int i = 0; i < 4; ++i)
    {
        const uint32_t seed = Hash(source.seed * 4 + uint32_t(i));
        PaintPuff(Puff(source, seed), source, seed, image, i % 2 * size / 2, i / 2 * size / 2, size / 2);
    }
    return image;
}
