#include "Recording.h"
#include "SavedGames.h"
#include "UseRecords.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/TextIds.h"

#include <ctime>
#include <filesystem>

struct Profiles : SavedGames
{
    std::string ProfileFile(const std::string& name) const
    {
        return Read("save/Player " + name + "/profile");
    }
};

TEST_F(Profiles, FilesHaveTheRightFormat)
{
    PlayerProfile& ann = CreateAndSignIn("Ann");
    ann.record.powerslideSensitivity = 7;
    ann.record.bestTimes[0][28] = {.isNew = 1, .time = 0x1234};
    ann.record.career.currency = 0x5678;
    AutoSaveSettingsAndProfiles();

    const std::string file = ProfileFile("Ann");
    ASSERT_EQ(file.size(), 6 + 160368 + 4);
    const auto word = [&](int offset)
    {
        int32_t value;
        std::memcpy(&value, &file[6 + offset], sizeof value);
        return value;
    };
    EXPECT_EQ(file.substr(0, 9), std::string("\x29\0\x70\x72\2\0Ann", 9));
    EXPECT_EQ(word(148 + 28 * 16 + 4), 0x1234);
    EXPECT_EQ(word(152), -1);
    EXPECT_EQ(word(1740), 2);
    EXPECT_EQ(word(1828 + 139716), 0x5678);
    EXPECT_EQ(word(141572), 7);
    EXPECT_EQ(word(141576 + 12 * 4), 12);
    EXPECT_EQ(uint8_t(file[6 + 141660]), 1);
    EXPECT_EQ(word(141660 + 156), 0x5550);

    const std::string settingsFile = Read("save/settings");
    ASSERT_EQ(settingsFile.size(), 6 + 100400 + 4);
    EXPECT_EQ(settingsFile.substr(6 + 88400, 4), std::string("Ann", 4));
}

TEST_F(Profiles, AreWrittenOnlyWhenChanged)
{
    CreateProfile("Bob");
    CreateAndSignIn("Ann");
    AutoSaveSettingsAndProfiles();
    const std::string bob = ProfileFile("Bob");

    WatchDisk(false);
    AutoSaveSettingsAndProfiles();
    SignOutAllProfiles();
    SignIn("Ann");
    SignIn("Ann", 3);
    AutoSaveSettingsAndProfiles();
    EXPECT_EQ(diskSteps, 0);

    GetPlayerProfile(3).record.rumble = 3;
    AutoSaveSettingsAndProfiles();
    EXPECT_GT(diskSteps, 0);
    EXPECT_EQ(ProfileFile("Ann")[6 + 1752], 3);
    EXPECT_EQ(ProfileFile("Bob"), bob);
}

/// The disk is full for a while: nothing that was on it is lost, the player hears of it once, and everything
/// is saved as soon as there is room.
TEST_F(Profiles, SurviveAFullDisk)
{
    PlayerProfile& ann = CreateAndSignIn("Ann");
    AutoSaveSettingsAndProfiles();
    const std::string profile = ProfileFile("Ann"), settingsFile = Read("save/settings");

    WatchDisk(true);
    for (int i = 1; i <= 3; ++i)
    {
        ann.record.career.currency = i;
        settings.OfferBestLap("Ann", 2, 4900 - i);
        AutoSaveSettingsAndProfiles();
    }
    EXPECT_EQ(saveFailures, 1);
    EXPECT_EQ(ProfileFile("Ann"), profile);
    EXPECT_EQ(Read("save/settings"), settingsFile);
    EXPECT_FALSE(CreateProfile("Cy"));
    EXPECT_FALSE(CreateProfile("Cy", "Ann"));
    LoadSettings(); // as the title page does

    WatchDisk(false);
    EXPECT_FALSE(Exists("save/Player Cy"));
    AutoSaveSettingsAndProfiles();
    SignOutAllProfiles();
    LoadSettings();
    EXPECT_EQ(SignIn("Ann").record.career.currency, 3);
    EXPECT_STREQ(settings.bestLaps[2][0].name, "Ann");
    EXPECT_EQ(settings.bestLaps[2][0].time, 4897);

    WatchDisk(true);
    GetPlayerProfile(0).record.career.currency = 4;
    AutoSaveSettingsAndProfiles();
    EXPECT_EQ(saveFailures, 2) << "a new trouble is told again";

    // Players who leave now are asked, and room is made in time.
    static int questions;
    questions = 0;
    AskPlayerHook = [](const std::string&, const std::vector<std::string>&, std::function<void(int)> answer)
    {
        diskIsFull = ++questions < 2;
        answer(1);
    };
    SignOutAllProfiles();
    EXPECT_EQ(questions, 2);
    EXPECT_EQ(SignIn("Ann").record.career.currency, 4);

    WatchDisk(true);
    GetPlayerProfile(0).record.career.currency = 5;
    AskPlayerHook = [](const std::string&, const std::vector<std::string>&, std::function<void(int)> answer)
    { answer(0); };
    SignOutAllProfiles();
    EXPECT_TRUE(ActivePlayers().empty());
}

