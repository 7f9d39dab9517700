#include "gamedata/ReplayFiles.h"

#include "Recording.h"
#include "SavedGames.h"
#include "core/Cheats.h"
#include "gamedata/RaceSettings.h"

struct Replays : SavedGames
{
    Replays()
    {
        ApplyRaceSettings();
        AskPlayerHook =
            [](const std::string&, const std::vector<std::string>&, std::function<void(int)> answered)
        {
            ++messages;
            answered(0);
        };
        messages = 0;
    }
    ~Replays() override
    {
        ApplyRaceSettings();
        SetRaceConditions(Weather::Sunny, 2);
        ClearGrid();
    }

    void SetUpSomeRace()
    {
        SetRaceConditions(Weather::Rainy, 28, true, false);
        ClearGrid();
        AddComputerRacer(0, *GetBuiltInRider(30));
        AddComputerRacer(4, *GetBuiltInRider(31));
        bikeGameData[4].type = BikeType::Human;
        bikeGameData[4].playerNumber = 1;
    }
    bool Load(const std::string& name)
    {
        int calls = 0;
        bool loaded = false;
        LoadReplay(name, stream,
                   [&](bool good)
                   {
                       ++calls;
                       loaded = good;
                   });
        EXPECT_EQ(calls, 1);
        return loaded;
    }

    Recording recording{replayStreamSize, 20}, other{replayStreamSize, 1};
    RecordedStream& stream = other.stream;
    static inline int messages;
};

TEST_F(Replays, SetTheRaceUpAgain)
{
    SetUpSomeRace();
    raceSettings.mode = GameMode::SplitScreen;
    raceSettings.numLaps = 7;
    raceSettings.noCollisions = true;
    raceSettings.messages.winner = OverlayMessageOption::Remote;
    raceSettings.stunts.timeLimitScale = 80;
    raceSettings.timeLimit = 99;
    raceSettings.aiCatchUp = false;
    raceSettings.phases.umbrellaGirls = false;
    recording.stream.turbo = true;
    const uint64_t seed = raceSetup.seed = 0x123456789ABCDEF0;
    const std::string secondName = bikeGameData[4].fullName.Text();
    ASSERT_TRUE(SaveReplay("My race", recording.stream));
    EXPECT_TRUE(ReplayExists("My race"));
    const std::string main = Read("save/Replay My race/buffer");
    EXPECT_EQ(main.size(), 19210u);
    EXPECT_EQ(Read("save/Replay My race/buffer_").size(), 1048614u);
    EXPECT_EQ(main.substr(6 + 19080, 4), std::string("\x02\x04\0\0", 4)) << "mirror track and turbo";
    EXPECT_EQ(main.substr(6 + 19196, 4), std::string("\x63\0\0\0", 4));

    // Another race comes between.
    ApplyRaceSettings();
    SetRaceConditions(Weather::Sunny, 2, false, true);
    ClearGrid();
    AddComputerRacer(1, *GetBuiltInRider(3));

    ASSERT_TRUE(Load("My race"));
    EXPECT_EQ(messages, 0);
    EXPECT_EQ(other.memory, recording.memory);
    EXPECT_EQ(stream.size, recording.stream.size);
    EXPECT_TRUE(stream.turbo);
    EXPECT_FALSE(chosenCheats[Cheat::Turbo]) << "the player's own choice stays";
    EXPECT_TRUE(chosenCheats[Cheat::MirrorTrack]);
    EXPECT_FALSE(chosenCheats[Cheat::ReverseTrack]);
    EXPECT_TRUE(raceSetup.isReplay);
    EXPECT_EQ(raceSetup.track, 28);
    EXPECT_EQ(raceSetup.seed, seed);
    EXPECT_EQ(raceSettings.weather, Weather::Rainy);
    EXPECT_EQ(raceSettings.mode, GameMode::SplitScreen);
    EXPECT_EQ(raceSettings.numLaps, 7);
    EXPECT_TRUE(raceSettings.noCollisions);
    EXPECT_EQ(raceSettings.messages.winner, OverlayMessageOption::Remote);
    EXPECT_EQ(raceSettings.stunts.timeLimitScale, 80);
    EXPECT_EQ(raceSettings.timeLimit, 99);
    EXPECT_FALSE(raceSettings.aiCatchUp);

    for (int place = 0; place < maxRaceBikes; ++place)
        EXPECT_EQ(bikeGameData[place].type, place == 0   ? BikeType::AI
                                            : place == 4 ? BikeType::Human
                                                         : BikeType::Off);
    EXPECT_EQ(bikeGameData[4].playerNumber, -1);
    EXPECT_EQ(bikeGameData[4].fullName.Text(), secondName);
    EXPECT_EQ(bikeGameData[4].rider, nullptr);

    ApplyRaceSettings(); // the next race
    SetRaceConditions(Weather::Sunny, 2);
    EXPECT_FALSE(raceSetup.isReplay);
    EXPECT_EQ(raceSettings.messages.winner, OverlayMessageOption::Always);
    EXPECT_TRUE(raceSettings.aiCatchUp);
    EXPECT_TRUE(raceSettings.phases.umbrellaGirls);
    EXPECT_EQ(raceSettings.timeLimit, 120);
}

