#include "gamedata/RecordFields.h"

#include "core/Log.h"

int FindKey(EnumNames keys, std::string_view key)
{
    for (size_t i = 0; i < keys.size(); ++i)
        if (key == keys[i])
            return int(i);
    return -1;
}

void ForEachRecord(ScriptState& script, const char* table,
                   const std::function<bool(const char* key, const Scripting::LuaObject& record)>& callback)
{
    script.PushKey(table);
    script.NextEntry(
        [&](const Scripting::LuaObject& key, const Scripting::LuaObject& record)
        {
            const std::string name = key.GetString();
            if (record.IsTable())
                return callback(name.c_str(), record) ? 0 : 1;
            LogPrintf("%s.%s is not a record\n", table, name);
            return 0;
        });
    script.Pop();
}
