// Links: app
// Checks files of settings:
//
//     settings SOURCES [TARGET]      and copies them into TARGET
//
// The game passes over a line that it doesn't understand; here it stops the build.

#include "core/TweakVariables.h"
#include "physics/InstanceTweaks.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <string>

namespace fs = std::filesystem;

static bool IsUnderstood(const TweakVariable& variable, const std::string& value)
{
    if (dynamic_cast<const StringTweakVariableWorker*>(&variable))
        return true;
    if (const auto* choice = dynamic_cast<const EnumTweakVariableWorker*>(&variable))
        return FindEnumValueByName(choice->names, value.c_str()) >= 0;
    // One number or more, and what a bike's rating makes of them. The game reads .5 as 0.
    static const std::string numbers = R"(([\s,()]*-?\d+(\.\d+)?)+[\s)]*)";
    static const std::regex line(numbers + R"((#!\s*\w:\s*(ca|bt|th|tr)\s)" + numbers + ")?");
    return std::regex_match(value, line);
}

template <class Variable>
static bool FindRange(const TweakVariable& setting, std::pair<float, float>& range)
{
    const auto* const variable = dynamic_cast<const Variable*>(&setting);
    if (variable)
        range = {float(variable->minimum), float(variable->maximum)};
    return variable;
}

/// Whether the game would take a value as it is, within the setting's range. "8 (0, 20)" brings a range of its own.
static bool IsInRange(const TweakVariable& variable, const std::string& value)
{
    std::pair<float, float> range;
    const bool isList = FindRange<FloatTweakListWorker>(variable, range);
    if (!isList && (value.find('(') != value.npos || !(FindRange<FloatTweakVariable>(variable, range) ||
                                                       FindRange<IntTweakVariable>(variable, range) ||
                                                       FindRange<ByteTweakVariable>(variable, range))))
        return true;
    static const std::regex number(R"(-?\d+(\.\d+)?)");
    return std::all_of(std::sregex_iterator(value.begin(), value.end(), number), std::sregex_iterator(),
                       [&](const std::smatch& match)
                       {
                           const float read = std::strtof(match.str().c_str(), nullptr);
                           return read >= range.first && read <= range.second;
                       });
}

/// What is wrong with a line; empty when it is good.
static std::string FindFault(std::string line)
{
    if (const size_t hash = line.find('#'); hash != line.npos && line[hash + 1] != '!')
        line.erase(hash);
    if (line.find_first_not_of(" \t\r") == line.npos)
        return {};
    const size_t equals = line.find('=');
    if (equals == line.npos)
        return "a line is a setting, \"=\" and a value";
    const std::string key = line.substr(0, line.find_first_of(" \t="));
    const TweakVariable* const variable = FindTweakVariable(key.c_str());
    if (!variable)
        return "there is no setting \"" + key + "\"";
    const size_t start = line.find_first_not_of(" \t", equals + 1);
    const std::string value = start == line.npos ? "" : line.substr(start);
    if (value.empty() || !IsUnderstood(*variable, value))
        return key + " can't have this value";
    if (!IsInRange(*variable, value))
        return key + " goes from " + variable->GetRangeText();
    const int type = variable == &instanceTweaks.type
                         ? FindEnumValueByName(instanceTweaks.type.names, value.c_str())
                         : int(ObjectType::Cone);
    if (!IsPlacedObject(ObjectType(type)))
        return "this is no type of loose objects";
    return {};
}

static void Check(const fs::path& path)
{
    std::ifstream file(path);
    std::string line;
    for (int number = 1; std::getline(file, line); ++number)
        if (const std::string fault = FindFault(line); !fault.empty())
        {
            std::fprintf(stderr, "%s:%d: %s\n", path.c_str(), number, fault.c_str());
            std::exit(1);
        }
}

int main(int count, char** words)
{
    if (count != 2 && count != 3)
    {
        std::fprintf(stderr, "settings SOURCES [TARGET]\n");
        return 2;
    }
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(words[1]))
    {
        const std::string kind = entry.path().extension();
        if (kind == ".cfg" || kind == ".params" || kind == ".aiparams" || kind == ".tweaks")
            Check(entry.path());
    }
    if (count == 3)
        fs::copy(words[1], words[2], fs::copy_options::recursive | fs::copy_options::overwrite_existing);
}
