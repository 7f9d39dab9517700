#include "view/sounds/Noises.h"

#include "core/Cheats.h"
#include "core/Random.h"
#include "core/TweakVariables.h"
#include "physics/Surfaces.h"
#include "race/bike/RaceBike.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <utility>

static struct
{
    IntTweakVariable on{"sound/bike/EnableWind", 1, 0, 1};
    FloatTweakVariable basePitch{"sound/bike/wind/WindBasePitch", 0.4f, 0.1f, 10.0f};
    FloatTweakVariable pitchRange{"sound/bike/wind/WindPitchRange", 0.5f, 0.0f, 10.0f};
    FloatTweakVariable baseVolume{"sound/bike/wind/WindBaseVolume", 0.0f, 0.0f, 10.0f};
    FloatTweakVariable volumeRange{"sound/bike/wind/WindVolumeRange", 10.0f, 0.0f, 10.0f};
    FloatTweakVariable riderFactor{"sound/bike/wind/RiderPosFactor", 2.0f, 0.0f, 10.0f};
} windTweaks;

/// How loud the road is: a part that is always there, and one that grows with the square of the speed.
struct RumbleVolume
{
    FloatTweakVariable base, range;
};
static struct
{
    IntTweakVariable attack{"sound/bike/rumble/RumbleAttackTime", 10, 0, 120};
    IntTweakVariable decay{"sound/bike/rumble/RumbleDecayTime", 20, 0, 120};
    FloatTweakVariable basePitch{"sound/bike/rumble/RumbBasePitch", 0.8f, 0.0f, 1.0f};
    FloatTweakVariable pitchRange{"sound/bike/rumble/RumbPitchRange", 0.5f, 0.0f, 5.0f};
    RumbleVolume grass{{"sound/bike/rumble/GrassRumbBaseVol", 0.0f, 0.0f, 10.0f},
                       {"sound/bike/rumble/GrassRumbVolRange", 5.0f, 0.0f, 15.0f}};
    RumbleVolume gravel{{"sound/bike/rumble/GravelRumbBaseVol", 0.0f, 0.0f, 10.0f},
                        {"sound/bike/rumble/GravelRumbVolRange", 200.0f, 0.0f, 500.0f}};
    RumbleVolume road{{"sound/bike/rumble/RoadRumbBaseVol", 0.0f, -1.0f, 10.0f},
                      {"sound/bike/rumble/RoadRumbVolRange", 0.0f, 0.0f, 15.0f}};
    RumbleVolume wet{{"sound/bike/rumble/WetRumbBaseVol", 0.0f, 0.0f, 10.0f},
                     {"sound/bike/rumble/WetRumbVolRange", 2.0f, 0.0f, 15.0f}};
    RumbleVolume kerb{{"sound/bike/rumble/KerbRumbBaseVol", 0.0f, 0.0f, 10.0f},
                      {"sound/bike/rumble/KerbRumbVolRange", 7.0f, 0.0f, 15.0f}};
} rumbleTweaks;

struct SkidTimes
{
    IntTweakVariable decay, attack;
};
static struct
{
    IntTweakVariable on{"sound/bike/EnableSkid", 1, 0, 1};
    SkidTimes grass{{"sound/bike/skid/GrassSkidDecayTime", 6, 0, 120},
                    {"sound/bike/skid/GrassSkidAttackTime", 26, 0, 120}};
    SkidTimes gravel{{"sound/bike/skid/GravelSkidDecayTime", 6, 0, 120},
                     {"sound/bike/skid/GravelSkidAttackTime", 26, 0, 120}};
    SkidTimes road{{"sound/bike/skid/RoadSkidDecayTime", 6, 0, 120},
                   {"sound/bike/skid/RoadSkidAttackTime", 26, 0, 120}};
    SkidTimes kerb{{"sound/bike/skid/KerbSkidDecayTime", 6, 0, 120},
                   {"sound/bike/skid/KerbSkidAttackTime", 26, 0, 120}};
    FloatTweakVariable basePitch{"sound/bike/skid/SkidBasePitch", 0.27f, 0.0f, 1.0f};
    FloatTweakVariable pitchRange{"sound/bike/skid/SkidPitchRange", 0.3f, 0.0f, 5.0f};
    FloatTweakVariable baseVolume{"sound/bike/skid/SkidBaseVol", 1.0f, 0.0f, 1.0f};
    FloatTweakVariable volumeRange{"sound/bike/skid/SkidVolRange", 0.36f, 0.0f, 5.0f};
    FloatTweakVariable minimumPitch{"sound/bike/skid/MinimumSkidPitch", 0.98f, 0.0f, 1.0f};
    FloatTweakVariable spinFactor{"sound/bike/skid/SpinMultiplier", 1.0f, 0.0f, 10.0f};
    FloatTweakVariable lockFactor{"sound/bike/skid/LockMultiplier", 2.0f, 0.0f, 10.0f};
} skidTweaks;

