#include "view/effects/Particles.h"

#include "core/Cheats.h"
#include "core/Colour.h"
#include "core/Heap.h"
#include "core/Random.h"
#include "core/Strings.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/Tracks.h"
#include "render/Batch.h"
#include "render/Bloom.h"
#include "render/Buffers.h"
#include "render/LightSetup.h"
#include "render/PictureCheats.h"
#include "render/Shaders.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/effects/FxAmortizer.h"
#include "view/effects/OncePerRace.h"
#include "view/effects/ParticleEmitters.h"
#include "view/effects/ParticleKinds.h"

#include <algorithm>
#include <cmath>
#include <numbers>

constexpr int maxSources = 2 * maxRaceBikes; ///< the bikes, then the riders

struct ParticleVertex
{
    Vector3 position, velocity; ///< velocity in metres for each unit of the kind's "vel" curve
    uint32_t colour;            ///< its alpha is the particle's luck
    float birth;                ///< tick
};
static_assert(sizeof(ParticleVertex) == 32);

/// What stays of a source from one tick to the next.
struct EmitterState
{
    float rest = 0; ///< the part of a particle that is still due
    bool isValid = false;
    Vector3 lastPosition;
};

/// A kind's places in the buffer, used in a circle: first those of the dead, which the card may still read,
/// then the living, then free ones. One place always stays free.
struct ParticlePool
{
    int first = 0, end = 0;
    int deadStart = 0, liveStart = 0, head = 0;
    std::vector<int> births;  ///< ticks
    std::vector<int8_t> rest; ///< frames until a dead one's place is free
    std::array<EmitterState, maxSources> emitters;

    int Next(int place) const { return place + 1 == end ? first : place + 1; }
    void KillUntil(int place)
    {
        constexpr int8_t framesInUse = 8;
        for (; liveStart != place; liveStart = Next(liveStart))
            rest[liveStart - first] = framesInUse;
    }
};

struct ParticleSystem : OncePerRace<ParticleSystem>
{
    explicit ParticleSystem(int count)
        : buffer(platform::Buffer::Use::Vertices, count, sizeof(ParticleVertex))
    {
    }

    BackedBuffer buffer;
    std::array<ParticlePool, ParticleKindCount> pools;
    std::array<std::unique_ptr<Texture>, ParticleKindCount> textures;
    std::unique_ptr<Texture> toon;
    int clock = 0; ///< own ticks: the race's begin far below 0, where a float can't tell them apart
    int lastRaceClock = 0;
};

// Set-up

static int PoolSize(ParticleKind kind)
{
    const bool rainy = raceSettings.weather == Weather::Rainy;
    const bool suitsWeather = kind == ParticleSpray ? rainy : kind == ParticleDust ? !rainy : true;
    const bool isSoft = kind == ParticleSpray || kind == ParticleDust;
    if (!suitsWeather || (isSoft && !dx.gouraudAlpha))
        return 0;
    return particleLooks[kind].count * particleView.density / 100;
}

void LoadParticleTextures()
{
    DeleteInScope(ParticleSystem::current);
    if (!particleView.on || viewCount != 1)
        return;
    int total = 0;
    for (int kind = 0; kind < ParticleKindCount; ++kind)
        total += PoolSize(ParticleKind(kind));
    ParticleSystem* const system = total > 0 ? NewInScope<ParticleSystem>(total) : nullptr;
    if (!system)
        return;

    const auto load = [](const std::string& name) { return LoadTexture("misc/" + name + ".particle"); };
    int place = 0;
    for (int kind = 0; kind < ParticleKindCount; ++kind)
    {
        ParticlePool& pool = system->pools[kind];
        const int size = PoolSize(ParticleKind(kind));
        pool.first = pool.deadStart = pool.liveStart = pool.head = place;
        pool.end = place += size;
        pool.births.resize(size);
        pool.rest.resize(size);
        system->textures[kind] = load(std::string(particleKindNames[kind]) + "1");
    }
    system->toon = load("toon1");
}

int CountParticles(ParticleKind kind)
{
    if (!ParticleSystem::current)
        return 0;
    const ParticlePool& pool = ParticleSystem::current->pools[kind];
    const int count = pool.head - pool.liveStart;
    return count >= 0 ? count : count + pool.end - pool.first;
}

// Chance. Particles have a stream of their own: the race's must not depend on what is seen.

static uint64_t chance = 0;

static int NextByte()
{
    return NextRandom(chance) & 0xFF;
}
/// Mostly near 0.
static float RandomSpread(float maximum)
{
    const float u = float(NextByte() - 128) / 128;
    return u * std::abs(u) * maximum;
}
static float RandomUpTo(float maximum)
{
    const float u = float(NextByte()) / 255;
    return u * u * maximum;
}