/// A file with a part missing stays as it is, and so do the player's laps among the settings.
TEST_F(Profiles, DamagedOnesAreLeftAlone)
{
    PlayerProfile& ann = CreateAndSignIn("Ann");
    settings.OfferBestLap("Ann", 2, 4900);
    ann.record.bestTimes[0][2].time = 4900;
    AutoSaveSettingsAndProfiles();

    const auto survives = [&](const std::string& file)
    {
        SignOutAllProfiles();
        const std::string whole = Read(file);
        for (size_t length = 0; length < whole.size(); length += 4096)
        {
            SCOPED_TRACE(file + " cut to " + std::to_string(length));
            Write(file, whole.substr(0, length));
            LoadSettings();
            PlayerProfile& player = SignIn("Ann");
            player.record.rumble = 9;
            settings.OfferBestLap("Bob", 28, 4000 - int(length / 4096));
            AutoSaveSettingsAndProfiles();
            SignOutAllProfiles();
            ASSERT_EQ(Read(file), whole.substr(0, length));
        }
        Write(file, whole);
        LoadSettings();
        EXPECT_EQ(SignIn("Ann").record.bestTimes[0][2].time, 4900);
        EXPECT_STREQ(settings.bestLaps[2][0].name, "Ann");
    };
    survives("save/Player Ann/profile");
    SignIn("Ann").record.rumble = 2;
    survives("save/settings");
}

/// Somebody has filled a profile and the settings with numbers that lead nowhere, and made the hashes fit.
TEST_F(Profiles, ForeignOnesAreMadeHarmless)
{
    // Small numbers between large ones make tables whose rows are in use.
    const std::pair<uint32_t, uint32_t> patterns[] = {{0xFFFFFFFF, 0xFFFFFFFF}, {0x7FFFFFFF, 0x7FFFFFFF},
                                                      {0x80000000, 0x80000000}, {0x01010101, 0x01010101},
                                                      {0x7FC00000, 0x7FC00000}, {1000, 2},
                                                      {0x7FFFFFFF, 1},          {0x80000000, 2}};
    for (const auto& [even, odd] : patterns)
    {
        SCOPED_TRACE(even);
        const auto overwrite = [&](const std::string& path, int16_t version, size_t size)
        {
            std::vector<std::byte> data(size);
            for (size_t i = 0; i < size; i += 4)
                std::memcpy(&data[i], i / 4 % 2 == 0 ? &even : &odd, 4);
            ASSERT_TRUE(WriteSaveRecord({path, version, data}));
        };
        CreateProfile("Ann");
        SignOutAllProfiles();
        overwrite("save(noassert)|Player Ann/profile", PlayerProfile::fileVersion, sizeof(ProfileRecord));
        overwrite("settings(noassert)|settings", 22, sizeof(SettingsRecord));
        LoadSettings();
        PlayerProfile& player = SignIn("Ann");
        EXPECT_FALSE(player.Folder().empty());
        const auto checked = std::make_unique<ProfileRecord>(player.record);
        player.record.Check();
        EXPECT_TRUE(SameBytes(player.record, *checked)) << "one pass is enough";
        UseProfile(player);
        UseSettings();
    }
}

/// What makes foreign profiles harmless must not take away what the menus offer.
TEST_F(Profiles, KeepTheLastChoiceOfEachOption)
{
    ProfileRecord& ann = CreateAndSignIn("Ann").record;
    ann.rumble = PlayerGameData::maxRumble;
    ann.quickRace = {28, 3, int(Weather::Random), 28, 3, championshipCount - 1};
    ann.quickRaceDifficulty = difficultyCount - 1;
    ann.quickRaceLaps = raceLengthCount - 1;
    ann.timeTrialOption = ProfileRecord::BestLapOfRace;
    ann.powerslideSensitivity = BikeGameData::maxPowerslide;
    ann.appearance = ProfileRecord::appearanceCount - 1;
    const auto chosen = std::make_unique<ProfileRecord>(ann);
    EXPECT_TRUE(SameBytes(SignIn("Ann").record, *chosen));
}

