// From the grid to the table at the end.

#include <gtest/gtest.h>

#include "RaceDay.h"
#include "core/GameState.h"
#include "gamedata/RaceResults.h"

#include <utility>

class Rules : public RaceDay
{
protected:
    /// Steps that a race goes through, each with the ticks that it lasts.
    static std::vector<std::pair<StartStep, int>> StepsOf(Race& race, int skipAt = -1)
    {
        std::vector<std::pair<StartStep, int>> steps;
        for (int tick = 0; race.start.step < StartStep::Racing && tick < 3000; ++tick)
        {
            if (steps.empty() || steps.back().first != race.start.step)
                steps.push_back({race.start.step, 0});
            ++steps.back().second;
            if (tick == skipAt)
                SkipToLights(race);
            AdvanceClock(race);
            UpdateStart(race);
            race.wipe.Update();
        }
        return steps;
    }

    /// Puts a bike `lap` laps and `place` 65536ths of a lap from the start.
    static void Place(RaceBike& bike, int lap, int place, int highestLap)
    {
        bike.cursor.lap = lap;
        bike.cursor.place = LapPlace(bike.race.track.startPlace + place);
        bike.crossedLine = highestLap > bike.cursor.highestLap;
        bike.cursor.highestLap = highestLap;
    }
    static std::vector<int> ResultsOf(const Race& race)
    {
        std::vector<int> results;
        for (const auto& bike : race.bikes)
            results.push_back(bike->result);
        return results;
    }
};

TEST_F(Rules, TheShowBeforeTheStartCanBeCutShort)
{
    using enum StartStep;
    Race& race = StartRace(2, 1);
    const auto begin = [&](bool grid, bool show, bool lights)
    {
        raceSettings.phases.startingGrid = grid;
        raceSettings.phases.umbrellaGirls = raceSettings.phases.spinCamera.SetValidated(show);
        raceSettings.phases.startingLights = lights;
        race.Reset();
    };
    using Steps = std::vector<std::pair<StartStep, int>>;
    begin(false, true, true);
    EXPECT_EQ(StepsOf(race), (Steps{{UmbrellaGirls, 180}, {SpinCamera, 180}, {Lights, 180}}));
    EXPECT_EQ(race.clock, 0);
    begin(false, true, true);
    EXPECT_EQ(StepsOf(race, 50), (Steps{{UmbrellaGirls, 74}, {Lights, 180}}))
        << "once the logo hides the cut";
    begin(false, true, true);
    EXPECT_EQ(StepsOf(race, 170), (Steps{{UmbrellaGirls, 180}, {Lights, 180}}));
    raceSettings.scoring = Scoring::Qualify;
    begin(false, false, true);
    EXPECT_EQ(StepsOf(race), (Steps{{Lights, 180}})) << "only a session waits for its players";
    raceSettings.scoring = Scoring::Championship;
    begin(false, false, false);
    EXPECT_EQ(race.start.step, Racing);
    EXPECT_EQ(race.clock, 0);
    begin(true, false, true);
    EXPECT_EQ(StepsOf(race), (Steps{{Grid, 3000}})) << "until its page closes";
    raceSettings.phases.startingGrid = false;
}

TEST_F(Rules, AGuestOfASessionCatchesUpWithItsClock)
{
    Race& race = StartRace(2, 1);
    race.clock = 100;
    race.hostClock = 110;
    AdvanceClock(race);
    EXPECT_EQ(race.clock, 102);
    race.hostClock = 5000;
    AdvanceClock(race);
    EXPECT_EQ(race.clock, 5000);
    race.clock = -50;
    AdvanceClock(race);
    EXPECT_EQ(race.clock, 0) << "nobody misses the signal";

    race.start.step = StartStep::Lights;
    race.clock = -60;
    race.hostClock = -70;
    race.hostHeardAt = race.ticks;
    AdvanceClock(race);
    EXPECT_EQ(race.clock, -60) << "the lights wait for the session";
    race.ticks += 60;
    AdvanceClock(race);
    EXPECT_EQ(race.clock, -59) << "but not for a host who has left the race";
}

