// Links: app common
// Plays the real game by a script and photographs it, as fast as the machine can:
//
//     film GAME FOLDER SCRIPT... [WORD=VALUE...]
//
// SCRIPT is a file, or its words themselves: "menu wait 20 press Return picture first". WORD=VALUE are settings of the
// game, as on its command line; so are -host, -connect ADDRESS and -port NUMBER.
//
//     wait STEPS                a step is 1/60 s
//     race, menu                waits until a race runs, or the menus
//     press KEY                 Return, Escape, Up, A ... as SDL names them; "_" stands for a space
//     hold KEY, release KEY
//     pads COUNT                plugs in that many controllers, numbered from 0
//     unplug NUMBER             takes a controller away
//     pad NUMBER BUTTON         presses a, b, x, y, dpup, dpdown, dpleft or dpright
//     mouse X Y                 moves it by X, Y pixels; it steers once "Configure Controllers" has given it to a player
//     click NUMBER              presses its left (1), middle or right (3) button
//     players COUNT             before the race: that many share the screen
//     editor NUMBER             in the menus: opens the editor of the first player's own rider, on the bike with that
//                               number in gamedata/Liveries.cpp, from 0
//     ride                      from now on computer riders have the players' controls
//     keys                      from now on a beginner rides for the first player, with the arrow keys
//     lost                      the beginner rides the wrong way
//     where                     prints how the first player's race is going
//     watch PLACE MODE          the first view follows whoever is in this place (0 leads the race), in a CameraMode
//     fall MODE                 waits until somebody falls, and watches him
//     crash PLACE MODE          whoever is in this place falls in his next fast corner, and is watched
//     live                      from now on a second takes a second, as another machine expects
//     tell NAME, hear NAME      two films with the same FOLDER can meet: "hear" waits until the other one tells
//     every STEPS               draws a frame every STEPS steps; 6 by default
//     set KEY VALUE             one of the game's settings, at this moment
//     language NAME             pages opened from now on speak it
//     screen WIDTH HEIGHT       the size of the pictures from now on
//     type TEXT
//     time COUNT                prints the processor time of the present frame, and how much of it the game's own
//                               thread takes: the lowest of COUNT draws
//     picture NAME              saves FOLDER/NAME.png
//     strip NAME COUNT STEPS    saves FOLDER/NAME-1.png and so on, STEPS apart
//     sound NAME                saves what is heard from here on as FOLDER/NAME.wav
//
// "#" and what follows it on its line is a comment.

#include "app/CommandLine.h"
#include "app/FrameTick.h"
#include "app/StartUp.h"
#include "common/SavePicture.h"
#include "core/Format.h"
#include "core/GameState.h"
#include "core/Language.h"
#include "core/SettingsLines.h"
#include "core/Strings.h"
#include "files/Channels.h"
#include "files/DataFiles.h"
#include "film/ComputerHands.h"
#include "film/HumanHands.h"
#include "film/Recorder.h"
#include "frontend/RiderEditor.h"
#include "gamedata/BikeGameData.h"
#include "gamedata/PlayerProfile.h"
#include "input/KeyRing.h"
#include "input/PlayerInput.h"
#include "platform/Clock.h"
#include "platform/Graphics.h"
#include "platform/Window.h"
#include "race/Race.h"
#include "render/Bloom.h"
#include "render/Device.h"
#include "render/DisplaySettings.h"
#include "view/cameras/Camera.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <fstream>
#include <iostream>
#include <map>
#include <optional>
#include <sstream>
#include <utility>

static std::filesystem::path folder;
static int64_t now = platform::Ticks();
static int steps = 0, drawEvery = 6; ///< menus and races wait for frames that were drawn
static Recorder recorder;

static void Draw()
{
    BeginRenderFrame(true);
}

static bool isLive = false; ///< else as fast as it can

static bool ridesForPlayer = false;
static StateFunction updateMode = nullptr;

/// Some of the grid's computer riders become players.
static void AddPlayers(int count)
{
    int player = 1;
    for (BikeGameData& entry : bikeGameData)
        if (player < count && entry.type == BikeType::AI)
        {
            entry.type.SetValidated(BikeType::Human);
            entry.playerNumber.SetClamped(player++);
        }
}

/// A step of the race with the controls as computer riders would hold them.
static void UpdateWithRider()
{
    for (int i = 0; race && i < InputCount; ++i)
        HoldAsComputer(*race, i);
    updateMode();
}

