// What the pages of a race lead to, operated by keyboard, by pad, and by two players who want different things.

#include <gtest/gtest.h>

#include "Hands.h"
#include "race/RaceDay.h"

#include "core/GameState.h"
#include "core/Heap.h"
#include "frontend/Multiplayer.h"
#include "gamedata/Profiles.h"
#include "hud/Hud.h"
#include "hud/RiderTable.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "platform/Devices.h"
#include "race/bike/BikeInput.h"
#include "ui/MenuScreen.h"
#include "view/cameras/Camera.h"

#include <climits>

class RacePagesTest : public RaceDay, public testing::WithParamInterface<Hand>, protected Hands
{
protected:
    RacePagesTest()
    {
        BeginHeapScope(GetGlobalHeap());
        InitScreens();
        StartRace(2, 4, GameMode::QuickRace, 1);
        cameras.resize(1);
        cameras[0].target = race->FindPlayer(0);
        GetPlayerProfile(0).signedIn = true;
        GetPlayerProfile(1).signedIn = GetParam() == Hand::Both;
        SetGameStateFlags(InRace);
    }
    ~RacePagesTest() override
    {
        cameras.clear();
        firstCameraAlone = false;
        EndHeapScope(GetGlobalHeap());
        GetPlayerProfile(0).signedIn = GetPlayerProfile(1).signedIn = false;
        SetGameStateFlags(0);
    }

    void Press(std::initializer_list<Button> pressed) { Hands::Press(GetParam(), pressed); }
};

TEST_P(RacePagesTest, ThePauseMenuLeadsEverywhere)
{
    const struct
    {
        const char* what;
        std::initializer_list<Button> presses;
        AfterRace afterRace;
        bool isOpen;
    } cases[] = {
        {"ride on", {A}, AfterRace::None, false},
        {"back", {B}, AfterRace::None, false},
        {"the button that paused", {Pause}, AfterRace::None, false},
        {"one without a meaning here", {Extra}, AfterRace::None, true},
        {"again", {Down, A}, AfterRace::SameRace, false},
        {"options, and back", {Down, Down, A, B}, AfterRace::None, true}, // no replay yet
        {"leave, after all not", {Down, Down, Down, Down, A, A}, AfterRace::None, true},
        {"leave, and back", {Down, Down, Down, Down, A, B}, AfterRace::None, true},
        {"leave", {Down, Down, Down, Down, A, Right, A}, AfterRace::Menus, false},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.what);
        ShowPauseMenu(0);
        EXPECT_TRUE(IsScreenShown(Screen::PausesRace));
        Press(c.presses);
        EXPECT_EQ(race->afterRace, c.afterRace);
        EXPECT_EQ(CurrentScreen(PageLayer) != nullptr, c.isOpen);
        EXPECT_FALSE(CurrentScreen(PopupLayer));
        race->afterRace = AfterRace::None;
        InitScreens();
    }
}

TEST_P(RacePagesTest, PauseMenuOptionsApplyAtOnce)
{
    PlayerProfile& player = GetPlayerProfile(0);
    RaceBike& bike = *race->FindPlayer(0);
    ShowPauseMenu(0);
    Press({Down, Down, Down, A}); // the bike's set-up
    player.record.manualGears = 1;
    player.setup.frontSuspension = 10;
    const float before = bike.entry.suspensionFront;
    Press({B});
    EXPECT_TRUE(bike.entry.manualGears);
    EXPECT_GT(bike.entry.suspensionFront, before);
    player.Reset();
}

TEST_P(RacePagesTest, PlayersWhoPauseChangeOptionsOfTheirOwn)
{
    PlayerProfile &first = GetPlayerProfile(0), &second = GetPlayerProfile(1);
    second.signedIn = true;
    const int player = GetParam() == Hand::Pad ? 1 : 0;
    ShowPauseMenu(player);
    Press({Down, Down, A, Down, Down, A, Left, A}); // whose names are shown
    EXPECT_NE(first.record.nameDisplay, second.record.nameDisplay);
    GetPlayerProfile(player).Reset();
}

