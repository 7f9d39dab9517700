#include "TestFolder.h"
#include "core/Log.h"

struct LogFile : TestFolder
{
};

TEST_F(LogFile, StartsAfreshOnceAndIsCompleteAfterEachLine)
{
    Write("tarvex.log", "an earlier run\n");
    LogPrintf("one %d\n", 1);
    EXPECT_EQ(Read("tarvex.log"), "one 1\n");
    LogPrintf("two\n");
    {
        const LogBlock block;
        LogPrintf("three\n");
        LogPrintf("four\n");
    }
    EXPECT_EQ(Read("tarvex.log"), "one 1\ntwo\nthree\nfour\n");
}

TEST_F(LogFile, ReportsMissingFilesWhileNobodyElseDoes)
{
    ReadErrorHook = nullptr; // as during start-up
    Loader("data|text/English.msg");
    Loader("data(noassert)|cards/list.cfg");
    EXPECT_EQ(Read("tarvex.log"), "data|text/English.msg: error 3\n");
}

TEST_F(LogFile, NeedsNoPermission)
{
    std::filesystem::create_directories(base / "tarvex.log");
    LogPrintf("lost\n");
    EXPECT_EQ(readErrors, 0);
}
