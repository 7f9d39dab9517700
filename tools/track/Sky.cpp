#include "Sky.h"

#include <cmath>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

// The lower a place of the sky, the more of the picture it gets.
constexpr float lowest = -0.06f;
float SkyElevation(float v)
{
    const float t = 1 - v;
    return lowest + (pi / 2 - lowest) * t * (0.45f + 0.55f * t);
}
float SkyHeight(float elevation)
{
    const float part = (elevation - lowest) / (pi / 2 - lowest);
    return 1 - (-0.45f + std::sqrt(0.45f * 0.45f + 4 * 0.55f * part)) / (2 * 0.55f);
}

// Air: what the sun's light loses and gains on its way, in kilometres

namespace
{
struct Air
{
    static constexpr float earth = 6360, top = 6420;
    static constexpr Tint blue{0.0058f, 0.0135f,
                               0.0331f};   ///< scattered by air at sea level, for each kilometre
    static constexpr float haze = 0.0042f; ///< by droplets
    static constexpr Tint ozone{0.00065f, 0.00188f, 0.000085f};
};
}

static float DistanceToSpace(const Vector3& from, const Vector3& way)
{
    const float b = Dot(from, way), c = Dot(from, from) - Air::top * Air::top;
    return -b + std::sqrt(std::max(b * b - c, 0.0f));
}

static Tint Lost(const Vector3& from, const Vector3& way, float length)
{
    constexpr int steps = 10;
    Tint sum{0, 0, 0};
    for (int i = 0; i < steps; ++i)
    {
        const Vector3 at = from + way * (length * (float(i) + 0.5f) / steps);
        const float height = Vec3Length(at) - Air::earth;
        const float ozone = std::max(0.0f, 1 - std::fabs(height - 25) / 15);
        sum = sum + (Air::blue * std::exp(-height / 8) +
                     Tint{1, 1, 1} * (Air::haze * 1.1f * std::exp(-height / 1.3f)) + Air::ozone * ozone) *
                        (length / steps);
    }
    return {std::exp(-sum.red), std::exp(-sum.green), std::exp(-sum.blue)};
}

static Tint AirLight(const Vector3& way, const Vector3& sun)
{
    constexpr int steps = 24;
    const Vector3 eye{0, Air::earth + 0.02f, 0};
    const float length = DistanceToSpace(eye, way), cosine = Dot(way, sun), g = 0.78f;
    const float bluePart = 3 / (16 * pi) * (1 + cosine * cosine);
    const float hazePart = 3 / (8 * pi) * (1 - g * g) * (1 + cosine * cosine) /
                           ((2 + g * g) * std::pow(1 + g * g - 2 * g * cosine, 1.5f));
    Tint light{0, 0, 0};
    float before = 0;
    for (int i = 0; i < steps; ++i)
    {
        const float t = float(i + 1) / steps, to = length * t * t, step = to - before;
        const Vector3 at = eye + way * (before + step / 2);
        before = to;
        const float height = std::max(Vec3Length(at) - Air::earth, 0.0f);
        const Tint arrives = Lost(at, sun, DistanceToSpace(at, sun)) * Lost(eye, way, Vec3Length(at - eye));
        const Tint air = Air::blue * std::exp(-height / 8);
        const float haze = Air::haze * std::exp(-height / 1.3f);
        // The second time that light is scattered it comes from everywhere.
        constexpr Tint everywhere{0.030f, 0.036f, 0.052f};
        light = light + arrives *
                            (air * (Tint{1, 1, 1} * bluePart + everywhere) +
                             (Tint{1, 1, 1} * hazePart + everywhere) * haze) *
                            step;
    }
    return light * 19;
}

// Clouds, in kilometres

