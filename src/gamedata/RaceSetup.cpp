#include "gamedata/RaceSetup.h"

#include "core/Cheats.h"
#include "core/Format.h"
#include "core/Random.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/SessionOptions.h"

#include <algorithm>

FrontendGameType frontendGameType = FrontendGameType::None;
RaceSetup raceSetup;

// Settings. Some belong to folders above this one, so all are reached by their keys.

static void Set(const char* key, const char* value)
{
    if (TweakVariable* variable = FindTweakVariable(key))
        variable->SetFromTexts(0, value, value, true);
}

/// Every setting that some kind of race changes for itself.
static constexpr const char* changedSettings[] = {
    "game/mode",
    "game/ai_difficulty",
    "game/numlaps",
    "game/timelimit",
    "game/race_end",
    "game/scoring_mode",
    "game/tag/mode",
    "game/tutorial_mode",
    "game/no_collisions",
    "game/no_backward_riders",
    "game/pit_lane_start",
    "ai/catchup/on",
    "game/ghost_bike",
    "game/store_replay",
    "game/phase/starting_grid",
    "game/phase/umbrella_girls",
    "game/phase/spin_camera",
    "game/phase/starting_lights",
    "game/phase/demo_lap",
    "game/stunt/WheelieScore",
    "game/stunt/EndoScore",
    "game/stunt/BurnoutScore",
    "game/stunt/OvertakeScore",
    "game/stunt/PowerslideScore",
    "game/stunt/JumpScore",
    "game/stunt/KillScore",
    "game/stunt/CleanSectionScore",
    "game/stunt/CleanSectionAccumulate",
    "game/stunt/FinishPositionScore",
    "game/stunt/TimeLimitScale",
    "overlays/messages/leader",
    "overlays/messages/split",
    "overlays/messages/section",
    "overlays/messages/crash",
    "overlays/messages/fastest_lap",
    "overlays/messages/winner",
    "overlays/messages/startgridscoringmode",
};

void ApplyRaceSettings()
{
    static const std::vector<std::string> initial = []
    {
        std::vector<std::string> values;
        for (const char* key : changedSettings)
        {
            const TweakVariable* variable = FindTweakVariable(key);
            values.push_back(variable ? variable->GetValueText() : std::string());
        }
        return values;
    }();
    for (size_t i = 0; i < initial.size(); ++i)
        Set(changedSettings[i], initial[i].c_str());
}

/// A setting of the races for one player; null where it does not matter.
struct RaceStartSetting
{
    const char *key, *quickRace, *timeTrial, *tutorial;
};
static constexpr RaceStartSetting raceStartSettings[] = {
    {"game/mode", "quick_race", "timetrial", "tutorial"},
    {"game/race_end", "lapcount", "never", "event"},
    {"game/pit_lane_start", nullptr, "true", "false"},
    {"game/ghost_bike", nullptr, "true", "true"},
    {"game/store_replay", nullptr, "false", "false"},
    {"game/phase/spin_camera", "true", nullptr, nullptr},
    {"game/phase/starting_lights", "true", nullptr, nullptr},
    {"game/phase/demo_lap", nullptr, nullptr, "false"},
    {"overlays/messages/leader", "never", "never", "never"},
    {"overlays/messages/split", "humans", "humans", "never"},
    {"overlays/messages/crash", "airemote", "never", "never"},
    {"overlays/messages/startgridscoringmode", nullptr, nullptr, "false"},
};

static void StartSettings(const char* RaceStartSetting::*race)
{
    ApplyRaceSettings();
    for (const RaceStartSetting& setting : raceStartSettings)
        if (setting.*race)
            Set(setting.key, setting.*race);
}

// Track and weather

int FindTrackOfType(int track, GameType type)
{
    if (IsOpenTrack(track) && tracks[track].type == type)
        return track;
    for (const int open : openTracks)
        if (tracks[open].key.IsSet() && tracks[open].type == type)
            return open;
    return -1;
}

