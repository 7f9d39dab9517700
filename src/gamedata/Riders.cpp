#include "gamedata/Riders.h"

#include "core/Strings.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/Liveries.h"
#include "gamedata/RecordFields.h"
#include "gamedata/Upgrades.h"

#include <bitset>

// Profiles and packets hold the numbers: the order never changes.
constexpr std::array<const char*, builtInRiderCount> riderKeys = {
    // Grand Prix, two to a team
    "arcuri",
    "morishige",
    "van_der_velde",
    "lykke",
    "tachikawa",
    "whitmore",
    "zubiarre",
    "da_costa",
    "rivalta",
    "perrin",
    "scarpellini",
    "bittarelli",
    "kurihara",
    "havlas",
    "monterde",
    "etcheverry",
    "tolliver",
    "ashdown",
    "weidling",
    "brandstetter",
    "harcastle",
    "duffin",
    "corvellec",
    "verlinde",
    // Extreme 600
    "salovaara",
    "petrescu",
    "arriaga",
    "wulandari",
    "wilkosz",
    "hrubcova",
    "ndlamini",
    "varkonyi",
    "vatsis",
    "hamzani",
    // Extreme 1000
    "norrgard",
    "zhaolong",
    "oyelaran",
    "orlinskaya",
    "bellerive",
    "vaidyan",
    "laanemets",
    "quintela",
    "asagiri",
    "jurgaitis",
    // Extreme 1200
    "kirkendall",
    "isleifsson",
    "castellan",
    "lohsinger",
    "whyndham",
    "al_marzan",
    "fossheim",
    "ontivero",
    "lim",
    "ganzorig",
};

static std::array<BuiltInRiderData, builtInRiderCount> riders;
static int loadedCount = 0;
static std::bitset<maxRaceNumber + 1> usedNumbers;

static const ConceptList<BuiltInRiderData> riderFields =
    ConceptList<BuiltInRiderData>()
        .Add("name", &BuiltInRiderData::name)
        .Add("type", &BuiltInRiderData::type)
        .Add("team", &BuiltInRiderData::team)
        .Add("bike_mesh", &BuiltInRiderData::bikeMesh)
        .Add("rider_texture", &BuiltInRiderData::riderTexture);

static const ConceptList<RiderSaveData> saveFields =
    ConceptList<RiderSaveData>()
        .Add("number", &RiderSaveData::number)
        .Add("country", &RiderSaveData::country)
        .Add("bike_model", &RiderSaveData::bikeModel)
        .Add("elo_rookie", &RiderSaveData::eloRookie)
        .Add("elo_pro", &RiderSaveData::eloPro)
        .Add("elo_champion", &RiderSaveData::eloChampion)
        .Add("elo_legend", &RiderSaveData::eloLegend)
        .Add("replay_seeding", &RiderSaveData::replaySeeding);

static const ConceptList<Experience> experienceFields = ConceptList<Experience>()
                                                            .Add("cornering", &Experience::cornering)
                                                            .Add("braking", &Experience::braking)
                                                            .Add("topspeed", &Experience::topSpeed)
                                                            .Add("acceleration", &Experience::acceleration);

static void ReadRider(int i, const Scripting::LuaObject& script)
{
    BuiltInRiderData& rider = riders[i];
    const std::string persistent = FormatText("riders/%d/persistent", i);
    rider.index = i;
    rider.key = InternText(riderKeys[i]);
    riderFields.ReadAll(script, rider, FormatText("riders/%d/transient", i).c_str());
    saveFields.ReadAll(script, rider.save, persistent.c_str());
    experienceFields.ReadAll(script, rider.save.experience, persistent.c_str());
    if (rider.save.number >= 0 && rider.save.number < int(usedNumbers.size()))
        usedNumbers.set(rider.save.number);
}

void LoadRiders(ScriptState& script)
{
    riders.fill({});
    loadedCount = 0;
    usedNumbers.reset();
    usedNumbers.set(0);
    ForEachRecord(script, "riders",
                  [](const char* key, const Scripting::LuaObject& record)
                  {
                      if (const int i = FindKey(riderKeys, key); i >= 0)
                      {
                          ReadRider(i, record);
                          ++loadedCount;
                      }
                      return true;
                  });
}

