#include "SavedGames.h"
#include "gamedata/CareerSettings.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/UnlockableGoals.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <random>

struct Careers : SavedGames
{
    ~Careers() override
    {
        frontendGameType = FrontendGameType::None;
        ApplyRaceSettings();
        ClearGrid();
    }

    /// A player with a rider of her own, on the first bike of a championship's garage.
    PlayerProfile& StartCareer(int championship)
    {
        PlayerProfile& player = CreateAndSignIn("Ann");
        StartNewCareer(player);
        player.record.career.riderMade = 1;
        player.record.career.championship = championship;
        player.record.career.Current().AddBikeToGarage(championship == 0 ? 0 : 9);
        player.SelectGarageBike(0);
        return player;
    }

    /// The player against nine riders of the class.
    static void FillGrid(PlayerProfile& player, GameMode mode, int track)
    {
        frontendGameType = FrontendGameType::Career;
        ApplyRaceSettings();
        raceSettings.mode = mode;
        SetRaceConditions(Weather::Sunny, track);
        ClearGrid();
        AddHumanRacer(4, player.CurrentCareerBike(), &player);
        AddAIRacers(10, player.record.career.championship);
    }

    /// Rides a race or a qualifying; the entries arrive in the given order.
    static void Ride(const std::vector<int>& order, bool quit = false)
    {
        std::vector<BikeOutcome> bikes(order.size());
        for (size_t i = 0; i < order.size(); ++i)
            bikes[order[i]] = {.entry = &bikeGameData[order[i]],
                               .finished = true,
                               .finishTicks = 9000 + int(i) * 10,
                               .bestLap = 4000 + int(i)};
        RecordRaceResults(bikes, quit);
    }
};

/// A season from the first event to the championship. After every step the player leaves the game and comes
/// back to find everything as it was.
TEST_F(Careers, ASeasonIsKept)
{
    constexpr int championship = 1;
    PlayerProfile& player = StartCareer(championship);
    CareerRecord& career = player.record.career.records[championship];
    career.difficulty = 1;
    int currency = player.record.career.currency;

    const auto comeBack = [&]
    {
        AutoSaveSettingsAndProfiles();
        const auto before = std::make_unique<ProfileRecord>(player.record);
        const auto settingsBefore = std::make_unique<SettingsRecord>(settings);
        SignOutAllProfiles();
        LoadSettings();
        ASSERT_FALSE(SameBytes(player.record, *before));
        SignIn("Ann");
        ASSERT_TRUE(SameBytes(player.record, *before));
        ASSERT_TRUE(SameBytes(settings, *settingsBefore));
    };

    std::map<std::string, int> points; // of every rider, counted here
    std::mt19937 random(1);
    for (int event = 0; event < careerEventCount; ++event)
    {
        SCOPED_TRACE("event " + std::to_string(event));
        const int track = EventToTrack(championship, event);
        ASSERT_EQ(career.event, event);
        RecordChampionshipRaceAndSave(player, track);
        career.AdvanceAfterRace(player.rider);
        comeBack();

        ASSERT_EQ(career.state, CareerRecord::Qualifying);
        career.AdvanceAfterRace(player.rider);
        ASSERT_EQ(career.state, CareerRecord::Qualifying) << "not ridden yet";
        std::vector<int> order(10);
        std::iota(order.begin(), order.end(), 0);
        FillGrid(player, GameMode::ExtremeQualify, track);
        Ride(order);
        EXPECT_GE(career.QualifyingPosition(event, player.rider), 0);
        career.AdvanceAfterRace(player.rider);
        comeBack();

        ASSERT_EQ(career.state, CareerRecord::Race);
        FillGrid(player, GameMode::ExtremeRace, track);
        std::shuffle(order.begin(), order.end(), random);
        std::iter_swap(std::find(order.begin(), order.end(), 4),
                       order.begin() + event % 3); // the player is good
        playerGameData[player.pad].bestLap = 4000 - event;
        player.RecordBestTimes(bikeGameData[4], event % 3);
        Ride(order);
        for (int place = 0; place < 10; ++place)
            points[bikeGameData[order[place]].fullName.Text()] +=
                std::vector{25, 15, 10, 6, 3, 2, 1, 0, 0, 0}[place];

        const int reward = ScoreCareerRace(player);
        EXPECT_EQ(reward, (1000 + 500) * (5 - event % 3) / 5);
        EXPECT_EQ(ScoreCareerRace(player), 0) << "a race is paid once";
        currency += reward;
        career.AdvanceAfterRace(player.rider);
        if (event == 5)
        {
            career.garage[career.AddBikeToGarage(10)].levels[2] = 3;
            UnlockableGoalData{.reward = UnlockableGoalData::Video, .rewardParameter = 7}.Grant(player);
        }
        comeBack();

        for (const ResultRow* row : InStandingsOrder(career.standings[event]))
            EXPECT_EQ(row->value, points[row->GetRider()->GetName()]) << row->GetRider()->GetName();
    }

    EXPECT_EQ(career.event, careerEventCount);
    EXPECT_EQ(career.seasonComplete, 1);
    EXPECT_EQ(career.wonAtDifficulty, (std::array<uint8_t, 4>{0, 1, 0, 0}));
    EXPECT_EQ(career.StandingsPoints(15, player.rider), points["Ann"]);
    EXPECT_EQ(career.StandingsPosition(15, player.rider), 0);
    EXPECT_EQ(player.record.career.currency, currency);
    EXPECT_GT(player.record.career.rating, 0);
    EXPECT_EQ(career.garage[career.CountGarageBikes() - 1].levels[2], 3);
    EXPECT_TRUE(IsVideoUnlocked(player.record.unlockBits, 7));
    EXPECT_EQ(player.record.bestTimes[0][32].time, 3985);

    // On another pad the same rows are the player's.
    PlayerProfile& moved = SignIn("Ann", 2);
    EXPECT_EQ(moved.record.career.Current().StandingsPosition(15, moved.rider), 0);

    CareerRecord& next = moved.record.career.Current();
    const auto garage = next.garage;
    next.Restart();
    EXPECT_EQ(next.season, 1);
    EXPECT_EQ(next.event, 0);
    EXPECT_EQ(next.StandingsPosition(15, moved.rider), -1);
    EXPECT_TRUE(SameBytes(next.garage, garage));
    EXPECT_EQ(next.wonAtDifficulty[1], 1);
    next.season = 999;
    next.Restart();
    EXPECT_EQ(next.season, 0);

    StartNewCareer(moved);
    EXPECT_EQ(next.wonAtDifficulty[1], 0);
    EXPECT_EQ(next.garageSlot, -1) << "its bike is gone";
    EXPECT_EQ(moved.record.career.currency, careerSettings.initialCurrency);
}

