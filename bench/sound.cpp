// Links: sound

#include "sound/Sound.h"
#include "Ratio.h"
#include "files/Mount.h"
#include "sound/Output.h"
#include "sound/Voices.h"

#include <cstdlib>
#include <filesystem>
#include <vector>

/// As many as there are, all audible.
static int StartAllVoices()
{
    int count = 0;
    for (const Sample sample : {Sample::Helicopter, Sample::Crowd})
        while (StartVoice(sample, {.pitch = 1.1f}))
            ++count;
    for (SoundChannel& channel : soundChannels)
    {
        channel.SetLevel(1);
        channel.Place({3, 0, 5}, {});
        while (StartVoice(Sample::Engine + count % 14, {.channel = &channel, .pitch = 0.9f}))
            ++count;
    }
    return count;
}

int main(int, char** arguments)
{
    const std::filesystem::path build = std::filesystem::absolute(arguments[0]).parent_path().parent_path();
    MountChannels(build / "game");
    setenv("SDL_AUDIODRIVER", "dummy", 1);
    StartSound();
    platform::CloseSoundDevice();
    const int voices = StartAllVoices();
    for (int step = 0; step < 30; ++step)
        UpdateSound({.race = true});

    std::vector<float> block(size_t(2 * OutputFormat().frames));
    Shortest second;
    for (int i = 0; i < 20; ++i)
        second.Run(
            [&]
            {
                for (int frames = 0; frames < OutputFormat().rate; frames += OutputFormat().frames)
                    MixBlock(block);
                Keep(block);
            });
    const double percent = second.milliseconds / 10;
    std::printf("a second of %d voices: %.1f ms, %.2f %% of a core  (aim 3)%s\n", voices, second.milliseconds,
                percent, percent > 3 ? "  MISSED" : "");
    EndSound();
}