void SetRaceConditions(Weather weather, int track, bool mirrored, bool reversed)
{
    raceSetup.track = IsTrack(track) ? track : openTracks[0];
    raceSetup.seed = globalRandomState;
    raceSetup.isReplay = false;
    const TrackData& data = tracks[raceSetup.track];
    raceSettings.weather.SetAllowed(PickWeather(data, weather));
    Set("instances/filename", FormatText("tracks/%s/%s.instances", data.filename, data.filename).c_str());
    for (const auto& [cheat, on] :
         {std::pair(Cheat::MirrorTrack, mirrored), std::pair(Cheat::ReverseTrack, reversed)})
        if (!chosenCheats[cheat].locked) // by a command-line word
            chosenCheats[cheat].SetAllowed(on);
}

// The grid

void ClearGrid()
{
    for (BikeGameData& entry : bikeGameData)
        entry.type = BikeType::Off;
}

/// An entry with nothing left of the one that stood there in the race before.
static BikeGameData& AddRacer(int place, const RiderData* rider, const GarageEntry* garageEntry,
                              BikeType type)
{
    BikeGameData& entry = bikeGameData[place];
    entry.type.SetAllowed(type);
    entry.manualGears.SetAllowed(false);
    entry.playerNumber.SetClamped(-1);
    entry.position.SetClamped(place);
    entry.wantedFinishPosition.SetClamped(-1);
    entry.ghosted.SetAllowed(false);
    entry.wetWeather.SetAllowed(raceSettings.weather == Weather::Rainy);
    entry.ClampSetup(BikeSetup());
    entry.meshName.Set("none");
    entry.customBike.SetAllowed(false);
    entry.riderTexture.Set("none");
    entry.backBrakePowerslide.SetAllowed(false);
    constexpr int usualSensitivity = 4;
    entry.powerslideSensitivity.SetClamped(usualSensitivity);
    entry.appearance = {};
    entry.rider = nullptr;
    if (rider)
        rider->FillRaceEntry(entry, garageEntry, true);
    return entry;
}

BikeGameData& AddHumanRacer(int place, const RiderChoice& choice, PlayerProfile* player)
{
    BikeGameData& entry =
        AddRacer(place, choice.rider, choice.garageEntry, player ? BikeType::Human : BikeType::HumanNet);
    if (player)
        player->EnterRace(entry);
    return entry;
}

BikeGameData& AddComputerRacer(int place, const RiderData& rider, BikeType type)
{
    return AddRacer(place, &rider, nullptr, type);
}

BikeGameData& AddReplayRacer(int place, const PackedBike& bike)
{
    BikeGameData& entry = AddRacer(place, nullptr, nullptr, BikeType::Off);
    UnpackGameDataBlock(entry, bike);
    entry.playerNumber.SetClamped(-1);
    return entry;
}

void AddGhostRacers(const PackedBike* loaded)
{
    const PackedBike own = PackBikeGameData(bikeGameData[0]);
    for (const auto& [place, bike] : {std::pair(1, loaded ? loaded : &own), std::pair(2, &own)})
    {
        BikeGameData& entry = AddReplayRacer(place, *bike);
        entry.type.SetAllowed(BikeType::Ghost);
        entry.position.SetClamped(place);
    }
}

void AddAIRacers(int places, int championship)
{
    std::vector<BuiltInRiderData*> riders = ListRidersOfClass(championship);
    std::erase_if(riders,
                  [](const RiderData* rider)
                  {
                      return std::any_of(bikeGameData.begin(), bikeGameData.end(),
                                         [&](const BikeGameData& entry)
                                         { return entry.type != BikeType::Off && entry.rider == rider; });
                  });
    uint64_t random = raceSetup.seed;
    for (size_t i = riders.size(); i > 1; --i)
        std::swap(riders[i - 1], riders[size_t(NextRandom(random)) % i]);

    std::vector<BikeGameData*> entries;
    for (int place = 0; place < places && entries.size() < riders.size(); ++place)
        if (bikeGameData[place].type == BikeType::Off)
            entries.push_back(&AddComputerRacer(place, *riders[entries.size()]));

    // The better rated want to be in front at the end.
    std::stable_sort(entries.begin(), entries.end(),
                     [](const BikeGameData* a, const BikeGameData* b)
                     {
                         const AIDifficulty difficulty = raceSettings.aiDifficulty;
                         return a->rider->GetStartingRating(difficulty) >
                                b->rider->GetStartingRating(difficulty);
                     });
    for (size_t i = 0; i < entries.size(); ++i)
        entries[i]->wantedFinishPosition.SetClamped(int(i));
}

