#include "core/SettingsLines.h"

#include "core/Strings.h"
#include "core/TweakVariables.h"

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>

TweakKindFactors tweakKindFactors;

namespace
{
/// The part of a value after "#!": "c: th 2 8" is the kind throttle and two values.
struct TweakAnnotation
{
    bool valid = false;
    uint8_t kind = 0;
    std::string first, second; ///< the values of a bike rated 0 and of one rated 1
};

const char* SkipBlanks(const char* text)
{
    while (IsBlank(*text))
        ++text;
    return text;
}

uint8_t ParseTweakKindCode(const char* text)
{
    constexpr const char* codes[] = {"ca", "bt", "th", "tr"};
    for (uint8_t i = 0; i < std::size(codes); ++i)
        if (CompareTextNoCaseN(2, text, codes[i]) == 0)
            return i + 1;
    return 0;
}

float GetTweakKindFactor(uint8_t kind)
{
    const TweakKindFactors& f = tweakKindFactors;
    const float factors[] = {0.0f, f.cornering, f.braking, f.throttle, f.transmission};
    return factors[kind];
}

/// The end of a value: after the closing bracket of a group, or at the blank after a word.
/// Null when there is neither.
const char* FindValueEnd(const char* value)
{
    if (*value == '[' || *value == '(')
    {
        const char* close = std::strchr(value, *value == '[' ? ']' : ')');
        return close ? close + 1 : nullptr;
    }
    while (*value && !IsBlank(*value))
        ++value;
    return *value ? value : nullptr;
}

TweakAnnotation ParseTweakAnnotation(const char* text)
{
    TweakAnnotation result;
    text = SkipBlanks(text);
    if (!*text)
        return result;
    if (!text[1]) // a letter, which says nothing here, and a colon
        return result;
    text = SkipBlanks(text + 2);
    result.kind = ParseTweakKindCode(text);
    if (result.kind == 0 || !text[2])
        return result;

    const char* first = SkipBlanks(text + 3);
    const char* end = FindValueEnd(first);
    if (!end)
        return result;
    const char* second = SkipBlanks(end);
    result.first.assign(first, end);
    result.second = second;
    result.valid = *second != 0;
    return result;
}

/// A line of a file without its comment. An annotation, "#!", isn't one.
std::string_view StripComment(std::string_view line)
{
    const size_t hash = line.find('#');
    const bool comment = hash != line.npos && !line.substr(hash).starts_with("#!");
    return comment ? line.substr(0, hash) : line;
}
}

void ApplyTweakText(TweakVariable& variable, const char* value, bool fromFile)
{
    if (variable.locked)
        return;
    TweakAnnotation annotation;
    if (const char* hash = std::strchr(value, '#'); hash && hash[1] == '!')
        annotation = ParseTweakAnnotation(hash + 2);
    if (annotation.valid)
        variable.SetFromTexts(GetTweakKindFactor(annotation.kind), annotation.first.c_str(),
                              annotation.second.c_str(), false);
    else
        variable.SetFromTexts(0.0f, value, value, true);
    variable.setFromFile |= fromFile;
}

bool ExecuteConfigLine(const char* line, bool fromFile, bool lock)
{
    const char* equals = std::strchr(line, '=');
    if (!equals)
        return false;
    // The key ends at its first blank, so a line that begins with one has no key.
    const char* keyEnd = line;
    while (keyEnd != equals && !IsBlank(*keyEnd))
        ++keyEnd;
    TweakVariable* variable = FindTweakVariable(std::string(line, keyEnd).c_str());
    if (!variable)
        return false;
    ApplyTweakText(*variable, SkipBlanks(equals + 1), fromFile);
    variable->locked |= lock;
    return true;
}

void ExecuteConfigText(std::string_view text, bool fromFile)
{
    constexpr size_t longestLine = 1023; // the rest of a longer one is a line of its own
    while (!text.empty())
    {
        std::string_view line = text.substr(0, text.find_first_of("\r\n"));
        const bool whole = line.size() <= longestLine;
        if (!whole)
            line = TruncateText(line, longestLine);
        text.remove_prefix(std::min(text.size(), line.size() + whole));
        ExecuteConfigLine(std::string(StripComment(line)).c_str(), fromFile);
    }
}
