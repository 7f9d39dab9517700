#include "view/sounds/Engines.h"

#include "core/Cheats.h"
#include "core/Random.h"
#include "race/Race.h"
#include "view/cameras/Camera.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

static IntTweakVariable engineOn{"sound/bike/EnableEngine", 1, 0, 1};
static FloatTweakVariable ownVolume{"sound/bike/camera_bike_vol", 1.3f, 0.0f, 10.0f};
static FloatTweakVariable othersVolume{"sound/bike/non_camera_bike_vol", 0.7f, 0.0f, 10.0f};
static FloatTweakVariable crashTicks{"sound/bike/engine/on_crash_revs_fade_time", 30.0f, 0.0f, 100.0f};

// Computer riders' engines sing rather than roar while they leave the grid.
static FloatTweakVariable startTicks{"sound/bike/aibodge/aienginebodgetime", 500.0f, 0.0f, 1800.0f};
static FloatTweakVariable startPitch{"sound/bike/aibodge/aienginebodgepitch", 1.9939f, 0.0f, 5.0f};

static struct
{
    FloatTweakVariable threshold{"sound/bike/backfire/threshold", 1.1f, 0.0f, 5.0f};
    FloatTweakVariable time{"sound/bike/backfire/time", 5.0f, 0.0f, 5.0f};
    FloatTweakVariable burst{"sound/bike/backfire/burst", 0.333f, 0.0f, 1.0f};
    FloatTweakVariable duckAmount{"sound/bike/backfire/duck_amount", 1.0f, 0.0f, 1.0f};
    FloatTweakVariable duckTime{"sound/bike/backfire/duck_time", 0.05f, 0.0f, 0.25f};
} backfires;

/// An engine without load is quieter while the bike stands.
static struct
{
    FloatTweakVariable revs1{"sound/bike/still/revs1", 0.2f, 0.0f, 1.0f};
    FloatTweakVariable revs2{"sound/bike/still/revs2", 0.5f, 0.0f, 1.0f};
    FloatTweakVariable speed{"sound/bike/still/vel_threshold", 0.1f, 0.0f, 1.0f}; ///< metres a tick
    FloatTweakVariable fade{"sound/bike/still/fade", 1.0f, 0.0f, 1.0f};
} still;

std::array<HeardBike, channelCount> heardBikes;

/// How far x is on the way from a to b, 0 to 1. A way without length is passed at once.
static float InverseLerp(float x, float a, float b)
{
    return a == b ? float(x >= a) : std::clamp((x - a) / (b - a), 0.0f, 1.0f);
}

static const BikeModelData& ModelOf(const RaceBike& bike)
{
    static const BikeModelData none;
    const BikeModelData* const model = GetBikeModel(bike.data.bikeModelIndex);
    return model ? *model : none;
}

static const EngineSound& SoundOf(const RaceBike& bike)
{
    return LoadEngineSound(ModelOf(bike));
}

static int GearOf(const RaceBike& bike)
{
    return std::clamp(bike.pose.displayGear, 0, 9);
}

HeardBike::HeardBike(const RaceBike& bike, const Camera& viewer, SoundChannel& channel)
    : bike(&bike),
      viewer(&viewer),
      channel(&channel),
      sound(&SoundOf(bike)),
      seenJumps(bike.jumps),
      revs(WantedRevs()),
      lastGear(GearOf(bike)),
      lastSpeed(bike.physics->body.ForwardSpeed())
{
    channel.Silence();
}

bool HeardBike::Update(const Race& race, bool leaves)
{
    if (!UpdateFade(race, leaves))
        return false;
    channel->SetLevel((255 - bike->awayFade) / 255 * fade);
    const bool hasTeleported = std::exchange(seenJumps, bike->jumps) != bike->jumps;
    if (!hasTeleported) // else its last move tells nothing
        PlaceInSpace();
    revs += (WantedRevs() - revs) * 0.6f; // stay smooth when they come from another source
    const float throttle = float(bike->input.throttle) / 255;
    const float lag = throttle > openThrottle ? sound->openingLag : sound->closingLag;
    openThrottle += (1 - lag) * (throttle - openThrottle);
    const bool sings = renderCheats[Cheat::Brringadingding];
    if (sings)
        PlayBrringadingding();
    else if (HasAllParts())
        MixAllParts();
    else
        MixTwoParts(race);
    if (hasTeleported)
        noises.End();
    else
        noises.Update(*bike, *viewer, *channel);
    if (!sings)
        UpdateBackfire();
    return true;
}

