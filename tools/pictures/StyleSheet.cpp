#include "StyleSheet.h"

#include "Xml.h"

#include <algorithm>

static std::string Trimmed(const std::string& text)
{
    const size_t first = text.find_first_not_of(" \t\r\n"), last = text.find_last_not_of(" \t\r\n");
    return first == std::string::npos ? "" : text.substr(first, last + 1 - first);
}

Properties ReadProperties(const std::string& text, const std::filesystem::path& file, int line)
{
    Properties properties;
    for (size_t start = 0; start < text.size();)
    {
        const size_t end = std::min(text.find(';', start), text.size());
        const std::string property = Trimmed(text.substr(start, end - start));
        const size_t colon = property.find(':');
        if (!property.empty() && colon == std::string::npos)
            throw SourceError(file,
                              line + int(std::count(text.begin(), text.begin() + std::ptrdiff_t(end), '\n')),
                              "\"" + property + "\" has no ':'");
        if (!property.empty())
            properties[Trimmed(property.substr(0, colon))] = Trimmed(property.substr(colon + 1));
        start = end + 1;
    }
    return properties;
}

/// Puts blanks in their place, so that lines keep their numbers.
static void EraseComments(std::string& text)
{
    for (size_t start = text.find("/*"); start != std::string::npos; start = text.find("/*", start))
        for (const size_t end = std::min(text.find("*/", start), text.size() - 2) + 2; start < end; ++start)
            if (text[start] != '\n')
                text[start] = ' ';
}

void StyleSheet::Read(const std::filesystem::path& file)
{
    std::string text = ReadSource(file);
    EraseComments(text);
    const auto lineAt = [&](size_t place)
    { return 1 + int(std::count(text.begin(), text.begin() + std::ptrdiff_t(place), '\n')); };

    for (size_t start = 0; !Trimmed(text.substr(start)).empty();)
    {
        const size_t open = text.find('{', start), close = text.find('}', start);
        if (open > close || close == std::string::npos)
            throw SourceError(file, lineAt(start), "a rule is written NAME { ... }");
        const std::string name = Trimmed(text.substr(start, open - start));
        Properties properties = ReadProperties(text.substr(open + 1, close - open - 1), file, lineAt(open));
        if (name == ":root")
            variables.merge(properties);
        else if (name == "@font-face")
        {
            const std::string& source = properties["src"];
            const size_t first = source.find('('), last = source.find(')');
            if (last == std::string::npos)
                throw SourceError(file, lineAt(open), "a typeface needs a line src: url(FILE)");
            typefaces[properties["font-family"]].push_back(
                (file.parent_path() / source.substr(first + 1, last - first - 1)).lexically_normal());
        }
        else if (name.starts_with('.'))
            classes[name.substr(1)].merge(properties);
        else
            throw SourceError(file, lineAt(open),
                              "\"" + name + "\" is neither .CLASS nor :root nor @font-face");
        start = close + 1;
    }
}
