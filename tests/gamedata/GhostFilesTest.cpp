#include "gamedata/GhostFiles.h"

#include "Database.h"
#include "Recording.h"
#include "TestFolder.h"
#include "core/Cheats.h"
#include "core/SettingsLines.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/RecordLoading.h"

TEST(RecordedStreams, AreStoredWholeAndCleared)
{
    Recording recording(ghostStreamSize);
    recording.memory.back() = std::byte('x'); // left from another race

    StreamHeader header;
    std::vector<std::byte> content;
    ASSERT_TRUE(StoreStream(recording.stream, header, content));
    EXPECT_EQ(header.length, 131072u);
    EXPECT_EQ(content.size(), 131072u);
    EXPECT_EQ(content.back(), std::byte(0));

    const auto found = FindStoredStream(header, content);
    ASSERT_TRUE(found);
    Recording other(ghostStreamSize, 0);
    CopyStream(*found, other.stream);
    EXPECT_TRUE(HasValidLinks(other.stream));
    EXPECT_EQ(other.stream.buffer.data(), other.memory.data());
    EXPECT_EQ(other.stream.size, recording.stream.size);
    EXPECT_EQ(other.stream.lapTime, 5000);
    EXPECT_FALSE(other.stream.lapInvalid);
    EXPECT_EQ(other.At(other.stream.first).endOfInputs, recording.At(recording.stream.first).endOfInputs);
}

