#pragma once
// Samples that sound: 128 voices in pools, and the channels through which bikes are heard. All of this belongs to the
// main thread, except MixVoices.
//
//     Voice* rain = StartVoice(Sample::Rain, {.volume = 0.5f, .fadeIn = 60});
//     if (rain) ...                    // null when no voice is free, or there is no sound
//     rain->SetVolume(0.3f);
//     rain->Release(60);               // fades out; the caller forgets it

#include "core/Maths.h"
#include "core/TweakVariables.h"
#include "sound/Samples.h"
#include "sound/Shared.h"

#include <span>

/// How loud a voice is on either side. What is spread counts half.
struct VoiceGains
{
    float left = 0, right = 0, leftSpread = 0, rightSpread = 0, centre = 1;
};
/// All around, a little more on one side: for pairs of voices.
constexpr VoiceGains mostlyLeft{0.75f, 0.25f, 0.75f, 0.25f, 0}, mostlyRight{0.25f, 0.75f, 0.25f, 0.75f, 0};

/// One bike is heard through it. Its position relative to the listener shapes all its voices alike.
class SoundChannel
{
public:
    /// 1 as usual; faders and the players' settings come on top.
    void SetLevel(float newLevel) { level = newLevel; }
    /// Metres from the listener, x to the left, and metres a step.
    void Place(const Vector3& newPosition, const Vector3& velocity);
    /// Ends its voices.
    void Silence();
    /// The factor of pitch that comes from moving.
    float Doppler() const { return doppler; }
    void UpdateGains();

private:
    friend class Voice;
    float level = 0, doppler = 1;
    Vector3 position;
    Shared<float> left, right; ///< gains
};
constexpr int channelCount = 5;
extern FloatTweakVariable nearDistance; ///< metres up to which everything is equally loud
extern SoundChannel soundChannels[channelCount];

struct VoiceSettings
{
    SoundChannel* channel = nullptr; ///< samples of bikes need one, others ignore it
    float pitch = 1;                 ///< 1 as recorded
    float volume = 1;                ///< 0 to 1
    int fadeIn = 0;                  ///< steps
    VoiceGains gains{};              ///< without a channel
    bool once = false;               ///< nobody holds the voice
};

/// Where the mixer is in a sample, and how it goes on from frame to frame.
struct VoiceGlide
{
    uint64_t position = 0; ///< sample frames, in 2^32nds
    int64_t step = 0, stepChange = 0;
    float left = 0, right = 0, leftChange = 0, rightChange = 0;
};

class Voice
{
public:
    void SetPitch(float newPitch);
    void SetVolume(float newVolume);
    void SetGains(const VoiceGains& gains);
    /// Goes on from another place.
    void MoveTo(float seconds);
    /// Fades out within `fadeOut` steps and is then free for others. With 0 it is cut off.
    void Release(int fadeOut);

    /// False when its sample has come to an end, or somebody has stopped it.
    bool IsPlaying() const;
    bool IsPaused() const { return state == Paused; }
    Sample CurrentSample() const { return sample; }
    float Volume() const { return volume; }

private:
    friend Voice* StartVoice(Sample sample, const VoiceSettings& wanted);
    friend void StopVoices(bool menu, bool race);
    friend void UpdateVoices(bool raceIsHeard);
    friend void InitVoices();
    friend void MixVoices(std::span<float> bus);
    friend class SoundChannel;

    enum State : int
    {
        Stopped,
        Playing,
        Paused
    };
    bool IsFree() const { return !held && !IsPlaying(); }
    void Start(Sample newSample, const VoiceSettings& wanted);
    void Stop();
    void StepFade();
    void UpdateLevel();
    void Mix(std::span<float> bus);

    bool held = false;            ///< by whoever started it
    int idleSince = 0;            ///< the step in which it was taken or released
    float volume = 0;             ///< as asked for
    float fade = 1, fadeRate = 0; ///< a step

    // The main thread sets these, the mixer reads them.
    SoundChannel* channel = nullptr; ///< for good
    Shared<int> state = Stopped;
    Shared<Sample> sample = Sample::None;
    Shared<float> pitch;       ///< sample frames for each one that is heard
    Shared<float> level;       ///< the volume with all that shapes it
    Shared<float> left, right; ///< gains without a channel
    Shared<float> startFrame;
    std::atomic<uint32_t> starts = 0; ///< rises with each start and move
    std::atomic<uint32_t> ended = 0;  ///< from the mixer: the start whose sample is over

    // The mixer's own
    uint32_t heardStart = 0;
    VoiceGlide heard;
};

void InitVoices();
/// Null when no voice is free or there is no sound.
Voice* StartVoice(Sample sample, const VoiceSettings& wanted);
void StopVoices(bool menu, bool race);

/// How loud the sounds of a race are while it fades in and out: 0 to 1.
extern float raceSoundLevel;
/// Once a step: fades, and pauses what a race has left standing.
void UpdateVoices(bool raceIsHeard);

/// Adds what is heard to frames of left and right. On the device's thread.
void MixVoices(std::span<float> bus);
