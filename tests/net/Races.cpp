// Whole races of a session, over good and bad lines, with guests who vanish and strangers who lie.

#include "core/Cheats.h"
#include "core/SettingsLines.h"
#include "files/Mount.h"
#include "gamedata/Database.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceResults.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "net/Messages.h"
#include "net/NetGame.h"
#include "race/Race.h"
#include "race/Standings.h"

#include "SimpleRace.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <map>

class SessionRaces : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        MountChannels(std::filesystem::absolute(std::getenv("BUILD_DIR")) / "game/");
        LoadDatabase();
    }
};

static std::vector<int32_t> ResultsAt(const Session& session)
{
    std::vector<int32_t> results;
    for (const NetRider& rider : session.riders)
        results.push_back(rider.result);
    return results;
}

/// The number of guests: some, and as many as a race has room for.
class FullRaces : public SessionRaces, public testing::WithParamInterface<int>
{
};
INSTANTIATE_TEST_SUITE_P(Guests, FullRaces, testing::Values(7, 15));

TEST_P(FullRaces, AllMachinesAgreeOverAPoorConnection)
{
    ExecuteConfigLine("net/bandwidth=1024"); // as the game is shipped
    const int count = GetParam() + 1;
    RaceParty party(GetParam());
    party.network.faults = {.delay = 6, .jitter = 2, .lossPercent = 5, .repeatPercent = 2};
    party.JoinAll();
    party.Run(2400);
    ASSERT_TRUE(party.Start());
    EXPECT_EQ(party[0].riders.size(), 16u) << "computer riders fill the grid";

    const size_t sentBefore = party.machines[0]->wire.sent;
    party.hostTime = 0;
    party.Ride(raceLength);
    const double share = double(party.hostTime) / CLOCKS_PER_SEC / (raceLength / 60);
    EXPECT_LT(share, 0.02) << "of a core";
    const size_t bitsASecond = (party.machines[0]->wire.sent - sentBefore) * 8 / (raceLength / 60);
    EXPECT_LT(bitsASecond, 1'000'000u);
    EXPECT_LE(party.longestOff, 18) << "0.3 s";
    RecordProperty("kilobitsASecond", int(bitsASecond / 1000));
    RecordProperty("coreShare", std::to_string(share));

    party.Ride(900);
    for (const auto& machine : party.machines)
        machine->state = PeerState::Finished;
    party.Ride(600);
    for (int i = 0; i < count; ++i)
    {
        ASSERT_TRUE(party[i].active) << i;
        EXPECT_EQ(ResultsAt(party[i]), ResultsAt(party[0])) << i;
        EXPECT_EQ(std::ranges::count(ResultsAt(party[i]), -1), 0) << i;
        party.GoBack(i);
    }
    party.Run(600);
    uint32_t all = 0;
    for (int i = 0; i < count; ++i)
        for (const auto& [peer, player] : party[i].CollectRoster(Session::WithOwn))
        {
            EXPECT_EQ(player->points, party[0].FindPlayer(player->id)->points);
            all += player->points;
        }
    EXPECT_GT(all, 0u);
    party[0].options.raceCount = 1;
    party[0].AdvanceSeries();
    EXPECT_EQ(party[0].options.raceNumber, 0) << "the series is over";
    ASSERT_TRUE(party.Start()) << "and once more";
    party.longestOff = 0;
    party.Ride(300);
    EXPECT_LE(party.longestOff, 18);
}

TEST_F(SessionRaces, BikesOfVanishedPeersRideOn)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.Ride(600);
    const uint16_t lost = party[2].here->id;
    party.machines.pop_back();
    party.races.pop_back();
    party.Ride(1000);
    for (const NetRider& rider : party[1].riders)
    {
        EXPECT_NE(rider.driver & ~3, lost);
        EXPECT_NE(rider.driver, 0);
    }
    party.Ride(raceLength);
    EXPECT_EQ(std::ranges::count(ResultsAt(party[1]), -1), 0);
}