TEST_P(RacePagesTest, OnlyThoseWhoCompeteForPlacesAreCounted)
{
    EXPECT_EQ(CountPlaces(*race), 4);
    race->bikes[3]->entry.rider = BikeEntry::Rider::Ghost;
    EXPECT_EQ(CountPlaces(*race), 3);
    raceSettings.scoring = Scoring::Stunt;
    EXPECT_EQ(CountPlaces(*race), 1) << "computer riders earn nothing";
    raceSettings.scoring = Scoring::Championship;
}

TEST_P(RacePagesTest, TheGridWaitsForThePlayer)
{
    raceSettings.phases.startingGrid = true;
    race->Reset();
    ASSERT_EQ(race->start.step, StartStep::Grid);
    ShowRaceStartScreen();
    Press({B});
    EXPECT_EQ(race->start.step, StartStep::Grid);
    Press({A});
    EXPECT_GT(race->start.step, StartStep::Grid);
    EXPECT_FALSE(CurrentScreen(PageLayer));
}

TEST_P(RacePagesTest, EverybodyIsWaitedFor)
{
    std::vector<MissingPlayer> missing = {{4, "Guest"}, {8, "Guest"}};
    ShowWaitingForPlayers([&] { return missing; });
    Press({A});
    EXPECT_FALSE(CurrentScreen(PopupLayer)) << "only a host removes them";
    ShowWaitingForPlayers(
        [&] { return missing; }, [&](int peer)
        { std::erase_if(missing, [peer](const MissingPlayer& player) { return player.peer == peer; }); });
    const StartStep before = race->start.step;
    Press({Down, A, A}); // the answer that removes nobody is chosen
    EXPECT_EQ(missing.size(), 2u);
    Press({A, Right, A});
    ASSERT_EQ(missing.size(), 1u);
    EXPECT_EQ(missing[0].peer, 4);
    EXPECT_EQ(race->start.step, before);
    Press({A}); // the last one comes while the player is asked about him
    missing.clear();
    Press({});
    EXPECT_GT(race->start.step, before);
    EXPECT_FALSE(CurrentScreen(PageLayer));
    EXPECT_FALSE(CurrentScreen(PopupLayer));
}

/// Such as one about a lost controller, which is asked until it is answered.
TEST_P(RacePagesTest, AQuestionCanBeAnsweredAlthoughNobodyIsMissing)
{
    ShowWaitingForPlayers([] { return std::vector<MissingPlayer>(); });
    bool isAnswered = false;
    ShowAlert("Where is the pad?", {}, [&](int) { isAnswered = true; });
    Press({A});
    EXPECT_TRUE(isAnswered);
    EXPECT_FALSE(CurrentScreen(PageLayer)) << "the race begins";
}

TEST_P(RacePagesTest, ResultsComeSoonAfterTheLine)
{
    UpdateRacePages();
    race->start.step = StartStep::PlayersFinished;
    int steps = 0;
    for (; !CurrentScreen(PageLayer) && steps < 600; ++steps)
        UpdateRacePages();
    EXPECT_GT(steps, 60) << "the rider has just crossed the line";
    EXPECT_LT(steps, 300);
    Press({A});
    EXPECT_EQ(race->afterRace, AfterRace::Menus);
}

TEST_P(RacePagesTest, ALostControllerIsAskedForUntilItIsBack)
{
    const bool isAlone = GetParam() != Hand::Both;
    const VirtualPad unused; // lies beside him
    Tilt(1, 0);
    Step(60);
    UpdateRacePages();
    ASSERT_FALSE(CurrentScreen(PopupLayer));
    PlayerInputs[isAlone ? 1 : 0].Reset(3); // no device
    UpdateRacePages();
    ASSERT_TRUE(CurrentScreen(PopupLayer));
    EXPECT_TRUE(IsScreenShown(Screen::PausesRace));
    CloseLayer(PopupLayer, true);
    UpdateRacePages();
    EXPECT_TRUE(CurrentScreen(PopupLayer));

    CloseLayer(PopupLayer, true);
    SendKey(SDL_SCANCODE_UP, true);
    Step();
    SendKey(SDL_SCANCODE_UP, false);
    UpdateRacePages();
    EXPECT_EQ(CurrentScreen(PopupLayer) == nullptr, isAlone) << "he rides on with the keys";

    CloseLayer(PopupLayer, true);
    RaceBike& bike = *race->FindPlayer(0);
    bike.cursor.highestLap = bike.laps + 1;
    UpdateRacePages();
    EXPECT_FALSE(CurrentScreen(PopupLayer)) << "he has finished, and reads his result";
}

