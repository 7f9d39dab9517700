// Links: core
//
// texts SOURCES OUTPUT: makes the game's message files, one for each language, out of readable lists. A text that a
// language lacks is taken from English.

#include "core/Texts.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <vector>

namespace fs = std::filesystem;

constexpr const char* languages[] = {"English", "German", "Spanish", "French", "Italian", "Japanese"};

struct Line
{
    std::string text;
    int number = 0; ///< in its file
};
using TextList = std::map<uint32_t, Line>;

[[noreturn]] static void Stop(const fs::path& file, int line, const std::string& reason)
{
    std::fprintf(stderr, "%s:%d: %s\n", file.c_str(), line, reason.c_str());
    std::exit(1);
}

/// Lines of a number and a text; '#' starts a comment, "\n" stands for a new line.
static TextList ReadList(const fs::path& path)
{
    TextList list;
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number)
    {
        const size_t start = line.find_first_not_of(" \t");
        if (start == std::string::npos || line[start] == '#')
            continue;
        char* end = nullptr;
        const unsigned long id = std::strtoul(line.c_str(), &end, 10);
        if (end == line.c_str() || (*end != ' ' && *end != '\t') || id > 0xFFFF)
            Stop(path, number, "a line starts with the text's number");
        while (*end == ' ' || *end == '\t')
            ++end;
        std::string text = end;
        for (size_t at = 0; (at = text.find("\\n", at)) != std::string::npos; ++at)
            text.replace(at, 2, "\n");
        if (!list.try_emplace(uint32_t(id), Line{text, number}).second)
            Stop(path, number, "the text was given before: " + text);
    }
    return list;
}

static void Append(std::vector<std::byte>& bytes, uint32_t value)
{
    for (int shift = 0; shift < 32; shift += 8)
        bytes.push_back(std::byte(value >> shift));
}

/// The count, an offset for each number from the first offset's place on, and the texts.
static std::vector<std::byte> MakeMessageFile(const std::map<uint32_t, std::string>& texts)
{
    const uint32_t count = texts.empty() ? 0 : texts.rbegin()->first + 1;
    std::string characters(1, '\0'); // numbers without a text share an empty one
    std::vector<uint32_t> offsets(count, count * 4);
    for (const auto& [id, text] : texts)
    {
        offsets[id] = count * 4 + uint32_t(characters.size());
        characters.append(text.c_str(), text.size() + 1);
    }
    std::vector<std::byte> bytes;
    Append(bytes, count);
    for (const uint32_t offset : offsets)
        Append(bytes, offset);
    for (const char c : characters)
        bytes.push_back(std::byte(c));
    return bytes;
}

int main(int argumentCount, char** arguments)
{
    if (argumentCount != 3)
    {
        std::fprintf(stderr, "usage: texts SOURCES OUTPUT\n");
        return 2;
    }
    const fs::path sources = arguments[1], output = arguments[2];
    const fs::path usesPath = sources / "uses.txt", englishPath = sources / "English.txt";
    const TextList uses = ReadList(usesPath), english = ReadList(englishPath);
    for (const auto& [id, use] : uses)
        if (!english.contains(id))
            Stop(englishPath, 1, "no text for " + use.text + " (number " + std::to_string(id) + ")");

    fs::create_directories(output);
    for (const char* language : languages)
    {
        const fs::path path = sources / (std::string(language) + ".txt");
        std::map<uint32_t, std::string> texts;
        for (const auto& [id, line] : english)
            texts[id] = line.text;
        if (fs::exists(path))
            for (const auto& [id, line] : ReadList(path))
            {
                if (!uses.contains(id))
                    Stop(path, line.number, "nobody asks for this text; does uses.txt lack a line?");
                texts[id] = line.text;
            }
        const std::vector<std::byte> bytes = MakeMessageFile(texts);
        if (!InstallTextTable(0, bytes))
            Stop(path, 1, "the game can't read the message file");
        std::ofstream file(output / (std::string(language) + ".msg"), std::ios::binary);
        file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        if (!file.flush())
            Stop(output / language, 1, "can't be written");
    }
}
