#pragma once
// How this folder's types are read from data scripts, on top of core/Records.h.

#include "core/Records.h"
#include "gamedata/BikeModels.h"
#include "gamedata/NameList.h"
#include "gamedata/Teams.h"

template <>
struct FieldKind<GameType> : EnumFieldKind<GameType, gameTypeNames>
{
};
template <>
struct FieldKind<QualifyType> : EnumFieldKind<QualifyType, qualifyTypeNames>
{
};
template <>
struct FieldKind<Championship> : EnumFieldKind<Championship, championshipNames>
{
};
template <>
struct FieldKind<Country> : EnumFieldKind<Country, countryCodes>
{
};
template <>
struct FieldKind<Weather> : EnumFieldKind<Weather, realWeatherNames>
{
};

template <class Number, NameList& names>
struct NameListFieldKind
{
    static void Read(const Scripting::LuaObject& value, Number& field)
    {
        field = Number(names.FindOrAdd(value.GetString()));
    }
    static TweakVariable* Bind(const char* key, Number& field)
    {
        return new EnumTweakVariable<Number>(key, &field, names.All());
    }
};
template <>
struct FieldKind<BikeCategory> : NameListFieldKind<BikeCategory, bikeCategories>
{
};
template <>
struct FieldKind<EngineType> : NameListFieldKind<EngineType, engineTypes>
{
};

/// A reference to another record by its key.
template <class Number, int (*Find)(const char*), EnumNames (*Names)()>
struct ReferenceFieldKind
{
    static void Read(const Scripting::LuaObject& value, Number& field)
    {
        field = Number(Find(value.GetString().c_str()));
    }
    static TweakVariable* Bind(const char* key, Number& field)
    {
        return new EnumTweakVariable<Number>(key, &field, Names());
    }
};
template <>
struct FieldKind<BikeModel> : ReferenceFieldKind<BikeModel, FindBikeModel, BikeModelNames>
{
};
template <>
struct FieldKind<Team> : ReferenceFieldKind<Team, FindTeam, TeamKeys>
{
};

/// The place of a key in a fixed list, matched exactly; -1 when it is not there.
int FindKey(EnumNames keys, std::string_view key);

/// Calls back for every record of a script's global table: entries that are not tables are logged and left
/// out. A result of false ends the walk.
void ForEachRecord(ScriptState& script, const char* table,
                   const std::function<bool(const char* key, const Scripting::LuaObject& record)>& callback);