static struct
{
    IntTweakVariable attack{"sound/bike/scrape/ScrapeAttackTime", 4, 0, 120};
    IntTweakVariable decay{"sound/bike/scrape/ScrapeDecayTime", 100, 0, 120};
    FloatTweakVariable basePitch{"sound/bike/scrape/ScrapeBasePitch", 0.5298f, 0.0f, 5.0f};
    FloatTweakVariable pitchRange{"sound/bike/scrape/ScrapePitchRange", 1.5f, 0.0f, 5.0f};
    FloatTweakVariable baseVolume{"sound/bike/scrape/ScrapeBaseVol", 0.25f, 0.0f, 5.0f};
    FloatTweakVariable volumeRange{"sound/bike/scrape/ScrapeVolRange", 5.0f, 0.0f, 5.0f};
    FloatTweakVariable startSpeed{"sound/bike/scrape/start_min_vel", 0.0755f, 0.0f, 1.0f};
    FloatTweakVariable stopSpeed{"sound/bike/scrape/stop_vel", 0.001f, 0.0f, 1.0f};
} scrapeTweaks;

static struct
{
    FloatTweakVariable objectStrength{"sound/collisions/object_collision_magnitude_amount", 0.0f, 0.0f, 1.0f};
    FloatTweakVariable objectVolume{"sound/collisions/object_collision_vol", 1.0f, 0.0f, 1.0f};
    FloatTweakVariable ground[3] = {{"sound/collisions/surface_coll_small_vol", 1.0f, 0.0f, 1.0f},
                                    {"sound/collisions/surface_coll_med_vol", 1.0f, 0.0f, 1.0f},
                                    {"sound/collisions/surface_coll_large_vol", 1.0f, 0.0f, 1.0f}};
    FloatTweakVariable bike[3] = {{"sound/collisions/bike2bike_coll_small_vol", 0.55f, 0.0f, 1.0f},
                                  {"sound/collisions/bike2bike_coll_med_vol", 0.65f, 0.0f, 1.0f},
                                  {"sound/collisions/bike2bike_coll_large_vol", 0.9f, 0.0f, 1.0f}};
    IntTweakVariable doubledSize{"sound/collisions/double_min_size", 0, 0, 3}; ///< from this one on
    FloatTweakVariable doubledPitch{"sound/collisions/doubled_pitch_offset", 0.0f, -1.0f, 1.0f};
    BoolTweakVariable doubled[5] = {{"sound/collisions/double_cone_impacts", true},
                                    {"sound/collisions/double_barrel_impacts", true},
                                    {"sound/collisions/double_aboard_impacts", true},
                                    {"sound/collisions/double_cmarker_impacts", true},
                                    {"sound/collisions/double_checkpoint_impacts", true}};
} impactTweaks;

// What the ground sounds like, by the numbers of physics/Surfaces.h

struct GroundSounds
{
    Sample skid = Sample::None;
    const SkidTimes* skidTimes = nullptr; ///< null: a tick each
    Sample rumble = Sample::None, wetRumble = Sample::None;
    const RumbleVolume *rumbleVolume = nullptr, *wetVolume = nullptr;
    Sample scrape = Sample::None, impact = Sample::None;
};

static const GroundSounds& SoundsOf(int material)
{
    using enum Sample;
    const auto& r = rumbleTweaks;
    const auto& s = skidTweaks;
    static const GroundSounds none, road{SkidTarmac, &s.road, RumbleTarmac,   RumbleWetTarmac,
                                         &r.road,    &r.wet,  ScrapeConcrete, ImpactConcrete},
        darkRoad{SkidTarmac, &s.road, RumbleCoarseTarmac, RumbleWetCoarseTarmac,
                 &r.road,    &r.wet,  ScrapeConcrete,     ImpactConcrete},
        grass{SkidGrass, &s.grass, RumbleGrass, RumbleGrass, &r.grass, &r.grass, ScrapeGravel, ImpactGravel},
        gravel{SkidGravel, &s.gravel, RumbleGravel, RumbleGravel,
               &r.gravel,  &r.gravel, ScrapeGravel, ImpactGravel},
        kerb{SkidTarmac, &s.kerb, RumbleKerb, RumbleKerb, &r.kerb, &r.kerb, ScrapeConcrete, ImpactConcrete},
        concrete{SkidTarmac, &s.road, None, None, nullptr, nullptr, ScrapeConcrete, ImpactConcrete},
        soft{.scrape = ScrapeGrass, .impact = ImpactWood},
        metal{.scrape = ScrapeConcrete, .impact = ImpactMetal};
    static const GroundSounds* const table[] = {&none, &road,   &road, &darkRoad, &road,     &grass, &gravel,
                                                &kerb, &gravel, &soft, &metal,    &concrete, &soft,  &soft};
    static_assert(std::size(table) == std::size(materialNames));
    return material >= 0 && material < int(std::size(table)) ? *table[material] : none;
}

