#include "sound/Samples.h"

#include "core/Log.h"
#include "core/TweakVariables.h"
#include "files/Channels.h"

#include <algorithm>
#include <array>
#include <utility>

struct SampleRow
{
    const char* name; ///< with its group, as settings know it
    SampleKind kind;
    bool loops;
};

using enum SampleKind;
static constexpr SampleRow rows[] = {
    {"bikes/engine/ENGINE_00", Bike, true},
    {"bikes/engine/ENGINE_01", Bike, true},
    {"bikes/engine/ENGINE_02", Bike, true},
    {"bikes/engine/ENGINE_03", Bike, true},
    {"bikes/engine/ENGINE_04", Bike, true},
    {"bikes/engine/ENGINE_05", Bike, true},
    {"bikes/engine/ENGINE_06", Bike, true},
    {"bikes/engine/ENGINE_07", Bike, true},
    {"bikes/engine/ENGINE_08", Bike, true},
    {"bikes/engine/ENGINE_09", Bike, true},
    {"bikes/engine/ENGINE_10", Bike, true},
    {"bikes/engine/ENGINE_11", Bike, true},
    {"bikes/engine/ENGINE_12", Bike, true},
    {"bikes/engine/ENGINE_13", Bike, true},
    {"bikes/rumbles/RUMBLE_GRAVEL", Bike, true},
    {"bikes/rumbles/RUMBLE_TARMAC01", Bike, true},
    {"bikes/rumbles/RUMBLE_TARMAC02", Bike, true},
    {"bikes/scrapes/SCRAPE_CONCRETE", Bike, true},
    {"environment/THUNDER1", Place, false},
    {"environment/THUNDER2", Place, false},
    {"environment/THUNDER3", Place, false},
    {"environment/CROWD_TANNOY", Place, true},
    {"ui/MENU_BIG", Menu, false},
    {"ui/MENU_SMALL", Menu, false},
    {"ui/MENU_TRANSITION", Menu, false},
    {"ui/GUI_HORIZONTAL_SCROLL", Menu, false},
    {"ui/GUI_VERTICAL_SCROLL", Menu, false},
    {"ui/GUI_PRIMARY_NAVIGATION_SELECT", Menu, false},
    {"ui/GUI_SECONDARY_NAVIGATION_SELECT", Menu, false},
    {"ui/GUI_FULL_SCREEN_TRANSITION", Menu, false},
    {"ui/GUI_ACCEPT_SETTINGS", Menu, false},
    {"ui/GUI_DECLINE_SETTINGS", Menu, false},
    {"environment/STARTGRID1", Place, true},
    {"environment/STARTGRID2", Place, false},
    {"bikes/engine/BACKFIRE01", Bike, false},
    {"bikes/engine/BACKFIRE02", Bike, false},
    {"bikes/bring/BRRING_ACCEL", Bike, false},
    {"bikes/bring/BRRING_DECEL", Bike, false},
    {"bikes/bring/BRRING_FLAT", Bike, true},
    {"bikes/bring/BRRING_REVS", Place, true},
    {"bikes/bring/BRRING_BEEP", Bike, false},
    {"environment/CROWD_BACKGROUND", Place, true},
    {"environment/CROWD_CHEER", Place, true},
    {"environment/CROWD_HORN_01", Place, false},
    {"environment/CROWD_HORN_02", Place, false},
    {"environment/CROWD_HORN_03", Place, false},
    {"environment/CROWD_GASP", Place, false},
    {"environment/HELICOPTER", Place, true},
    {"environment/RAIN", Place, true},
    {"bikes/wind/WIND_NOISE", Bike, true},
    {"bikes/rumbles/RUMBLE_KERB", Bike, true},
    {"bikes/rumbles/RUMBLE_GRASS", Bike, true},
    {"bikes/rumbles/RUMBLE_WET_TARMAC01", Bike, true},
    {"bikes/rumbles/RUMBLE_WET_TARMAC02", Bike, true},
    {"bikes/skids/SKID_TARMAC", Bike, true},
    {"bikes/skids/SKID_GRAVEL", Bike, true},
    {"bikes/skids/SKID_GRASS", Bike, true},
    {"ui/TIME_BEEP", Menu, false},
    {"ui/TIME_PASS", Menu, false},
    {"ui/TIME_FAIL", Menu, false},
    {"ui/ARCADE_CLICK", Menu, false},
    {"ui/ARCADE_GAIN", Menu, false},
    {"ui/ARCADE_LOSE", Menu, false},
    {"ui/ARCADE_PING", Menu, false},
    {"ui/ARCADE_ZAP", Menu, false},
    {"bikes/impacts/IMPACT_METAL_SMALL", Bike, false},
    {"bikes/impacts/IMPACT_METAL_MEDIUM", Bike, false},
    {"bikes/impacts/IMPACT_METAL_LARGE", Bike, false},
    {"bikes/impacts/IMPACT_WOOD_SMALL", Bike, false},
    {"bikes/impacts/IMPACT_WOOD_MEDIUM", Bike, false},
    {"bikes/impacts/IMPACT_WOOD_LARGE", Bike, false},
    {"bikes/impacts/IMPACT_CONCRETE_SMALL", Bike, false},
    {"bikes/impacts/IMPACT_CONCRETE_MEDIUM", Bike, false},
    {"bikes/impacts/IMPACT_CONCRETE_LARGE", Bike, false},
    {"bikes/impacts/IMPACT_GRAVEL_SMALL", Bike, false},
    {"bikes/impacts/IMPACT_GRAVEL_MEDIUM", Bike, false},
    {"bikes/impacts/IMPACT_GRAVEL_LARGE", Bike, false},
    {"bikes/scrapes/SCRAPE_GRASS", Bike, true},
    {"bikes/scrapes/SCRAPE_GRAVEL", Bike, true},
    {"bikes/impacts/ROADCONE", Bike, false},
    {"bikes/impacts/BARREL", Bike, false},
    {"bikes/impacts/ABOARD", Bike, false},
    {"bikes/impacts/CMARKER", Bike, false},
    {"ui/SPEED_MENU_TRANSITION", Menu, false},
    {"speed/SPEED_BANG", Menu, false},
    {"speed/SPEED_BIGBANG", Menu, false},
    {"speed/SPEED_PING", Menu, false},
    {"speed/SPEED_ZAP", Menu, false},
};
static_assert(std::size(rows) == sampleCount);