// Races for one player

/// Takes the player's track, or one that can be ridden in its place, which the player then keeps.
static void SetChosenConditions(RaceChoices& choices)
{
    choices.Track() = FindTrackOfType(choices.Track(), choices.Type());
    SetRaceConditions(choices.GetWeather(), choices.Track(), choices.Flags() & 1, choices.Flags() & 2);
    ClearGrid();
}

/// The player's place, drawn out of the race's seed.
static int DrawPlace(int places)
{
    const uint64_t draw = raceSetup.seed * 6364136223846793005u + 6503213961730381352u;
    return int((draw >> 21 & 0x7FFFFFFF) % uint64_t(places));
}

void SetUpQuickRace(PlayerProfile& player)
{
    StartSettings(&RaceStartSetting::quickRace);
    ProfileRecord& record = player.record;
    raceSettings.aiDifficulty.SetAllowed(AIDifficulty(record.quickRaceDifficulty + 1));
    SetChosenConditions(record.quickRace);
    raceSettings.numLaps.SetClamped(GetRaceLapCount(raceSetup.track, record.quickRaceLaps));

    const int championship = record.quickRace.championship;
    const int mostPlaces = championship == 0 ? 20 : 10;
    const int places = std::max(
        1, std::min({int(raceSettings.maxBikes), mostPlaces, int(ListRidersOfClass(championship).size())}));
    AddHumanRacer(DrawPlace(places), player.ChoiceForClass(championship), &player);
    AddAIRacers(places, championship);
}

void SetUpTimeTrial(PlayerProfile& player)
{
    StartSettings(&RaceStartSetting::timeTrial);
    RaceChoices& choices = player.record.timeTrial;
    SetChosenConditions(choices);
    AddHumanRacer(0, player.ChoiceForClass(choices.championship), &player);
}

static int demoRaces = 0;

int CountDemoRaces()
{
    return demoRaces;
}

void SetUpDemoRace()
{
    ++demoRaces;
    ApplyRaceSettings();
    raceSettings.mode.SetAllowed(GameMode::Demo);
    raceSettings.aiDifficulty.SetAllowed(AIDifficulty::Normal);
    raceSettings.storeReplay.SetAllowed(false);
    std::vector<int> shown;
    std::ranges::copy_if(openTracks, std::back_inserter(shown),
                         [](int track) { return tracks[size_t(track)].demoable; });
    const int track =
        shown.empty() ? openTracks[0] : shown[size_t(NextRandom(globalRandomState)) % shown.size()];
    SetRaceConditions(Weather::Random, track, false, false);
    ClearGrid();
    const bool isExtreme = tracks[size_t(track)].type == GameType::Extreme;
    AddAIRacers(isExtreme ? 10 : int(raceSettings.maxBikes), isExtreme ? 1 : 0);
}

void SetUpTutorial(PlayerProfile& player, int tutorial, Weather weather, const BikeGameData& bike)
{
    StartSettings(&RaceStartSetting::tutorial);
    raceSettings.tutorial.SetClamped(tutorial);
    raceSettings.tutorialMode.SetClamped(1);
    SetRaceConditions(weather, trainingTrack, false, false);
    ClearGrid();
    AddHumanRacer(0, player.ChoiceForClass(0), &player).CopyFrom(bike);
}
