// The real game: through its menus at random, with the keyboard, with a pad and with two players at odds, and from the
// title to a race and back.

#include "Hands.h"

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/StartUp.h"
#include "core/GameState.h"
#include "files/Channels.h"
#include "frontend/MainMenu.h"
#include "frontend/Multiplayer.h"
#include "frontend/OptionPages.h"
#include "frontend/SinglePlayer.h"
#include "gamedata/GhostFiles.h"
#include "gamedata/Profiles.h"
#include "gamedata/RaceSettings.h"
#include "gamedata/RaceSetup.h"
#include "gamedata/ReplayFiles.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "net/NetGame.h"
#include "platform/Clock.h"
#include "platform/Window.h"
#include "race/Ghosts.h"
#include "race/Race.h"
#include "render/Device.h"
#include "ui/MenuScreen.h"

#include "VirtualPad.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <iostream>
#include <optional>
#include <random>
#include <set>
#include <utility>

namespace fs = std::filesystem;

[[noreturn]] static void GiveUp(const std::string& why)
{
    std::cerr << why << "\n";
    std::_Exit(1);
}

static int64_t now = 0;
static bool wantsToQuit = false;

static int drawEvery = 20; ///< steps; cards and fades wait for pictures

static void Step(int count = 1)
{
    static int steps = 0;
    for (; count > 0; --count)
    {
        for (platform::Event event; platform::PollEvent(event);)
            if (event.kind == platform::Event::Kind::Close)
                wantsToQuit = true;
            else
                HandleInputEvent(event);
        now += platform::TicksPerSecond / 60;
        if (GetGameStateFlags() & InLoading) // restarts the schedule by the machine's clock, not ours
            RestartFrameSchedule(now - platform::TicksPerSecond / 60);
        RunDueSteps(now);
        if (++steps % drawEvery == 0)
            BeginRenderFrame(true);
    }
}

static void Press(SDL_Scancode key, int rest = 25)
{
    for (const bool down : {true, false})
    {
        Hands::SendKey(key, down);
        Step();
    }
    Step(rest);
}

/// A copy that a player has just unpacked: without profiles.
static void Start(std::initializer_list<const char*> words)
{
    const fs::path game = fs::absolute(std::getenv("BUILD_DIR")) / "game";
    const fs::path folder = fs::temp_directory_path() / ("tarvex-menus-" + std::to_string(getpid()));
    fs::remove_all(folder);
    fs::create_directories(folder / "pcdata");
    for (const fs::directory_entry& data : fs::directory_iterator(game / "pcdata"))
        if (data.path().filename() != "videos") // the one behind the menus takes more time than all the rest
            fs::create_symlink(data.path(), folder / "pcdata" / data.path().filename());
    fs::copy(game / "tarvex_pc.cfg", folder);
    static std::vector<std::string> texts(words.begin(), words.end());
    // Neither other people's games nor other tests that are running are found on the network.
    const int number = int(getpid());
    texts.insert(texts.end(), {"vmode/windowed=true", "vmode/width=160", "vmode/height=120",
                               "net/address=127." + std::to_string(1 + number / 250 % 250) + "." +
                                   std::to_string(number % 250) + ".1"});
    std::vector<char*> arguments;
    for (std::string& text : texts)
        arguments.push_back(text.data());
    SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1"); // no window has the focus
    ParseCommandLine(arguments);
    InitGame(folder.string());
    now = platform::Ticks();
    RestartFrameSchedule(now);
    std::atexit(
        [] { fs::remove_all(fs::temp_directory_path() / ("tarvex-menus-" + std::to_string(getpid()))); });
}

static const Page* CurrentPage()
{
    return dynamic_cast<const Page*>(CurrentScreen(PageLayer));
}

static bool IsOn(TextId title)
{
    return CurrentPage() && !CurrentScreen(PopupLayer) && CurrentPage()->title == LookupText(title);
}

