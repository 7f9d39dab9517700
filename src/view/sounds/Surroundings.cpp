#include "view/sounds/Surroundings.h"

#include "core/Cheats.h"
#include "core/Random.h"
#include "gamedata/BikeModels.h"
#include "gamedata/RaceSettings.h"
#include "race/Race.h"
#include "view/cameras/Camera.h"
#include "view/sounds/SoundLoop.h"

#include <algorithm>
#include <utility>

static FloatTweakVariable gridVolumes[championshipCount] = {
    {"sound/startgrid/vol_gp", 1.0f, 0.0f, 2.0f},
    {"sound/startgrid/vol_ex600", 0.5f, 0.0f, 2.0f},
    {"sound/startgrid/vol_ex1000", 0.7f, 0.0f, 2.0f},
    {"sound/startgrid/vol_ex1200", 0.85f, 0.0f, 2.0f}};
static struct
{
    IntTweakVariable fadeTime{"sound/crowd/fade_time", 60, 0, 120};
    FloatTweakVariable hornLevel{"sound/crowd/horn_level", 0.0907f, 0.0f, 6.0f};
    FloatTweakVariable hornChance{"sound/crowd/horn_prob_mult", 0.0091f, 0.0f, 0.1f};
    FloatTweakVariable stunt{"sound/crowd/stunt_excitement", 2.8973f, 0.0f, 6.0f};
    FloatTweakVariable afterCrash{"sound/crowd/after_crash_excitement", 1.9153f, 0.0f, 6.0f};
    FloatTweakVariable rise{"sound/crowd/excitement_increase_speed", 0.0795999f, 0.0f, 0.1f};
    FloatTweakVariable fall{"sound/crowd/excitement_decrease_speed", 0.0015f, 0.0f, 0.1f};
    FloatTweakVariable minTannoyVolume{"sound/crowd/min_tannoy_volume", 0.316f, 0.0f, 1.0f};
    FloatTweakVariable tunnelDamp{"sound/crowd/tannoy_tunnel_damp", 0.27f, 0.0f, 1.0f};
    FloatTweakVariable tunnelStart{"sound/crowd/tannoy_tunnel_damp_start", 0.95f, 0.0f, 1.0f};
    FloatTweakVariable crashBackground{"sound/crowd/on_crash_suppress_background_loop", 0.6174f, 0.0f, 1.0f};
    FloatTweakVariable crashCheer{"sound/crowd/on_crash_suppress_cheer_loop", 0.9957f, 0.0f, 1.0f};
} crowdTweaks;

enum Side
{
    Left,
    Right
};
constexpr Side sides[] = {Left, Right};

/// The same loop plays on both sides, but at different lengths: they never meet again in the same way, and
/// nobody recognises a shout or a drop.
static float LoopPitch(Side side)
{
    return side == Left ? 1 : 0.9f;
}

static struct
{
    SoundLoop grid[2], start[2], background[2], cheer[2], tannoy[2];
    SoundLoop helicopter, rain[2];
    float excitement = 3; ///< of the crowd
    bool hasCrashed = false;
} around;

void ForgetSurroundings()
{
    around = {};
}

// The grid

constexpr VoiceGains fieldGains[2] = {mostlyLeft, mostlyRight};

static float GridVolume(const Race& race)
{
    const BikeModelData* const model = GetBikeModel(race.bikes.front()->data.bikeModelIndex);
    const float volume = gridVolumes[model ? size_t(model->championship) : 0];
    const bool isNear = std::any_of(cameras.begin(), cameras.end(),
                                    [](const Camera& camera) { return camera.mode != CameraOrvel; });
    return volume * (isNear ? 1 : 0.5f);
}

