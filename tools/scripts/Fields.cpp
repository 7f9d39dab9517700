#include "Fields.h"

#include "common/SourceLines.h"
#include "core/Scripts.h"
#include "gamedata/Enumerations.h"
#include "gamedata/Liveries.h"
#include "gamedata/Riders.h"
#include "gamedata/Tracks.h"

#include <algorithm>
#include <cstdio>
#include <regex>
#include <set>
#include <vector>

using Scripting::LuaObject;
using Names = std::set<std::string>;

namespace
{
struct Field
{
    std::string kind;
    bool isOptional = false;
};
struct Section
{
    std::string script, table, field; ///< no field: the table's own records
    std::map<std::string, Field> fields;
};

std::vector<Section> ReadSections(const std::filesystem::path& path)
{
    std::vector<Section> sections;
    SourceLines source(path);
    while (source.NextLine())
    {
        if (!source.IsIndented())
        {
            Section& section = sections.emplace_back();
            section.script = source.Word();
            section.table = source.Word();
            section.field = source.Word();
            continue;
        }
        if (sections.empty())
            source.Fail("a table comes before its fields");
        const std::string kind = source.Word();
        while (!source.AtEnd())
        {
            std::string name = source.Word();
            const bool isOptional = name.ends_with('?');
            name.resize(name.size() - isOptional);
            sections.back().fields[name] = {kind, isOptional};
        }
    }
    return sections;
}

void ForEach(const LuaObject& table, auto callback)
{
    table.Next(
        [&](const LuaObject& key, const LuaObject& value)
        {
            callback(key.GetString(), value);
            return 0;
        });
}

class FieldCheck
{
public:
    explicit FieldCheck(const SourceScripts& scripts) : scripts(scripts)
    {
        const std::pair<const char*, EnumNames> lists[] = {{"type", gameTypeNames},
                                                           {"class", championshipNames},
                                                           {"qualifying", qualifyTypeNames},
                                                           {"weather", realWeatherNames},
                                                           {"country", countryCodes}};
        for (const auto& [kind, names] : lists)
            known[kind] = {names.begin(), names.end()};
        known["lesson"] = {"braking",    "chicane",    "cornering", "hairpin",
                           "powerslide", "racingline", "singlelap", "throttle"};
        known["team"] = KeysOf("teams", "teams");
        known["brand"] = KeysOf("liveries", "brands");
        CheckKeys("tracks", "tracks", "track", trackKeys);
        CheckKeys("bikes", "bikes", "bike", bikeModelKeys);
        CheckKeys("riders", "riders", "rider", riderKeys);
        CheckKeys("liveries", "bikes", "player's bike", bikeLiveryKeys);
    }

    void Check(const Section& section)
    {
        const SourceScript& script = scripts.at(section.script);
        ForEach(script.state->GetKey(section.table.c_str()),
                [&](const std::string& key, const LuaObject& record)
                {
                    if (section.field.empty())
                        return CheckRecord(script, section, key, record);
                    const LuaObject part = record.GetField(section.field.c_str());
                    if (part.IsNil())
                        return;
                    if (part.GetField(1).IsNil())
                        return CheckRecord(script, section, key, part);
                    ForEach(part, [&](const std::string&, const LuaObject& entry)
                            { CheckRecord(script, section, key, entry); });
                });
    }

    /// Laps and places by track, class and rider.
    void CheckAiList()
    {
        const SourceScript& script = scripts.at("ailist");
        ForEach(script.state->GetKey("ailist"),
                [&](const std::string& track, const LuaObject& classes)
                {
                    CheckName(script, track, track, "track");
                    ForEach(classes,
                            [&](const std::string& name, const LuaObject& riders)
                            {
                                CheckName(script, track, name, "class");
                                ForEach(riders, [&](const std::string& rider, const LuaObject&)
                                        { CheckName(script, name, rider, "rider"); });
                            });
                });
    }

