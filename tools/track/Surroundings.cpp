// What lies around a track: its sky, the sea, the light on bikes, and the settings of each weather.

#include "TrackFiles.h"

#include "common/ByteWriter.h"
#include "common/RadiosityWriter.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <numbers>

namespace fs = std::filesystem;
constexpr float pi = std::numbers::pi_v<float>;

static void AddSky(MeshModel& model, int group, const Picture& sky)
{
    // Gradients as smooth as these need all their bits.
    const int picture = model.AddTexture(
        MakeTextureFile(sky.ToImage(), {.type = TEX_RGB24, .flags = TextureWrapU, .levels = 1}));
    MeshPiece& dome = model.AddPiece({.flags = weathers | MeshTwoSided, .layers = {{picture}}}, group);
    constexpr int around = 48, up = 16;
    constexpr float radius = 114; // lightning lights up the haze, which begins there
    const auto vertex = [&](int x, int y)
    {
        const float u = float(x) / around, v = float(y) / up, elevation = SkyElevation(v),
                    heading = u * 2 * pi;
        MeshVertex made;
        made.position = Vector3{-std::sin(heading) * std::cos(elevation), std::sin(elevation),
                                std::cos(heading) * std::cos(elevation)} *
                        radius;
        made.normal = -made.position;
        made.texture[0] = {u, std::clamp(v, 0.002f, 0.998f)};
        made.colours[2] = PackLight(Tint{} * rainySky);
        return made;
    };
    for (int x = 0; x < around; ++x)
    {
        for (int y = 0; y < up; ++y)
            dome.AddQuad(vertex(x, y), vertex(x + 1, y), vertex(x + 1, y + 1), vertex(x, y + 1));
        // Whoever flies looks below the horizon, too.
        MeshVertex corners[4] = {vertex(x, up), vertex(x + 1, up), vertex(x + 1, up), vertex(x, up)};
        corners[2].position.y = corners[3].position.y = -radius;
        dome.AddQuad(corners[0], corners[1], corners[2], corners[3]);
    }
}

/// The lights of a town around the road: houses with windows, and neon signs that make paint worth looking at.
static Tint Town(float u, float height, const Tint& sky)
{
    const auto chance = [](int x, int y)
    { return float(uint32_t(x * 73856093 ^ y * 19349663) * 2654435761u >> 16 & 0xFFFF) / 65536; };
    constexpr int houses = 24;
    const int house = int(u * houses);
    const float across = u * houses - float(house), top = 0.25f + 0.5f * chance(house, 1);
    if (height > top)
        return sky;
    static constexpr uint32_t signs[] = {0xFF2E88, 0x22D3EE, 0xFFB020, 0x8B4DFF, 0xFF5A36, 0xF4F0FF};
    const bool hasSign = chance(house, 2) > 0.35f && std::fabs(across - 0.5f) < 0.22f;
    if (hasSign && height > top * 0.25f && height < top * 0.85f)
        return Hex(signs[int(chance(house, 3) * std::size(signs))]);
    const bool isLit = chance(int(u * 128), int(height * 40) + 9) > 0.72f;
    return isLit ? Hex(0xC9A878) : Hex(0x1E1A33);
}

