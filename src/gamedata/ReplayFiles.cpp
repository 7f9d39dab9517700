#include "gamedata/ReplayFiles.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "gamedata/RaceRules.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/RecordLoading.h"
#include "gamedata/TextIds.h"

#include <algorithm>
#include <memory>

// The file

struct ReplayHeader
{
    StreamHeader stream;
    std::array<PackedBike, maxRaceBikes> bikes;
    uint64_t seed = 0;
    uint32_t cheats = 0; ///< a bit for each
    int32_t weather = 0, track = 0;
    StoredRaceRules rules;
};
static_assert(sizeof(ReplayHeader) == 19200 && offsetof(ReplayHeader, seed) == 19072 &&
              offsetof(ReplayHeader, rules) == 19092);

static bool IsOn(uint32_t cheats, Cheat cheat)
{
    return cheats >> int(cheat) & 1;
}

struct ReplayFile
{
    ReplayHeader header;
    std::vector<std::byte> content = std::vector<std::byte>(replayStreamSize);

    SaveRecord Record(const std::string& path)
    {
        return {path, 5, std::as_writable_bytes(std::span(&header, 1)), content,
                [this] { return MakesSense(); }};
    }
    std::optional<RecordedStream> Stream() { return FindStoredStream(header.stream, content); }

    bool MakesSense()
    {
        const auto isFree = [](const PackedBike& bike) { return bike.type == int(BikeType::Off); };
        const auto isSane = [&](const PackedBike& bike) { return isFree(bike) || IsRidden(bike); };
        return Stream() && IsOpenTrack(header.track) && header.weather >= int(Weather::Sunny) &&
               header.weather <= int(Weather::Rainy) &&
               std::all_of(header.bikes.begin(), header.bikes.end(), isSane) &&
               !std::all_of(header.bikes.begin(), header.bikes.end(), isFree);
    }

    void DescribeRace(bool turbo)
    {
        for (int place = 0; place < maxRaceBikes; ++place)
            if (bikeGameData[place].type != BikeType::Off)
                header.bikes[place] = PackBikeGameData(bikeGameData[place]);
        header.seed = raceSetup.seed;
        header.track = raceSetup.track;
        for (int cheat = 0; cheat < cheatCount; ++cheat)
        {
            const bool isOn = Cheat(cheat) == Cheat::Turbo ? turbo : chosenCheats[Cheat(cheat)];
            header.cheats |= uint32_t(isOn) << cheat;
        }
        header.weather = int(Weather(raceSettings.weather));
        header.rules = GetRaceRules();
    }

    void SetUpRace()
    {
        ApplyRaceSettings();
        SetRaceConditions(Weather(header.weather), header.track, IsOn(header.cheats, Cheat::MirrorTrack),
                          IsOn(header.cheats, Cheat::ReverseTrack));
        RaceRules rules = GetRaceRules();
        static_cast<StoredRaceRules&>(rules) = header.rules;
        SetRaceRules(rules);
        ClearGrid();
        for (int place = 0; place < maxRaceBikes; ++place)
            if (header.bikes[place].type != int(BikeType::Off))
                AddReplayRacer(place, header.bikes[place]);
        raceSetup.seed = header.seed;
        raceSetup.isReplay = true;
    }
};

// Names and folders

bool IsReplayName(std::string_view name)
{
    constexpr size_t longest = 63;
    return IsFileName(name) && name.size() <= longest;
}

static std::string ReplayFolder(const std::string& name)
{
    return "replay(noassert)|Replay " + name;
}

static std::string ReplayPath(const std::string& name)
{
    return ReplayFolder(name) + "/buffer";
}

bool ReplayExists(const std::string& name)
{
    if (!IsLoadingEnabled() || !IsReplayName(name))
        return false;
    FinishInterruptedSave(ReplayPath(name));
    return AnyFileMatches(ReplayPath(name));
}

// Saving, loading and deleting

bool SaveReplay(const std::string& name, const RecordedStream& stream)
{
    if (!IsLoadingEnabled() || !IsReplayName(name))
        return false;
    const auto file = std::make_unique<ReplayFile>();
    file->DescribeRace(stream.turbo);
    if (!StoreStream(stream, file->header.stream, file->content) || !file->MakesSense())
        return false;
    const bool madeFolder = IsSavingEnabled() && CreateDirectory(ReplayFolder(name)) == ChannelError::None;
    const bool saved = WriteSaveRecord(file->Record(ReplayPath(name)));
    if (!saved && madeFolder)
        RemoveDirectory(ReplayFolder(name));
    return saved;
}

void LoadReplay(const std::string& name, RecordedStream& stream, std::function<void(bool loaded)> finished)
{
    if (!IsLoadingEnabled() || !IsReplayName(name))
        return finished(false);
    const auto file = std::make_shared<ReplayFile>();
    const LoadOptions options{.subject = FormatText("%(%s)s", name, LookupText(textReplay)),
                              .keepDamaged = true};
    LoadSaveRecord(file->Record(ReplayPath(name)), options,
                   [=, &stream](LoadResult result)
                   {
                       if (result != LoadResult::Done)
                           return finished(false);
                       CopyStream(*file->Stream(), stream);
                       stream.turbo = IsOn(file->header.cheats, Cheat::Turbo);
                       file->SetUpRace();
                       finished(true);
                   });
}

bool DeleteReplay(const std::string& name)
{
    if (!IsLoadingEnabled() || !IsReplayName(name))
        return false;
    RemoveSaveRecord(ReplayPath(name));
    return RemoveDirectory(ReplayFolder(name)) == ChannelError::None;
}

// Lists

ReplayPage ListReplays(size_t pageSize, bool backward, const SavedReplay& from)
{
    std::vector<SavedReplay> all;
    FileFinder folders("replay(noassert)|Replay *", true);
    FindInfo folder;
    while (IsLoadingEnabled() && folders.NextMatch(&folder))
        if (const std::string name = folder.name.substr(std::strlen("Replay ")); IsReplayName(name))
            all.push_back({name, folder.lastWriteTime});
    const auto isOlder = [](const SavedReplay& a, const SavedReplay& b)
    { return a.time != b.time ? a.time < b.time : a.name < b.name; };
    std::sort(all.begin(), all.end(), isOlder);

    auto first = std::upper_bound(all.begin(), all.end(), from, isOlder), last = all.end();
    if (backward)
    {
        last = from.time == 0 ? all.end() : std::lower_bound(all.begin(), all.end(), from, isOlder);
        first = last - std::min<ptrdiff_t>(last - all.begin(), ptrdiff_t(pageSize));
    }
    else
        last = first + std::min<ptrdiff_t>(all.end() - first, ptrdiff_t(pageSize));
    return {{first, last}, first != all.begin(), last != all.end()};
}