/// Where all ways begin: the main menu, or the question of who plays.
static bool IsHome()
{
    const Page* const page = CurrentPage();
    constexpr TextId textChooseProfile = 892;
    return page && !CurrentScreen(PopupLayer) && GetGameStateFlags() & InFrontend &&
           ((dynamic_cast<const FirstMenu*>(page) && page->title.empty()) ||
            page->title == LookupText(textChooseProfile));
}

/// All players press the same.
static void PressTogether(Hands::Button button, Hands* hands)
{
    for (const bool down : {true, false})
    {
        Hands::SendKey(button == Hands::A ? SDL_SCANCODE_RETURN : SDL_SCANCODE_ESCAPE, down);
        if (hands)
            hands->Send(Hand::Pad, button, down);
        Step();
    }
    Step(50);
}

/// Back leads home, when all players agree. Some pages ask whether that is meant; messages and the publisher's pages
/// want to be read.
static void GoHome(Hands* hands = nullptr)
{
    for (int presses = 0; presses < 60; ++presses)
    {
        Step(20); // pages hear nobody while they fade in
        if (IsHome())
            return;
        if (TextEntryTyping)
            SDL_Delay(250); // what is typed in the first moment doesn't count
        const bool wasAsked = CurrentScreen(PopupLayer);
        if (wasAsked && presses > 5)
            SDL_Delay(100); // the search for games takes its time, however fast the steps are
        PressTogether(presses % 7 == 6 ? Hands::A : Hands::B, hands);
        if (!wasAsked && CurrentScreen(PopupLayer))
            PressTogether(Hands::A, hands);
    }
    GiveUp("There is no way back from \"" + (CurrentPage() ? CurrentPage()->title : "nowhere") + "\"");
}

/// Saves, forgets and loads everything; nothing may be different.
static void CheckThatNothingIsLost()
{
    AutoSaveSettingsAndProfiles();
    for (const PlayerProfile* const player : ActivePlayers())
        if (!player->Folder().empty())
        {
            const auto before = std::make_unique<ProfileRecord>(player->record);
            const PackedBikeSetup setup = PackBikeSetup(player->setup);
            SignInPlayerProfiles({{player->pad, before->name}}, SignInRule::AnyNumber, [](bool) {});
            if (std::memcmp(before.get(), &player->record, sizeof *before) != 0)
                GiveUp("A profile is not what it was");
            const PackedBikeSetup again = PackBikeSetup(player->setup);
            if (std::memcmp(&setup, &again, sizeof setup) != 0)
                GiveUp("A bike is not set up as it was left");
        }
}

/// Two players press different things at the same moment.
static void PressAtRandom(Hand hand, Hands* hands, std::mt19937& random)
{
    constexpr SDL_Scancode keys[] = {
        SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN,
        SDL_SCANCODE_DOWN,   SDL_SCANCODE_DOWN,   SDL_SCANCODE_DOWN,   SDL_SCANCODE_DOWN,
        SDL_SCANCODE_UP,     SDL_SCANCODE_UP,     SDL_SCANCODE_LEFT,   SDL_SCANCODE_RIGHT,
        SDL_SCANCODE_ESCAPE, SDL_SCANCODE_TAB,    SDL_SCANCODE_C,      SDL_SCANCODE_DELETE};
    constexpr Hands::Button buttons[] = {Hands::A,    Hands::A,  Hands::A,    Hands::A,     Hands::Down,
                                         Hands::Down, Hands::Up, Hands::Left, Hands::Right, Hands::B};
    const SDL_Scancode key = keys[random() % std::size(keys)];
    const Hands::Button button = buttons[random() % std::size(buttons)];
    for (const bool down : {true, false})
    {
        if (hand != Hand::Pad)
            Hands::SendKey(key, down);
        if (hand != Hand::Keyboard)
            hands->Send(Hand::Pad, button, down);
        Step();
    }
    Step(int(random() % 25));
}