/// What paint, windows and the road against the light mirror: a sky without edges, a dark line of trees or a town by
/// night, the ground.
/// Alpha says how much the road shines.
static Picture MakeMirrored(const SkyPictures& sky, bool isNight)
{
    constexpr int size = 128, reach = 9;
    std::vector<Tint> seen(size * size / 2);
    for (int i = 0; i < int(seen.size()); ++i)
    {
        Tint sum{0, 0, 0};
        for (int k = 0; k < reach * reach; ++k)
        {
            const float u = (float(i % size) / size + 0.02f * float(k % reach - reach / 2)) * 0.5f + 1.125f;
            const float elevation =
                std::asin(1 - float(i / size) * 2 / size) + 0.05f * float(k / reach - reach / 2);
            sum =
                sum + sky.fair.At(int(u * float(sky.fair.width)),
                                  int(SkyHeight(std::clamp(elevation, 0.02f, 1.5f)) * float(sky.fair.height)))
                              .colour *
                          (1.0f / (reach * reach));
        }
        seen[i] = sum;
    }
    Picture picture(size, size);
    picture.Fill(
        [&](float u, float v)
        {
            if (v < 0.5f)
            {
                const Tint above = seen[int(v * size) * size + int(u * size)];
                if (!isNight)
                    return Pixel{above, 0.07f};
                // Soft and drawn out, as asphalt and lacquer show lights.
                constexpr int across = 5, upwards = 9;
                Tint town{0, 0, 0};
                for (int i = 0; i < across * upwards; ++i)
                {
                    const float height = 1 - 2 * v + 0.018f * float(i / across - upwards / 2);
                    town = town + Town(std::fmod(u + 1 + 0.005f * float(i % across - across / 2), 1.0f),
                                       std::max(height, 0.0f), above);
                }
                return Pixel{town * (1.0f / (across * upwards)), 0.75f};
            }
            const float trees = 0.51f + 0.02f * Fractal(u * 16, 0.5, 3, 400, 16);
            return Pixel{v < trees ? Hex(0x39452F) : Mix(Hex(0x6A6C70), Hex(0x34353A), 2 * v - 1)};
        });
    return picture;
}

/// What the ground makes of the light that it throws back. Dust has the colour of the light where it rises.
static Tint GroundTint(const Land& land, const Vector3& place, const Course::Nearest& road)
{
    const CrossSection cut = land.Cut(road.along);
    const auto isBetween = [&](Rail left, Rail right)
    { return road.right > cut.right[left] && road.right < cut.right[right]; };
    if (isBetween(LeftPaved, RightPaved))
        return {};
    if (isBetween(LeftGravel, RightGravel))
        return {1.04f, 0.82f, 0.56f};
    return Mix({0.92f, 0.9f, 0.62f}, {1.04f, 0.86f, 0.62f}, float(land.Sand(place)));
}

/// The light a metre above the ground, from above, by weather.
static void WriteLightMaps(const fs::path& folder, const std::string& name, const Land& land,
                           const RayCaster& rays, const Vector3& sun)
{
    constexpr int size = 512;
    Vector3 low{1e9f, 0, 1e9f}, high = -low;
    for (int i = 0; i < land.course.Count(); ++i)
        for (const int axis : {0, 2})
        {
            low[axis] = std::min(low[axis], land.course[i].place[axis] - 60);
            high[axis] = std::max(high[axis], land.course[i].place[axis] + 60);
        }
    std::vector<Exposure> exposures(size * size, {sun.y, 1, 0});
    std::vector<Tint> grounds(size * size);
    ForAll(size * size,
           [&](int i)
           {
               Vector3 place{low.x + (high.x - low.x) * (float(i % size) + 0.5f) / size, 0,
                             low.z + (high.z - low.z) * (float(i / size) + 0.5f) / size};
               const Course::Nearest road = land.course.Find(place);
               if (road.distance > 45)
                   return;
               place.y = land.course.At(road.along).place.y + 0.8f;
               exposures[i] = ExposeLevel(rays, place, sun);
               grounds[i] = GroundTint(land, place, road);
           });
    ByteWriter bounds;
    for (const float edge : {low.x, high.x, low.z, high.z})
        bounds.Float(edge * 100);
    Save(folder / (name + ".radiosity_size"), bounds.bytes);
    for (int weather = 0; weather < weathers; ++weather)
    {
        const Tint open = isNight ? Tint{0.7f, 0.7f, 0.7f} : Light({sun.y, 1, 0}, weather);
        Picture picture(size, size);
        for (int i = 0; i < size * size; ++i)
        {
            const Tint light = Light(exposures[i], weather);
            picture.At(i % size, i / size) = {
                Tint{light.red / open.red, light.green / open.green, light.blue / open.blue} * grounds[i] *
                0.5f};
        }
        Save(folder / (name + ".radiosity-" + weatherNames[weather]), MakeRadiosityMap(picture.ToImage()));
    }
}

