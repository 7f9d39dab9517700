#include "Database.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/NameList.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RiderChoices.h"
#include "gamedata/Unlockables.h"

#include <algorithm>
#include <set>
#include <string_view>

TEST_F(Database, HoldsEverything)
{
    for (int i = 0; i < trackCount; ++i)
        EXPECT_EQ(tracks[i].index, i);
    EXPECT_EQ(BikeModelCount(), bikeModelCount);
    EXPECT_EQ(BuiltInRiderCount(), builtInRiderCount);
    for (const BikeLiveryData& livery : bikeLiveries)
        EXPECT_TRUE(livery.key.IsSet());
    EXPECT_EQ(tracks[28].type, GameType::Extreme);
    EXPECT_EQ(GetBikeModel(11)->type, GameType::GP);
    EXPECT_EQ(GetBikeModel(12)->type, GameType::Extreme);
    EXPECT_STREQ(bikeCategories[int(GetBikeModel(27)->category)], "ex1200");
    // Profiles hold a rider's leathers by their place in this order.
    EXPECT_TRUE(
        std::ranges::is_sorted(RiderLiveries(), {}, [](auto* l) { return std::string_view(l->name); }));
}

/// A race needs a full grid of riders who can be told apart, some fast and some slow.
TEST_F(Database, GridsFill)
{
    EXPECT_EQ(ListRidersOfClass(championshipCount).size(), size_t(builtInRiderCount));
    for (int championship = 0; championship < championshipCount; ++championship)
    {
        SCOPED_TRACE(championshipNames[championship]);
        const auto riders = ListRidersOfClass(championship);
        EXPECT_GE(int(riders.size()), raceClasses[championship].maxRiders);

        std::set<int> numbers;
        float slowest = 2500, fastest = 0;
        for (const BuiltInRiderData* rider : riders)
        {
            EXPECT_TRUE(numbers.insert(rider->GetNumber()).second) << rider->GetName() << " shares a number";
            EXPECT_TRUE(IsRaceNumberUsed(rider->GetNumber()));
            EXPECT_LT(rider->save.eloRookie, rider->save.eloLegend);
            slowest = std::min(slowest, rider->save.eloChampion);
            fastest = std::max(fastest, rider->save.eloChampion);
        }
        EXPECT_GT(fastest, slowest * 1.5f);
        EXPECT_TRUE(std::any_of(riders.begin(), riders.end(),
                                [](auto* rider) { return IsReservedRiderIndex(rider->index); }));
    }
    EXPECT_TRUE(IsRaceNumberUsed(0));
    EXPECT_FALSE(IsRaceNumberUsed(23)) << "new riders start with it";
}

TEST_F(Database, LookupsByName)
{
    EXPECT_EQ(FindTrackByName("JEREZ_2004"), 1);
    EXPECT_EQ(FindTrackByName("nowhere"), 0);
    EXPECT_EQ(FindRiderByName("Asagiri"), 42);
    EXPECT_EQ(FindRiderByName("nobody"), -1);
    EXPECT_EQ(FindBikeModel("ex600_uzu"), 14);
    EXPECT_EQ(FindBikeModel("EX600_UZU"), 0);
    EXPECT_EQ(GetBikeModel(BikeModelCount()), nullptr);
    EXPECT_EQ(GetBikeModel(-1), nullptr);
    EXPECT_STREQ(GetTeam(FindTeam("black_ice"))->name, "Black Ice");
    EXPECT_EQ(FindTeam("no_team"), 0);
}

/// What a script lacks or misspells reads as nothing or as the first value, and leaves the rest alone.
TEST(DamagedScripts, LeaveTheirRecordsEmpty)
{
    AssetScript::CatchLog();
    ScriptState script;
    EXPECT_FALSE(script.Run("tracks = {\n  assen_2004 = {\n", "scripts/tracks.English.lua"));
    EXPECT_NE(AssetScript::log.find("scripts/tracks.English.lua:3:"), std::string::npos) << AssetScript::log;
    LoadTrackDatabase(script);
    EXPECT_EQ(tracks[5].index, trackCount);
    EXPECT_EQ(FindTrackByName(""), 0);

    AssetScript::CatchLog();
    EXPECT_TRUE(
        script.Run("tracks = { assen_2004 = { length = 'x', country = 'usa', qualify_type = 'checkpoint',"
                   "real_weather_season_1 = 'rainy', real_weather_season_2 = 'real', heat_haze = '0.5' },"
                   "RIO_2004 = { length = 5 }, brno_2004 = 7, moon_2004 = {} }",
                   "tracks"));
    LoadTrackDatabase(script);
    LogSink = nullptr;
    EXPECT_EQ(tracks[5].index, 5);
    EXPECT_EQ(tracks[5].length, 0);
    EXPECT_EQ(int(tracks[5].country), 0);
    EXPECT_EQ(tracks[5].qualifyType, QualifyType::GP);
    EXPECT_EQ(tracks[5].realWeatherSeason1, Weather::Rainy);
    EXPECT_EQ(tracks[5].realWeatherSeason2, Weather::Sunny);
    EXPECT_EQ(tracks[5].heatHaze, 0.5f);
    EXPECT_FALSE(tracks[6].key.IsSet()) << "keys match exactly";
    EXPECT_FALSE(tracks[9].key.IsSet());
    EXPECT_NE(AssetScript::log.find("brno_2004"), std::string::npos);
}

