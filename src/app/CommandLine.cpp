#include "app/CommandLine.h"

#include "core/SettingsLines.h"

#include <string_view>

CommandLine commandLine;

void ParseCommandLine(std::span<char* const> words)
{
    commandLine = {};
    for (size_t i = 0; i < words.size(); ++i)
    {
        const std::string_view word = words[i];
        const char* value = i + 1 < words.size() ? words[i + 1] : nullptr;
        if (word == "-host")
            commandLine.host = true;
        else if (word == "-connect" && value)
            commandLine.connect = words[++i];
        else if (word == "-port" && value)
            commandLine.port = words[++i];
        else if (word.starts_with('-') || !ExecuteConfigLine(words[i], false, true))
            commandLine.unknown.push_back(words[i]);
    }
}
