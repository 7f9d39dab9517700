#pragma once
// Data scripts: Lua files that hold nothing but tables. A ScriptState runs one and answers by key.
//
//     ScriptState script;
//     script.Run(text, "tracks");                       // or OpenScript("tracks") from files/DataFiles.h
//     script.PushKey("tracks");                         // keys now belong to that table
//     script.NextEntry([&](const LuaObject& key, const LuaObject& value) { ...; return 0; });
//     script.Pop();

#include "core/StringPool.h"

#include <functional>
#include <string>
#include <string_view>

struct lua_State;
class ScriptState;

/// A text or a number that names an entry of a table.
class ScriptKey
{
public:
    ScriptKey(const char* text) : text(text) {}
    ScriptKey(int number) : number(number) {}
    const char* text = nullptr;
    int number = 0;
};

namespace Scripting
{
/// A value out of a script, pinned until the object ends, which must be before the script does. Every getter
/// accepts every value: what does not fit reads as 0, false or the empty text.
class LuaObject
{
public:
    LuaObject() = default;
    LuaObject(LuaObject&& other) noexcept;
    LuaObject& operator=(LuaObject&& other) noexcept;
    ~LuaObject();

    bool IsNil() const;
    bool IsTable() const;
    double GetNumber() const;
    int GetInt() const;            ///< the number, cut towards zero
    std::string GetString() const; ///< numbers as their text
    bool GetBool() const;          ///< false for nil and false only

    /// The entry of a table value; a nil object when there is none.
    LuaObject GetField(ScriptKey key) const;
    /// Calls back for every entry of a table value, in no particular order; a non-zero result stops the walk
    /// and is returned.
    int Next(const std::function<int(const LuaObject& key, const LuaObject& value)>& callback) const;

private:
    friend class ::ScriptState;
    LuaObject(ScriptState* owner, int reference) : owner(owner), reference(reference) {}
    ScriptState* owner = nullptr;
    int reference = -1;
};
}

class ScriptState
{
public:
    ScriptState();
    ~ScriptState();
    ScriptState(const ScriptState&) = delete;
    ScriptState& operator=(const ScriptState&) = delete;

    /// Runs a script's text. An error is logged with `name` and its line; the tables made so far stay.
    bool Run(std::string_view text, const char* name);

    // The table on top: the globals, or what PushKey has put there.

    bool HasKey(ScriptKey key);
    Scripting::LuaObject GetKey(ScriptKey key);
    void PushKey(ScriptKey key);
    void PushKeyObject(const Scripting::LuaObject& key);
    void Pop();
    int NextEntry(const std::function<int(const Scripting::LuaObject& key,
                                          const Scripting::LuaObject& value)>& callback);

private:
    friend class Scripting::LuaObject;
    static void* Allocate(void* state, void* block, size_t oldSize, size_t newSize);

    size_t usedBytes = 0;
    bool isRunning = false; ///< a script's memory is limited while it runs
    lua_State* lua;
};