static void SendKey(std::string name, bool down)
{
    std::replace(name.begin(), name.end(), '_', ' ');
    SDL_Event event{};
    event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
    event.key.keysym.scancode = SDL_GetScancodeFromName(name.c_str());
    if (event.key.keysym.scancode == SDL_SCANCODE_UNKNOWN)
        throw std::runtime_error("there is no key \"" + name + "\"");
    SDL_PushEvent(&event);
}

static std::optional<HumanHands> beginner; ///< on the keys

static const RaceBike* FirstPlayer()
{
    return race ? race->FindPlayer(0) : nullptr;
}

static void PrintWhere()
{
    if (const RaceBike* const bike = FirstPlayer())
        std::printf("%.1f s: lap %d, place %d, %.0f km/h, put back %d times\n", double(race->clock) / 60,
                    bike->cursor.highestLap, bike->position + 1, double(bike->pose.speed) * 1.609,
                    bike->jumps);
}

/// Only what changes is pressed, as on a real keyboard.
static void HoldKeys(const HumanHands::Controls& wanted)
{
    static HumanHands::Controls held;
    const auto hold = [](const char* key, bool was, bool is)
    {
        if (was != is)
            SendKey(key, is);
    };
    hold("Left", held.steer < 0, wanted.steer < 0);
    hold("Right", held.steer > 0, wanted.steer > 0);
    hold("Up", held.throttle > 0, wanted.throttle > 0);
    hold("Down", held.brake > 0, wanted.brake > 0);
    held = wanted;
}

/// The game steps by its own schedule; only the time is ours.
static void Step(int count = 1)
{
    for (; count > 0; --count)
    {
        platform::Event event;
        while (platform::PollEvent(event))
            HandleInputEvent(event);
        now += platform::TicksPerSecond / 60;
        if (isLive)
        {
            platform::SleepUntil(now);
            now = platform::Ticks(); // a slow machine skips steps, as for a player
        }
        if (ridesForPlayer && CurrentUpdate != UpdateWithRider && GetGameStateFlags() & InRace)
            updateMode = std::exchange(CurrentUpdate, UpdateWithRider);
        if (const RaceBike* const bike = FirstPlayer(); bike && beginner)
            HoldKeys(beginner->Ride(*bike));
        if (GetGameStateFlags() &
            InLoading) // the schedule starts over by the machine's clock, which isn't ours
            RestartFrameSchedule(now - platform::TicksPerSecond / 60);
        RunDueSteps(now);
        recorder.Add();
        if (++steps % drawEvery == 0)
            Draw();
    }
}

static void WaitFor(uint32_t flag)
{
    for (int i = 0; i < 60 * 120; ++i)
    {
        if (GetGameStateFlags() & flag)
            return;
        Step();
    }
    throw std::runtime_error("what the script waits for never comes");
}

static std::filesystem::path SignalOf(const std::string& name)
{
    return folder / (name + ".told");
}

static void WaitForOther(const std::string& name)
{
    for (int i = 0; i < 60 * 300; ++i)
    {
        if (std::filesystem::exists(SignalOf(name)))
            return;
        Step();
    }
    throw std::runtime_error("nobody tells " + name);
}

static void Watch(RaceBike* bike, int mode)
{
    cameras.at(0).pendingTarget = bike;
    cameras.at(0).requestedMode = mode;
}

static RaceBike* WaitForFall()
{
    for (int i = 0; i < 60 * 600; ++i)
    {
        Step();
        for (const auto& bike : race->bikes)
            if (bike->pose.crashStarted)
                return bike.get();
    }
    throw std::runtime_error("nobody falls");
}