/// A slow machine skips ticks, and whoever joins late even more: neither gains by it.
TEST_F(Rules, ClockJumpsCountAsRaceTime)
{
    Race& race = StartRace(2, 1);
    for (int tick = 0; tick < 400; ++tick)
    {
        race.hostClock = tick % 50 == 0 ? race.clock + 3 : tick == 330 ? 5000 : INT_MIN;
        race.Advance();
        ASSERT_EQ(int(race.bikes[0]->times.race), std::max(race.clock + 1, 0));
        race.FinishTick();
    }
    EXPECT_GT(race.clock, 5000);

    RaceBike& bike = *race.bikes[0];
    Place(bike, bike.laps + 1, 10, bike.laps + 1);
    bike.crossedLine = true;
    ++race.clock;
    bike.isPenalised = true;
    bike.lapInvalid = true;
    bike.times.Update(bike);
    EXPECT_EQ(bike.times.race + 1, bike.times.lastLapShown)
        << "a race of one lap takes as long as its lap, without what leaving the road costs";
    EXPECT_EQ(bike.times.bestLap, LapTimes::none);
}

TEST_F(Rules, LateJoinersHaveTimeForStunts)
{
    raceSettings.scoring = Scoring::Stunt;
    Race& race = StartRace(2, 1);
    const RaceBike& bike = *race.bikes[0];
    const int wholeTime = bike.times.timeLimit;
    race.hostClock = wholeTime + 1000;
    for (int tick = 0; tick < 100; ++tick)
    {
        race.Advance();
        race.FinishTick();
    }
    EXPECT_FALSE(bike.stunts.timeIsUp);
    EXPECT_NEAR(bike.times.timeLimit - race.clock, wholeTime, 100);
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, ANewLapBringsEverybodyNewTimeForStunts)
{
    raceSettings.scoring = Scoring::Stunt;
    raceSettings.stunts.timeLimitScale = 100;
    Race& race = StartRace(2, 2, GameMode::QuickRace, 0);
    RaceBike& player = *race.bikes[0];
    Place(player, player.laps + 1, 10, player.laps + 1);
    player.stunts.Update(player);
    race.Reset(); // after a whole race
    for (const auto& bike : race.bikes)
    {
        const int first = bike->times.timeLimit;
        Place(*bike, 2, 10, 2);
        bike->stunts.Update(*bike);
        EXPECT_GT(bike->times.timeLimit, first) << bike->entry.IsPerson();
    }
    race.clock = player.times.timeLimit + 60 * 1000; // long after his time was up
    player.stunts.Update(player);
    Place(player, 3, 10, 3);
    player.stunts.Update(player);
    EXPECT_GT(player.times.timeLimit, race.clock);
    raceSettings.stunts.timeLimitScale = 0;
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, StuntRacesRewardThoseWhoFinishInTime)
{
    raceSettings.scoring = Scoring::Stunt;
    raceSettings.stunts.finishPosition = 100;
    Race& race = StartRace(2, 3, GameMode::QuickRace, 0);
    RaceBike &late = *race.bikes[0], &first = *race.bikes[1], &second = *race.bikes[2];
    const auto finish = [&](RaceBike& bike)
    {
        Place(bike, bike.laps + 1, 10, bike.laps + 1);
        UpdatePositions(race);
        UpdateStuntScores(race);
    };
    late.times.timeLimit = race.clock;
    late.stunts.total = 700;
    UpdateStuntScores(race);
    finish(late);
    finish(first);
    raceSettings.stunts.wheelie = 10;
    first.pose.wheelie = true; // the computer rides on and has its fun
    UpdateStuntScores(race);
    raceSettings.stunts.wheelie = 0;
    race.clock = first.times.timeLimit;
    second.times.timeLimit = race.clock + 1; // a new lap has brought more
    finish(second);
    EXPECT_EQ(late.stunts.total, 0);
    EXPECT_EQ(first.stunts.total, 50000);
    EXPECT_EQ(second.stunts.total, 30000);
    raceSettings.stunts.finishPosition = 0;
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, FinishersKeepTheirPlaces)
{
    Race& race = StartRace(2, 4);
    for (const auto& bike : race.bikes)
        bike->laps = 2;
    Place(*race.bikes[0], 2, 60000, 2);
    Place(*race.bikes[1], 2, 50000, 2);
    Place(*race.bikes[2], 2, 50000, 2);
    Place(*race.bikes[3], 1, 50000, 1);
    UpdatePositions(race);
    EXPECT_EQ(ResultsOf(race), (std::vector{0, 2, 1, 3})) << "side by side the higher number is ahead";

    Place(*race.bikes[1], 3, 10, 3); // past both others in the tick in which it finishes
    UpdatePositions(race);
    EXPECT_EQ(ResultsOf(race), (std::vector{1, 0, 2, 3}));
    EXPECT_TRUE(race.bikes[1]->events.victory);
    EXPECT_TRUE(race.bikes[1]->events.overtake);
    EXPECT_FALSE(race.bikes[0]->events.overtake);
    EXPECT_EQ(race.bikes[3]->laps, 1) << "it may end the lap that it is in";
    for (const auto& [type, step] : {std::pair(BikeType::Human, StartStep::SomeFinished),
                                     {BikeType::HumanNet, StartStep::PlayersFinished},
                                     {BikeType::AI, StartStep::PeopleFinished}})
    {
        race.bikes[0]->data.type = type;
        EXPECT_EQ(FindRaceStep(race), step);
    }

    Place(*race.bikes[3], 2, 10, 2); // a lap down, a tick after the winner
    race.bikes[3]->times.running = true;
    race.bikes[3]->times.Update(*race.bikes[3]);
    race.bikes[1]->times.race = 6000;
    race.bikes[3]->times.race = 6100;
    UpdatePositions(race);
    const std::vector<Standing> table = ListStandings(race);
    ASSERT_EQ(table.size(), 2u);
    EXPECT_EQ(table[0].bike, race.bikes[1].get());
    EXPECT_EQ(table[1].place, 3) << "two who still ride will be ahead";
    race.isShared = true;
    EXPECT_EQ(PlaceInRace(*race.bikes[3]), 3) << "in a session, too";
    race.bikes[2]->times.lapsDown = 1;
    EXPECT_EQ(PlaceInRace(*race.bikes[3]), 2) << "one of them has lost a lap as well";
    race.bikes[2]->times.lapsDown = 0;
    race.isShared = false;
    EXPECT_EQ(table[1].lapsDown, 1);
    RecordRace(race, false);
    EXPECT_EQ(raceResults.rows[3].lapsBehind, 1);
    EXPECT_FALSE(table[0].ratingGain) << "only careers keep ratings";
    for (const auto& bike : race.bikes)
        bike->startRating = 500;
    EXPECT_GT(ListStandings(race)[0].ratingGain, ListStandings(race)[1].ratingGain);
    Place(*race.bikes[0], 3, 10, 3);
    Place(*race.bikes[2], 3, 10, 3);
    UpdatePositions(race);
    EXPECT_EQ(ResultsOf(race), (std::vector{1, 0, 2, 3}));
    EXPECT_EQ(FindRaceStep(race), StartStep::AllFinished);
    race.bikes[0]->times.race = race.bikes[2]->times.race = 6050;
    EXPECT_EQ(ListStandings(race)[1].bike, race.bikes[0].get()) << "also in the table he was in front";
    EXPECT_EQ(ListStandings(race)[2].gap, 50) << "to the winner";
    race.bikes[2]->times.lapsDown = race.bikes[3]->times.lapsDown = 3; // or more
    race.bikes[2]->times.race = 9000;
    EXPECT_EQ(ListStandings(race)[2].bike, race.bikes[2].get())
        << "a rider who had lost more laps came in before him";
}

