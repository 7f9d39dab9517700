#include "view/effects/ParticleEmitters.h"

#include "core/Random.h"
#include "view/TrackSettings.h"
#include "view/effects/ParticleKinds.h"

#include <algorithm>
#include <cmath>

/// By the ground: hard, grass, gravel. Anything else gives nothing.
struct SurfaceShares
{
    float hard, grass, gravel;

    float Of(int surface) const
    {
        return IsHardSurface(surface)     ? hard
               : surface == SurfaceGrass  ? grass
               : surface == SurfaceGravel ? gravel
                                          : 0;
    }
};

static bool IsSeenFromBehind(const EffectBike& bike, const EmitterConditions& conditions)
{
    return conditions.view && conditions.view->seen == &bike && conditions.view->IsBehindBike();
}

/// Sparks come in bursts of four ticks, one time in four, at different times for each bike. Nothing is
/// remembered, so replays show the same ones.
static bool SparksFly(const EffectBike& bike, int clock)
{
    const auto draw = [](int seed)
    {
        uint64_t state = uint64_t(int64_t(seed));
        return NextRandom(state) & 3;
    };
    return draw((7 * bike.index + draw(bike.index + clock) + clock) / 4) == 0;
}

// Grass and gravel

struct Torn
{
    int surface;
    float amount, back, up; ///< what a spinning wheel adds
};

static EmitterRequest TearGround(const Torn& torn, const EffectBike& bike,
                                 const EmitterConditions& conditions)
{
    const EffectWheel &front = bike.wheels[0], &rear = bike.wheels[1];
    const bool rearTouches = rear.touches && rear.surface == torn.surface;
    const bool frontTouches = front.touches && front.surface == torn.surface;
    const bool spins = rearTouches && rear.spin > 0;
    const GroundTouch* const from = spins          ? &rear
                                    : frontTouches ? static_cast<const GroundTouch*>(&front)
                                    : rearTouches  ? &rear
                                    : bike.scrape > 0 && bike.body.surface == torn.surface ? &bike.body
                                                                                           : nullptr;
    if (!from)
        return {};
    const float speed = Vec3Length(bike.move);
    EmitterRequest request{
        .amount = from == &bike.body ? 3 * speed : speed, .position = from->point, .direction = bike.move};
    if (spins)
    {
        request.amount += rear.spin * torn.amount;
        request.direction -= bike.forward * (rear.spin * torn.back);
        request.upScale = rear.spin * torn.up + 1;
    }
    else
        request.upScale =
            std::min(4 * request.amount, 1.0f) * (IsSeenFromBehind(bike, conditions) ? 1.666f : 1);
    return request;
}

static EmitterRequest TearGround(int surface, const EffectRider& rider)
{
    if (!rider.body.touches || rider.body.surface != surface)
        return {};
    const float way = Vec3Length(rider.move);
    return {.amount = way,
            .position = rider.body.point,
            .direction = rider.move,
            .upScale = std::min(4 * way, 1.0f)};
}

static EmitterRequest BikeGrass(const EffectBike& bike, const EmitterConditions& conditions)
{
    return TearGround({SurfaceGrass, 0.666f, 0.15f, 0}, bike, conditions);
}
static EmitterRequest BikeGravel(const EffectBike& bike, const EmitterConditions& conditions)
{
    return TearGround({SurfaceGravel, 0.25f, 0.075f, 2}, bike, conditions);
}
static EmitterRequest RiderGrass(const EffectRider& rider)
{
    return TearGround(SurfaceGrass, rider);
}
static EmitterRequest RiderGravel(const EffectRider& rider)
{
    return TearGround(SurfaceGravel, rider);
}

// Smoke

static EmitterRequest BikeSmoke(const EffectBike& bike, const EmitterConditions& conditions)
{
    const EffectWheel& rear = bike.wheels[1];
    if (bike.exhaustSmokes)
        return {.amount = 1,
                .position = bike.exhausts[bike.hasTwoExhausts && conditions.clock & 4],
                .direction = bike.move - bike.forward * 0.075f,
                .brightness = 0.9f};

    const bool isOnRoad = rear.touches && IsHardSurface(rear.surface);
    const float speed = Vec3Length(bike.move);
    if (bike.smokes && isOnRoad)
    {
        if (const float braking = speed * rear.lock; braking > 0)
            return {.amount = 0.5f * braking, .position = rear.point, .direction = bike.move};
        if (rear.spin > 0 && !conditions.tyresAreSmokeless)
            return {.amount = 0.25f * rear.spin,
                    .position = rear.point,
                    .direction = bike.move - bike.forward * (rear.spin * 0.1f),
                    .upScale = rear.spin + 1,
                    .brightness = 2};
    }
    // The spray of the bike that the player follows is thicker than the others'.
    if (conditions.isRainy && isOnRoad && IsSeenFromBehind(bike, conditions))
        return {.amount = 0.25f * speed,
                .position = rear.point,
                .direction = bike.move * 0.8f,
                .brightness = 1.25f};
    return {};
}

