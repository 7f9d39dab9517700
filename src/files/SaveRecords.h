#pragma once
// Saved data: settings, profiles, ghosts, replays. A record is one file with a hash at its end, and for ghosts
// and replays a second one beside it, the recorded stream, at the same path with "_" added.
//
//     file:    i16 version, u32 size, data
//     stream:  i16 version, 32 zero bytes, u32 size, data
//
// What a player has is never at risk. New files are written beside the old ones, flushed to the disk, read
// back, and only then put in their place, both together: whatever happens on the way, the next load finds the
// old record or the new one.

#include "files/Channels.h"

#include <functional>
#include <span>

/// The settings "load/do_load" and "load/do_save". Without them the game leaves saved data alone.
bool IsLoadingEnabled();
bool IsSavingEnabled();

struct SaveRecord
{
    std::string path; ///< "save(noassert)|Player Bob/profile"
    int16_t version = 0;
    std::span<std::byte> data;
    std::span<std::byte> stream = {}; ///< empty when the record has none
    /// Asked when the memory has been filled. A record whose content makes no sense is damaged,
    /// and the memory is cleared.
    std::function<bool()> makesSense = nullptr;
};

/// False when the record was not saved; it can be tried again. True, with nothing done, when saving is off.
bool WriteSaveRecord(const SaveRecord& record);

enum class RecordState
{
    Intact, ///< also when loading is off: memory keeps what it has
    Missing,
    Damaged ///< or it can't be read
};
/// Fills the record's memory from its files. A record that is missing or damaged leaves the memory as it was, with one
/// exception: when only the stream is damaged, or the content makes no sense, the data is cleared, since it describes
/// nothing then. One that came with the game has no hash, and 20 more bytes in the stream's header.
RecordState ReadSaveRecord(const SaveRecord& record, bool shipped = false);

/// Puts a record's files in their places when a crash has prevented that. Only for code that copies, lists or
/// opens them by itself.
void FinishInterruptedSave(const std::string& path);
/// Removes a record's files.
ChannelError RemoveSaveRecord(const std::string& path);
