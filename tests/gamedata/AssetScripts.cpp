// The data scripts in assets/ are written by hand. What the game reads as 0 without a word, a wrong name or a
// forgotten field, is told here with its place.

#include "Database.h"
#include "TestFolder.h"
#include "files/DataFiles.h"
#include "platform/Clock.h"

#include <set>

using Scripting::LuaObject;
using Names = std::set<std::string>;

static Names NamesOf(EnumNames names)
{
    return {names.begin(), names.end()};
}

static Names KeysOf(const char* scriptName, const char* table)
{
    Names keys;
    AssetScript script(scriptName);
    script.GetKey(table).Next(
        [&](const LuaObject& key, const LuaObject&)
        {
            keys.insert(key.GetString());
            return 0;
        });
    return keys;
}

static void ForEachEntry(const char* scriptName, const char* table,
                         const std::function<void(const std::string& key, const LuaObject& entry)>& callback)
{
    AssetScript script(scriptName);
    script.GetKey(table).Next(
        [&](const LuaObject& key, const LuaObject& entry)
        {
            callback(key.GetString(), entry);
            return 0;
        });
}

TEST(AssetScripts, EveryReferenceResolves)
{
    const Names bikes = KeysOf("bikes", "bikes"), teams = KeysOf("teams", "teams"),
                tracks = KeysOf("tracks", "tracks"), riders = KeysOf("riders", "riders"),
                brands = KeysOf("liveries", "brands");
    const Names types = NamesOf(gameTypeNames), countries = NamesOf(countryCodes),
                weathers = NamesOf(realWeatherNames);
    const Names lessons = {"braking",    "chicane",    "cornering", "hairpin",
                           "powerslide", "racingline", "singlelap", "throttle"};

    const struct
    {
        const char *script, *table, *field;
        Names allowed;
        bool optional = false;
    } references[] = {
        {"bikes", "bikes", "type", types},
        {"bikes", "bikes", "championship", NamesOf(championshipNames)},
        {"riders", "riders", "type", types},
        {"riders", "riders", "team", teams},
        {"riders", "riders", "country", countries},
        {"riders", "riders", "bike_model", bikes},
        {"tracks", "tracks", "track_type", types},
        {"tracks", "tracks", "qualify_type", NamesOf(qualifyTypeNames)},
        {"tracks", "tracks", "country", countries},
        {"tracks", "tracks", "next_track", tracks},
        {"tracks", "tracks", "filename", tracks},
        {"tracks", "tracks", "real_weather_season_1", weathers, true},
        {"tracks", "tracks", "real_weather_season_2", weathers, true},
        {"tracks", "tracks", "real_weather_season_3", weathers, true},
        {"tracks", "tracks", "real_weather_season_4", weathers, true},
        {"liveries", "bikes", "type", types},
        {"liveries", "bikes", "model", bikes},
        {"liveries", "riders", "brand", brands},
        {"tutorials", "tutorials", "tutorial_name", lessons},
        {"tutorials", "tutorials", "track_name", tracks},
        {"tutorials", "tutorials", "rider_name", riders},
    };
    for (const auto& reference : references)
        ForEachEntry(reference.script, reference.table,
                     [&](const std::string& key, const LuaObject& entry)
                     {
                         const LuaObject value = entry.GetField(reference.field);
                         EXPECT_TRUE((reference.optional && value.IsNil()) ||
                                     reference.allowed.contains(value.GetString()))
                             << reference.script << ".lua: " << key << "." << reference.field << " is \""
                             << value.GetString() << '"';
                     });
}

TEST(AssetScripts, NothingIsForgotten)
{
    const struct
    {
        const char *script, *table;
        std::vector<const char*> fields;
    } records[] = {
        {"teams", "teams", {"name", "logo"}},
        {"bikes",
         "bikes",
         {"manufacturer", "model", "short_name", "params", "strokes", "engine", "category"}},
        {"riders",
         "riders",
         {"name", "bike_mesh", "rider_texture", "number", "cornering", "braking", "topspeed", "acceleration",
          "elo_rookie", "elo_pro", "elo_champion", "elo_legend", "replay_seeding"}},
        {"tracks",
         "tracks",
         {"name", "location_name", "gp_name", "position", "length", "num_turns", "real_laps"}},
        {"liveries",
         "bikes",
         {"bike_mesh", "short_desc", "cornering", "top_speed", "acceleration", "braking", "designs"}},
        {"liveries", "riders", {"name", "texture"}},
        {"liveries", "helmets", {"name", "texture"}},
        {"liveries", "brands", {"name", "texture"}},
        {"liveries", "logos", {"name", "texture", "group"}},
        {"tutorials", "tutorials", {"position", "name", "desc", "notes", "time_limit", "driving_aids"}},
        {"eventbox_messages", "event_box_messages", {"name", "desc"}},
    };
    for (const auto& record : records)
        ForEachEntry(record.script, record.table,
                     [&](const std::string& key, const LuaObject& entry)
                     {
                         for (const char* field : record.fields)
                             EXPECT_FALSE(entry.GetField(field).IsNil())
                                 << record.script << ".lua: " << key << " has no " << field;
                     });
}

TEST(AssetScripts, AiListNamesRidersOfTheClass)
{
    const Names riders = KeysOf("riders", "riders"), tracks = KeysOf("tracks", "tracks");
    ForEachEntry("ailist", "ailist",
                 [&](const std::string& track, const LuaObject& classes)
                 {
                     EXPECT_TRUE(tracks.contains(track)) << track;
                     for (const char* championship : championshipNames)
                     {
                         int entries = 0;
                         classes.GetField(championship)
                             .Next(
                                 [&](const LuaObject& rider, const LuaObject& result)
                                 {
                                     ++entries;
                                     EXPECT_TRUE(riders.contains(rider.GetString())) << rider.GetString();
                                     EXPECT_FALSE(result.GetField("time").IsNil()) << rider.GetString();
                                     return 0;
                                 });
                         EXPECT_LE(entries, 20) << track << "." << championship;
                     }
                 });
}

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

    const int64_t start = platform::Ticks();
    LoadTeams(*OpenScript("teams"));
    LoadBikeModels(*OpenScript("bikes"));
    LoadRiders(*OpenScript("riders"));
    const auto liveries = OpenScript("liveries");
    LoadLiveryTables(*liveries);
    LoadPixelLogoTable(*liveries);
    OpenScript("tutorials");
    OpenScript("eventbox_messages");
    LoadTrackDatabase(*OpenScript("tracks"));
    const double milliseconds = double(platform::Ticks() - start) * 1000 / platform::TicksPerSecond;

    printf("All data scripts of start-up: %.1f ms\n", milliseconds);
    EXPECT_LT(milliseconds, 50);
    EXPECT_EQ(readErrors, 0);
    EXPECT_EQ(FindTrackByName("lemans_2004"), 2);
}
