// From what a session has agreed on to a race that can begin. Every machine derives the same race from the same
// options.

#include "core/Strings.h"
#include "gamedata/Liveries.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "net/NetGame.h"
#include "race/StuntSettings.h"

#include <algorithm>

static void SetMessages(Scoring scoring)
{
    RaceSettings::Messages& messages = raceSettings.messages;
    using Option = OverlayMessageOption;
    messages.leader.SetValidated(Option::Always);
    messages.crash.SetValidated(Option::Remote);
    messages.fastestLap.SetValidated(Option::Humans);
    const bool countsTimes = scoring != Scoring::Tag && scoring != Scoring::Stunt;
    for (auto* message : {&messages.section, &messages.split})
        message->SetValidated(countsTimes ? Option::Local : Option::Never);
}

static void SetStuntScores(const SessionOptions& options)
{
    RaceSettings::StuntScores& scores = raceSettings.stunts;
    IntTweakVariable* const settings[] = {
        &scores.wheelie,        &scores.endo,          &scores.burnout,
        &scores.overtake,       &scores.powerslide,    &scores.jump,
        &scores.kill,           &scores.cleanSection,  &scores.cleanSectionAccumulate,
        &scores.finishPosition, &scores.timeLimitScale};
    for (size_t i = 0; i < std::size(settings); ++i)
        settings[i]->SetClamped(options.stuntScores[i]);
}

static void SetRules(const SessionOptions& options, int track)
{
    ApplyRaceSettings();
    const bool isShared = session->kind == Session::Kind::Lan;
    const bool isQualifying = session->IsQualifying();
    const Scoring scoring = isQualifying ? Scoring::Qualify : Scoring(options.scoring);
    const AIDifficulty difficulty = AIDifficulty(options.aiDifficulty);
    raceSettings.aiDifficulty.SetValidated(difficulty == AIDifficulty::Off ? AIDifficulty::Hard : difficulty);
    raceSettings.mode.SetValidated(isShared ? GameMode::Lan : GameMode::SplitScreen);
    raceSettings.tagMode.SetValidated(TagMode(options.tagMode));
    raceSettings.numLaps.SetClamped(GetRaceLapCount(track, options.laps));
    raceSettings.noCollisions.SetValidated(options.collisions == 1);
    raceSettings.noBackwardRiders.SetValidated(options.collisions == 2);
    raceSettings.storeReplay.SetValidated(false);
    raceSettings.phases.startingGrid.SetValidated(isShared);
    if (!isQualifying)
        raceSettings.phases.startingLights.SetValidated(true);
    constexpr size_t timeScale = 10;
    raceSettings.timeLimit.SetClamped(
        isQualifying ? options.qualifyingMinutes * 60
                     : int(float(stuntSettings.lapSeconds[track] * options.stuntScores[timeScale]) * 0.01f));
    raceSettings.pitLaneStart.SetValidated(isQualifying);
    raceSettings.scoring.SetValidated(scoring);
    raceSettings.raceEnd.SetValidated(isQualifying ? RaceEndCondition::TimeLimit
                                                   : RaceEndCondition::LapCount);
    SetMessages(scoring);
    SetStuntScores(options);
}

// The grid

/// Riders whom players of other machines have made.
struct GuestRider
{
    RiderSaveData numbers;
    CustomRiderRecord record;
    GarageEntry bike;
    CustomRiderData data{numbers, record};
};
static std::array<GuestRider, maxRiders> guests;

/// Whoever asks for a rider or a bike of another class than the session's gets the first rider of this one.
static BuiltInRiderData& FindRider(int number)
{
    const std::vector<BuiltInRiderData*> riders = ListRidersOfClass(session->championship);
    const auto known = std::ranges::find(riders, number, &BuiltInRiderData::index);
    return known != riders.end() ? **known : riders.empty() ? *GetBuiltInRider(0) : *riders.front();
}

static RiderChoice MakeChoice(const NetRiderChoice& choice, const std::string& name, GuestRider& guest)
{
    RiderChoice made;
    const BikeModelData* const model = GetLiveryModel(choice.livery);
    if (choice.rider != NetRiderChoice::ownRider || !model ||
        int(model->championship) != session->championship)
    {
        BindCurrentRider(made, &FindRider(choice.rider));
        return made;
    }
    guest.numbers = {};
    guest.numbers.number = choice.number;
    guest.numbers.country = Country(choice.country);
    guest.numbers.bikeModel = bikeLiveries[size_t(choice.livery)].model;
    CopyText(guest.record.name, name);
    guest.record.appearance = choice.appearance;
    guest.bike.livery = choice.livery;
    std::ranges::copy(choice.upgrades, guest.bike.levels);
    made.rider = &guest.data;
    made.garageEntry = &guest.bike;
    return made;
}

static PlayerProfile* FindLocalProfile(const NetRider& rider)
{
    const std::vector<PlayerProfile*> players = ActivePlayers();
    const size_t place = rider.player & 3;
    const bool isHere = !rider.isComputer && (rider.player & ~3) == session->here->id;
    return isHere && place < players.size() ? players[place] : nullptr;
}

static void AddRider(int place, const NetRider& rider)
{
    if (rider.isComputer)
    {
        const bool isHere = (rider.driver & ~3) == session->here->id;
        AddComputerRacer(place, FindRider(rider.choice.rider), isHere ? BikeType::AI : BikeType::AINet);
        return;
    }
    const NetPlayer* const player = session->FindPlayer(rider.player);
    const std::string name = player ? player->DisplayName() : std::string();
    PlayerProfile* const profile = FindLocalProfile(rider);
    const RiderChoice choice = profile ? profile->ChoiceForClass(session->championship)
                                       : MakeChoice(rider.choice, name, guests[size_t(place)]);
    BikeGameData& entry = AddHumanRacer(place, choice, profile);
    if (!profile)
        entry.ClampSetup(UnpackBikeSetup(rider.choice.setup));
    if (!name.empty())
        entry.SetRiderName(name, true); // players know each other, not their riders
}

/// The better their rating, the further in front they try to finish.
static void RankComputerRiders()
{
    std::vector<BikeGameData*> entries;
    for (BikeGameData& entry : bikeGameData)
        if (entry.type == BikeType::AI || entry.type == BikeType::AINet)
            entries.push_back(&entry);
    const AIDifficulty difficulty = raceSettings.aiDifficulty;
    std::ranges::stable_sort(entries, std::greater(),
                             [&](const BikeGameData* entry)
                             { return entry->rider->GetStartingRating(difficulty); });
    for (size_t i = 0; i < entries.size(); ++i)
        entries[i]->wantedFinishPosition.SetClamped(int(i));
}

void SetUpSessionRace()
{
    const SessionRace next = sessionOptions.CurrentRace();
    SetRules(sessionOptions, next.track);
    SetRaceConditions(next.weather, next.track, next.mirrored, next.reversed);
    ClearGrid();
    for (size_t place = 0; place < session->riders.size(); ++place)
        AddRider(int(place), session->riders[place]);
    RankComputerRiders();
}
