#include "view/bikes/Rumble.h"

#include "core/GameState.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "input/PlayerInput.h"
#include "physics/Surfaces.h"
#include "race/Race.h"
#include "race/bike/BikeInput.h"
#include "race/lessons/Challenges.h"
#include "view/bikes/RumbleSettings.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <cmath>
#include <utility>

RumbleSettings rumbleSettings;

struct Motors
{
    float small = 0, large = 0; ///< fast and slow, 0 to 1
};

struct Rumble
{
    Motors motors;
    std::array<int, 2> wheelieTicks{}; ///< left since each wheel was in the air
    std::array<int, 2> surfaces{};
    int clock = 0;
};
static std::array<Rumble, maxLocalPlayers> rumbles;

/// Each motor takes the strongest source.
static void Add(Motors& motors, float value, const RumbleSource& source)
{
    const float range = source.max - source.min;
    if (!source.on || range == 0)
        return;
    float strength = (value - source.min) / range;
    if (!(strength > source.cut))
        return;
    if (source.random > 0)
        strength += (RandomUnit() - 0.5f) * source.random;
    strength *= 1 + std::sin(float(StepCounter) * source.frequency) * source.depth;
    if (strength <= 0)
        return;
    motors.small = std::max(motors.small, source.small * strength);
    motors.large = std::max(motors.large, source.large * strength);
}

/// At the start motors fade more slowly.
static void Fade(Motors& motors, int clock)
{
    const int span = rumbleSettings.raceStartDecay;
    const float fresh = clock >= 0 && clock < span ? float(span - clock) / float(span) : 0;
    motors.small *= std::lerp(float(rumbleSettings.smallDecay), 1.0f, fresh);
    motors.large *= std::lerp(float(rumbleSettings.largeDecay), 1.0f, fresh);
}

static void FeelEngine(Motors& motors, const RaceBike& bike, float speed)
{
    if (bike.pose.crashTimer)
        return;
    const GPBike& body = bike.physics->body;
    const float revs = body.handling.maxRevs > 0 ? bike.pose.displayRevs / body.handling.maxRevs : 0;
    const bool waits = bike.race.clock < 0 && bike.race.start.step >= StartStep::Lights;
    if (waits)
        return Add(motors, revs, rumbleSettings.start);
    Add(motors, revs, rumbleSettings.revs);
    Add(motors, speed, rumbleSettings.speed);
}

static void FeelTyres(Motors& motors, const RaceBike& bike)
{
    const Input& controls = bike.controls;
    const auto& [front, rear] = bike.physics->body.wheels;
    float skid = 0, brake = 0;
    for (const GPBikeWheel* wheel : {&front, &rear})
        if (wheel->onGround)
        {
            skid += wheel->spin + wheel->lock;
            brake += float(controls.brake) / 2 + (wheel == &front ? controls.frontBrake : controls.backBrake);
        }
    Add(motors, skid, rumbleSettings.skid);
    Add(motors, brake / 255, rumbleSettings.brake);
}

static const RumbleSource* SourceOf(int material)
{
    switch (material)
    {
    case SurfaceNone:
        return nullptr;
    case SurfaceJump:
    case SurfaceTrack:
    case SurfacePitlane:
        return &rumbleSettings.road;
    case SurfaceDarkTrack:
        return &rumbleSettings.darkRoad;
    case SurfaceKerb:
        return &rumbleSettings.kerb;
    case SurfaceSand:
    case SurfaceGravel:
        return &rumbleSettings.gravel;
    }
    return &rumbleSettings.grass;
}

