#pragma once
// Texts that a person edits, one statement to a line. '#' begins a comment, "words in quotes" count as one. Mistakes
// are reported with file and line.
//
//     SourceLines source("ground.txt");
//     while (source.NextLine())
//         if (source.Word() == "patch")
//             corner = source.Point("the corner");

#include "core/Maths.h"

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

class SourceLines
{
public:
    explicit SourceLines(const std::filesystem::path& path) : path(path.string()), file(path)
    {
        if (!file)
            throw std::runtime_error(path.string() + ": can't be read");
    }

    /// Goes on to the next line that has words.
    bool NextLine()
    {
        while (std::getline(file, line))
        {
            ++number;
            at = 0;
            if (!AtEnd())
                return true;
        }
        return false;
    }
    int LineNumber() const { return number; }
    /// Whether the line belongs to the one before.
    bool IsIndented() const { return line[0] == ' ' || line[0] == '\t'; }

    [[noreturn]] void Fail(const std::string& reason) const { FailAt(number, reason); }
    [[noreturn]] void FailAt(int lineNumber, const std::string& reason) const
    {
        throw std::runtime_error(path + ":" + std::to_string(lineNumber) + ": " + reason);
    }

    bool AtEnd()
    {
        at = line.find_first_not_of(" \t\r", at);
        if (at == std::string::npos || line[at] == '#')
            at = line.size();
        return at == line.size();
    }
    /// The next word of the line; empty at its end.
    std::string Word()
    {
        if (AtEnd())
            return {};
        const bool quoted = line[at] == '"';
        const size_t begin = at + quoted;
        size_t end = quoted ? line.find('"', begin) : line.find_first_of(" \t\r#", begin);
        if (quoted && end == std::string::npos)
            Fail("a quote has no end");
        end = std::min(end, line.size());
        at = std::min(end + quoted, line.size());
        return line.substr(begin, end - begin);
    }
    /// The next word, which stays there.
    std::string Peek()
    {
        const size_t here = at;
        const std::string word = Word();
        at = here;
        return word;
    }
    bool IsNumberNext() { return IsNumber(Peek()); }

    float Number(const char* meaning)
    {
        const std::string word = Word();
        if (!IsNumber(word))
            Fail(std::string(meaning) + " must be a number" + (word.empty() ? "" : ", not \"" + word + "\""));
        return std::strtof(word.c_str(), nullptr);
    }
    Vector3 Point(const char* meaning)
    {
        const float x = Number(meaning), y = Number(meaning), z = Number(meaning);
        return {x, y, z};
    }
    int Count(const char* meaning)
    {
        const float value = Number(meaning);
        if (value < 1 || value > 10000 || value != std::floor(value))
            Fail(std::string(meaning) + " must be a whole number from 1 to 10000");
        return int(value);
    }
    void Keyword(const char* keyword)
    {
        if (const std::string word = Word(); word != keyword)
            Fail("expected \"" + std::string(keyword) + "\" before \"" + word + "\"");
    }
    void EndLine()
    {
        if (const std::string word = Word(); !word.empty())
            Fail("unexpected \"" + word + "\"");
    }

private:
    static bool IsNumber(const std::string& word)
    {
        char* end = nullptr;
        const float value = std::strtof(word.c_str(), &end);
        return !word.empty() && !*end && std::isfinite(value);
    }

    std::string path;
    std::ifstream file;
    std::string line;
    size_t at = 0; ///< the next character
    int number = 0;
};