/// Engines on the grid belong to the sound of the whole field; players hear their own when they play with it.
bool HeardBike::UpdateFade(const Race& race, bool leaves)
{
    constexpr float change = 0.1f;
    constexpr size_t fieldSize = 5;
    const StartStep step = race.start.step;
    if (step < StartStep::Lights && step != StartStep::DemoLap)
        fade = 0;
    else if (step == StartStep::Lights && fade == 0)
    {
        if (bike->entry.IsPerson() && (bike->input.throttle > 0 || race.bikes.size() < fieldSize))
            fade = change;
    }
    else if (leaves)
        return (fade -= change) > 0;
    else
        fade = std::min(fade + change, 1.0f);
    return true;
}

/// Where a bike's sound comes from: its exhaust.
static Vector3 SoundPoint(const RaceBike& bike)
{
    return bike.pose.position - bike.pose.heading * 0.5f + bike.pose.up * 0.25f;
}

/// Behind their bike, players hear the others from its saddle, where the picture says they are; after a fall they hear
/// from the camera.
static float SaddleShare(const RaceBike& bike, const Camera& viewer)
{
    constexpr float returnTicks = 15;
    const bool rides = viewer.IsBehindBike() || viewer.mode == CameraRear;
    if (!rides || !viewer.target || viewer.target == &bike)
        return 0;
    return 1 - std::min(1.0f, float(viewer.target->pose.crashTimer) / returnTicks);
}

/// How far away a bike is meant to sound, given its distance over the ground.
static float HeardDistance(float distance, const RaceBike& bike, const Camera& viewer)
{
    const bool isOwn = viewer.target == &bike;
    switch (viewer.mode)
    {
    case CameraChaseNear:
    case CameraChase:
    case CameraChaseFar:
    case CameraRear:
        return isOwn && distance > nearDistance ? nearDistance + std::sqrt(distance - nearDistance)
                                                : distance;
    case CameraCrash:
        return isOwn ? float(nearDistance) : distance;
    case CameraTrackside:
    case CameraHelicopter:
    case CameraTolm:
        return viewer.target
                   ? 2 * nearDistance + Vec3Length(bike.pose.position - viewer.target->pose.position)
                   : distance;
    default:
        return distance;
    }
}

void HeardBike::PlaceInSpace()
{
    const float share = SaddleShare(*bike, *viewer);
    Vector3 ears = viewer->position, earsMove = viewer->positionDelta;
    if (share > 0)
    {
        ears += (SoundPoint(*viewer->target) - ears) * share;
        earsMove += (viewer->target->pose.frameMove - earsMove) * share;
    }
    const float mirror = initCheats[Cheat::MirrorTrack] ? -1.0f : 1.0f;
    const Vector3 left = Cross(viewer->up, viewer->forward) * mirror;
    const auto seen = [&](const Vector3& v) {
        return Vector3{Dot(v, left), Dot(v, viewer->up), Dot(v, viewer->forward)};
    };
    Vector3 place = seen(SoundPoint(*bike) - ears);
    const float distance = std::hypot(place.x, place.z);
    if (distance > 0)
    {
        const float factor = HeardDistance(distance, *bike, *viewer) / distance;
        place.x *= factor;
        place.z *= factor;
    }
    channel->Place(place, seen(bike->pose.frameMove - earsMove));
}