TEST_P(RacePagesTest, APadThatIsLostBesideItsKeyboardIsAskedFor)
{
    const platform::DeviceId pad = platform::AttachedDevices().back().id;
    PlayerInputs[1].Reset(3);
    PlayerInputs[0].AddDevice(pad); // as the launcher's settings may say
    Tilt(1, 0);
    Step(2);
    UpdateRacePages();
    EXPECT_FALSE(CurrentScreen(PopupLayer));
    UnplugPad();
    Step(2);
    UpdateRacePages();
    EXPECT_EQ(CurrentScreen(PopupLayer) != nullptr, GetParam() != Hand::Both);
}

TEST_P(RacePagesTest, ALonePlayerRidesWithAnyDevice)
{
    race->start.step = StartStep::Racing;
    RaceBike& bike = *race->FindPlayer(0);
    const auto steer = [&]
    {
        Step();
        UpdateControls(bike);
        return int(bike.controls.steer);
    };
    Step(); // finds out who has signed in
    Tilt(1, 0);
    EXPECT_EQ(steer(), GetParam() == Hand::Both ? 0 : 127) << "the pad belongs to the second player";
    Tilt(0.2, 0);
    Step(180);
    SendKey(SDL_SCANCODE_UP, true);
    for (const int player : {0, 1})
    {
        bike.data.playerNumber = player;
        EXPECT_EQ(steer() != 0, player == 1 && GetParam() == Hand::Both) << "a worn pad lies on the table";
    }
    bike.data.playerNumber = 0;
    SendKey(SDL_SCANCODE_UP, false);
    Tilt(1, 0);
    race->bikes[2]->entry.rider = BikeEntry::Rider::Human;
    EXPECT_EQ(steer(), 0);
    Tilt(0, 0);
    SendKey(SDL_SCANCODE_LEFT, true);
    EXPECT_EQ(steer(), -127);
    SendKey(SDL_SCANCODE_LEFT, false);
}

TEST_P(RacePagesTest, QualifyingIsWatchedFromAbove)
{
    raceSettings.mode = GameMode::ExtremeQualify;
    race->Reset();
    ShowRaceStartScreen();
    ASSERT_TRUE(CurrentScreen(PageLayer));
    EXPECT_EQ(cameras[0].requestedMode, CameraOrvel);
    const StartStep before = race->start.step;
    Press({B});
    EXPECT_EQ(race->start.step, before);
    Press({A});
    EXPECT_GT(race->start.step, before);
    EXPECT_FALSE(CurrentScreen(PageLayer));
}

TEST_P(RacePagesTest, ThePlayersOfASessionSetOffToQualifyWhenTheyWantTo)
{
    race->isShared = true;
    raceSettings.scoring = Scoring::Qualify;
    race->Reset();
    for (int i = 0; i < 600; ++i)
        race->FinishTick();
    ASSERT_EQ(race->start.step, StartStep::Lights) << "no time and no lamp starts them";
    UpdateRacePages();
    ASSERT_TRUE(CurrentScreen(PageLayer));
    Press({A});
    EXPECT_EQ(race->start.step, StartStep::Racing);
    EXPECT_GT(race->clock, 0) << "the others have begun before";
    EXPECT_EQ(race->FindPlayer(0)->times.lapStart, race->clock);
    EXPECT_EQ(race->FindPlayer(0)->times.timeLimit, raceSettings.timeLimit * 60);
    UpdateRacePages();
    EXPECT_FALSE(CurrentScreen(PageLayer));

    // Whoever is in a hurry doesn't get ahead of the others' clocks. A late guest's lap begins when he sets off, if there
    // is time for one.
    const int limit = raceSettings.timeLimit * 60;
    for (const int hostClock : {INT_MIN, limit / 2, limit})
    {
        race->Reset();
        UpdateRacePages();
        Press({A});
        EXPECT_EQ(race->start.step, StartStep::Lights);
        race->hostClock = hostClock;
        for (int tick = 0; race->clock < 0 && tick < 6000; ++tick)
            race->FinishTick();
        EXPECT_GE(race->clock, hostClock);
        EXPECT_EQ(race->start.step == StartStep::Racing, hostClock < limit);
        EXPECT_EQ(race->FindPlayer(0)->times.lapStart, hostClock < limit ? race->clock : 0);
        UpdateRacePages();
        EXPECT_EQ(CurrentScreen(PageLayer) != nullptr, hostClock == limit)
            << "whoever is too late is asked again";
    }
}

