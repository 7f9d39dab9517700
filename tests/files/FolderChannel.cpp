#include "TestFolder.h"

#include <thread>

struct FolderChannel : TestFolder
{
};

TEST_F(FolderChannel, ReadsNumbers)
{
    Write("pcdata/a/numbers", std::string("\1\2\3\4\5\6\7\0\0\x80\x3F!", 12));
    Loader loader("a/numbers");
    EXPECT_EQ(loader.ReadU8(), 1);
    EXPECT_EQ(loader.ReadU16(), 0x0302);
    EXPECT_EQ(loader.ReadU32(), 0x07060504u);
    EXPECT_EQ(loader.ReadFloat(), 1.0f);
    EXPECT_EQ(loader.BytesLeft(), 1);
    EXPECT_EQ(readErrors, 0);

    EXPECT_EQ(loader.ReadU32(), 0u);
    EXPECT_EQ(lastReadError, ChannelError::EndOfData);
    EXPECT_FALSE(loader.Close());

    Loader text("a/numbers");
    text.Seek(11);
    char rest[] = "rest";
    EXPECT_EQ(text.Read(rest, 4), 1u);
    EXPECT_STREQ(rest, "!") << "what is missing is cleared";
}

/// A file of several blocks, read and sought in every way: what is read is always what the file holds there.
TEST_F(FolderChannel, SeeksAcrossBlocks)
{
    std::vector<std::byte> content(100'000);
    for (size_t i = 0; i < content.size(); ++i)
        content[i] = std::byte(i * 7 + i / 251);
    Write("pcdata/big", content);

    Loader loader("(noassert)|big");
    const int positions[] = {0, 16383, 16380, 40'000, 39'999, 99'990, 5, 70'000, 50'001};
    for (const int position : positions)
    {
        loader.Seek(position);
        ASSERT_EQ(loader.Tell(), position);
        uint32_t expected;
        std::memcpy(&expected, &content[size_t(position)], 4);
        ASSERT_EQ(loader.ReadU32(), expected) << position;
        loader.Seek(-2, true);
        ASSERT_EQ(loader.ReadU8(), uint8_t(content[size_t(position) + 2])) << position;

        std::vector<std::byte> part(20'000);
        const size_t there = std::min(part.size(), content.size() - size_t(position) - 3);
        ASSERT_EQ(loader.Read(part.data(), there), there);
        ASSERT_TRUE(std::equal(part.begin(), part.begin() + there, &content[size_t(position) + 3]))
            << position;
    }

    loader.Seek(100'000);
    EXPECT_EQ(loader.Tell(), 70'004) << "a seek to the very end is ignored";
    loader.Seek(100'001);
    EXPECT_EQ(loader.Error(), ChannelError::EndOfData);
}

TEST_F(FolderChannel, NamesIgnoreCaseAndSlashesAndStayInside)
{
    Write("pcdata/Cards/Ati.cfg", "ati");
    Write("pcdata/Cards/ati.CFG", "other");
    Write("secret", "!");
    for (const char* path : {"cards/ati.cfg", "data|CARDS\\.\\x\\..\\Ati.cfg", "Cards/Ati.cfg"})
        EXPECT_EQ(ReadWholeFile(path).size(), 3u) << path;
    EXPECT_EQ(ReadWholeFile("Cards/ati.CFG").size(), 5u) << "the exact name wins";

    for (const char* path : {"data(noassert)|../secret", "data(noassert)|Cards\\..\\..\\secret"})
    {
        ChannelError error;
        ReadWholeFile(path, &error);
        EXPECT_EQ(error, ChannelError::InvalidArgument) << path;
    }
    EXPECT_EQ(readErrors, 0);
}

TEST_F(FolderChannel, ReportsWhatIsMissing)
{
    const std::pair<const char*, ChannelError> cases[] = {
        {"data|nothing", ChannelError::FileNotFound},
        {"data|nowhere/nothing", ChannelError::PathNotFound},
        {"nochannel|x", ChannelError::PathNotFound},
        {"exe|pcdata", ChannelError::AccessDenied},
    };
    for (const auto& [path, expected] : cases)
    {
        readErrors = 0;
        EXPECT_EQ(Loader(path).Error(), expected) << path;
        EXPECT_EQ(readErrors, 1) << path;
        EXPECT_EQ(lastReadError, expected) << path;
    }
    EXPECT_EQ(CreateDirectory("save|"), ChannelError::AlreadyExists);
}

/// What a hook may do, drawing and ending the program, belongs to the main thread.
TEST_F(FolderChannel, CallsHooksOnTheMainThreadOnly)
{
    static int blocks;
    blocks = 0;
    FileReadHook = []
    {
        ++blocks;
        ReadWholeFile("data|small"); // as a loading screen may
    };
    Write("pcdata/music/song", std::string(40'000, 'x'));
    Write("pcdata/small", "1");
    std::thread(
        []
        {
            EXPECT_EQ(ReadWholeFile("music|song").size(), 40'000u);
            EXPECT_EQ(Loader("music|none").Error(), ChannelError::FileNotFound);
        })
        .join();
    EXPECT_EQ(blocks, 0);
    EXPECT_EQ(readErrors, 0);
    ReportErrorsOfOtherThreads();
    EXPECT_EQ(readErrors, 1);
    EXPECT_EQ(lastErrorPath, "music|none");

    ReadWholeFile("music|song");
    EXPECT_EQ(blocks, 3);
    FileReadHook = nullptr;
}

TEST_F(FolderChannel, HandlesKeepTheirFirstChannel)
{
    Write("save/x", "saved");
    Write("pcdata/x", "data");
    Loader loader("save|x");
    EXPECT_EQ(loader.BytesLeft(), 5);
    EXPECT_TRUE(loader.Open("data|x"));
    EXPECT_EQ(loader.BytesLeft(), 5);
}

TEST_F(FolderChannel, WritesAndAppends)
{
    {
        Saver saver("save|new");
        saver.WriteU16(0x6261);
        saver.Write("cdef", 4);
        EXPECT_TRUE(saver.Close());
    }
    EXPECT_EQ(Read("save/new"), "abcdef");
    Saver("stdio(a,t)|save/new").WriteU8('g');
    EXPECT_EQ(Read("save/new"), "abcdefg");
    Saver("save|NEW").WriteU8('x');
    EXPECT_EQ(Read("save/new"), "x") << "one file, whatever the letter case";
}

TEST_F(FolderChannel, FindsByPattern)
{
    for (const char* name : {"b.cfg", "A.cfg", "c.txt", "plain", ".hidden.cfg", "folder.cfg/x"})
        Write("pcdata/cards/" + std::string(name), "12345");
    const auto list = [](const char* pattern, bool directories)
    {
        std::string names;
        FileFinder finder(pattern, directories);
        while (const char* name = finder.NextMatch())
            names += name + std::string(" ");
        return names;
    };
    EXPECT_EQ(list("data|cards/*.CFG", false), "cards/A.cfg cards/b.cfg ");
    EXPECT_EQ(list("cards\\*.*", false), "cards/A.cfg cards/b.cfg cards/c.txt cards/plain ");
    EXPECT_EQ(list("cards/?.t*", false), "cards/c.txt ");
    EXPECT_EQ(list("cards/*", true), "cards/folder.cfg ");
    EXPECT_EQ(list("nowhere/*", false), "");
    EXPECT_EQ(readErrors, 0);
}

TEST_F(FolderChannel, RemovesTreesButNeverWhatLinksLeadTo)
{
    Write("save/Player Bob/profile", "1");
    Write("save/Player Bob/deep/.hidden", "1");
    Write("save/Player Ann/profile", "1");
    Write("outside/precious", "1");
    std::filesystem::create_directory_symlink(base / "outside", base / "save/Player Bob/link");

    EXPECT_EQ(RemoveDirectoryTree("save|Player Bob"), ChannelError::None);
    EXPECT_FALSE(Exists("save/Player Bob"));
    EXPECT_TRUE(Exists("outside/precious"));

    // A profile without a name, or called "*", must not take the others with it.
    RemoveDirectoryTree("save|");
    RemoveDirectoryTree("save|./");
    EXPECT_EQ(CreateDirectory("save(noassert)|Player *"), ChannelError::InvalidArgument);
    EXPECT_TRUE(Exists("save/Player Ann/profile"));
}

/// Nothing that the game reads whole is that long.
TEST_F(FolderChannel, FilesOfGigabytesAreRefused)
{
    for (const uintmax_t size : {uintmax_t(600) << 20, uintmax_t(5) << 30})
    {
        Write("pcdata/huge", "");
        std::filesystem::resize_file(base / "pcdata/huge", size); // takes no room
        ChannelError error{};
        EXPECT_TRUE(ReadWholeFile("(noassert)|huge", &error).empty());
        EXPECT_NE(error, ChannelError::None);
    }
}
