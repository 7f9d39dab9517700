#pragma once

#include "sound/Voices.h"

#include <utility>

constexpr int shortFade = 6; ///< ticks

/// A sound that goes on as long as there is reason for it. When another sample takes its place, the two blend.
class SoundLoop
{
public:
    void Play(Sample sample, const VoiceSettings& wanted, int fadeOut = shortFade)
    {
        if (voice && voice->CurrentSample() != sample)
            End(fadeOut);
        if (!voice)
            voice = StartVoice(sample, wanted);
        else
        {
            voice->SetPitch(wanted.pitch);
            voice->SetVolume(wanted.volume);
        }
    }
    void End(int fadeOut = shortFade)
    {
        if (Voice* const ended = std::exchange(voice, nullptr))
            ended->Release(fadeOut);
    }
    Voice* operator->() const { return voice; }
    explicit operator bool() const { return voice; }

private:
    Voice* voice = nullptr;
};
