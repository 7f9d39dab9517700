#pragma once

#include <span>
#include <string>
#include <vector>

/// What the words after the program's name ask for besides settings.
struct CommandLine
{
    bool host = false;   ///< "-host": open a network game
    std::string connect; ///< "-connect ADDRESS": join one
    std::string port;    ///< "-port NUMBER"
    /// Words that nobody understands. There is no log yet when they are read.
    std::vector<std::string> unknown;
};
extern CommandLine commandLine;

/// Reads the words. Those without a dash are settings lines; a setting given here overrides every file.
void ParseCommandLine(std::span<char* const> words);
