#pragma once
// Records filled from data scripts. A record type lists its fields once;
// a table of the same shape then fills it:
//
//     static const ConceptList<TeamData> teamFields = ConceptList<TeamData>()
//         .Add("name", &TeamData::name)
//         .Add("logo", &TeamData::logo);
//     teamFields.ReadAll(table, team);
//
// When the table says "_tweakable = true", every field also becomes a tweak variable "record key/field name"
// that shares the field's storage, so that settings lines can change script data; such a record must live for
// the run. A folder adds a field type of its own by specialising FieldKind.

#include "core/Format.h"
#include "core/Scripts.h"
#include "core/Strings.h"
#include "core/TweakVariables.h"

#include <string>
#include <vector>

/// How a field type reads its value and which tweak variable shares its storage.
template <class T>
struct FieldKind;

template <>
struct FieldKind<int>
{
    static void Read(const Scripting::LuaObject& value, int& field) { field = value.GetInt(); }
    static TweakVariable* Bind(const char* key, int& field) { return new IntTweakVariable(key, &field); }
};
template <>
struct FieldKind<float>
{
    static void Read(const Scripting::LuaObject& value, float& field) { field = float(value.GetNumber()); }
    static TweakVariable* Bind(const char* key, float& field) { return new FloatTweakVariable(key, &field); }
};
template <>
struct FieldKind<bool>
{
    static void Read(const Scripting::LuaObject& value, bool& field) { field = value.GetBool(); }
    static TweakVariable* Bind(const char* key, bool& field) { return new BoolTweakVariable(key, &field); }
};
template <>
struct FieldKind<signed char>
{
    static void Read(const Scripting::LuaObject& value, signed char& field)
    {
        field = value.GetString().c_str()[0];
    }
    static TweakVariable* Bind(const char* key, signed char& field)
    {
        return new CharTweakVariable(key, &field);
    }
};
template <>
struct FieldKind<unsigned char>
{
    static void Read(const Scripting::LuaObject& value, unsigned char& field)
    {
        field = (unsigned char)(value.GetInt());
    }
    static TweakVariable* Bind(const char* key, unsigned char& field)
    {
        return new ByteTweakVariable(key, &field);
    }
};
template <int Size>
struct FieldKind<char[Size]>
{
    static void Read(const Scripting::LuaObject& value, char (&field)[Size])
    {
        CopyText(field, value.GetString());
    }
    static TweakVariable* Bind(const char* key, char (&field)[Size])
    {
        return new StringTweakVariable<Size - 1>(key, &field);
    }
};
template <>
struct FieldKind<Spaghetto>
{
    static void Read(const Scripting::LuaObject& value, Spaghetto& field)
    {
        field = value.IsNil() ? Spaghetto() : InternText(value.GetString().c_str());
    }
    static TweakVariable* Bind(const char*, Spaghetto&) { return nullptr; }
};

/// An enumeration read by its exact name; an unknown name is value 0. Derive FieldKind<E> from it.
template <class E, const EnumNames& names>
struct EnumFieldKind
{
    static void Read(const Scripting::LuaObject& value, E& field)
    {
        const std::string text = value.GetString();
        field = E(0);
        for (size_t i = 0; i < names.size(); ++i)
            if (text == names[i])
            {
                field = E(i);
                return;
            }
    }
    static TweakVariable* Bind(const char* key, E& field)
    {
        return new EnumTweakVariable<E>(key, &field, names);
    }
};

template <class Owner>
class ConceptList
{
public:
    template <class T>
    ConceptList&& Add(const char* name, T Owner::*member) &&
    {
        fields.push_back({name,
                          [member](const Scripting::LuaObject& value, Owner& record, const char* tweakKey)
                          {
                              FieldKind<T>::Read(value, record.*member);
                              if (tweakKey && !FindTweakVariable(tweakKey)) // a record may be read again
                                  FieldKind<T>::Bind(tweakKey, record.*member);
                          }});
        return std::move(*this);
    }

    /// Fills every field; one that the table lacks becomes 0, false or empty. `recordKey` is the beginning of
    /// the tweak keys ("tracks/lemans_2004"); without it the record is never tweakable.
    void ReadAll(const Scripting::LuaObject& table, Owner& record, const char* recordKey = nullptr) const
    {
        ReadPart(table, record, table.GetField("_tweakable").GetBool() ? recordKey : nullptr);
    }
    /// The same for a table within a record's table. `tweakKey` is null unless the record is tweakable.
    void ReadPart(const Scripting::LuaObject& table, Owner& record, const char* tweakKey) const
    {
        for (const Field& field : fields)
            field.read(table.GetField(field.name), record,
                       tweakKey ? TweakKey(tweakKey, field.name) : nullptr);
    }

private:
    struct Field
    {
        const char* name;
        std::function<void(const Scripting::LuaObject&, Owner&, const char* tweakKey)> read;
    };
    std::vector<Field> fields;
};