TEST(DamagedScripts, TweakableRecordsShareTheirStorage)
{
    ScriptState script;
    ASSERT_TRUE(
        script.Run("tracks = { qatar_2004 = { _tweakable = true, heat_haze = 0.5, country = 'QAT' } }", "t"));
    LoadTrackDatabase(script);
    auto* haze = dynamic_cast<FloatTweakVariable*>(FindTweakVariable("tracks/qatar_2004/heat_haze"));
    ASSERT_TRUE(haze);
    haze->SetClamped(0.75f);
    EXPECT_EQ(tracks[12].heatHaze, 0.75f);
    EXPECT_EQ(FindTweakVariable("tracks/qatar_2004/country")->GetValueText(), "QAT");
    EXPECT_FALSE(FindTweakVariable("tracks/qatar_2004/name"));
}

TEST(NameLists, NumberNamesByFirstAppearance)
{
    NameList names(15);
    EXPECT_EQ(names.FindOrAdd("gp"), 0);
    EXPECT_EQ(names.FindOrAdd("a name of more than 15"), 1);
    EXPECT_EQ(names.FindOrAdd("a name of more than that"), 1) << "only 15 bytes are kept";
    EXPECT_EQ(names.FindOrAdd("GP"), 2);
    EXPECT_EQ(names.FindOrAdd(std::string(80, 'x')), 0);
    for (int i = 0; i < 2 * NameList::capacity; ++i)
        names.FindOrAdd(std::to_string(i));
    EXPECT_EQ(names.Count(), NameList::capacity);
    EXPECT_EQ(names.FindOrAdd("one too many"), 0);
}

// The riders that a player can choose from

struct Choices : Database
{
    Choices()
    {
        garage[0].livery = 9;
        garage[1].livery = 10;
        unlockBits[(firstLiveryUnlockBit + 10) / 32] |= 1u << (firstLiveryUnlockBit + 10) % 32;
        profile.careerRider = &rider;
        profile.garages[1] = garage;
        profile.unlockBits = unlockBits;
    }
    ~Choices() override { unlockSettings.riders = false; }

    /// One letter for each item: r rider, g garage bike, in capitals when locked.
    std::string List(int championship, uint32_t flags) const
    {
        std::string letters;
        for (const RiderChoice& choice : ListSelectableRiders(profile, championship, flags))
        {
            const char letter = choice.garageEntry ? 'g' : 'r';
            letters += choice.flags & RiderChoice::Locked ? char(std::toupper(letter)) : letter;
        }
        return letters;
    }

    RiderSaveData numbers;
    CustomRiderRecord record;
    CustomRiderData rider{numbers, record};
    std::array<GarageEntry, 12> garage;
    std::array<uint32_t, 10> unlockBits{};
    RiderChoiceSource profile;
};

TEST_F(Choices, ComeInFourGroups)
{
    // Nine of the ten riders of Extreme 600 can be chosen: the champion can't.
    EXPECT_EQ(List(1, 0), "RRRRRRRRRGg");
    EXPECT_EQ(List(1, NoLockedRiders), "Gg");
    EXPECT_EQ(List(1, NoGarage | AllRidersUnlocked), "rrrrrrrrr");
    EXPECT_EQ(List(2, NoLockedRiders), "");
    EXPECT_EQ(List(championshipCount, 0).size(), size_t(builtInRiderCount - 4 + 2));

    unlockSettings.riders = true;
    EXPECT_EQ(List(1, 0), "Ggrrrrrrrrr");
    EXPECT_EQ(List(1, NoUnlockedRiders), "Gg");

    profile.careerRider = nullptr;
    EXPECT_EQ(List(1, 0), "rrrrrrrrr");
}

TEST_F(Choices, CarryTheBike)
{
    const auto list = ListSelectableRiders(profile, 1, NoLockedRiders);
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(list[0].rider, &rider);
    EXPECT_EQ(list[0].livery, 9);
    EXPECT_STREQ(list[0].bikeModel->key, "ex600_tsubame");

    const auto riders = ListSelectableRiders(profile, 0, AllRidersUnlocked);
    EXPECT_STREQ(riders[0].rider->GetName(), "Kenta Morishige") << "the champion is left out";
    EXPECT_STREQ(riders[0].bikeModel->key, "gp_hayatori_h5r");
    EXPECT_EQ(riders[0].livery, -1);
}

