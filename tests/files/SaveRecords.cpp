#include "files/SaveRecords.h"
#include "TestFolder.h"
#include "core/SettingsLines.h"
#include "platform/Files.h"

#include <cstdlib>

#include <sys/resource.h>

using platform::FileError;

struct SaveRecords : TestFolder
{
    SaveRecords()
    {
        ExecuteConfigLine("load/do_load = true");
        ExecuteConfigLine("load/do_save = true");
        std::filesystem::create_directories(base / "save/Player Ann");
    }
    ~SaveRecords() override
    {
        ExecuteConfigLine("load/do_load = false");
        ExecuteConfigLine("load/do_save = false");
        platform::FileFaultHook = nullptr;
    }

    /// A record with a stream, all of one letter.
    struct Ghost
    {
        explicit Ghost(char letter) : data(984, std::byte(letter)), stream(40'000, std::byte(letter)) {}
        SaveRecord Record() { return {"save(noassert)|Player Ann/ghost3", 5, data, stream}; }
        bool Is(char letter) const { return *this == Ghost(letter); }
        bool operator==(const Ghost&) const = default;
        std::vector<std::byte> data, stream;
    };
};

TEST_F(SaveRecords, HaveTheRightFormat)
{
    std::vector<std::byte> data(3, std::byte('d')), stream(2, std::byte('s'));
    ASSERT_TRUE(WriteSaveRecord({"save(noassert)|Player Ann/x", 0x102, data, stream}));
    EXPECT_EQ(Read("save/Player Ann/x").substr(0, 9), std::string("\2\1\3\0\0\0ddd", 9));
    EXPECT_EQ(Read("save/Player Ann/x").size(), 13u);
    EXPECT_EQ(Read("save/Player Ann/x_"), "\2\1" + std::string(32, '\0') + std::string("\2\0\0\0ss", 6));
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(base / "save/Player Ann"), {}), 2);
}

/// Every step on the way to a saved record fails once, alone or as the program's last: the next load finds
/// the old record or the new one, and the next save works.
TEST_F(SaveRecords, SurviveAFailureAtEveryStep)
{
    static int countdown;
    static bool dead;
    const auto failOnce = [](const char*, const std::string&)
    { return countdown-- == 0 ? FileError::DiskFull : FileError::None; };
    const auto dieThere = [](const char*, const std::string&)
    {
        dead |= countdown-- == 0;
        return dead ? FileError::Other : FileError::None;
    };
    for (FileError (*fault)(const char*, const std::string&) : {+failOnce, +dieThere})
    {
        int steps = 0, kept = 0, replaced = 0;
        for (bool reached = true; reached; ++steps)
        {
            ASSERT_TRUE(WriteSaveRecord(Ghost('o').Record()));

            countdown = steps;
            dead = false;
            platform::FileFaultHook = fault;
            const bool written = WriteSaveRecord(Ghost('n').Record());
            reached = countdown < 0;
            platform::FileFaultHook = nullptr;

            Ghost ghost('?');
            ASSERT_EQ(ReadSaveRecord(ghost.Record()), RecordState::Intact) << "step " << steps;
            ASSERT_TRUE(ghost.Is('n') || (!written && ghost.Is('o'))) << "step " << steps;
            ++(ghost.Is('n') ? replaced : kept);

            ASSERT_TRUE(WriteSaveRecord(Ghost('l').Record())) << "step " << steps;
            ASSERT_EQ(ReadSaveRecord(ghost.Record()), RecordState::Intact);
            ASSERT_TRUE(ghost.Is('l'));
            ASSERT_EQ(std::distance(std::filesystem::directory_iterator(base / "save/Player Ann"), {}), 2);
        }
        EXPECT_GT(kept, 5);
        EXPECT_GT(replaced, 1);
    }
}

