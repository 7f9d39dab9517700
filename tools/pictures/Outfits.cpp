#include "Outfits.h"

#include "Changes.h"
#include "Drawing.h"
#include "PictureFiles.h"
#include "Xml.h"
#include "common/SourceLines.h"
#include "common/TextureWriter.h"
#include "core/Scripts.h"

#include <algorithm>

namespace fs = std::filesystem;

constexpr const char* usualVisor = "2a3140";

namespace
{
struct Rider
{
    std::string team;
    int number = 0;
    bool isDressed = false;
};

class Wardrobe
{
public:
    Wardrobe(const fs::path& source, const fs::path& target) : source(source), target(target), lines(source)
    {
    }
    std::vector<fs::path> MakeAll();

private:
    using Colours = std::array<std::string, 3>;

    void ReadRiders();
    void MakeRider(const std::string& team, const std::string& leathers, const Colours& colours);
    Colours ReadColours();
    std::string ReadVisor() { return !lines.AtEnd() ? lines.Word() : usualVisor; }
    void Make(const std::string& kind, const std::string& design, const Colours& colours, Properties words,
              const std::string& file, TEXTURE_TYPE type = TEX_DXT1);

    const fs::path source, target;
    SourceLines lines;
    std::map<std::string, Rider> riders;
    std::map<std::string, Drawing> drawings;
    std::vector<fs::path> files;
};
}

/// "van_der_velde" as it is printed
static std::string Capitals(std::string key)
{
    for (char& letter : key)
        letter = letter == '_' ? ' ' : char(std::toupper(uint8_t(letter)));
    return key;
}

void Wardrobe::ReadRiders()
{
    const fs::path path = (source.parent_path() / lines.Word()).lexically_normal();
    ScriptState script;
    if (!script.Run(ReadSource(path), "riders"))
        lines.Fail(path.string() + " is no script");
    files.push_back(path);
    script.PushKey("riders");
    script.NextEntry(
        [this](const Scripting::LuaObject& key, const Scripting::LuaObject& value)
        {
            riders[key.GetString()] = {value.GetField("team").GetString(), value.GetField("number").GetInt()};
            return 0;
        });
    script.Pop();
}

Wardrobe::Colours Wardrobe::ReadColours()
{
    Colours colours;
    for (std::string& colour : colours)
    {
        colour = lines.Word();
        if (colour.size() != 6 || colour.find_first_not_of("0123456789abcdef") != std::string::npos)
            lines.Fail("a colour has six digits, such as d3201f");
    }
    return colours;
}

void Wardrobe::Make(const std::string& kind, const std::string& design, const Colours& colours,
                    Properties words, const std::string& file, TEXTURE_TYPE type)
{
    const fs::path path = source.parent_path() / kind / (design + ".svg");
    if (!fs::exists(path))
        lines.Fail("there is no drawing " + path.lexically_normal().string());
    const Drawing& drawing = drawings.try_emplace(path.string(), path.lexically_normal()).first->second;
    constexpr const char* names[] = {"--first", "--second", "--third"};
    for (size_t i = 0; i < colours.size(); ++i)
        words[names[i]] = "#" + colours[i];
    words["--dark"] = "#1b1d22";
    const Canvas canvas = drawing.Draw(drawing.Width(), drawing.Height(), "en", words);
    fs::create_directories((target / file).parent_path());
    SaveChange(target / (file + ".tex"), MakeTextureFile(MakeImage(canvas), {.type = type, .flags = 0}));
}

void Wardrobe::MakeRider(const std::string& team, const std::string& leathers, const Colours& colours)
{
    const std::string key = lines.Word(), helmet = lines.Word(), order = lines.Word();
    const auto rider = riders.find(key);
    if (rider == riders.end() || rider->second.team != team)
        lines.Fail("\"" + team + "\" has no rider \"" + key + "\"");
    if (order.size() != 3 || order.find_first_not_of("123") != std::string::npos)
        lines.Fail("expected the order of a helmet's colours, such as 123");
    Colours own;
    for (size_t i = 0; i < 3; ++i)
        own[i] = colours[size_t(order[i] - '1')];
    const Properties words = {{"--number", std::to_string(rider->second.number)},
                              {"--name", Capitals(key)},
                              {"--team", Capitals(team)},
                              {"--visor", "#" + ReadVisor()}};
    Make("leathers", leathers, colours, words, "textures/" + key);
    Make("helmets", helmet, own, words, "textures/" + key + "_helmet");
    rider->second.isDressed = true;
}

std::vector<fs::path> Wardrobe::MakeAll()
{
    std::string team, leathers;
    Colours colours;
    std::vector<std::string> teams;
    while (lines.NextLine())
    {
        if (lines.IsIndented())
        {
            MakeRider(team, leathers, colours);
            lines.EndLine();
            continue;
        }
        const std::string word = lines.Word();
        if (word == "riders")
            ReadRiders();
        else if (word == "team")
        {
            teams.push_back(team = lines.Word());
            leathers = lines.Word();
            colours = ReadColours();
        }
        else if (word == "leathers")
        {
            const std::string name = lines.Word(), maker = lines.Word();
            Make(word, name, ReadColours(), {{"--number", ""}, {"--name", ""}, {"--team", Capitals(maker)}},
                 "custom/" + name, TEX_RGB24);
        }
        else if (word == "helmet")
        {
            const std::string name = lines.Word(), design = lines.Word();
            const Colours own = ReadColours();
            Make("helmets", design, own, {{"--number", ""}, {"--visor", "#" + ReadVisor()}},
                 "custom/" + name);
        }
        else if (word == "host")
        {
            const std::string name = lines.Word(), design = lines.Word();
            const Colours own = ReadColours();
            Make("hosts", design, own, {{"--team", "TARVEX"}}, "hosts/" + name);
            Make("hosts", "face", own, {{"--skin", "#" + lines.Word()}, {"--hair", "#" + lines.Word()}},
                 "hosts/" + name + "_face");
            lines.Word(); // the pose
        }
        else
            lines.Fail("unknown word \"" + word + "\"");
        lines.EndLine();
    }
    for (const auto& [key, rider] : riders)
        if (!rider.isDressed && std::find(teams.begin(), teams.end(), rider.team) != teams.end())
            throw std::runtime_error(source.string() + ": " + key + " of \"" + rider.team +
                                     "\" has no clothes");
    files.push_back(source);
    for (const auto& [name, drawing] : drawings)
    {
        const std::vector<fs::path> more = drawing.Files();
        files.insert(files.end(), more.begin(), more.end());
    }
    return files;
}

std::vector<fs::path> MakeOutfits(const fs::path& source, const fs::path& target)
{
    return Wardrobe(source, target).MakeAll();
}