/// Two friends play with pads, which are both gone at once: then the keyboard leads home, wherever they are.
static void LosePadsAnywhere(std::mt19937& random)
{
    constexpr SDL_GameControllerButton buttons[] = {
        SDL_CONTROLLER_BUTTON_A,         SDL_CONTROLLER_BUTTON_A,         SDL_CONTROLLER_BUTTON_A,
        SDL_CONTROLLER_BUTTON_DPAD_DOWN, SDL_CONTROLLER_BUTTON_DPAD_DOWN, SDL_CONTROLLER_BUTTON_DPAD_UP,
        SDL_CONTROLLER_BUTTON_B,         SDL_CONTROLLER_BUTTON_X};
    OpenInput();
    CreateProfile("Ann");
    for (int round = 0; round < 25; ++round)
    {
        std::optional<std::array<VirtualPad, 2>> pads(std::in_place);
        Step(60); // once a second, new pads find players
        SignInPlayerProfiles({{1, "Ann"}, {2, ""}}, SignInRule::AnyNumber, [](bool) {});
        for (int presses = 0; presses < 100; ++presses)
        {
            VirtualPad& pad = (*pads)[random() % pads->size()];
            const SDL_GameControllerButton button = buttons[random() % std::size(buttons)];
            for (const bool down : {true, false})
            {
                pad.Press(button, down);
                Step();
            }
            Step(int(random() % 25));
        }
        pads.reset();
        GoHome();
    }
}

