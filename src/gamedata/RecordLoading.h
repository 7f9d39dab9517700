#pragma once
// Saved data is loaded with the player's help: a record that is there but can't be read is replaced only when the
// player says so.

#include "files/SaveRecords.h"

/// The numbers are those of a screen's result.
enum class LoadResult : int
{
    Done = 0,     ///< read, or newly made from what was in memory; also when loading is off
    Unusable = 1, ///< memory keeps what it had
    Declined = 2, ///< the player wants the damaged record kept
};

struct LoadOptions
{
    std::string subject = {};       ///< tells the player what is being loaded, such as "Profile "Bob""
    bool shipped = false;           ///< came with the game (ReadSaveRecord)
    bool keepDamaged = false;       ///< never offers to replace the record: it is Unusable
    bool askBeforeCreating = false; ///< a missing record is not made without asking
    /// Asked when the player answers, perhaps much later: the memory may belong to something else by then.
    std::function<bool()> isStillWanted = {};
};

/// Fills the record's memory from its files. `finished` is called once, perhaps after the player has answered.
void LoadSaveRecord(const SaveRecord& record, const LoadOptions& options,
                    std::function<void(LoadResult)> finished);

/// What the player should know about a save that has just failed.
const char* LookupSaveAdvice();

/// Shows a message and buttons (none: the usual one) and calls back with the number of the button. Filled by
/// src/app/. Without it every answer is the last button, which changes nothing.
extern void (*AskPlayerHook)(const std::string& message, const std::vector<std::string>& buttons,
                             std::function<void(int button)> answered);