int BuiltInRiderCount()
{
    return loadedCount;
}

BuiltInRiderData* GetBuiltInRider(int index)
{
    return index >= 0 && index < loadedCount ? &riders[index] : nullptr;
}

int FindRiderByName(const char* key)
{
    for (int i = 0; i < loadedCount; ++i)
        if (riders[i].key.IsSet() && CompareTextNoCase(riders[i].key, key) == 0)
            return i;
    return noRider;
}

bool IsRaceNumberUsed(int number)
{
    return number >= 0 && number < int(usedNumbers.size()) && usedNumbers[number];
}

std::vector<BuiltInRiderData*> ListRidersOfClass(int championship)
{
    std::vector<BuiltInRiderData*> list;
    for (int i = 0; i < loadedCount; ++i)
    {
        const BikeModelData* model = GetBikeModel(int(riders[i].save.bikeModel));
        if (riders[i].key.IsSet() &&
            (championship == championshipCount || (model && int(model->championship) == championship)))
            list.push_back(&riders[i]);
    }
    return list;
}

float RiderData::GetStartingRating(AIDifficulty difficulty) const
{
    const RiderSaveData& save = Numbers();
    switch (difficulty)
    {
    case AIDifficulty::Easy:
        return save.eloRookie;
    case AIDifficulty::Normal:
        return save.eloPro;
    case AIDifficulty::Hard:
        return save.eloChampion;
    case AIDifficulty::Legend:
        return save.eloLegend;
    default:
        return 0;
    }
}

// Race entries

void RiderData::FillCommon(BikeGameData& bike, const Experience& ratings) const
{
    bike.rider = this;
    bike.SetRiderName(GetName(), IsCustom());
    bike.SetModel(GetBikeModel());
    bike.bikeNumber.SetClamped(GetNumber());
    bike.cornering.SetClamped(ratings.cornering);
    bike.braking.SetClamped(ratings.braking);
    bike.throttle.SetClamped(ratings.topSpeed);
    bike.transmission.SetClamped(ratings.acceleration);
}

const char* BuiltInRiderData::GetTeamName() const
{
    const TeamData* data = GetTeam(int(team));
    return data ? data->name.Text() : nullptr;
}

const char* BuiltInRiderData::GetUmbrellaGirl() const
{
    const TeamData* data = GetTeam(int(team));
    return data ? data->umbrellaGirl.Text() : nullptr;
}

void BuiltInRiderData::FillRaceEntry(BikeGameData& bike, const GarageEntry*, bool) const
{
    FillCommon(bike, save.experience);
    bike.meshName.Set(bikeMesh.Text());
    bike.riderTexture.Set(riderTexture.Text());
    bike.customBike.SetValidated(false);
}

RiderKey CustomRiderData::GetRiderKey() const
{
    return championship < noChampionship ? MakeGarageRiderKey(championship, garageSlot) : noRider;
}

const char* CustomRiderData::GetUmbrellaGirl() const
{
    const TeamData* data = GetTeam(FindTeam(record->teamName));
    return data ? data->umbrellaGirl.Text() : nullptr;
}

void CustomRiderData::SetName(std::string_view name)
{
    CopyText(record->name, name);
}

void CustomRiderData::SetTeamName(std::string_view name)
{
    CopyText(record->teamName, name);
}

void CustomRiderData::FillRaceEntry(BikeGameData& bike, const GarageEntry* garageEntry,
                                    bool applyUpgrades) const
{
    const bool upgraded = garageEntry && applyUpgrades;
    FillCommon(bike,
               upgraded ? ApplyUpgradesToRatings(*garageEntry, numbers->experience) : numbers->experience);
    if (garageEntry && GetLiveryModel(garageEntry->livery))
        bike.meshName.Set(bikeLiveries[garageEntry->livery].key.Text());
    const auto styles = RiderLiveries();
    if (!styles.empty())
    {
        // A style that the tables don't hold is the first one.
        const size_t style = record->appearance.riderStyle;
        bike.riderTexture.Set(styles[style < styles.size() ? style : 0]->texture.Text());
    }
    bike.customBike.SetValidated(true);
    bike.appearance = record->appearance;
}
