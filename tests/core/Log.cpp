#include "core/Log.h"

#include "core/Language.h"
#include "core/Texts.h"
#include "core/TweakVariables.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>

using testing::ExitedWithCode;

// Without a display the boxes go to standard error, like a log without a file.

TEST(FatalPaths, SayWhyAndEndWithCode1)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(FatalError("no picture", "no device"), ExitedWithCode(1),
                "Fatal error:\nno picture\n\nno device\n.*fatal error: no picture\n\nno device");
    EXPECT_EXIT(
        ReadErrorAbort(4, "data|a.txt"), ExitedWithCode(1),
        "read error\ndata.a.txt: error 4\nError: A file of the game could not be read.\n\ndata.a.txt");
    EXPECT_EXIT(ShowLauncherStillRunning(), ExitedWithCode(1), "Error: The launcher is still running");
    EXPECT_EXIT(
        {
            FindTweakVariable("language")->SetFromTexts(0, "7", "7", true);
            ShowAlreadyRunning();
        },
        ExitedWithCode(1), "Fehler: Tarvex KVR 3 l\u00E4uft bereits");
}

TEST(FatalPaths, ASecondErrorStillEndsTheProgram)
{
    EXPECT_EXIT(
        {
            PrepareFatalBox = [] { FatalError("second"); };
            FatalError("first");
        },
        ExitedWithCode(1), "second");
}

TEST(Language, BySettingElseByLocale)
{
    TweakVariable& setting = *FindTweakVariable("language");
    const struct
    {
        const char* locale;
        const char* setting;
        const char* name;
    } cases[] = {
        {"de_AT.UTF-8", "0", "German"}, {"C.UTF-8", "0", "English"},    {"sv_SE.UTF-8", "0", "English"},
        {"", "0", "English"},           {"de_DE", "17", "Japanese"},    {"de_DE", "9", "English"},
        {"de_DE", "5", "English"},      {"fr_CA.UTF-8", "0", "French"},
    };
    setenv("LC_ALL", "", 1);
    setenv("LC_MESSAGES", "", 1);
    for (const auto& c : cases)
    {
        setenv("LANG", c.locale, 1);
        setting.SetFromTexts(0, c.setting, c.setting, true);
        EXPECT_STREQ(GetLanguageName(), c.name) << c.locale << ", " << c.setting;
    }
    setting.SetFromTexts(0, "0", "0", true);
}

static std::vector<std::byte> MessageFile(std::initializer_list<uint32_t> words, std::string_view texts)
{
    std::vector<std::byte> file(words.size() * 4 + texts.size());
    std::memcpy(file.data(), words.begin(), words.size() * 4);
    std::memcpy(file.data() + words.size() * 4, texts.data(), texts.size());
    return file;
}

TEST(Texts, ByTableAndEntry)
{
    using namespace std::literals;
    ASSERT_TRUE(InstallTextTable(1, MessageFile({2, 8, 12}, "Lap\0Pit\0"sv)));
    EXPECT_STREQ(LookupText(0x10000), "Lap");
    EXPECT_STREQ(LookupText(0x10001), "Pit");
    EXPECT_STREQ(LookupText(0x10002), "");
    EXPECT_STREQ(LookupText(42), "");
    EXPECT_STREQ(LookupText(0xFFFE0000), "");
    EXPECT_EQ(LookupText(NoText), nullptr);

    const struct
    {
        const char* fault;
        std::vector<std::byte> file;
    } damaged[] = {
        {"empty", {}},
        {"more entries than bytes", MessageFile({0x40000001, 8, 12}, "Lap\0Pit\0"sv)},
        {"a text outside the file", MessageFile({2, 8, 16}, "Lap\0Pit\0"sv)},
        {"a text inside the table", MessageFile({2, 4, 8}, "Lap\0Pit\0"sv)},
        {"a text without its end", MessageFile({2, 8, 12}, "Lap\0Pit"sv)},
    };
    for (const auto& c : damaged)
        EXPECT_FALSE(InstallTextTable(1, c.file)) << c.fault;
    EXPECT_STREQ(LookupText(0x10001), "Pit") << "what was good stays";
    EXPECT_TRUE(InstallTextTable(1, MessageFile({0}, "")));
    EXPECT_STREQ(LookupText(0x10000), "");
}