static void FeelRoad(Rumble& rumble, const RaceBike& bike, float speed)
{
    const RumbleSettings& t = rumbleSettings;
    for (size_t i = 0; i < 2; ++i)
    {
        const GPBikeWheel& wheel = bike.physics->body.wheels[i];
        int& wheelie = rumble.wheelieTicks[i];
        wheelie = wheel.onGround ? std::max(wheelie - 1, 0) : int(t.wheelieTime);
        const int before = std::exchange(rumble.surfaces[i], wheel.materialId), now = wheel.materialId;
        if (speed <= t.wheelSpeedMin || !wheel.onGround)
            continue;
        const float stiffness = 1 + 0.5f * (i == 0 ? bike.entry.suspensionFront : bike.entry.suspensionRear);
        const float pace = t.wheelSpeedOffset + speed;
        for (const SkinContact& contact : wheel.contacts)
            if (const RumbleSource* const source = SourceOf(contact.material))
            {
                // A stiff fork passes on what is rough, not the road itself.
                const bool isRoad = source == &t.road || source == &t.darkRoad;
                Add(rumble.motors,
                    pace * contact.depth * 10 * (wheelie ? float(t.wheelieScale) : 1) *
                        (isRoad ? 1 : stiffness),
                    *source);
            }
        const bool ontoDark = (before == 1 || before == 2) && now == 3, offDark = before == 3 && now == 2;
        if (ontoDark || offDark)
            Add(rumble.motors, pace * stiffness * t.roadBumpScale * (ontoDark ? 1.0f : 0.5f), t.seam);
    }
}

static void FeelImpacts(Motors& motors, const GPBike& body)
{
    if (body.hardestHitOtherType <= ObjectType::Bike)
        Add(motors, body.hardestHit, rumbleSettings.hit);
    else if (IsPlacedObject(body.hardestHitOtherType))
        Add(motors, body.hardestHit, rumbleSettings.cone);
}

/// While a camera stays with a fallen bike the motors fade, until it has come to rest.
static void FadeAfterFall(Motors& motors, const RaceBike& bike)
{
    const bool isFilmed = std::ranges::any_of(
        cameras, [&](const Camera& camera)
        { return camera.target == &bike && (camera.IsBehindBike() || camera.mode == CameraCrash); });
    if (bike.pose.crashTimer < 7 || !isFilmed)
        return;
    const float span = float(std::max(int(rumbleSettings.riderCrashDecay), 1));
    const float left = bike.restTicks ? 0 : std::max((span - float(bike.pose.crashTimer)) / span, 0.0f);
    motors.small *= left;
    motors.large *= left;
}

/// As strong as the player wants it: weak levels fall away, the others are stretched from there on.
static float AdjustStrength(float level, float minimum, float maximum, int wanted)
{
    // 0 to 1, for 0 to 10 wanted: 0.5 at 2, the usual setting.
    const float strength = 4 * float(wanted) / (3 * float(wanted) + 10), calm = 2 * (1 - strength);
    const float floor = minimum * calm * calm * calm;
    constexpr float nothing = 0.001f;
    if (level < std::max(floor, nothing))
        return 0;
    const float factor = 4 * strength * strength * strength + 0.5f;
    return std::clamp(std::min(floor + (level - floor) * factor, maximum), 0.0f, 1.0f);
}

/// Returns what the motors do.
static Motors UpdateRumble(Rumble& rumble, const RaceBike& bike, int wanted)
{
    const Race& race = bike.race;
    if (race.clock < rumble.clock || race.clock - rumble.clock > 2)
        rumble = {};
    rumble.clock = race.clock;
    const bool isChallengeOver = race.challenge && race.challenge->state != Challenge::State::Running;
    if (wanted <= 0 || race.replay.isPlaying || bike.HasFinished() || isChallengeOver)
    {
        rumble = {};
        rumble.clock = race.clock;
        return {};
    }

    const float speed = Vec3Length(bike.pose.frameMove);
    Fade(rumble.motors, race.clock);
    FeelEngine(rumble.motors, bike, speed);
    FeelTyres(rumble.motors, bike);
    FeelRoad(rumble, bike, speed);
    FeelImpacts(rumble.motors, bike.physics->body);
    FadeAfterFall(rumble.motors, bike);
    return {AdjustStrength(rumble.motors.small, rumbleSettings.minSmall, rumbleSettings.maxSmall, wanted),
            AdjustStrength(rumble.motors.large, rumbleSettings.minLarge, rumbleSettings.maxLarge, wanted)};
}

void UpdateRumble()
{
    for (int player = 0; player < maxLocalPlayers; ++player)
    {
        const RaceBike* const bike = race->FindPlayer(player);
        if (!bike)
            continue;
        const Motors motors =
            UpdateRumble(rumbles[size_t(player)], *bike, playerGameData[size_t(player)].rumble);
        if (rumbleSettings.on)
            InputInUse(*bike).SetForceFeedback(motors.small, motors.large); // others may lie on the table
    }
}
