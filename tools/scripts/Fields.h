#pragma once
// Compares what the data scripts hold with the list of their fields, assets/scripts/fields.txt. The game reads a
// misspelt field or an unknown country as nothing, without a word.

#include <filesystem>
#include <map>
#include <string>

class ScriptState;

struct SourceScript
{
    std::filesystem::path path;
    std::string text;
    ScriptState* state; ///< which has run it
};
using SourceScripts = std::map<std::string, SourceScript>; ///< by name

/// Reports each mistake with its file and line. False when there is one.
bool CheckFields(const std::filesystem::path& list, const SourceScripts& scripts);