template <size_t... I>
static std::array<FloatTweakVariable, sampleCount> MakeVolumes(std::index_sequence<I...>)
{
    return {FloatTweakVariable{TweakKey("sound/vol", rows[I].name), 1.0f, 0.0f, 1.0f}...};
}
static std::array<FloatTweakVariable, sampleCount> volumes =
    MakeVolumes(std::make_index_sequence<sampleCount>());

static std::vector<std::byte> bank;
static std::array<SampleData, sampleCount> samples;

SampleKind KindOf(Sample sample)
{
    return rows[int(sample)].kind;
}

bool Loops(Sample sample)
{
    return rows[int(sample)].loops;
}

float VolumeOf(Sample sample)
{
    return volumes[size_t(sample)];
}

const SampleData& DataOf(Sample sample)
{
    return samples[size_t(sample)];
}

/// How the file describes each of them.
struct BankEntry
{
    uint32_t format;         ///< bits 1 to 3: channels; bits 4 to 30: frames a second
    uint32_t offset, length; ///< bytes, from the end of the last entry
    uint32_t spare[2];
};

static SampleData ReadSample(const BankEntry& entry, std::span<const std::byte> pool)
{
    const uint32_t channels = entry.format >> 1 & 7, rate = entry.format >> 4 & 0x7FFFFFF;
    const uint32_t frameSize = channels * sizeof(int16_t);
    if (channels < 1 || channels > 2 || rate == 0 || entry.offset % sizeof(int16_t) != 0 ||
        entry.offset > pool.size() || entry.length > pool.size() - entry.offset)
        return {};
    const auto* const first = reinterpret_cast<const int16_t*>(pool.data() + entry.offset);
    return {{first, entry.length / frameSize * channels}, int(rate), channels == 2};
}

void LoadWaveBank(std::string_view path)
{
    constexpr size_t headerSize = 80, countAt = 12;
    samples = {};
    bank = ReadWholeFile(path);
    uint32_t count = 0;
    if (bank.size() >= headerSize)
        std::memcpy(&count, bank.data() + countAt, sizeof count);
    const size_t poolAt = headerSize + count * sizeof(BankEntry);
    int missing = sampleCount;
    for (size_t i = 0; i < std::min(count, uint32_t(sampleCount)) && poolAt <= bank.size(); ++i)
    {
        BankEntry entry;
        std::memcpy(&entry, bank.data() + headerSize + i * sizeof entry, sizeof entry);
        samples[i] = ReadSample(entry, std::span(bank).subspan(poolAt));
        missing -= !samples[i].values.empty();
    }
    if (missing > 0)
        LogPrintf("The wave bank lacks %d of %d samples: they are silent\n", missing, sampleCount);
}
