#pragma once
// The part of XML that drawings use: elements, attributes, text and links to style sheets.

#include <filesystem>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

/// What stops the work on a source: "FILE:LINE: reason".
struct SourceError : std::runtime_error
{
    SourceError(const std::filesystem::path& file, int line, const std::string& reason)
        : std::runtime_error(file.string() + ":" + std::to_string(line) + ": " + reason)
    {
    }
};

struct XmlElement
{
    std::string name; ///< empty for a piece of text
    std::string text;
    std::map<std::string, std::string, std::less<>> attributes;
    std::vector<XmlElement> children;
    int line = 0;

    /// Null when it has no such attribute.
    const std::string* Find(std::string_view attribute) const;
};

struct XmlDocument
{
    XmlElement root;
    std::vector<std::string> styleSheets; ///< as named by <?xml-stylesheet href="..."?>
};

std::string ReadSource(const std::filesystem::path& file);
XmlDocument ReadXml(const std::filesystem::path& file);
