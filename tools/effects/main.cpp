// Links: common render
// Paints what no drawing program can: clouds of smoke and the waves of the sea.
//
//     effects SOURCE DATA      makes what SOURCE lists, below DATA
//
// assets/effects/effects.txt explains its words.

#include "Clouds.h"
#include "Waves.h"
#include "common/Save.h"
#include "common/SourceLines.h"
#include "common/TextureWriter.h"

#include <algorithm>
#include <filesystem>
#include <iostream>

namespace fs = std::filesystem;

/// A word that may follow the name, and where its number goes.
template <class Source>
struct Word
{
    const char* name;
    float Source::*member;
};

template <class Source, size_t Count>
static void ReadWords(SourceLines& lines, Source& source, const Word<Source> (&words)[Count])
{
    for (std::string word = lines.Word(); !word.empty(); word = lines.Word())
    {
        if (word == "seed")
        {
            source.seed = uint32_t(lines.Number("the seed"));
            continue;
        }
        const auto found =
            std::find_if(std::begin(words), std::end(words), [&](const auto& w) { return word == w.name; });
        if (found == std::end(words))
            lines.Fail("\"" + word + "\" is not known here");
        source.*found->member = lines.Number(found->name);
    }
}

static void MakeCloud(SourceLines& lines, const fs::path& data)
{
    static constexpr Word<CloudSource> words[] = {
        {"lumps", &CloudSource::lumps}, {"depth", &CloudSource::depth}, {"fine", &CloudSource::fine},
        {"soft", &CloudSource::soft},   {"thick", &CloudSource::thick}, {"drops", &CloudSource::drops}};
    const std::string name = lines.Word();
    CloudSource source;
    ReadWords(lines, source, words);
    Save(data / "misc" / (name + "1.particle"),
         MakeTextureFile(PaintCloud(source, 256), {.type = TEX_RGBA32, .flags = 0}));
}

static void MakeSea(SourceLines& lines, const fs::path& data)
{
    static constexpr Word<WaveSource> words[] = {{"size", &WaveSource::size},
                                                 {"wind", &WaveSource::wind},
                                                 {"heading", &WaveSource::heading},
                                                 {"seconds", &WaveSource::seconds},
                                                 {"shortest", &WaveSource::shortest}};
    WaveSource source;
    ReadWords(lines, source, words);
    const std::vector<std::vector<std::byte>> frames = MakeWaves(source);
    for (size_t i = 0; i < frames.size(); ++i)
        Save(data / "misc/water/bumps" / (std::to_string(i) + ".bum"), frames[i]);
}

/// How much water mirrors, from a look along the surface to one straight down, and what it mirrors.
static void MakeMirror(const fs::path& data)
{
    constexpr int width = 256;
    Image ramp(TEX_RGBA32);
    ramp.Create(width, 4);
    for (int x = 0; x < width; ++x)
    {
        const float facing = (float(x) + 0.5f) / width, share = 0.02f + 0.98f * std::pow(1 - facing, 5.0f);
        const auto level = uint8_t(std::sqrt(share) * 255 + 0.5f); // so that small shares have steps as well
        for (int y = 0; y < 4; ++y)
            ramp.SetPixel(x, y, {level, level, level});
    }
    Save(data / "misc/water/WaterFresnel.tex", MakeTextureFile(ramp, {.type = TEX_RGB24, .flags = 0}));

    // The sky, from high above to the horizon, for seas that mirror nothing else
    constexpr int height = 64;
    Image sky(TEX_RGBA32);
    sky.Create(height, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < height; ++x)
            sky.SetPixel(x, y,
                         {uint8_t(110 + y * 100 / height), uint8_t(156 + y * 66 / height),
                          uint8_t(200 + y * 30 / height)});
    Save(data / "misc/water/WaterReflection.tex", MakeTextureFile(sky, {.type = TEX_RGB24, .flags = 0}));
}

int main(int count, char** words)
{
    if (count != 3)
    {
        std::cerr << "effects SOURCE DATA\n";
        return 2;
    }
    try
    {
        MakeMirror(words[2]);
        SourceLines lines(words[1]);
        while (lines.NextLine())
        {
            const std::string kind = lines.Word();
            if (kind == "cloud")
                MakeCloud(lines, words[2]);
            else if (kind == "sea")
                MakeSea(lines, words[2]);
            else
                lines.Fail("\"" + kind + "\" is not known");
        }
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