TEST_F(SessionRaces, AQualifyingLegDecidesTheGrid)
{
    RaceParty party(2);
    SessionOptions& options = party.machines[0]->options;
    options.grid = SessionOptions::Qualified;
    options.qualifyingLeg = 1;
    options.raceCount = 2;
    ASSERT_TRUE(party.Begin());
    std::vector<uint16_t> players;
    for (const NetRider& rider : party[0].riders)
        players.push_back(rider.player);
    ASSERT_EQ(players.size(), 3u) << "nobody else qualifies";

    for (const auto& race : party.races)
        for (int i = 0; i < 3; ++i)
            race->bikes[size_t(i)].result = 5000 - 100 * i; // the last one is the fastest
    party.Ride(300);
    party.GoBack(2);
    party.Run(200);
    EXPECT_EQ(std::ranges::count(party[0].riders, 0, &NetRider::driver), 1) << "nobody qualifies for him";
    party[2].EnterRace(*party.races[2]);
    party.Run(1);
    EXPECT_EQ(
        std::ranges::count(party.races[2]->bikes, RaceLink::Driver::PlayerHere, &SimpleRace::Bike::driver), 1)
        << "he is back, and needn't wait until the host knows";
    for (int i = 0; i < 3; ++i)
        party.GoBack(i);
    party.Run(200);
    for (const uint16_t player : players)
        EXPECT_EQ(party[0].FindPlayer(player)->points, 0u) << "only its race gives some";
    party[0].AdvanceSeries();
    EXPECT_EQ(options.raceNumber, 0) << "its race is on the same track";
    ASSERT_TRUE(party.Start());
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_EQ(party[i].riders.size(), 16u);
        EXPECT_TRUE(std::equal(players.rbegin(), players.rend(), party[i].riders.begin(),
                               [](uint16_t player, const NetRider& rider) { return player == rider.player; }))
            << i;
    }
}

TEST_F(SessionRaces, ALateGuestIsAsked)
{
    RaceParty party(1);
    ASSERT_TRUE(party.Begin());
    party.Ride(300);
    party.machines.push_back(std::make_unique<Machine>(party.network, 2));
    party.Join(2);
    party.Ride(900);
    EXPECT_EQ(party[2].call, Session::Call::Ask);
    EXPECT_GT(party[2].progress.progress, 0);
    party.GoBack(0);
    party.Run(200);
    EXPECT_LT(party[2].progress.progress, 0) << "there is no race any more";
}

TEST_F(SessionRaces, ScoresThatKeepRisingLeaveRoomForOtherNews)
{
    RaceParty party(1);
    SessionOptions& options = party.machines[0]->options;
    options.scoring = uint8_t(Scoring::Tag);
    options.tagMode = uint8_t(TagMode::Monopoly);
    party.JoinAll();
    party.Run(400);
    party[0].here->players[0].points = 50;
    party.Run(1);
    ASSERT_TRUE(party.Start());
    party.machines.push_back(std::make_unique<Machine>(party.network, 2));
    party.Join(2);
    for (int32_t score = 0; score < 900; ++score)
    {
        for (SimpleRace::Bike& bike : party.races[0]->bikes)
            bike.result = score;
        party.Ride(1);
    }
    EXPECT_EQ(party[2].FindPlayer(party[0].here->players[0].id)->points, 50u);
}

TEST_F(SessionRaces, WhoeverRidesReadsAfterwardsWhoCommentatesNext)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.GoBack(0);
    party.Run(5);
    party[0].Select(party[2].here->id);
    party.Run(100);
    EXPECT_EQ(party[1].lineCount, 0u);
    party.GoBack(1);
    party.Run(5);
    EXPECT_EQ(party[1].lineCount, 1u);
}

TEST_F(SessionRaces, CommentatorsRideAgainInTheNextOne)
{
    RaceParty party(2);
    party.JoinAll();
    party.Run(400);
    const uint16_t chosen = party[2].here->id;
    for (const bool comments : {true, false})
    {
        party[0].Select(comments ? chosen : 0);
        ASSERT_TRUE(party.Start()) << "all come";
        party.Ride(60);
        for (const int machine : {0, 1, 2})
        {
            EXPECT_EQ(std::ranges::count(party[machine].riders, chosen, &NetRider::driver) == 0, comments);
            party.GoBack(machine);
        }
        party.Run(100);
        EXPECT_EQ(party[0].FindPeer(chosen)->lobbyMark == 3, comments) << "everybody can read it";
    }
}

TEST_F(SessionRaces, BeginWithTheOptionsOfTheirHost)
{
    Party party(1);
    party.JoinAll();
    party.Run(400);
    party[0].options.laps = 7;
    party.network.faults.lossPercent = 100;
    party.Run(10);
    party.network.faults.lossPercent = 0;
    party.Call();
    for (int i = 0; i < 600 && party[1].call == Session::Call::None; ++i)
        party.Run(1);
    EXPECT_EQ(party[1].call, Session::Call::Start);
    EXPECT_EQ(party[1].options.laps, 7);
}