// Birth

/// The colour of the light where a source stands; looked up when it is first needed.
struct SourceLight
{
    Vector3 place;
    bool isKnown = false;
    HsvColour colour{};

    const HsvColour& Get()
    {
        if (isKnown)
            return colour;
        isKnown = true;
        const LightColour light = scene.radiosity.enable ? LightSetup::Instance().SampleRadiosity(place)
                                                         : LightColour{128, 128, 128};
        const auto channel = [](float value) { return uint8_t(std::clamp(value, 0.0f, 255.0f)); };
        return colour = RgbToHsv({channel(light.red), channel(light.green), channel(light.blue)});
    }
};

/// What all kinds need in one tick.
struct SpawnTick
{
    std::array<SourceLight, maxSources> lights;
    std::array<int, maxSources> order; ///< the nearest bikes first, then the nearest riders
    float brightness = 1;              ///< of the day
    int track = 0;
};

static Vector3 BirthVelocity(const ParticleLook& look, const EmitterRequest& request)
{
    Vector3 v = request.direction * (float(look.duration) * look.sprayScale);
    const float aside = RandomSpread(look.sprayAside);
    v = {v.x * std::cos(aside) + v.z * std::sin(aside), v.y, v.z * std::cos(aside) - v.x * std::sin(aside)};
    if (const float up = RandomUpTo(look.sprayUp); v.x != 0 || v.z != 0)
        v = v * RotationFromAxisAngle(Vec3Normalise({-v.z, 0, v.x}), up);
    v.y += (look.up + RandomSpread(look.upRandom)) * request.upScale;
    const float far = RandomSpread(look.aside), angle = float(NextByte()) * std::numbers::pi_v<float> / 256;
    v.x += std::cos(angle) * far;
    v.z -= std::sin(angle) * far;
    return v;
}

static uint32_t BirthColour(const ParticleLook& look, const HsvColour& light, float brightness,
                            const SpawnTick& tick)
{
    float saturation = std::min(light.saturation * look.saturationScale, look.saturationMax);
    const float value = std::min(light.value * look.valueScale, look.valueMax);
    const float hue = light.hue + RandomSpread(look.hueRandom);
    const float lit = std::clamp(value + RandomSpread(std::max(value, 0.5f) * look.valueRandom), 0.0f, 1.0f) *
                      tick.brightness * brightness;
    if (brightness > 1)
        saturation = std::max(0.0f, saturation - (brightness - 1));
    const Colour place = HsvToRgb({hue, saturation, std::min(lit, 1.0f)});
    const float level = 1 - look.shadow + look.shadow * lit;
    const auto channel = [&](float own, uint8_t ofPlace)
    { return std::clamp(int(level * own * (1 - look.radiosity) + float(ofPlace) * look.radiosity), 0, 255); };
    const int red = channel(look.red, place.red);
    int green = channel(look.green, place.green), blue = channel(look.blue, place.blue);
    if (tick.track == trainingTrack && raceSettings.weather == Weather::Cloudy)
    {
        green = 2 * green / 3;
        blue /= 2;
    }
    return PackColour(colourTable[red], colourTable[green], colourTable[blue], NextByte());
}

/// Gives a source its particles, along the way that it came since the last tick. What finds no free place is
/// lost.
static void Spawn(ParticleSystem& system, ParticleKind kind, const EmitterRequest& request, int count,
                  const Vector3& lastPosition, SourceLight& light, const SpawnTick& tick)
{
    ParticlePool& pool = system.pools[kind];
    const ParticleLook& look = particleLooks[kind];
    for (int i = 0; i < count && pool.Next(pool.head) != pool.deadStart; ++i)
    {
        const float back = float(i) / float(count);
        ParticleVertex& vertex = system.buffer.At<ParticleVertex>(pool.head);
        vertex.position = request.position * (1 - back) + lastPosition * back;
        vertex.velocity = BirthVelocity(look, request);
        vertex.colour = BirthColour(look, light.Get(), request.brightness, tick);
        vertex.birth = float(system.clock);
        pool.births[pool.head - pool.first] = system.clock;
        pool.head = pool.Next(pool.head);
    }
}

// Every tick

static void RemoveOld(ParticleSystem& system, ParticleKind kind, bool all)
{
    ParticlePool& pool = system.pools[kind];
    int place = pool.liveStart;
    while (place != pool.head &&
           (all || system.clock - pool.births[place - pool.first] >= particleLooks[kind].duration))
        place = pool.Next(place);
    pool.KillUntil(place);
    while (pool.deadStart != pool.liveStart && pool.rest[pool.deadStart - pool.first] == 0)
        pool.deadStart = pool.Next(pool.deadStart);
    if (all)
        pool.emitters = {};
}