static float SpeedOf(const RaceBike& bike)
{
    return Vec3Length(bike.pose.frameMove);
}

void BikeNoises::UpdateWind(const RaceBike& bike, const Camera& viewer, SoundChannel& channel)
{
    const float square = SpeedOf(bike) * SpeedOf(bike);
    float felt = 0; // a rider who ducks behind the screen hears less
    if (viewer.IsOnBike())
        felt = std::max(0.3f, 1 - bike.physics->body.riderPosition) * square * windTweaks.riderFactor;
    else if (viewer.mode == CameraFrontWheel)
        felt = square;
    const float pitch = (square * windTweaks.pitchRange + windTweaks.basePitch) * channel.Doppler();
    const float volume = windTweaks.on ? (square * windTweaks.volumeRange + windTweaks.baseVolume) * felt : 0;
    wind.Play(Sample::Wind, {.channel = &channel, .pitch = pitch, .volume = volume, .fadeIn = 60});
}

void BikeNoises::UpdateRumble(const RaceBike& bike, SoundChannel& channel)
{
    const GPBikeWheel& wheel = bike.physics->body.wheels[1];
    const GroundSounds& ground = SoundsOf(wheel.onGround ? wheel.materialId : 0);
    const bool wet = bike.entry.wetWeather;
    const Sample sample = wet ? ground.wetRumble : ground.rumble;
    if (sample == Sample::None)
        return rumble.End(rumbleTweaks.decay);
    const RumbleVolume& volume = wet ? *ground.wetVolume : *ground.rumbleVolume;
    const float square = SpeedOf(bike) * SpeedOf(bike);
    rumble.Play(sample,
                {.channel = &channel,
                 .pitch = (square * rumbleTweaks.pitchRange + rumbleTweaks.basePitch) * channel.Doppler(),
                 .volume = square * volume.range + volume.base,
                 .fadeIn = rumbleTweaks.attack},
                rumbleTweaks.decay);
}

void BikeNoises::UpdateSkid(const RaceBike& bike, SoundChannel& channel)
{
    constexpr float standstill = 0.001f; // squared
    const GPBikeWheel& wheel = bike.physics->body.wheels[1];
    const GroundSounds& ground = SoundsOf(wheel.onGround ? wheel.materialId : 0);
    const int decay = ground.skidTimes ? int(ground.skidTimes->decay) : 1;
    const bool squeals = skid && skid->CurrentSample() == Sample::SkidTarmac;
    const bool isTooRough = ground.skid == Sample::SkidTarmac && wheel.bumpId != 0 && !squeals;
    if (!bike.pose.backSlides || ground.skid == Sample::None || isTooRough) // too rough to begin a squeal
        return skid.End(decay);
    const bool moves = SpeedOf(bike) * SpeedOf(bike) >= standstill;
    const float slide =
        std::max(moves ? wheel.lock * skidTweaks.lockFactor : 0.0f, wheel.spin * skidTweaks.spinFactor);
    const float pitch =
        std::max(skidTweaks.pitchRange * slide + skidTweaks.basePitch, float(skidTweaks.minimumPitch));
    skid.Play(ground.skid,
              {.channel = &channel,
               .pitch = pitch * channel.Doppler(),
               .volume = skidTweaks.on ? skidTweaks.volumeRange * slide + skidTweaks.baseVolume : 0,
               .fadeIn = ground.skidTimes->attack},
              decay);
}

