#include "SavedGames.h"
#include "core/Cheats.h"
#include "core/Texts.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/UnlockableGoals.h"

#include <algorithm>

struct Players : SavedGames
{
    ~Players() override
    {
        ApplyRaceSettings();
        ClearGrid();
    }
};

TEST_F(Players, SetupsCanBeStored)
{
    PlayerProfile& player = CreateAndSignIn("Ann");
    player.setupSlot = 3;
    player.setup = {2, 3, 0, 10, 15, {1, 2, 3, 4, 5, 0.5f, -0.01f}, 12};
    player.StoreSetupSlot("Rain");
    ProfileRecord saved;
    EXPECT_TRUE(ReadProfile("Ann", saved) && saved.setups[3].inUse) << "at once";
    player.LoadSetupSlot(0);
    EXPECT_EQ(player.setup.rakeTrail, 5);

    PlayerProfile& again = SignIn("Ann");
    EXPECT_STREQ(again.record.setups[3].name, "Rain");
    again.LoadSetupSlot(3);
    EXPECT_EQ(again.setup.frontTyre, 2);
    EXPECT_EQ(again.setup.rearTyre, 3);
    EXPECT_EQ(again.setup.rakeTrail, 15);
    EXPECT_EQ(again.setup.gearRatios[6], -0.01f);
    EXPECT_EQ(again.setup.gearRatioMultiplier, 12);
}

TEST_F(Players, TheBikeStandsAsItWasLeft)
{
    PlayerProfile* player = &CreateAndSignIn("Ann");
    player->setup.frontTyre = 2;
    player->KeepSetup();
    AutoSaveSettingsAndProfiles();
    player = &SignIn("Ann");
    EXPECT_EQ(player->setup.frontTyre, 2);
    EXPECT_TRUE(player->IsSetupChanged()) << "in no slot yet";

    player->setupSlot = 1;
    player->StoreSetupSlot("Dry");
    player = &SignIn("Ann");
    EXPECT_EQ(player->setupSlot, 1);
    EXPECT_FALSE(player->IsSetupChanged());

    player->LoadSetupSlot(0);
    player->KeepSetup();
    AutoSaveSettingsAndProfiles();
    EXPECT_EQ(SignIn("Ann").setup.frontTyre, 0);
}

TEST_F(Players, BestTimesAreKeptAndAnnounced)
{
    PlayerProfile& player = CreateAndSignIn("Ann");
    const auto lapOf = [&](int time, bool counts = true)
    {
        playerGameData[player.pad].bestLap = time;
        player.RecordBestTimes(bikeGameData[0], -1, counts);
        return player.record.bestTimes[0][raceSetup.track].time;
    };
    player.record.quickRace.championship = player.record.timeTrial.championship = 1;
    SetUpQuickRace(player);
    EXPECT_EQ(lapOf(5000), -1) << "a quick race is for fun";

    SetUpTimeTrial(player);
    EXPECT_EQ(raceSetup.track, 28);
    EXPECT_EQ(playerGameData[player.pad].bestLap, -1);
    EXPECT_EQ(lapOf(0), -1);
    EXPECT_EQ(lapOf(5000, false), -1);
    renderCheats[Cheat::Turbo] = true;
    EXPECT_EQ(lapOf(5000), -1);
    renderCheats[Cheat::Turbo] = false;
    EXPECT_EQ(lapOf(5000), 5000);
    EXPECT_EQ(lapOf(5001), 5000);
    const auto isAnn = [](const BestLap& lap) { return std::strcmp(lap.name, "Ann") == 0; };
    const auto& laps = settings.bestLaps[28];
    const auto found = std::find_if(laps.begin(), laps.end(), isAnn);
    ASSERT_NE(found, laps.end());
    EXPECT_EQ(found->time, 5000);

    player.record.bestTimes[0][2].isNew = 1;
    EXPECT_EQ(TakeNewBestLap()->track, 2);
    EXPECT_EQ(TakeNewBestLap()->time, 5000);
    EXPECT_FALSE(TakeNewBestLap());

    SetUpTimeTrial(player);
    EXPECT_EQ(playerGameData[player.pad].bestLap, 5000);
}

