#include "app/SystemReport.h"

#include "TestFolder.h"
#include "core/TweakVariables.h"

struct SystemReport : TestFolder
{
};

TEST_F(SystemReport, OpensTheLog)
{
    WriteLogHeader("Linux build 1234");
    const std::string log = Read("tarvex.log");
    EXPECT_TRUE(log.starts_with("Tarvex (Linux build 1234)\n")) << log;
    EXPECT_NE(log.find("\nData path:  " + base.string() + "/pcdata/\n"), log.npos) << log;
    EXPECT_NE(log.find(" mhz\n"), log.npos) << log;
    EXPECT_EQ(log.find("Physical memory: 0 meg"), log.npos) << log;
}

TEST_F(SystemReport, RangesLineUp)
{
    const IntTweakVariable shortKey{"test/ten_x", 5, 0, 9};
    const IntTweakVariable longKey{"test/a_key_that_is_longer_than_the_column_of_the_ranges", 5, 0, 9};
    DumpSettings();
    const std::string log = Read("tarvex.log");
    EXPECT_TRUE(log.starts_with("Config settings:\n"));
    EXPECT_NE(log.find("\ttest/ten_x = 5" + std::string(37, ' ') + " (0, 9)\n"), log.npos);
    EXPECT_NE(log.find("ranges = 5 (0, 9)\n"), log.npos);
}