TEST_F(Rules, TheWinnerOfAGameOfTagCheers)
{
    raceSettings.scoring = Scoring::Tag;
    Race& race = StartRace(2, 2, GameMode::SplitScreen);
    for (const auto& bike : race.bikes)
        Place(*bike, bike->laps + 1, 10 - bike->index, bike->laps + 1);
    race.bikes[1]->tagScore = 1000;
    UpdatePositions(race);
    ASSERT_EQ(race.order[0], race.bikes[0].get());
    for (const auto& bike : race.bikes)
        UpdateRider(*bike->rider);
    EXPECT_EQ(race.bikes[1]->rider->outcome, Outcome::Won) << "he has more points than the first to finish";
    EXPECT_EQ(race.bikes[0]->rider->outcome, Outcome::TopTen);
    Rider& winner = *race.bikes[1]->rider;
    race.start.step = StartStep::AllFinished;
    int cheering = 0;
    for (int tick = 0; tick < 300; ++tick)
    {
        UpdateRider(winner);
        cheering += winner.clip->Kind() == ClipCelebrate;
    }
    EXPECT_GT(cheering, 0) << "once he has sat up";
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, PartsOfTheTrackAreLostUpToTheLastFinish)
{
    raceSettings.scoring = Scoring::Tag;
    Race& race = StartRace(2, 2, GameMode::SplitScreen);
    for (const bool isShared : {false, true})
    {
        for (const int bike : {1, 0, 1})
            race.track.RecordSplitBest(0, 1000, bike, isShared);
        race.Advance();
        EXPECT_EQ(PointsInRace(*race.bikes[0]), int(isShared)) << "of equal times";
    }
    race.track.RecordSplitBest(0, 900, 1, false); // by whoever comes in last
    race.start.step = StartStep::AllFinished;
    race.Advance();
    EXPECT_EQ(PointsInRace(*race.bikes[0]), 0);
    EXPECT_EQ(PointsInRace(*race.bikes[1]), 1);
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, WhoeverLeavesTheRoadLosesOnlyThatPartOfTheTrack)
{
    Race& race = StartRace(2, 1, GameMode::SplitScreen, 0);
    RaceBike& bike = *race.bikes[0];
    const std::vector<TrackSplit>& parts = race.track.splits;
    race.clock = 0;
    for (int part = 0; part < 3; ++part)
    {
        Place(bike, 1, 20000 * part + 1000, 1);
        bike.cursor.point = parts[size_t(part)].first;
        bike.times.Update(bike);
        bike.splitInvalid |= part == 0;
        race.clock += 1000;
    }
    EXPECT_EQ(parts[0].bestBike, -1);
    EXPECT_EQ(parts[1].bestBike, bike.index);
}