namespace
{
class Clouds
{
public:
    Clouds()
    {
        for (int z = 0; z < fieldSize; ++z)
            for (int x = 0; x < fieldSize; ++x)
                field[z * fieldSize + x] = Fractal(x * 12.0 / fieldSize, z * 12.0 / fieldSize, 3, 300, 12);
        // Billows: round heads made of folded noise.
        for (int z = 0; z < size; ++z)
            for (int y = 0; y < high; ++y)
                for (int x = 0; x < size; ++x)
                {
                    float sum = 0, part = 0.55f;
                    for (int octave = 0; octave < 4; ++octave, part *= 0.5f)
                        sum += part * Ball(x, y, z, 6 << octave, octave);
                    cells[(z * high + y) * size + x] = sum;
                }
    }

    /// 0 in clear air, up to 1.
    float At(const Vector3& place, float cover) const
    {
        const float height = (place.y - low) / (top - low);
        if (height <= 0 || height >= 1)
            return 0;
        // Where the air rises: groups of clouds with clear sky between them, flat below and heaped up above.
        const float x = place.x * (fieldSize / 60.0f), z = place.z * (fieldSize / 60.0f),
                    tx = x - std::floor(x), tz = z - std::floor(z);
        const auto at = [&](int dx, int dz)
        { return field[(int(z) + dz) % fieldSize * fieldSize + (int(x) + dx) % fieldSize]; };
        const float rises =
            (at(0, 0) * (1 - tx) + at(1, 0) * tx) * (1 - tz) + (at(0, 1) * (1 - tx) + at(1, 1) * tx) * tz;
        const float shape = cover + rises * 0.95f - 0.60f * height * std::sqrt(height) -
                            0.4f * std::max(0.0f, 1 - height * 12);
        if (shape < 0.05f)
            return 0;
        const float alone = 0.2f * float(1 - SmoothStep(0.05, 0.3, shape)); // no crumbs beside the clouds
        return std::clamp((Read({place.x / 3.3f, place.y / 2.3f, place.z / 3.3f}) - 0.92f + shape - alone) *
                              3.4f,
                          0.0f, 1.0f);
    }

    static constexpr float low = 1.15f, top = 2.7f;

private:
    static constexpr int size = 96, high = 48;

    /// The nearer the middle of a ball, the more.
    static float Ball(int x, int y, int z, int balls, int seed)
    {
        const float scale = float(balls) / size;
        const float px = float(x) * scale, py = float(y) * scale, pz = float(z) * scale;
        float nearest = 2;
        for (int dz = -1; dz <= 1; ++dz)
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx)
                {
                    const int cx = int(px) + dx, cy = int(py) + dy, cz = int(pz) + dz;
                    const int wx = (cx + balls) % balls, wy = (cy + balls) % balls, wz = (cz + balls) % balls;
                    const int cell = wx + 128 * (wy + 128 * wz);
                    const float x1 = float(cx) + Chance(cell, 1, 310 + seed) - px,
                                y1 = float(cy) + Chance(cell, 2, 310 + seed) - py,
                                z1 = float(cz) + Chance(cell, 3, 310 + seed) - pz;
                    nearest = std::min(nearest, x1 * x1 + y1 * y1 + z1 * z1);
                }
        return 1 - std::sqrt(std::min(nearest, 1.0f));
    }

    float Read(const Vector3& place) const
    {
        const auto part = [](float value, int count, int& cell)
        {
            const float at = (value - std::floor(value)) * float(count);
            cell = int(at) % count;
            return at - std::floor(at);
        };
        int x, y, z;
        const float u = part(place.x, size, x), v = part(place.y, high, y), w = part(place.z, size, z);
        const auto cell = [&](int dx, int dy, int dz)
        { return cells[((z + dz) % size * high + (y + dy) % high) * size + (x + dx) % size]; };
        const auto row = [&](int dy, int dz) { return cell(0, dy, dz) * (1 - u) + cell(1, dy, dz) * u; };
        return (row(0, 0) * (1 - v) + row(1, 0) * v) * (1 - w) + (row(0, 1) * (1 - v) + row(1, 1) * v) * w;
    }

    static constexpr int fieldSize = 512; ///< cells of 60 kilometres
    std::vector<float> cells = std::vector<float>(size * size * high),
                       field = std::vector<float>(fieldSize * fieldSize);
};
}

