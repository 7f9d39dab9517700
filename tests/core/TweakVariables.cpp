#include "core/TweakVariables.h"

#include "core/SettingsLines.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <memory>
#include <string>

namespace
{
void SetText(TweakVariable& variable, const char* text)
{
    variable.SetFromTexts(0, text, text, true);
}

enum class Sky
{
    Clear,
    Grey,
    Rain
};
constexpr const char* skyNameTable[] = {"clear;blue", "grey;gray", "rain"};
constexpr EnumNames skyNames = skyNameTable;
}

TEST(TweakVariables, NumbersReadTheirText)
{
    const struct
    {
        const char* text;
        int value;
    } cases[] = {
        {"0x10", 16}, {"010", 8}, {" 7 laps", 7}, {"many", 0},
        {"70", 50},   {"-3", 0},  {"8 (2,6)", 6}, {"3000000000", 50},
    };
    for (const auto& c : cases)
    {
        IntTweakVariable laps("test/laps", 5, 0, 50);
        SetText(laps, c.text);
        EXPECT_EQ(laps, c.value) << c.text;
    }

    IntTweakVariable large("test/large", 0);
    SetText(large, "16777217"); // more than a float holds
    EXPECT_EQ(large, 16777217);
    large.SetFromTexts(0.5f, "-2147483648", "2147483647", false);
    EXPECT_EQ(large, 0);
    large.SetFromTexts(1.0f, "0", "2147483647", false);
    EXPECT_EQ(large, 2147483647);

    for (const char* text : {"nano", "infinite", "-inf", "x"})
    {
        FloatTweakVariable speed("test/speed", 5);
        SetText(speed, text);
        EXPECT_EQ(speed, 0.0f) << text;
    }

    unsigned char byte = 0;
    ByteTweakVariable shared("test/byte", &byte);
    SetText(shared, "300");
    EXPECT_EQ(byte, 44);
}

TEST(TweakVariables, NumbersShowTheirValueAndRange)
{
    const std::pair<float, const char*> cases[] = {
        {0.25f, "0.25"}, {3.0f, "3.0"}, {-2.5f, "-2.5"}, {0.0f, "0.0"}, {10000000.0f, "10000000"},
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(FloatTweakVariable("test/value", value).GetValueText(), text);

    EXPECT_EQ(FloatTweakVariable("test/value", 0).GetRangeText(), "( -1000000.0,1000000.0 )");
    EXPECT_EQ(IntTweakVariable("test/value", 0, 1, 50).GetRangeText(), "(1, 50)");
}

TEST(TweakVariables, NumbersBlendBetweenTwoEnds)
{
    IntTweakVariable power("test/power", 0, 0, 100);
    power.SetFromTexts(0.75f, "2", "9", false);
    EXPECT_EQ(power, 7); // 7.25, cut
}

TEST(TweakVariables, SwitchesKnowSeveralWords)
{
    for (const char* text : {"FALSE", "Off", "n", "0", "no # never"})
    {
        BoolTweakVariable rain("test/rain", true);
        SetText(rain, text);
        EXPECT_FALSE(rain) << text;
    }
    for (const char* text : {"yes", "maybe", "tru", "trues", ""}) // unknown words change nothing
    {
        BoolTweakVariable rain("test/rain", true);
        SetText(rain, text);
        EXPECT_TRUE(rain) << text;
    }
}

TEST(TweakVariables, EnumerationsKeepToAllowedValues)
{
    EnumTweakVariable<Sky> sky("test/sky", Sky::Clear, skyNames);
    SetText(sky, "GRAY");
    EXPECT_EQ(sky, Sky::Grey);
    EXPECT_EQ(sky.GetValueText(), "grey");

    SetText(sky, "rain (clear, gray, snow)");
    EXPECT_EQ(sky, Sky::Clear) << "the next allowed value, going round";
    EXPECT_EQ(sky.GetRangeText(), "( clear;blue, grey;gray )");
    sky.Disallow(0);
    EXPECT_EQ(sky, Sky::Grey);
    sky.Disallow(1);
    EXPECT_EQ(sky, Sky::Clear);
    EXPECT_EQ(sky.GetRangeText(), "(  )");

    BoolTweakVariable always("test/always", false);
    SetText(always, "on (on)");
    SetText(always, "off");
    EXPECT_TRUE(always);
}

TEST(TweakVariables, ListsAreCurves)
{
    FloatTweakList<3> curve("test/curve", 0, 20, {0, 10, 20});
    const std::pair<float, float> samples[] = {
        {-1.0f, 0.0f}, {0.25f, 5.0f}, {1.0f, 20.0f}, {1.5f, 20.0f}, {NAN, 0.0f}};
    for (const auto& [t, value] : samples)
        EXPECT_FLOAT_EQ(curve.Sample(t), value) << t;

    SetText(curve, "[ 1, 2.5 ] # 7");
    EXPECT_EQ(curve.GetValueText(), "[ 1.0, 2.5 ]");
    SetText(curve, "1 2 30 4 5"); // more than there is room for
    EXPECT_EQ(curve.GetValueText(), "[ 1.0, 2.0, 20.0 ]");
    SetText(curve, "");
    EXPECT_EQ(curve.GetValueText(), "[ ]");
    EXPECT_EQ(curve.Sample(0.5f), 0.0f);
}

TEST(TweakVariables, TextsAreCutWhereACharacterEnds)
{
    char record[4 + 1];
    StringTweakVariable<4> name("test/name", &record);
    SetText(name, "abc\u00e9");
    EXPECT_STREQ(record, "abc");
}

TEST(TweakVariables, KeysIgnoreCase)
{
    IntTweakVariable laps("test/Number Of/Laps", 5);
    EXPECT_EQ(FindTweakVariable("TEST/number of/laps"), &laps);
    EXPECT_EQ(FindTweakVariable("test/number of/lap"), nullptr);
    EXPECT_EQ(FindTweakVariable(""), nullptr);

    IntTweakVariable umlaut("test/M\u00dcLLER", 1);
    EXPECT_EQ(FindTweakVariable("test/m\u00fcller"), &umlaut) << "registered after a question";

    IntTweakVariable unnamed(nullptr, 1);
    {
        IntTweakVariable brief("test/brief", 1);
        EXPECT_EQ(FindTweakVariable("test/brief"), &brief);
    }
    EXPECT_EQ(FindTweakVariable("test/brief"), nullptr);
}

TEST(TweakVariables, TheRegistryHasNoLimit)
{
    constexpr int count = 20000;
    std::deque<std::string> keys;
    std::deque<IntTweakVariable> variables;
    for (int i = 0; i < count; ++i)
    {
        keys.push_back("test/many/" + std::to_string(i * 7919 % count));
        variables.emplace_back(keys.back().c_str(), i);
    }
    for (int i = 0; i < count; ++i)
        ASSERT_EQ(FindTweakVariable(keys[i].c_str()), &variables[i]);
    const auto all = AllTweakVariables();
    ASSERT_GE(all.size(), size_t(count));
    for (size_t i = 1; i < all.size(); ++i)
        ASSERT_LT(std::string(all[i - 1]->key), all[i]->key);
}