    /// In the order of their lines.
    bool Tell() const
    {
        for (const std::string& mistake : mistakes)
            std::fprintf(stderr, "%s\n", mistake.c_str());
        return mistakes.empty();
    }

private:
    Names KeysOf(const char* script, const char* table) const
    {
        Names keys;
        ForEach(scripts.at(script).state->GetKey(table),
                [&](const std::string& key, const LuaObject&) { keys.insert(key); });
        return keys;
    }

    /// A table whose records the game lists by itself.
    void CheckKeys(const char* scriptName, const char* table, const char* kind, EnumNames names)
    {
        const Names& all = known[kind] = {names.begin(), names.end()};
        const Names given = KeysOf(scriptName, table);
        const SourceScript& script = scripts.at(scriptName);
        for (const std::string& key : given)
            CheckName(script, key, key, kind);
        for (const std::string& key : all)
            if (!given.contains(key))
                Note(script, key, key, "the " + std::string(kind) + " \"" + key + "\" is missing");
    }

    void CheckRecord(const SourceScript& script, const Section& section, const std::string& key,
                     const LuaObject& record)
    {
        ForEach(record,
                [&](const std::string& name, const LuaObject&)
                {
                    if (!section.fields.contains(name))
                        Note(script, key, name, "there is no field \"" + name + "\"");
                });
        for (const auto& [name, field] : section.fields)
        {
            const LuaObject value = record.GetField(name.c_str());
            if (value.IsNil() ? !field.isOptional : !Fits(value, field.kind))
                Note(script, key, value.IsNil() ? key : name,
                     key + "." + name + ": a " + field.kind + " is expected");
        }
    }

    bool Fits(const LuaObject& value, const std::string& kind) const
    {
        static const std::regex number(R"(-?\d+(\.\d+)?(e[-+]\d+)?)");
        if (kind == "list")
            return value.IsTable();
        const std::string text = value.GetString(); // a switch has none
        if (kind == "yes/no")
            return text.empty() && !value.IsTable();
        if (kind == "text")
            return !text.empty() || !value.IsTable();
        return kind == "number" ? std::regex_match(text, number) : known.at(kind).contains(text);
    }

    void CheckName(const SourceScript& script, const std::string& key, const std::string& name,
                   const char* kind)
    {
        if (!known.at(kind).contains(name))
            Note(script, key, name, "there is no " + std::string(kind) + " \"" + name + "\"");
    }

    /// The line of a word after that of its record, or the record's own when the script computes the word.
    static int FindLine(const std::string& text, const std::string& key, const std::string& word)
    {
        const auto find = [&](const std::string& wanted, size_t from)
        {
            std::smatch match;
            const std::regex whole("(^|\\W)" + wanted);
            const std::string rest = text.substr(from);
            return std::regex_search(rest, match, whole) ? from + size_t(match.position() + match.length())
                                                         : std::string::npos;
        };
        const size_t record = std::min(find(key + "\"?\\s*[=,]", 0), text.size());
        const size_t end = std::min(text.find("\n\n", record), text.size());
        const size_t place = word == key ? end : find(word + "\\b", record);
        const size_t at = place < end ? place : record < text.size() ? record : 0;
        return 1 + int(std::count(text.begin(), text.begin() + ptrdiff_t(at), '\n'));
    }

    void Note(const SourceScript& script, const std::string& key, const std::string& word,
              const std::string& fault)
    {
        char line[16];
        std::snprintf(line, sizeof line, "%d", FindLine(script.text, key, word));
        mistakes.insert(script.path.string() + ":" + line + ": " + fault);
    }

    const SourceScripts& scripts;
    std::map<std::string, Names> known; ///< what the kinds of names allow
    Names mistakes;
};
}

bool CheckFields(const std::filesystem::path& list, const SourceScripts& scripts)
{
    FieldCheck check(scripts);
    for (const Section& section : ReadSections(list))
        check.Check(section);
    check.CheckAiList();
    return check.Tell();
}
