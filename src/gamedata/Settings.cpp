#include "gamedata/Settings.h"

#include "core/Random.h"
#include "core/Scripts.h"
#include "gamedata/KeptRecord.h"
#include "gamedata/LapTimes.h"
#include "gamedata/StoredValues.h"
#include "gamedata/TextIds.h"

#include <algorithm>
#include <cstddef>
#include <memory>

static_assert(offsetof(SettingsRecord, splitSideBySide) == 6272 &&
              offsetof(SettingsRecord, effectsVolume) == 6280 &&
              offsetof(SettingsRecord, musicMode) == 6296 && offsetof(SettingsRecord, soundtrack) == 6304 &&
              offsetof(SettingsRecord, bestLaps) == 6560 && offsetof(SettingsRecord, recentNames) == 88400);

SettingsRecord settings;
static const SaveRecord record{"settings(noassert)|settings", 22,
                               std::as_writable_bytes(std::span(&settings, 1))};
static KeptRecord file{record.version, record.data};
static bool loaded = false;

// Best laps

static void Sort(std::array<BestLap, SettingsRecord::bestLapCount>& laps)
{
    constexpr int slowest = 42 * 60 * 60;
    const auto key = [](const BestLap& lap) { return lap.time < 1 ? slowest : lap.time; };
    std::stable_sort(laps.begin(), laps.end(),
                     [&](const BestLap& a, const BestLap& b) { return key(a) < key(b); });
}

void SettingsRecord::SortBestLaps()
{
    for (auto& laps : bestLaps)
        Sort(laps);
}

void SettingsRecord::OfferBestLap(const char* name, int track, int time)
{
    auto& laps = bestLaps[track];
    const auto own = std::find_if(laps.begin(), laps.end(),
                                  [&](const BestLap& lap) { return std::strcmp(lap.name, name) == 0; });
    if (own == laps.end())
    {
        laps.back() = {};
        CopyText(laps.back().name, name);
        laps.back().time = time;
    }
    else if (time > 0 && (own->time < 1 || time < own->time)) // guests start afresh each time
        own->time = time;
    Sort(laps);
}

void SettingsRecord::ForgetBestLaps(const char* name)
{
    for (auto& laps : bestLaps)
        for (BestLap& lap : laps)
            if (std::strcmp(lap.name, name) == 0)
                lap = {};
    SortBestLaps();
}

/// The laps that a track's script lists. Each gets the same few hundredths more on every machine.
static void ReadDefaultBestLaps(const Scripting::LuaObject& track,
                                std::array<BestLap, SettingsRecord::bestLapCount>& laps)
{
    constexpr int maxLaps = 7;
    const Scripting::LuaObject list = track.GetField("default_best_lap_times");
    for (int i = 0; i < maxLaps; ++i)
    {
        const Scripting::LuaObject lap = list.GetField(i + 1);
        const LapTime time = ParseLapTime(lap.GetField("laptime").GetString());
        if (!time.complete || time.seconds >= 60 || time.fraction >= 100)
            continue;
        uint64_t state = time.seconds ^ time.fraction;
        const uint32_t extra = uint32_t(NextRandom(state) % 100);
        CopyText(laps[i].name, lap.GetField("name").GetString());
        laps[i].time =
            MillisecondsToTicks(((time.minutes * 60 + time.seconds) * 100 + time.fraction) * 10 + extra);
    }
}

// Recent names

void SettingsRecord::MoveProfileNameToFront(const char* name)
{
    const auto isName = [&](const char(&recent)[120]) { return std::strcmp(recent, name) == 0; };
    const auto first = std::begin(recentNames);
    auto last = std::find_if(first, std::end(recentNames), isName);
    if (last == std::end(recentNames))
        --last; // the oldest name drops off
    std::memmove(first + 1, first, size_t(last - first) * sizeof *first);
    std::memset(*first, 0, sizeof *first);
    CopyText(*first, name);
}

int SettingsRecord::CompareProfileNames(const char* a, const char* b) const
{
    const int byText = std::strcmp(a, b);
    if (byText == 0)
        return 0;
    for (const auto& recent : recentNames)
    {
        if (!*recent)
            break;
        if (std::strcmp(recent, a) == 0)
            return -1;
        if (std::strcmp(recent, b) == 0)
            return 1;
    }
    return byText;
}

// The file

void SettingsRecord::Check()
{
    const auto standard = std::make_unique<const SettingsRecord>();
    for (SessionOptions& preset : presets)
        preset.Check();
    NormaliseSwitch(splitSideBySide);
    for (int32_t SettingsRecord::*volume : {&SettingsRecord::effectsVolume, &SettingsRecord::musicVolume,
                                            &SettingsRecord::raceMusicVolume, &SettingsRecord::speechVolume})
        KeepInRange(this->*volume, 0, 10, (*standard).*volume);
    KeepInRange(musicMode, GameMusic, OwnSoundtrack, GameMusic);
    KeepInRange(shuffleMode, 0, 2, 0);
    TerminateText(soundtrack);
    for (auto& laps : bestLaps)
        for (BestLap& lap : laps)
            TerminateText(lap.name);
    for (auto& name : recentNames)
        TerminateText(name);
}

static void InitSessionPresets()
{
    for (int i = 0; i < builtInPresetCount; ++i)
        settings.presets[i] = MakeBuiltInPreset(i);
    sessionOptions = settings.presets[0];
}

void InitSettings(ScriptState& script)
{
    // The title page comes back now and then. What is not on the disk yet must survive that.
    if (!SaveSettingsIfChanged())
        return;
    file.Release();
    loaded = false;
    settings = {};
    // The title and its race are as loud as the player wants. Questions about the file wait for the menus.
    ReadSaveRecord(record);
    settings.Check();
    settings.bestLaps = {};
    InitSessionPresets();
    const Scripting::LuaObject all = script.GetKey("tracks");
    for (const TrackData& track : tracks)
        if (track.key.IsSet())
            ReadDefaultBestLaps(all.GetField(track.key.Text()), settings.bestLaps[track.index]);
    settings.SortBestLaps();
}

void LoadSettingsFile(std::function<void()> finished)
{
    if (loaded)
        return finished();
    file.Load(record.path, {.subject = LookupText(textSettings)},
              [finished = std::move(finished)](bool)
              {
                  loaded = true;
                  settings.Check();
                  InitSessionPresets();
                  settings.SortBestLaps();
                  file.MarkAsSaved();
                  finished();
              });
}

bool SaveSettingsIfChanged()
{
    return file.SaveIfChanged();
}

// Presets in menus

int chosenSessionPreset = 0;

std::vector<std::string> BuildSessionPresetList(bool withCustom)
{
    std::vector<std::string> names;
    for (const SessionOptions& preset : settings.presets)
    {
        if (!preset.isPreset)
            break;
        names.emplace_back(preset.name);
    }
    if (withCustom && names.size() < settings.presets.size())
        names.emplace_back(LookupText(textCustomSession));
    chosenSessionPreset = std::clamp(chosenSessionPreset, 0, std::max(0, int(names.size()) - 1));
    return names;
}
