#pragma once
// The loudspeaker.

#include <cstddef>
#include <span>

namespace platform
{
struct SoundFormat
{
    int rate = 44100;  ///< frames a second
    int channels = 2;  ///< samples of a frame, the left one first
    int bits = 16;     ///< of a sample: 16 signed, 8 with 128 as silence
    int frames = 1024; ///< of a block
    int blocks = 4;    ///< that the system keeps ahead, where it can be told
};

/// Fills a block of the format that was asked for. Called on a thread of its own, which must never wait.
using SoundSource = void (*)(std::span<std::byte> block);

/// Plays what the source gives, block by block. False when the machine has no device that can. One that doesn't answer
/// within seconds counts as lost.
bool OpenSoundDevice(const SoundFormat& format, SoundSource source);
/// Whether the open device has gone, as when the sound server ends. It stays silent until it is opened again.
bool SoundDeviceIsLost();
/// To be called now and then until it is true: tries to open a lost device again, which nobody waits for. A sound server
/// that has only just started may take half a minute to answer.
bool ReopenSoundDevice(const SoundFormat& format);
/// The source is no longer asked when this returns.
void CloseSoundDevice();
}