/// A change of gear must crack, and the rev counter lags too far behind for that. But only it knows how the rider plays
/// with the throttle while the clutch slips.
float HeardBike::WantedRevs() const
{
    const GPBike& body = bike->physics->body;
    const float maxRevs = body.torqueCurve.RangeEnd();
    const float standing = crashTicks > 0 ? std::min(1.0f, float(bike->pose.crashTimer) / crashTicks)
                                          : float(bike->pose.crashTimer > 0);
    const bool clutchSlips = body.wheelRevs < body.minRevs && GearOf(*bike) <= 1;
    const float shown = clutchSlips || body.crashed ? bike->pose.displayRevs : body.engineRpm;
    return maxRevs > 0 ? std::clamp(shown * (1 - standing) / maxRevs, 0.0f, 1.0f) : 0;
}

/// How loud the engine is, apart from its own curves.
float HeardBike::UpdateVolume()
{
    const int gear = GearOf(*bike);
    if (gear != lastGear)
        quietTicks = gear > lastGear ? sound->quietTimeUp : sound->quietTimeDown;
    lastGear = gear;
    float volume = engineOn && float(bike->pose.crashTimer) <= crashTicks ? 1.0f : 0.0f;
    if (quietTicks > 0)
    {
        --quietTicks;
        volume *= sound->gearChangeVolume;
    }
    if (bike->entry.IsComputer())
        volume *= sound->computerVolume;
    volume *= backfires.duckAmount * (1 - duck);
    duck = std::max(0.0f, duck - backfires.duckTime);
    return volume * (viewer->target == bike ? ownVolume : othersVolume);
}

/// Starts a part of the engine or goes on with it.
void HeardBike::PlayPart(EnginePart number, Sample sample, float pitch, float volume, int fadeIn)
{
    Voice*& voice = voices[number];
    if (voice && voice->CurrentSample() != sample)
        ReleasePart(number, sound->decayTime);
    if (!voice)
    {
        voice = StartVoice(sample, {.channel = channel, .pitch = pitch, .volume = volume, .fadeIn = fadeIn});
        return;
    }
    voice->SetPitch(pitch);
    voice->SetVolume(volume);
}

void HeardBike::ReleasePart(EnginePart number, int steps)
{
    if (Voice* const voice = std::exchange(voices[number], nullptr))
        voice->Release(steps);
}

float HeardBike::CurvePlace() const
{
    return std::clamp(sound->throttleShift.Sample(revs) * openThrottle + revs, 0.0f, 1.0f);
}

bool HeardBike::HasAllParts() const
{
    return ModelOf(*bike).strokes == 4;
}

float HeardBike::PartVolume(EnginePart part) const
{
    return HasAllParts() && voices[part] ? voices[part]->Volume() : 0;
}

void HeardBike::MixAllParts()
{
    const float place = CurvePlace(), volume = UpdateVolume();
    const size_t gear = size_t(GearOf(*bike));
    for (int i = 0; i < enginePartCount; ++i)
    {
        const EnginePartMix& mix = sound->parts[size_t(i)];
        const auto stray = [](float& flutter, float speed, float limit)
        { flutter = std::clamp((1 + RandomSigned(speed)) * flutter, 1 - limit, 1 + limit); };
        stray(pitchFlutter[i], mix.pitchFlutterSpeed, mix.pitchFlutter);
        stray(volumeFlutter[i], mix.volumeFlutterSpeed, mix.volumeFlutter);

        float level = mix.volume.Sample(place) * sound->gearVolumes[gear] * sound->partVolumes[size_t(i)];
        if (i == AccPart || i == TopPart)
            level = std::clamp(level * openThrottle, 0.0f, 1.0f);
        else if (i == DecPart)
            level = std::clamp(level * (1 - openThrottle), 0.0f, 1.0f);
        const float pitch =
            sound->gearPitches[gear] * pitchFlutter[i] * channel->Doppler() * mix.pitch.Sample(place);
        PlayPart(EnginePart(i), sound->SampleOf(EnginePart(i)), pitch, volumeFlutter[i] * level * volume, 0);
    }
}

