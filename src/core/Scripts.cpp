#include "core/Scripts.h"

#include "core/Log.h"

#include <lua.hpp>

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <new>
#include <utility>

using Scripting::LuaObject;

/// A script that only makes tables is done long before this many steps; one that isn't would never end.
constexpr int instructionLimit = 50'000'000;

static void StopScript(lua_State* lua, lua_Debug*)
{
    luaL_where(lua, 0);
    lua_pushliteral(lua, "the script does not end");
    lua_concat(lua, 2);
    lua_error(lua);
}

/// Text that is doubled again and again needs few steps to fill the machine's memory.
void* ScriptState::Allocate(void* state, void* block, size_t oldSize, size_t newSize)
{
    constexpr size_t maxBytes = 128 << 20;
    ScriptState& script = *static_cast<ScriptState*>(state);
    const size_t others = script.usedBytes - oldSize;
    if (script.isRunning && newSize > oldSize && others + newSize > maxBytes)
        return nullptr;
    if (newSize == 0)
        std::free(block);
    void* const moved = newSize ? std::realloc(block, newSize) : nullptr;
    if (moved || newSize == 0)
        script.usedBytes = others + newSize;
    return moved;
}

static void PushScriptKey(lua_State* lua, ScriptKey key)
{
    if (key.text)
        lua_pushstring(lua, key.text);
    else
        lua_pushinteger(lua, key.number);
}

/// Replaces the key on top of the stack with its entry in the table below it; nil when that isn't a table.
static void LookUp(lua_State* lua)
{
    if (lua_istable(lua, -2))
        lua_rawget(lua, -2);
    else
    {
        lua_pop(lua, 1);
        lua_pushnil(lua);
    }
}

// The state. Its stack holds the globals at the bottom and the pushed tables above them.

ScriptState::ScriptState() : lua(lua_newstate(Allocate, this))
{
    if (!lua)
        throw std::bad_alloc();
    lua_pushvalue(lua, LUA_GLOBALSINDEX);
}

ScriptState::~ScriptState()
{
    lua_close(lua);
}

bool ScriptState::Run(std::string_view text, const char* name)
{
    const int top = lua_gettop(lua);
    // Compiled chunks are not checked by the interpreter, so only source text is let in.
    const bool source = !text.starts_with(LUA_SIGNATURE[0]);
    if (!source)
        lua_pushfstring(lua, "%s: not a text", name);
    lua_sethook(lua, StopScript, LUA_MASKCOUNT, instructionLimit);
    isRunning = true;
    const bool done = source &&
                      luaL_loadbuffer(lua, text.data(), text.size(), FormatText("@%s", name).c_str()) == 0 &&
                      lua_pcall(lua, 0, 0, 0) == 0;
    isRunning = false;
    lua_sethook(lua, nullptr, 0, 0);
    if (!done)
        LogPrintf("Script error: %s\n", lua_tostring(lua, -1));
    lua_settop(lua, top);
    return done;
}

bool ScriptState::HasKey(ScriptKey key)
{
    return !GetKey(key).IsNil();
}

LuaObject ScriptState::GetKey(ScriptKey key)
{
    PushKey(key);
    return LuaObject(this, luaL_ref(lua, LUA_REGISTRYINDEX));
}

void ScriptState::PushKey(ScriptKey key)
{
    luaL_checkstack(lua, 4, "tables pushed and not popped");
    PushScriptKey(lua, key);
    LookUp(lua);
}

void ScriptState::PushKeyObject(const LuaObject& key)
{
    luaL_checkstack(lua, 4, "tables pushed and not popped");
    lua_rawgeti(lua, LUA_REGISTRYINDEX, key.reference);
    LookUp(lua);
}

void ScriptState::Pop()
{
    if (lua_gettop(lua) > 1)
        lua_pop(lua, 1);
}

int ScriptState::NextEntry(const std::function<int(const LuaObject& key, const LuaObject& value)>& callback)
{
    if (!lua_istable(lua, -1))
        return 0;
    luaL_checkstack(lua, 4, "tables pushed and not popped");
    const int table = lua_gettop(lua);
    int result = 0;
    lua_pushnil(lua);
    while (result == 0 && lua_next(lua, table))
    {
        // The callback finds the table on top, as it was, and may push entries of it.
        const LuaObject value(this, luaL_ref(lua, LUA_REGISTRYINDEX));
        const LuaObject key(this, luaL_ref(lua, LUA_REGISTRYINDEX));
        result = callback(key, value);
        lua_settop(lua, table);
        lua_rawgeti(lua, LUA_REGISTRYINDEX, key.reference);
    }
    lua_settop(lua, table);
    return result;
}

// Values

namespace Scripting
{
LuaObject::LuaObject(LuaObject&& other) noexcept
    : owner(std::exchange(other.owner, nullptr)), reference(std::exchange(other.reference, LUA_REFNIL))
{
}

LuaObject& LuaObject::operator=(LuaObject&& other) noexcept
{
    std::swap(owner, other.owner);
    std::swap(reference, other.reference);
    return *this;
}

LuaObject::~LuaObject()
{
    if (owner)
        luaL_unref(owner->lua, LUA_REGISTRYINDEX, reference);
}

/// Puts the value on the stack for one question. Conversions there leave the value itself as it is.
template <class Ask>
static auto QueryValue(lua_State* lua, int reference, Ask ask)
{
    lua_checkstack(lua, 1);
    lua_rawgeti(lua, LUA_REGISTRYINDEX, reference);
    auto answer = ask(lua);
    lua_pop(lua, 1);
    return answer;
}

bool LuaObject::IsNil() const
{
    return !owner || QueryValue(owner->lua, reference, [](lua_State* lua) { return lua_isnil(lua, -1); });
}

bool LuaObject::IsTable() const
{
    return owner && QueryValue(owner->lua, reference, [](lua_State* lua) { return lua_istable(lua, -1); });
}

double LuaObject::GetNumber() const
{
    return owner ? QueryValue(owner->lua, reference, [](lua_State* lua) { return lua_tonumber(lua, -1); })
                 : 0;
}

int LuaObject::GetInt() const
{
    // By way of 64 bits, so that a colour such as 0xFF00FF00 keeps its bits.
    const double number = GetNumber();
    return std::abs(number) < 9e18 ? int(int64_t(number)) : 0;
}

std::string LuaObject::GetString() const
{
    if (!owner)
        return {};
    return QueryValue(owner->lua, reference,
                      [](lua_State* lua)
                      {
                          size_t length = 0;
                          const char* text = lua_tolstring(lua, -1, &length);
                          return std::string(text ? text : "", length);
                      });
}

bool LuaObject::GetBool() const
{
    return owner &&
           QueryValue(owner->lua, reference, [](lua_State* lua) { return lua_toboolean(lua, -1) != 0; });
}

LuaObject LuaObject::GetField(ScriptKey key) const
{
    if (!owner)
        return {};
    return QueryValue(owner->lua, reference, [&](lua_State*) { return owner->GetKey(key); });
}

int LuaObject::Next(const std::function<int(const LuaObject& key, const LuaObject& value)>& callback) const
{
    return owner ? QueryValue(owner->lua, reference, [&](lua_State*) { return owner->NextEntry(callback); })
                 : 0;
}
}