/// Through all menus: with the keyboard, then with a pad, then with both, and at last with pads that are lost.
static void WalkAtRandom()
{
    Start({"debug/start_mode=frontend"});
    drawEvery = 300;
    // Races are not ridden here: whoever starts one is back at once, and alone.
    static int races = 0;
    raceMode = {nullptr,
                []
                {
                    ++races;
                    LeaveSession();
                    EnterLoadingState(frontendMode);
                },
                [] {}, 0};
    std::mt19937 random(7);
    std::set<std::string> pages;
    std::optional<Hands> hands;
    for (int presses = 0; presses < 10'000; ++presses)
    {
        const Hand hand = Hand(presses * 3 / 10'000);
        if (hand == Hand::Pad && !hands)
            hands.emplace();
        PressAtRandom(hand, hands ? &*hands : nullptr, random);
        if (CurrentPage())
            pages.insert(CurrentPage()->title);
        if (presses % 250 == 249)
        {
            GoHome(hands ? &*hands : nullptr);
            CheckThatNothingIsLost();
        }
    }
    constexpr size_t minPages = 28;
    if (pages.size() < minPages || races < 5)
        GiveUp("Only " + std::to_string(pages.size()) + " pages and " + std::to_string(races) +
               " races were found");
    hands.reset();
    LosePadsAnywhere(random);
    ShutDown();
    std::exit(0);
}

TEST(Menus, HaveNoDeadEnds)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a process of its own
    EXPECT_EXIT(WalkAtRandom(), testing::ExitedWithCode(0), "");
}

template <class Condition>
static void WaitFor(const char* what, Condition isTrue, int steps = 60 * 60)
{
    for (; !isTrue(); Step())
        if (steps-- == 0)
            GiveUp(std::string("It never happens that ") + what);
}

static bool RaceRuns()
{
    return race && GetGameStateFlags() & InRace;
}

static void WaitForStart()
{
    WaitFor("the race begins", [] { return RaceRuns() && race->start.step == StartStep::Racing; });
}

/// Everybody finishes at once, as far as rules and pages can tell.
static void FinishRace()
{
    for (const auto& bike : race->bikes)
        bike->cursor.highestLap = bike->laps + 1;
}

/// The row with a text, wherever it stands.
static void ChooseRow(TextId text, int rest = 40)
{
    const auto* const menu = dynamic_cast<const MenuScreen*>(CurrentPage());
    const std::string wanted = LookupText(text);
    const auto found = menu ? std::ranges::find(menu->items, wanted, &MenuItem::text)
                            : std::vector<MenuItem>::const_iterator();
    if (!menu || found == menu->items.end())
        GiveUp("There is no row \"" + wanted + "\" on \"" + (menu ? menu->title : "") + "\"");
    const int row = int(found - menu->items.begin());
    for (size_t presses = 0; menu->selection != row; ++presses)
        if (presses > menu->items.size())
            GiveUp("Something keeps the row \"" + wanted + "\" from being reached");
        else
            Press(menu->selection < row ? SDL_SCANCODE_DOWN : SDL_SCANCODE_UP);
    Press(SDL_SCANCODE_RETURN, rest);
}

static void WaitForResults()
{
    constexpr TextId textResults = 1725;
    WaitForStart();
    FinishRace();
    WaitFor("there are results", [] { return IsOn(textResults); });
    Step(60);
}

static void WaitForMenus()
{
    WaitFor("the menus are back", [] { return GetGameStateFlags() & InFrontend && CurrentPage(); });
    GoHome();
}

static void FollowAPlayer()
{
    constexpr TextId textWatchReplay = 1727, textSaveReplay = 1769, textStartAgain = 1716,
                     textLeaveRace = 1717, textExtras = 1710, textReplays = 214, textResults = 1725;
    Start({"game/max_bikes=3"});

    // One button leads from the title to the grid, even the first time, and when another device takes over half way.
    VirtualPad pad;
    for (int presses = 0; !RaceRuns() && presses < 60; ++presses)
        if (!(GetGameStateFlags() & InFrontend))
            Press(SDL_SCANCODE_RETURN, 40);
        else
            for (const bool down : {true, false})
            {
                pad.Press(SDL_CONTROLLER_BUTTON_A, down);
                Step(20);
            }
    WaitForResults();

    // The race is watched again, and saved under the name that is proposed.
    ChooseRow(textWatchReplay, 120);
    if (!race->replay.isPlaying)
        GiveUp("The replay doesn't play");
    Press(SDL_SCANCODE_ESCAPE, 60);
    WaitFor("the results are back", [] { return IsOn(textResults); });
    ChooseRow(textSaveReplay);
    Press(SDL_SCANCODE_RETURN);
    Press(SDL_SCANCODE_RETURN); // the message that it is saved
    if (ListReplays(8).replays.size() != 1)
        GiveUp("The replay was not saved");
    ChooseRow(textSaveReplay);
    Press(SDL_SCANCODE_RETURN);
    Press(SDL_SCANCODE_ESCAPE); // he has changed his mind
    if (CurrentScreen(PopupLayer))
        GiveUp("A replay is replaced without a question");

    // Once more, to the end; then a third time, which is left.
    ChooseRow(textStartAgain);
    WaitForResults();
    ChooseRow(textStartAgain);
    WaitForStart();
    Press(SDL_SCANCODE_ESCAPE, 40);
    ChooseRow(textLeaveRace);
    Press(SDL_SCANCODE_RIGHT);
    Press(SDL_SCANCODE_RETURN);
    WaitForMenus();

    // The saved replay is watched from the menus, and left again.
    ChooseRow(textExtras);
    ChooseRow(textReplays, 120);
    Press(SDL_SCANCODE_RETURN);
    WaitFor("the replay plays", RaceRuns);
    Step(60);
    Press(SDL_SCANCODE_ESCAPE);
    WaitForMenus();

    // Quitting asks first.
    Press(SDL_SCANCODE_ESCAPE);
    if (wantsToQuit)
        GiveUp("The game ends without a question");
    Press(SDL_SCANCODE_RIGHT);
    Press(SDL_SCANCODE_RIGHT);
    Press(SDL_SCANCODE_RETURN);
    if (!wantsToQuit)
        GiveUp("The game can't be left");
    ProfileRecord& record = ActivePlayers().front()->record;
    record.manualGears = !record.manualGears; // which no page has saved yet
    const ProfileRecord last = record;
    ShutDown();
    ProfileRecord saved;
    if (!ReadProfile(last.name, saved) || saved.manualGears != last.manualGears)
        GiveUp("What a player has changed last is lost");
    std::exit(0);
}

TEST(Menus, LeadThroughAnEvening)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(FollowAPlayer(), testing::ExitedWithCode(0), "");
}

