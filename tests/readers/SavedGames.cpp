// Profiles and settings. A hash guards their files, but whoever changes one can make a new hash: here it is left
// out, so that every change reaches the game.

#include "Readers.h"
#include "core/SettingsLines.h"
#include "gamedata/Database.h"
#include "gamedata/UseRecords.h"

template <class Record>
static std::vector<std::byte> MakeFile(int16_t version, const Record& record)
{
    const uint32_t size = sizeof record;
    std::vector<std::byte> file(6 + size);
    std::memcpy(&file[0], &version, sizeof version);
    std::memcpy(&file[2], &size, sizeof size);
    std::memcpy(&file[6], &record, size);
    return file;
}

template <class Record>
static bool ReadFile(const std::string& path, int16_t version, Record& record)
{
    [[maybe_unused]] static const bool loaded = (LoadDatabase(), true);
    LogSink = [](const char*) {};
    ExecuteConfigLine("load/do_load = true");
    const RecordState state =
        ReadSaveRecord({path, version, std::as_writable_bytes(std::span(&record, 1))}, true);
    ExecuteConfigLine("load/do_load = false");
    if (state != RecordState::Intact)
        return false;
    record.Check();
    return true;
}

static std::vector<std::byte> MakeProfile()
{
    const auto record = std::make_unique<ProfileRecord>();
    CareerArea& career = record->career;
    career.fresh = 0;
    career.riderMade = 1;
    career.Current().garage[0].livery = 1;
    career.Current().garageSlot = 0;
    for (auto& row : career.Current().ratings.rows)
        row.kind = ResultRow::Player;
    return MakeFile(PlayerProfile::fileVersion, *record);
}

static RegisterReader profile{{"profile", MakeProfile,
                               [](const std::string& path)
                               {
                                   PlayerProfile& player = GetPlayerProfile(0);
                                   player.Reset();
                                   const bool read =
                                       ReadFile(path, PlayerProfile::fileVersion, player.record);
                                   if (read)
                                       UseProfile(player);
                                   player.Reset();
                                   return read;
                               }}};

static RegisterReader settingsFile{{"settings",
                                    [] { return MakeFile(22, *std::make_unique<SettingsRecord>()); },
                                    [](const std::string& path)
                                    {
                                        const bool read = ReadFile(path, 22, settings);
                                        if (read)
                                            UseSettings();
                                        return read;
                                    }}};
