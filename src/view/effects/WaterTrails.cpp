#include "view/effects/WaterTrails.h"

#include "core/Heap.h"
#include "gamedata/RaceSettings.h"
#include "render/Batch.h"
#include "render/Buffers.h"
#include "render/Shaders.h"
#include "render/TextureStages.h"
#include "render/Transforms.h"
#include "view/LoadTexture.h"
#include "view/TrackSettings.h"
#include "view/effects/OncePerRace.h"

#include <algorithm>
#include <cmath>

constexpr int trailCount = 32, verticesPerTrail = 28, verticesInAll = 910;
constexpr int nobody = -1;

struct TrailVertex
{
    Vector3 position;
    Vector3 aside; ///< the direction in which it widens
    float clock;   ///< when it was laid
    float u;
    float strength; ///< by speed, up to 1
};
static_assert(sizeof(TrailVertex) == 36);

struct WaterTrail
{
    bool isActive = false; ///< there is something to see
    int owner = nobody;    ///< the bike that lays it
    int first = 0, next = 0;
    float life = 0; ///< until -2.8
    int hold = 0;   ///< ticks until it may be reused
    float fade = 0; ///< how much of it is shown
    int countdown = 0;
    Vector3 lastPosition{};

    int Triangles() const { return std::max(next - first - 2, 0); }
    bool IsLaying() const { return owner != nobody; }
};

struct WaterTrails : OncePerRace<WaterTrails>
{
    std::array<WaterTrail, trailCount> trails;
    std::array<WaterTrail*, maxRaceBikes> ofBike{};
    std::array<bool, maxRaceBikes> isWanted{}; ///< by the last frame
    float clock = 0;
    BackedBuffer buffer{platform::Buffer::Use::Vertices, verticesInAll, sizeof(TrailVertex)};
    std::unique_ptr<Texture> page;
};

void LoadWaterTrails()
{
    DeleteInScope(WaterTrails::current);
    if (raceSettings.weather != Weather::Rainy || !waterTrailView.on || viewCount > 1)
        return;
    WaterTrails* const all = NewInScope<WaterTrails>();
    if (!all)
        return;
    all->page = LoadTexture("misc/watertrail.tpage");
    ResetWaterTrails();
}

void ResetWaterTrails()
{
    WaterTrails* const all = WaterTrails::current;
    if (!all)
        return;
    all->ofBike = {};
    for (int i = 0; i < trailCount; ++i)
        all->trails[i] = {.first = i * verticesPerTrail, .next = i * verticesPerTrail};
}

static WaterTrail* Start(WaterTrails& all, const EffectBike& bike)
{
    WaterTrail*& slot = all.ofBike[bike.index];
    if (slot || bike.isGhost)
        return slot;
    const auto free = std::find_if(all.trails.begin(), all.trails.end(),
                                   [](const WaterTrail& trail) { return trail.hold <= 0; });
    if (free == all.trails.end())
        return nullptr;
    if (free->IsLaying())
        all.ofBike[free->owner] = nullptr;
    *free = {.isActive = true,
             .owner = bike.index,
             .first = free->first,
             .next = free->first,
             .life = 2.8f,
             .hold = 5,
             .countdown = 5,
             .lastPosition = bike.wheels[1].point};
    return slot = &*free;
}

static void Stop(WaterTrails& all, int bike)
{
    WaterTrail* const trail = all.ofBike[bike];
    if (!trail)
        return;
    all.ofBike[bike] = nullptr;
    trail->owner = nobody;
    if (trail->Triangles() == 0)
    {
        trail->isActive = false;
        trail->fade = 0;
    }
}

void CloseWaterTrail(int bike)
{
    if (WaterTrails* const all = WaterTrails::current)
        Stop(*all, bike);
}

static void LayPair(WaterTrails& all, WaterTrail& trail, const EffectBike& bike)
{
    const EffectWheel& wheel = bike.wheels[1];
    const Vector3 acrossPath =
        Vec3Normalise(Cross(Vec3Normalise(wheel.point - trail.lastPosition), wheel.normal));
    const Vector3 acrossVelocity = Vec3Normalise(Cross(Vec3Normalise(bike.velocity), wheel.normal));
    const Vector3 side =
        Dot(acrossPath, acrossPath) >= 0.01f ? (acrossPath + acrossVelocity) * 0.5f : acrossVelocity;
    const Vector3 place = wheel.point + wheel.normal * skidView.floorShift;
    // A leaned wheel throws more water to the outside.
    const float outwards = Dot(side, bike.up);
    const float strength = std::clamp((Dot(bike.velocity, bike.velocity) - 5) * 0.05f, 0.0f, 1.0f);
    all.buffer.At<TrailVertex>(trail.next) = {place, side * std::pow(1 - outwards, 3.0f), all.clock, 0,
                                              strength};
    all.buffer.At<TrailVertex>(trail.next + 1) = {place, side * -std::pow(1 + outwards, 3.0f), all.clock, 1,
                                                  strength};
    all.buffer.Upload(trail.next, 2);
    trail.next += 2;
    trail.lastPosition = wheel.point;
}

