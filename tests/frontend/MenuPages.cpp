// Single pages, operated by a player who is signed in.

#include "core/Cheats.h"
#include "core/GameState.h"
#include "core/Random.h"
#include "core/SettingsLines.h"
#include "core/Strings.h"
#include "files/Mount.h"
#include "frontend/Extras.h"
#include "frontend/Frontend.h"
#include "frontend/FrontendTexts.h"
#include "frontend/Garage.h"
#include "frontend/MainMenu.h"
#include "frontend/Multiplayer.h"
#include "frontend/MusicMode.h"
#include "frontend/OptionPages.h"
#include "frontend/PreRace.h"
#include "frontend/RiderEditor.h"
#include "frontend/SessionOptionsPage.h"
#include "frontend/SignOn.h"
#include "frontend/SinglePlayer.h"
#include "frontend/TrackSelect.h"
#include "frontend/Videos.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/Settings.h"
#include "gamedata/UnlockableGoals.h"
#include "net/NetGame.h"
#include "race/Ghosts.h"
#include "race/lessons/Lessons.h"
#include "render/VideoPlayer.h"
#include "ui/TextPages.h"

#include "Hands.h"
#include "PageTest.h"
#include "TestFolder.h"
#include "gamedata/Recording.h"
#include "net/Party.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <utility>

class MenuPages : public PageTest
{
protected:
    MenuPages()
    {
        EnterLoadingState = [](const MainMode&) {};
    }
    ~MenuPages() override
    {
        EnterLoadingState = nullptr;
        frontendGameType = FrontendGameType::None;
        unlockableGoals.clear();
    }

    static const MenuScreen& Menu() { return dynamic_cast<const MenuScreen&>(*CurrentScreen(PageLayer)); }
    static const RiderData* StagedRider()
    {
        return dynamic_cast<const RiderStage&>(*CurrentScreen(PageLayer)).StagedRider().rider;
    }
};

/// Keeps profiles in an empty folder for as long as it exists.
class KeptProfiles
{
public:
    KeptProfiles()
    {
        MountChannels(folder);
        ExecuteConfigLine("load/do_load = true");
        ExecuteConfigLine("load/do_save = true");
    }
    ~KeptProfiles()
    {
        ExecuteConfigLine("load/do_load = false");
        ExecuteConfigLine("load/do_save = false");
        MountChannels(game);
        std::filesystem::remove_all(folder);
    }

private:
    const std::string game = Folders().base;
    const std::filesystem::path folder = MakeTestFolder();
};

TEST_F(MenuPages, StartOnAPadJoinsTheGame)
{
    Hands hands;
    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Pad, {Hands::Pause, Hands::Up, Hands::A});
    EXPECT_TRUE(GetPlayerProfile(1).signedIn) << "as a guest";
    GetPlayerProfile(1).Reset();
}

TEST_F(MenuPages, APadDeletesProfilesAsKeysDo)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann") && CreateProfile("Ben"));
    const std::vector<std::string> names = FindSavedProfiles().names;
    Hands hands;
    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Pad, {Hands::Pause, Hands::Extra, Hands::Right, Hands::A});
    EXPECT_FALSE(IsProfileSaved(names[0]));
    hands.Press(Hand::Pad, {Hands::A});
    EXPECT_EQ(GetPlayerProfile(1).record.name, names[1]) << "the next one";
    GetPlayerProfile(1).Reset();
}

TEST_F(MenuPages, TheRiderOfTheSelectedProfileStandsBesideIt)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann"));
    SignInPlayerProfiles({{0, "Ann"}}, SignInRule::OnePlayer, [](bool) {});
    const RiderData* const usual = player.ChoiceForClass(0).rider;
    const RiderData* const chosen = ChooseLastRider(player);
    AutoSaveSettingsAndProfiles();
    player.signedIn = false;
    Hands hands;
    hands.UnplugPad();
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {});
    EXPECT_EQ(StagedRider(), chosen);
    hands.Press(Hand::Keyboard, {Hands::Down});
    EXPECT_EQ(StagedRider(), usual) << "of a new player";
}

TEST_F(MenuPages, ALonePlayerTurnsRidersAndFeelsRumbleWithAnyPad)
{
    VirtualPad pad;
    Hands hands;
    pad.Move(SDL_CONTROLLER_AXIS_RIGHTX, 1);
    hands.Step();
    ViewerSpin spin;
    ApplyViewerStickInput(spin, 0, false);
    EXPECT_GT(spin.spinSpeed, 0);
    pad.Move(SDL_CONTROLLER_AXIS_RIGHTX, 0);

    ShowControlStyle(0);
    for (const int button : {SDL_CONTROLLER_BUTTON_DPAD_DOWN, SDL_CONTROLLER_BUTTON_DPAD_DOWN,
                             SDL_CONTROLLER_BUTTON_A, SDL_CONTROLLER_BUTTON_DPAD_RIGHT})
    {
        hands.Step(25);
        pad.Press(button);
        hands.Step();
        pad.Press(button, false);
    }
    EXPECT_GT(pad.motors.first, 0) << "as strong as he wants it";
    player.Reset();
}

TEST_F(MenuPages, OnlyFriendsOfAPlayerWithAProfileAreGuests)
{
    const KeptProfiles profiles;
    Hands hands;
    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::Up, Hands::A, Hands::A, Hands::A});
    const std::string name = LookupText(textNewProfileName);
    EXPECT_TRUE(IsProfileSaved(name)) << "there is no way up to the guest";

    QuitToSignOn(SignInRule::AnyNumber, [] {});
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_TRUE(GetPlayerProfile(1).signedIn) << "with the first player";
    EXPECT_EQ(player.record.name, name) << "who keeps his profile";

    QuitToSignOn(SignInRule::OnePlayer, [] {});
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    EXPECT_FALSE(GetPlayerProfile(1).signedIn) << "with somebody else's profile";

    hands.Press(Hand::Pad, {Hands::B});
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::A});
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    hands.Press(Hand::Keyboard, {Hands::B});
    hands.Press(Hand::Pad, {Hands::A});
    EXPECT_FALSE(GetPlayerProfile(1).signedIn) << "with the profile of the first player, who has left";
}