TEST_F(SessionRaces, AllSeeWhatEachPlayerHasChosen)
{
    Party party(1);
    party.JoinAll();
    party.Run(400);
    PlayerProfile& player = GetPlayerProfile(0);
    constexpr int livery = 3;
    player.record.career.Current().AddBikeToGarage(livery);
    player.SelectGarageBike(0);
    for (const int machine : {0, 1})
    {
        player.setup.frontSuspension = machine + 1;
        player.rider.SetNumber(machine + 46);
        party[machine].localPlayers[0].choice = BuildRiderChoice(player, 0);
    }
    player.Reset();
    for (int i = 0; i < 100; ++i) // nothing that the guest says arrives
    {
        party.network.Advance();
        party.network.faults.lossPercent = 0;
        party[0].Poll(PeerState::Lobby);
        party.network.faults.lossPercent = 100;
        party[1].Poll(PeerState::Lobby);
    }
    party.network.faults.lossPercent = 0;
    party.Run(200);
    party.Call();
    party.Run(200);
    for (const auto& machine : party.machines)
    {
        session = &machine->session;
        SetUpSessionRace();
        for (const int chosen : {0, 1})
        {
            const auto rider = std::ranges::find(session->riders, party[chosen].here->id, &NetRider::player);
            const auto place = size_t(rider - session->riders.begin());
            EXPECT_EQ(bikeGameData[place].GetSetup().frontSuspension, chosen + 1);
            EXPECT_EQ(bikeGameData[place].bikeNumber, chosen + 46);
            EXPECT_EQ(GetBikeModel(bikeGameData[place].bikeModelIndex), GetLiveryModel(livery))
                << "from his garage";
        }
    }
    session = nullptr;
}

TEST_F(SessionRaces, NobodyWaitsForThoseWhoStayAway)
{
    Party party(2);
    party.JoinAll();
    party.Run(400);
    party.machines[2]->state = PeerState::Menus;
    party.Call();
    party.Run(100);
    party[2].Answer(false);
    party.Run(100);
    for (const int machine : {0, 1})
        party.machines[size_t(machine)]->state = PeerState::BeforeStart;
    party.Run(100);
    EXPECT_TRUE(party[0].FindMissingRiders().empty());
    EXPECT_TRUE(party[1].FindMissingRiders().empty());
    EXPECT_TRUE(party[2].HasDeclined()) << "he may still come";

    party[2].Answer(true);
    party.Run(100);
    EXPECT_EQ(party[0].FindMissingRiders().size(), 1u);
    party[2].Answer(false);
    party.Run(100);
    for (const auto& machine : party.machines)
        machine->state = PeerState::Lobby;
    party.Run(5);
    party.Call();
    party.Run(100);
    EXPECT_EQ(party[2].call, Session::Call::Start) << "the next one counts on him again";
    EXPECT_TRUE(party[0].Rides(*party[0].FindPeer(party[2].here->id)));
}

TEST_F(SessionRaces, NobodyWaitsForThoseWhoLeftTheGrid)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    const auto leave = [&](int machine)
    {
        party.machines[size_t(machine)]->state = PeerState::Loading;
        party.Run(100);
        party.GoBack(machine);
        party.Run(100);
    };
    for (const auto& machine : party.machines)
        machine->state = PeerState::BeforeStart;
    party.Run(100);
    leave(2);
    EXPECT_TRUE(party[0].FindMissingRiders().empty());
    EXPECT_TRUE(party[1].FindMissingRiders().empty());
    EXPECT_TRUE(party[2].HasDeclined()) << "he may come back";

    leave(0);
    party.Call();
    party.Run(100);
    EXPECT_TRUE(party[1].mustLeaveRace);
    leave(1);
    EXPECT_EQ(party[0].FindMissingRiders().size(), 2u) << "they are on their way to the next one";
}

TEST_F(SessionRaces, RidersWhoLeaveMidRaceMayComeBack)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.Ride(100);
    const std::vector<NetRider>& riders = party[0].riders;
    const auto finisher = std::ranges::find(riders, party[2].here->id, &NetRider::player) - riders.begin();
    party.races[2]->bikes[size_t(finisher)].result = 0; // a stunt race may end without a point
    party.Ride(100);
    for (const int machine : {1, 2})
        party.GoBack(machine);
    party.Run(100);
    EXPECT_TRUE(party[1].HasDeclined());
    EXPECT_EQ(party[1].call, Session::Call::None) << "nobody is sent back";
    EXPECT_FALSE(party[2].HasDeclined()) << "he has finished";
    for (const int machine : {0, 1})
        EXPECT_TRUE(party[machine].FindMissingRiders().empty()) << "late joiners would wait for them";
}

