#pragma once
// Saved data: settings, profiles, ghosts, replays. A record is one file with a hash behind it, and for ghosts
// and replays a second one beside it, the recorded stream, at the same path with "_" behind.
//
//     file:    i16 version, u32 size, data
//     stream:  i16 version, 32 zero bytes, u32 size, data
//
// What a player has is never at risk. New files are written beside the old ones, brought to the disk, read
// back, and only then put in their place, both together: whatever happens on the way, the next load finds the
// old record or the new one. A record that is there but can't be read is replaced only
// when the player says so.

#include "files/Channels.h"

#include <functional>
#include <span>

/// The settings "load/do_load" and "load/do_save". Without them the game leaves saved data alone.
bool LoadingIsOn();
bool SavingIsOn();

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

/// The numbers are those of a screen's result.
enum class LoadResult : int
{
    Done = 0,     ///< read, or made anew out of what was in memory; also when loading is off
    Unusable = 1, ///< memory keeps what it had
    Declined = 2, ///< the player wants the damaged record kept
};

struct LoadOptions
{
    // Two words for the player about what is being loaded, such as "Profile" and its name.
    std::string subject, name;

    bool shipped = false;     ///< came with the game: has no hash, and 20 more bytes in the stream's header
    bool keepDamaged = false; ///< never offers to replace the record: it is Unusable
    bool silent = false;      ///< does not even say so
    bool askBeforeMaking = false; ///< a missing record is not made anew without a question
    /// Asked when the player answers, perhaps much later: the memory may belong to something else by then.
    std::function<bool()> isStillWanted = {};
};

/// Fills the record's memory from its files. `finished` is called once, perhaps after the player has
/// answered; it may be null. When only the stream is unusable, the data is cleared:
/// it describes nothing then.
void LoadSaveRecord(const SaveRecord& record, const LoadOptions& options,
                    std::function<void(LoadResult)> finished);

/// Brings a record's files to their places when a crash came between. Only for code that copies, lists or
/// opens them by itself.
void FinishInterruptedSave(const std::string& path);
/// Removes a record's files.
ChannelError RemoveSaveRecord(const std::string& path);

/// Shows a message and buttons (none: the usual one) and calls back with the number of the button. Filled by
/// src/ui/. Without it every answer is the last button, which changes nothing.
extern void (*AskPlayerHook)(const std::string& message, const std::vector<std::string>& buttons,
                             std::function<void(int button)> answered);
