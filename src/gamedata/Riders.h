#pragma once
// Riders. Those of the "riders" script and the ones that players make in the editor are reached through one
// interface, so that menus, the grid and the race treat them alike. Their pictures belong
// to the folders that draw them.

#include "core/StringPool.h"
#include "gamedata/BikeModels.h"
#include "gamedata/RiderAppearance.h"
#include "gamedata/Teams.h"

class BikeGameData;
struct GarageEntry;

/// How well a rider rides, 0 to 100.
struct Experience
{
    int32_t cornering = 0, braking = 0, topSpeed = 0, acceleration = 0;
};

/// A rider's numbers, stored in profiles in this layout.
struct RiderSaveData
{
    int32_t number = 23; ///< on the bike
    Country country{};
    BikeModel bikeModel{};
    Experience experience;
    float eloRookie = 0, eloPro = 0, eloChampion = 0, eloLegend = 0; ///< starting rating, by difficulty
    float replaySeeding = 0; ///< how much the replay director likes to watch the rider
};
static_assert(sizeof(RiderSaveData) == 48);

/// A rider's key: 0 or more is the number of a built-in rider, -1 none, below that a player's own rider on a
/// bike from the career's garage.
using RiderKey = int;
constexpr RiderKey noRider = -1;
constexpr RiderKey MakeGarageRiderKey(int championship, int garageSlot)
{
    return -2 - (championship << 12 | (garageSlot & 255));
}
constexpr int GarageRiderChampionship(RiderKey key)
{
    return (-2 - key) >> 12;
}
constexpr int GarageRiderSlot(RiderKey key)
{
    return (-2 - key) & 255;
}

class RiderData
{
public:
    virtual ~RiderData() = default;

    virtual RiderKey GetRiderKey() const = 0;
    virtual bool IsCustom() const = 0;
    virtual const char* GetName() const = 0;
    virtual const char* GetTeamName() const = 0;
    virtual const char* GetUmbrellaGirl() const = 0;
    int GetNumber() const { return Numbers().number; }
    Country GetCountry() const { return Numbers().country; }
    int GetBikeModel() const { return int(Numbers().bikeModel); }
    /// The rating that the rider has at first in a career.
    float GetStartingRating(AIDifficulty difficulty) const;

    // Built-in riders stay as they are

    virtual void SetName(std::string_view) {}
    virtual void SetTeamName(std::string_view) {}
    virtual void SetNumber(int) {}
    virtual void SetCountry(Country) {}

    /// Puts the rider on a bike of the next race. With `applyUpgrades`, the parts fitted to the bike from
    /// the garage raise or lower a player's ratings.
    virtual void FillRaceEntry(BikeGameData& bike, const GarageEntry* garageEntry,
                               bool applyUpgrades) const = 0;

protected:
    virtual const RiderSaveData& Numbers() const = 0;
    void FillCommon(BikeGameData& bike, const Experience& ratings) const;
};

class BuiltInRiderData : public RiderData
{
public:
    int index = noRider; ///< noRider while the slot is empty
    Spaghetto key, name;
    GameType type{};
    Team team{};
    Spaghetto bikeMesh;     ///< the bike in the rider's colours
    Spaghetto riderTexture; ///< base name of the rider's pictures
    RiderSaveData save;

    RiderKey GetRiderKey() const override { return index; }
    bool IsCustom() const override { return false; }
    const char* GetName() const override { return name; }
    const char* GetTeamName() const override;
    const char* GetUmbrellaGirl() const override;
    void FillRaceEntry(BikeGameData& bike, const GarageEntry* garageEntry, bool applyUpgrades) const override;

protected:
    const RiderSaveData& Numbers() const override { return save; }
};

/// What a player enters in the rider editor, stored in profiles in this layout.
struct CustomRiderRecord
{
    char name[120] = {};
    char teamName[120] = {};
    RiderAppearance appearance;
};
static_assert(sizeof(CustomRiderRecord) == 916);

/// A player's own rider: a view of records that a profile, or the editor, owns.
class CustomRiderData : public RiderData
{
public:
    CustomRiderData(RiderSaveData& numbers, CustomRiderRecord& record) : numbers(&numbers), record(&record) {}

    // The garage bike that the rider sits on

    static constexpr int noChampionship = championshipCount;
    int championship = noChampionship;
    int garageSlot = -1;

    const RiderAppearance& Appearance() const { return record->appearance; }

    RiderKey GetRiderKey() const override;
    bool IsCustom() const override { return true; }
    const char* GetName() const override { return record->name; }
    const char* GetTeamName() const override { return record->teamName; }
    const char* GetUmbrellaGirl() const override;
    void SetName(std::string_view name) override;
    void SetTeamName(std::string_view name) override;
    void SetNumber(int number) override { numbers->number = number; }
    void SetCountry(Country country) override { numbers->country = country; }
    void FillRaceEntry(BikeGameData& bike, const GarageEntry* garageEntry, bool applyUpgrades) const override;

protected:
    const RiderSaveData& Numbers() const override { return *numbers; }

private:
    RiderSaveData* numbers;
    CustomRiderRecord* record;
};

// The built-in riders

constexpr int maxRaceNumber = 99;
constexpr int builtInRiderCount = 54; ///< 0 to 23 Grand Prix, then ten for each extreme class
extern const std::array<const char*, builtInRiderCount> riderKeys;

/// Fills the table from the script's table "riders". Teams and bike models come first.
void LoadRiders(ScriptState& script);

/// How many were loaded. The lookups end there: for each rider that the script lacks, they miss one at the end.
int BuiltInRiderCount();
/// Null for a number that no rider has.
BuiltInRiderData* GetBuiltInRider(int index);
/// The number of a rider by key, ignoring case; -1 when there is none.
int FindRiderByName(const char* key);
/// Whether a built-in rider has this race number, or nobody may have it: 0.
bool IsRaceNumberUsed(int number);
/// Riders that players can't choose: the champion of each class.
constexpr bool IsReservedRiderIndex(int index)
{
    return index == 0 || index == 32 || index == 42 || index == 45;
}
/// The built-in riders whose bikes belong to a championship, in the order of their numbers; all for 4.
std::vector<BuiltInRiderData*> ListRidersOfClass(int championship);
