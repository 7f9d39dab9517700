#include "sound/Output.h"

#include "core/Log.h"
#include "core/TweakVariables.h"
#include "sound/Streams.h"
#include "sound/Voices.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string>
#include <vector>

static BoolTweakVariable enabled{"sound/enable", true};
static IntTweakVariable channels{"sound/channels", 2, 1, 2};
static IntTweakVariable frequency{"sound/freq", 44100, 1000, 100000};
static IntTweakVariable bits{"sound/bits", 16, 8, 16};
/// Frames; 0: as fits the game's steps.
static IntTweakVariable blockSize{"sound/buffer_size", 0, 128, 65536};
/// Blocks that the system keeps ahead.
static IntTweakVariable blockCount{"sound/buffers", 4, 2, 16};
static BoolTweakVariable printFails{"sound/print_fails", false}; ///< no effect, but settings may name it

static platform::SoundFormat format;
static bool isOpen = false;
static Shared<bool> isActive = true;
static std::vector<float> deviceBus;

bool SoundIsOn()
{
    return isOpen && enabled;
}

const platform::SoundFormat& OutputFormat()
{
    return format;
}

void SetOutputActive(bool active)
{
    isActive = active;
}

void MixBlock(std::span<float> bus)
{
    static float heardLevel = 0; // the mixer's own
    const float level = isActive ? 1.0f : 0.0f, change = (level - heardLevel) / float(bus.size() / 2);
    std::fill(bus.begin(), bus.end(), 0.0f);
    if (level == 0 && heardLevel == 0)
        return;
    MixVoices(bus);
    MixStreams(bus);
    if (change != 0)
        for (size_t i = 0; i < bus.size(); i += 2, heardLevel += change)
            bus[i] *= heardLevel, bus[i + 1] *= heardLevel;
    heardLevel = level;
}

/// A bus value as a sample of the output's width.
static int ToSample(float value, float scale, int limit)
{
    return int(std::lrint(std::clamp(value * scale, float(-limit - 1), float(limit))));
}

void WriteBlock(std::span<const float> bus, const platform::SoundFormat& format, std::span<std::byte> block)
{
    const size_t step = format.channels == 2 ? 1 : 2; // a single loudspeaker gets the left side
    const size_t sampleSize = size_t(format.bits) / 8;
    for (size_t i = 0, at = 0; i < bus.size() && at + sampleSize <= block.size(); i += step, at += sampleSize)
        if (format.bits == 16)
        {
            const int16_t sample = int16_t(ToSample(bus[i], 1, 32767));
            std::memcpy(&block[at], &sample, sizeof sample);
        }
        else
            block[at] = std::byte(ToSample(bus[i], 1 / 256.0f, 127) + 128);
}

static void FillBlock(std::span<std::byte> block)
{
    MixBlock(deviceBus);
    WriteBlock(deviceBus, format, block);
}

/// Worded like the reports that people have sent for years. The system converts every format, and has no figures.
static void LogCapabilities()
{
    const LogBlock block;
    LogPrintf("\nSound device capabilities:\n\tFlags:\n");
    for (const char* const flag : {"SECONDARY16BIT", "SECONDARY8BIT", "SECONDARYMONO", "SECONDARYSTEREO"})
        LogPrintf("\t\t%s\n", flag);
    LogPrintf("\n");
    for (const char* const figure : {"MinSecondarySampleRate",
                                     "MaxSecondarySampleRate",
                                     "PrimaryBuffers",
                                     "MaxHwMixingAllBuffers",
                                     "MaxHwMixingStaticBuffers",
                                     "MaxHwMixingStreamingBuffers",
                                     "FreeHwMixingAllBuffers",
                                     "FreeHwMixingStaticBuffers",
                                     "FreeHwMixingStreamingBuffers",
                                     "MaxHw3DAllBuffers",
                                     "MaxHw3DStaticBuffers",
                                     "MaxHw3DStreamingBuffers",
                                     "FreeHw3DAllBuffers",
                                     "FreeHw3DStaticBuffers",
                                     "FreeHw3DStreamingBuffers",
                                     "TotalHwMemBytes",
                                     "FreeHwMemBytes",
                                     "MaxContigFreeHwMemBytes",
                                     "UnlockTransferRateHwBuffers",
                                     "PlayCpuOverheadSwBuffers"})
        LogPrintf("\t%-30s0\n", (std::string(figure) + ':').c_str());
    LogPrintf("\n");
}

/// A block lasts for about a step of the game.
static void ChooseFormat()
{
    constexpr int largestBlock = 32768; // of the device
    if (blockSize == 0)
        for (blockSize.SetClamped(1); blockSize < frequency / 60;)
            blockSize.SetClamped(2 * blockSize);
    format = {.rate = frequency,
              .channels = channels,
              .bits = bits <= 8 ? 8 : 16,
              .frames = std::min(int(blockSize), largestBlock),
              .blocks = blockCount};
    deviceBus.assign(size_t(2 * format.frames), 0.0f);
}

bool OpenOutput()
{
    if (!enabled)
        return false;
    LogPrintf("Initialising DirectSound\n");
    LogCapabilities();
    ChooseFormat();
    PrepareStreams();
    LogPrintf("Creating DirectSound audio buffer: %d channels, %dhz, %d bits, size %d (%d sub buffers)\n",
              format.channels, format.rate, format.bits, format.frames, int(blockCount));
    isOpen = platform::OpenSoundDevice(format, FillBlock);
    constexpr uint32_t noDriver = 0x88780078;
    if (isOpen)
        LogPrintf("DirectSound init ok!\n");
    else
        LogPrintf("DirectSoundCreate8() returns %x\n", noDriver);
    enabled = isOpen;
    return isOpen;
}

void KeepOutput()
{
    constexpr int patience = 60; // steps between two looks
    static int lostFor = 0, unheardFrames = 0;
    if (platform::SoundDeviceIsLost())
    {
        platform::CloseSoundDevice();
        lostFor = 1;
    }
    if (lostFor == 0)
        return;
    for (unheardFrames += format.rate / 60; unheardFrames >= format.frames; unheardFrames -= format.frames)
        MixBlock(deviceBus); // what plays goes on unheard
    if (++lostFor % patience == 0 && platform::ReopenSoundDevice(format))
        lostFor = 0;
}

void CloseOutput()
{
    platform::CloseSoundDevice();
    isOpen = false;
}
