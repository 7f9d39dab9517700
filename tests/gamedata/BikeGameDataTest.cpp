#include "gamedata/BikeGameData.h"

#include "TestFolder.h"
#include "core/SettingsLines.h"
#include "gamedata/PackedBike.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Tracks.h"

#include <cstring>

TEST(BikeGameData, AnswersToSettingsLines)
{
    EXPECT_TRUE(ExecuteConfigLine("gamedata/bike/7/setup/gearratio_3 = 1.5"));
    EXPECT_EQ(bikeGameData[7].gearRatios[3], 1.5f);
    EXPECT_TRUE(ExecuteConfigLine("gamedata/bike/19/type = human_net"));
    EXPECT_EQ(bikeGameData[19].type, BikeType::HumanNet);
    EXPECT_TRUE(ExecuteConfigLine("gamedata/player/2/left_trig = clutch"));
    EXPECT_EQ(playerGameData[2].bindings[PlayerGameData::LeftTrigger], 1);
    EXPECT_EQ(bikeGameData[5].position, 5);

    EXPECT_TRUE(ExecuteConfigLine("game/numlaps = 60"));
    EXPECT_EQ(raceSettings.numLaps, 50);
    EXPECT_TRUE(ExecuteConfigLine("game/weather = Real"));
    EXPECT_EQ(raceSettings.weather, Weather::Real);
    raceSettings.weather = Weather::Sunny;
    raceSettings.numLaps = 3;
}

TEST(BikeGameData, ShortNames)
{
    const struct
    {
        const char *name, *shortName;
    } cases[] = {
        {"Tommaso Arcuri", "Arcuri"},       {"Jun Hao Lim", "Lim"}, {"Joris van der Velde", "van der Velde"},
        {"Hrafn Ísleifsson", "Ísleifsson"}, {"Madonna", "Madonna"}, {"", ""}};
    BikeGameData& bike = bikeGameData[0];
    for (const auto& c : cases)
    {
        bike.SetRiderName(c.name);
        EXPECT_STREQ(bike.ShortName(), c.shortName);
        bike.SetRiderName(c.name, true);
        EXPECT_STREQ(bike.ShortName(), c.name);
    }
    bike.SetRiderName(std::string(130, 'x'));
    EXPECT_EQ(std::strlen(bike.fullName), 119u);
    bike.SetRiderName(bike.ShortName() + 100); // the name may come from the block itself
    EXPECT_EQ(std::string(bike.fullName), std::string(19, 'x'));
}

TEST(BikeGameData, SetupsStayInTheirRanges)
{
    BikeSetup setup;
    setup.frontTyre = 2;
    setup.frontSuspension = 0;
    setup.rearSuspension = 12;
    setup.gearRatios[6] = 7;
    setup.gearRatioMultiplier = 80;
    BikeGameData& bike = bikeGameData[0];
    bike.ClampSetup(setup);
    EXPECT_EQ(bike.tyresFront, 1);
    EXPECT_EQ(bike.tyresRear, -1);
    EXPECT_EQ(bike.suspensionFront, -1);
    EXPECT_EQ(bike.suspensionRear, 1);
    EXPECT_EQ(bike.rakeTrail, 0);
    EXPECT_EQ(bike.gearRatios[6], 5);
    EXPECT_EQ(bike.gearRatioMultiplier, 50);

    const PackedBikeSetup packed = PackBikeSetup(setup);
    EXPECT_EQ(packed.levels, 2 | 0 << 4 | 12 << 8 | 5 << 12);
    EXPECT_EQ(UnpackBikeSetup(packed).rearSuspension, 12);
    EXPECT_EQ(PackBikeSetup(BikeSetup()).levels, 0x5550);
}

TEST(BikeGameData, PlayersBringTheirPreferences)
{
    PlayerProfile player(1);
    player.record.manualGears = 1;
    player.record.powerslideSensitivity = 7;
    player.record.nameDisplay = 1;
    player.record.bindings.fill(3);
    player.record.camera = 4;
    player.record.bestTimes[0][size_t(raceSetup.track)].time = 5000;
    BikeGameData& bike = bikeGameData[0];
    bike.ApplyPlayerSetup(player);
    EXPECT_EQ(bike.type, BikeType::Human);
    EXPECT_EQ(bike.LocalPlayer(), 1);
    EXPECT_TRUE(bike.manualGears);
    EXPECT_EQ(bike.powerslideSensitivity, 7);
    EXPECT_EQ(playerGameData[1].bindings[PlayerGameData::PadDown], 3);
    EXPECT_TRUE(playerGameData[1].displayHumanNames);
    EXPECT_FALSE(playerGameData[1].displayAINames);
    EXPECT_EQ(playerGameData[1].bestLap, 5000);

    player.record.camera = 2;
    bike.ApplyPlayerSetup(player, true);
    EXPECT_EQ(playerGameData[1].cameraType, 4);

    bike.playerNumber = 4; // the setting's own bound, but there are four players
    EXPECT_EQ(bike.LocalPlayer(), -1);
}