TEST_F(MenuPages, ALonePlayerIsNeverHeldUpByAnotherController)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann") && CreateProfile("Ben"));
    Hands hands;
    const std::string first = FindSavedProfiles().names[0];
    const PlayerProfile& withPad = GetPlayerProfile(1);
    player.signedIn = false;

    ShowFirstSignOn();
    hands.Press(Hand::Pad, {Hands::A});
    hands.UnplugPad();
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_TRUE(player.signedIn) << "without joining";
    EXPECT_EQ(player.record.name, first) << "which the pad no longer has";

    player.signedIn = false;
    hands.PlugPadIn();
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::A});
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    hands.UnplugPad();
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_FALSE(withPad.signedIn) << "he was ready, but has gone";

    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::Down});
    hands.PlugPadIn();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
    EXPECT_NE(player.record.name, first) << "the other one was chosen before the pad came";

    player.signedIn = false;
    hands.UnplugPad();
    ShowFirstSignOn();
    hands.Step();
    hands.PlugPadIn();
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    EXPECT_TRUE(withPad.signedIn) << "and leaves the keyboard";

    const std::string name = withPad.record.name;
    hands.Press(Hand::Keyboard, {Hands::Down});
    QuitToSignOn(SignInRule::AnyNumber, [] {});
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_TRUE(player.signedIn) << "back at the keyboard";
    EXPECT_EQ(player.record.name, name);
}

TEST_F(MenuPages, NoFriendStartsOnAProfileThatAnotherPlayerIsOn)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann") && CreateProfile("Ben"));
    VirtualPad third;
    Hands hands;
    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
    const std::string name = player.record.name;

    QuitToSignOn(SignInRule::AnyNumber, [] {});
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    for (const bool down : {true, false, true, false})
    {
        third.Press(SDL_CONTROLLER_BUTTON_A, down);
        hands.Step(25);
    }
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_TRUE(GetPlayerProfile(2).signedIn);
    EXPECT_EQ(player.record.name, name);
    for (const int friends : {1, 2})
        GetPlayerProfile(friends).Reset();
}

TEST_F(MenuPages, AProfileIsTakenOnlyOnce)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann") && CreateProfile("Ben"));
    Hands hands;
    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Pad, {Hands::A});
    hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
    hands.Press(Hand::Pad, {Hands::Down, Hands::A});
    EXPECT_TRUE(GetPlayerProfile(1).signedIn);
    EXPECT_STRNE(GetPlayerProfile(1).record.name, player.record.name);
    GetPlayerProfile(1).Reset();
}

TEST_F(MenuPages, FriendsFindTheirOwnProfilesWhenOnlyOneMayRide)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann") && CreateProfile("Ben"));
    Hands hands;
    for (const Hand hand : {Hand::Keyboard, Hand::Pad})
    {
        player.signedIn = false;
        ShowFirstSignOn();
        hands.Press(Hand::Pad, {Hands::A});
        hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
        hands.Press(Hand::Pad, {Hands::A});
        PlayerProfile& rider = GetPlayerProfile(hand == Hand::Pad ? 1 : 0);
        const std::string name = rider.record.name;
        EXPECT_FALSE(name.empty());

        QuitToSignOn(SignInRule::OnePlayer, [] {});
        hands.Press(hand, {Hands::A, Hands::A});
        EXPECT_TRUE(rider.signedIn);
        EXPECT_EQ(rider.record.name, name);
        GetPlayerProfile(1).Reset();
    }
}

/// Such as one whose profile is damaged, and must stay that way.
TEST_F(MenuPages, APlayerWithoutAProfileCanStayAsWell)
{
    const KeptProfiles profiles;
    Hands hands;
    EXPECT_TRUE(CreateProfile(LookupText(textGuest)));
    SignInPlayerProfiles({{0, ""}}, SignInRule::AsBefore, [](bool) {});
    QuitToSignOn(SignInRule::SeveralPlayers, [] {});
    hands.UnplugPad();
    hands.Press(Hand::Keyboard, {Hands::B});
    EXPECT_TRUE(player.signedIn) << "there is no other way to go";
    EXPECT_EQ(player.Folder(), "") << "one of the same name isn't his";
}

TEST_F(MenuPages, ABestLapIsAnnouncedAtTheNextStartWhenTheGameWasClosed)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann"));
    Hands hands;
    player.signedIn = false;
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
    EXPECT_FALSE(CurrentScreen(PopupLayer));
    player.record.bestTimes[0][2] = {.isNew = 1, .time = 5000};
    SignOutAllProfiles([] {});
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
    EXPECT_TRUE(CurrentScreen(PopupLayer));
}

TEST_F(MenuPages, ABestLapIsReadBeforeTheCommandLineLeadsOn)
{
    const uint32_t flags = GetGameStateFlags();
    SetGameStateFlags(InFrontend);
    startOrder.connect = "127.0.0.1";
    player.record.bestTimes[0][2] = {.isNew = 1, .time = 5000};
    ShowMainMenu();
    UpdateSessionPages();
    EXPECT_TRUE(CurrentScreen(PopupLayer));
    startOrder = {};
    SetGameStateFlags(flags);
}

TEST_F(MenuPages, TheScreenIsSharedAsSoonAsThereIsASecondController)
{
    ShowMultiplayerMenu();
    EXPECT_TRUE(Menu().items.back().disabled);
    const Hands hands;
    hands.Step();
    EXPECT_FALSE(Menu().items.back().disabled);
}

TEST_F(MenuPages, FriendsWhoseControllerIsGoneSignInAgain)
{
    const VirtualPad third;
    Hands hands;
    for (const int friends : {1, 2})
        GetPlayerProfile(friends).signedIn = true;
    ShowMultiplayerMenu();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::B});
    EXPECT_EQ(ActivePlayers().size(), 3u);
    hands.UnplugPad();
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_TRUE(ActivePlayers().empty()) << "until those who are there have joined";
    for (const int friends : {1, 2})
        GetPlayerProfile(friends).Reset();
}

TEST_F(MenuPages, WhoeverIsLeftOfTwoFriendsCanJoinAGame)
{
    Hands hands;
    GetPlayerProfile(1).signedIn = true;
    hands.UnplugPad();
    ShowMultiplayerMenu();
    hands.Press(Hand::Keyboard, {Hands::A, Hands::A});
    EXPECT_EQ(ActivePlayers().size(), 1u) << "the one who is still there";
    EXPECT_TRUE(dynamic_cast<const FirstMenu*>(CurrentScreen(PageLayer))) << "and may go on";
}

