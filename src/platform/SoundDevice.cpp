#include "platform/SoundDevice.h"

#include "platform/Sdl.h"

#include <atomic>
#include <chrono>
#include <fcntl.h>
#include <future>
#include <string>
#include <thread>
#include <unistd.h>

namespace platform
{
/// The system's sound library complains to the terminal about each device that it doesn't find. The game has its log.
class QuietTerminal
{
public:
    QuietTerminal()
    {
        const int nothing = open("/dev/null", O_WRONLY | O_CLOEXEC);
        if (nothing < 0)
            return;
        kept = fcntl(STDERR_FILENO, F_DUPFD_CLOEXEC, 0);
        dup2(nothing, STDERR_FILENO);
        close(nothing);
    }
    ~QuietTerminal()
    {
        if (kept < 0)
            return;
        dup2(kept, STDERR_FILENO);
        close(kept);
    }

private:
    int kept = -1;
};

static std::atomic<SDL_AudioDeviceID> device = 0;
static SoundSource source = nullptr;
static std::atomic<bool> isLost = false;

/// SDL goes on asking for blocks when the device has gone. Only this thread looks whether it has: the game's own would
/// have to wait whenever SDL moves to another loudspeaker.
static void FillBlock(void*, Uint8* bytes, int count)
{
    isLost = SDL_GetAudioDeviceStatus(device) == SDL_AUDIO_STOPPED;
    source(std::as_writable_bytes(std::span(bytes, size_t(count))));
}

/// Does on a thread of its own what a sound system that doesn't answer would hold up.
template <class Work>
static auto DoBeside(Work work)
{
    std::packaged_task<decltype(work())()> task(std::move(work));
    auto end = task.get_future();
    std::thread(std::move(task)).detach();
    return end;
}

/// A device that doesn't play yet. 0 when there is none.
static SDL_AudioDeviceID Open(const SoundFormat& format)
{
    const QuietTerminal quiet;
    // Sound servers would keep a single block ahead, and crackle whenever the machine is busy.
    const int ahead = format.blocks * format.frames * 1000 / format.rate;
    SDL_setenv("PULSE_LATENCY_MSEC", std::to_string(ahead).c_str(), 0);
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
        return 0;
    SDL_AudioSpec wanted{}, got{};
    wanted.freq = format.rate;
    wanted.format = format.bits == 8 ? AUDIO_U8 : AUDIO_S16LSB;
    wanted.channels = Uint8(format.channels);
    wanted.samples = Uint16(format.frames);
    wanted.callback = FillBlock;
    // With no changes allowed, SDL converts to whatever the device takes.
    const SDL_AudioDeviceID opened = SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, 0);
    if (!opened)
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return opened;
}

static bool Play(SDL_AudioDeviceID opened)
{
    device = opened;
    isLost = false;
    if (!device)
        return false;
    SDL_PauseAudioDevice(device, 0);
    // Should the server end, the game waits for it, and doesn't take the loudspeaker from it.
    SDL_SetHint(SDL_HINT_AUDIODRIVER, SDL_GetCurrentAudioDriver());
    return true;
}

static std::future<SDL_AudioDeviceID> attempt; ///< to open a device

bool OpenSoundDevice(const SoundFormat& format, SoundSource newSource)
{
    CloseSoundDevice();
    source = newSource;
    attempt = DoBeside([format] { return Open(format); });
    constexpr std::chrono::seconds patience(5);
    if (attempt.wait_for(patience) == std::future_status::ready)
        return Play(attempt.get());
    isLost = true; // a sound server without its session manager never answers
    return true;
}

bool SoundDeviceIsLost()
{
    return isLost;
}

bool ReopenSoundDevice(const SoundFormat& format)
{
    if (!attempt.valid())
        attempt = DoBeside([format] { return Open(format); });
    return attempt.wait_for(std::chrono::seconds(0)) == std::future_status::ready && Play(attempt.get());
}

void CloseSoundDevice()
{
    if (device)
    {
        // A loudspeaker that the system has suspended takes no blocks, and nobody can close it before it does.
        constexpr std::chrono::seconds patience(1);
        const auto end = DoBeside([closed = device.load()] { SDL_CloseAudioDevice(closed); });
        if (end.wait_for(patience) == std::future_status::ready)
            SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
    device = 0;
    isLost = false;
}
}
