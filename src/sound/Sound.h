#pragma once
// Everything that is heard. Samples out of the wave bank play at once; music and speech are streams that another thread
// decodes. Without a sound device all of it is silent.
//
//     PlaySound(Sample::MenuRow);                  // once, from the middle
//     StartStream(StreamKind::Music, "frontend");  // "music/frontend.ogg", looped
//
//     Output.h       the device and the mix of everything that plays
//     Samples.h      the wave bank
//     Voices.h       samples that go on, change, or come from somewhere
//     Streams.h      music and speech; StreamPlayer.h decodes and plays one of them
//     Soundtracks.h  players' own music
//     EngineTypes.h  how each kind of engine sounds
//
// Rules of the house:
// - The main thread decides, the device's thread mixes, a third one decodes. The mixer neither waits nor allocates: what
//   it reads are single values that may change at any time (Shared.h).
// - Nothing here knows of races or pages; they set the faders.
// - A sound that is missing is silent, and the log says so.

#include "sound/Samples.h"
#include "sound/Streams.h"

/// Opens the device and loads the wave bank.
void StartSound();
/// Ends the threads. All calls do nothing from here on.
void EndSound();

/// From the middle, once.
void PlaySound(Sample sample, float volume = 1);

enum SoundGroup : uint32_t
{
    MenuSounds = 1,
    RaceSounds = 2, ///< everything else out of the wave bank
    MusicAndSpeech = 4
};
/// Cuts groups of sounds off and opens their faders again.
void StopSounds(uint32_t groups);

/// Factors on top of what settings and samples ask for, 0 to 1.
struct SoundFaders
{
    float effects = 1; ///< all but menu sounds
    float music = 1, speech = 1;
    float jingle = 1; ///< StreamKind::RaceJingle
};
extern SoundFaders soundFaders;

/// What may be heard now.
struct SoundScene
{
    bool race = false;          ///< else its sounds fade out, and then pause
    bool music = true;          ///< with speech
    bool musicMayReturn = true; ///< after a break it fades in again
    bool musicStays = false;    ///< it neither fades in nor out
};
/// Once a step.
void UpdateSound(const SoundScene& scene);
/// There is silence while the window doesn't have the focus.
void SetSoundActive(bool active);