TEST_P(RacePagesTest, OnlyRacesWaitForGuestsWhoAreStillChoosing)
{
    HostSession(Session::Kind::SplitScreen, 0);
    session->here->state = PeerState::BeforeStart;
    NetPeer& guest = *session->AddPeer();
    session->SetPeerId(guest, session->here->id ^ 4);
    guest.state = PeerState::Menus;
    session->riders = {{.player = guest.id}};
    race->isShared = true;
    const auto waits = [this](Scoring scoring)
    {
        raceSettings.scoring = scoring;
        race->start = {.step = StartStep::Grid};
        ShowRaceStartScreen();
        Step(40);
        return race->start.step == StartStep::Grid;
    };
    EXPECT_TRUE(waits(Scoring::Championship));
    EXPECT_FALSE(waits(Scoring::Qualify));
    session->host = &guest;
    guest.state = PeerState::EntersRace;
    EXPECT_TRUE(waits(Scoring::Qualify)) << "for the host, who keeps the time";
    guest.state = PeerState::Gone;
    LeaveSession();
}

TEST_P(RacePagesTest, FinishersWatchTheOthers)
{
    ShowSpectatePanel();
    const int first = cameras[0].requestedMode;
    Press({Down});
    EXPECT_NE(cameras[0].requestedMode, first);
    Press({Up});
    EXPECT_EQ(cameras[0].requestedMode, first);
    Press({Left, Right, A}); // there is no recording to wind
    EXPECT_TRUE(CurrentScreen(PageLayer));
    Press({B});
    EXPECT_FALSE(CurrentScreen(PageLayer));
    EXPECT_FALSE(firstCameraAlone) << "all players see their own rides again";
    EXPECT_EQ(cameras[0].mode, playerGameData[0].cameraType);
}

TEST_P(RacePagesTest, AChallengeAsksWhatNextEachTimeItEnds)
{
    LoadChallenges();
    StartRace(2, 1, GameMode::Training, 0);
    for (const char* const time : {"first", "second"})
    {
        UpdateRacePages();
        EXPECT_FALSE(CurrentScreen(PopupLayer)) << time;
        race->challenge->Fail(22);
        UpdateRacePages();
        EXPECT_TRUE(CurrentScreen(PopupLayer)) << time;
        Press({A});
        EXPECT_EQ(race->afterRace, AfterRace::SameRace) << time;
        race->Reset();
    }
}

TEST_P(RacePagesTest, AReplayFromAFileFadesWhereItStopped)
{
    const auto ride = [this]
    {
        for (int i = 0; i < 100; ++i)
        {
            race->replay.PrepareTick(*race);
            race->Advance();
            race->FinishTick();
        }
    };
    race->start.step = StartStep::Racing;
    race->clock = 0;
    ride();
    raceSetup.isReplay = true;
    race->Reset();
    ASSERT_TRUE(race->replay.Watch(*race));
    ShowReplayPanel();
    const auto paceAfter = [&](std::initializer_list<Button> pressed)
    {
        Press(pressed);
        for (int tick = 0; tick < 2; ++tick)
            race->replay.PrepareTick(*race);
        return race->replay.pace;
    };
    EXPECT_EQ(paceAfter({}), ReplayRequest::Play);
    EXPECT_EQ(paceAfter({Left, A}), ReplayRequest::SlowMotion);
    EXPECT_EQ(paceAfter({Right, A}), ReplayRequest::Pause);
    EXPECT_EQ(paceAfter({A}), ReplayRequest::Play);
    ride();
    const int clock = race->clock;
    EXPECT_GT(clock, 50);
    Press({B});
    race->replay.PrepareTick(*race);
    EXPECT_TRUE(race->Ends());
    EXPECT_GE(race->clock, clock) << "nobody sees the grid again";
    EXPECT_FALSE(CurrentScreen(PageLayer));
}