TEST_F(MenuPages, AFriendWhoseControllerWakesUpWaitsForTheFirstPlayer)
{
    Hands hands;
    GetPlayerProfile(1).signedIn = true;
    hands.UnplugPad();
    ShowMultiplayerMenu();
    hands.Press(Hand::Keyboard, {Hands::A});
    hands.PlugPadIn();
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    EXPECT_TRUE(ActivePlayers().empty()) << "until both are ready";
    hands.Press(Hand::Keyboard, {Hands::A});
    EXPECT_EQ(ActivePlayers().size(), 2u);

    hands.UnplugPad();
    QuitToSignOn(SignInRule::OnePlayer, [] {});
    hands.Press(Hand::Keyboard, {});
    hands.PlugPadIn();
    hands.Press(Hand::Pad, {Hands::A, Hands::A});
    EXPECT_EQ(ActivePlayers().size(), 1u) << "nobody waits where only one may ride";
    GetPlayerProfile(1).Reset();
}

TEST_F(MenuPages, KeysWorkWhenFriendsHaveLostAllTheirPads)
{
    auto third = std::make_unique<VirtualPad>();
    Hands hands;
    player.signedIn = false;
    for (const int friends : {1, 2})
        GetPlayerProfile(friends).signedIn = true;
    ShowMainMenu();
    hands.Press(Hand::Keyboard, {Hands::Down});
    EXPECT_EQ(Menu().selection, 0) << "which are not theirs";
    hands.UnplugPad();
    hands.Press(Hand::Keyboard, {Hands::Down});
    EXPECT_EQ(Menu().selection, 0) << "one can go on";
    third.reset();
    hands.Press(Hand::Keyboard, {Hands::Down});
    EXPECT_EQ(Menu().selection, 1);
    for (const int friends : {1, 2})
        GetPlayerProfile(friends).Reset();
}

TEST_F(MenuPages, LockedRewardsAreGrouped)
{
    using Goal = UnlockableGoalData;
    unlockableGoals = {{.reward = Goal::Video, .rewardParameter = 3, .requirement = Goal::RacePosition},
                       {.reward = Goal::Track, .rewardParameter = 5, .requirement = Goal::RacePosition},
                       {.reward = Goal::Difficulty, .rewardParameter = 4, .requirement = Goal::RacePosition},
                       {.reward = Goal::Video, .rewardParameter = 4, .requirement = Goal::RacePosition}};
    Unlock(player.record.unlockBits, firstVideoUnlockBit + 4);
    OpenUnlockablesList();
    std::vector<std::string> rows;
    for (const MenuItem& item : Menu().items)
        rows.push_back(item.disabled ? "-" : item.text);
    EXPECT_EQ(rows, (std::vector<std::string>{tracks[5].locationName.Text(), "-",
                                              unlockableGoals[0].DescribeShort(), "-",
                                              unlockableGoals[2].DescribeShort()}));
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonSelect});
    EXPECT_EQ(Menu().selection, 4) << "blank rows are stepped over, and nothing happens to the others";
}

TEST_F(MenuPages, LockedVideosSayHowToEarnThem)
{
    using Goal = UnlockableGoalData;
    unlockableGoals = {{.reward = Goal::Video, .rewardParameter = 3, .requirement = Goal::RacePosition},
                       {.reward = Goal::Difficulty, .rewardParameter = 4, .requirement = Goal::RacePosition},
                       {.reward = Goal::Video, .rewardParameter = 4, .requirement = Goal::RacePosition}};
    Unlock(player.record.unlockBits, firstVideoUnlockBit + 4);
    ShowVideos();
    ASSERT_EQ(Menu().items.size(), 3u) << "two videos and a blank row";
    EXPECT_TRUE(Menu().items[0].locked);
    EXPECT_FALSE(Menu().items[1].locked);
    Press({ButtonSelect});
    EXPECT_TRUE(CurrentScreen(PopupLayer)) << "the description";
    Press({ButtonSelect, ButtonDown, ButtonDown});
    EXPECT_EQ(Menu().selection, 1) << "the blank row is never reached";
}

TEST_F(MenuPages, LessonsLeadToTheTrackOnWhichTheyLie)
{
    LoadTutorials();
    ShowTutorials(player);
    Press({ButtonSelect});
    EXPECT_EQ(raceSetup.track, FindTrackByName(GetTutorial(0)->trackName));
}

TEST_F(MenuPages, PictureEffectsAreTriedOnThePageAndGoWithIt)
{
    PictureCheatChoice choice;
    ShowPictureCheats(choice);
    Press({ButtonSelect, ButtonRight});
    EXPECT_TRUE(renderCheats[Cheat::Toon]) << "while it is only looked at";
    Press({ButtonBack});
    EXPECT_FALSE(renderCheats[Cheat::Toon]);
    Press({ButtonSelect, ButtonRight, ButtonRight, ButtonSelect, ButtonDown, ButtonSelect, ButtonRight,
           ButtonSelect});
    EXPECT_TRUE(renderCheats[Cheat::Wireframe]);
    Press({ButtonBack});
    EXPECT_FALSE(renderCheats[Cheat::Wireframe]);
    EXPECT_EQ(choice.cheat, int(Cheat::Wireframe));
    EXPECT_EQ(choice.mirrorsTrack, 1);
    EXPECT_EQ(choice.reversesTrack, 0);
}