TEST(BikeGameData, CopiesKeepTheRider)
{
    BikeGameData &from = bikeGameData[1], &to = bikeGameData[2];
    from.type = BikeType::AI;
    from.ghosted = true;
    from.playerNumber = 2;
    from.SetRiderName("Mika Salovaara");
    from.braking = 77;
    from.appearance.helmet = 3;
    to.type = BikeType::Human;
    to.ghosted = false;
    to.playerNumber = 0;
    to.CopyFrom(from);
    EXPECT_EQ(to.type, BikeType::Human);
    EXPECT_FALSE(to.ghosted);
    EXPECT_EQ(to.playerNumber, 0);
    EXPECT_STREQ(to.fullName, "Mika Salovaara");
    EXPECT_EQ(to.braking, 77);
    EXPECT_EQ(to.appearance.helmet, 3u);
}

TEST(PackedBikes, ComeBackAsTheyWere)
{
    BikeGameData &from = bikeGameData[8], &to = bikeGameData[9];
    from.type = BikeType::AINet;
    from.meshName.Set("gp_corvanti_c4");
    from.SetRiderName("Grzegorz Brzeczyszczykiewicz-Ísleifsson");
    from.simHandling = 0.25f;
    from.suspensionRear = 0.6f;
    from.gearRatios[6] = 2.5f;
    from.bikeNumber = 46;
    from.appearance.riderEmblem[7].SetText("Schöne Grüße");
    to.backBrakePowerslide = true;
    UnpackGameDataBlock(to, PackBikeGameData(from));
    EXPECT_EQ(to.type, BikeType::AINet);
    EXPECT_STREQ(to.meshName, "gp_corvanti_c4");
    EXPECT_STREQ(to.fullName, "Grzegorz Brzeczyszczykiewicz-Ísleifsso") << "39 bytes are stored";
    EXPECT_EQ(to.simHandling, 0.25f);
    EXPECT_EQ(to.suspensionRear, 0.6f);
    EXPECT_EQ(to.gearRatios[6], 2.5f);
    EXPECT_EQ(to.bikeNumber, 46);
    EXPECT_EQ(to.appearance.riderEmblem[7].GetText(), "Schöne G");
    EXPECT_TRUE(to.backBrakePowerslide) << "not stored, and left alone";
}

TEST(PackedBikes, DamagedOnesStayInRange)
{
    PackedBike packed;
    std::memset(static_cast<void*>(&packed), 0x7F, sizeof packed);
    BikeGameData& bike = bikeGameData[9];
    UnpackGameDataBlock(bike, packed);
    EXPECT_EQ(bike.type, BikeType::Off);
    EXPECT_EQ(bike.playerNumber, 4);
    EXPECT_EQ(bike.bikeModelIndex, 0);
    EXPECT_EQ(std::strlen(bike.fullName), 40u);
    EXPECT_EQ(bike.position, 20);
    EXPECT_GE(bike.gearRatios[0], -1.0f);
    EXPECT_LE(bike.gearRatios[0], 5.0f);
}

struct TrackWeather : TestFolder
{
    ~TrackWeather() override { raceSettings.weather = Weather::Sunny; }
};

TEST_F(TrackWeather, ChangesSettings)
{
    TrackData track;
    track.filename = InternText("assen_2004");
    Write("pcdata/tracks/assen_2004/assen_2004.rainy.tweaks", "game/timelimit = 99\n");
    raceSettings.weather = Weather::Cloudy;
    ApplyTrackWeatherTweaks(track);
    EXPECT_EQ(raceSettings.timeLimit, 120);
    EXPECT_EQ(readErrors, 0) << "the file may be missing";
    raceSettings.weather = Weather::Rainy;
    ApplyTrackWeatherTweaks(track);
    EXPECT_EQ(raceSettings.timeLimit, 99);
    raceSettings.timeLimit = 120;
}
