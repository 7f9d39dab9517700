#include "SavedGames.h"
#include "core/Random.h"
#include "core/Strings.h"

struct SavedSettings : SavedGames
{
    static std::vector<std::string> Recent()
    {
        std::vector<std::string> names;
        for (const auto& name : settings.recentNames)
            if (*name)
                names.emplace_back(name);
        return names;
    }
};

TEST_F(SavedSettings, BeginWithTheScriptsLaps)
{
    const auto& laps = settings.bestLaps[2];
    EXPECT_STREQ(laps[0].name, "Tommaso Arcuri");
    // 1:22.61 and up to 99 ms more, the same on every machine
    uint64_t state = 22 ^ 61;
    EXPECT_EQ(laps[0].time, int((82610 + NextRandom(state) % 100) * 60 / 1000));
    EXPECT_EQ(laps[6].time / 60, 91);
    EXPECT_EQ(laps[7].time, -1);
    EXPECT_EQ(settings.bestLaps[0][0].time, -1);

    ScriptState script;
    script.Run(R"(tracks = { lemans_2004 = { default_best_lap_times = {
        { name = "a", laptime = "1:60.00" }, { name = "b", laptime = "1:00" }, { name = "c", laptime = "1:00.100" },
        {}, {}, {}, { name = "g", laptime = "2:00.00" }, { name = "h", laptime = "1:00.00" } } } })",
               "laps");
    InitSettings(script);
    EXPECT_STREQ(settings.bestLaps[2][0].name, "g");
    EXPECT_EQ(settings.bestLaps[2][1].time, -1);
}

TEST_F(SavedSettings, BestLapsStaySorted)
{
    auto& laps = settings.bestLaps[28];
    laps.fill({});
    for (int i = 0; i < 20; ++i)
        settings.OfferBestLap(("P" + std::to_string(i)).c_str(), 28, 5000 - i);
    EXPECT_STREQ(laps[0].name, "P19");

    settings.OfferBestLap("P0", 28, 4000);
    EXPECT_STREQ(laps[0].name, "P0") << "a better lap takes the place of the rider's own";
    settings.OfferBestLap("P0", 28, 6000);
    EXPECT_EQ(laps[0].time, 4000) << "a guest of today takes no lap from the one of yesterday";
    settings.OfferBestLap("New", 28, -1);
    EXPECT_STREQ(laps[19].name, "New") << "a full table loses its last entry";
    settings.OfferBestLap("New", 28, 7000);
    EXPECT_EQ(laps[19].time, 7000);
    settings.OfferBestLap("P18", 28, -1);
    EXPECT_EQ(laps[2].time, 4982) << "a profile without laps takes none away";
}

TEST_F(SavedSettings, RecentNamesComeFirst)
{
    for (const char* name : {"c", "b", "a", "c"})
        settings.MoveProfileNameToFront(name);
    EXPECT_EQ(Recent(), (std::vector<std::string>{"c", "a", "b"}));
    EXPECT_LT(settings.CompareProfileNames("c", "a"), 0);
    EXPECT_GT(settings.CompareProfileNames("other", "b"), 0);
    EXPECT_LT(settings.CompareProfileNames("x", "y"), 0);
    for (int i = 0; i < 100; ++i)
        settings.MoveProfileNameToFront(std::to_string(i).c_str());
    EXPECT_EQ(Recent().size(), 100u);
    EXPECT_EQ(Recent().back(), "0");
}

TEST_F(SavedSettings, KeepThePlayersPresets)
{
    EXPECT_EQ(BuildSessionPresetList(false).size(), 6u);
    SessionOptions own;
    CopyText(own.name, "Sunday");
    own.isPreset = 1;
    own.laps = 7;
    settings.presets[6] = own;
    settings.presets[0].laps = 7;
    settings.speechVolume = 3;
    EXPECT_TRUE(SaveSettingsIfChanged());
    AssetScript tracks("tracks");
    InitSettings(tracks);
    EXPECT_EQ(settings.speechVolume, 3) << "at the title, too";
    LoadSettings();
    EXPECT_TRUE(SameBytes(settings.presets[6], own));
    EXPECT_EQ(settings.presets[0].laps, 2) << "the game's own are always as the game wants them";
    EXPECT_EQ(settings.speechVolume, 3);

    chosenSessionPreset = 20;
    EXPECT_EQ(BuildSessionPresetList(true).size(), 8u);
    EXPECT_EQ(chosenSessionPreset, 7);
    for (SessionOptions& preset : settings.presets)
        preset.isPreset = 1;
    EXPECT_EQ(BuildSessionPresetList(true).size(), 14u);
}

TEST_F(SavedSettings, SessionsGetTheirRaces)
{
    const auto entry = [](int track, int weather, int flags = 0)
    { return uint16_t((track * 3 + weather) * 4 + flags); };
    SessionOptions options;
    options.weather = uint8_t(Weather::Cloudy);
    options.raceNumber = 3;
    options.Prepare(GameType::Extreme);
    EXPECT_EQ(options.raceNumber, 0);
    EXPECT_EQ(options.raceCount, 1);
    EXPECT_EQ(options.races[0], entry(28, 1));
    EXPECT_EQ(options.CurrentRace().track, 28);
    for (const auto& [stored, ridden] : {std::pair(20, 28), std::pair(5, 2), std::pair(33, 2)})
    {
        options.races[0] = entry(stored, 0);
        EXPECT_EQ(options.CurrentRace().track, ridden);
    }

    options.trackOrder = SessionOptions::SingleRace;
    const struct
    {
        uint16_t entry;
        int count;
        uint16_t prepared;
    } cases[] = {{entry(28, 2), 1, entry(28, 2)}, {entry(2, 2), 1, entry(28, 2)}, // of the other type
                 {entry(20, 0), 1, entry(28, 0)}, {0xFFFF - 3, 1, entry(28, (0xFFFF - 3) / 4 % 3)},
                 {entry(28, 0, 1), 0, 0},         {entry(28, 0, 2), 0, 0}};
    for (const auto& c : cases)
    {
        options.races[0] = c.entry;
        options.Prepare(GameType::Extreme);
        EXPECT_EQ(options.raceCount, c.count) << c.entry;
        EXPECT_TRUE(c.count == 0 || options.races[0] == c.prepared) << c.entry;
    }

    // Shuffling draws the same numbers, however short the list is: replays rely on it.
    options.trackOrder = SessionOptions::Shuffled;
    uint64_t expected = globalRandomState;
    for (int i = 0; i < 46; ++i)
        NextRandom(expected);
    options.Prepare(GameType::GP);
    EXPECT_EQ(globalRandomState, expected);

    TrackData track;
    track.sunnyProbability = 100;
    track.realWeatherSeason1 = Weather::Rainy;
    EXPECT_EQ(PickWeather(track, Weather::Random), Weather::Sunny);
    EXPECT_EQ(PickWeather(track, Weather::Real), Weather::Rainy);
    EXPECT_EQ(PickWeather(track, Weather::Max), Weather::Sunny);
    track.sunnyProbability = 0;
    track.cloudyProbability = 100;
    EXPECT_EQ(PickWeather(track, Weather::Random), Weather::Cloudy);
}
