// Links: gamedata
// Writes the game's data scripts, one for each language, from the sources in assets/scripts/:
//
//     scripts SOURCES TEXTS DATA      writes DATA/scripts/NAME.LANGUAGE.lua
//
// The sources find the named texts of assets/texts/ in the table "text", in English where the language lacks one. A
// script that does not run, or whose fields are not those of assets/scripts/fields.txt, stops the build, with its line.

#include "Fields.h"
#include "common/TextList.h"
#include "core/Language.h"
#include "core/Log.h"
#include "core/Scripts.h"

#include <algorithm>
#include <deque>
#include <iostream>
#include <iterator>
#include <regex>
#include <sstream>

namespace fs = std::filesystem;

static std::string ReadFile(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// The named texts as a Lua table, on one line, so that the source after it keeps its line numbers.
static std::string MakeTextTable(const TextList& texts)
{
    std::string table = "local text = {";
    for (const auto& [name, line] : texts)
    {
        if (IsTextNumber(name))
            continue;
        table.append(name).append("=\"");
        for (const char c : line.text)
        {
            if (c == '"' || c == '\\' || c == '\n')
                table += '\\';
            table += c == '\n' ? 'n' : c;
        }
        table += "\",";
    }
    return table.append("} ");
}

/// Stops at a "text.NAME" that no list of texts has: to Lua it would be nothing, and to the player an empty place.
static void CheckTextNames(const fs::path& source, const std::string& script, const TextList& texts)
{
    static const std::regex use(R"((^|[^\w.])text\.(\w+))");
    std::istringstream lines(script);
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number)
    {
        line.resize(std::min(line.size(), line.find("--"))); // a comment
        for (std::sregex_iterator found(line.begin(), line.end(), use), end; found != end; ++found)
            if (!texts.contains((*found)[2]))
                StopAt(source, number, "assets/texts/ has no text \"" + found->str(2) + "\"");
    }
}

int main(int argc, char** argv)
{
    if (argc != 4)
    {
        std::cerr << "scripts SOURCES TEXTS DATA\n";
        return 2;
    }
    const fs::path sources = argv[1], texts = argv[2], target = fs::path(argv[3]) / "scripts";
    fs::create_directories(target);
    LogSink = [](const char* text) { std::cerr << text; };

    for (const Language& language : AllLanguages())
    {
        const TextList textList = ReadTexts(texts, language.name);
        const std::string textTable = MakeTextTable(textList);
        std::deque<ScriptState> states;
        SourceScripts scripts;
        bool good = true;
        for (const fs::directory_entry& entry : fs::directory_iterator(sources))
        {
            if (entry.path().extension() != ".lua")
                continue;
            const std::string source = ReadFile(entry.path()), name = entry.path().stem();
            CheckTextNames(entry.path(), source, textList);
            const bool hasTexts = source.find("text.") != source.npos || source.find("text[") != source.npos;
            const std::string script = (hasTexts ? textTable : "") + source;
            good = states.emplace_back().Run(script, entry.path().c_str()) && good;
            scripts[name] = {entry.path(), source, &states.back()};
            const fs::path path = target / (name + "." + language.name + ".lua");
            if (!(std::ofstream(path, std::ios::binary) << script << std::flush))
                StopAt(path, 1, "can't be written");
        }
        if (!good || !CheckFields(sources / "fields.txt", scripts))
            return 1;
    }
}
