#include "Light.h"

#include "common/Noise.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

constexpr float pi = std::numbers::pi_v<float>;

namespace
{
struct WeatherLight
{
    Tint sun, sky, ground;
    float wet; ///< how much darker wet things are
};
}
static const WeatherLight lights[weathers] = {
    {{3.15f, 2.55f, 1.78f}, {0.36f, 0.47f, 0.66f}, {0.44f, 0.40f, 0.33f}, 1},
    {{0.62f, 0.58f, 0.52f}, {0.84f, 0.90f, 0.99f}, {0.27f, 0.26f, 0.24f}, 1},
    {{0.10f, 0.10f, 0.10f}, {0.80f, 0.86f, 0.95f}, {0.20f, 0.20f, 0.20f}, 0.86f},
};
static const WeatherLight nightLights[weathers] = {
    {{0.05f, 0.06f, 0.09f}, {0.066f, 0.070f, 0.118f}, {0.05f, 0.045f, 0.06f}, 1},
    {{0.02f, 0.02f, 0.03f}, {0.080f, 0.072f, 0.104f}, {0.05f, 0.045f, 0.06f}, 1},
    {{0.01f, 0.01f, 0.02f}, {0.068f, 0.062f, 0.094f}, {0.04f, 0.035f, 0.05f}, 0.9f},
};
bool isNight = false;
constexpr float whitePoint = 1.75f; ///< light in which a texture looks as it is painted

Tint Light(const Exposure& exposure, int weather)
{
    const WeatherLight& light = (isNight ? nightLights : lights)[weather];
    const Tint sum =
        light.sun * exposure.sun + light.sky * exposure.sky + light.ground * exposure.ground + exposure.lamps;
    const auto seen = [&](float channel) { return std::pow(channel / whitePoint, 1 / 2.2f) * light.wet; };
    return {seen(sum.red), seen(sum.green), seen(sum.blue)};
}

uint32_t PackLight(const Tint& light, float alpha)
{
    const auto byte = [](float value) { return int(std::clamp(value * 128 + 0.5f, 0.0f, 255.0f)); };
    return PackColour(byte(light.red), byte(light.green), byte(light.blue),
                      int(std::lround(std::clamp(alpha, 0.0f, 1.0f) * 255)));
}

Vector3 SunDirection(const Circuit& circuit)
{
    const double level = std::cos(circuit.sunHeight);
    return {float(-std::sin(circuit.sunHeading) * level), float(std::sin(circuit.sunHeight)),
            float(std::cos(circuit.sunHeading) * level)};
}

/// Number i of `count` directions that are spread evenly, more of them close to the normal than far from it.
static Vector3 SkyRay(const Vector3& normal, int i, int count, float turn)
{
    const float height = std::sqrt(1 - (float(i) + 0.5f) / float(count)),
                level = std::sqrt(1 - height * height);
    const float angle = float(i) * 2.3999632f + turn;
    const Vector3 side =
        Vec3Normalise(Cross(std::fabs(normal.y) < 0.9f ? Vector3{0, 1, 0} : Vector3{1, 0, 0}, normal));
    return side * (std::cos(angle) * level) + Cross(normal, side) * (std::sin(angle) * level) +
           normal * height;
}

Exposure SkyAt(const RayCaster& rays, const Vector3& place, const Vector3& normal, int count, float turn)
{
    Exposure exposure;
    for (int i = 0; i < count; ++i)
    {
        const Vector3 ray = SkyRay(normal, i, count, turn);
        const float light = rays.LightFrom(place, ray, 60) / float(count);
        if (ray.y > 0)
            exposure.sky += light;
        else
            exposure.ground += light;
    }
    exposure.ground += (1 - exposure.sky - exposure.ground) * 0.75f; // what stands in the way is lit as well
    return exposure;
}

// The sun counts as larger than it is, so that shadows soften with their length.
float SunAt(const RayCaster& rays, const Vector3& place, const Vector3& sun, int count, float turn)
{
    constexpr float size = 0.011f;
    const Vector3 side = Vec3Normalise(Cross({0, 1, 0}, sun)), up = Cross(sun, side);
    float light = 0;
    for (int i = 0; i < count; ++i)
    {
        const float radius = size * std::sqrt((float(i) + 0.5f) / float(count)),
                    angle = float(i) * 2.3999632f + turn;
        light += rays.LightFrom(
            place, Vec3Normalise(sun + side * (radius * std::cos(angle)) + up * (radius * std::sin(angle))));
    }
    return light / float(count);
}

Exposure ExposeLevel(const RayCaster& rays, const Vector3& place, const Vector3& sun)
{
    Exposure exposure = SkyAt(rays, place, {0, 1, 0}, 12, 0);
    exposure.sun = sun.y * SunAt(rays, place, sun, 4, 0);
    if (isNight)
        exposure.lamps = rays.LampLight(place, {0, 1, 0});
    return exposure;
}

static Exposure ExposeVertex(const Shape& shape, const SceneVertex& vertex, int number, const RayCaster& rays,
                             const Vector3& sun)
{
    Exposure exposure{0, 1, 0};
    if (shape.lighting == Lighting::Baked || shape.lighting == Lighting::Foliage)
    {
        // Small things are small in the picture, too.
        const bool isFoliage = shape.lighting == Lighting::Foliage,
                   isSmall = isFoliage || shape.levels == Near;
        const Vector3 from = vertex.place + vertex.normal * 0.05f;
        const float turn = Chance(number, 1) * 2 * pi, facing = Dot(vertex.normal, sun);
        exposure = SkyAt(rays, from, vertex.normal, isSmall ? 8 : 18, turn);
        if (isFoliage)
            exposure.sun = (0.35f + 0.65f * std::max(facing, 0.0f)) * SunAt(rays, from, sun, 2, turn);
        else if (facing > 0)
            exposure.sun = facing * SunAt(rays, from, sun, isSmall ? 2 : 4, turn);
    }
    if (isNight)
        exposure.lamps = rays.LampLight(vertex.place, vertex.normal);
    return exposure;
}

VertexLights LightShape(const Shape& shape, const RayCaster& rays, const Vector3& sun)
{
    VertexLights colours(shape.vertices.size());
    std::map<std::array<int, 6>, Exposure> known; // many vertices stand at one place and look the same way
    for (size_t i = 0; i < shape.vertices.size(); ++i)
    {
        const SceneVertex& vertex = shape.vertices[i];
        std::array<int, 6> key;
        for (int axis = 0; axis < 3; ++axis)
        {
            key[axis] = int(std::floor(vertex.place[axis] * 16));
            key[3 + axis] = int(std::floor(vertex.normal[axis] * 8 + 0.5f));
        }
        const auto [found, isNew] = known.try_emplace(key);
        if (isNew)
            found->second = ExposeVertex(shape, vertex, int(i), rays, sun);
        for (int weather = 0; weather < weathers; ++weather)
        {
            const bool isLit = shape.lighting != Lighting::Map && shape.lighting != Lighting::None;
            const Tint light = isLit ? Light(found->second, weather) : Tint{};
            colours[i][weather] = PackLight(Mix(light, {}, vertex.glow) * vertex.tint, vertex.alpha);
        }
    }
    return colours;
}
