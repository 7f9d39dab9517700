#include "TestFolder.h"
#include "common/Packers.h"
#include "files/MemoryCache.h"

struct WrappingChannels : TestFolder
{
};

TEST_F(WrappingChannels, ChecksumEndsTheFile)
{
    for (const auto& [options, trailer] : {std::pair{"", std::string("\x62\x78\x01\x00", 4)},
                                           std::pair{"(hash)", std::string("\xC1\xEC\x01\x00", 4)}})
    {
        const std::string path = "checksum" + std::string(options) + "|save(noassert)|t";
        Saver saver(path);
        saver.Write("abc", 3);
        EXPECT_TRUE(saver.Close());
        EXPECT_EQ(Read("save/t"), "abc" + trailer);
        EXPECT_EQ(ReadWholeFile(path).size(), 3u);
    }
    EXPECT_EQ(readErrors, 0);
    const std::pair<std::string, ChannelError> damaged[] = {
        {"abd\x62\x78\x01", ChannelError::ChecksumMismatch},
        {"abc", ChannelError::ChecksumMismatch},
        {"", ChannelError::ChecksumMismatch},
    };
    for (const auto& [content, expected] : damaged)
    {
        Write("save/t", content);
        EXPECT_EQ(Loader("checksum(noassert)|save|t").Error(), expected);
    }
    EXPECT_EQ(Loader("checksum(noassert)|save(noassert)|none").Error(), ChannelError::FileNotFound);
    EXPECT_EQ(readErrors, 0);
    EXPECT_EQ(Loader("checksum(noassert)|save|none").Error(), ChannelError::FileNotFound);
    EXPECT_EQ(readErrors, 1) << "a wrapped path needs a noassert of its own";
}

TEST_F(WrappingChannels, UnpackWhatAnotherChannelHolds)
{
    const std::vector<std::byte> plain(5000, std::byte('x'));
    Write("pcdata/a/packed", Pack(PackMethod::Lzss, plain));
    Loader loader("lzss|data|a/packed");
    EXPECT_EQ(loader.BytesLeft(), 5000);
    loader.Seek(4999);
    EXPECT_EQ(loader.ReadU8(), 'x');
    loader.Seek(3);
    EXPECT_EQ(loader.Tell(), 3);
}

TEST_F(WrappingChannels, CacheKeepsWhatSomebodyHolds)
{
    Write("pcdata/riders/a.bin", "first");
    ChannelError error = ChannelError::None;
    CachedFile held = AcquireCachedFile("riders/a.bin");
    Write("pcdata/riders/a.bin", "second");
    EXPECT_EQ(AcquireCachedFile("Riders/A.bin"), held);
    EXPECT_EQ(ReadWholeFile("cache|riders/a.bin").size(), 5u);
    held.reset();
    EXPECT_EQ(ReadWholeFile("cache|riders/a.bin").size(), 6u);

    EXPECT_EQ(AcquireCachedFile("(noassert)|riders/b.bin", &error), nullptr);
    EXPECT_EQ(error, ChannelError::FileNotFound);
    Write("pcdata/riders/b.bin", "there now");
    EXPECT_NE(AcquireCachedFile("(noassert)|riders/b.bin"), nullptr) << "a failed load is not kept";
}
