// The real game, played from the keyboard: through its menus at random, and from the title to a race and back.

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/StartUp.h"
#include "core/GameState.h"
#include "files/Channels.h"
#include "frontend/MainMenu.h"
#include "gamedata/Profiles.h"
#include "gamedata/ReplayFiles.h"
#include "gamedata/Settings.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Clock.h"
#include "platform/Window.h"
#include "race/Race.h"
#include "race/computer/ComputerRider.h"
#include "render/Device.h"
#include "ui/MenuScreen.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <iostream>
#include <random>
#include <set>

namespace fs = std::filesystem;

[[noreturn]] static void GiveUp(const std::string& why)
{
    std::cerr << why << "\n";
    std::_Exit(1);
}

static int64_t now = 0;
static bool wantsToQuit = false;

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
        RunDueSteps(now);
        if (++steps % 300 == 0)
            BeginRenderFrame(true);
    }
}

static void Press(SDL_Scancode key, int rest = 25)
{
    for (const uint32_t type : {SDL_KEYDOWN, SDL_KEYUP})
    {
        SDL_Event event{};
        event.type = type;
        event.key.keysym.scancode = key;
        SDL_PushEvent(&event);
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
    texts.insert(texts.end(), {"vmode/windowed=true", "vmode/width=160", "vmode/height=120"});
    std::vector<char*> arguments;
    for (std::string& text : texts)
        arguments.push_back(text.data());
    ParseCommandLine(arguments);
    InitGame(folder.string());
    now = platform::Ticks();
    RestartFrameSchedule(now);
    std::atexit(
        [] { fs::remove_all(fs::temp_directory_path() / ("tarvex-menus-" + std::to_string(getpid()))); });
}

static const Page* CurrentPage()
{
    return dynamic_cast<const Page*>(CurrentScreen(2));
}

/// Where all ways begin: the main menu, or the question who plays.
static bool IsHome()
{
    const Page* const page = CurrentPage();
    constexpr TextId textChooseProfile = 892;
    return page && !CurrentScreen(4) && GetGameStateFlags() & InFrontend &&
           ((dynamic_cast<const FirstMenu*>(page) && page->title.empty()) ||
            page->title == LookupText(textChooseProfile));
}

/// Back leads back; only messages and the publisher's pages want to be read.
static void GoHome()
{
    for (int presses = 0; presses < 60; ++presses)
    {
        if (IsHome())
            return;
        Press(presses % 4 == 3 ? SDL_SCANCODE_RETURN : SDL_SCANCODE_ESCAPE, 70);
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
            SignInPlayerProfiles({{player->pad, before->name}}, SignInRule::AnyNumber, [](bool) {});
            if (std::memcmp(before.get(), &player->record, sizeof *before) != 0)
                GiveUp("A profile is not what it was");
        }
}

static void PressAtRandom()
{
    Start({"debug/start_mode=frontend"});
    // Races are not ridden here: whoever starts one is back at once.
    static int races = 0;
    raceMode = {nullptr,
                []
                {
                    ++races;
                    EnterLoadingState(frontendMode);
                },
                [] {}, 0};
    std::mt19937 random(7);
    const SDL_Scancode keys[] = {
        SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN, SDL_SCANCODE_RETURN,
        SDL_SCANCODE_DOWN,   SDL_SCANCODE_DOWN,   SDL_SCANCODE_DOWN,   SDL_SCANCODE_DOWN,
        SDL_SCANCODE_UP,     SDL_SCANCODE_UP,     SDL_SCANCODE_LEFT,   SDL_SCANCODE_RIGHT,
        SDL_SCANCODE_ESCAPE, SDL_SCANCODE_TAB,    SDL_SCANCODE_A,      SDL_SCANCODE_DELETE};
    std::set<std::string> pages;
    for (int presses = 0; presses < 10'000; ++presses)
    {
        Press(keys[random() % std::size(keys)], int(random() % 25));
        if (CurrentPage())
            pages.insert(CurrentPage()->title);
        if (presses % 250 == 249)
        {
            GoHome();
            CheckThatNothingIsLost();
        }
    }
    constexpr size_t mostPages = 25;
    if (pages.size() < mostPages || races < 5)
        GiveUp("Only " + std::to_string(pages.size()) + " pages and " + std::to_string(races) +
               " races were found");
    ShutDown();
    std::exit(0);
}

TEST(Menus, HaveNoDeadEnds)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // a process of its own
    EXPECT_EXIT(PressAtRandom(), testing::ExitedWithCode(0), "");
}

/// The player's controls as a computer rider would hold them.
static void RideForPlayer()
{
    static StateFunction update = nullptr;
    update = CurrentUpdate;
    CurrentUpdate = []
    {
        RaceBike* const bike = race ? race->FindPlayer(0) : nullptr;
        if (bike)
        {
            ComputerRider rider = bike->computer;
            Input controls = bike->controls;
            rider.Ride(*bike, controls);
            static_cast<RiderInput&>(PlayerInputs[0]) = controls;
        }
        const StateFunction own = CurrentUpdate;
        update();
        if (CurrentUpdate != own)
            return; // another mode
    };
}

template <class Condition>
static void WaitFor(const char* what, Condition isTrue, int steps = 60 * 60)
{
    for (; !isTrue(); Step())
        if (steps-- == 0)
            GiveUp(std::string("It never happens that ") + what);
}

static void FollowAPlayer()
{
    Start({"game/max_bikes=3", "debug/override_num_laps=1"});
    const auto isOn = [](const char* title)
    { return [=] { return CurrentPage() && CurrentPage()->title == title; }; };
    const auto isRacing = [] { return GetGameStateFlags() & InRace; };

    // One button leads from the title to the grid.
    int presses = 0;
    WaitFor(
        "pressing one button leads to a race",
        [&]
        {
            if (!isRacing())
                Press(SDL_SCANCODE_RETURN, 20);
            ++presses;
            return isRacing();
        },
        100);
    std::cerr << presses << " presses\n";
    RideForPlayer();
    WaitFor("the race has results", isOn(LookupText(1725)), 60 * 60 * 5);
    std::exit(0);
}

TEST(Menus, LeadThroughAnEvening)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(FollowAPlayer(), testing::ExitedWithCode(0), "");
}