TEST_F(MenuPages, OnlyUnlockedTracksCanBeChosen)
{
    std::vector<int> taken;
    const auto choose = [&](int track, int championship, std::initializer_list<uint32_t> buttons)
    {
        ShowTrackSelect({.choice = {.track = track, .variation = 1}, .championship = championship},
                        [&](const TrackChoice& choice)
                        {
                            taken.push_back(choice.track);
                            taken.push_back(int(choice.weather));
                            taken.push_back(choice.variation);
                        });
        Press(buttons);
        return std::exchange(taken, {});
    };
    EXPECT_EQ(choose(2, 0, {ButtonSelect}), (std::vector{2, 0, 1}));
    EXPECT_EQ(choose(2, 0, {ButtonRight, ButtonRight, ButtonRight, ButtonSelect}), (std::vector{2, 2, 1}));
    EXPECT_EQ(choose(-1, 1, {ButtonRight, ButtonSelect}), (std::vector{28, 0, 1}));
    EXPECT_EQ(choose(28, 0, {ButtonSelect}), (std::vector{2, 0, 1})) << "the list lacks that track";
    EXPECT_EQ(choose(2, 0, {ButtonDown, ButtonSelect, ButtonUp, ButtonSelect}), (std::vector{2, 0, 0}))
        << "a locked one is only looked at, and the variation goes with it";
    EXPECT_EQ(choose(2, 0, {ButtonBack}), std::vector<int>());
}

TEST_F(MenuPages, EveryWayToHostBeginsWithTheClass)
{
    const std::string first = LookupText(raceClasses[0].name);
    ShowSessionList(); // of none
    Press({ButtonSelect});
    EXPECT_EQ(Menu().items.front().text, first);

    lanSearch.found = {{.host = "Ana"}};
    ShowSessionList();
    Press({ButtonDown, ButtonSelect});
    EXPECT_EQ(Menu().items.front().text, first);
    lanSearch.found.clear();

    ShowMultiplayerMenu();
    SetGameStateFlags(InFrontend);
    startOrder.host = true; // as on the command line
    UpdateSessionPages();
    SetGameStateFlags(0);
    EXPECT_EQ(Menu().items.front().text, first);
}

TEST_F(MenuPages, ANewGameIsTheOneThatWasChosen)
{
    sessionOptions = {};
    settings.presets[0] = MakeBuiltInPreset(3);
    ChooseClass(Session::Kind::SplitScreen, 1); // without Grand Prix bikes
    Press({ButtonSelect, ButtonSelect, ButtonSelect});
    ASSERT_TRUE(session);
    EXPECT_EQ(session->championship, 1);
    EXPECT_EQ(sessionOptions.scoring, uint8_t(Scoring::Tag));
    EXPECT_EQ(sessionOptions.CurrentRace().track, openTracks[1]);
    LeaveSession();
    settings.presets[0] = {};
}

TEST_F(MenuPages, AHostMayLeaveWhileMenusTurnBlackForTheRace)
{
    static int loads;
    loads = 0;
    EnterLoadingState = [](const MainMode&) { ++loads; };
    SetGameStateFlags(InFrontend);
    HostSession(Session::Kind::SplitScreen, 0);
    session->StartRace();
    session->Poll(PeerState::Lobby);
    UpdateSessionPages();
    session->Leave();
    Press({});
    EXPECT_EQ(loads, 1);
    InitScreens(); // the menus start over, as after a race
    ReturnToLobby();
    UpdateSessionPages();
    EXPECT_FALSE(session);
    EXPECT_FALSE(IsLobbyShown());
    Press({});
    EXPECT_TRUE(CurrentScreen(PopupLayer)) << "the guest learns why";
    Press({ButtonSelect});
    SetGameStateFlags(0);
}

TEST_F(MenuPages, ACallToARaceKeepsWhatWasEdited)
{
    SetGameStateFlags(InFrontend);
    for (const bool hostLeaves : {false, true})
    {
        const uint32_t before = player.record.career.rider.appearance.helmet;
        HostSession(Session::Kind::SplitScreen, 0);
        GoToScreen(std::make_shared<RiderEditor>(player, 0, false));
        Press({ButtonSelect, ButtonRight, ButtonSelect}); // the next helmet
        session->StartRace();
        session->Poll(PeerState::Lobby);
        UpdateSessionPages();
        if (hostLeaves)
            session->Leave();
        Press({});
        EXPECT_EQ(player.record.career.rider.appearance.helmet, before + 1);
        InitScreens();
    }
    LeaveSession();
    SetGameStateFlags(0);
}

TEST_F(MenuPages, TheEndOfASessionClosesWhatCoversItsPages)
{
    SetGameStateFlags(InFrontend);
    HostSession(Session::Kind::SplitScreen, 0);
    ShowMultiplayerMenu();
    const std::string first = Menu().title;
    ShowLobby();
    GoToScreen(std::make_shared<RiderEditor>(player, 0, false), [](int) {});
    Press({ButtonSelect, ButtonRight}); // the second helmet, over the page whose rider wears it
    ASSERT_NE(CurrentScreen(PopupLayer), nullptr);
    session->Leave();
    UpdateSessionPages();
    EXPECT_EQ(CurrentScreen(PopupLayer), nullptr);
    EXPECT_EQ(Menu().title, first);
    EXPECT_EQ(player.record.career.rider.appearance.helmet, 1u) << "what was edited is kept";
    Press({});
    EXPECT_NE(CurrentScreen(PopupLayer), nullptr) << "the news";
    Press({ButtonSelect});
    EXPECT_EQ(CurrentScreen(PopupLayer), nullptr);
    SetGameStateFlags(0);
}

TEST_F(MenuPages, TheQuestionToJoinARaceClosesWhenTheHostLeaves)
{
    SetGameStateFlags(InFrontend);
    HostSession(Session::Kind::SplitScreen, 0);
    session->call = Session::Call::Ask;
    UpdateSessionPages();
    EXPECT_TRUE(CurrentScreen(PopupLayer));
    session->Leave();
    UpdateSessionPages();
    EXPECT_FALSE(CurrentScreen(PopupLayer));
    Press({ButtonSelect}); // he has read why
    SetGameStateFlags(0);
}

TEST_F(MenuPages, GuestsComeToARaceWhenTheyWantTo)
{
    SetGameStateFlags(InFrontend);
    for (const bool isInLobby : {false, true})
    {
        Party party(1);
        party.Join(1);
        party.Run(60);
        session = &party[1];
        session->Say("Not yet");
        const auto call = [&]
        {
            party.Call();
            party.Run(300);
            UpdateSessionPages();
        };
        const auto comesAfter = [](uint32_t button)
        {
            Press({button});
            UpdateSessionPages();
            return CurrentScreen(BlackLayer) != nullptr;
        };
        call();
        EXPECT_FALSE(comesAfter(ButtonBack));
        isInLobby ? ShowLobby() : call();
        EXPECT_TRUE(comesAfter(ButtonSelect)) << "he changes his mind, or comes to the next one";
        EXPECT_EQ(session->linesRead, session->lineCount) << "nothing is said again in the race";
        menuMode.load();
        EXPECT_TRUE(IsLobbyShown()) << "after the race";
        CloseVideo();
        InitScreens();
        session = nullptr;
    }
    SetGameStateFlags(0);
}

