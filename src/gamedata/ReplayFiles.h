#pragma once
// Replays: whole races that can be watched again. Each has a folder with its name among the saved games. The
// file holds the recorded stream and all that it takes to set the race up again.
//
// While the setting "load/do_load" is off there are no replays.

#include "gamedata/RecordedStream.h"

#include <functional>
#include <string>
#include <string_view>

/// Whether a replay may have this name.
bool IsReplayName(std::string_view name);
bool ReplayExists(const std::string& name);

/// Saves the race that was set up last with its recording, in the place of a replay of that name.
bool SaveReplay(const std::string& name, const RecordedStream& stream);
/// Fills the recorder's stream and sets its race up. A replay that can't be used changes neither; the player
/// is told so before `finished` is called. `stream` must live until then.
void LoadReplay(const std::string& name, RecordedStream& stream, std::function<void(bool loaded)> finished);
bool DeleteReplay(const std::string& name);

// Lists

struct SavedReplay
{
    std::string name;
    uint64_t time = 0; ///< when it was saved, in units of 100 ns since the year 1601
};
struct ReplayPage
{
    std::vector<SavedReplay> replays;
    bool moreBefore = false, moreAfter = false;
};
/// One page of the list, which begins with the oldest replay: those after a replay, or those before it when
/// going backward. Without a replay the first or the last page.
ReplayPage ListReplays(size_t pageSize, bool backward = false, const SavedReplay& from = {});
