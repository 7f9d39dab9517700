#include "platform/SoundDevice.h"

#include "platform/Sdl.h"

#include <fcntl.h>
#include <string>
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

static SDL_AudioDeviceID device = 0;
static SoundSource source = nullptr;

static void FillBlock(void*, Uint8* bytes, int count)
{
    source(std::as_writable_bytes(std::span(bytes, size_t(count))));
}

bool OpenSoundDevice(const SoundFormat& format, SoundSource newSource)
{
    CloseSoundDevice();
    const QuietTerminal quiet;
    // Sound servers would keep a single block ahead, and crackle whenever the machine is busy.
    const int ahead = format.blocks * format.frames * 1000 / format.rate;
    SDL_setenv("PULSE_LATENCY_MSEC", std::to_string(ahead).c_str(), 0);
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
        return false;
    SDL_AudioSpec wanted{}, got{};
    wanted.freq = format.rate;
    wanted.format = format.bits == 8 ? AUDIO_U8 : AUDIO_S16LSB;
    wanted.channels = Uint8(format.channels);
    wanted.samples = Uint16(format.frames);
    wanted.callback = FillBlock;
    source = newSource;
    // With no changes allowed, SDL converts to whatever the device takes.
    device = SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, 0);
    if (!device)
    {
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        return false;
    }
    SDL_PauseAudioDevice(device, 0);
    return true;
}

void CloseSoundDevice()
{
    if (!device)
        return;
    SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    device = 0;
}
}
