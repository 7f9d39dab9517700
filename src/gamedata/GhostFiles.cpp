#include "gamedata/GhostFiles.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "gamedata/RecordLoading.h"
#include "gamedata/TextIds.h"
#include "gamedata/Tracks.h"

#include <memory>

std::string chosenGhost;
BoolTweakVariable recordLessonGhosts{"tutorial/ghost/record", false};

/// A ghost's two files in memory. A new one, and one that is all zero, is empty.
struct GhostFile
{
    GhostHeader header;
    std::vector<std::byte> content = std::vector<std::byte>(ghostStreamSize);

    SaveRecord Record(const std::string& path)
    {
        return {path, 5, std::as_writable_bytes(std::span(&header, 1)), content,
                [this] { return MakesSense(); }};
    }
    std::optional<RecordedStream> Stream() { return FindStoredStream(header.stream, content); }
    bool IsEmpty() const { return header.stream.holdsStream == 0; }
    bool MakesSense() { return IsEmpty() || (Stream() && IsRidden(header.bike)); }
};

// A player's ghosts

static std::string SlotPath(const std::string& playerFolder, int track)
{
    return playerFolder + "/ghost" + std::to_string(track);
}

/// Whether a ghost can be kept there at all.
static bool IsSlot(const std::string& playerFolder, int track)
{
    return IsLoadingEnabled() && IsSavingEnabled() && !playerFolder.empty() && IsTrack(track);
}

static bool IsSlotUsed(const std::string& playerFolder, int track)
{
    const std::string path = SlotPath(playerFolder, track);
    FinishInterruptedSave(path);
    return AnyFileMatches(path);
}

/// Reads a ghost without a word to the player; none when its file is missing or damaged.
static std::optional<GhostFile> ReadGhost(const std::string& path, bool shipped = false)
{
    std::optional<GhostFile> file(std::in_place);
    if (ReadSaveRecord(file->Record(path), shipped) != RecordState::Intact)
        file.reset();
    return file;
}

GhostSlot LoadGhostSlot(const std::string& playerFolder, int track)
{
    if (!IsSlot(playerFolder, track) || !IsSlotUsed(playerFolder, track))
        return GhostSlot::Empty;
    const std::optional<GhostFile> file = ReadGhost(SlotPath(playerFolder, track));
    return !file ? GhostSlot::Damaged : file->IsEmpty() ? GhostSlot::Empty : GhostSlot::Ready;
}

bool SaveGhostSlot(const std::string& playerFolder, int track, const RecordedStream& lap,
                   const PackedBike& bike)
{
    GhostFile file;
    file.header.bike = bike;
    if (lap.first && !StoreStream(lap, file.header.stream, file.content))
        return false;
    return IsSlot(playerFolder, track) && file.MakesSense() &&
           WriteSaveRecord(file.Record(SlotPath(playerFolder, track)));
}

bool CopyGhostSlot(const std::string& fromFolder, const std::string& toFolder, int track)
{
    if (!IsSlot(fromFolder, track) || !IsSlot(toFolder, track))
        return false;
    std::optional<GhostFile> file = ReadGhost(SlotPath(fromFolder, track));
    return file && WriteSaveRecord(file->Record(SlotPath(toFolder, track)));
}

// Before a race

static std::string GhostTitle(int track)
{
    return FormatText("%(%s)s", tracks[track].name, LookupText(textGhost));
}

/// A chosen ghost has a folder of its own, which can go when the ghost is damaged.
static void OfferToRemoveChosenGhost(const std::string& folder, int track, std::function<void()> finished)
{
    if (!AskPlayerHook)
        return finished();
    AskPlayerHook(FormatText("%(%s)s", GhostTitle(track), LookupText(textRemoveGhost)),
                  {LookupText(textYes), LookupText(textNo)},
                  [=](int button)
                  {
                      if (button == 0)
                      {
                          RemoveDirectoryTree(folder);
                          chosenGhost.clear();
                      }
                      finished();
                  });
}

using GhostLoaded = std::function<void(const PackedBike* bike)>;

/// The ghost that `chosenGhost` names.
static void LoadChosenGhost(int track, RecordedStream& stream, const GhostLoaded& finished)
{
    const std::string folder = FormatText("ghost(noassert)|ghosts/track_%d/%s", track, chosenGhost);
    std::optional<GhostFile> file = ReadGhost(folder + "/ghost", true);
    if (!file)
        return OfferToRemoveChosenGhost(folder, track, [=] { finished(nullptr); });
    const auto loaded = file->Stream();
    if (loaded)
        CopyStream(*loaded, stream);
    finished(loaded ? &file->header.bike : nullptr);
}

void LoadBuiltInGhost(GhostSource source, const std::string& playerFolder, int track, RecordedStream& stream,
                      GhostLoaded finished)
{
    stream = {.buffer = stream.buffer};
    if (!IsSlot(playerFolder, track) || chosenCheats.SpoilLapTimes())
        return finished(nullptr);

    const bool lesson = source == GhostSource::Lesson;
    if (!lesson && IsFileName(chosenGhost))
        return LoadChosenGhost(track, stream, finished);
    if (!lesson && !IsSlotUsed(playerFolder, track))
        return finished(nullptr);

    const std::string path = lesson ? FormatText("tracks/%s/tutorial/ghosts", tracks[track].filename)
                                    : SlotPath(playerFolder, track);
    const auto file = std::make_shared<GhostFile>();
    LoadSaveRecord(
        file->Record(path),
        {.subject = GhostTitle(track), .shipped = lesson, .keepDamaged = lesson, .askBeforeCreating = true},
        [=, &stream](LoadResult /*result*/)
        {
            const auto loaded = file->Stream();
            if (loaded)
                CopyStream(*loaded, stream);
            finished(loaded ? &file->header.bike : nullptr);
        });
}

// After it

/// A better lap stays in its slot, and so does one that can't be read, until the player deletes it.
static bool MayReplaceSlot(const std::string& playerFolder, int track, const RecordedStream& lap)
{
    if (!IsSlotUsed(playerFolder, track))
        return true;
    std::optional<GhostFile> held = ReadGhost(SlotPath(playerFolder, track));
    return held && (held->IsEmpty() || IsBetterLap(lap, *held->Stream()));
}

bool SaveGhost(const std::string& playerFolder, int track, const RecordedStream& stream,
               const BikeGameData& bike)
{
    std::string path;
    if (recordLessonGhosts && IsLoadingEnabled() && IsSavingEnabled() && IsTrack(track))
    {
        for (const char* folder : {"ghost(noassert)|Tarvex3", "ghost(noassert)|Tarvex3/Ghosts"})
            CreateDirectory(folder);
        path = FormatText("ghost(noassert)|Tarvex3/Ghosts/%s_ghosts", tracks[track].filename);
    }
    else if (IsSlot(playerFolder, track) && !initCheats.SpoilLapTimes() &&
             MayReplaceSlot(playerFolder, track, stream))
        path = SlotPath(playerFolder, track);

    GhostFile file;
    file.header.bike = PackBikeGameData(bike);
    return !path.empty() && StoreStream(stream, file.header.stream, file.content) && file.MakesSense() &&
           WriteSaveRecord(file.Record(path));
}