TEST_F(SessionRaces, ReturningRidersBeginOnTheGrid)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.Ride(100);
    party.GoBack(2);
    const uint16_t away = party[2].here->id;
    const auto own = std::ranges::find(party[0].riders, away, &NetRider::player) - party[0].riders.begin();
    party.Run(100);
    party[0].riders[size_t(own)].driver = party[1].here->id;
    party.Ride(300);
    ASSERT_TRUE(party[1].riders[size_t(own)].IsDrivenBy(*party[1].here));

    SimpleRace& race = *party.races[2];
    SimpleRace::Bike& bike = race.bikes[size_t(own)];
    bike = {};
    bike.position = SimpleRace::PlaceAt(0);
    party[2].EnterRace(race);
    party.machines[2]->state = PeerState::BeforeStart;
    for (int i = 0; i < 100 && !SimpleRace::IsLocal(bike); ++i)
    {
        party.Run(1);
        ASSERT_EQ(bike.position, SimpleRace::PlaceAt(0)) << "not where the computer has ridden to";
    }
    EXPECT_TRUE(SimpleRace::IsLocal(bike));
}

TEST_F(SessionRaces, TheNextRaceWaitsForThoseStillRiding)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.Ride(100);
    party.GoBack(0);
    party.Run(5);
    party.Call();
    for (SimpleRace::Bike& bike : party.races[1]->bikes)
        bike.result = 5000;
    party.Run(100);
    EXPECT_EQ(std::ranges::count(ResultsAt(party[0]), -1), 16) << "those of the last race are too late";
    party[0].EnterRace(*party.races[0]);
    party.machines[0]->state = PeerState::BeforeStart;
    party.races[0]->placed = 0;
    party.Ride(60);
    EXPECT_EQ(party.races[0]->placed, 0) << "and so are the places of its bikes";
    for (const int guest : {1, 2})
    {
        EXPECT_TRUE(party[guest].mustLeaveRace);
        party[guest].LeaveRace();
        party.machines[size_t(guest)]->state = PeerState::Loading;
    }
    for (int i = 0; i < 50; ++i)
    {
        party.Run(2);
        EXPECT_EQ(party[0].FindMissingRiders().size(), 2u);
    }
}

TEST_F(SessionRaces, ARaceStillLoadingIsLeftWhenTheNextOneBegins)
{
    RaceParty party(1);
    ASSERT_TRUE(party.Begin());
    party.Ride(100);
    party[1].LeaveRace();
    party.machines[1]->state = PeerState::EntersRace;
    party.Run(5);
    party.GoBack(0);
    party.Run(5);
    party.Call();
    party.Run(200);
    party[1].EnterRace(*party.races[1]);
    party.machines[1]->state = PeerState::BeforeStart;
    party.Run(2);
    EXPECT_TRUE(party[1].mustLeaveRace) << "its grid and its track are those of the last one";
}

TEST_F(SessionRaces, TheOthersBeginWithoutTheHost)
{
    RaceParty party(3);
    ASSERT_TRUE(party.Begin());
    for (const auto& machine : party.machines)
        machine->state = PeerState::BeforeStart;
    party.machines[3]->state = PeerState::Menus;
    party[3].LeaveRace();
    party.Run(1);
    party[3].Answer(true);
    party.Run(100);
    EXPECT_EQ(party[1].FindMissingRiders().size(), 1u);

    party.GoBack(0);
    party.machines[0]->options.qualifyingLeg = 1; // of the next race
    party.Run(200);
    EXPECT_EQ(party[3].call, Session::Call::None) << "he would ride by the settings of the next race";
    for (const int machine : {1, 2})
    {
        EXPECT_TRUE(party[machine].FindMissingRiders().empty()) << machine;
        party.machines[size_t(machine)]->state = PeerState::Rides;
    }
    const int follower = party[1].FindTimekeeper() == party[1].here ? 2 : 1;
    party.races[size_t(follower)]->clock -= 100; // it stood still
    party.Ride(200);
    EXPECT_NEAR(party.races[1]->clock, party.races[2]->clock, 6);
    for (const NetRider& rider : party[1].riders)
        EXPECT_TRUE(rider.IsDrivenBy(*party[1].here) || rider.IsDrivenBy(*party[2].here));
}

