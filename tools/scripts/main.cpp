// Links: core
// Writes the game's data scripts, one for each language, from the sources in assets/scripts/:
//
//     scripts SOURCES DATA      writes DATA/scripts/NAME.LANGUAGE.lua
//
// A script that does not run stops the build, with its line.

#include "core/Log.h"
#include "core/Scripts.h"

#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

namespace fs = std::filesystem;

static constexpr const char* languages[] = {"English", "German", "Spanish", "French", "Italian", "Japanese"};

int main(int argc, char** argv)
{
    if (argc != 3)
    {
        std::cerr << "scripts SOURCES DATA\n";
        return 2;
    }
    const fs::path target = fs::path(argv[2]) / "scripts";
    fs::create_directories(target);
    LogSink = [](const char* text) { std::cerr << text; };

    bool good = true;
    for (const fs::directory_entry& entry : fs::directory_iterator(argv[1]))
    {
        if (entry.path().extension() != ".lua")
            continue;
        std::ifstream file(entry.path(), std::ios::binary);
        const std::string text{std::istreambuf_iterator<char>(file), {}};
        good = ScriptState().Run(text, entry.path().c_str()) && good;
        for (const char* language : languages)
        {
            const fs::path path = target / (entry.path().stem().string() + "." + language + ".lua");
            good = bool(std::ofstream(path, std::ios::binary) << text) && good;
        }
    }
    return good ? 0 : 1;
}
