#include "core/Scripts.h"

#include "core/Log.h"
#include "core/Records.h"
#include "core/SettingsLines.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

using Scripting::LuaObject;

namespace
{
std::string logged;

/// Runs a script and keeps what it writes to the log.
bool RunScript(ScriptState& script, std::string_view text)
{
    void (*const sink)(const char*) = LogSink;
    logged.clear();
    LogSink = [](const char* line) { logged += line; };
    const bool done = script.Run(text, "bikes");
    LogSink = sink;
    return done;
}
}

TEST(Scripts, EveryGetterAcceptsEveryValue)
{
    ScriptState script;
    ASSERT_TRUE(
        RunScript(script, R"(values = {3.9, -3.9, "2.5", "text", true, false, 0, "", {}, 0xFF00FF00})"));
    script.PushKey("values");
    const struct
    {
        double number;
        int integer;
        const char* text;
        bool truth;
    } expected[] = {
        {3.9, 3, "3.9", true}, {-3.9, -3, "-3.9", true},
        {2.5, 2, "2.5", true}, {0, 0, "text", true},
        {0, 0, "", true},      {0, 0, "", false},
        {0, 0, "0", true},     {0, 0, "", true},
        {0, 0, "", true},      {4278255360.0, int(0xFF00FF00), "4278255360", true},
        {0, 0, "", false},
    };
    for (int i = 0; const auto& e : expected)
    {
        const LuaObject value = script.GetKey(++i);
        EXPECT_EQ(value.GetNumber(), e.number) << i;
        EXPECT_EQ(value.GetInt(), e.integer) << i;
        EXPECT_EQ(value.GetString(), e.text) << i;
        EXPECT_EQ(value.GetBool(), e.truth) << i;
        EXPECT_EQ(value.IsTable(), i == 9) << i;
        EXPECT_EQ(value.IsNil(), i == 11) << i;
        EXPECT_EQ(script.HasKey(i), i != 11) << i;
    }
}

TEST(Scripts, WalksLeaveTheTableOnTop)
{
    ScriptState script;
    ASSERT_TRUE(
        RunScript(script, "bikes = {red = {gears = 6}, blue = {gears = 5}, old = {gears = 4}} empty = {}"));
    script.PushKey("bikes");

    std::map<std::string, int> gears;
    EXPECT_EQ(script.NextEntry(
                  [&](const LuaObject& key, const LuaObject& value)
                  {
                      script.PushKeyObject(key); // left there: the walk itself tidies up
                      gears[key.GetString()] = script.GetKey("gears").GetInt();
                      EXPECT_EQ(value.GetField("gears").GetInt(), gears[key.GetString()]);
                      return 0;
                  }),
              0);
    EXPECT_EQ(gears, (std::map<std::string, int>{{"red", 6}, {"blue", 5}, {"old", 4}}));

    int calls = 0;
    const auto stop = [&](const LuaObject&, const LuaObject&) { return ++calls, 7; };
    EXPECT_EQ(script.NextEntry(stop), 7);
    EXPECT_EQ(calls, 1);
    EXPECT_TRUE(script.HasKey("red"));

    script.Pop();
    EXPECT_EQ(script.GetKey("empty").Next(stop), 0);
    EXPECT_EQ(script.GetKey("missing").Next(stop), 0);
    EXPECT_EQ(calls, 1);
    script.PushKey("missing");
    EXPECT_TRUE(script.GetKey("red").IsNil());
    EXPECT_EQ(script.NextEntry(stop), 0);
    script.Pop();
    script.Pop(); // once too often
    EXPECT_TRUE(script.HasKey("bikes"));
}

TEST(Scripts, BrokenScriptsAreLoggedAndLeaveWhatTheyMade)
{
    const std::pair<std::string, const char*> cases[] = {
        {"bikes = {}\nbikes = {", "bikes:2:"},
        {"bikes = {}\nbikes.red.gears = 6", "bikes:2:"},
        {"bikes = {}\nwhile true do end", "bikes:2: the script does not end"},
        {"bikes = {}\nlocal t = 'x'\nwhile true do t = t .. t end", "not enough memory"},
        {"\x1bLua\x51", "not a text"},
    };
    for (const auto& [text, message] : cases)
    {
        ScriptState script;
        EXPECT_FALSE(RunScript(script, text));
        EXPECT_NE(logged.find(message), std::string::npos) << logged;
        EXPECT_TRUE(RunScript(script, "after = 1")) << "the state stays usable";
        EXPECT_TRUE(script.HasKey("after"));
    }
}

namespace
{
struct Bike
{
    int gears = 9;
    float weight = 9;
    bool old = true;
    signed char letter = 'x';
    unsigned char colour = 9;
    char name[8] = "x";
    Spaghetto logo{"x"};
};

const ConceptList<Bike> bikeFields = ConceptList<Bike>()
                                         .Add("gears", &Bike::gears)
                                         .Add("weight", &Bike::weight)
                                         .Add("old", &Bike::old)
                                         .Add("letter", &Bike::letter)
                                         .Add("colour", &Bike::colour)
                                         .Add("name", &Bike::name)
                                         .Add("logo", &Bike::logo);
}

TEST(Records, TablesFillRecords)
{
    ScriptState script;
    ASSERT_TRUE(RunScript(script, R"(
        red = {gears = 2.9, weight = 1.5, old = 1, letter = "Xyz", colour = 300, name = "longer than that",
               logo = "wings"}
        bare = {}
        tuned = {gears = 6, name = "rocket", _tweakable = true})"));

    Bike red;
    bikeFields.ReadAll(script.GetKey("red"), red, "records/red");
    EXPECT_EQ(red.gears, 2);
    EXPECT_EQ(red.weight, 1.5f);
    EXPECT_TRUE(red.old);
    EXPECT_EQ(red.letter, 'X');
    EXPECT_EQ(red.colour, 44);
    EXPECT_STREQ(red.name, "longer ");
    EXPECT_STREQ(red.logo, "wings");
    EXPECT_EQ(FindTweakVariable("records/red/gears"), nullptr);

    for (const char* table : {"bare", "missing"})
    {
        Bike bare;
        bikeFields.ReadAll(script.GetKey(table), bare);
        EXPECT_EQ(bare.gears + bare.weight + bare.old + bare.letter + bare.colour, 0) << table;
        EXPECT_STREQ(bare.name, "");
        EXPECT_STREQ(bare.logo, "");
    }

    static Bike tuned; // its variables stay for the run
    bikeFields.ReadAll(script.GetKey("tuned"), tuned, "records/tuned");
    ExecuteConfigText("records/tuned/gears = 5\nrecords/tuned/name = comet");
    EXPECT_EQ(tuned.gears, 5);
    EXPECT_STREQ(tuned.name, "comet");
}

TEST(StringPool, SharesTextsAndTheirEndings)
{
    const Spaghetto helmet = InternText("red helmet");
    EXPECT_EQ(InternText("red helmet").Text(), helmet.Text());
    const Spaghetto tail = InternText("helmet");
    EXPECT_EQ(tail.Text(), helmet.Text() + 4);
    InternText("a helmet"); // ends alike, and sorts before the first
    EXPECT_EQ(InternText("helmet").Text(), tail.Text());
    EXPECT_STREQ(InternText("red"), "red");
    EXPECT_STREQ(InternText(""), "");
}