TEST_F(SessionRaces, LateJoinersFindTheTimeAfterTheHostHasLeft)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.Ride(600);
    const size_t first = party[1].here->id < party[2].here->id ? 1 : 2; // the others would go by his clock
    const auto joinLate = [&]
    {
        party.races[first]->clock = party.races[first]->hostClock = party.races[3 - first]->clock - 720;
        party.Ride(1200);
    };
    joinLate();
    EXPECT_NEAR(party.races[first]->clock, party.races[0]->clock, 6) << "the host is still there";
    party.GoBack(0);
    joinLate();
    EXPECT_NEAR(party.races[1]->clock, party.races[2]->clock, 60);
}

TEST_F(SessionRaces, PeersStillLoadingDriveTheirShareWhenTheHostLeaves)
{
    RaceParty party(2);
    ASSERT_TRUE(party.Begin());
    party.machines[0]->state = party.machines[1]->state = PeerState::BeforeStart;
    party.machines[2]->state = PeerState::EntersRace;
    party.Run(100);
    party.GoBack(0);
    party.Run(100);
    party.machines[2]->state = PeerState::BeforeStart;
    party.Run(100);
    for (const int machine : {1, 2})
        EXPECT_GE(std::ranges::count_if(party[1].riders, [&](const NetRider& rider)
                                        { return rider.IsDrivenBy(*party[machine].here); }),
                  7)
            << machine;
}

TEST_F(SessionRaces, PlayersCalledToARaceKnowWhoRides)
{
    RaceParty party(7);
    ASSERT_TRUE(party.Begin());
    party.Ride(300);
    party.machines.push_back(std::make_unique<Machine>(party.network, 8));
    party.Join(8);
    for (int i = 0; i < 900 && party[8].call == Session::Call::None; ++i)
        party.Ride(1);
    ASSERT_EQ(party[8].call, Session::Call::Ask);
    for (const NetRider& rider : party[8].riders)
        EXPECT_TRUE(rider.isComputer || party[8].FindPlayer(rider.player));
}

TEST_F(SessionRaces, NobodyIsCalledToOneWithoutRiders)
{
    Party party(1);
    party.JoinAll();
    party.Run(400);
    party.Call();
    party[0].riders.clear();
    party[0].spectators = {party[1].here->id};
    party.Run(300);
    EXPECT_EQ(party[1].call, Session::Call::None);
    party[0].StartRace();
    party.Run(300);
    EXPECT_EQ(party[1].call, Session::Call::Start);
}

TEST_F(SessionRaces, KeepToTheirClassWhateverAPeerAsksFor)
{
    RaceParty party(1);
    ASSERT_TRUE(party.Begin());
    session = &party[0];
    const struct
    {
        const char* what;
        int rider, livery, bikeModel;
        int ridden;
    } cases[] = {
        {"a bike of the class", NetRiderChoice::ownRider, 3, 6, 6},
        {"another model than the livery's", NetRiderChoice::ownRider, 3, 12, 6},
        {"a livery of another class", NetRiderChoice::ownRider, 9, 12, 0},
        {"no livery", NetRiderChoice::ownRider, -1, 6, 0},
        {"a known rider of another class", 30, -1, 0, 0},
    };
    for (const auto& c : cases)
    {
        for (NetRider& rider : party[0].riders)
        {
            rider.choice.rider = int8_t(c.rider);
            rider.choice.livery = int8_t(c.livery);
            rider.choice.bikeModel = int8_t(c.bikeModel);
        }
        SetUpSessionRace();
        for (size_t place = 0; place < party[0].riders.size(); ++place)
            if (party[0].riders[place].player == party[1].here->players[0].id)
                EXPECT_EQ(bikeGameData[place].bikeModelIndex, c.ridden) << c.what;
            else
                EXPECT_LT(bikeGameData[place].bikeModelIndex, 12) << c.what;
    }
    session = nullptr;
}

/// The bikes of a session's race, as its host has them.
class HostsRace : public SessionRaces
{
protected:
    HostsRace()
    {
        party.JoinAll();
        party.Run(400);
        party[0].StartRace();
        session = &party[0];
        SetUpSessionRace();
        ridden.emplace(tracks[size_t(raceSetup.track)]);
    }
    ~HostsRace() override
    {
        party[0].LeaveRace();
        ridden.reset();
        session = nullptr;
    }
    RaceLink& Join()
    {
        JoinRaceToSession();
        return *party[0].race;
    }

