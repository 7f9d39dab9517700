// Links: core
// Writes the game's data scripts, one for each language, from the sources in assets/scripts/:
//
//     scripts SOURCES TEXTS DATA      writes DATA/scripts/NAME.LANGUAGE.lua
//
// The sources find the named texts of assets/texts/ in the table "text", in English where the language lacks one. A
// script that does not run stops the build, with its line.

#include "common/TextList.h"
#include "core/Language.h"
#include "core/Log.h"
#include "core/Scripts.h"

#include <iostream>
#include <iterator>

namespace fs = std::filesystem;

static std::string ReadFile(const fs::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// The named texts as a Lua table, on one line, so that a source behind it keeps its line numbers.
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
        bool good = true;
        const std::string textTable = MakeTextTable(ReadTexts(texts, language.name));
        for (const fs::directory_entry& entry : fs::directory_iterator(sources))
        {
            if (entry.path().extension() != ".lua")
                continue;
            std::string script = ReadFile(entry.path());
            if (script.find("text.") != script.npos || script.find("text[") != script.npos)
                script.insert(0, textTable);
            good = ScriptState().Run(script, entry.path().c_str()) && good;
            const fs::path path = target / (entry.path().stem().string() + "." + language.name + ".lua");
            good = bool(std::ofstream(path, std::ios::binary) << script) && good;
        }
        if (!good)
            return 1;
    }
}
