#pragma once
// The lists in assets/texts/. Each line is the number or the name of a text, then the text itself; '#' starts a
// comment, "\n" starts a new line. The program asks for texts by number, data scripts by name.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>

struct TextLine
{
    std::string text;
    int number = 0; ///< of the line in its file
};
using TextList = std::map<std::string, TextLine>;

/// Ends the tool with what is wrong in a line that a person wrote.
[[noreturn]] inline void StopAt(const std::filesystem::path& file, int line, const std::string& reason)
{
    std::fprintf(stderr, "%s:%d: %s\n", file.c_str(), line, reason.c_str());
    std::exit(1);
}

inline bool IsTextNumber(const std::string& key)
{
    return key.size() <= 5 && key.find_first_not_of("0123456789") == std::string::npos;
}

/// A missing file is an empty list.
inline TextList ReadTextList(const std::filesystem::path& path)
{
    constexpr const char* blanks = " \t";
    TextList list;
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number)
    {
        const size_t start = line.find_first_not_of(blanks);
        if (start == std::string::npos || line[start] == '#')
            continue;
        const size_t end = line.find_first_of(blanks, start);
        const size_t textStart = line.find_first_not_of(blanks, end);
        if (textStart == std::string::npos)
            StopAt(path, number, "a line is a number or a name, and a text");
        std::string text = line.substr(textStart, line.find_last_not_of(" \t\r") + 1 - textStart);
        for (size_t at = 0; (at = text.find("\\n", at)) != std::string::npos; ++at)
            text.replace(at, 2, "\xC2\x85"); // U+0085, which the game's texts break at
        if (!list.try_emplace(line.substr(start, end - start), TextLine{text, number}).second)
            StopAt(path, number, "the text was given before: " + text);
    }
    return list;
}

/// All texts of a language from assets/texts/, those that it lacks in English.
inline TextList ReadTexts(const std::filesystem::path& folder, const std::string& language)
{
    TextList texts = ReadTextList(folder / (language + ".txt"));
    texts.merge(ReadTextList(folder / "English.txt"));
    return texts;
}