static double SecondsOf(clockid_t clock)
{
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

static void PrintFrameTime(int count)
{
    double least = 1e9, ours = 1e9;
    for (; count > 0; --count)
    {
        const double before = SecondsOf(CLOCK_PROCESS_CPUTIME_ID),
                     oursBefore = SecondsOf(CLOCK_THREAD_CPUTIME_ID);
        Draw();
        platform::BackBuffer().Read(); // a driver may draw later
        least = std::min(least, SecondsOf(CLOCK_PROCESS_CPUTIME_ID) - before);
        ours = std::min(ours, SecondsOf(CLOCK_THREAD_CPUTIME_ID) - oursBefore);
    }
    std::printf("%.1f ms of all cores together, %.1f of them of the game's own thread\n", least * 1000,
                ours * 1000);
}

static void Photograph(const std::string& name)
{
    Draw();
    SavePicture(folder / (name + ".png"), platform::BackBuffer());
}

static std::vector<SDL_Joystick*> pads;

static void AddPads(int count)
{
    for (; count > 0; --count)
        pads.push_back(SDL_JoystickOpen(SDL_JoystickAttachVirtual(
            SDL_JOYSTICK_TYPE_GAMECONTROLLER, SDL_CONTROLLER_AXIS_MAX, SDL_CONTROLLER_BUTTON_MAX, 0)));
    OpenInput();
}

static void Unplug(size_t number)
{
    for (int i = 0; i < SDL_NumJoysticks(); ++i)
        if (SDL_JoystickGetDeviceInstanceID(i) == SDL_JoystickInstanceID(pads.at(number)))
            SDL_JoystickDetachVirtual(i);
}

static void PressPad(size_t number, const std::string& name)
{
    const int button = SDL_GameControllerGetButtonFromString(name.c_str());
    if (number >= pads.size() || button == SDL_CONTROLLER_BUTTON_INVALID)
        throw std::runtime_error("there is no button \"" + name + "\" on pad " + std::to_string(number));
    for (const bool down : {true, false})
    {
        SDL_JoystickSetVirtualButton(pads[number], button, down);
        Step(3);
    }
}

static void MoveMouse(int x, int y)
{
    SDL_Event event{};
    event.type = SDL_MOUSEMOTION;
    event.motion.xrel = x;
    event.motion.yrel = y;
    SDL_PushEvent(&event);
    Step(6);
}

static void Click(int button)
{
    SDL_Event event{};
    event.button.button = Uint8(button);
    for (const uint32_t type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP})
    {
        event.type = type;
        SDL_PushEvent(&event);
        Step(3);
    }
}

static void Type(const std::string& text)
{
    const char* next = text.c_str();
    while (const int32_t letter = Utf8Next(next))
        HandleInputEvent({.kind = platform::Event::Kind::Text, .character = char32_t(letter)});
}

static void Speak(const std::string& name)
{
    for (const Language& language : AllLanguages())
        if (name == language.name)
        {
            ExecuteConfigLine(FormatText("language = %d", language.id).c_str());
            LoadMessageFile("", 0);
            return;
        }
    throw std::runtime_error("the game doesn't speak " + name);
}

static void ResizeScreen(int width, int height)
{
    vmode.width.SetClamped(width);
    vmode.height.SetClamped(height);
    if (!SetVideoMode())
        throw std::runtime_error("the screen can't be so large");
    CreatePostEffectTargets(); // in a player's game the size stays
}

/// The words of a script, one after the other.
class Script
{
public:
    explicit Script(std::istream& source) : source(source) {}

    /// Empty at the end.
    std::string Next()
    {
        std::string word;
        while (source >> word && word[0] == '#')
            std::getline(source, word);
        return source ? word : "";
    }
    std::string Text()
    {
        std::string word = Next();
        if (word.empty())
            throw std::runtime_error("the script ends too early");
        return word;
    }
    int Number() { return std::stoi(Text()); }

private:
    std::istream& source;
};

static void Press(const std::string& key)
{
    SendKey(key, true);
    Step(3);
    SendKey(key, false);
    Step(3);
}

static void MakeFall(RaceBike& bike)
{
    const auto isFast = [&] { return std::fabs(bike.physics->body.leanAngle) > 40 && bike.pose.speed > 70; };
    for (int i = 0; i < 60 * 60 && !isFast(); ++i)
        Step();
    bike.physics->body.StartCrash(CrashKind::Slide);
}

static void PhotographStrip(const std::string& name, int count, int apart)
{
    for (int i = 1; i <= count; ++i)
    {
        Photograph(name + "-" + std::to_string(i));
        Step(apart);
    }
}