TEST_F(Players, QuickRacesFillTheGrid)
{
    PlayerProfile& player = CreateAndSignIn("Ann");
    SetUpTimeTrial(player); // leaves behind settings that a quick race must not find
    EXPECT_TRUE(raceSettings.pitLaneStart);
    raceSettings.startPointFile.Set("tracks/tokyoex_2004/tokyoex_2004.start");
    const struct
    {
        int championship, laps;
        int expectedTrack, expectedBikes, expectedLaps;
    } cases[] = {{0, 0, 2, 20, 1}, {2, 8, 28, 10, tracks[28].realLaps}};
    for (const auto& c : cases)
    {
        player.record.quickRace.championship = c.championship;
        player.record.quickRace.trackGP = 5; // has no road
        player.record.quickRaceLaps = c.laps;
        player.record.quickRaceDifficulty = 3;
        SetUpQuickRace(player);

        EXPECT_EQ(raceSetup.track, c.expectedTrack);
        EXPECT_EQ(player.record.quickRace.Track(), c.expectedTrack);
        EXPECT_EQ(raceSettings.numLaps, c.expectedLaps);
        EXPECT_EQ(raceSettings.aiDifficulty, AIDifficulty::Legend);
        EXPECT_EQ(raceSettings.mode, GameMode::QuickRace);
        EXPECT_FALSE(raceSettings.pitLaneStart);
        EXPECT_STREQ(raceSettings.startPointFile, "");

        std::set<const RiderData*> riders;
        std::set<int> wanted;
        int humans = 0;
        float best = 0, others = 0;
        for (int place = 0; place < maxRaceBikes; ++place)
        {
            const BikeGameData& entry = bikeGameData[place];
            EXPECT_EQ(entry.type != BikeType::Off, place < c.expectedBikes);
            if (entry.type == BikeType::Off)
                continue;
            riders.insert(entry.rider);
            wanted.insert(entry.wantedFinishPosition);
            if (entry.wantedFinishPosition == 0)
                best = entry.rider->GetStartingRating(AIDifficulty::Legend);
            else if (entry.wantedFinishPosition > 0)
                others = std::max(others, entry.rider->GetStartingRating(AIDifficulty::Legend));
            humans += entry.type == BikeType::Human && entry.LocalPlayer() == player.pad;
            EXPECT_EQ(int(GetBikeModel(entry.bikeModelIndex)->championship), c.championship);
        }
        EXPECT_GE(best, others);
        EXPECT_EQ(humans, 1);
        EXPECT_EQ(int(riders.size()), c.expectedBikes);
        EXPECT_EQ(*wanted.rbegin(), c.expectedBikes - 2)
            << "the player has no place in the order of strength";
    }
}

TEST_F(Players, NothingOfAFormerRaceStaysOnTheGrid)
{
    const RiderData& rider = *GetBuiltInRider(5);
    const PackedBike usual = PackBikeGameData(AddComputerRacer(3, rider));
    PackedBike odd = usual;
    odd.simHandling = odd.tyresRear = odd.gearRatios[2] = 1;
    odd.manualGears = odd.wetWeather = 1;
    odd.appearance.helmet = 3;
    AddReplayRacer(3, odd).backBrakePowerslide = true;
    EXPECT_EQ(bikeGameData[3].simHandling, 1);

    EXPECT_TRUE(SameBytes(PackBikeGameData(AddComputerRacer(3, rider)), usual));
    EXPECT_FALSE(bikeGameData[3].backBrakePowerslide);
}

