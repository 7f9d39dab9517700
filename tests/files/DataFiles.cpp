#include "files/DataFiles.h"
#include "TestFolder.h"
#include "core/Texts.h"
#include "core/TweakVariables.h"

using namespace std::literals;

struct DataFiles : TestFolder
{
};

static IntTweakVariable laps{"test/files/laps", 1, 0, 100};

TEST_F(DataFiles, TweakFile)
{
    Write("pcdata/a.params", "# laps\r\ntest/files/laps = 5 # five\r\ntest/files/nothing = 3");
    EXPECT_TRUE(LoadTweakFile("a.params"));
    EXPECT_EQ(laps, 5);
    Write("pcdata/zero.params", "a damaged \0 byte\ntest/files/laps = 6"sv);
    EXPECT_TRUE(LoadTweakFile("zero.params"));
    EXPECT_EQ(laps, 6) << "only its own line suffers";
    EXPECT_FALSE(LoadTweakFile("(noassert)|b.params"));
    EXPECT_EQ(readErrors, 0);
}

TEST_F(DataFiles, Script)
{
    Write("pcdata/scripts/bikes.English.lua", "bikes = { fast = { power = 12 } }");
    Write("pcdata/scripts/broken.English.lua", "broken = {");
    const auto script = OpenScript("bikes");
    EXPECT_EQ(script->GetKey("bikes").GetField("fast").GetField("power").GetInt(), 12);
    EXPECT_FALSE(OpenScript("broken")->HasKey("broken"));
    EXPECT_EQ(readErrors, 0);
    EXPECT_FALSE(OpenScript("missing")->HasKey("missing"));
    EXPECT_EQ(readErrors, 1);
}

TEST_F(DataFiles, Messages)
{
    Write("pcdata/text/English.msg", std::string("\2\0\0\0\x8\0\0\0\xB\0\0\0hi\0there", 21));
    EXPECT_TRUE(LoadMessageFile("", 0));
    EXPECT_STREQ(LookupText(1), "there");
    Write("pcdata/text/English.msg", std::string("\2\0\0\0\x8\0\0\0\xFF\0\0\0hi", 15));
    EXPECT_FALSE(LoadMessageFile("", 0));
    EXPECT_EQ(lastReadError, ChannelError::InvalidArgument);
}