/// The model of the sea: its surface is only a sign that there is one; the floor is what split screens see.
static void WriteSea(const fs::path& folder, const std::string& name, const Circuit& circuit,
                     const Vector3& sun)
{
    MeshModel model;
    model.groupCount = 3;
    ByteWriter water;
    water.U32(!circuit.coast.empty());
    if (!circuit.coast.empty())
    {
        Picture deep(256, 256);
        const float light = isNight ? 0.75f : 1.0f;
        deep.Fill(
            [&](float u, float v)
            {
                const float swell = Fractal(u * 4, v * 4, 4, 410, 4);
                return Pixel{Mix(Hex(0x15465F), Hex(0x276679), 0.5f + 0.45f * swell) * light};
            });
        const int picture = model.AddTexture(MakeTextureFile(deep.ToImage(), {}));
        const Tint sunny = Light({sun.y, 1, 0}, 0);
        const auto corner = [&](float x, float z, float y)
        {
            MeshVertex vertex;
            vertex.position = {x, y, z};
            vertex.normal = {0, 1, 0};
            vertex.texture[0] = vertex.texture[1] = {x / 40, z / 40};
            for (int weather = 0; weather < weathers; ++weather)
            {
                const Tint day = Light({sun.y, 1, 0}, weather);
                vertex.colours[weather] =
                    PackLight({day.red / sunny.red, day.green / sunny.green, day.blue / sunny.blue});
            }
            return vertex;
        };
        constexpr float far = 4000, low = -0.4f; // so that the floor ends where the surf does
        model.AddPiece({.flags = 1, .layers = {{picture}, {picture}}}, 0)
            .AddTriangle(corner(-1, -1, 0), corner(1, -1, 0), corner(0, 1, 0));
        MeshPiece& floor = model.AddPiece(
            {.flags = weathers, .layers = {{picture, STAGE_GLASS | STAGE_FOG}, {picture, STAGE_GLASS}}}, 1);
        for (float x = -far; x < far; x += 1000)
            for (float z = -far; z < far; z += 1000)
                floor.AddQuad(corner(x, z, low), corner(x + 1000, z, low), corner(x + 1000, z + 1000, low),
                              corner(x, z + 1000, low));
        water.Float(0);
        // Pictures of the water for each metre, then waves; the other two mean nothing.
        for (const float number :
             {1 / 260.0f, 1 / 260.0f, 0.0f, 1 / 17.0f, 1 / 17.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f})
            water.Float(number);
    }
    Save(folder / (name + ".track_water"), MakeMeshFile(model));
    Save(folder / (name + ".water"), water.bytes);
}

