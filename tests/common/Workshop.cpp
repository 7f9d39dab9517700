// The tools of the data workshop report a mistake with its file and line, and make nothing from it.

#include "RunTool.h"
#include "TestFolder.h"

#include <algorithm>

class Workshop : public TestFolder
{
protected:
    /// A copy of one of the folders of assets/, in which one text has been replaced.
    std::string Change(const std::string& folder, const std::string& file, const std::string& from,
                       const std::string& to)
    {
        const std::filesystem::path copy = base / folder;
        remove_all(copy);
        create_directories(copy.parent_path());
        std::filesystem::copy("assets/" + folder, copy, std::filesystem::copy_options::recursive);
        std::string text = Read(folder + "/" + file);
        const size_t at = text.find(from);
        EXPECT_NE(at, text.npos) << file << " has no " << from;
        if (at != text.npos)
            Write(folder + "/" + file, text.replace(at, from.size(), to));
        return copy;
    }
    /// The place of a text in a changed file, as the tools report it.
    std::string PlaceOf(const std::string& file, const std::string& word)
    {
        const std::string text = Read(file);
        const auto end = text.begin() + ptrdiff_t(std::min(text.find(word), text.size()));
        return (base / file).string() + ":" + std::to_string(1 + std::count(text.begin(), end, '\n')) + ": ";
    }
};

TEST_F(Workshop, ScriptsHoldWhatTheGameKnows)
{
    const struct
    {
        const char *file, *from, *to, *complaint;
    } cases[] = {
        {"riders", "country = \"ITA\", number = 1,", "contry = \"ITA\", country = \"ITA\", number = 1,",
         "there is no field \"contry\""},
        {"riders", "number = 1,", "number = \"one\",", "arcuri.number: a number is expected"},
        {"riders", "\"duffin\"", "\"dufin\"", "there is no rider \"dufin\""},
        {"tracks", "country = \"NED\"", "country = \"HOL\"", "assen_2004.country: a country is expected"},
        {"tracks", "next_track = \"rio_2004\"", "next_track = \"rio\"",
         "assen_2004.next_track: a track is expected"},
        {"tutorials", "driving_aids = { notes = true }", "driving_aids = { hints = true }",
         "there is no field \"hints\""},
        {"ailist", "tachikawa", "tachi", "there is no rider \"tachi\""},
    };
    for (const auto& c : cases)
    {
        const std::string file = std::string("scripts/") + c.file + ".lua";
        const std::string folder = Change("scripts", file.substr(8), c.from, c.to);
        const std::string complaint =
            RunTool("scripts " + folder + " assets/texts " + (base / "out").string());
        EXPECT_NE(complaint.find(PlaceOf(file, c.to) + c.complaint), complaint.npos) << complaint;
    }
}

TEST_F(Workshop, TextsKeepTheirMarkers)
{
    for (const auto& [language, word] : {std::pair("English", "for %"), {"French", "pour %"}})
    {
        const std::string file = std::string("texts/") + language + ".txt", changed = word + std::string("4");
        const std::string folder = Change("texts", file.substr(6), word + std::string("1"), changed);
        EXPECT_TRUE(RunTool("texts " + folder + " " + (base / "out").string())
                        .starts_with(PlaceOf(file, changed) + "its %1, %2 ... are not those of"));
    }
}

TEST_F(Workshop, SettingsStayInTheirRanges)
{
    const struct
    {
        const char *line, *complaint;
    } cases[] = {
        {"game/numlaps = 50", ""},
        {"game/numlaps = 51", "game/numlaps goes from (1, 50)"},
        {"game/num_laps = 5", "there is no setting \"game/num_laps\""},
        {"game/numlaps = five", "game/numlaps can't have this value"},
        {"gamedata/bike/0/sim/handling = 0.5 #! c: th 0.94 1.1", // for a beginner and a master
         "gamedata/bike/0/sim/handling goes from ( 0.0,1.0 )"},
        {"instance/type = barrel", ""},
        {"instance/type = barel", "instance/type can't have this value"},
        {"instance/type = bike", "this is no type of loose objects"},
    };
    for (const auto& c : cases)
    {
        Write("settings/x.params", "# a comment\n" + std::string(c.line) + "\n");
        const std::string place = (base / "settings/x.params").string() + ":2: ";
        EXPECT_EQ(RunTool("settings " + (base / "settings").string()),
                  *c.complaint ? place + c.complaint + "\n" : "");
    }
}

TEST_F(Workshop, ObjectsHaveAShape)
{
    Write("instances/cone.world", "");
    Write("ground/objects.txt", "cone 0 0 0 0\nconne 0 0 0 0\n");
    const std::string source = (base / "ground/objects.txt").string();
    EXPECT_EQ(RunTool("collision objects " + source + " " + (base / "out").string()),
              source + ":2: there is no object \"conne\"\n");
}