/// Their owners earn by the distance that they ride there themselves, or by the distance of the others.
TEST_F(Rules, PartsOfTheTrackEarnPoints)
{
    Race& race = StartRace(2, 2);
    RaceBike &owner = *race.bikes[0], &other = *race.bikes[1];
    for (const auto& [mode, rider] : {std::pair(TagMode::KingOfTheHill, &owner), {TagMode::Monopoly, &other}})
    {
        raceSettings.tagMode = mode;
        race.Reset();
        race.track.RecordSplitBest(race.track.FindSplit(owner.cursor.point), 1000, owner.index, false);
        owner.cursor.lap = other.cursor.lap = 1;
        race.Advance();
        EXPECT_GT(owner.tagScore, 0);
        EXPECT_EQ(owner.tagScore, int(rider->farthest));
        EXPECT_EQ(other.tagScore, 0);
    }
    raceSettings.tagMode = TagMode::Ownership;
}

/// Otherwise somebody who led for a moment could unlock what only a victory does.
TEST_F(Rules, ProfilesRememberPlacesOfFinishers)
{
    Race& race = StartRace(2, 2, GameMode::QuickRace, 0);
    RaceBike& bike = *race.bikes[0];
    const int& place = GetPlayerProfile(0).lastRace.position;
    GetPlayerProfile(0).lastRace = {};
    RecordBestTimes(race);
    EXPECT_EQ(place, -1);
    Place(bike, bike.laps + 1, 10, bike.laps + 1);
    UpdatePositions(race);
    RecordBestTimes(race);
    EXPECT_EQ(place, 0);
}