    Party party{1};
    std::optional<Race> ridden;
};

TEST_F(HostsRace, HoldsWhatWasToldOfABike)
{
    party[0].progress.progress = 160; // we are late
    RaceLink& link = Join();
    RaceBike &finisher = *ridden->bikes[0], &other = *ridden->bikes[1];
    finisher.cursor.highestLap = finisher.laps + 1;
    finisher.times.race = 5000;
    EXPECT_EQ(link.Result(0), 5000);
    link.TakeResult(0, 5004);
    EXPECT_EQ(link.Result(0), 5004) << "by the machine that drove it before us";

    // It is near the end of a lap: of the second one, or half a lap behind the leading player.
    for (const auto& [driver, lap] :
         {std::pair(RaceLink::Driver::ComputerElsewhere, 2), std::pair(RaceLink::Driver::PlayerElsewhere, 1)})
    {
        link.SetDriver(1, driver, false);
        link.Place(1, link.Report(1), 0);
        EXPECT_EQ(other.cursor.lap, lap) << "for late joiners";
    }
    ridden->ticks = 200;
    other.cursor.lap = 2;
    link.Place(1, link.Report(1), 0);
    EXPECT_EQ(other.cursor.lap, 2) << "from then on they are counted";
    ridden->clock = 6000;
    link.TakeResult(1, 5500 | 1 << 29);
    EXPECT_TRUE(other.HasFinished()) << "which nobody has seen here";
    EXPECT_EQ(other.laps, raceSettings.numLaps - 1) << "behind those who have lost none and still ride";
}

TEST_F(HostsRace, FollowsTheRulesOfItsSession)
{
    std::map<int, float> ratings; // by the place that each computer rider wants
    for (const BikeGameData& entry : bikeGameData)
        if (entry.type == BikeType::AI)
            ratings[entry.wantedFinishPosition] = entry.rider->GetStartingRating(raceSettings.aiDifficulty);
    EXPECT_GT(ratings.begin()->second, ratings.rbegin()->second);

    party[0].options.scoring = uint8_t(Scoring::Qualify);
    SetUpSessionRace();
    EXPECT_EQ(raceSettings.timeLimit, 60 * sessionOptions.qualifyingMinutes);
    for (const int choice : {0, 1, 2})
    {
        sessionOptions.collisions = uint8_t(choice);
        SetUpSessionRace();
        EXPECT_EQ(raceSettings.noCollisions, choice == 1);
        EXPECT_EQ(raceSettings.noBackwardRiders, choice == 2);
    }
    sessionOptions.SetCurrentRace({.track = openTracks[1], .reversed = true});
    SetUpSessionRace();
    EXPECT_EQ(raceSetup.track, openTracks[1]);
    EXPECT_TRUE(chosenCheats[Cheat::ReverseTrack]);
    EXPECT_FALSE(chosenCheats[Cheat::MirrorTrack]);

    sessionOptions.scoring = uint8_t(Scoring::Championship);
    party[0].options.scoring = sessionOptions.scoring;
    sessionOptions.laps = 5;
    party[0].riders.resize(3);
    SetUpSessionRace();
    EXPECT_EQ(raceSettings.numLaps, 10);
    EXPECT_EQ(std::ranges::count(bikeGameData, BikeType::Off, &BikeGameData::type), 17) << "only these three";
    sessionOptions = {};
}

TEST_F(HostsRace, TellsWhatItsPlayersHaveReached)
{
    RaceLink& link = Join();
    const int progress = link.Progress();
    for (const auto& bike : ridden->bikes)
        if (bike->entry.IsComputer())
            bike->cursor.lap = 2;
    EXPECT_EQ(link.Progress(), progress) << "wherever computer riders are";
    RaceBike& finisher = *ridden->bikes[0];
    finisher.cursor.highestLap = finisher.laps + 1;
    EXPECT_EQ(link.Progress(), 100 * raceSettings.numLaps);

    party[0].options.scoring = uint8_t(Scoring::Qualify);
    SetUpSessionRace();
    ridden->clock = 600;
    EXPECT_EQ(link.SecondsLeft(), raceSettings.timeLimit - 10);
    RaceBike& bike = *ridden->bikes[1];
    bike.times.bestLap = 5000;
    EXPECT_EQ(link.Result(1), 5000) << "though he still rides";
    for (const bool hasLeft : {false, true})
    {
        link.SetDriver(1, RaceLink::Driver::PlayerElsewhere, hasLeft);
        EXPECT_NE(IsInTable(bike), hasLeft);
    }

    raceSettings.scoring = Scoring::Stunt;
    constexpr int stuntPoints = 48;
    link.TakeWatched(1, stuntPoints, 700);
    bike.cursor.highestLap = bike.laps + 1;
    EXPECT_EQ(link.Result(1), 700);
}