TEST(RecordedStreams, WithBrokenLinksAreRefused)
{
    const StreamPosition second = []
    {
        Recording r(4096);
        return r.At(r.stream.first).next;
    }();
    const struct
    {
        const char* what;
        void (*damage)(Recording&, Keyframe& second);
    } cases[] = {
        {"a circle", [](Recording& r, Keyframe& k) { k.next = r.stream.first; }},
        {"a link to itself", [](Recording& r, Keyframe& k) { k.next = r.At(r.stream.first).next; }},
        {"a link beyond the end", [](Recording&, Keyframe& k) { k.next = StreamPosition(100'000); }},
        {"a raw address", [](Recording&, Keyframe& k) { std::memcpy(&k.next, "\x10\x20\x30\x40", 4); }},
        {"a crooked link",
         [](Recording& r, Keyframe& k) { k.next = StreamPosition(r.stream.last.Offset() + 1); }},
        {"no way to the last", [](Recording&, Keyframe& k) { k.next = {}; }},
        {"another one before", [](Recording& r, Keyframe& k) { k.previous = r.stream.last; }},
        {"no inputs' end", [](Recording&, Keyframe& k) { k.endOfInputs = {}; }},
        {"inputs before their keyframe", [](Recording& r, Keyframe& k) { k.endOfInputs = r.stream.first; }},
        {"inputs over the next",
         [](Recording& r, Keyframe& k) { k.endOfInputs = StreamPosition(r.stream.size); }},
        {"an unknown bike", [](Recording&, Keyframe& k) { k.target = maxRaceBikes; }},
        {"an end too early", [](Recording& r, Keyframe&) { r.stream.size = r.stream.last.Offset() + 27; }},
        {"an end beyond the buffer", [](Recording& r, Keyframe&) { r.stream.size = 4097; }},
        {"nothing recorded", [](Recording& r, Keyframe&) { r.stream.first = r.stream.last = {}; }},
    };
    for (const auto& c : cases)
    {
        Recording recording(4096);
        ASSERT_TRUE(HasValidLinks(recording.stream));
        Keyframe keyframe = recording.At(second);
        c.damage(recording, keyframe);
        recording.Put(second, keyframe);
        EXPECT_FALSE(HasValidLinks(recording.stream)) << c.what;
        StreamHeader header;
        std::vector<std::byte> content;
        EXPECT_FALSE(StoreStream(recording.stream, header, content)) << c.what;
    }
}

struct Ghosts : TestFolder
{
    Ghosts()
    {
        AssetScript::CatchLog();
        ExecuteConfigLine("load/do_load = true");
        ExecuteConfigLine("load/do_save = true");
        std::filesystem::create_directories(base / "save/Player Ann");
        std::filesystem::create_directories(base / "save/Player Bob");
        bike.type = BikeType::Human;
        bike.SetRiderName("Ann");
        questions.clear();
        answer = 1;
        AskPlayerHook =
            [](const std::string&, const std::vector<std::string>& buttons, std::function<void(int)> answered)
        {
            questions.push_back(int(buttons.size()));
            answered(answer);
        };
    }
    ~Ghosts() override
    {
        ExecuteConfigLine("load/do_load = false");
        ExecuteConfigLine("load/do_save = false");
        AskPlayerHook = nullptr;
        chosenGhost.clear();
        recordLessonGhosts = false;
        ResetCheatFlags();
        LogSink = nullptr;
        EXPECT_EQ(readErrors, 0);
    }
    static void SetUpTestSuite() { LoadDatabase(); }

    /// The rider's name, or empty when there is no ghost.
    std::string Load(GhostSource source = GhostSource::Player, const std::string& folder = ann, int track = 2)
    {
        int calls = 0;
        std::string name;
        LoadBuiltInGhost(source, folder, track, loaded.stream,
                         [&](const PackedBike* packed)
                         {
                             ++calls;
                             name = packed ? packed->fullName : "";
                         });
        EXPECT_EQ(calls, 1);
        EXPECT_EQ(HasValidLinks(loaded.stream), !name.empty());
        return name;
    }
    void Damage(const std::string& path, size_t at = 600)
    {
        std::string content = Read(path);
        content[at] ^= 0x20;
        Write(path, content);
    }
    /// Turns a saved ghost into one that comes with the game.
    void Ship(const std::string& from, const std::string& to)
    {
        const std::string main = Read(from), stream = Read(from + "_");
        Write(to, main.substr(0, main.size() - 4));
        Write(to + "_", stream.substr(0, 34) + std::string(20, '?') + stream.substr(34));
    }

    static inline const std::string ann = "save(noassert)|Player Ann", bob = "save(noassert)|Player Bob";
    BikeGameData& bike = bikeGameData[0];
    Recording recording{ghostStreamSize}, loaded{ghostStreamSize};
    static inline std::vector<int> questions; ///< by their number of buttons
    static inline int answer;
};

TEST_F(Ghosts, AreKeptForEachTrack)
{
    EXPECT_EQ(Load(), "");
    EXPECT_EQ(LoadGhostSlot(ann, 2), GhostSlot::Empty);
    ASSERT_TRUE(SaveGhost(ann, 2, recording.stream, bike));
    EXPECT_EQ(Read("save/Player Ann/ghost2").size(), 994u);
    EXPECT_EQ(Read("save/Player Ann/ghost2_").size(), 131110u);
    EXPECT_EQ(LoadGhostSlot(ann, 2), GhostSlot::Ready);
    EXPECT_EQ(Load(), "Ann");
    EXPECT_EQ(loaded.memory, recording.memory);
    EXPECT_EQ(loaded.stream.lapTime, 5000);
    EXPECT_EQ(Load(GhostSource::Player, ann, 3), "");
    EXPECT_EQ(Load(GhostSource::Player, ""), "") << "a guest";
    EXPECT_EQ(questions.size(), 0u);

    EXPECT_TRUE(CopyGhostSlot(ann, bob, 2));
    EXPECT_EQ(Load(GhostSource::Player, bob), "Ann");
    EXPECT_FALSE(CopyGhostSlot(ann, bob, 3)) << "there is none, and nothing is made of it";
    EXPECT_FALSE(Exists("save/Player Bob/ghost3"));
    EXPECT_FALSE(CopyGhostSlot(ann, "", 2));

    EXPECT_TRUE(SaveGhostSlot(ann, 2));
    EXPECT_EQ(LoadGhostSlot(ann, 2), GhostSlot::Empty);
    EXPECT_EQ(Load(), "");
    EXPECT_EQ(questions.size(), 0u);

    EXPECT_TRUE(SaveGhostSlot(ann, 2, recording.stream, PackBikeGameData(bike)));
    EXPECT_EQ(LoadGhostSlot(ann, 2), GhostSlot::Ready);
    EXPECT_EQ(Load(), "Ann");
}

TEST_F(Ghosts, ThatAreDamagedAreReplacedOnlyWhenThePlayerSaysSo)
{
    ASSERT_TRUE(SaveGhost(ann, 2, recording.stream, bike));
    const std::string main = Read("save/Player Ann/ghost2"), stream = Read("save/Player Ann/ghost2_");
    const std::pair<const char*, std::function<void()>> damages[] = {
        {"a changed byte", [&] { Damage("save/Player Ann/ghost2"); }},
        {"a link in the stream", [&] { Damage("save/Player Ann/ghost2_", 38 + offsetof(Keyframe, next)); }},
        {"no stream", [&] { std::filesystem::remove(base / "save/Player Ann/ghost2_"); }},
        {"a bike of another game",
         [&]
         {
             GhostHeader header;
             std::memcpy(&header, main.data() + 6, sizeof header);
             header.bike.bikeModelIndex = 1000;
             WriteSaveRecord({ann + "/ghost2", 5, std::as_writable_bytes(std::span(&header, 1))});
         }},
    };
    for (const auto& [what, damage] : damages)
    {
        Write("save/Player Ann/ghost2", main);
        Write("save/Player Ann/ghost2_", stream);
        damage();
        EXPECT_EQ(LoadGhostSlot(ann, 2), GhostSlot::Damaged) << what;
        EXPECT_FALSE(CopyGhostSlot(ann, bob, 2)) << what;
        EXPECT_EQ(questions.size(), 0u) << what;

        answer = 1;
        EXPECT_EQ(Load(), "") << what;
        EXPECT_EQ(questions, std::vector{2}) << what;
        const std::string kept = Read("save/Player Ann/ghost2");
        EXPECT_FALSE(SaveGhost(ann, 2, recording.stream, bike))
            << "the player wants to keep the file: " << what;
        EXPECT_EQ(Read("save/Player Ann/ghost2"), kept) << what;

        answer = 0;
        EXPECT_EQ(Load(), "") << what;
        EXPECT_EQ(LoadGhostSlot(ann, 2), GhostSlot::Empty) << what;
        EXPECT_TRUE(SaveGhost(ann, 2, recording.stream, bike)) << what;
        questions.clear();
    }
}

/// When the ghost only rides the best lap of the present race, that lap may be slower than the one that is kept.
TEST_F(Ghosts, GiveWayToBetterLapsOnly)
{
    RecordedStream& lap = recording.stream;
    const struct
    {
        int time;
        bool isInvalid, isSaved;
    } laps[] = {{5000, true, true},  {4900, true, true},   {6000, false, true}, {6000, false, false},
                {4000, true, false}, {6100, false, false}, {5999, false, true}};
    for (const auto& [time, isInvalid, isSaved] : laps)
    {
        lap.lapTime = time;
        lap.lapInvalid = isInvalid;
        EXPECT_EQ(SaveGhost(ann, 2, lap, bike), isSaved) << time;
    }
    Load();
    EXPECT_EQ(loaded.stream.lapTime, 5999);
}

TEST_F(Ghosts, OfTheGameAreRemovedOnlyWhenTheyWereChosen)
{
    ASSERT_TRUE(SaveGhost(ann, 2, recording.stream, bike));
    const std::string lesson = FormatText("pcdata/tracks/%s/tutorial/ghosts", tracks[2].filename);
    Ship("save/Player Ann/ghost2", lesson);
    Ship("save/Player Ann/ghost2", "ghost/ghosts/track_2/expert/ghost");
    Write("ghost/ghosts/track_2/novice/ghost", "another one");
    std::filesystem::remove(base / "save/Player Ann/ghost2");

    EXPECT_EQ(Load(GhostSource::Lesson), "Ann");
    chosenGhost = "expert";
    EXPECT_EQ(Load(), "Ann");

    answer = 0;
    Damage(lesson + "_", 58 + offsetof(Keyframe, next));
    EXPECT_EQ(Load(GhostSource::Lesson), "");
    EXPECT_EQ(questions, std::vector{0}) << "the player is only told";
    EXPECT_TRUE(Exists(lesson));

    questions.clear();
    Damage("ghost/ghosts/track_2/expert/ghost_", 58 + offsetof(Keyframe, next));
    answer = 1;
    EXPECT_EQ(Load(), "");
    EXPECT_TRUE(Exists("ghost/ghosts/track_2/expert/ghost"));
    answer = 0;
    EXPECT_EQ(Load(), "");
    EXPECT_EQ(questions, (std::vector{2, 2}));
    EXPECT_FALSE(Exists("ghost/ghosts/track_2/expert"));
    EXPECT_TRUE(Exists("ghost/ghosts/track_2/novice/ghost"));
    EXPECT_EQ(chosenGhost, "");

    for (const char* name : {"*", "..", "../track_2"})
    {
        chosenGhost = name;
        EXPECT_EQ(Load(), "") << "not a ghost, but the player has none either: " << name;
    }
    EXPECT_EQ(questions.size(), 2u);
    EXPECT_TRUE(Exists("ghost/ghosts/track_2/novice/ghost"));
}

TEST_F(Ghosts, AreNotMadeOfLapsThatDontCount)
{
    initCheats[Cheat::ReverseTrack] = true;
    EXPECT_FALSE(SaveGhost(ann, 2, recording.stream, bike));
    recordLessonGhosts = true;
    EXPECT_TRUE(SaveGhost(ann, 2, recording.stream, bike));
    EXPECT_TRUE(Exists(FormatText("ghost/Tarvex3/Ghosts/%s_ghosts", tracks[2].filename)));
    EXPECT_TRUE(std::filesystem::is_empty(base / "save/Player Ann"));
    recordLessonGhosts = false;
    initCheats[Cheat::ReverseTrack] = false;

    for (const char* line : {"load/do_load = false", "load/do_save = false"})
    {
        ExecuteConfigLine(line);
        EXPECT_FALSE(SaveGhost(ann, 2, recording.stream, bike));
        EXPECT_FALSE(SaveGhostSlot(ann, 2));
        ExecuteConfigLine("load/do_load = true");
    }
    EXPECT_TRUE(std::filesystem::is_empty(base / "save/Player Ann"));
    ExecuteConfigLine("load/do_save = true");

    ASSERT_TRUE(SaveGhost(ann, 2, recording.stream, bike));
    chosenCheats[Cheat::Turbo] = true;
    EXPECT_EQ(Load(), "");
    chosenCheats[Cheat::Turbo] = false;
    EXPECT_EQ(Load(), "Ann");
}