/// The field waits with running engines, and rides off as one: the start signal comes 4 seconds into that sound.
static void UpdateField(const Race& race)
{
    constexpr int signalTicks = 240, lastTick = 900;
    const StartStep step = race.start.step;
    const bool waits = step < StartStep::Lights && step != StartStep::DemoLap;
    const float volume = GridVolume(race);
    for (const Side side : sides)
    {
        if (waits)
            around.grid[side].Play(
                Sample::GridLoop,
                {.pitch = LoopPitch(side), .volume = volume, .fadeIn = shortFade, .gains = fieldGains[side]});
        else
            around.grid[side].End();

        SoundLoop& start = around.start[side];
        const float pitch = side == Left ? 0.9f : 1;
        const bool begins = !start && step == StartStep::Lights;
        if (begins)
            start.Play(Sample::GridStart,
                       {.pitch = pitch, .volume = volume, .fadeIn = shortFade, .gains = fieldGains[side]});
        if (!start)
            continue;
        if (begins || start->IsPaused())
            start->MoveTo((float(race.clock) * pitch + signalTicks) / 60);
        if (race.clock < 60 || volume < 1)
            start->SetVolume(volume);
        if (step < StartStep::Lights || race.clock > lastTick || !start->IsPlaying())
            start.End();
    }
}

/// The same by people who imitate motorcycles.
static void UpdateSungField(const Race& race)
{
    const StartStep step = race.start.step;
    const bool lights = step == StartStep::Lights,
               waits = step < StartStep::Lights && step != StartStep::DemoLap;
    const float clock = float(race.clock);
    const float pitch = lights ? std::clamp(1.75f + clock / 360, 1.1f, 1.75f) : 1;
    const float volume = GridVolume(race) * (lights ? std::clamp(1 + clock / 960, 0.75f, 1.0f) : 0.666f);
    for (const Side side : sides)
        if (waits || lights)
            around.grid[side].Play(Sample::BrringRevs, {.pitch = pitch * LoopPitch(side),
                                                        .volume = volume,
                                                        .fadeIn = shortFade,
                                                        .gains = fieldGains[side]});
        else
            around.grid[side].End(480);
}

// The crowd

/// Where the crowd's voices come from: the picture may be mirrored.
static VoiceGains CrowdGains(Side side)
{
    constexpr float gain = 0.9f;
    const bool isLeft = (side == Left) != initCheats[Cheat::MirrorTrack];
    return {isLeft ? gain : 0, isLeft ? 0 : gain, isLeft ? gain : 0, isLeft ? 0 : gain, 0};
}

/// What stands beside the road at a bike: how loud the crowd is on a side, and how closed in by a tunnel it is, 0 to 1.
static float CrowdAt(const RaceBike& bike, Side side)
{
    return bike.cursor.sides[2 + side] / 255;
}
static float TunnelDamping(const RaceBike& bike)
{
    const float tunnel = bike.cursor.sides[4] / 255, start = crowdTweaks.tunnelStart;
    const float depth = tunnel < start ? 0 : start < 1 ? (tunnel - start) / (1 - start) : 1;
    return 1 - depth * crowdTweaks.tunnelDamp;
}

static void UpdateExcitement(const Race& race, const RaceBike& bike)
{
    const bool shows = bike.pose.wheelie || bike.pose.stoppie || bike.SlideValue() > 0.9999f;
    const float place = float(std::max(1, bike.position)); // the crowd loves the second as much as the leader
    const float target = std::min(1.0f, float(race.clock) / 600 + 0.25f) / place * 4 +
                         (shows ? crowdTweaks.stunt : 0.0f) - 0.25f;
    float& excitement = around.excitement;
    excitement = excitement < target ? std::min(target, excitement + crowdTweaks.rise)
                                     : std::max(target, excitement - crowdTweaks.fall);
}

static void UpdateGasps(const RaceBike& bike)
{
    const bool lies = bike.pose.crashTimer > 0;
    if (lies && !around.hasCrashed)
        for (const Side side : sides)
            StartVoice(Sample::CrowdGasp,
                       {.pitch = 0.8f + RandomScaled(0.4f), .gains = CrowdGains(side), .once = true});
    if (!lies && around.hasCrashed)
        around.excitement += crowdTweaks.afterCrash;
    around.hasCrashed = lies;
}