TEST_F(HostsRace, PutsABikeBackOnlyOnceAfterAFall)
{
    RaceLink& link = Join();
    RaceBike& bike = *ridden->bikes[1];
    link.SetDriver(1, RaceLink::Driver::PlayerElsewhere, false);
    BikeReport report = link.Report(1);
    report.crashed = true;
    bike.putBackAt = ridden->ticks - 30;
    link.Place(1, report, 30);
    EXPECT_FALSE(bike.physics->body.crashed) << "it stands again, and the report is late";
    link.Place(1, report, 0);
    EXPECT_TRUE(bike.physics->body.crashed);
    report.crashed = false;
    report.isAway = true;
    link.Place(1, report, 0);
    EXPECT_FALSE(bike.physics->body.crashed) << "it has been put back there";
    EXPECT_TRUE(bike.isAway);
}

TEST_F(HostsRace, GivesABikeBackAtTheStart)
{
    RaceLink& link = Join();
    const Vector3 onGrid = link.Report(1).position;
    RaceBike& bike = *ridden->bikes[1];
    link.SetDriver(1, RaceLink::Driver::ComputerHere, false);
    BikeReport report = link.Report(1);
    report.position = ridden->track.points[ridden->track.points.size() / 2].position + Vector3{0, 1, 0};
    EXPECT_TRUE(link.Place(1, report, 0));
    bike.cursor.lap = bike.cursor.highestLap = 2;
    ridden->clock = 6000;
    for (const auto& [rider, time] : {std::pair(0, 900), std::pair(1, 800)})
        link.TakeWatched(rider, 0, uint32_t(time)); // through the first part of the track

    link.SetDriver(1, RaceLink::Driver::PlayerElsewhere, false);
    EXPECT_EQ(ridden->track.splits[0].bestBike, 0) << "he has won nothing yet";
    EXPECT_LT(Vec3Length(link.Report(1).position - onGrid), 0.5f);
    EXPECT_LT(bike.RaceDistance(), 65536) << "his player has ridden no lap";
    EXPECT_EQ(bike.times.race, 6000u);
    link.SetDriver(1, RaceLink::Driver::ComputerHere, false); // he leaves again
    ridden->Advance();
}

TEST_F(HostsRace, ShowsLateJoinersWhereAllBikesAre)
{
    RaceLink& link = Join();
    const Vector3 onGrid = link.Report(0).position;
    std::map<int, Vector3> told; // on the road, half a lap away
    for (int i = 1; i < int(ridden->bikes.size()); ++i)
    {
        const auto& points = ridden->track.points;
        link.SetDriver(i, RaceLink::Driver::ComputerElsewhere, false);
        BikeReport report = link.Report(i);
        report.position = told[i] = points[points.size() / 2 + size_t(i)].position + Vector3{0, 1, 0};
        EXPECT_TRUE(link.Place(i, report, 0));
    }
    ridden->Advance();
    ridden->Advance();
    for (const auto& [i, place] : told)
        EXPECT_LT(Vec3Length(link.Report(i).position - place), 2) << i;
    EXPECT_LT(Vec3Length(link.Report(0).position - onGrid), 0.5f)
        << "nobody rides into a bike that waits there";
}

/// Parts of the track are still won and lost when the first players have gone back to the lobby.
TEST_F(SessionRaces, TheNewDriverOfABikeReportsWhatItReaches)
{
    RaceParty party(1);
    party[0].options.scoring = uint8_t(Scoring::Tag);
    party.JoinAll();
    party.Run(600);
    ASSERT_TRUE(party.Start());
    const std::vector<NetRider>& riders = party[0].riders;
    const auto own = size_t(std::ranges::find(riders, party[0].here->id, &NetRider::player) - riders.begin());
    party.races[0]->bikes[own].result = 3;
    party.Ride(120);
    EXPECT_EQ(party[1].riders[own].result, 3);

    party.GoBack(0);
    party.races[1]->bikes[own].result = 2;
    party.Run(300);
    for (const auto& machine : party.machines)
        EXPECT_EQ(machine->session.riders[own].result, 2);
    EXPECT_EQ(party[0].here->players[0].points, 2u);
}

