#pragma once
// What the game does with a profile and with the settings, in one go. Nothing in them may lead it astray.

#include "gamedata/Liveries.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "gamedata/UnlockableGoals.h"

#include <algorithm>

#include <gtest/gtest.h>

inline void UseTable(const ResultTable& table)
{
    for (const ResultRow* row : InResultOrder(table))
    {
        const RiderData* rider = row->GetRider();
        EXPECT_TRUE(!rider || PositionOfRider(InStandingsOrder(table), *rider) >= 0);
    }
}

inline void UseProfile(PlayerProfile& player)
{
    ProfileRecord& record = player.record;
    EXPECT_LT(std::strlen(record.name), sizeof record.name);
    for (const auto& slot : record.setups)
        EXPECT_LT(std::strlen(slot.name), sizeof slot.name);
    player.LoadSetupSlot(0);

    SetUpQuickRace(player);
    SetUpTimeTrial(player);
    for (const int binding : record.bindings)
        EXPECT_LT(size_t(binding), controlNames.size());

    CareerArea& career = record.career;
    EXPECT_LT(size_t(career.championship), std::size(raceClasses));
    EXPECT_STRNE(CountryName(int(career.identity.country)), nullptr);
    EXPECT_GE(RatingBandTotal(career), 25);
    RiderChoice choice = player.CurrentCareerBike();
    if (choice.garageEntry)
    {
        EXPECT_TRUE(bikeLiveries[choice.livery].key.IsSet());
        UpgradesTotalValue(*choice.garageEntry);
        player.SelectBike(choice);
    }
    SetRaceConditions(Weather::Sunny, 2);
    AddHumanRacer(0, choice, &player);
    for (int championship = 0; championship < championshipCount; ++championship)
    {
        const auto list = ListSelectableRiders(player.ChoiceSource(), championship, AllRidersUnlocked);
        EXPECT_LT(player.FindSelectedLivery(championship, list, true), int(list.size()));
    }

    std::vector<BikeOutcome> bikes = {{.entry = &bikeGameData[0], .finished = true, .bestLap = 4000}};
    frontendGameType = FrontendGameType::Career;
    player.signedIn = true;
    for (CareerRecord& season : career.records)
    {
        career.championship = int(&season - career.records.data());
        for (const auto* tables : {&season.qualifying, &season.races, &season.standings})
            std::for_each(tables->begin(), tables->end(), UseTable);
        UseTable(season.ratings);
        RecordRaceResults(bikes, false);
        ScoreCareerRace(player);
        season.AdvanceAfterRace(player.rider);
        for (int event = 0; event < careerEventCount; ++event)
            season.StandingsPosition(event, player.rider);
        season.RemoveBikeFromGarage(season.garageSlot);
    }
    while (const auto lap = TakeNewBestLap())
        EXPECT_GT(lap->time, 0);
    frontendGameType = FrontendGameType::None;
}

inline void UseSettings()
{
    for (SessionOptions options : settings.presets)
    {
        EXPECT_TRUE(IsOpenTrack(options.CurrentRace().track));
        options.Prepare(GameType::Extreme);
        options.trackOrder = SessionOptions::Shuffled;
        options.Prepare(GameType::GP);
        EXPECT_LE(options.raceCount, SessionOptions::maxRaces);
    }
    BuildSessionPresetList(true);
    for (int track = 0; track < trackCount; ++track)
        settings.OfferBestLap("Ann", track, 5000);
    settings.MoveProfileNameToFront("Ann");
    EXPECT_LT(settings.CompareProfileNames("Ann", "Bob"), 0);
    for (const int volume :
         {settings.effectsVolume, settings.musicVolume, settings.raceMusicVolume, settings.speechVolume})
        EXPECT_LE(unsigned(volume), 10u);
}