/// Goes on in a fresh trail that begins where this one ends.
static void Renew(WaterTrails& all, const WaterTrail& full, const EffectBike& bike)
{
    // When nobody sees it, it may be reused as the fresh one itself.
    const TrailVertex lastPair[] = {all.buffer.At<TrailVertex>(full.next - 2),
                                    all.buffer.At<TrailVertex>(full.next - 1)};
    Stop(all, bike.index);
    WaterTrail* const next = all.isWanted[bike.index] ? Start(all, bike) : nullptr;
    if (!next)
        return;
    for (int i = 0; i < 2; ++i)
        all.buffer.At<TrailVertex>(next->first + i) = lastPair[i];
    all.buffer.Upload(next->first, 2);
    next->next += 2;
}

void UpdateWaterTrails(const EffectSources& sources)
{
    WaterTrails* const all = WaterTrails::current;
    if (!all)
        return;
    for (WaterTrail& trail : all->trails)
        trail.hold = trail.isActive && trail.fade > 0 ? 5 : std::max(trail.hold - 1, 0);
    for (const EffectBike* const bike : sources.bikes)
    {
        if (!bike)
            continue;
        if (!all->isWanted[bike->index] || bike->isGhost)
            Stop(*all, bike->index);
        else
            Start(*all, *bike);
        if (const WaterTrail* const trail = all->ofBike[bike->index];
            trail && trail->next >= trail->first + verticesPerTrail - 2)
            Renew(*all, *trail, *bike);
        if (WaterTrail* const trail = all->ofBike[bike->index]; trail && --trail->countdown < 0)
        {
            LayPair(*all, *trail, *bike);
            trail->countdown = waterTrailView.layCountdown;
        }
    }
    for (WaterTrail& trail : all->trails)
        if (trail.isActive)
        {
            trail.life -= 0.02f;
            trail.isActive = trail.life > -2.8f;
        }
    all->clock += 0.1f;
}

/// Those of the nearest bikes fade in, the others out.
static void ChooseShown(WaterTrails& all, const EffectSources& sources)
{
    std::array<int, maxRaceBikes> ranks;
    ranks.fill(-1);
    for (const EffectBike* const bike : sources.bikes)
        if (bike)
            ranks[bike->index] = bike->seen.rank;
    std::array<WaterTrail*, trailCount> order;
    std::transform(all.trails.begin(), all.trails.end(), order.begin(),
                   [](WaterTrail& trail) { return &trail; });
    const auto key = [&](const WaterTrail& trail)
    {
        const int rank = trail.IsLaying() ? ranks[trail.owner] : -1;
        return std::pair(rank < 0 ? rank * -1000 : rank, trail.Triangles());
    };
    std::stable_sort(order.begin(), order.end(),
                     [&](const auto* a, const auto* b) { return key(*a) < key(*b); });
    int left = waterTrailView.maxTrails;
    for (WaterTrail* const trail : order)
    {
        const bool isShown = trail->isActive && trail->Triangles() > 0 && left > 0;
        trail->fade = std::clamp(trail->fade + (isShown ? 0.1f : -0.1f), 0.0f, 1.0f);
        left -= isShown;
    }
}

void DrawWaterTrails(const EffectSources& sources)
{
    WaterTrails* const all = WaterTrails::current;
    if (!all)
        return;
    // Bikes that are out of sight keep theirs.
    for (const EffectBike* const bike : sources.bikes)
        if (bike)
            all->isWanted[bike->index] =
                bike->seen.rank < 0 || (bike->wheels[1].touches && Dot(bike->velocity, bike->velocity) > 2);
    ChooseShown(*all, sources);

    FlushBatch();
    SetWorldMatrix({});
    SetStreams(all->buffer.device, sizeof(TrailVertex), nullptr);
    Texture* const page = all->page.get();
    const uint32_t word =
        NoCulling | DepthTestOnly | (waterTrailView.opaque ? 0u : Blended(BLEND_ADD) | AlphaAtLeast(1));
    const Vector4 look{waterTrailView.rampDown, waterTrailView.rampUp, 0.5f, 1},
        growth{all->clock, waterTrailView.widthFactor, waterTrailView.firstWidth, 0};
    SetVertexConstants(RegisterTrailGrowth, {&growth, 1});
    BindDrawTextures({&page, 1}, STAGE_TEXTURE | STAGE_VERTEX_ALPHA, word, SHADER_WATER_TRAIL);
    for (const WaterTrail& trail : all->trails)
        if (trail.isActive && trail.Triangles() > 0 && trail.fade > 0)
        {
            const Vector4 faded{look.x, look.y, look.z, trail.fade};
            SetVertexConstants(RegisterTrail, {&faded, 1});
            DrawTriangleStrip(trail.first, trail.Triangles());
        }
}