static void PlayCrowd(SoundLoop& loop, Sample sample, float volume, Side side)
{
    constexpr float inaudible = 0.01f;
    const bool begins = !loop;
    if (volume <= inaudible)
        return loop.End(crowdTweaks.fadeTime);
    loop.Play(sample, {.pitch = LoopPitch(side),
                       .volume = volume,
                       .fadeIn = crowdTweaks.fadeTime,
                       .gains = CrowdGains(side)});
    // Other people stand on the other side.
    if (begins && loop && side == Right)
        loop->MoveTo(float(DataOf(sample).FrameCount()) / float(2 * DataOf(sample).rate));
}

static void UpdateCrowd(const Race& race)
{
    const RaceBike* const bike = cameras.empty() ? nullptr : cameras.front().target;
    if (!bike)
        return;
    UpdateExcitement(race, *bike);
    UpdateGasps(*bike);
    const bool lies = around.hasCrashed;
    for (const Side side : sides)
    {
        const float own = CrowdAt(*bike, side), other = CrowdAt(*bike, side == Left ? Right : Left);
        around.tannoy[side].Play(
            Sample::Tannoy,
            {.volume = std::max(float(crowdTweaks.minTannoyVolume), own) * TunnelDamping(*bike),
             .gains = CrowdGains(side)});
        const float present = std::min(1.0f, own + other / 4);
        const float background = present - (lies ? crowdTweaks.crashBackground : 0.0f);
        const float cheer =
            std::min(1.0f, around.excitement) * background - (lies ? crowdTweaks.crashCheer : 0.0f);
        PlayCrowd(around.background[side], Sample::Crowd, background, side);
        PlayCrowd(around.cheer[side], Sample::CrowdCheer, cheer, side);

        const float horns = own * (around.excitement - crowdTweaks.hornLevel) * crowdTweaks.hornChance;
        if (!lies && RandomUnit() < horns)
            StartVoice(Sample::CrowdHorn + NextRandom(globalRandomState) % 3,
                       {.pitch = 0.8f + RandomScaled(0.4f),
                        .volume = 0.4f + RandomScaled(0.6f),
                        .gains = CrowdGains(side),
                        .once = true});
    }
}

/// Races have spectators, but not those on a shared screen.
static bool HasCrowd()
{
    switch (raceSettings.mode)
    {
    case GameMode::GPQualify:
    case GameMode::ExtremeQualify:
    case GameMode::Practice:
    case GameMode::Preview:
    case GameMode::Training:
    case GameMode::Tutorial:
    case GameMode::TimeTrial:
    case GameMode::SplitScreen:
        return false;
    default:
        return true;
    }
}

static void UpdateRain()
{
    if (raceSettings.weather != Weather::Rainy)
    {
        for (SoundLoop& loop : around.rain)
            loop.End();
        return;
    }
    const Camera& camera = cameras.front();
    const bool onBike =
        camera.mode <= CameraLeaned || (camera.mode >= CameraRear && camera.mode <= CameraRearWheel);
    const float volume = cameras.size() == 1 && onBike && camera.target ? TunnelDamping(*camera.target) : 1;
    for (const Side side : sides)
        around.rain[side].Play(
            Sample::Rain,
            {.pitch = LoopPitch(side), .volume = std::max(0.0f, volume), .gains = {1, 1, 1, 1, 1}});
}

void UpdateSurroundings(const Race& race)
{
    constexpr size_t fieldSize = 5;
    if (cameras.empty())
        return;
    const bool sings = renderCheats[Cheat::Brringadingding];
    if (race.bikes.size() >= fieldSize)
        (sings ? UpdateSungField : UpdateField)(race);
    if (std::any_of(cameras.begin(), cameras.end(),
                    [](const Camera& camera) { return camera.mode == CameraHelicopter; }))
        around.helicopter.Play(Sample::Helicopter, {.fadeIn = shortFade});
    else
        around.helicopter.End();
    if (!sings && HasCrowd())
        UpdateCrowd(race);
    UpdateRain();
}