TEST_F(Rules, PlacesFollowWhatCounts)
{
    Race& race = StartRace(2, 3, GameMode::SplitScreen, 1);
    for (const auto& bike : race.bikes) // the later they finish, the better they are at everything else
    {
        Place(*bike, bike->laps + 1, 10, bike->laps + 1);
        bike->times.race = uint32_t(6000 + bike->index);
        bike->times.bestLap = uint32_t(5000 - bike->index);
        bike->tagScore = bike->stunts.total = 10 * bike->index;
    }
    const struct
    {
        Scoring scoring;
        bool isShared;
        std::vector<int> places;
    } cases[] = {{Scoring::Championship, false, {0, 1, 2}}, {Scoring::Qualify, false, {2, 1, 0}},
                 {Scoring::Tag, true, {2, 1, 0}},           {Scoring::Stunt, true, {2, 1, 0}},
                 {Scoring::Tag, false, {2, 0, 1}},          {Scoring::Stunt, false, {2, 0, 1}}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(int(c.scoring));
        raceSettings.scoring = c.scoring;
        race.isShared = c.isShared;
        UpdatePositions(race);
        std::vector<int> places;
        for (const auto& bike : race.bikes)
            places.push_back(PlaceInRace(*bike));
        EXPECT_EQ(places, c.places) << "on one screen people play for points among themselves";
    }
    race.isShared = true;
    race.bikes[1]->hasLeft = true;
    EXPECT_FALSE(IsInTable(*race.bikes[1]));
    race.handsOff = true;
    EXPECT_FALSE(race.bikes[1]->UpdatePresence());
    raceSettings.scoring = Scoring::Qualify;
    EXPECT_TRUE(race.bikes[1]->UpdatePresence()) << "the computer rides on behind the page of results";
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, RacesEndByTimeOrNever)
{
    Race& race = StartRace(2, 1);
    RaceBike& bike = *race.bikes[0];
    Place(bike, 4, 100, 4);
    raceSettings.raceEnd = RaceEndCondition::Never;
    UpdatePositions(race);
    EXPECT_EQ(bike.laps, 5);
    raceSettings.raceEnd = RaceEndCondition::TimeLimit;
    bike.times.timeLimit = 1000;
    race.clock = 999;
    UpdatePositions(race);
    EXPECT_EQ(bike.laps, 5);
    race.clock = 1001; // a clock that catches up leaps over a tick
    UpdatePositions(race);
    EXPECT_EQ(bike.laps, 4);
    Place(bike, 5, 100, 5);
    race.clock = 1100;
    UpdatePositions(race);
    EXPECT_TRUE(bike.HasFinished());
    raceSettings.raceEnd = RaceEndCondition::LapCount;
}

TEST_F(Rules, QualifyingEndsWithoutThoseWhoHaveLeft)
{
    Race& race = StartRace(2, 2);
    raceSettings.scoring = Scoring::Qualify;
    RaceBike &home = *race.bikes[0], &gone = *race.bikes[1];
    Place(home, home.laps + 1, 10, home.laps + 1);
    gone.entry.rider = BikeEntry::Rider::HumanNet;
    gone.isAway = true;
    race.clock = gone.times.timeLimit - 1;
    EXPECT_LT(FindRaceStep(race), StartStep::AllFinished) << "he may come back";
    ++race.clock;
    EXPECT_EQ(FindRaceStep(race), StartStep::AllFinished);
    gone.isAway = false;
    EXPECT_LT(FindRaceStep(race), StartStep::AllFinished) << "he ends his last lap";
    raceSettings.scoring = Scoring::Championship;
}