void BikeNoises::UpdateScrape(const RaceBike& bike, SoundChannel& channel)
{
    constexpr int fallTicks = 30; // it tumbles before it slides
    const GPBike& body = bike.physics->body;
    const float speed = SpeedOf(bike);
    const bool lies = bike.pose.crashTimer > fallTicks;
    if (lies && body.hardestHit > 0 && body.hardestHitMaterial > 0 &&
        (scrape || speed > scrapeTweaks.startSpeed))
        scraped = SoundsOf(body.hardestHitMaterial).scrape;
    if (!lies || speed <= scrapeTweaks.stopSpeed)
        scraped = Sample::None;
    if (scraped == Sample::None)
        return scrape.End(bike.pose.crashTimer > 0 ? int(scrapeTweaks.decay) : 0);
    scrape.Play(scraped,
                {.channel = &channel,
                 .pitch = (speed + scrapeTweaks.basePitch) * scrapeTweaks.pitchRange,
                 .volume = (speed + scrapeTweaks.baseVolume) * scrapeTweaks.volumeRange,
                 .fadeIn = scrapeTweaks.attack},
                scrapeTweaks.decay);
}

// Blows

/// `doubled`: twice, which makes it fuller.
static void PlayImpact(SoundChannel& channel, Sample sample, float volume, bool doubled)
{
    const float pitch = 1 + float(NextRandom(globalRandomState) % 250) * 0.001f;
    StartVoice(sample, {.channel = &channel, .pitch = pitch, .volume = volume, .once = true});
    if (doubled)
        StartVoice(sample, {.channel = &channel,
                            .pitch = pitch + impactTweaks.doubledPitch,
                            .volume = volume,
                            .once = true});
}

/// 0 small to 2 large.
static int SizeOf(float strength, float medium, float large)
{
    return strength < medium ? 0 : strength < large ? 1 : 2;
}

static void HitObject(SoundChannel& channel, ObjectType type, float strength)
{
    constexpr Sample samples[] = {Sample::RoadCone, Sample::Barrel, Sample::AdvertisingBoard,
                                  Sample::CornerMarker, Sample::ImpactConcrete + 1};
    const size_t kind = size_t(type) - size_t(ObjectType::Cone);
    const float share = impactTweaks.objectStrength;
    const float volume = impactTweaks.objectVolume * (1 - share + std::min(strength, 10.0f) * 0.1f * share);
    PlayImpact(channel, samples[kind], volume, impactTweaks.doubled[kind]);
}

/// Against the ground or another bike. `smallest` is the first of three samples.
static void HitSolid(SoundChannel& channel, Sample smallest, int size, float volume, bool isOwn)
{
    PlayImpact(channel, smallest + size, volume, size >= impactTweaks.doubledSize);
    if (isOwn && renderCheats[Cheat::Brringadingding])
        StartVoice(Sample::BrringBeep,
                   {.channel = &channel, .pitch = 0.75f + RandomScaled(0.5f), .once = true});
}

static void HitGround(SoundChannel& channel, const RaceBike& bike, Sample sample, bool isOwn)
{
    // A fallen bike touches the ground in every tick: what it does slowly is no blow.
    const float fallen = std::min(1.0f, float(bike.pose.crashTimer) / 60);
    const float strength =
        (0.1f * fallen + (1 - fallen) + 0.5f * fallen * SpeedOf(bike)) * bike.physics->body.hardestHit;
    if (strength < 1 || sample == Sample::None)
        return;
    const int size = SizeOf(strength, 5, 10);
    HitSolid(channel, sample, size, impactTweaks.ground[size], isOwn);
}

static void PlayImpacts(const RaceBike& bike, SoundChannel& channel, bool isOwn)
{
    const GPBike& body = bike.physics->body;
    if (body.hardestHit < 1)
        return;
    if (IsPlacedObject(body.hardestHitOtherType))
        HitObject(channel, body.hardestHitOtherType, body.hardestHit);
    else if (body.hardestHitOtherType == ObjectType::Bike)
    {
        const int size = SizeOf(body.hardestHit, 10, 20);
        HitSolid(channel, Sample::ImpactMetal, size, impactTweaks.bike[size], isOwn);
    }
    else if (body.hardestHitMaterial > 0)
        HitGround(channel, bike, SoundsOf(body.hardestHitMaterial).impact, isOwn);
}

void BikeNoises::Update(const RaceBike& bike, const Camera& viewer, SoundChannel& channel)
{
    const bool isOwn = viewer.target == &bike;
    if (isOwn)
    {
        UpdateWind(bike, viewer, channel);
        UpdateRumble(bike, channel);
    }
    else // it may have been the viewer's own until now
    {
        wind.End();
        rumble.End();
    }
    UpdateSkid(bike, channel);
    PlayImpacts(bike, channel, isOwn);
    UpdateScrape(bike, channel);
}

void BikeNoises::End()
{
    for (SoundLoop* const loop : {&rumble, &skid, &scrape})
        loop->End(1);
    scraped = Sample::None;
}
