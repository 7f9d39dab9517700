#include "gamedata/PlayerProfile.h"

#include "core/Cheats.h"
#include "gamedata/Liveries.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "gamedata/StoredValues.h"

#include <cstddef>
#include <utility>

static_assert(offsetof(ProfileRecord, moreTimeTrialOptions) == 120 &&
              offsetof(ProfileRecord, bestTimes) == 148 && offsetof(ProfileRecord, nameDisplay) == 1740 &&
              offsetof(ProfileRecord, rumble) == 1752 && offsetof(ProfileRecord, camera) == 1760 &&
              offsetof(ProfileRecord, quickRace) == 1764 && offsetof(ProfileRecord, timeTrial) == 1796 &&
              offsetof(ProfileRecord, tutorial) == 1824 && offsetof(ProfileRecord, career) == 1828 &&
              offsetof(ProfileRecord, chosenLivery) == 141552 &&
              offsetof(ProfileRecord, manualGears) == 141568 && offsetof(ProfileRecord, bindings) == 141576 &&
              offsetof(ProfileRecord, bindingSet) == 141648 &&
              offsetof(ProfileRecord, showKilometres) == 141656 &&
              offsetof(ProfileRecord, setups) == 141660 && offsetof(ProfileRecord, unlockBits) == 149500 &&
              offsetof(ProfileRecord, appearances) == 149548 &&
              offsetof(ProfileRecord, appearance) == 160364);
static_assert(offsetof(SetupSlot, setup) == 124);

PlayerProfile& GetPlayerProfile(int slot)
{
    // Made on first use, since a new profile takes its values from settings.
    static std::array<PlayerProfile, maxLocalPlayers> profiles{PlayerProfile(0), PlayerProfile(1),
                                                               PlayerProfile(2), PlayerProfile(3)};
    return profiles[slot];
}

std::vector<PlayerProfile*> ActivePlayers()
{
    std::vector<PlayerProfile*> players;
    for (int slot = 0; slot < maxLocalPlayers; ++slot)
        if (GetPlayerProfile(slot).signedIn)
            players.push_back(&GetPlayerProfile(slot));
    return players;
}

PlayerProfile::PlayerProfile(int pad) : pad(pad)
{
    Reset();
}

void PlayerProfile::Reset()
{
    file.Release();
    signedIn = false;
    record = {};
    record.career.Reset();
    rider.championship = CustomRiderData::noChampionship;
    rider.garageSlot = -1;
    selection = {};
    lastRace = {};
    LoadSetupSlot(0);
}

// The bike that the player rides next

RiderChoiceSource PlayerProfile::ChoiceSource()
{
    RiderChoiceSource source;
    const CareerArea& career = record.career;
    if (!career.fresh && career.riderMade)
        source.careerRider = &rider;
    for (int i = 0; i < championshipCount; ++i)
        source.garages[i] = career.records[i].garage;
    source.unlockBits = record.unlockBits;
    return source;
}

/// A sold bike leaves an empty choice.
RiderChoice PlayerProfile::FindChoice(RiderKey key)
{
    if (key < noRider)
        return GarageChoice(GarageRiderChampionship(key), GarageRiderSlot(key));
    RiderChoice choice;
    BindCurrentRider(choice, GetBuiltInRider(key));
    return choice;
}

RiderChoice PlayerProfile::ChoiceForClass(int championship)
{
    // The garage's place may hold another bike by now, or none.
    const RiderChoice selected = FindChoice(selection.rider);
    if (selected.bikeModel && selected.livery == selection.livery &&
        int(selected.bikeModel->championship) == championship)
        return selected;
    const std::vector<RiderChoice> list =
        ListSelectableRiders(ChoiceSource(), championship, NoGarage | AllRidersUnlocked);
    const int chosen = FindSelectedLivery(championship, list, true);
    return chosen < 0 ? RiderChoice() : list[chosen];
}

/// The garage and the place in it that hold an entry; {noChampionship, -1} when none does.
static std::pair<int, int> FindInGarages(const CareerArea& career, const GarageEntry* entry)
{
    for (int championship = 0; championship < championshipCount; ++championship)
        for (int slot = 0; slot < garageSize; ++slot)
            if (&career.records[championship].garage[slot] == entry)
                return {championship, slot};
    return {CustomRiderData::noChampionship, -1};
}

void PlayerProfile::SelectBike(const RiderChoice& choice)
{
    std::tie(rider.championship, rider.garageSlot) =
        FindInGarages(record.career, choice.rider == &rider ? choice.garageEntry : nullptr);
    const bool hasModel = rider.garageSlot >= 0 && GetLiveryModel(choice.garageEntry->livery);
    record.career.identity.bikeModel =
        hasModel ? bikeLiveries[choice.garageEntry->livery].model : BikeModel(-1);
    selection = {choice.rider ? choice.rider->GetRiderKey() : noRider, choice.livery};
    if (choice.rider && choice.bikeModel)
        record.chosenLivery[int(choice.bikeModel->championship)] = choice.rider->GetRiderKey();
}

void PlayerProfile::SelectGarageBike(int slot)
{
    record.career.Current().garageSlot = slot;
    SelectBike(CurrentCareerBike());
}

