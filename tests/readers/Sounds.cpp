#include "common/VorbisWriter.h"
#include "common/WaveBankWriter.h"
#include "files/Channels.h"
#include "platform/SoundFile.h"
#include "readers/Readers.h"
#include "sound/Samples.h"

#include <algorithm>
#include <cmath>
#include <numeric>

static std::vector<std::byte> MakeBank()
{
    return MakeWaveBank(std::vector<BankSample>{{std::vector<int16_t>(40, 100), 1, 22050},
                                                {std::vector<int16_t>(60, -7), 2, 44100}});
}
static bool ReadBank(const std::string& path)
{
    LoadWaveBank(path);
    int sum = 0;
    for (int i = 0; i < sampleCount; ++i)
    {
        const std::span<const int16_t> values = DataOf(Sample(i)).values;
        sum += std::accumulate(values.begin(), values.end(), 0);
    }
    return sum == 40 * 100 - 60 * 7;
}

static std::vector<std::byte> MakeMusic()
{
    std::vector<std::vector<float>> channels{std::vector<float>(3000)};
    for (size_t i = 0; i < channels[0].size(); ++i)
        channels[0][i] = 0.5f * std::sin(float(i) * 0.1f);
    return MakeVorbisFile(channels, 44100);
}
static bool ReadMusic(const std::string& path)
{
    Loader file(path);
    platform::SoundFile music(
        [&](std::span<std::byte> bytes)
        { return file.Read(bytes.data(), std::min(bytes.size(), size_t(file.BytesLeft()))); });
    std::vector<int16_t> samples(4000);
    return music && music.Read(samples) == 3000 * size_t(music.Channels());
}

static RegisterReader bank{{"samples.xwb", MakeBank, ReadBank}};
static RegisterReader music{{"music.ogg", MakeMusic, ReadMusic}};
