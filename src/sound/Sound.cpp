#include "sound/Sound.h"

#include "sound/Output.h"
#include "sound/Voices.h"

SoundFaders soundFaders;

void StartSound()
{
    InitVoices();
    LoadWaveBank("(noassert)|sounds/samples_tarvex.xwb"); // an open device plays out of it
    if (OpenOutput())
        StartStreams();
}

void EndSound()
{
    CloseOutput();
    EndStreams();
}

void PlaySound(Sample sample, float volume)
{
    StartVoice(sample, {.volume = volume, .once = true});
}

void StopSounds(uint32_t groups)
{
    StopVoices(groups & MenuSounds, groups & RaceSounds);
    if (groups & RaceSounds)
    {
        soundFaders.effects = 1;
        raceSoundLevel = 0;
    }
    if (groups & MusicAndSpeech)
    {
        StopAllStreams();
        soundFaders.music = soundFaders.speech = 1;
        SetStreamPresence(1);
    }
    soundFaders.jingle = 1;
}

void UpdateSound(const SoundScene& scene)
{
    if (!SoundIsOn())
        return;
    KeepOutput();
    UpdateVoices(scene.race);
    UpdateStreams(scene);
}

void SetSoundActive(bool active)
{
    SetOutputActive(active);
    if (active)
        return;
    raceSoundLevel = 0;
    SetStreamPresence(0);
}
