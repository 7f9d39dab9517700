// The data scripts in assets/ as the game reads them. What is wrong in their fields stops the build.

#include "Database.h"
#include "TestFolder.h"
#include "files/DataFiles.h"
#include "gamedata/GameData.h"
#include <ctime>

TEST(AssetScripts, SpeakThePlayersLanguage)
{
    const struct
    {
        const char *language, *race, *lesson;
    } cases[] = {{"English", "Grand Prix of South Africa", "Braking"},
                 {"French", "Grand Prix d'Afrique du Sud", "Freiner"},
                 {"Japanese", "Grand Prix of South Africa", "Braking"}}; // not translated yet
    for (const auto& c : cases)
    {
        AssetScript tracks("tracks", c.language), tutorials("tutorials", c.language);
        EXPECT_EQ(tracks.GetKey("tracks").GetField("phakisa_2004").GetField("gp_name").GetString(), c.race);
        EXPECT_EQ(tutorials.GetKey("tutorials").GetField("braking").GetField("name").GetString(), c.lesson);
    }
}

struct StartUp : TestFolder
{
};

TEST_F(StartUp, ReadsAllScriptsQuickly)
{
    copy(ScriptFolder(), base / "pcdata/scripts");

    const std::clock_t start = std::clock();
    LoadGameTables();
    OpenScript("tutorials");
    OpenScript("eventbox_messages");
    const double milliseconds = double(std::clock() - start) * 1000 / CLOCKS_PER_SEC;

    printf("All data scripts of start-up: %.1f ms\n", milliseconds);
    EXPECT_LT(milliseconds, 50);
    EXPECT_EQ(readErrors, 0);
    EXPECT_EQ(FindTrackByName("lemans_2004"), 2);
}