/// The system may limit how large a user's files get, and would normally end a program that goes beyond.
TEST_F(SaveRecords, ThatGrowTooLongAreSimplyNotSaved)
{
    ASSERT_TRUE(WriteSaveRecord(Ghost('o').Record()));
    const auto save = []
    {
        const rlimit limit{20'000, 20'000};
        setrlimit(RLIMIT_FSIZE, &limit);
        Saver controls("save(noassert)|controls"); // records are read back, other files aren't
        controls.Write(Ghost('n').stream.data(), 40'000);
        std::_Exit(controls.Close() || WriteSaveRecord(Ghost('n').Record()));
    };
    EXPECT_EXIT(save(), testing::ExitedWithCode(false), "");
    Ghost ghost('?');
    EXPECT_EQ(ReadSaveRecord(ghost.Record()), RecordState::Intact);
    EXPECT_TRUE(ghost.Is('o'));
}

TEST_F(SaveRecords, TellMissingFromDamaged)
{
    std::vector<std::byte> data(10, std::byte('a'));
    const SaveRecord record{"save(noassert)|Player Ann/profile", 41, data};
    EXPECT_EQ(ReadSaveRecord(record), RecordState::Missing);
    ASSERT_TRUE(WriteSaveRecord(record));
    const std::string good = Read("save/Player Ann/profile");
    for (const std::string& damaged : {"?" + good.substr(1), good.substr(0, 9), std::string()})
    {
        Write("save/Player Ann/profile", damaged);
        EXPECT_EQ(ReadSaveRecord(record), RecordState::Damaged);
        EXPECT_EQ(data, std::vector(10, std::byte('a')));
    }
    // Something else has the name: it can't be read, but it is not missing either.
    std::filesystem::create_directories(base / "save/folder");
    EXPECT_EQ(ReadSaveRecord({"save(noassert)|folder", 41, data}), RecordState::Damaged);
}

TEST_F(SaveRecords, NeedTheirStream)
{
    ASSERT_TRUE(WriteSaveRecord(Ghost('g').Record()));
    const std::string stream = Read("save/Player Ann/ghost3_");
    Ghost ghost('?');
    for (const std::string& damaged :
         {stream.substr(1), stream + "x", std::string(stream).replace(20, 1, "x")})
    {
        Write("save/Player Ann/ghost3_", damaged);
        ghost = Ghost('?');
        EXPECT_EQ(ReadSaveRecord(ghost.Record()), RecordState::Damaged);
        EXPECT_EQ(ghost.data, Ghost('\0').data) << "a header without its stream describes nothing";
        EXPECT_EQ(ghost.stream, Ghost('?').stream);
    }

    // Ghosts of the game's own data: no hash, twenty more bytes in the header.
    const std::string main = Read("save/Player Ann/ghost3");
    Write("pcdata/tracks/ghosts", main.substr(0, main.size() - 4));
    Write("pcdata/tracks/ghosts_", stream.substr(0, 34) + std::string(20, '?') + stream.substr(34));
    SaveRecord shipped = ghost.Record();
    shipped.path = "tracks/ghosts";
    EXPECT_EQ(ReadSaveRecord(shipped, true), RecordState::Intact);
    EXPECT_TRUE(ghost.Is('g'));
    shipped.path = "tracks/missing";
    EXPECT_EQ(ReadSaveRecord(shipped, true), RecordState::Missing);
    EXPECT_EQ(readErrors, 0);
}

TEST_F(SaveRecords, CanBeSwitchedOff)
{
    ExecuteConfigLine("load/do_load = false");
    ExecuteConfigLine("load/do_save = false");
    Ghost ghost('a');
    EXPECT_TRUE(WriteSaveRecord(ghost.Record()));
    EXPECT_EQ(ReadSaveRecord(ghost.Record()), RecordState::Intact);
    EXPECT_TRUE(ghost.Is('a'));
    EXPECT_TRUE(std::filesystem::is_empty(base / "save/Player Ann"));
}
