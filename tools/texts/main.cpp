// Links: core
//
// texts SOURCES OUTPUT: makes the game's message files, one for each language, from readable lists. A text that a
// language lacks is taken from English.

#include "common/ByteWriter.h"
#include "common/TextList.h"
#include "core/Language.h"
#include "core/Texts.h"

#include <set>
#include <vector>

namespace fs = std::filesystem;

/// The count, an offset for each number from the first offset's place on, and the texts.
static std::vector<std::byte> MakeMessageFile(const std::map<uint32_t, std::string>& texts)
{
    const uint32_t count = texts.empty() ? 0 : texts.rbegin()->first + 1;
    std::string characters(1, '\0'); // numbers without a text share an empty one
    std::vector<uint32_t> offsets(count, count * 4);
    for (const auto& [id, text] : texts)
    {
        offsets[id] = count * 4 + uint32_t(characters.size());
        characters.append(text.c_str(), text.size() + 1);
    }
    ByteWriter file;
    file.U32(count);
    for (const uint32_t offset : offsets)
        file.U32(offset);
    file.Put(std::as_bytes(std::span(characters)));
    return file.bytes;
}

/// The places where the game puts numbers and names: "%1", "%2" and so on.
static std::set<char> FindMarkers(const std::string& text)
{
    std::set<char> markers;
    for (size_t at = 0; (at = text.find('%', at)) != text.npos; at += 2)
        if (at + 1 < text.size() && text[at + 1] >= '1' && text[at + 1] <= '9')
            markers.insert(text[at + 1]);
    return markers;
}

int main(int argumentCount, char** arguments)
{
    if (argumentCount != 3)
    {
        std::fprintf(stderr, "usage: texts SOURCES OUTPUT\n");
        return 2;
    }
    const fs::path sources = arguments[1], output = arguments[2];
    const fs::path usesPath = sources / "uses.txt";
    const TextList uses = ReadTextList(usesPath), english = ReadTextList(sources / "English.txt");
    for (const auto& [key, use] : uses)
        if (!english.contains(key))
            StopAt(usesPath, use.number, "English.txt has no text " + key + " for " + use.text);

    fs::create_directories(output);
    for (const Language& language : AllLanguages())
    {
        const fs::path path = sources / (std::string(language.name) + ".txt");
        for (const auto& [key, line] : ReadTextList(path))
        {
            if (!(IsTextNumber(key) ? uses : english).contains(key))
                StopAt(path, line.number,
                       "nobody asks for this text; does uses.txt or English.txt lack a line?");
            const TextLine& model = (IsTextNumber(key) ? uses : english).at(key);
            if (FindMarkers(line.text) != FindMarkers(model.text))
                StopAt(path, line.number, "its %1, %2 ... are not those of \"" + model.text + '"');
        }
        std::map<uint32_t, std::string> texts;
        for (const auto& [key, line] : ReadTexts(sources, language.name))
            if (IsTextNumber(key))
                texts[uint32_t(std::stoul(key))] = line.text;
        const std::vector<std::byte> bytes = MakeMessageFile(texts);
        if (!InstallTextTable(0, bytes))
            StopAt(path, 1, "the game can't read the message file");
        std::ofstream file(output / (std::string(language.name) + ".msg"), std::ios::binary);
        file.write(reinterpret_cast<const char*>(bytes.data()), std::streamsize(bytes.size()));
        if (!file.flush())
            StopAt(output / language.name, 1, "can't be written");
    }
}