TEST_F(Replays, ThatCantBePlayedChangeNothing)
{
    SetUpSomeRace();
    ASSERT_TRUE(SaveReplay("Race", recording.stream));
    const std::string main = Read("save/Replay Race/buffer"), content = Read("save/Replay Race/buffer_");
    SetRaceConditions(Weather::Sunny, 2);
    const std::vector<std::byte> memory = other.memory;

    const struct
    {
        const char* what;
        size_t offset; ///< in the header
        int32_t value;
    } cases[] = {
        {"no stream", 0, 0},
        {"positions of another program", 4, 0x00400000},
        {"an end beyond the buffer", 28, int32_t(StreamPosition::base + replayStreamSize + 4)},
        {"an unknown rider kind", 32, 77},
        {"an unknown bike", 32 + 48, 28},
        {"a track without a road", 19088, 3},
        {"no track", 19088, -1},
        {"weather to be drawn", 19084, int32_t(Weather::Random)},
    };
    for (const auto& c : cases)
    {
        std::string data = main.substr(6, 19200);
        data.replace(c.offset, 4, std::string(reinterpret_cast<const char*>(&c.value), 4));
        ASSERT_TRUE(WriteSaveRecord(
            {"replay(noassert)|Replay Race/buffer", 5, std::as_writable_bytes(std::span(data))}));
        EXPECT_FALSE(Load("Race")) << c.what;
    }
    EXPECT_EQ(messages, int(std::size(cases))) << "the player is told each time";

    Write("save/Replay Race/buffer", main);
    std::filesystem::remove(base / "save/Replay Race/buffer_");
    EXPECT_FALSE(Load("Race"));
    EXPECT_FALSE(Exists("save/Replay Race/buffer_")) << "nothing is made in its place";
    EXPECT_FALSE(Load("No such race"));
    EXPECT_FALSE(Exists("save/Replay No such race"));
    EXPECT_EQ(raceSetup.track, 2);
    EXPECT_EQ(other.memory, memory);

    Write("save/Replay Race/buffer_", content);
    EXPECT_TRUE(Load("Race"));

    EXPECT_FALSE(SaveReplay("Nothing", Recording(replayStreamSize, 0).stream));
    WatchDisk(true);
    EXPECT_FALSE(SaveReplay("Full", recording.stream));
    platform::FileFaultHook = nullptr;
    EXPECT_FALSE(Exists("save/Replay Full"));
}

TEST_F(Replays, AreListedInPages)
{
    using namespace std::chrono_literals;
    const auto now = std::filesystem::file_time_type::clock::now();
    for (int i = 9; i >= 0; --i) // not in the order of their times
    {
        const std::string folder = "save/Replay " + std::string(1, char('j' - i));
        Write(folder + "/buffer", "x");
        // The last two have the same time: the name decides.
        last_write_time(base / folder, now - 1h * (i < 8 ? 9 - i : 1));
    }
    Write("save/Replay " + std::string(64, 'n') + "/buffer", "a name that nothing else could take");
    const auto names = [](const ReplayPage& page)
    {
        std::string text = page.moreBefore ? "<" : "";
        for (const SavedReplay& replay : page.replays)
            text += replay.name;
        return text + (page.moreAfter ? ">" : "");
    };
    const ReplayPage first = ListReplays(8);
    EXPECT_EQ(names(first), "jihgfedc>");
    const ReplayPage second = ListReplays(8, false, first.replays.back());
    EXPECT_EQ(names(second), "<ab");
    EXPECT_EQ(names(ListReplays(8, true, second.replays.front())), "jihgfedc>");
    EXPECT_EQ(names(ListReplays(3, true)), "<cab");
    EXPECT_EQ(names(ListReplays(2, true, first.replays[3])), "<ih>");

    for (const char* name : {"*", "", "a/../b", "missing"})
        EXPECT_FALSE(DeleteReplay(name)) << name;
    EXPECT_TRUE(DeleteReplay("a"));
    EXPECT_EQ(names(ListReplays(20)), "jihgfedcb");

    ExecuteConfigLine("load/do_load = false");
    EXPECT_EQ(names(ListReplays(8)), "");
    EXPECT_FALSE(ReplayExists("b"));
    EXPECT_FALSE(DeleteReplay("b"));
}

TEST_F(Replays, GhostsRideBesideThePlayer)
{
    SetUpSomeRace();
    const PackedBike loaded = PackBikeGameData(bikeGameData[4]);
    AddGhostRacers(&loaded);
    for (const int place : {1, 2})
    {
        EXPECT_EQ(bikeGameData[place].type, BikeType::Ghost);
        EXPECT_EQ(bikeGameData[place].playerNumber, -1);
        EXPECT_STREQ(bikeGameData[place].fullName, bikeGameData[place == 1 ? 4 : 0].fullName);
    }
}