TEST_F(MenuPages, AHostMakesACommentatorAndSendsPlayersAway)
{
    Party party(2);
    party.Join(1);
    party.Join(2, 2);
    party.Run(60);
    SetGameStateFlags(InFrontend);
    session = &party[0];
    ShowSessionPlayers();
    Press({ButtonDown, ButtonDown, ButtonSelect, ButtonDown, ButtonSelect});
    EXPECT_EQ(session->selectedPeer, party[1].here->id);
    Press({ButtonSelect, ButtonDown, ButtonSelect});
    EXPECT_EQ(session->selectedPeer, 0) << "he is back on his bike";

    Press({ButtonUp, ButtonSelect, ButtonSelect, ButtonSelect}); // the second player of a machine
    party.Run(60);
    session = &party[2];
    const std::string reason = LookupText(session->failure);
    UpdateSessionPages();
    Press({});
    const std::vector<uint32_t> news = DrawPages();
    Press({ButtonSelect});
    ShowAlert(reason);
    Press({});
    EXPECT_EQ(DrawPages(), news) << "they learn why";
    SetGameStateFlags(0);
}

TEST_F(MenuPages, WhatIsSaidInTheLobbyReachesTheOthers)
{
    Party party(1);
    party.Join(1);
    party.Run(60);
    session = &party[1];
    ShowLobby();
    Press({ButtonCopy});
    chatLine = "Hello";
    lastUsedDevice = platform::DeviceKind::Pad;
    Press({ButtonSelect});
    lastUsedDevice = platform::DeviceKind::Keyboard;
    party.Run(60);
    ASSERT_FALSE(party[0].lines.empty());
    EXPECT_EQ(party[0].lines.back().text, "Hello");
    session = nullptr;
}

TEST_F(MenuPages, TheLobbySaysWhoLeadsAndWhoRides)
{
    Party party(1);
    party.Join(1);
    party.Run(60);
    session = &party[0];
    NetPeer& guest = *session->peers[1];
    ShowLobby();
    Press({});
    guest.state = PeerState::Rides;
    const std::vector<uint32_t> before = DrawPages();
    guest.state = PeerState::BeforeStart;
    EXPECT_EQ(DrawPages(), before) << "the grid is part of the race";

    const auto firstLineChangedBy = [&](uint32_t pointsOfHost, uint32_t pointsOfGuest)
    {
        session->here->players[0].points = pointsOfHost;
        guest.players[0].points = pointsOfGuest;
        return (std::ranges::mismatch(before, DrawPages()).in1 - before.begin()) / Size;
    };
    EXPECT_NEAR(firstLineChangedBy(0, 5), firstLineChangedBy(5, 5), 1) << "the guest is now at the top";
    session = nullptr;
}

TEST_F(MenuPages, NewGuestsReadOnlyTheHostsRules)
{
    Party party(1);
    party.Join(1);
    session = &party[1];
    while (!session->here->IsThere())
        party.Run(1);
    ShowLobby();
    const auto showsRules = [&]
    {
        Press({});
        Draw([] { DrawScreens(); });
        return std::ranges::any_of(Pixels(Size * 2 / 3, Size / 3, Size, Size * 2 / 3),
                                   [](uint32_t pixel) { return pixel & 0x808080; });
    };
    EXPECT_FALSE(showsRules());
    party.Run(60);
    EXPECT_TRUE(showsRules());
    ShowLobbyOptions();
    EXPECT_EQ(Menu().items.front().text, LookupText(textLobbyRider)) << "the host chooses players and tracks";
    session = nullptr;
}

TEST_F(MenuPages, GuestsWhoLeaveALobbyComeBackToWhereTheyFoundIt)
{
    Party party(1);
    party.Join(1);
    lanSearch.found = {{.host = "Ana"}};
    for (const auto show : {+[] { ShowMultiplayerMenu(); }, &ShowSessionList})
    {
        show();
        const std::string before = Menu().title;
        session = &party[1];
        ChooseRiders(0, [] { ShowLobby(); });
        Press({ButtonSelect, ButtonBack, ButtonBack});
        EXPECT_TRUE(session && IsLobbyShown()) << "he has changed his mind";
        Press({ButtonBack, ButtonSelect});
        EXPECT_FALSE(session);
        EXPECT_EQ(Menu().title, before);
    }
    lanSearch.found.clear();
}

TEST_F(MenuPages, OfASessionShowItsOwnBike)
{
    HostSession(Session::Kind::SplitScreen, 1);
    EXPECT_NE(player.record.quickRace.championship, 1u);
    EXPECT_EQ(MenuWithRider("", {}).StagedRider().bikeModel, player.ChoiceForClass(1).bikeModel);
    session->localPlayers[0].name = "?";
    UpdateNetwork(PeerState::Lobby);
    EXPECT_EQ(session->localPlayers[0].name, player.record.name) << "choices count until the race begins";
    LeaveSession();
}

TEST_F(MenuPages, TheMusicShowIsNoPlaceForASession)
{
    SetGameStateFlags(InFrontend);
    for (const bool isShared : {false, true})
    {
        if (isShared)
            HostSession(Session::Kind::SplitScreen, 0);
        ShowSoundOptions();
        EXPECT_EQ(Menu().extra.empty(), isShared);
    }
    LeaveSession();
    SetGameStateFlags(0);
}