/// In the order in which the top of this file explains them.
static const std::map<std::string, void (*)(Script&)> commands = {
    {"wait", [](Script& s) { Step(s.Number()); }},
    {"race", [](Script&) { WaitFor(InRace); }},
    {"menu", [](Script&) { WaitFor(InFrontend); }},
    {"press", [](Script& s) { Press(s.Text()); }},
    {"hold", [](Script& s) { SendKey(s.Text(), true); }},
    {"release", [](Script& s) { SendKey(s.Text(), false); }},
    {"pads", [](Script& s) { AddPads(s.Number()); }},
    {"unplug", [](Script& s) { Unplug(size_t(s.Number())); }},
    {"pad",
     [](Script& s)
     {
         const size_t pad = size_t(s.Number());
         PressPad(pad, s.Text());
     }},
    {"mouse",
     [](Script& s)
     {
         const int x = s.Number();
         MoveMouse(x, s.Number());
     }},
    {"click", [](Script& s) { Click(s.Number()); }},
    {"players", [](Script& s) { AddPlayers(s.Number()); }},
    {"editor", [](Script& s)
     { GoToScreen(std::make_shared<RiderEditor>(GetPlayerProfile(0), s.Number(), false), [](int) {}); }},
    {"ride", [](Script&) { ridesForPlayer = true; }},
    {"keys", [](Script&) { beginner.emplace(); }},
    {"lost", [](Script&) { beginner.value().isLost = true; }},
    {"where", [](Script&) { PrintWhere(); }},
    {"watch",
     [](Script& s)
     {
         RaceBike* const bike = race->order.at(size_t(s.Number()));
         Watch(bike, s.Number());
     }},
    {"fall",
     [](Script& s)
     {
         const int mode = s.Number();
         Watch(WaitForFall(), mode);
     }},
    {"crash",
     [](Script& s)
     {
         RaceBike* const bike = race->order.at(size_t(s.Number()));
         const int mode = s.Number();
         MakeFall(*bike);
         Watch(bike, mode);
     }},
    {"live", [](Script&) { RestartFrameSchedule(now = platform::Ticks()), isLive = true; }},
    {"tell", [](Script& s) { std::ofstream(SignalOf(s.Text())); }},
    {"hear", [](Script& s) { WaitForOther(s.Text()); }},
    {"every", [](Script& s) { drawEvery = std::max(s.Number(), 1); }},
    {"set",
     [](Script& s)
     {
         const std::string key = s.Text();
         ExecuteConfigLine((key + "=" + s.Text()).c_str());
     }},
    {"language", [](Script& s) { Speak(s.Text()); }},
    {"screen",
     [](Script& s)
     {
         const int width = s.Number();
         ResizeScreen(width, s.Number());
     }},
    {"type", [](Script& s) { Type(s.Text()); }},
    {"time", [](Script& s) { PrintFrameTime(s.Number()); }},
    {"picture", [](Script& s) { Photograph(s.Text()); }},
    {"strip",
     [](Script& s)
     {
         const std::string name = s.Text();
         const int count = s.Number();
         PhotographStrip(name, count, s.Number());
     }},
    {"sound", [](Script& s) { recorder.Begin(folder / (s.Text() + ".wav")); }},
};

static void Play(std::istream& source)
{
    Script script(source);
    for (std::string word = script.Next(); !word.empty(); word = script.Next())
    {
        const auto command = commands.find(word);
        if (command == commands.end())
            throw std::runtime_error("the script doesn't know \"" + word + "\"");
        command->second(script);
    }
}

int main(int count, char** words)
{
    if (count < 4)
    {
        std::cerr << "film GAME FOLDER SCRIPT... [WORD=VALUE...]\n";
        return 2;
    }
    try
    {
        std::string script;
        char stepSizedBuffer[] = "sound/buffer_size=735";
        std::vector<char*> settings{stepSizedBuffer};
        for (int i = 3; i < count; ++i)
            if (const std::string word = words[i]; word.find('=') != std::string::npos || word == "-host")
                settings.push_back(words[i]);
            else if (word[0] == '-' && i + 1 < count)
                settings.insert(settings.end(), {words[i], words[i + 1]}), ++i;
            else if (std::ifstream file(word); file)
                script += std::string(std::istreambuf_iterator<char>(file), {}) + " ";
            else
                script += word + " ";
        folder = words[2];
        std::filesystem::create_directories(folder);

        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        setenv("SDL_AUDIODRIVER", "dummy", 0);
        setenv("SDL_JOYSTICK_ALLOW_BACKGROUND_EVENTS", "1", 0); // no window has the focus
        ParseCommandLine(settings);
        InitGame(std::filesystem::absolute(words[1]).string());
        recorder.TakeOver();
        RestartFrameSchedule(now);
        std::istringstream text(script);
        Play(text);
        recorder.End();
        ShutDown();
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