/// Out of a time trial whose pause shows the bike's set-up.
static void CloseTheWindowInThePause()
{
    Start({"-connect", "127.0.0.1", "-port", "4000"});
    if (std::exchange(startOrder, {}).connect != "127.0.0.1:4000")
        GiveUp("The command line doesn't lead to the game of a friend");
    CreateProfile("Ann");
    SignInPlayerProfiles({{0, "Ann"}}, SignInRule::OnePlayer, [](bool) {});
    PlayerProfile& player = GetPlayerProfile(0);
    SetUpTimeTrial(player);
    EnterLoadingState(raceMode);
    WaitForStart();
    race->bikes[0]->times.lapStart -= 60 * 100;
    race->bikes[0]->cursor.lap = 2; // the first lap ends here
    Step(2);
    race->End(AfterRace::SameRace);
    WaitFor("the race begins anew", [] { return !race->Ends(); });
    if (player.record.bestTimes[0][size_t(raceSetup.track)].time < 60 * 100)
        GiveUp("Whoever starts again loses the best lap");
    WaitForStart();
    Press(SDL_SCANCODE_ESCAPE, 40);
    constexpr int lap = 1234, rake = 8;
    playerGameData[0].bestLap = lap;
    ShowBikeSetup();
    Step(40);
    player.setup.rakeTrail = rake;
    HostSession(Session::Kind::SplitScreen, 0);
    ShutDown();
    if (session)
        GiveUp("The others of a session are kept waiting");

    ProfileRecord saved;
    if (!ReadProfile("Ann", saved))
        GiveUp("The profile can't be read");
    if (UnpackBikeSetup(saved.setups[ProfileRecord::keptSetupSlot].setup).rakeTrail != rake)
        GiveUp("The set-up is lost");
    if (saved.bestTimes[0][size_t(raceSetup.track)].time != lap)
        GiveUp("The best lap is lost");
    if (LoadGhostSlot(ProfileFolder("Ann"), raceSetup.track) != GhostSlot::Ready)
        GiveUp("The ghost of the best lap is lost");
    std::exit(0);
}

TEST(Menus, KeepChangesWhenTheWindowIsClosed)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(CloseTheWindowInThePause(), testing::ExitedWithCode(0), "");
}

/// A time trial without a ghost to ride against.
static void RideWithoutGhost()
{
    constexpr TextId textTimeTrial = 203, textStart = 132;
    Start({"debug/start_mode=frontend"});
    CreateProfile("Ann");
    WaitFor("there are menus", IsHome);
    SignInPlayerProfiles({{0, "Ann"}}, SignInRule::OnePlayer, [](bool) {});
    GetPlayerProfile(0).record.timeTrialOption = ProfileRecord::NoGhost;
    loadedGhost.lapTime = 1; // of another track
    ShowSinglePlayerMenu();
    Step(60);
    ChooseRow(textTimeTrial);
    ChooseRow(textStart);
    WaitForStart();
    if (race->bikes.size() != 1)
        GiveUp("The player isn't alone");
    if (loadedGhost.lapTime == 1)
        GiveUp("A lap on another track is the one to beat");
    if (!raceSettings.ghostBike)
        GiveUp("Nobody records the player's best lap");
    ShutDown();
    std::exit(0);
}

TEST(Menus, KeepTheBestLapEvenWithoutAGhost)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(RideWithoutGhost(), testing::ExitedWithCode(0), "");
}
