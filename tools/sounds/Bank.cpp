#include "Bank.h"

#include "EngineFiles.h"
#include "common/Parallel.h"

#include "common/Save.h"
#include "common/WaveBankWriter.h"

#include <algorithm>
#include <array>
#include <fstream>

namespace fs = std::filesystem;

/// In the order of their numbers, by which the game asks for them.
static constexpr std::array sampleNames = {
    // engines, from 0
    "ENGINE_00", "ENGINE_01", "ENGINE_02", "ENGINE_03", "ENGINE_04", "ENGINE_05", "ENGINE_06", "ENGINE_07",
    "ENGINE_08", "ENGINE_09", "ENGINE_10", "ENGINE_11", "ENGINE_12", "ENGINE_13",
    // from 14
    "RUMBLE_GRAVEL", "RUMBLE_TARMAC01", "RUMBLE_TARMAC02", "SCRAPE_CONCRETE", "THUNDER1", "THUNDER2",
    "THUNDER3", "CROWD_TANNOY",
    // from 22
    "MENU_BIG", "MENU_SMALL", "MENU_TRANSITION", "GUI_HORIZONTAL_SCROLL", "GUI_VERTICAL_SCROLL",
    "GUI_PRIMARY_NAVIGATION_SELECT", "GUI_SECONDARY_NAVIGATION_SELECT", "GUI_FULL_SCREEN_TRANSITION",
    "GUI_ACCEPT_SETTINGS", "GUI_DECLINE_SETTINGS",
    // from 32
    "STARTGRID1", "STARTGRID2", "BACKFIRE01", "BACKFIRE02", "BRRING_ACCEL", "BRRING_DECEL", "BRRING_FLAT",
    "BRRING_REVS", "BRRING_BEEP",
    // from 41
    "CROWD_BACKGROUND", "CROWD_CHEER", "CROWD_HORN_01", "CROWD_HORN_02", "CROWD_HORN_03", "CROWD_GASP",
    "HELICOPTER", "RAIN", "WIND_NOISE",
    // from 50
    "RUMBLE_KERB", "RUMBLE_GRASS", "RUMBLE_WET_TARMAC01", "RUMBLE_WET_TARMAC02", "SKID_TARMAC", "SKID_GRAVEL",
    "SKID_GRASS",
    // from 57
    "TIME_BEEP", "TIME_PASS", "TIME_FAIL", "ARCADE_CLICK", "ARCADE_GAIN", "ARCADE_LOSE", "ARCADE_PING",
    "ARCADE_ZAP",
    // from 65
    "IMPACT_METAL_SMALL", "IMPACT_METAL_MEDIUM", "IMPACT_METAL_LARGE", "IMPACT_WOOD_SMALL",
    "IMPACT_WOOD_MEDIUM", "IMPACT_WOOD_LARGE", "IMPACT_CONCRETE_SMALL", "IMPACT_CONCRETE_MEDIUM",
    "IMPACT_CONCRETE_LARGE", "IMPACT_GRAVEL_SMALL", "IMPACT_GRAVEL_MEDIUM", "IMPACT_GRAVEL_LARGE",
    // from 77
    "SCRAPE_GRASS", "SCRAPE_GRAVEL", "ROADCONE", "BARREL", "ABOARD", "CMARKER",
    // from 83
    "SPEED_MENU_TRANSITION", "SPEED_BANG", "SPEED_BIGBANG", "SPEED_PING", "SPEED_ZAP"};
static_assert(sampleNames.size() == 88);
constexpr size_t poolSize = 0xC00000; ///< bytes that the game has for all samples

/// Takes away what no ear hears and no loudspeaker follows: struck things begin with a push to one side.
static void CentreWave(Wave& wave, float rate)
{
    Smoother slow;
    slow.Tune(15, rate);
    for (float& value : wave)
        value -= slow.Step(value);
}

static BankSample Store(std::span<Wave> channels, uint32_t rate, bool loops)
{
    BankSample sample{{}, uint32_t(channels.size()), rate};
    if (!loops)
        for (Wave& wave : channels)
        {
            CentreWave(wave, float(rate));
            FadeEnds(wave, float(rate), 0, 0.008f);
        }
    for (size_t i = 0; i < channels[0].size(); ++i)
        for (const Wave& wave : channels)
            sample.values.push_back(int16_t(std::lround(std::clamp(wave[i], -1.0f, 1.0f) * 32767)));
    return sample;
}

/// Each side of a stereo sound is played with random numbers of its own.
static BankSample PlayForBank(const SoundText& sound, const SoundBook& book, const EngineBook& engines)
{
    std::vector<Wave> channels;
    for (int side = 0; side < (sound.stereo ? 2 : 1); ++side)
    {
        Take take{.book = book,
                  .chance = Chance(SeedOf(sound.name) + uint64_t(side)),
                  .rate = sound.rate,
                  .loops = sound.loops,
                  .engines = &engines};
        channels.push_back(Play(sound, take));
    }
    return Store(channels, uint32_t(sound.rate), sound.loops);
}

static void SaveSettings(const std::vector<EngineFile>& engines, const fs::path& commonSettings,
                         const fs::path& target)
{
    std::vector<std::string> common;
    std::ifstream file(commonSettings);
    for (std::string line; std::getline(file, line);)
        if (line = WithoutComment(line); !line.empty())
            common.push_back(line);
    for (const EngineFile& engine : engines)
        for (const EngineInGame& game : engine.games)
        {
            const std::string settings = SettingsOf(engine, game, common);
            Save(target / (game.path + ".engine"), std::as_bytes(std::span(settings)));
        }
}

void MakeBank(const fs::path& sounds, const fs::path& target)
{
    const SoundBook book = ReadAllSounds(sounds);
    EngineBook designs;
    std::vector<EngineFile> engines;
    for (const fs::path& file : FilesIn(sounds / "engines", ".engine"))
    {
        engines.push_back(ReadEngine(file));
        designs[file.stem()] = engines.back().design;
    }
    std::map<std::string, std::pair<const EngineDesign*, const EngineLoop*>> recordings;
    for (const EngineFile& engine : engines)
        for (const EngineLoop& loop : engine.loops)
            recordings[loop.sample] = {&engine.design, &loop};

    std::array<BankSample, sampleNames.size()> samples;
    ForAll(samples.size(),
           [&](size_t number)
           {
               const std::string name = sampleNames[number];
               if (const auto recording = recordings.find(name); recording != recordings.end())
               {
                   const auto& [design, loop] = recording->second;
                   Wave wave = Record(*design, *loop);
                   samples[number] = Store({&wave, 1}, RateOf(*loop), true);
               }
               else if (const auto sound = book.find(name); sound != book.end())
                   samples[number] = PlayForBank(sound->second, book, designs);
               else
                   throw std::runtime_error("nothing in assets/ makes the sound " + name);
           });

    const std::vector<std::byte> bank = MakeWaveBank(samples);
    if (bank.size() > poolSize)
        throw std::runtime_error("the sounds take " + std::to_string(bank.size()) +
                                 " bytes, and the game has room for " + std::to_string(poolSize));
    Save(target / "sounds/samples_tarvex.xwb", bank);
    SaveSettings(engines, sounds / "engines/settings.txt", target);
}