/// While the player is being asked about one profile, the menus may save: the others are not loaded yet.
TEST_F(Profiles, AreNotWrittenBeforeTheyAreLoaded)
{
    CreateProfile("Ann");
    CreateProfile("Bob");
    const std::string bob = ProfileFile("Bob");
    Write("save/Player Ann/profile", "damaged");

    static std::function<void(int)> answer;
    AskPlayerHook = [](const std::string&, const std::vector<std::string>&, std::function<void(int)> answered)
    { answer = std::move(answered); };
    const std::vector<JoiningPlayer> players = {{1, "Bob"}, {0, "Ann"}}; // the last one is loaded first
    int finished = 0;
    SignInPlayerProfiles(players, SignInRule::AnyNumber, [&](bool) { ++finished; });
    GetPlayerProfile(1).record.rumble = 9;
    AutoSaveSettingsAndProfiles();
    EXPECT_EQ(ProfileFile("Bob"), bob);
    EXPECT_EQ(finished, 0);

    answer(0); // the damaged one is replaced
    EXPECT_EQ(finished, 1);
    EXPECT_EQ(ProfileFile("Ann").size(), bob.size());
    EXPECT_EQ(GetPlayerProfile(1).record.rumble, 2);

    // An answer that comes after the players have gone signs nobody in.
    Write("save/Player Ann/profile", "damaged");
    SignInPlayerProfiles(players, SignInRule::AnyNumber, [&](bool) { ++finished; });
    SignOutAllProfiles();
    answer(1);
    EXPECT_EQ(finished, 1);
    EXPECT_TRUE(GetPlayerProfile(0).Folder().empty());
}

TEST_F(Profiles, OfFriendsStandInTheOrderOfThePlayers)
{
    CreateProfile("Ann");
    CreateProfile("Bob");
    for (int evening = 0; evening < 2; ++evening)
    {
        EXPECT_TRUE(SignIn({{0, "Ann"}, {1, "Bob"}}, SignInRule::SeveralPlayers));
        EXPECT_EQ(FindSavedProfiles().names, (std::vector<std::string>{"Ann", "Bob"}));
    }
}

TEST_F(Profiles, AlsoCountForThoseWhoOnlyWatchARace)
{
    CreateAndSignIn("Ann").record.nameDisplay = 0;
    ApplyRaceSettings();
    EXPECT_FALSE(playerGameData[0].displayHumanNames);
}

TEST_F(Profiles, AreSafeWithoutLoading)
{
    CreateAndSignIn("Ann").record.rumble = 9;
    SignOutAllProfiles();
    const std::string ann = ProfileFile("Ann"), settingsFile = Read("save/settings");

    ExecuteConfigLine("load/do_load = false");
    LoadSettings();
    SignIn("Ann").record.rumble = 1;
    settings.musicVolume = 1;
    AutoSaveSettingsAndProfiles();
    EXPECT_EQ(ProfileFile("Ann"), ann);
    EXPECT_EQ(Read("save/settings"), settingsFile);

    ExecuteConfigLine("load/do_save = false");
    SignIn("New");
    ExecuteConfigLine("load/do_save = true");
    GetPlayerProfile(0).record.rumble = 1;
    AutoSaveSettingsAndProfiles();
    EXPECT_FALSE(Exists("save/Player New")) << "a profile that began without saving is never saved";
}

TEST_F(Profiles, SignInByTheRules)
{
    CreateProfile("Ann");
    CreateProfile("Bob");
    const struct
    {
        std::vector<JoiningPlayer> players;
        SignInRule rule;
        bool allowed;
    } cases[] = {{{{0, "Ann"}}, SignInRule::OnePlayer, true},
                 {{{0, "Ann"}, {1, "Bob"}}, SignInRule::OnePlayer, false},
                 {{{0, "Ann"}}, SignInRule::SeveralPlayers, false},
                 {{{0, "Ann"}, {1, ""}}, SignInRule::SeveralPlayers, true},
                 {{{0, ""}}, SignInRule::AnyNumber, false},
                 {{}, SignInRule::AnyNumber, false},
                 {{{0, ""}, {1, "Ann"}, {3, ""}}, SignInRule::AnyNumber, true}};
    for (const auto& c : cases)
    {
        EXPECT_EQ(SignIn(c.players, c.rule), c.allowed);
        EXPECT_EQ(ActivePlayers().size(), c.allowed ? c.players.size() : 0);
    }

    const std::string guest = LookupText(textGuest);
    EXPECT_EQ(GetPlayerProfile(0).record.name, guest + "1");
    EXPECT_EQ(GetPlayerProfile(3).record.name, guest + "2");
    GetPlayerProfile(3).record.rumble = 9;
    AutoSaveSettingsAndProfiles();
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(base / "save"), {}), 3)
        << "guests are not saved";

    GetPlayerProfile(0).setup.rakeTrail = 9;
    ExecuteConfigLine("load/do_save = false");
    EXPECT_EQ(SignIn("").record.name, guest) << "a single guest has no number";
    EXPECT_EQ(GetPlayerProfile(0).setup.rakeTrail, BikeSetup::middleLevel) << "the last one's set-up is gone";
}