// Sparks

static EmitterRequest BikeSparks(const EffectBike& bike, const EmitterConditions& conditions)
{
    constexpr float least = 0.025f;
    const auto isRoad = [](int surface) { return surface >= SurfaceJump && surface <= SurfacePitlane; };
    const float speed = Vec3Length(bike.move);

    if (bike.scrape > 0 && bike.crashTimer > 30)
    {
        const int surface = bike.body.surface;
        const float strength = speed * bike.scrape *
                               (isRoad(surface) || surface == SurfaceConcrete ? 1
                                : surface == SurfaceKerb                      ? 2
                                                                              : 0);
        if (strength > least && SparksFly(bike, conditions.clock))
            return {.amount = strength, .position = bike.body.point, .direction = bike.move};
    }

    // A foot rest on the road in a corner
    const bool isRiding =
        std::all_of(bike.wheels.begin(), bike.wheels.end(),
                    [&](const EffectWheel& wheel) { return wheel.touches && isRoad(wheel.surface); });
    const float strength = speed * 0.1f;
    if (bike.crashTimer == 0 && isRiding && std::abs(bike.lean) >= particleView.sparkLeanAngle &&
        strength >= least && SparksFly(bike, conditions.clock))
        return {.amount = strength * (IsSeenFromBehind(bike, conditions) ? 12 : 1),
                .position = bike.position - bike.forward * 1.03f + bike.up * 0.4f +
                            bike.Side() * (bike.lean > 0 ? 0.24f : -0.24f),
                .direction = bike.move};
    return {};
}

// Spray, in the rain

static EmitterRequest BikeSpray(const EffectBike& bike, const EmitterConditions& conditions)
{
    const EffectWheel &front = bike.wheels[0], &rear = bike.wheels[1];
    const float speed = Vec3Length(bike.move);
    if (bike.scrape > 0)
        return {.amount = 5 * speed, .position = bike.body.point, .direction = bike.move};
    if (rear.spin > 0 && rear.touches)
    {
        const bool isRoad =
            IsHardSurface(rear.surface) && rear.surface != SurfaceJump && rear.surface != SurfaceConcrete;
        return {.amount = rear.spin,
                .position = rear.point,
                .direction = bike.move - bike.forward * (rear.spin * 0.1f),
                .upScale = 2 * rear.spin + 1,
                .brightness = isRoad ? 0.333f * rear.spin + 1 : 1};
    }
    const SurfaceShares shares{IsSeenFromBehind(bike, conditions) ? 0.0f : 1.0f, 1, 1};
    if (front.touches && !bike.isGhost && shares.Of(front.surface) != 0)
    {
        const float away = bike.seen.distance / float(particleLooks[ParticleSpray].maxDistance);
        return {.amount = speed * std::min(3 * (1 - away), 1.0f),
                .position = front.point,
                .direction = bike.move};
    }
    return {};
}

static EmitterRequest RiderSpray(const EffectRider& rider)
{
    if (rider.slide <= 0)
        return {};
    return {.amount = 2 * Vec3Length(rider.move), .position = rider.body.point, .direction = rider.move};
}

// Dust, when it is dry

static EmitterRequest BikeDust(const EffectBike& bike, const EmitterConditions& conditions)
{
    const EffectWheel &front = bike.wheels[0], &rear = bike.wheels[1];
    const float speed = Vec3Length(bike.move);
    if (const float share = SurfaceShares{2, 4, 8}.Of(bike.body.surface); bike.scrape > 0 && share > 0)
        return {.amount = share * speed, .position = bike.body.point, .direction = bike.move};

    const SurfaceShares spun{conditions.tyresAreSmokeless ? 0.0f : 1.0f, 0.5f, 1};
    if (const float amount = rear.touches ? spun.Of(rear.surface) * rear.spin : 0; amount > 0)
    {
        const bool isRoad = IsHardSurface(rear.surface) && rear.surface != SurfaceConcrete;
        return {.amount = amount,
                .position = rear.point,
                .direction = bike.move - bike.forward * (rear.spin * 0.1f),
                .upScale = 3 * rear.spin + 1,
                .brightness = isRoad ? 0.333f * rear.spin + 1 : 1};
    }
    if (const float share = SurfaceShares{0, 1, 4}.Of(front.surface); front.touches && share > 0)
        return {.amount = speed * share, .position = front.point, .direction = bike.move};
    return {};
}

static EmitterRequest RiderDust(const EffectRider& rider)
{
    const float share = SurfaceShares{0, 2, 4}.Of(rider.body.surface);
    if (!rider.body.touches || share == 0)
        return {};
    return {.amount = share * Vec3Length(rider.move), .position = rider.body.point, .direction = rider.move};
}

const ParticleEmitters particleEmitters[ParticleKindCount] = {
    {BikeGrass, RiderGrass}, {BikeGravel, RiderGravel}, {BikeSmoke, nullptr},
    {BikeSparks, nullptr},   {BikeSpray, RiderSpray},   {BikeDust, RiderDust},
};