// Race entries

TEST_F(Choices, RidersFillRaceEntries)
{
    BikeGameData& bike = bikeGameData[3];
    GetBuiltInRider(7)->FillRaceEntry(bike, nullptr, false);
    EXPECT_STREQ(bike.fullName, "Rui da Costa Leal");
    EXPECT_STREQ(bike.ShortName(), "da Costa Leal");
    EXPECT_STREQ(bike.bikeModel, "gp_okamitsu_om4s");
    EXPECT_EQ(bike.bikeModelIndex, 3);
    EXPECT_EQ(bike.bikeNumber, 52);
    EXPECT_STREQ(bike.riderTexture, "da_costa");
    EXPECT_FALSE(bike.customBike);

    rider.SetName("Ann Other");
    numbers.bikeModel = BikeModel(FindBikeModel("ex600_tsubame"));
    numbers.experience = {80, 70, 60, 50};
    record.appearance.riderStyle = 1000; // from a damaged profile
    rider.FillRaceEntry(bike, &garage[0], true);
    EXPECT_STREQ(bike.ShortName(), "Ann Other");
    EXPECT_STREQ(bike.meshName, "custom_ex600_tsubame");
    EXPECT_STREQ(bike.riderTexture, RiderLiveries()[0]->texture);
    EXPECT_TRUE(bike.customBike);
    EXPECT_EQ(bike.cornering, 80);
    EXPECT_EQ(bike.braking, 35) << "nothing is fitted";
    EXPECT_EQ(bike.throttle, 30);
    EXPECT_EQ(bike.transmission, 25);
    EXPECT_EQ(bike.appearance.riderStyle, 1000u);
}

TEST_F(Choices, CustomRidersHaveKeysOfTheirBikes)
{
    EXPECT_EQ(rider.GetRiderKey(), noRider);
    rider.championship = 1;
    rider.garageSlot = 3;
    EXPECT_EQ(rider.GetRiderKey(), -2 - ((1 << 12) | 3));
    EXPECT_EQ(GarageRiderChampionship(rider.GetRiderKey()), 1);
    EXPECT_EQ(GarageRiderSlot(rider.GetRiderKey()), 3);
    rider.SetName(std::string(130, 'a'));
    EXPECT_EQ(std::string(rider.GetName()).size(), 119u);
}

// Parts for the bikes of the garage

TEST_F(Database, UpgradesCostAndHelp)
{
    const auto bike = [](const char* livery)
    {
        GarageEntry entry;
        for (int i = 0; i < bikeLiveryCount; ++i)
            if (std::string_view(bikeLiveries[i].key) == livery)
                entry.livery = i;
        return entry;
    };
    GarageEntry gp = bike("custom_gp2004_corvanti"), extreme = bike("custom_ex1000_taka");
    EXPECT_EQ(UpgradeCost(gp, 3), 0);
    gp.levels[0] = 3;
    EXPECT_EQ(UpgradesTotalValue(gp), 0);
    EXPECT_EQ(ApplyUpgradesToRatings(gp, {80, 80, 80, 80}).braking, 80);

    const int expected[3][4] = {{0, 100, 200, 300}, {0, 200, 350, 500}, {0, 300, 500, 700}};
    const char* liveries[] = {"custom_ex600_galgo", "custom_ex1000_taka", "custom_ex1200_galerne"};
    for (int i = 0; i < 3; ++i)
        for (int level = 0; level <= 3; ++level)
            EXPECT_EQ(UpgradeCost(bike(liveries[i]), level), expected[i][level]);

    extreme.levels[int(UpgradeCategory::Engine)] = 2;
    EXPECT_EQ(UpgradesTotalValue(extreme), 150 + 262) << "each part is rounded down by itself";
    extreme.levels[int(UpgradeCategory::Engine)] = 3;
    const Experience ratings = ApplyUpgradesToRatings(extreme, {80, 80, 80, 80});
    EXPECT_EQ(ratings.cornering, 80);
    EXPECT_EQ(ratings.braking, 48);
    EXPECT_EQ(ApplyUpgradesToRatings(GarageEntry(), {80, 80, 80, 80}).braking, 80)
        << "an empty place has no bike";
}

TEST_F(Database, RaceLengths)
{
    EXPECT_EQ(GetRaceLapCount(2, 0), 1);
    EXPECT_EQ(GetRaceLapCount(2, 7), 20);
    EXPECT_EQ(GetRaceLapCount(2, 8), tracks[2].realLaps);
    EXPECT_EQ(GetRaceLapCount(2, 9), 3);
    EXPECT_EQ(GetRaceLapCount(99, 8), 3);
    raceSettings.overrideNumLaps = 5;
    EXPECT_EQ(GetRaceLapCount(2, 0), 5);
    raceSettings.overrideNumLaps = 0;
}
