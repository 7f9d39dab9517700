// A profile's file may have been edited, or may come from who knows where. Its values are put into
// range here, in the order of the record; everything else relies on that.

#include "gamedata/CareerSettings.h"
#include "gamedata/Liveries.h"
#include "gamedata/PlayerProfile.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/StoredValues.h"

/// Points, money and ticks are added up: this leaves room.
constexpr int maxValue = 1'000'000'000;

static void Check(RaceChoices& choices)
{
    for (int32_t* track : {&choices.trackGP, &choices.trackExtreme})
        KeepInRange(*track, -1, trackCount - 1, -1);
    for (int32_t* flags : {&choices.flagsGP, &choices.flagsExtreme})
        KeepInRange(*flags, 0, 3, 0);
    KeepInRange(choices.weatherGP, int(Weather::Sunny), int(Weather::Random), int(Weather::Sunny));
    KeepInRange(choices.championship, 0, championshipCount - 1, 0);
}

static void Check(RiderSaveData& rider)
{
    const RiderSaveData standard;
    KeepInRange(rider.number, 0, maxRaceNumber, standard.number);
    KeepInRange(rider.country, 0, countryCount - 1, 0);
    KeepInRange(rider.bikeModel, -1, bikeModelCount - 1, -1);
    for (int32_t* skill : {&rider.experience.cornering, &rider.experience.braking, &rider.experience.topSpeed,
                           &rider.experience.acceleration})
        KeepInRange(*skill, 0, 100, 0);
    for (float* value :
         {&rider.eloRookie, &rider.eloPro, &rider.eloChampion, &rider.eloLegend, &rider.replaySeeding})
        KeepInRange(*value, 0.0f, 10000.0f, 0.0f);
}

static void Check(ResultTable& table)
{
    for (ResultRow& row : table.rows)
    {
        const bool player = row.kind == ResultRow::Player;
        const bool builtIn =
            row.kind == ResultRow::BuiltIn && row.rider >= 0 && row.rider < builtInRiderCount;
        if (!player && !builtIn)
            row = {};
        KeepInRange(row.value, -1, maxValue, 0);
        KeepInRange(row.lapsBehind, 0, ResultRow::maxLapsBehind, row.kind == ResultRow::Empty ? -1 : 0);
        KeepInRange(row.seed, 1.0f, 100.0f, -1.0f);
        KeepInRange(row.bikeModel, 0, bikeModelCount - 1, 0xFFFF);
    }
}

static void Check(CareerRecord& career)
{
    for (int32_t* state : {&career.nextState, &career.state})
        KeepInRange(*state, CareerRecord::WeekendStart, CareerRecord::LaterRace, CareerRecord::WeekendStart);
    for (int32_t* event : {&career.nextEvent, &career.event})
        KeepInRange(*event, 0, careerEventCount, 0);
    NormaliseSwitch(career.stepAnyway);
    KeepInRange(career.difficulty, -1, difficultyCount - 1, -1);
    for (uint8_t& won : career.wonAtDifficulty)
        NormaliseSwitch(won);
    NormaliseSwitch(career.seasonComplete);
    KeepInRange(career.season, 0, 999, 0);
    for (auto& event : career.weather)
        for (int32_t& stage : event)
            KeepInRange(stage, int(Weather::Sunny), int(Weather::Rainy), int(Weather::Sunny));
    for (auto* tables : {&career.qualifying, &career.races, &career.standings})
        for (ResultTable& table : *tables)
            Check(table);
    Check(career.ratings);
    for (GarageEntry& bike : career.garage)
    {
        if (bike.livery < 0 || bike.livery >= bikeLiveryCount)
            bike = {};
        for (uint8_t& level : bike.levels)
            KeepInRange(level, 0, maxUpgradeLevel, 0);
    }
    KeepInRange(career.garageSlot, 0, garageSize - 1, -1);
    if (career.garageSlot >= 0 && career.garage[career.garageSlot].livery == -1)
        career.garageSlot = -1;
}

static void Check(CareerArea& area)
{
    NormaliseSwitch(area.fresh);
    Check(area.identity);
    TerminateText(area.rider.name);
    TerminateText(area.rider.teamName);
    NormaliseSwitch(area.riderMade);
    KeepInRange(area.championship, 0, championshipCount - 1, 0);
    for (CareerRecord& record : area.records)
        Check(record);
    for (float* rating : {&area.rating, &area.bestRating})
        KeepInRange(*rating, 0.0f, 10000.0f, float(careerSettings.elo.startingPlayerElo));
    KeepInRange(area.currency, 0, maxValue, 0);
}

static bool IsRiderKey(RiderKey key)
{
    return key >= noRider
               ? key < builtInRiderCount
               : GarageRiderChampionship(key) < championshipCount && GarageRiderSlot(key) < garageSize;
}

void ProfileRecord::Check()
{
    TerminateText(name);
    NormaliseSwitch(moreTimeTrialOptions);
    for (auto& table : bestTimes)
        for (BestTime& best : table)
        {
            KeepInRange(best.time, 1, maxValue, -1);
            best.isNew = best.isNew && best.time > 0;
        }
    KeepInRange(nameDisplay, 0, 2, 2);
    KeepInRange(rumble, 0, PlayerGameData::maxRumble, 2);
    KeepInRange(camera, 0, maxValue, 0); // a race knows how many there are
    ::Check(quickRace);
    KeepInRange(quickRaceDifficulty, 0, difficultyCount - 1, 0);
    KeepInRange(quickRaceLaps, 0, raceLengthCount - 1, 2);
    ::Check(timeTrial);
    KeepInRange(timeTrialOption, NoGhost, BestLapOfRace, OwnBestLap);
    KeepInRange(tutorial, 0, maxTutorials, 0);
    ::Check(career);
    for (RiderKey& key : chosenLivery)
        if (!IsRiderKey(key))
            key = noRider;
    KeepInRange(manualGears, 0, 1, 0);
    KeepInRange(powerslideSensitivity, 0, BikeGameData::maxPowerslide, 4);
    for (size_t i = 0; i < bindings.size(); ++i)
        KeepInRange(bindings[i], 0, int(controlNames.size()) - 1, defaultBindings[i]);
    bindingSet = 0;
    for (SetupSlot& slot : setups)
    {
        NormaliseSwitch(slot.inUse);
        TerminateText(slot.name);
        for (float& ratio : slot.setup.gearRatios)
            KeepInRange(ratio, -1.0f, BikeSetup::maxRatio, -1.0f);
        KeepInRange(slot.setup.gearRatioMultiplier, -1.0f, BikeSetup::maxRatioMultiplier, -1.0f);
    }
    setups[0].inUse = 1;
    KeepInRange(appearance, 0, appearanceCount - 1, 0);
}
