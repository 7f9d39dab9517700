#pragma once
// What drawings have in common: colours by name, looks by class, and typefaces. A small part of CSS:
//
//     @font-face { font-family: Saira; src: url(fonts/saira.woff2); }
//     :root      { --red: #e8281e; }
//     .caption   { font-size: 12; fill: var(--red); }

#include <filesystem>
#include <map>
#include <string>
#include <vector>

using Properties = std::map<std::string, std::string, std::less<>>;

struct StyleSheet
{
    Properties variables; ///< with their dashes
    std::map<std::string, Properties, std::less<>> classes;
    std::map<std::string, std::vector<std::filesystem::path>, std::less<>> typefaces;

    void Read(const std::filesystem::path& file);
};

/// "name: value; name: value", from the line it starts in.
Properties ReadProperties(const std::string& text, const std::filesystem::path& file, int line);
