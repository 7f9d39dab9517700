#include "gamedata/RaceSetup.h"

#include "core/Cheats.h"
#include "core/Random.h"
#include "gamedata/RaceRules.h"
#include "gamedata/RaceSettings.h"

#include <algorithm>

FrontendGameType frontendGameType = FrontendGameType::None;
RaceSetup raceSetup;

/// What the settings files say, before any race has changed it.
struct InitialSettings
{
    RaceRules rules = GetRaceRules();
    std::array<PackedBike, maxRaceBikes> grid;
    InitialSettings() { std::ranges::transform(bikeGameData, grid.begin(), PackBikeGameData); }
};
static const InitialSettings& GetInitialSettings()
{
    static const InitialSettings initial;
    return initial;
}

void ApplyRaceSettings()
{
    SetRaceRules(GetInitialSettings().rules);
    for (const PlayerProfile* const player : ActivePlayers()) // also those who will only watch
        playerGameData[size_t(player->pad)].TakeOptions(player->record);
}

// Track and weather

int FindClassFor(GameType type)
{
    return int(std::ranges::find(raceClasses, type, &RaceClass::type) - raceClasses);
}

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
    raceSettings.weather.SetValidated(PickWeather(tracks[raceSetup.track], weather));
    for (const auto& [cheat, on] :
         {std::pair(Cheat::MirrorTrack, mirrored), std::pair(Cheat::ReverseTrack, reversed)})
        if (!chosenCheats[cheat].locked) // by a command-line word
            chosenCheats[cheat].SetValidated(on);
    // A grid that a settings file names lies on a single track.
    raceSettings.startPointFile.Set("");
    raceSettings.startPointFlags.SetClamped(1);
}

// The grid

void ClearGrid()
{
    for (BikeGameData& entry : bikeGameData)
        entry.type = BikeType::Off;
}

/// An entry that keeps nothing from the same place in the previous race.
static BikeGameData& AddRacer(int place, const RiderData* rider, const GarageEntry* garageEntry,
                              BikeType type)
{
    BikeGameData& entry = bikeGameData[place];
    UnpackGameDataBlock(entry, GetInitialSettings().grid[place]);
    entry.ResetTransientFields();
    entry.type.SetValidated(type);
    entry.playerNumber.SetClamped(-1);
    entry.position.SetClamped(place);
    entry.wantedFinishPosition.SetClamped(-1);
    entry.wetWeather.SetValidated(raceSettings.weather == Weather::Rainy);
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
        entry.type.SetValidated(BikeType::Ghost);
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

    // Riders with better ratings want to finish further ahead.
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

/// Who leads is plain to see on one's own screen.
static void SetRaceMessages(OverlayMessageOption splits, OverlayMessageOption crashes)
{
    raceSettings.messages.leader.SetValidated(OverlayMessageOption::Never);
    raceSettings.messages.split.SetValidated(splits);
    raceSettings.messages.crash.SetValidated(crashes);
}

/// Alone on the track, apart from ghosts.
static void SetSoloRules(GameMode mode, RaceEndCondition end)
{
    ApplyRaceSettings();
    raceSettings.mode.SetValidated(mode);
    raceSettings.raceEnd.SetValidated(end);
    raceSettings.ghostBike.SetValidated(true);
    raceSettings.storeReplay.SetValidated(false);
}

/// Takes the player's track, or one that can be ridden in its place, which the player then keeps.
static void SetChosenConditions(RaceChoices& choices)
{
    choices.Track() = FindTrackOfType(choices.Track(), choices.Class().type);
    SetRaceConditions(choices.GetWeather(), choices.Track(), choices.Flags() & 1, choices.Flags() & 2);
    ClearGrid();
}

/// The player's place, drawn from the race's seed.
static int PickGridPlace(int places)
{
    const uint64_t draw = raceSetup.seed * 6364136223846793005u + 6503213961730381352u;
    return int((draw >> 21 & 0x7FFFFFFF) % uint64_t(places));
}

void SetUpQuickRace(PlayerProfile& player)
{
    ApplyRaceSettings();
    raceSettings.mode.SetValidated(GameMode::QuickRace);
    raceSettings.raceEnd.SetValidated(RaceEndCondition::LapCount);
    raceSettings.phases.spinCamera.SetValidated(true);
    raceSettings.phases.startingLights.SetValidated(true);
    SetRaceMessages(OverlayMessageOption::Humans, OverlayMessageOption::AIRemote);
    ProfileRecord& record = player.record;
    raceSettings.aiDifficulty.SetValidated(AIDifficulty(record.quickRaceDifficulty + 1));
    SetChosenConditions(record.quickRace);
    raceSettings.numLaps.SetClamped(GetRaceLapCount(raceSetup.track, record.quickRaceLaps));

    const int championship = record.quickRace.championship;
    const int places = std::max(1, std::min({int(raceSettings.maxBikes), raceClasses[championship].maxRiders,
                                             int(ListRidersOfClass(championship).size())}));
    AddHumanRacer(PickGridPlace(places), player.ChoiceForClass(championship), &player);
    AddAIRacers(places, championship);
}

void SetUpTimeTrial(PlayerProfile& player)
{
    SetSoloRules(GameMode::TimeTrial, RaceEndCondition::Never);
    raceSettings.pitLaneStart.SetValidated(true);
    SetRaceMessages(OverlayMessageOption::Humans, OverlayMessageOption::Never);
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
    raceSettings.mode.SetValidated(GameMode::Demo);
    raceSettings.aiDifficulty.SetValidated(AIDifficulty::Normal);
    raceSettings.storeReplay.SetValidated(false);
    std::vector<int> shown;
    std::ranges::copy_if(openTracks, std::back_inserter(shown),
                         [](int track) { return tracks[size_t(track)].demoable; });
    const int track =
        shown.empty() ? openTracks[0] : shown[size_t(NextRandom(globalRandomState)) % shown.size()];
    SetRaceConditions(Weather::Random, track);
    ClearGrid();
    const int championship = FindClassFor(tracks[size_t(track)].type);
    AddAIRacers(std::min(int(raceSettings.maxBikes), raceClasses[championship].maxRiders), championship);
}

void SetUpTutorial(PlayerProfile& player, int tutorial, Weather weather, int track, const BikeGameData& bike)
{
    SetSoloRules(GameMode::Tutorial, RaceEndCondition::Event);
    raceSettings.pitLaneStart.SetValidated(false);
    raceSettings.phases.demoLap.SetValidated(false);
    raceSettings.startGridScoringMode.SetValidated(false);
    SetRaceMessages(OverlayMessageOption::Never, OverlayMessageOption::Never);
    raceSettings.tutorial.SetClamped(tutorial);
    raceSettings.tutorialMode.SetClamped(1);
    SetRaceConditions(weather, track);
    ClearGrid();
    AddHumanRacer(0, player.ChoiceForClass(0), &player).CopyFrom(bike);
}
