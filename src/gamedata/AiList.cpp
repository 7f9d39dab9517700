#include "gamedata/AiList.h"

#include "files/DataFiles.h"
#include "gamedata/LapTimes.h"
#include "gamedata/Riders.h"
#include "gamedata/Tracks.h"

#include <algorithm>

std::vector<AiListEntry> LoadAiList(int track, int championship)
{
    constexpr size_t maxRiders = 20;
    std::vector<AiListEntry> list;
    if (!IsTrack(track) || !tracks[track].key.IsSet() || championship < 0 ||
        championship >= championshipCount)
        return list;
    const std::unique_ptr<ScriptState> script = OpenScript("ailist");
    const Scripting::LuaObject riders =
        script->GetKey("ailist").GetField(tracks[track].key.Text()).GetField(championshipNames[championship]);
    riders.Next(
        [&](const Scripting::LuaObject& key, const Scripting::LuaObject& entry)
        {
            // A rider who doesn't exist takes up no place.
            if (const int rider = FindRiderByName(key.GetString().c_str()); rider >= 0)
            {
                const LapTime time = ParseLapTime(entry.GetField("time").GetString());
                const uint32_t milliseconds = (time.minutes * 60 + time.seconds) * 1000 + time.fraction;
                list.push_back({rider, MillisecondsToTicks(milliseconds), entry.GetField("finish").GetInt()});
            }
            return list.size() == maxRiders;
        });
    std::sort(list.begin(), list.end(),
              [](const AiListEntry& a, const AiListEntry& b) { return a.lap < b.lap; });
    return list;
}