/// Gears sound almost alike: the factor follows a change slowly, and a jump at once.
void HeardBike::UpdateGearPitch()
{
    const Gearbox& gearbox = bike->physics->body.gearbox;
    const int gear = gearbox.shiftRequest == ShiftRequest::Hold ? 0 : std::clamp(gearbox.currentGear, 0, 9);
    const float target = 1 + float(std::max(gear - 1, 0)) * sound->pitchPerGear;
    const bool jumps = pitchGear < 0 || (std::abs(gear - pitchGear) > 1 && gear != 0);
    gearPitch = jumps ? target : std::lerp(target, gearPitch, sound->gearPitchDamp);
    pitchGear = gear;
}

/// Whether the engine drives the bike.
bool HeardBike::IsPulling() const
{
    return bike->input.throttle > 0 && bike->pose.crashTimer == 0 && bike->physics->body.misfireCounter == 0;
}

void HeardBike::MixTwoParts(const Race& race)
{
    UpdateGearPitch();
    float volume = UpdateVolume();
    const float standing = 1 - InverseLerp(Vec3Length(bike->pose.frameMove), 0, still.speed);
    if (revs < still.revs2)
        volume *= 1 - (1 - InverseLerp(revs, still.revs1, still.revs2)) * standing * still.fade;

    float accPitch = sound->accPitchRange * revs * gearPitch + sound->accBasePitch;
    float decPitch = sound->decPitchRange * revs * gearPitch + sound->decBasePitch;
    if (bike->entry.IsComputer() && race.clock >= 0 && float(race.clock) < startTicks)
        for (float* const pitch : {&accPitch, &decPitch})
            *pitch = std::lerp(startPitch, *pitch, float(race.clock) / startTicks);
    accPitch *= channel->Doppler();
    decPitch *= channel->Doppler();
    if (!sound->bypassFilter)
    {
        volume *= sound->volume;
        for (float* const pitch : {&accPitch, &decPitch})
            *pitch = sound->pitchScale * *pitch + sound->pitchOffset;
    }

    const bool pulls = IsPulling();
    const float accTarget = pulls ? 1.0f : float(sound->accWhenClosed);
    accLevel = accLevel < accTarget
                   ? std::min(accTarget, accLevel + 1 / float(std::max(1, int(sound->attackTime))))
                   : std::max(accTarget, accLevel - 1 / float(std::max(1, int(sound->decayTime))));
    PlayPart(AccPart, sound->SampleOf(AccPart), accPitch,
             accLevel * sound->partVolumes[AccPart] * volume * (0.8f * revs + 0.2f), 0);
    if (pulls)
        ReleasePart(DecPart, sound->decayTime);
    else
        PlayPart(DecPart, sound->SampleOf(DecPart), decPitch,
                 sound->partVolumes[DecPart] * volume * (0.9f * revs + 0.1f), sound->attackTime);
}

/// Somebody who imitates a motorcycle.
void HeardBike::PlayBrringadingding()
{
    constexpr int shiftTicks = 45, closedThrottle = 11;
    const int gear = GearOf(*bike);
    quietTicks = gear != lastGear ? shiftTicks : std::max(0, quietTicks - 1);
    lastGear = gear;
    const float volume = (revs + 1) * 0.5f;
    if (bike->input.throttle < closedThrottle || quietTicks > 0 || !IsPulling())
    {
        ReleasePart(AccPart, 5);
        PlayPart(DecPart, Sample::BrringDecel, (revs + 1) * 0.666f * channel->Doppler(), volume, 0);
        if (voices[DecPart] && !voices[DecPart]->IsPlaying()) // again and again
            ReleasePart(DecPart, 0);
        return;
    }
    ReleasePart(DecPart, 5);
    const Voice* const voice = voices[AccPart];
    const bool isUp = voice && (voice->CurrentSample() == Sample::BrringFlat || !voice->IsPlaying());
    PlayPart(AccPart, isUp ? Sample::BrringFlat : Sample::BrringAccel,
             (0.75f * revs + 0.4f) * channel->Doppler(), volume, 0);
}