struct CloudLight
{
    Tint light{0, 0, 0};
    float clear = 1; ///< part of the sky behind that is still seen
};

static CloudLight March(const Clouds& clouds, const Vector3& way, const Vector3& sun, float cover,
                        const Tint& sunlight, const Tint& skylight, float jitter)
{
    CloudLight seen;
    if (way.y < 0.012f)
        return seen;
    const float from = Clouds::low / way.y, to = std::min(Clouds::top / way.y, from + 14);
    if (from > 45)
        return seen;
    constexpr int steps = 56;
    const float step = (to - from) / steps, cosine = Dot(way, sun);
    const auto lobe = [&](float g) { return (1 - g * g) / std::pow(1 + g * g - 2 * g * cosine, 1.5f); };
    const float phase = 0.60f * lobe(0.42f) + 0.40f * lobe(-0.25f);
    const Vector3 wind{175, 0, 115};
    for (int i = 0; i < steps && seen.clear > 0.02f; ++i)
    {
        const Vector3 at = way * (from + (float(i) + jitter) * step) + wind;
        const float density = clouds.At(at, cover);
        if (density <= 0)
            continue;
        float above = 0;
        for (int k = 0; k < 5; ++k)
            above += clouds.At(at + sun * (0.07f * float(1 << k) * 0.75f), cover) * 0.07f * float(1 << k);
        const float height = (at.y - Clouds::low) / (Clouds::top - Clouds::low);
        // Light that goes straight through, and what is left after many turns.
        const float bright = std::exp(-above * 9) * phase + 0.32f * std::exp(-above * 1.6f);
        const Tint light = sunlight * (bright * 0.62f) + skylight * (0.45f + 0.55f * height);
        const float passes = std::exp(-density * step * 11);
        seen.light = seen.light + light * (seen.clear * (1 - passes));
        seen.clear *= passes;
    }
    // Far clouds sink into the air.
    const float air = std::exp(-from / 17);
    seen.light = seen.light * air;
    seen.clear = 1 - (1 - seen.clear) * air;
    return seen;
}

static Tint Develop(const Tint& light)
{
    const auto channel = [](float value)
    {
        const float film = value * (1 + value / 6) / (1 + value);
        return std::pow(std::clamp(film, 0.0f, 1.0f), 1 / 2.2f);
    };
    const Tint film{channel(light.red), channel(light.green), channel(light.blue)};
    const float grey = (film.red + film.green + film.blue) / 3;
    return Mix({grey, grey, grey}, film * Tint{0.985f, 1.0f, 1.015f},
               1.16f); // a little more colour than the eye sees
}

static Vector3 SkyDirection(float u, float v)
{
    const float elevation = SkyElevation(v), heading = u * 2 * pi;
    return {-std::sin(heading) * std::cos(elevation), std::sin(elevation),
            std::cos(heading) * std::cos(elevation)};
}

/// The glow of a town, which hides the stars and lights the clouds from below.
static SkyPictures MakeNightSky(const Vector3& moon)
{
    SkyPictures sky{Picture(1024, 256), Picture(1024, 256), {}};
    for (const bool closed : {false, true})
    {
        Picture& picture = closed ? sky.overcast : sky.fair;
        picture.Fill(
            [&](float u, float v)
            {
                const Vector3 way = SkyDirection(u, v);
                const float up = std::max(way.y, 0.0f), far = 2.2f / (up + 0.12f),
                            town = std::exp(-up * 5.5f);
                const float folds = 0.5f + Fractal(way.x * far / 2.6, way.z * far / 1.6, 5, 380);
                const float cloud =
                    closed ? 0.55f + 0.45f * folds : 0.7f * float(SmoothStep(0.5, 0.95, folds));
                Tint light = Mix(Hex(0x070B1A), Hex(0x131A38), std::exp(-up * 2));
                light = light + Mix(Hex(0x6A2E62), Hex(0x8A4A44), 0.5f + 0.5f * way.x) * (town * 0.85f) +
                        Hex(0x8C5A3C) * (0.45f * std::exp(-up * 16)) +
                        Hex(0x4B3350) * (cloud * (0.25f + 0.75f * town) * 0.6f);
                const float disc = Dot(way, moon);
                light = light + Hex(0xDDE6FF) * ((float(SmoothStep(0.9992, 0.9998, disc)) * 0.95f +
                                                  0.18f * std::exp((disc - 1) * 500)) *
                                                 (closed ? 0.25f : 1 - 0.8f * cloud));
                return Pixel{light};
            });
    }
    for (Tint& horizon : sky.horizon)
        horizon = Hex(0x33263C);
    return sky;
}