TEST_F(Profiles, CanBeCopiedAndDeleted)
{
    PlayerProfile& ann = CreateAndSignIn("Ann");
    ann.record.rumble = 9;
    ann.record.bestTimes[0][28] = {.isNew = 1, .time = 5000};
    SignOutAllProfiles();
    const BikeGameData& bike = AddComputerRacer(0, *GetBuiltInRider(3));
    ASSERT_TRUE(SaveGhost(ProfileFolder("Ann"), 28, Recording(ghostStreamSize).stream, bike));

    ASSERT_TRUE(CreateProfile("Copy", "Ann"));
    EXPECT_EQ(LoadGhostSlot(ProfileFolder("Copy"), 28), GhostSlot::Ready);
    EXPECT_EQ(SignIn("Copy").record.rumble, 9);
    EXPECT_STREQ(GetPlayerProfile(0).record.career.rider.name, "Copy");
    EXPECT_FALSE(TakeNewBestLap()) << "which is Ann's";
    SignOutAllProfiles();

    EXPECT_FALSE(CreateProfile("ann")) << "letter case makes no other name";
    EXPECT_FALSE(CreateProfile("New", "Nobody"));
    EXPECT_FALSE(Exists("save/Player New"));
    EXPECT_EQ(SignIn("Ann").record.rumble, 9);

    for (const char* name : {"", "*", "Co?y", "../Player Copy", "a\\b"})
    {
        EXPECT_FALSE(DeleteProfile(name)) << name;
        EXPECT_FALSE(CreateProfile(name)) << name;
    }
    Write("save/Player copy/profile", "of another machine");
    EXPECT_TRUE(DeleteProfile("Copy"));
    EXPECT_FALSE(Exists("save/Player Copy"));
    EXPECT_TRUE(Exists("save/Player copy/profile"));
    EXPECT_TRUE(Exists("save/Player Ann/ghost28"));
}

/// Otherwise a lap slower than the old profile's would never get into the list.
TEST_F(Profiles, BeginWithoutLapsUnderAnOldName)
{
    CreateAndSignIn("Ann").record.bestTimes[0][2].time = 4900;
    SignOutAllProfiles();
    SignIn("Ann");
    SignOutAllProfiles();
    ASSERT_STREQ(settings.bestLaps[2][0].name, "Ann");

    ASSERT_TRUE(DeleteProfile("Ann"));
    CreateAndSignIn("Ann");
    EXPECT_STRNE(settings.bestLaps[2][0].name, "Ann");
    settings.OfferBestLap("Ann", 2, 4950);
    EXPECT_EQ(settings.bestLaps[2][0].time, 4950);
}

/// A folder that somebody has renamed is another player's.
TEST_F(Profiles, FolderSaysTheName)
{
    CreateProfile("Ann");
    std::filesystem::rename(base / "save/Player Ann", base / "save/Player Zoe");
    EXPECT_STREQ(SignIn("Zoe").record.name, "Zoe");
}

TEST_F(Profiles, AreListed)
{
    for (int i = 0; i < 200; ++i)
        std::filesystem::create_directories(base / ("save/Player P" + std::to_string(1000 + i)));
    std::filesystem::create_directories(base / "save/Player ");
    std::filesystem::create_directories(base / ("save/Player " + std::string(106, 'x')));
    settings.MoveProfileNameToFront("P1150");
    settings.MoveProfileNameToFront("P1199");

    const std::clock_t start = std::clock();
    const SavedProfiles profiles = FindSavedProfiles();
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 0.1);
    EXPECT_TRUE(profiles.hasMore);
    ASSERT_EQ(profiles.names.size(), 100u);
    EXPECT_EQ(profiles.names[0], "P1199");
    EXPECT_EQ(profiles.names[1], "P1150");
    EXPECT_EQ(profiles.names[2], "P1000");

    std::vector<std::string> taken;
    const std::string first = ProposeProfileName(taken);
    taken = {first + "1", first, "x"};
    EXPECT_EQ(ProposeProfileName(taken), first + "2");
}