TEST_F(SessionRaces, ANewStartForgetsWhatWasReached)
{
    Party party(0);
    party[0].StartRace();
    session = &party[0];
    SetUpSessionRace();
    {
        Race ridden(tracks[size_t(raceSetup.track)]);
        JoinRaceToSession();
        party.machines[0]->state = PeerState::Rides;
        const auto riders = std::span(party[0].riders);
        const auto own = std::ranges::find(riders, false, &NetRider::isComputer) - riders.begin();
        RaceBike& winner = *ridden.bikes[size_t(own)];
        winner.cursor.highestLap = winner.laps + 1;
        winner.times.race = 5000;
        party.Run(2);
        const NetPlayer& player = party[0].here->players[0];
        EXPECT_EQ(int(player.points), PointsForPosition(0, 0));
        const int clock = ridden.clock;
        CountLostSteps(60);
        EXPECT_EQ(ridden.clock, clock) << "nobody else's time has gone on";

        ridden.Reset();
        party[0].RestartRace();
        ridden.clock = 6000;
        party.Run(2);
        EXPECT_EQ(player.points, 0u);
        EXPECT_FALSE(winner.HasFinished()) << "he is slower this time";
        party[0].LeaveRace();
    }
    session = nullptr;
}

/// Sends what others have sent, and altered copies of it, under every number.
class Stranger
{
public:
    explicit Stranger(Party& party) : party(party), wire(party.network, IpOf(99)) {}

    void Attack(int count)
    {
        MemoryNetwork& network = party.network;
        for (; count > 0; --count)
        {
            std::vector<uint8_t> datagram =
                network.heard.empty() ? std::vector<uint8_t>(3)
                                      : network.heard[size_t(network.Draw(int(network.heard.size())))];
            datagram.resize(std::max(datagram.size(), size_t(3)));
            for (int changes = network.Draw(4); changes > 0; --changes)
                datagram[size_t(network.Draw(int(datagram.size())))] = uint8_t(network.Draw(256));
            if (network.Happens(20))
                datagram.resize(size_t(network.Draw(int(datagram.size()) + 1)));
            if (network.Happens(10) && datagram.size() > 2)
                datagram[2] = uint8_t(GoAway + network.Draw(6));
            const int target = network.Draw(int(party.machines.size()));
            wire.Send({IpOf(target), gamePort}, datagram);
        }
    }

private:
    Party& party;
    MemoryWire wire;
};

TEST_F(SessionRaces, StrangersMoveNothingAndEndNothing)
{
    RaceParty party(3);
    party.network.keepsHeard = true;
    ASSERT_TRUE(party.Begin());
    Stranger stranger(party);
    for (int i = 0; i < raceLength / 10; ++i)
    {
        party.Ride(10);
        stranger.Attack(50);
    }
    EXPECT_LE(party.longestOff, 18);
    for (int i = 0; i < 4; ++i)
    {
        EXPECT_TRUE(party[i].active) << i;
        EXPECT_EQ(party[i].FindPeer(party[0].host->id) != nullptr, true);
    }
}

/// What a peer sends may do what a peer may do, but it must never stop a program. NETWORK_PACKETS says how many.
TEST_F(SessionRaces, SurviveDamagedPackets)
{
    const char* const wanted = std::getenv("NETWORK_PACKETS");
    const size_t most = wanted ? std::strtoull(wanted, nullptr, 10) : 30000;
    for (uint64_t seed = 1; true; ++seed)
    {
        static size_t damaged = 0;
        RaceParty party(3, seed);
        party.JoinAll();
        party.Run(300);
        party.Start();
        party.network.faults = {.delay = 1, .jitter = 1, .damagePercent = 100, .damages = 1 + int(seed % 6)};
        for (int i = 0; i < 60 && damaged < most; ++i)
        {
            const size_t before = party.network.count;
            party.Ride(10);
            party[0].Say("Hello");
            if (i % 20 == 19)
                party[0].StartRace();
            for (const auto& machine : party.machines)
                machine->state = PeerState(party.network.Draw(10));
            damaged += party.network.count - before;
        }
        if (damaged >= most)
            return;
    }
}