TEST_F(MenuPages, TheMusicShowCanBeLeftWithoutAFriendsPad)
{
    static MainMode mode;
    EnterLoadingState = [](const MainMode& next) { mode = next; };
    Hands hands;
    GetPlayerProfile(1).signedIn = true;
    AskForMusicMode();
    hands.Press(Hand::Keyboard, {Hands::A});
    mode.load();
    const auto watch = [show = mode.update](int steps)
    {
        for (; steps > 0 && mode.update == show; --steps)
        {
            Hands::Poll();
            show();
        }
    };
    for (const char* const loss : {"once", "and again"})
    {
        SCOPED_TRACE(loss);
        hands.PlugPadIn();
        watch(1);
        hands.UnplugPad();
        watch(25);
        EXPECT_TRUE(CurrentScreen(PopupLayer));
        const uint64_t before = globalRandomState;
        hands.Send(Hand::Keyboard, Hands::A, true);
        watch(1);
        EXPECT_EQ(globalRandomState, before) << "the show has not seen the answer";
        hands.Send(Hand::Keyboard, Hands::A, false);
        watch(25);
        EXPECT_FALSE(CurrentScreen(PopupLayer));
    }
    hands.Send(Hand::Keyboard, Hands::B, true);
    watch(1);
    EXPECT_EQ(mode.update, frontendMode.update);
    GetPlayerProfile(1).Reset();
}

TEST_F(MenuPages, APresetOfASingleRaceKeepsItsWeather)
{
    sessionOptions = MakeBuiltInPreset(0);
    sessionOptions.SetCurrentRace({.track = 2, .weather = Weather::Rainy});
    settings.presets[0] = std::exchange(sessionOptions, {});
    ShowSessionOptions(0, [] {});
    Press({ButtonSelect, ButtonSelect});
    EXPECT_EQ(sessionOptions.trackOrder, SessionOptions::SingleRace);
    EXPECT_EQ(sessionOptions.CurrentRace().weather, Weather::Rainy);

    settings.presets[0] = MakeBuiltInPreset(3);
    Press({ButtonSelect, ButtonSelect});
    EXPECT_GT(sessionOptions.raceCount, 0) << "of a series";
    settings.presets[0] = {};
}

TEST_F(MenuPages, QualifyingIsNotRepeatedForAHostWhoOnlyLooksAtOtherGrids)
{
    sessionOptions = {.grid = SessionOptions::Qualified}; // its race comes next
    ShowSessionOptions(0, [] {});
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_EQ(sessionOptions.grid, SessionOptions::RandomGrid);
    Press({ButtonSelect, ButtonLeft, ButtonSelect});
    EXPECT_EQ(sessionOptions.grid, SessionOptions::Qualified);
    EXPECT_FALSE(sessionOptions.qualifyingLeg);

    sessionOptions = {};
    ShowSessionOptions(0, [] {});
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_TRUE(sessionOptions.qualifyingLeg) << "a new one";

    sessionOptions = {.grid = SessionOptions::Qualified, .scoring = uint8_t(Scoring::Qualify)};
    ShowSessionOptions(0, [] {});
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_EQ(sessionOptions.qualifyingMinutes, SessionOptions().qualifyingMinutes + 1);
    Press({ButtonUp, ButtonSelect, ButtonLeft, ButtonSelect});
    EXPECT_TRUE(sessionOptions.qualifyingLeg) << "races have a grid again";
}

TEST_F(MenuPages, TheBestComputerRidersAreLockedWhileTheyCanBeEarned)
{
    sessionOptions = {};
    for (const bool isGoal : {false, true})
    {
        unlockableGoals.assign(isGoal, {.reward = UnlockableGoalData::Difficulty, .rewardParameter = 4});
        ShowSessionOptions(0, [] {});
        const auto riders = std::ranges::find_if(
            Menu().items, [](const MenuItem& item)
            { return item.value && item.value->label == LookupText(textComputerRiders); });
        ASSERT_NE(riders, Menu().items.end());
        EXPECT_NE(dynamic_cast<EnumValue&>(*riders->value).choices.back().enabled, isGoal);
    }
}

TEST_F(MenuPages, SetUpsAreKeptInSlots)
{
    ShowBikeSetup();
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonBack});
    EXPECT_FALSE(player.IsSetupChanged()) << "only tried";
    Press({ButtonUp, ButtonUp, ButtonUp, ButtonUp});

    Press({ButtonDown, ButtonSelect, ButtonRight, ButtonSelect}); // medium front tyres
    EXPECT_EQ(player.setup.frontTyre, 1);
    EXPECT_TRUE(player.IsSetupChanged());

    // The gearbox is the bike's until the player switches it on.
    Press({ButtonDown, ButtonDown, ButtonSelect, ButtonBack});
    EXPECT_LT(player.setup.gearRatios[1], 0);
    EXPECT_LT(player.setup.gearRatioMultiplier, 0);
    Press({ButtonSelect, ButtonSelect, ButtonRight, ButtonSelect, ButtonBack});
    EXPECT_FLOAT_EQ(player.setup.gearRatios[1], 1.8f);
    EXPECT_FLOAT_EQ(player.setup.gearRatioMultiplier, 25);

    // Saved as a new one, under the name that is proposed
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonDown, ButtonSelect,
           ButtonSelect});
    EXPECT_EQ(player.setupSlot, 1);
    EXPECT_FALSE(player.IsSetupChanged());
    EXPECT_TRUE(player.record.setups[1].inUse);

    // The standard one comes back.
    Press({ButtonUp, ButtonUp, ButtonUp, ButtonUp, ButtonUp, ButtonUp, ButtonUp, ButtonSelect, ButtonUp,
           ButtonSelect});
    EXPECT_EQ(player.setupSlot, 0);
    EXPECT_EQ(player.setup.frontTyre, 0);

    // What replaces it has a name. Players are asked first.
    Press({ButtonDown, ButtonSelect, ButtonRight, ButtonSelect, ButtonDown, ButtonDown, ButtonDown,
           ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonSelect, ButtonSelect});
    EXPECT_TRUE(player.IsSetupChanged()) << "not before it has a name";
    Press({ButtonSelect});
    EXPECT_FALSE(player.IsSetupChanged());
    EXPECT_STRNE(player.record.setups[0].name, "");
}

