#include "Xml.h"

#include "core/Strings.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <fstream>
#include <iterator>

const std::string* XmlElement::Find(std::string_view attribute) const
{
    const auto found = attributes.find(attribute);
    return found == attributes.end() ? nullptr : &found->second;
}

std::string ReadSource(const std::filesystem::path& file)
{
    std::ifstream stream(file, std::ios::binary);
    if (!stream)
        throw std::runtime_error(file.string() + " can't be read");
    return {std::istreambuf_iterator<char>(stream), {}};
}

namespace
{
class XmlReader
{
public:
    explicit XmlReader(const std::filesystem::path& file) : file(file), source(ReadSource(file)) {}
    XmlDocument Read();

private:
    [[noreturn]] void Fail(const std::string& reason) const { throw SourceError(file, Line(), reason); }
    int Line() const
    {
        return 1 + int(std::count(source.begin(),
                                  source.begin() + std::ptrdiff_t(std::min(at, source.size())), '\n'));
    }
    bool Take(std::string_view word);
    std::string TakeUntil(std::string_view end);
    void SkipBlanks();
    std::string TakeName();
    std::string Decode(std::string text) const;
    void TakeAttributes(XmlElement& element);
    XmlElement TakeElement();
    void TakeContent(XmlElement& element);

    const std::filesystem::path& file;
    const std::string source;
    size_t at = 0;
    XmlDocument document;
};
}

bool XmlReader::Take(std::string_view word)
{
    if (source.compare(at, word.size(), word) != 0)
        return false;
    at += word.size();
    return true;
}

std::string XmlReader::TakeUntil(std::string_view end)
{
    const size_t found = source.find(end, at);
    if (found == std::string::npos)
        Fail("what begins here never ends with " + std::string(end));
    std::string text = source.substr(at, found - at);
    at = found + end.size();
    return text;
}

void XmlReader::SkipBlanks()
{
    while (at < source.size() && std::isspace(uint8_t(source[at])))
        ++at;
}

std::string XmlReader::TakeName()
{
    const size_t start = at;
    while (at < source.size() && (std::isalnum(uint8_t(source[at])) || std::strchr("-_:.", source[at])))
        ++at;
    if (at == start)
        Fail("a name is missing");
    return source.substr(start, at - start);
}

std::string XmlReader::Decode(std::string text) const
{
    constexpr std::pair<std::string_view, char> names[] = {
        {"&lt;", '<'}, {"&gt;", '>'}, {"&quot;", '"'}, {"&apos;", '\''}, {"&amp;", '&'}};
    for (size_t i = text.find('&'); i != std::string::npos; i = text.find('&', i + 1))
    {
        const auto name =
            std::find_if(std::begin(names), std::end(names),
                         [&](const auto& n) { return text.compare(i, n.first.size(), n.first) == 0; });
        if (name != std::end(names))
            text.replace(i, name->first.size(), 1, name->second);
        else if (const size_t end = text.find(';', i);
                 end != std::string::npos && text.compare(i, 3, "&#x") == 0)
        {
            int32_t code = 0;
            const auto [rest, error] = std::from_chars(&text[i + 3], &text[end], code, 16);
            if (rest != &text[end] || error != std::errc{})
                Fail("\"" + text.substr(i, end + 1 - i) + "\" is no character");
            char bytes[8];
            text.replace(i, end + 1 - i, bytes, size_t(Utf8Encode(code, bytes)));
        }
        else
            Fail("an '&' is written &amp;");
    }
    return text;
}

void XmlReader::TakeAttributes(XmlElement& element)
{
    for (SkipBlanks(); at < source.size() && !std::strchr("/>?", source[at]); SkipBlanks())
    {
        std::string name = TakeName();
        if (name == "xlink:href") // as it was once written
            name = "href";
        const bool isQuoted = Take("=\"");
        if (!isQuoted && !Take("='"))
            Fail("the value of \"" + name + "\" is missing");
        if (!element.attributes.try_emplace(name, Decode(TakeUntil(isQuoted ? "\"" : "'"))).second)
            Fail("\"" + name + "\" stands here twice");
    }
}

XmlElement XmlReader::TakeElement()
{
    XmlElement element;
    element.line = Line();
    element.name = TakeName();
    TakeAttributes(element);
    if (Take("/>"))
        return element;
    if (!Take(">"))
        Fail("<" + element.name + "> is not closed");
    TakeContent(element);
    return element;
}

void XmlReader::TakeContent(XmlElement& element)
{
    for (;;)
    {
        if (Take("<!--"))
            TakeUntil("-->");
        else if (Take("</"))
        {
            if (TakeName() != element.name)
                Fail("this does not end <" + element.name + "> of line " + std::to_string(element.line));
            SkipBlanks();
            if (!Take(">"))
                Fail("a '>' is missing");
            return;
        }
        else if (Take("<"))
            element.children.push_back(TakeElement());
        else
        {
            const size_t end = source.find('<', at);
            if (end == std::string::npos)
                Fail("<" + element.name + "> of line " + std::to_string(element.line) + " does not end");
            XmlElement text;
            text.line = Line();
            text.text = Decode(source.substr(at, end - at));
            element.children.push_back(std::move(text));
            at = end;
        }
    }
}

XmlDocument XmlReader::Read()
{
    for (SkipBlanks(); at < source.size(); SkipBlanks())
    {
        if (Take("<!--"))
            TakeUntil("-->");
        else if (Take("<?"))
        {
            XmlElement instruction;
            instruction.name = TakeName();
            TakeAttributes(instruction);
            if (!Take("?>"))
                Fail("a \"?>\" is missing");
            if (instruction.name == "xml-stylesheet")
                document.styleSheets.push_back(instruction.attributes["href"]);
        }
        else if (document.root.name.empty() && Take("<"))
            document.root = TakeElement();
        else
            Fail("nothing may stand outside the picture");
    }
    if (document.root.name.empty())
        Fail("the file is empty");
    return std::move(document);
}

XmlDocument ReadXml(const std::filesystem::path& file)
{
    return XmlReader(file).Read();
}