TEST_F(Players, LessonsBringTheirBike)
{
    PlayerProfile& player = CreateAndSignIn("Ann");
    BikeGameData& bike = bikeGameData[19];
    GetBuiltInRider(FindRiderByName("harcastle"))->FillRaceEntry(bike, nullptr, false);
    SetUpTutorial(player, 3, Weather::Rainy, 2, bike);
    EXPECT_EQ(raceSetup.track, 2);
    EXPECT_EQ(raceSettings.mode, GameMode::Tutorial);
    EXPECT_EQ(raceSettings.tutorial, 3);
    EXPECT_EQ(raceSettings.weather, Weather::Rainy);
    EXPECT_EQ(bikeGameData[0].type, BikeType::Human);
    EXPECT_EQ(bikeGameData[0].LocalPlayer(), player.pad);
    EXPECT_EQ(bikeGameData[0].bikeModelIndex, bike.bikeModelIndex);
    EXPECT_EQ(bikeGameData[1].type, BikeType::Off);
}

TEST_F(Players, ChosenRidersComeBack)
{
    PlayerProfile& player = CreateAndSignIn("Ann");
    const auto list = ListSelectableRiders(player.ChoiceSource(), 0, NoGarage | AllRidersUnlocked);
    EXPECT_EQ(player.FindSelectedLivery(0, list), -1);
    EXPECT_EQ(player.ChoiceForClass(0).rider, list[0].rider);
    player.SelectBike(list[5]);
    EXPECT_EQ(player.ChoiceForClass(0).rider, list[5].rider);
    EXPECT_NE(player.ChoiceForClass(1).rider, list[5].rider);
    EXPECT_EQ(SignIn("Ann").ChoiceForClass(0).rider, list[5].rider);
}

TEST_F(Players, EarnTheirGoals)
{
    PlayerProfile& player = CreateAndSignIn("Ann");
    using Goal = UnlockableGoalData;
    const struct
    {
        Goal::Reward reward;
        int parameter;
        std::vector<int> bits;
        bool metBefore, metAfter;
    } rewards[] = {{Goal::Track, 5, {5}, false, true},        {Goal::TrackInGroup2, 5, {5, 71}, false, true},
                   {Goal::Rider, 3, {135}, false, false},     {Goal::Rider, 32, {164}, true, true},
                   {Goal::Extra, 4, {190}, false, true},      {Goal::SingleItem, 0, {201}, false, true},
                   {Goal::Difficulty, 4, {201}, false, true}, {Goal::Difficulty, 3, {}, true, true},
                   {Goal::Video, 6, {208}, false, true},      {Goal::Livery, 6, {208}, false, true}};
    for (const auto& r : rewards)
    {
        player.record.unlockBits = {};
        const Goal goal{.reward = r.reward, .rewardParameter = r.parameter};
        EXPECT_EQ(goal.IsMet(player), r.metBefore) << r.reward;
        goal.Grant(player);
        EXPECT_EQ(goal.IsMet(player), r.metAfter) << r.reward;
        UnlockBits expected{};
        for (const int bit : r.bits)
            Unlock(expected, bit);
        EXPECT_EQ(player.record.unlockBits, expected) << r.reward;
    }
    EXPECT_TRUE(IsVideoAvailable(6)) << "a livery and a video share a bit";
    EXPECT_FALSE(AnyPlayerHasProfileFlag());
    unlockSettings.everything = true;
    EXPECT_TRUE(AnyPlayerHasProfileFlag());
    EXPECT_TRUE((Goal{.reward = Goal::Rider, .rewardParameter = 3}.IsMet(player)));
    unlockSettings.everything = false;

    player.lastRace = {GameMode::QuickRace, 2, 28, AIDifficulty::Normal};
    player.record.bestTimes[0][28].time = 5000;
    const struct
    {
        const char* what;
        Goal goal;
        bool achieved;
    } requirements[] = {
        {"third", {.requirement = Goal::RacePosition, .requirementParameter = 2}, true},
        {"second", {.requirement = Goal::RacePosition, .requirementParameter = 1}, false},
        {"elsewhere", {.requirement = Goal::RacePosition, .requirementParameter = 2, .track = 2}, false},
        {"easy enough",
         {.requirement = Goal::RacePosition, .requirementParameter = 2, .difficulty = AIDifficulty::Easy},
         true},
        {"too easy",
         {.requirement = Goal::RacePosition, .requirementParameter = 2, .difficulty = AIDifficulty::Hard},
         false},
        {"lap", {.requirement = Goal::LapTime, .requirementParameter = 5000, .track = 28}, true},
        {"fast lap", {.requirement = Goal::LapTime, .requirementParameter = 4999, .track = 28}, false},
        {"championship", {.requirement = Goal::ChampionshipPosition, .requirementParameter = 19}, false},
        {"points", {.requirement = Goal::ChampionshipPoints, .requirementParameter = 1}, false},
        {"seed", {.requirement = Goal::Seed, .requirementParameter = 100}, true},
        {"better seed", {.requirement = Goal::Seed, .requirementParameter = 99}, false},
    };
    for (const auto& r : requirements)
        EXPECT_EQ(r.goal.IsAchieved(player), r.achieved) << r.what;

    const Goal goal{
        .reward = Goal::Track, .rewardParameter = 5, .requirement = Goal::RacePosition, .track = 28};
    EXPECT_TRUE(goal.IsApplicable(player, 28, GameMode::QuickRace, AIDifficulty::Easy, false));
    EXPECT_FALSE(goal.IsApplicable(player, 28, GameMode::TimeTrial, AIDifficulty::Easy, false));
    EXPECT_FALSE(goal.IsApplicable(player, 2, GameMode::QuickRace, AIDifficulty::Easy, false));
    EXPECT_FALSE(goal.IsApplicable(player, 28, GameMode::QuickRace, AIDifficulty::Easy, true));
}