TEST_P(RacePagesTest, LateJoinersMissTheShow)
{
    HostSession(Session::Kind::SplitScreen, 0);
    race->isShared = true;
    raceSettings.phases.umbrellaGirls = true;
    for (const auto& [others, next] : {std::pair(PeerState::BeforeStart, StartStep::UmbrellaGirls),
                                       std::pair(PeerState::Rides, StartStep::Lights)})
    {
        session->here->state = others;
        race->start = {.step = StartStep::Grid};
        ShowRaceStartScreen();
        Step(40);
        EXPECT_EQ(race->start.step, next);
    }
    race->start = {.step = StartStep::Racing};
    race->FindPlayer(0)->entry.rider = BikeEntry::Rider::HumanNet;
    UpdateRacePages();
    EXPECT_FALSE(IsSpectatePanelShown()) << "another machine drives his bike for a moment";
    LeaveSession();
}

TEST_P(RacePagesTest, SpectatorsLeaveWithTheLastRider)
{
    HostSession(Session::Kind::SplitScreen, 0);
    session->riders = {{.player = session->here->players[0].id, .driver = session->here->id}};
    race->isShared = true;
    race->FindPlayer(0)->data.playerNumber = -1;
    for (const StartStep step : {StartStep::Racing, StartStep::PeopleFinished})
    {
        race->Reset();
        UpdateRacePages();
        race->start = {.step = step};
        for (const auto& bike : race->bikes)
            bike->entry.rider = BikeEntry::Rider::HumanNet;
        session->here->state = PeerState::Rides;
        UpdateRacePages();
        if (step == StartStep::PeopleFinished) // the results are there
        {
            const auto& results = dynamic_cast<const MenuScreen&>(*CurrentScreen(PageLayer));
            EXPECT_EQ(results.items.size(), 2u) << "nobody starts a session's race again";
            Press({Down, A}); // he goes on watching
        }
        EXPECT_TRUE(IsSpectatePanelShown());
        UpdateRacePages();
        EXPECT_FALSE(race->Ends());
        ShowRaceExitScreen();
        session->here->state = PeerState::Lobby;
        UpdateRacePages();
        EXPECT_TRUE(race->Ends());
        EXPECT_FALSE(IsPageShown()) << "whatever he was asked";
    }
    LeaveSession();
}

TEST_P(RacePagesTest, ASessionThatEndsIsExplainedInTheMenusOnly)
{
    HostSession(Session::Kind::SplitScreen, 0);
    session->mustLeaveRace = true;
    UpdateSessionPages();
    EXPECT_TRUE(race->Ends()) << "the others go on to the next one";
    session->mustLeaveRace = false;
    race->afterRace = AfterRace::None;

    ShowPauseMenu(0);
    ShowRaceExitScreen();
    session->Leave();
    for (int step = 0; step < 2; ++step)
    {
        UpdateSessionPages();
        Press({});
        EXPECT_TRUE(race->Ends());
        EXPECT_FALSE(IsPageShown()) << "the picture turns black";
    }
    InitScreens(); // the menus
    ReturnToLobby();
    UpdateSessionPages();
    Press({});
    EXPECT_TRUE(CurrentScreen(PopupLayer));
    Press({A});
    EXPECT_FALSE(CurrentScreen(PopupLayer));
}

INSTANTIATE_TEST_SUITE_P(Hands, RacePagesTest, testing::Values(Hand::Keyboard, Hand::Pad, Hand::Both),
                         [](const auto& info) { return NameOf(info.param); });