template <class Source>
static bool CanEmit(const Source* source, ParticleKind kind)
{
    return source && !source->hasNoEffects && source->seen.rank >= 0 &&
           int(source->seen.distance) < particleLooks[kind].maxDistance;
}

static EmitterRequest AskBike(const EffectBike& bike, ParticleKind kind, const EmitterConditions& conditions)
{
    EmitterRequest request = particleEmitters[kind].bike(bike, conditions);
    if (bike.crashTimer != 0)
        request.direction.y = 0;
    return request;
}

static EmitterRequest AskRider(const EffectRider& rider, ParticleKind kind)
{
    EmitterRequest request = particleEmitters[kind].rider(rider);
    request.direction.y = 0;
    return request;
}

static void UpdateKind(ParticleSystem& system, ParticleKind kind, const EffectSources& sources,
                       const EmitterConditions& conditions, SpawnTick& tick)
{
    std::array<EmitterRequest, maxSources> requests;
    for (size_t i = 0; i < std::min<size_t>(sources.bikes.size(), maxRaceBikes); ++i)
        if (CanEmit(sources.bikes[i], kind))
            requests[i] = AskBike(*sources.bikes[i], kind, conditions);
    for (size_t i = 0;
         i < std::min<size_t>(sources.riders.size(), maxRaceBikes) && particleEmitters[kind].rider; ++i)
        if (CanEmit(sources.riders[i], kind))
            requests[maxRaceBikes + i] = AskRider(*sources.riders[i], kind);

    ParticlePool& pool = system.pools[kind];
    const float rate = std::abs(particleLooks[kind].spawnRate) * float(particleView.density) * 0.01f;
    const int firstNew = pool.head;
    for (const int i : tick.order)
    {
        const EmitterRequest& request = requests[i];
        EmitterState& state = pool.emitters[i];
        const Vector3 way = request.position - state.lastPosition;
        constexpr float farthest = 2; // beyond, the source was put somewhere else
        if (!state.isValid || Dot(way, way) > farthest * farthest)
            state.lastPosition = request.position;
        state.isValid = request.amount > 0;
        if (!state.isValid)
            continue;
        const float due = request.amount * rate + state.rest;
        const int count = int(due);
        Spawn(system, kind, request, count, state.lastPosition, tick.lights[i], tick);
        state.rest = due - float(count);
        state.lastPosition = request.position;
    }
    if (pool.head < firstNew)
    {
        system.buffer.Upload(firstNew, pool.end - firstNew);
        system.buffer.Upload(pool.first, pool.head - pool.first);
    }
    else
        system.buffer.Upload(firstNew, pool.head - firstNew);
}

static SpawnTick BeginTick(const EffectSources& sources)
{
    SpawnTick tick;
    tick.track = sources.track;
    std::array<int, maxSources> ranks;
    ranks.fill(666);
    const auto rankOf = [](const Seen& seen) { return seen.rank >= 0 ? seen.rank : 666; };
    for (size_t i = 0; i < std::min<size_t>(sources.bikes.size(), maxRaceBikes); ++i)
        if (const EffectBike* const bike = sources.bikes[i])
        {
            tick.lights[i].place = bike->Middle();
            ranks[i] = rankOf(bike->seen);
        }
    for (size_t i = 0; i < std::min<size_t>(sources.riders.size(), maxRaceBikes); ++i)
        if (const EffectRider* const rider = sources.riders[i])
        {
            tick.lights[maxRaceBikes + i].place = rider->position;
            ranks[maxRaceBikes + i] = rankOf(rider->seen);
        }
    for (int i = 0; i < maxSources; ++i)
        tick.order[i] = i;
    const auto isNearer = [&](int a, int b) { return ranks[a] < ranks[b]; };
    std::stable_sort(tick.order.begin(), tick.order.begin() + maxRaceBikes, isNearer);
    std::stable_sort(tick.order.begin() + maxRaceBikes, tick.order.end(), isNearer);

    const auto& [diffuse, ambient] = std::tie(trackView.light.diffuse, trackView.light.ambient);
    tick.brightness = std::min(
        1.0f,
        (diffuse.red + ambient.red + diffuse.green + ambient.green + diffuse.blue + ambient.blue) / 3 + 0.1f);
    return tick;
}

void UpdateParticles(const EffectSources& sources)
{
    ParticleSystem* const system = ParticleSystem::current;
    if (!system)
        return;
    const int step = sources.clock - system->lastRaceClock;
    const bool jumped = step < 0 || step > 2;
    system->lastRaceClock = sources.clock;
    system->clock += jumped ? 1 : step;

    SpawnTick tick = BeginTick(sources);
    const EmitterConditions conditions{.view = sources.view,
                                       .clock = sources.clock,
                                       .isRainy = raceSettings.weather == Weather::Rainy,
                                       .tyresAreSmokeless = sources.tyresAreSmokeless};
    for (int kind = 0; kind < ParticleKindCount; ++kind)
        if (system->pools[kind].end > system->pools[kind].first)
        {
            RemoveOld(*system, ParticleKind(kind), jumped);
            UpdateKind(*system, ParticleKind(kind), sources, conditions, tick);
        }
}