TEST_F(Careers, GivingUpKeepsTheRaceOpen)
{
    PlayerProfile& player = StartCareer(0);
    CareerRecord& career = player.record.career.Current();
    career.state = career.nextState = CareerRecord::Race;
    FillGrid(player, GameMode::GPRace, 2);
    Ride({4, 0, 1, 2, 3}, true);
    EXPECT_FALSE(career.IsRaceRecorded(0));
    EXPECT_EQ(ScoreCareerRace(player), 0);
    career.AdvanceAfterRace(player.rider);
    EXPECT_EQ(career.state, CareerRecord::Race);
    career.stepAnyway = 1;
    career.AdvanceAfterRace(player.rider);
    EXPECT_EQ(career.event, 1);

    // Events outside the season have no tables.
    for (const int event : {-1, 16})
    {
        career.SeedQualifying(event, 0);
        career.AddRacePoints(event, 0);
        EXPECT_EQ(career.QualifyingPosition(event, player.rider), -1);
        EXPECT_EQ(career.StandingsPosition(event, player.rider), -1);
        EXPECT_EQ(career.StandingsPoints(event, player.rider), 0);
    }
}

TEST_F(Careers, PointsOutliveASkippedEvent)
{
    PlayerProfile& player = StartCareer(0);
    CareerRecord& career = player.record.career.Current();
    const auto race = [&](int event)
    {
        career.event = event;
        career.state = CareerRecord::Race;
        FillGrid(player, GameMode::GPRace, 2);
        Ride({0, 1, 2, 3, 4}, false);
        career.RecordStageResult(player.rider);
        career.AddRacePoints(event, 0);
        return career.StandingsPoints(event, player.rider);
    };
    const int first = race(0);
    EXPECT_GT(first, 0);
    EXPECT_EQ(race(2), 2 * first) << "event 1 was skipped";
}

TEST_F(Careers, SimulatedQualifying)
{
    PlayerProfile& player = StartCareer(0);
    CareerRecord& career = player.record.career.Current();
    career.SeedQualifying(2, 0); // the event at the first track that can be ridden
    const ResultTable table = career.qualifying[2];
    const auto order = InResultOrder(table);
    ASSERT_EQ(order.size(), 20u);
    EXPECT_STREQ(order[0]->GetRider()->GetName(), GetBuiltInRider(FindRiderByName("arcuri"))->GetName());
    const int reference = (85 * 1000 + 212) * 60 / 1000;
    EXPECT_GE(order[0]->value, reference);
    EXPECT_LT(order[0]->value, reference + 20);
    for (size_t i = 1; i < order.size(); ++i)
        EXPECT_LE(table.rows[i - 1].value, table.rows[i].value);
    career.SeedQualifying(2, 0);
    EXPECT_TRUE(SameBytes(career.qualifying[2], table));
    EXPECT_EQ(career.QualifyingPosition(2, *order[19]->GetRider()), 19);

    career.nextEvent = career.event = 2;
    career.nextState = career.state = CareerRecord::Race;
    career.ClearStandings();
    EXPECT_EQ(career.state, CareerRecord::WeekendStart);
    EXPECT_TRUE(career.qualifying[2].IsEmpty());
}

