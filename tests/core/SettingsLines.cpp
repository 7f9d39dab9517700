#include "core/SettingsLines.h"

#include "core/TweakVariables.h"

#include <gtest/gtest.h>

#include <string>

TEST(SettingsLines, OneLineSetsOneVariable)
{
    const struct
    {
        const char* line;
        int value;
    } cases[] = {
        {"test/laps = 5", 5},      {"test/laps=5", 5},   {"TEST/LAPS  \t=   5 ", 5},
        {" test/laps = 5", 1},     {"test/laps 5", 1},   {"test/lap = 5", 1},
        {"test/laps more = 5", 5}, {"test/laps = x", 0}, {"", 1},
    };
    for (const auto& c : cases)
    {
        IntTweakVariable laps("test/laps", 1);
        EXPECT_EQ(ExecuteConfigLine(c.line), c.value != 1) << c.line;
        EXPECT_EQ(laps, c.value) << c.line;
    }

    StringTweakVariable<10> name("test/name", "");
    ExecuteConfigLine("test/name =  a = b  ");
    EXPECT_STREQ(name, "a = b  ");
}

TEST(SettingsLines, ACommandLineWordWins)
{
    IntTweakVariable laps("test/laps", 1);
    ExecuteConfigLine("test/laps=5", false, true);
    ExecuteConfigText("test/laps = 7\ntest/laps = 7\n", true); // however often a file says so
    EXPECT_EQ(laps, 5);
    EXPECT_FALSE(laps.setFromFile);
    laps = 8; // the program itself may still change it
    EXPECT_EQ(laps, 8);
}

TEST(SettingsLines, AnAnnotatedValueFollowsTheBike)
{
    const TweakKindFactors before = tweakKindFactors;
    tweakKindFactors = {.cornering = 0.5f, .throttle = 0.75f};

    const struct
    {
        const char* value;
        int result;
    } cases[] = {
        {"3 #! c: th 2 8", 6},
        {"3 #!C:TH:2 8", 6},
        {"3 #! c: ca [2] (8)", 0},
        {"3 #! c: bt 2 8", 2},
        {"3 #! c: zz 2 8", 3},
        {"3 #! c: n 2 8", 3},
        {"3 #! c: th 2", 3},
        {"3 #! c: th [2 8", 3},
        {"3 #! c: th", 3},
        {"3 #! c", 3},
        {"3 #!", 3},
        {"3 # three #! c: th 2 8", 3},
        {"3 #! c: th 2 900", 9},
    };
    for (const auto& c : cases)
    {
        IntTweakVariable x("test/x", 0, 0, 9);
        ExecuteConfigText("test/x = " + std::string(c.value));
        EXPECT_EQ(x, c.result) << c.value;
    }

    VectorTweakVariable v("test/v", 9, 9, 9);
    ExecuteConfigLine("test/v = (0 0 0) #! q: ca [1 2 3] [4 5 6]");
    EXPECT_EQ(v.GetValueText(), "(2.5, 3.5, 4.5)");
    tweakKindFactors = before;
}

TEST(SettingsLines, TextsHaveLinesAndComments)
{
    IntTweakVariable a("test/a", 0), b("test/b", 0), c("test/c", 0);
    ExecuteConfigText("# a file\r\ntest/a = 1 # one\r\n#test/b = 7\n\ntest/b=2\rtest/c = 3");
    EXPECT_EQ(a * 100 + b * 10 + c, 123);

    // A line has room for 1023 bytes; the rest is the next line.
    ExecuteConfigText("test/a = 4" + std::string(1013, ' ') + "test/b = 5\ntest/c = 6");
    EXPECT_EQ(a * 100 + b * 10 + c, 456);

    // Bytes that belong to no character, in a line too long: the reader must get past them.
    ExecuteConfigText(std::string(3000, '\x80') + "\ntest/c = 7");
    EXPECT_EQ(c, 7);
}
