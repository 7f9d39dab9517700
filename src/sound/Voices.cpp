#include "sound/Voices.h"

#include "core/GameState.h"
#include "core/TweakVariables.h"
#include "gamedata/Settings.h"
#include "sound/Output.h"
#include "sound/Sound.h"

#include <algorithm>
#include <cmath>

static FloatTweakVariable raceVolume{"sound/sfx_vol_fade", 0.9f, 0.0f, 1.0f};
static FloatTweakVariable dopplerAmount{"sound/doppler", 0.15f, 0.0f, 1.0f};
FloatTweakVariable nearDistance{"sound/3d/min_dist", 7.5758f, 0.0f, 100.0f};
// Settings files may name these; the law of distance is fixed.
static FloatTweakVariable rolloff{"sound/3d/rolloff", 0.4545f, 0.0f, 10.0f};
static FloatTweakVariable farDistance{"sound/3d/max_dist", 1000.0f, 0.0f, 1000.0f};

constexpr int monoVoices = 32, stereoVoices = 16, channelVoices = 16;
constexpr int freeVoices = monoVoices + stereoVoices; ///< without a channel
constexpr int voiceCount = freeVoices + channelCount * channelVoices;
static_assert(voiceCount == 128);
// Many sounds together need room.
constexpr float headroom = 0.666f, channelHeadroom = 0.75f;

static Voice voices[voiceCount];

SoundChannel soundChannels[channelCount];
float raceSoundLevel = 0;

/// The voices that may play a sample; none for a bike's sample without a channel.
static std::span<Voice> PoolFor(Sample sample, const SoundChannel* channel)
{
    const std::span all(voices);
    if (KindOf(sample) == SampleKind::Bike)
        return channel
                   ? all.subspan(freeVoices + size_t(channel - soundChannels) * channelVoices, channelVoices)
                   : std::span<Voice>();
    return DataOf(sample).stereo ? all.subspan(monoVoices, stereoVoices) : all.first(monoVoices);
}

/// How loud the sounds of a race are on top of their own volume.
static float RaceFactor()
{
    return float(settings.effectsVolume) * 0.1f * soundFaders.effects * raceSoundLevel * raceVolume;
}

void SoundChannel::Place(const Vector3& newPosition, const Vector3& velocity)
{
    position = newPosition;
    const float distance = Vec3Length(position);
    const Vector3 direction = distance < 1e-5f ? Vector3() : position * (1 / distance);
    doppler = std::clamp(1 - Dot(direction, velocity) * dopplerAmount, 0.5f, 2.0f);
}

/// Faders move even while the bikes stand still.
void SoundChannel::UpdateGains()
{
    const float distance = Vec3Length(position);
    const float side = distance < 1e-5f ? 0 : position.x / distance * 0.5f;
    float gain = level * RaceFactor();
    if (distance > nearDistance)
        gain /= std::sqrt(distance - nearDistance + 1);
    left = gain * std::clamp(0.5f + side, 0.0f, 1.0f);
    right = gain * std::clamp(0.5f - side, 0.0f, 1.0f);
}

void SoundChannel::Silence()
{
    for (Voice& voice : voices)
        if (voice.channel == this)
            voice.Stop();
    level = 0;
}

Voice* StartVoice(Sample sample, const VoiceSettings& wanted)
{
    if (!SoundIsOn())
        return nullptr;
    // The one that has been idle longest, but preferably one that has played the same sample: it changes least.
    constexpr int sameSampleBonus = 65536;
    Voice* best = nullptr;
    int bestScore = -1;
    for (Voice& voice : PoolFor(sample, wanted.channel))
    {
        const int score = StepCounter - voice.idleSince + (voice.sample == sample ? sameSampleBonus : 0);
        if (voice.IsFree() && score > bestScore)
            best = &voice, bestScore = score;
    }
    if (best)
        best->Start(sample, wanted);
    return best;
}

void Voice::Start(Sample newSample, const VoiceSettings& wanted)
{
    sample = newSample;
    held = !wanted.once;
    idleSince = StepCounter;
    fade = wanted.fadeIn > 0 ? 0 : 1;
    fadeRate = wanted.fadeIn > 0 ? 1 / float(wanted.fadeIn) : 0;
    SetPitch(wanted.pitch);
    SetVolume(wanted.volume);
    SetGains(wanted.gains);
    state = Playing;
    MoveTo(0);
}

void Voice::SetPitch(float newPitch)
{
    pitch = std::max(newPitch, 0.0f) * float(DataOf(sample).rate) / float(OutputFormat().rate);
}

void Voice::SetVolume(float newVolume)
{
    volume = std::clamp(newVolume, 0.0f, 1.0f);
    UpdateLevel();
}

void Voice::UpdateLevel()
{
    const SampleKind kind = KindOf(sample);
    float factor = fade * volume * VolumeOf(sample);
    if (kind == SampleKind::Menu)
        factor *= float(settings.effectsVolume) * 0.1f;
    else if (kind == SampleKind::Place)
        factor *= RaceFactor();
    level = std::min(factor, 1.0f); // a bike's channel has the rest
}