/// The track's own, followed by those of the effects, which all tracks share.
static void WriteSettings(const fs::path& folder, const std::string& name, const fs::path& effects,
                          const SkyPictures& sky, const Vector3& sun)
{
    for (int weather = 0; weather < weathers; ++weather)
    {
        // By night the lamps above the street do what the sun does by day.
        const Tint lamps = isNight ? Tint{1.80f, 1.68f, 1.76f} : Tint{0, 0, 0};
        const Tint full = Light({sun.y * 1.5f, 0.85f, 0.1f, lamps}, weather),
                   shade = Light({0, 0.85f, 0.1f, lamps * 0.45f}, weather);
        // In the sun, air is bluer than the sky just above the horizon.
        const Tint fog =
            weather == 0 && !isNight ? Mix(sky.horizon[0], Hex(0xB4CDE6), 0.5f) : sky.horizon[weather];
        // In the rain nothing is seen from further away than that. Spray draws the haze nearer by two thirds of it, so
        // what the rain itself hides begins far away: whoever follows must still see the rider ahead.
        const float far = weather < 2 ? 2900.0f : isNight ? 1800.0f : 1200.0f;
        constexpr float hazeStart[weathers] = {0.01f, 0.01f, 0.2f}, hazeEnd[weathers] = {1.3f, 0.6f, 0.8f};
        std::string text = "# Made by the track tool.\n";
        const auto set = [&](const char* key, double value, bool whole = false)
        {
            char line[96];
            std::snprintf(line, sizeof line, whole ? "track/%s = %.0f\n" : "track/%s = %.4f\n", key, value);
            text += line;
        };
        const auto channels = [&](const std::string& key, const Tint& colour, double most, bool whole)
        {
            set((key + "r").c_str(), std::min(colour.red * most, most), whole);
            set((key + "g").c_str(), std::min(colour.green * most, most), whole);
            set((key + "b").c_str(), std::min(colour.blue * most, most), whole);
        };
        channels("light/diffuse_", full * 0.85f, 1, false);
        channels("light/ambient_", shade * 0.85f, 1, false);
        channels("fog/", fog, 255, true);
        set("fog/start", hazeStart[weather]);
        set("fog/end", hazeEnd[weather]);
        set("clip/farclip", far);
        set("clip/nearclip", 0.15); // from the saddle one looks down at the tank
        set("clip/minnearclip", 0.1);
        set("shadow", weather > 0 ? 60 : isNight ? 85 : 120, true); // a street has many lamps
        set("lod/2", 7, true);
        set("lod/1", 14, true);
        // Only what is really bright glows.
        text += isNight ? "display/bloom/pc/color_threshold = 0.55\ndisplay/bloom/pc/color_scale = 0.8\n"
                        : "display/bloom/pc/color_threshold = 0.8\ndisplay/bloom/pc/color_scale = 0.35\n";
        // Lamps light up the road and who rides there, but little of the air above it.
        for (const char* const kind : {"spray", "smoke"})
            text += std::string("particles/") + kind + "/color/val_scale = " + (isNight ? "0.45\n" : "1\n");
        // Only the sun glitters on the sea; the moon does so faintly.
        text += "display/water_reflection/sun_strength = ";
        text += weather > 0 ? "0\n" : isNight ? "0.12\n" : "1.1\n";
        // Nor does the moon dazzle anybody.
        text += std::string("track/sun/on = ") + (weather == 0 && !isNight ? "true\n" : "false\n");
        std::ifstream shared(effects / (std::string(weatherNames[weather]) + ".tweaks"));
        if (!shared)
            throw std::runtime_error(effects.string() + " has no settings for this weather");
        text.append(std::istreambuf_iterator<char>(shared), {});
        Save(folder / (name + "." + weatherNames[weather] + ".tweaks"), std::as_bytes(std::span(text)));
    }
}

void WriteSurroundings(const fs::path& folder, const std::string& name, const Circuit& circuit,
                       const Land& land, const RayCaster& rays)
{
    const Vector3 sun = SunDirection(circuit);
    const SkyPictures sky = MakeSky(sun, circuit.night);
    MeshModel model;
    AddSky(model, 0, sky.fair);
    AddSky(model, 1, sky.overcast);
    Save(folder / (name + ".sky"), MakeMeshFile(model));
    ByteWriter colour;
    const Tint spray = circuit.night ? sky.horizon[2] : Mix(sky.horizon[2], Hex(0xB4CDE6), 0.5f);
    for (const float channel : {spray.red, spray.green, spray.blue})
        colour.Float(channel * 255);
    Save(folder / (name + ".skycol"), colour.bytes);
    const std::vector<std::byte> mirrored = MakeTextureFile(MakeMirrored(sky, circuit.night).ToImage(),
                                                            {.type = TEX_RGBA32, .flags = TextureWrapU});
    Save(folder / (name + ".bike_reflection"), mirrored);
    Save(folder / (name + ".glass_reflection"), mirrored);
    WriteLightMaps(folder, name, land, rays, sun);
    WriteSea(folder, name, circuit, sun);
    WriteSettings(folder, name, fs::path(circuit.path).parent_path() / "../../effects", sky, sun);
}