// Drawing

/// What the vertex and pixel programs know besides the settings.
struct ParticleShape
{
    float streak;     ///< ticks of flight that one sees at once
    float groundFade; ///< metres above the ground in which it begins; 0: the ground cuts it off
    bool isCloud;     ///< its texture holds how light falls on it, not colours
};
static constexpr ParticleShape shapes[ParticleKindCount] = {
    {0.35f, 0, false}, {0.5f, 0, false}, {0, 0.35f, true}, {3, 0, false}, {0, 0.5f, true}, {0, 0.3f, true},
};

/// Of sun and sky. How bright the day is, the particles' own colours already say.
static void SetLightColours()
{
    const auto& [way, sun, sky, factors] = GetLight();
    const float level =
        std::max((sky.red + sky.green + sky.blue + 0.6f * (sun.red + sun.green + sun.blue)) / 3, 0.01f);
    const Vector4 colours[] = {{sun.red / level, sun.green / level, sun.blue / level, 0},
                               {sky.red / level, sky.green / level, sky.blue / level, 0}};
    SetPixelConstants(0, colours);
}

static void SetConstants(ParticleKind kind, const Camera& camera, int clock)
{
    const ParticleLook& look = particleLooks[kind];
    const float duration = float(std::max(look.duration, 1));
    const float pixels = 2 * float(currentMode.height) / 480;
    const float way = trackView.sky.rotate, wind = 4096 * trackView.sky.speed * look.windage;
    const ParticleShape& shape = shapes[kind];
    const Vector4 values[] = {
        {float(clock), 0, 0, 1},
        look.velocity.Coefficients(duration),
        look.fall.Coefficients(duration),
        {wind * std::cos(way), look.gravity, -wind * std::sin(way), 0},
        {look.redChange / duration, look.greenChange / duration, look.blueChange / duration, 0},
        look.alpha.Coefficients(duration),
        look.fadeIn.Coefficients(duration),
        look.size.Coefficients(duration, pixels * camera.zoom),
        {look.sizeMax * pixels, 0, 0, 0},
        {shape.streak, shape.groundFade, shape.isCloud ? 1.0f : 0.0f, 0},
    };
    SetVertexConstants(RegisterParticles, values);
}

static void DrawKind(ParticleSystem& system, ParticleKind kind, const Camera& camera, bool glows)
{
    ParticlePool& pool = system.pools[kind];
    for (int place = pool.deadStart; place != pool.liveStart; place = pool.Next(place))
        if (int8_t& rest = pool.rest[place - pool.first]; rest > 0)
            --rest;
    const bool isToon = renderCheats[Cheat::Toon];
    if (pool.liveStart == pool.head || (isToon && (kind == ParticleSpray || kind == ParticleDust)))
        return;

    const ParticleLook& look = particleLooks[kind];
    if (look.additive)
        SetFogColour(0, 0, 0, false);
    SetConstants(kind, camera, system.clock);
    Texture* const textures[] = {isToon ? system.toon.get() : system.textures[look.texture].get()};
    const uint32_t word = DepthTestOnly | Blended(look.additive ? BLEND_ADD : BLEND_XLU) |
                          (glows ? uint32_t(NoAlphaWrite) : 0u);
    BindDrawTextures(textures, STAGE_POINT | STAGE_VERTEX_ALPHA, word, SHADER_PARTICLES);
    if (pool.head > pool.liveStart)
        DrawPoints(pool.liveStart, pool.head - pool.liveStart);
    else
    {
        DrawPoints(pool.liveStart, pool.end - pool.liveStart);
        DrawPoints(pool.first, pool.head - pool.first);
    }
    if (look.additive)
        RestoreFogColour();
}

void DrawParticles(const Camera& camera)
{
    ParticleSystem* const system = ParticleSystem::current;
    if (!system || !particleView.on || HidesWeather())
        return;
    FxAmortizer::Instance().CanSkipParticleFrame({camera.position, camera.forward, camera.up});
    FlushBatch();
    SetWorldMatrix({});
    const bool glows = IsBloomActive() && scene.bloom.alphaScale > 0;
    SetStreams(system->buffer.device, sizeof(ParticleVertex), nullptr);
    SetLightColours();
    for (int kind = 0; kind < ParticleKindCount; ++kind)
        DrawKind(*system, ParticleKind(kind), camera, glows);
}