TEST_F(Careers, GarageAndWeather)
{
    PlayerProfile& player = StartCareer(1);
    CareerRecord& career = player.record.career.Current();
    for (const auto& stage : career.weather[0])
        EXPECT_EQ(stage, int(Weather::Sunny));

    career.garage.fill({});
    EXPECT_EQ(career.AddBikeToGarage(9), 0);
    EXPECT_EQ(career.AddBikeToGarage(10), 1);
    EXPECT_EQ(career.AddBikeToGarage(11), 2);
    const struct
    {
        int removed, current;
    } steps[] = {{1, 2}, {2, 0}, {0, -1}}; // the next bike, the one before, none
    career.garageSlot = 1;
    for (const auto& step : steps)
    {
        career.RemoveBikeFromGarage(step.removed);
        EXPECT_EQ(career.garageSlot, step.current);
    }
    for (int i = 0; i < garageSize; ++i)
        EXPECT_EQ(career.AddBikeToGarage(9), i);
    EXPECT_EQ(career.AddBikeToGarage(9), -1);

    player.SelectGarageBike(3);
    EXPECT_EQ(player.rider.GetRiderKey(), MakeGarageRiderKey(1, 3));
    EXPECT_EQ(player.rider.GetBikeModel(), int(bikeLiveries[9].model));
    EXPECT_EQ(player.record.chosenLivery[1], MakeGarageRiderKey(1, 3));
    const std::vector<RiderChoice> list = ListSelectableRiders(player.ChoiceSource(), 1, AllRidersUnlocked);
    const int found = player.FindSelectedLivery(1, list, true);
    EXPECT_FALSE(list[found].flags & RiderChoice::Locked);

    EXPECT_EQ(player.ChoiceForClass(1).garageEntry, &career.garage[3]);
    career.garage[3].livery = 10; // sold, and another one bought
    EXPECT_EQ(player.ChoiceForClass(1).garageEntry, nullptr);
}

/// A line of a settings file may bring a range of its own, and a script any number.
TEST_F(Careers, SettingsAndScriptsWithoutSenseDoNoHarm)
{
    PlayerProfile& player = StartCareer(0);
    CareerRecord& career = player.record.career.Current();
    for (const char* amount : {"0 (0, 0)", "-1 (-1, -1)", "2147483647 (0, 2147483647)"})
    {
        ExecuteConfigLine(("game/qualtimes/easy/random_amount = " + std::string(amount)).c_str());
        career.qualifying = {};
        career.difficulty = 0;
        career.SeedQualifying(2, 0);
        EXPECT_EQ(career.qualifying[2].rows[0].kind, ResultRow::BuiltIn) << amount;
    }
    ExecuteConfigLine("game/qualtimes/easy/random_amount = 20 (1, 10000)"); // as it was

    ScriptState script;
    script.Run("tracks = { lemans_2004 = { sunny_probability = 2147483647, cloudy_probability = 2147483647,"
               "rainy_probability = -2147483648 } }",
               "tracks");
    const auto kept = tracks;
    LoadTrackDatabase(script);
    career.RollCareerWeather(0);
    for (int i = 0; i < 20; ++i)
        EXPECT_LE(PickWeather(tracks[2], Weather::Random), Weather::Rainy);
    for (const int32_t stage : career.weather[2])
        EXPECT_EQ(Weather(stage), Weather::Sunny);
    tracks = kept;
}

TEST(RaceResults, PointsRewardsAndSeeds)
{
    EXPECT_EQ(PointsForPosition(0, 6), 9);
    EXPECT_EQ(PointsForPosition(0, 14), 1);
    EXPECT_EQ(PointsForPosition(0, 15), 0);
    EXPECT_EQ(PointsForPosition(1, 6), 1);
    EXPECT_EQ(PointsForPosition(1, 7), 0);
    EXPECT_EQ(PointsForPosition(4, 0), 0);

    EXPECT_EQ(ComputeRaceReward(0, 3, 0), 0);
    EXPECT_EQ(ComputeRaceReward(3, 2, 0), 2500);
    EXPECT_EQ(ComputeRaceReward(1, 0, 1), 800);
    EXPECT_EQ(ComputeRaceReward(1, 0, 5), 0);
    EXPECT_EQ(ComputeRaceReward(1, 0, 19), 0);

    EXPECT_EQ(RatingToSeed(-5), 100);
    EXPECT_EQ(RatingToSeed(1250), 50);
    EXPECT_EQ(RatingToSeed(9999), 1);
    CareerArea career;
    EXPECT_EQ(RatingBandTotal(career), 25);
    career.bestRating = 9999;
    EXPECT_EQ(RatingBandTotal(career), 320);

    EXPECT_EQ(ComputeEloChanges(std::array{500.0f}), std::vector{0.0f});
    const std::vector<float> changes = ComputeEloChanges(std::array{500.0f, 500.0f, 500.0f});
    EXPECT_FLOAT_EQ(changes[0], 25.0f / 6 * (0.5f + 2 * 0.5f));
    EXPECT_FLOAT_EQ(changes[2], 25.0f / 6 * (-0.5f - 2 * 0.5f));
}