TEST_F(MenuPages, RowsChangeWhatTheySay)
{
    ShowBikeSetup();
    for (int BikeSetup::*const part :
         {&BikeSetup::frontTyre, &BikeSetup::rearTyre, &BikeSetup::frontSuspension,
          &BikeSetup::rearSuspension, &BikeSetup::rakeTrail})
    {
        const int before = player.setup.*part;
        Press({ButtonDown, ButtonSelect, ButtonRight, ButtonSelect});
        EXPECT_EQ(player.setup.*part, before + 1);
        if (part == &BikeSetup::rearTyre)
            Press({ButtonDown}); // the gearbox has a page of its own
    }

    const auto expectVolumes = [](uint32_t where, std::initializer_list<int32_t*> volumes)
    {
        SetGameStateFlags(where);
        ShowSoundOptions();
        for (int32_t* const volume : volumes)
        {
            const int before = *volume;
            Press({ButtonSelect, ButtonRight, ButtonSelect, ButtonDown});
            EXPECT_EQ(std::exchange(*volume, before), before + 1);
        }
        SetGameStateFlags(0);
    };
    expectVolumes(InFrontend, {&settings.effectsVolume, &settings.musicVolume, &settings.raceMusicVolume,
                               &settings.speechVolume});
    expectVolumes(InRace, {&settings.effectsVolume, &settings.raceMusicVolume});

    ShowPreRaceOptions(player, player.record.quickRace, {PreRaceRow::EditRider, PreRaceRow::PlayerOptions});
    Press({ButtonSelect});
    EXPECT_EQ(Menu().title, LookupText(textPlayerOptionsTitle)) << "a rider of the game can't be edited";
}

TEST_F(MenuPages, ControlsAreResetAfterAQuestion)
{
    player.record.rumble = 3;
    ShowControlStyle(0);
    Press({ButtonExtra, ButtonBack});
    EXPECT_EQ(player.record.rumble, 3);
    Press({ButtonExtra, ButtonSelect});
    EXPECT_NE(player.record.rumble, 3);
}

TEST_F(MenuPages, AQuickRaceIsKeptAsItWasChosen)
{
    ShowSinglePlayerMenu();
    Press({ButtonSelect, ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_EQ(player.record.quickRace.GetWeather(), Weather::Cloudy);
    Press({ButtonUp, ButtonSelect, ButtonRight, ButtonSelect}); // the next class
    EXPECT_EQ(player.record.quickRace.Track(), openTracks[1]) << "has a track of its own";
    const RiderData* const before = player.ChoiceForClass(1).rider;
    Press({ButtonDown, ButtonDown, ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_NE(player.ChoiceForClass(1).rider, before);
}

TEST_F(MenuPages, EachFriendHasOptionsOfHisOwn)
{
    PlayerProfile& third = GetPlayerProfile(2);
    third.signedIn = true;
    const RiderData* const rider = ChooseLastRider(third);
    Step(0);
    SetGameStateFlags(InFrontend);
    ShowMainMenu();
    Press({ButtonDown, ButtonDown, ButtonSelect});
    menuMode.load(); // as after a race
    Press({ButtonSelect, ButtonDown, ButtonSelect});
    EXPECT_EQ(StagedRider(), rider);
    Press({ButtonDown, ButtonDown, ButtonSelect, ButtonLeft, ButtonSelect}); // which names he sees
    EXPECT_NE(third.record.nameDisplay, player.record.nameDisplay);

    ShowMainMenu();
    Press({ButtonSelect});
    EXPECT_TRUE(ActivePlayers().empty()) << "until it is clear who rides alone";
    CloseVideo();
    SetGameStateFlags(0);
    third.Reset();
}

TEST_F(MenuPages, AGearboxIsKeptWhenARaceTakesThePage)
{
    ShowBikeSetup();
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonSelect, ButtonRight, ButtonSelect});
    CloseLayer(PageLayer, true);
    player.LoadKeptSetup(); // on another evening
    EXPECT_FLOAT_EQ(player.setup.gearRatios[1], 1.8f);
}

TEST_F(MenuPages, AProfileBeginsAsACopyOfTheChosenOne)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann") && CreateProfile("Ben"));
    const std::string first = FindSavedProfiles().names[0];
    SignInPlayerProfiles({{0, first}}, SignInRule::OnePlayer, [](bool) {});
    player.record.rumble = 3;
    AutoSaveSettingsAndProfiles();
    player.signedIn = false;
    Hands hands;
    hands.UnplugPad();
    ShowFirstSignOn();
    hands.Press(Hand::Keyboard, {Hands::Down, Hands::Down, Hands::Down, Hands::A, Hands::A, Hands::Down,
                                 Hands::A, Hands::A, Hands::A});
    EXPECT_TRUE(player.signedIn);
    EXPECT_NE(std::string(player.record.name), first);
    EXPECT_EQ(player.record.rumble, 3);
}

TEST_F(MenuPages, AProfileInUseIsNotDeleted)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann"));
    Hands hands;
    SignInPlayerProfiles({{0, "Ann"}}, SignInRule::OnePlayer, [](bool) {});
    QuitToSignOn(SignInRule::AnyNumber, [] {});
    hands.Press(Hand::Keyboard, {Hands::A, Hands::Extra, Hands::Right, Hands::A});
    EXPECT_TRUE(IsProfileSaved("Ann"));
}

TEST_F(MenuPages, ASessionGoesOnToItsNextTrack)
{
    sessionOptions = {};
    HostSession(Session::Kind::SplitScreen, 0);
    sessionOptions.raceCount = 3;
    ReturnToLobby();
    EXPECT_EQ(sessionOptions.raceNumber, 1);
    LeaveSession();
    sessionOptions.trackOrder = SessionOptions::SingleRace;
    sessionOptions.grid = SessionOptions::Qualified;
    PrepareSessionRaces(0);
    EXPECT_EQ(sessionOptions.trackOrder, SessionOptions::SingleRace);
    EXPECT_TRUE(sessionOptions.qualifyingLeg) << "it comes before its race";
    sessionOptions = {};
}

TEST_F(MenuPages, OwnRulesBecomeAPreset)
{
    sessionOptions = {};
    ShowCustomRules(1);
    Press({ButtonDown, ButtonSelect, ButtonLeft, ButtonSelect, ButtonBack, ButtonSelect, ButtonSelect});
    EXPECT_TRUE(settings.presets[builtInPresetCount].isPreset);
    EXPECT_EQ(settings.presets[builtInPresetCount].weather, uint8_t(Weather::Real)) << "in every class";
    ShowCustomRules(0);
    Press({ButtonBack, ButtonSelect, ButtonBack});
    EXPECT_FALSE(CurrentScreen(PopupLayer)) << "it is not replaced";
    settings.presets[builtInPresetCount] = {};
    chosenSessionPreset = 0;
}