void Voice::SetGains(const VoiceGains& gains)
{
    left = std::min((gains.leftSpread * 0.5f + gains.left + gains.centre) * headroom, 1.0f);
    right = std::min((gains.rightSpread * 0.5f + gains.right + gains.centre) * headroom, 1.0f);
}

void Voice::MoveTo(float seconds)
{
    startFrame = std::max(seconds, 0.0f) * float(DataOf(sample).rate);
    starts.fetch_add(1, std::memory_order_release);
}

void Voice::Release(int fadeOut)
{
    held = false;
    idleSince = StepCounter;
    if (fadeOut > 0)
        fadeRate = -1 / float(fadeOut);
    else
        state = Stopped;
}

bool Voice::IsPlaying() const
{
    return state != Stopped &&
           ended.load(std::memory_order_acquire) != starts.load(std::memory_order_relaxed);
}

void Voice::Stop()
{
    state = Stopped;
    if (held)
        Release(0);
}

void Voice::StepFade()
{
    fade += fadeRate;
    if (fade >= 1 || fade <= 0)
    {
        fade = std::clamp(fade, 0.0f, 1.0f);
        fadeRate = 0;
        if (fade == 0 && !held)
            state = Stopped;
    }
    UpdateLevel();
}

void StopVoices(bool menu, bool race)
{
    for (Voice& voice : voices)
        if (voice.sample != Sample::None && (KindOf(voice.sample) == SampleKind::Menu ? menu : race))
            voice.Stop();
}

void UpdateVoices(bool raceIsHeard)
{
    raceSoundLevel =
        raceIsHeard ? std::min(raceSoundLevel + 0.05f, 1.0f) : std::max(raceSoundLevel - 0.075f, 0.0f);
    const bool pausing = !raceIsHeard && raceSoundLevel == 0;
    for (SoundChannel& channel : soundChannels)
        channel.UpdateGains();
    for (Voice& voice : voices)
    {
        if (voice.state == Voice::Stopped || (voice.state == Voice::Paused && pausing))
            continue;
        voice.StepFade();
        if (voice.state != Voice::Stopped)
            voice.state =
                pausing && KindOf(voice.sample) != SampleKind::Menu ? Voice::Paused : Voice::Playing;
    }
}

void InitVoices()
{
    for (int i = 0; i < voiceCount; ++i)
        voices[i].channel = i < freeVoices ? nullptr : &soundChannels[(i - freeVoices) / channelVoices];
}

/// Adds samples to the bus while pitch and loudness glide: jumps would click.
/// False at the end of a sample that doesn't loop.
template <bool Stereo>
static bool MixSample(const SampleData& data, bool loops, VoiceGlide& heard, std::span<float> bus)
{
    VoiceGlide glide = heard;
    const uint64_t end = uint64_t(data.FrameCount()) << 32;
    for (size_t i = 0; i < bus.size(); i += 2)
    {
        if (glide.position >= end)
        {
            if (!loops || end == 0)
                return false;
            glide.position %= end;
        }
        const size_t frame = size_t(glide.position >> 32);
        const float left = data.values[Stereo ? 2 * frame : frame];
        const float right = Stereo ? data.values[2 * frame + 1] : left;
        bus[i] += left * glide.left;
        bus[i + 1] += right * glide.right;
        glide.position += glide.step;
        glide.step += glide.stepChange;
        glide.left += glide.leftChange;
        glide.right += glide.rightChange;
    }
    heard = glide;
    return true;
}

void Voice::Mix(std::span<float> bus)
{
    const uint32_t start = starts.load(std::memory_order_acquire);
    const bool sounds = state == Playing, isNew = start != heardStart;
    if (ended.load(std::memory_order_relaxed) == start ||
        (!sounds && (isNew || (heard.left == 0 && heard.right == 0))))
        return;

    const Sample now = sample;
    const SampleData& data = DataOf(now);
    const float loudness = sounds ? float(level) : 0.0f;
    const float targetLeft = loudness * (channel ? channel->left * channelHeadroom : float(left));
    const float targetRight = loudness * (channel ? channel->right * channelHeadroom : float(right));
    constexpr double frame = 0x1p32;
    const int64_t targetStep = int64_t(pitch * frame);
    if (isNew)
    {
        // What loops swells from silence; a short sound keeps its attack.
        heardStart = start;
        heard = {.position = uint64_t(startFrame * frame), .step = targetStep};
        if (!Loops(now))
            heard.left = targetLeft, heard.right = targetRight;
    }
    const int frames = int(bus.size() / 2);
    heard.stepChange = (targetStep - heard.step) / frames;
    heard.leftChange = (targetLeft - heard.left) / float(frames);
    heard.rightChange = (targetRight - heard.right) / float(frames);
    if (!(data.stereo ? MixSample<true> : MixSample<false>)(data, Loops(now), heard, bus))
        ended.store(start, std::memory_order_release);
    heard.step = targetStep;
    heard.left = targetLeft;
    heard.right = targetRight;
}

void MixVoices(std::span<float> bus)
{
    for (Voice& voice : voices)
        voice.Mix(bus);
}