// The day

namespace
{
class FairSky
{
public:
    explicit FairSky(const Vector3& sun);
    Picture Draw() const;

private:
    static constexpr int width = 4096, height = 512;
    static constexpr int across = 96, down = 64; ///< the air changes slowly over the sky

    Tint AirAt(float u, float v) const;
    Tint Behind(const Vector3& way, float u, float v) const;
    CloudLight CloudAt(int x, int y) const;

    const Vector3 sun;
    Tint sunlight, blue;
    std::vector<Tint> air;
    std::vector<CloudLight> clouds; ///< by pixel
};
}

FairSky::FairSky(const Vector3& sun)
    : sun(sun), air((across + 1) * (down + 1)), clouds(size_t(width) * height)
{
    const Vector3 eye{0, Air::earth + 0.02f, 0};
    sunlight = Lost(eye, sun, DistanceToSpace(eye, sun)) * 3.4f;
    blue = AirLight(Vec3Normalise({-sun.x, 1.2f, -sun.z}), sun);
    ForAll(int(air.size()),
           [&](int i)
           {
               Vector3 way = SkyDirection(float(i % (across + 1)) / across, float(i / (across + 1)) / down);
               way.y = std::max(way.y, 0.004f);
               air[i] = AirLight(Vec3Normalise(way), sun);
           });
    const Clouds drift;
    const Tint skylight = blue * 0.95f + Tint{0.05f, 0.05f, 0.05f};
    ForAll(height,
           [&](int y)
           {
               for (int x = 0; x < width; ++x)
                   clouds[size_t(y) * width + x] =
                       March(drift, SkyDirection((float(x) + 0.5f) / width, (float(y) + 0.5f) / height), sun,
                             0.27f, sunlight, skylight, Chance(x, y, 340));
           });
}

Tint FairSky::AirAt(float u, float v) const
{
    const float x = u * across, y = v * down, tx = x - std::floor(x), ty = y - std::floor(y);
    const Tint* const corner = &air[int(y) * (across + 1) + int(x)];
    return Mix(Mix(corner[0], corner[1], tx), Mix(corner[across + 1], corner[across + 2], tx), ty);
}

/// Each pixel has looked at other places of its ray; together with its neighbours it has seen enough.
CloudLight FairSky::CloudAt(int x, int y) const
{
    CloudLight mean{{0, 0, 0}, 0};
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -2; dx <= 2; ++dx)
        {
            const CloudLight& near =
                clouds[size_t(std::clamp(y + dy, 0, height - 1)) * width + (x + dx + width) % width];
            const float weight = (dy ? 1 : 2) * float(3 - std::abs(dx)) / 36;
            mean.light = mean.light + near.light * weight;
            mean.clear += near.clear * weight;
        }
    return mean;
}