TEST_F(MenuPages, WhatWasChangedIsSavedOnTheNextPage)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann"));
    SignInPlayerProfiles({{0, "Ann"}}, SignInRule::OnePlayer, [](bool) {});
    player.record.rumble = 3;
    ShowMainMenu();
    Press({});
    ProfileRecord saved;
    EXPECT_TRUE(ReadProfile("Ann", saved));
    EXPECT_EQ(saved.rumble, 3);
}

TEST_F(MenuPages, AFoundGameIsJoinedInItsClass)
{
    lanSearch.found = {{.host = "Ana", .championship = 1}};
    ShowSessionList();
    Press({ButtonSelect, ButtonSelect});
    ASSERT_TRUE(session);
    EXPECT_EQ(session->championship, 1);
    Press({ButtonBack});
    EXPECT_FALSE(session) << "nobody has to wait for an answer";
    EXPECT_FALSE(IsLobbyShown());
    lanSearch.found.clear();
}

TEST_F(MenuPages, OwnMusicIsTheOneThatWasChosen)
{
    const KeptProfiles profiles;
    const std::filesystem::path folder = Folders().soundtracks;
    std::filesystem::create_directories(folder / "Mine");
    std::ofstream(folder / "Mine/a.ogg") << "a";
    SetGameStateFlags(InFrontend);
    ShowSoundOptions();
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonDown, ButtonSelect});
    EXPECT_STREQ(settings.soundtrack, "Mine");
    settings.musicMode = SettingsRecord::GameMusic;
    SetGameStateFlags(0);
}

TEST_F(MenuPages, TheCheapestBikeOfAClass)
{
    EXPECT_EQ(CheapestBikePriceOfClass(7), 1'000'000'000) << "nobody can afford what isn't there";
    EXPECT_LT(CheapestBikePriceOfClass(1), 1'000'000'000);
}

TEST_F(MenuPages, AHostWhoOnlyLooksAtTheGameTypeKeepsTheNextRace)
{
    sessionOptions = MakeBuiltInPreset(3);
    sessionOptions.SetCurrentRace({.track = 2, .reversed = true}); // which is never drawn
    HostSession(Session::Kind::SplitScreen, 0);
    ShowLobbyOptions();
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonBack});
    EXPECT_TRUE(sessionOptions.CurrentRace().reversed);
    Press({ButtonSelect, ButtonDown, ButtonSelect, ButtonLeft, ButtonSelect, ButtonBack});
    EXPECT_FALSE(sessionOptions.CurrentRace().reversed) << "another order, so other races";
    LeaveSession();
}

TEST_F(MenuPages, AHostChoosesTheWeatherAndResetsTheScores)
{
    sessionOptions = {};
    HostSession(Session::Kind::SplitScreen, 0);
    ShowLobbyOptions();
    Press({ButtonSelect, ButtonRight, ButtonSelect});
    EXPECT_EQ(sessionOptions.CurrentRace().weather, Weather::Cloudy);
    session->here->players[0].points = 5;
    Press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonSelect, ButtonSelect});
    EXPECT_EQ(session->here->players[0].points, 0u);
    LeaveSession();
}

TEST_F(MenuPages, ReplaysAreWatchedAndDeletedPageByPage)
{
    const KeptProfiles profiles;
    for (int i = 0; i < 10; ++i)
        std::filesystem::create_directories(Folders().save + "Replay " + std::to_string(i));
    ShowReplays();
    const auto press = [](std::initializer_list<uint32_t> buttons)
    {
        Press(buttons);
        Step(0, 100); // the disk is read
    };
    press({});
    press({ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonDown, ButtonDown});
    ASSERT_EQ(Menu().items.size(), 2u);
    EXPECT_EQ(Menu().items[0].text, "8");
    press({ButtonSelect, ButtonSelect});
    EXPECT_FALSE(CurrentScreen(BlackLayer)) << "there is nothing to watch";
    press({ButtonExtra, ButtonRight, ButtonSelect});
    press({ButtonExtra, ButtonRight, ButtonSelect});
    EXPECT_EQ(Menu().items.size(), 8u) << "the page before";
}

TEST_F(MenuPages, TheBestLapsOfATrackEndWithThePlayersOwn)
{
    auto& laps = settings.bestLaps[size_t(openTracks[0])];
    const auto before = laps;
    laps.fill({.name = "Ann", .time = 5000});
    ShowSinglePlayerMenu();
    Press({ButtonDown, ButtonSelect});
    const std::vector<uint32_t> usual = DrawPages();
    size_t shown = 0, last = 0;
    for (size_t place = 0; place < laps.size(); ++place)
    {
        const BestLap lap = std::exchange(laps[place], {.name = "Ben", .time = 8888});
        if (DrawPages() != usual)
        {
            ++shown;
            last = place;
        }
        laps[place] = lap;
    }
    EXPECT_EQ(last + 1, shown) << "no place is left out";
    CopyText(laps.back().name, player.record.name);
    EXPECT_NE(DrawPages(), usual) << "his own, however slow";
    laps = before;
}

TEST_F(MenuPages, ATimeTrialIsRiddenAgainstTheOwnBestLap)
{
    const KeptProfiles profiles;
    EXPECT_TRUE(CreateProfile("Ann"));
    SignInPlayerProfiles({{0, "Ann"}}, SignInRule::OnePlayer, [](bool) {});
    SetUpTimeTrial(player);
    const Recording lap(ghostStreamSize);
    EXPECT_TRUE(
        SaveGhostSlot(player.Folder(), raceSetup.track, lap.stream, PackBikeGameData(bikeGameData[0])));
    ShowSinglePlayerMenu();
    Press({ButtonDown, ButtonSelect, ButtonExtra, ButtonDown, ButtonSelect, ButtonLeft, ButtonSelect});
    EXPECT_EQ(player.record.timeTrialOption, ProfileRecord::NoGhost);
    Press({ButtonDown, ButtonSelect, ButtonSelect, ButtonBack, ButtonSelect}); // he changes his mind
    EXPECT_EQ(loadedGhost.lapTime, lap.stream.lapTime);
}