/// With the texts of the built game, whose markers must fit.
TEST_F(Players, GoalsDescribeThemselves)
{
    std::ifstream file(std::string(std::getenv("BUILD_DIR")) + "/game/pcdata/text/English.msg",
                       std::ios::binary);
    const std::string texts{std::istreambuf_iterator<char>(file), {}};
    ASSERT_TRUE(InstallTextTable(0, std::as_bytes(std::span(texts))));

    using Goal = UnlockableGoalData;
    const struct
    {
        Goal goal;
        std::string description, name, news;
    } cases[] = {
        {{.reward = Goal::TrackInGroup1,
          .rewardParameter = 28,
          .requirement = Goal::RacePosition,
          .requirementParameter = 2,
          .track = 2,
          .difficulty = AIDifficulty::Hard,
          .mode = GameMode::QuickRace},
         FormatText(
             "Finish 3rd in a race at %s in Quick race mode on Hard difficulty or higher to unlock: %s",
             tracks[2].name, tracks[28].name),
         tracks[28].name.Text(),
         FormatText("Unlocked: %s", tracks[28].name)},
        {{.reward = Goal::Rider,
          .rewardParameter = 30,
          .requirement = Goal::LapTime,
          .requirementParameter = 5007},
         FormatText("Ride a lap in 1:23.45 to unlock: %s", GetBuiltInRider(30)->GetName()),
         "Extreme 600 rider",
         FormatText("Unlocked: %s", GetBuiltInRider(30)->GetName())},
        {{.reward = Goal::Difficulty,
          .rewardParameter = 4,
          .requirement = Goal::ChampionshipPosition,
          .requirementParameter = Goal::anyPosition},
         "Complete a championship to unlock: Legend",
         "Legend",
         "Unlocked: Legend"},
        {{.reward = Goal::Video, .rewardParameter = 1, .requirement = Goal::Seed, .requirementParameter = 50},
         "Reach seed 50 or better to unlock: Unknown Video? in the video list",
         "Unknown Video?",
         "Unlocked: Unknown Video? in the video list"},
    };
    PlayerProfile& player = CreateAndSignIn("Ann");
    for (const auto& c : cases)
    {
        EXPECT_EQ(c.goal.Describe(true), c.description);
        EXPECT_EQ(c.goal.DescribeShort(), c.name);
        EXPECT_EQ(c.goal.DescribeUnlock(player), c.news);
    }
    GetPlayerProfile(1).signedIn = true;
    EXPECT_EQ(cases[2].goal.DescribeUnlock(player), "Ann has unlocked: Legend");
    EXPECT_EQ(Goal().DescribeUnlock(player), "");
}