/// The air, the sun, and ice high above that the wind has drawn out.
Tint FairSky::Behind(const Vector3& way, float u, float v) const
{
    Tint light = AirAt(u, v);
    const float level = (light.red + light.green + light.blue) / 3;
    light =
        Mix(light, Tint{0.86f, 1.0f, 1.14f} * (level * 0.93f), 0.75f * std::exp(-6 * std::max(way.y, 0.0f)));
    const float disc = Dot(way, sun) - 1;
    light = light + sunlight * (6 * std::exp(disc * 2600) + 0.35f * std::exp(disc * 90));
    if (way.y < 0.02f)
        return light;
    const float far = 8 / (way.y + 0.08f), x = way.x * far, z = way.z * far;
    const float veil = Fractal(x / 9 + z / 22, z / 3.2, 5, 320) + 0.35f * Fractal(x / 26, z / 26, 2, 330);
    return Mix(light, sunlight * 0.34f + blue * 0.55f,
               float(SmoothStep(0.02, 0.62, veil)) * 0.5f * std::exp(-far / 60));
}

Picture FairSky::Draw() const
{
    Picture picture(width, height);
    ForAll(height,
           [&](int y)
           {
               for (int x = 0; x < width; ++x)
               {
                   const float u = (float(x) + 0.5f) / width, v = (float(y) + 0.5f) / height;
                   const CloudLight cloud = CloudAt(x, y);
                   picture.At(x, y) = {Develop(Behind(SkyDirection(u, v), u, v) * cloud.clear + cloud.light)};
               }
           });
    return picture;
}

/// A closed cover: rolls of cloud, lighter under them where the rain ends and where the sun hides.
static Picture DrawOvercast(const Vector3& sun)
{
    Picture picture(1024, 256);
    picture.Fill(
        [&](float u, float v)
        {
            const Vector3 way = SkyDirection(u, v);
            const float far = 2.2f / (std::max(way.y, 0.0f) + 0.11f), x = way.x * far, z = way.z * far,
                        bend = Fractal(x / 7, z / 7, 2, 370);
            const float folds = Fractal(x / 2.9 + bend, z / 1.6 - bend, 5, 350),
                        wide = Fractal(x / 8, z / 8, 3, 360), high = float(SmoothStep(0.0, 0.30, way.y));
            const float toSun =
                0.5f + 0.5f * (way.x * sun.x + way.z * sun.z) /
                           std::max(std::hypot(sun.x, sun.z) * std::hypot(way.x, way.z), 1e-3f);
            const float gap =
                (0.14f + 0.16f * toSun) * (1 - float(SmoothStep(0.03, 0.20, way.y + 0.10f * folds)));
            const float level =
                0.71f - 0.09f * high + (0.17f * folds + 0.14f * wide) * (0.25f + 0.75f * high) + gap;
            return Pixel{
                Mix(Tint{0.93f, 0.985f, 1.06f}, Tint{1.04f, 1.0f, 0.93f}, std::clamp(gap * 4, 0.0f, 1.0f)) *
                level};
        });
    return picture;
}

/// The colour all around at one height.
static Tint MeanAt(const Picture& sky, float elevation)
{
    constexpr int samples = 64;
    Tint sum{0, 0, 0};
    for (int i = 0; i < samples; ++i)
        sum = sum + sky.At(sky.width * i / samples, int(SkyHeight(elevation) * float(sky.height))).colour;
    return sum * (1.0f / samples);
}

/// Rain and mist end in one colour all around, so that what they hide far away doesn't stand out from the sky.
static void AddMist(Picture& sky, const Tint& mist)
{
    constexpr double top = 0.12; // radians
    for (int y = 0; y < sky.height; ++y)
    {
        const float clear = float(SmoothStep(0, top, SkyElevation((float(y) + 0.5f) / float(sky.height))));
        for (int x = 0; x < sky.width; ++x)
            sky.At(x, y).colour = Mix(mist, sky.At(x, y).colour, clear);
    }
}

SkyPictures MakeSky(const Vector3& sun, bool night)
{
    if (night)
        return MakeNightSky(sun);
    SkyPictures sky{FairSky(sun).Draw(), DrawOvercast(sun), {}};
    const Tint grey = MeanAt(sky.overcast, 0.02f);
    AddMist(sky.overcast, grey);
    sky.horizon[0] = MeanAt(sky.fair, 0.03f);
    sky.horizon[1] = grey;
    sky.horizon[2] = grey * rainySky;
    return sky;
}