TEST_F(Rules, StuntsCountWhenTheyAreOver)
{
    raceSettings.stunts.wheelie = 10;
    raceSettings.stunts.overtake = 100;
    Race& race = StartRace(2, 1);
    RaceBike& bike = *race.bikes[0];
    const auto ride = [&](bool wheelie, int ticks)
    {
        bike.pose.wheelie = wheelie;
        for (int i = 0; i < ticks; ++i)
            bike.stunts.Update(bike);
    };
    ride(true, 5);
    ride(false, 30);
    ride(true, 5); // the same one goes on
    EXPECT_EQ(bike.stunts.total, 0);
    ride(false, 61);
    EXPECT_EQ(bike.stunts.total, 100);
    for (const int position : {3, 2, 1})
    {
        bike.position = position;
        ride(false, 1);
    }
    EXPECT_EQ(bike.stunts[Stunt::Overtake].pending, 100 + 200);
    for (const bool crashed : {true, false})
    {
        bike.physics->body.crashed = crashed;
        ride(false, 200);
    }
    EXPECT_EQ(bike.stunts.total, 100) << "a fall costs what was not over yet";
    EXPECT_EQ(bike.stunts.overtakeValue, 100) << "a fall ends the row";

    raceSettings.stunts.kill = 500;
    Race& duel = StartRace(2, 2);
    RaceBike &winner = *duel.bikes[0], &loser = *duel.bikes[1];
    Contact push;
    push.body = &loser.physics->body;
    push.otherBody = &winner.physics->body;
    loser.physics->body.ApplyImpulse({0.1f, 0, 0}, {}, &push);
    loser.physics->body.crashed = true;
    winner.stunts.Update(winner);
    EXPECT_EQ(winner.stunts[Stunt::Kill].pending, 500) << "he has pushed the other one off";
    raceSettings.stunts.kill = 0;
    raceSettings.stunts.wheelie = 0;
    raceSettings.stunts.overtake = 0;
}

TEST_F(Rules, CopiesOfBikesEarnNothing)
{
    Race& race = StartRace(2, 2);
    race.bikes[1]->entry.rider = BikeEntry::Rider::HumanNet;
    for (const auto& bike : race.bikes)
        bike->stunts[Stunt::Jump].pending = 100;
    UpdateStuntScores(race);
    EXPECT_EQ(race.bikes[0]->stunts.total, 100);
    EXPECT_EQ(race.bikes[1]->stunts.total, 0);
}

TEST_F(Rules, AbsentPlayersEarnNothing)
{
    raceSettings.stunts.jump = 500;
    Race& race = StartRace(2, 1);
    race.isShared = true;
    RaceBike& bike = *race.bikes[0];
    bike.entry.rider = BikeEntry::Rider::HumanNet;
    for (const bool isAway : {false, true})
    {
        bike.isAway = isAway;
        for (int tick = 0; tick < 10; ++tick)
        {
            for (cWheel& wheel : bike.physics->body.wheels)
                wheel.Reset(); // as news of the bike does
            race.Advance();
        }
        EXPECT_EQ(bike.stunts[Stunt::Jump].pending, 0) << (isAway ? "away" : "there");
    }
    raceSettings.stunts.jump = 0;

    Race& ridden = StartRace(2, 1, GameMode::QuickRace, 0);
    ridden.isShared = true;
    ridden.start.step = StartStep::Racing;
    for (int tick = 0; tick < 400; ++tick)
        ridden.Advance();
    EXPECT_FALSE(ridden.bikes[0]->isAway) << "whoever stands still on the road has not left";
}

/// The computer rides on for a player, and celebrates a victory with harder braking than a person may do.
TEST_F(Rules, FinishersLockNoWheel)
{
    Race& race = StartRace(2, 1, GameMode::QuickRace, 0);
    RaceBike& player = *race.FindPlayer(0);
    player.laps = 0;
    int lockedTicks = 0;
    for (int tick = 0; tick < 60 * 150; ++tick)
    {
        race.Advance();
        race.FinishTick();
        lockedTicks += player.physics->body.wheels[0].locked;
    }
    EXPECT_EQ(lockedTicks, 0);
}