RiderChoice PlayerProfile::GarageChoice(int championship, int slot)
{
    RiderChoice choice;
    BindCurrentRider(choice, &rider);
    if (championship >= 0 && championship < championshipCount && slot >= 0 && slot < garageSize)
    {
        choice.garageEntry = &record.career.records[championship].garage[slot];
        choice.bikeModel = GetLiveryModel(choice.garageEntry->livery);
        choice.livery = choice.garageEntry->livery;
    }
    return choice;
}

RiderChoice PlayerProfile::CurrentCareerBike()
{
    return GarageChoice(record.career.championship, record.career.Current().garageSlot);
}

int PlayerProfile::FindSelectedLivery(int championship, std::span<const RiderChoice> list, bool any) const
{
    const RiderKey chosen = record.chosenLivery[championship];
    for (size_t i = 0; i < list.size(); ++i)
    {
        const RiderChoice& choice = list[i];
        const bool fits =
            choice.garageEntry
                ? chosen < noRider && std::pair(GarageRiderChampionship(chosen), GarageRiderSlot(chosen)) ==
                                          FindInGarages(record.career, choice.garageEntry)
                : chosen >= 0 && choice.rider->GetRiderKey() == chosen;
        if (fits && !(choice.flags & RiderChoice::Locked))
            return int(i);
    }
    for (size_t i = 0; any && i < list.size(); ++i)
        if (!(list[i].flags & RiderChoice::Locked))
            return int(i);
    return -1;
}

// The set-up of the bike

bool PlayerProfile::IsSetupChanged() const
{
    const PackedBikeSetup now = PackBikeSetup(setup);
    return std::memcmp(&record.setups[setupSlot].setup, &now, sizeof now) != 0;
}

void PlayerProfile::LoadSetupSlot(int slot)
{
    setupSlot = slot;
    setup = UnpackBikeSetup(record.setups[slot].setup);
}

void PlayerProfile::KeepSetup()
{
    SetupSlot& kept = record.setups[ProfileRecord::keptSetupSlot];
    if (kept.inUse)
        return;
    kept.setup = PackBikeSetup(setup);
    CopyText(kept.name, "ridden");
}

void PlayerProfile::LoadKeptSetup()
{
    LoadSetupSlot(0);
    const SetupSlot& kept = record.setups[ProfileRecord::keptSetupSlot];
    if (kept.inUse || !*kept.name)
        return;
    for (size_t i = 0; i < ProfileRecord::keptSetupSlot && record.setups[i].inUse; ++i)
        if (std::memcmp(&record.setups[i].setup, &kept.setup, sizeof kept.setup) == 0)
            return LoadSetupSlot(int(i));
    setup = UnpackBikeSetup(kept.setup);
}

void PlayerProfile::StoreSetupSlot(std::string_view name)
{
    SetupSlot& slot = record.setups[setupSlot];
    slot = {};
    slot.inUse = 1;
    CopyText(slot.name, name);
    slot.setup = PackBikeSetup(setup);
    file.SaveIfChanged();
}

// Racing

void PlayerProfile::EnterRace(BikeGameData& entry, bool keepCamera)
{
    entry.ApplyPlayerSetup(*this, keepCamera);
    lastRace = {raceSettings.mode, -1, raceSetup.track, raceSettings.aiDifficulty};
}

/// Tells which bike a lap was ridden on.
static uint32_t BikeFingerprint(const BikeGameData& entry)
{
    const uint32_t values[] = {uint32_t(entry.bikeModelIndex),
                               std::bit_cast<uint32_t>(float(entry.tyresFront)),
                               std::bit_cast<uint32_t>(float(entry.tyresRear)),
                               std::bit_cast<uint32_t>(float(entry.suspensionFront)),
                               std::bit_cast<uint32_t>(float(entry.suspensionRear))};
    uint32_t check = 0;
    for (int i = 0; i < 4; ++i)
        check = (check + values[i]) * 101;
    return check + values[4];
}

void PlayerProfile::RecordBestTimes(const BikeGameData& entry, int position, bool lapsAreValid)
{
    const PlayerGameData& player = playerGameData[pad];
    record.camera = player.cameraType;

    const GameMode mode = raceSettings.mode;
    const bool forRecords =
        mode != GameMode::QuickRace && mode != GameMode::Training && mode != GameMode::Tutorial;
    BestTime& best = record.bestTimes[0][raceSetup.track];
    const int lap = player.bestLap;
    if (forRecords && lapsAreValid && !renderCheats.SpoilLapTimes() && lap >= 1 &&
        (best.time < 0 || lap < best.time))
    {
        best = {.isNew = 1, .time = lap, .check = BikeFingerprint(entry)};
        settings.OfferBestLap(record.name, raceSetup.track, lap);
    }

    lastRace.mode = mode;
    if (position >= 0)
    {
        lastRace.position = position;
        lastRace.difficulty = raceSettings.aiDifficulty;
    }
}

// What any player has earned counts for all

static bool AnyPlayerHas(int unlockBit)
{
    for (const PlayerProfile* player : ActivePlayers())
        if (IsUnlocked(player->record.unlockBits, unlockBit))
            return true;
    return false;
}

bool AnyPlayerHasProfileFlag()
{
    return AnyPlayerHas(legendUnlockBit);
}

bool IsVideoAvailable(int video)
{
    return unlockSettings.videos || AnyPlayerHas(firstVideoUnlockBit + video);
}