/// Unburnt fuel that goes off in the hot pipe while the bike slows down.
void HeardBike::UpdateBackfire()
{
    const GPBike& body = bike->physics->body;
    const float speed = body.ForwardSpeed();
    acceleration = 0.9f * acceleration + 0.1f * (speed - lastSpeed);
    lastSpeed = speed;
    if (body.crashed)
        return;
    const bool brakes = acceleration < -sound->backfireBraking * backfires.threshold &&
                        speed > sound->backfireSpeed * backfires.threshold;
    brakingTicks = brakes ? brakingTicks + 1 : 0;
    popPause = std::max(0, popPause - 1);
    if (brakingTicks < sound->backfireDelay ||
        float(brakingTicks) >= float(sound->backfireLength) * backfires.time || popPause > 0 ||
        RandomUnit() >= sound->backfireChance * backfires.burst)
        return;

    const float pitch = sound->backfirePitch + RandomSigned(sound->backfirePitchSpread);
    const float volume = sound->backfireVolume + RandomSigned(sound->backfireVolumeSpread);
    const auto pop = [&](float pitchOffset, float volumeOffset)
    {
        StartVoice(Sample::Backfire + sound->backfireSample, {.channel = channel,
                                                              .pitch = pitch + pitchOffset,
                                                              .volume = volume + volumeOffset,
                                                              .once = true});
    };
    pop(0, 0);
    if (sound->backfireTwice)
        pop(sound->secondPitch, sound->secondVolume);
    popPause = sound->backfireGap;
    duck = 1;
}

// Who is heard

static void FreeSlot(size_t place)
{
    if (heardBikes[place].Bike())
        soundChannels[place].Silence();
    heardBikes[place] = {};
}

struct AudibleBike
{
    const RaceBike* bike;
    const Camera* viewer;
    float distance; ///< squared
};

/// The view from which a bike is heard best.
static AudibleBike FindViewer(const RaceBike& bike)
{
    AudibleBike best{&bike, nullptr, 0};
    for (const Camera& camera : cameras)
    {
        const bool atBike =
            camera.target && (camera.mode == CameraTrackside || camera.mode == CameraHelicopter);
        const Vector3 way = (atBike ? camera.target->pose.position : camera.position) - bike.pose.position;
        const float distance = camera.target == &bike ? 0 : Dot(way, way);
        if (!best.viewer || distance < best.distance)
            best = {&bike, &camera, distance};
    }
    return best;
}

void UpdateHeardBikes(const Race& race)
{
    std::vector<AudibleBike> all;
    for (const auto& bike : race.bikes)
        if (const AudibleBike heard = FindViewer(*bike); heard.viewer && bike->TakesPart())
            all.push_back(heard);
    std::stable_sort(all.begin(), all.end(),
                     [](const AudibleBike& a, const AudibleBike& b) { return a.distance < b.distance; });

    const size_t heardCount = std::min(all.size(), heardBikes.size());
    std::array<bool, channelCount> isTaken{}, leaves{};
    for (size_t i = 0; i < heardBikes.size(); ++i)
    {
        HeardBike& place = heardBikes[i];
        const auto found = std::find_if(all.begin(), all.end(),
                                        [&](const AudibleBike& heard) { return heard.bike == place.Bike(); });
        const size_t rank = size_t(found - all.begin());
        if (!place.Bike() || found == all.end())
            FreeSlot(i);
        else if (rank < heardCount && found->viewer == place.Viewer())
            isTaken[rank] = true;
        else
            leaves[i] = true;
    }
    for (size_t i = 0, rank = 0; i < heardBikes.size(); ++i)
    {
        while (rank < heardCount && isTaken[rank])
            ++rank;
        if (!heardBikes[i].Bike() && rank < heardCount)
        {
            heardBikes[i] = HeardBike(*all[rank].bike, *all[rank].viewer, soundChannels[i]);
            isTaken[rank] = true;
        }
        if (heardBikes[i].Bike() && !heardBikes[i].Update(race, leaves[i]))
            FreeSlot(i);
    }
}

void ForgetHeardBikes()
{
    for (size_t i = 0; i < heardBikes.size(); ++i)
        FreeSlot(i);
}

void LoadEngineSounds(const Race& race)
{
    for (const auto& bike : race.bikes)
        SoundOf(*bike);
}
