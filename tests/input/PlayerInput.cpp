// Scripted keys, mouse and pads go through the real event queue into the players' records.

#include "input/PlayerInput.h"

#include "TestFolder.h"
#include "VirtualPad.h"
#include "core/Format.h"
#include "core/SettingsLines.h"
#include "core/TweakVariables.h"
#include "input/KeyRing.h"
#include "platform/Keys.h"
#include "platform/Window.h"

#include <SDL.h>

#include <array>
#include <utility>

using namespace platform;

class Players : public TestFolder
{
protected:
    Players()
    {
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        OpenWindow("input");
        SetWindowMode(640, 480, false);
        OpenInput();
        Step();
    }
    ~Players() override
    {
        ExecuteConfigText("PCcontrol/0/count = 1\nPCcontrol/1/count = 0\n"
                          "PCcontrol/2/count = 0\nPCcontrol/3/count = 0");
        Give(0, 0, KeyboardId);
        CloseDevices();
        CloseWindow();
    }

    /// What the main loop does before a game step.
    void Step(int count = 1)
    {
        for (; count > 0; --count)
        {
            for (Event event; PollEvent(event);)
            {
                HandleInputEvent(event);
                if (event.kind == Event::Kind::FocusLost)
                    ClearAllInput();
            }
            PollInput();
        }
    }
    static void Press(int key, bool down = true)
    {
        SDL_Event event{};
        event.type = down ? SDL_KEYDOWN : SDL_KEYUP;
        event.key.keysym.scancode = SDL_Scancode(key);
        SDL_PushEvent(&event);
    }
    static void LoseFocus()
    {
        SDL_Event event{};
        event.type = SDL_WINDOWEVENT;
        event.window.event = SDL_WINDOWEVENT_FOCUS_LOST;
        SDL_PushEvent(&event);
    }
    static void Give(int player, int controller, const DeviceId& id)
    {
        for (int n = 0; n < 4; ++n)
            ExecuteConfigLine(
                FormatText("PCcontrol/%d/controller%d/portion%d = %d", player, controller, n, id[n]).c_str());
    }
    /// Plugs a pad in and gives it to a player; the first one keeps the keyboard as well.
    DeviceId GivePad(int player)
    {
        Step();
        const DeviceId id = AttachedDevices().back().id;
        Give(player, player == 0, id);
        ExecuteConfigLine(FormatText("PCcontrol/%d/count = %d", player, player == 0 ? 2 : 1).c_str());
        OpenInput();
        Step();
        return id;
    }

    static constexpr int untilPadsAreGiven = 60;
    PCJoystickInput& player = PlayerInputs[0];
};

TEST_F(Players, RideWithTheKeyboard)
{
    EXPECT_TRUE(player.IsConnected());
    EXPECT_FALSE(PlayerInputs[1].IsConnected());

    Press(KeyUp);
    Press(KeyLeft);
    Press(KeyF);
    Press(KeyS);
    Press(KeyQ);
    Step();
    EXPECT_EQ(player.throttle, 255);
    EXPECT_EQ(player.steer, -127);
    EXPECT_EQ(player.rider, 127);
    EXPECT_TRUE(player.buttons & ButtonShiftUp);
    EXPECT_TRUE(player.buttons & ButtonGlanceBack);

    Press(KeyRight);
    Step();
    EXPECT_EQ(player.steer, 0) << "opposite keys cancel";
    EXPECT_FALSE(player.buttons & ButtonShiftUp) << "one shift per press";
    EXPECT_TRUE(player.buttons & ButtonGlanceBack);

    Press(KeyLeft, false);
    Press(KeyUp, false);
    Step();
    EXPECT_EQ(player.steer, 127);
    EXPECT_EQ(player.throttle, 0);
}

TEST_F(Players, NoTapIsLostBetweenTwoSteps)
{
    Press(KeyReturn);
    Press(KeyReturn, false);
    Step();
    EXPECT_EQ(player.pressed, ButtonSelect);
    Step();
    EXPECT_EQ(player.buttons, 0u);
}

TEST_F(Players, MenusHoldBackKeysThatMeanSomethingElse)
{
    const struct
    {
        int held, key;
        uint32_t alone;
    } cases[] = {
        {KeyLeftAlt, KeyTab, ButtonExtra},
        {KeyRightAlt, KeyReturn, ButtonSelect},
        {KeyRightAlt, KeypadEnter, ButtonSelect},
    };
    for (const auto& c : cases)
    {
        Press(c.key);
        Step();
        EXPECT_EQ(player.buttons, c.alone) << c.key;
        Press(c.held);
        Step();
        EXPECT_EQ(player.buttons, 0u) << c.key;
        Press(c.key, false);
        Press(c.held, false);
    }
    Press(KeySpace);
    TextEntryTyping = true;
    Step();
    TextEntryTyping = false;
    EXPECT_EQ(player.buttons, 0u);
    Step();
    EXPECT_EQ(player.buttons, ButtonSelect);
}

TEST_F(Players, FocusLossReleasesEverything)
{
    VirtualPad pad;
    GivePad(0);
    Press(KeyUp);
    pad.Move(SDL_CONTROLLER_AXIS_TRIGGERLEFT, 1);
    pad.Press(SDL_CONTROLLER_BUTTON_RIGHTSTICK);
    Step();
    EXPECT_EQ(player.throttle, 255);
    EXPECT_EQ(player.brake, 255);
    EXPECT_TRUE(player.buttons & ButtonGlanceBack);
    player.SetForceFeedback(1, 1);

    LoseFocus(); // the releases go to another window
    Step(2);
    EXPECT_EQ(static_cast<RiderInput&>(player), RiderInput());
    EXPECT_EQ(pad.motors, std::pair(0, 0));

    Press(KeyUp);
    Step();
    EXPECT_EQ(player.throttle, 255);
}

TEST_F(Players, RideWithAPad)
{
    VirtualPad pad;
    GivePad(0);
    pad.Move(SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 0);
    pad.Move(SDL_CONTROLLER_AXIS_TRIGGERLEFT, -1);
    pad.Move(SDL_CONTROLLER_AXIS_LEFTX, -1);
    pad.Move(SDL_CONTROLLER_AXIS_LEFTY, 0.05); // a worn stick at rest
    pad.Press(SDL_CONTROLLER_BUTTON_LEFTSHOULDER);
    Step();
    EXPECT_NEAR(player.throttle, 127, 1) << "triggers are analogue";
    EXPECT_EQ(player.brake, 0);
    EXPECT_EQ(player.steer, -127);
    EXPECT_EQ(player.rider, 0);
    EXPECT_EQ(player.buttons, ButtonShiftDown | ButtonLeft | ButtonArrowLeft);
    pad.Move(SDL_CONTROLLER_AXIS_LEFTY, 1);
    Step();
    EXPECT_EQ(player.rider, -127) << "pulled back";

    Press(KeyLeft);
    Step();
    EXPECT_EQ(player.steer, -127) << "two devices add up to no more than one";
}

TEST_F(Players, RideWithAWheelThatNobodyKnows)
{
    VirtualPad wheel(SDL_JOYSTICK_TYPE_WHEEL, {0, 1, 1}); // pedals rest at one end of their travel
    const DeviceId id = GivePad(0);
    EXPECT_EQ(KindOf(id), DeviceKind::Joystick);
    EXPECT_EQ(player.throttle, 0);
    EXPECT_EQ(player.brake, 0);

    wheel.Move(1, 0.5); // a pedal on its way
    Step();
    wheel.Move(0, 1);
    wheel.Move(1, 0);
    wheel.Move(2, -1);
    wheel.Press(5);
    wheel.Press(PadRightX); // a number that means something else on a pad
    Step();
    EXPECT_EQ(player.stick2X, 0);
    EXPECT_EQ(player.steer, 127);
    EXPECT_NEAR(player.throttle, 127, 1) << "half pressed";
    EXPECT_EQ(player.frontBrake, 255);
    EXPECT_TRUE(player.buttons & ButtonShiftUp);

    LoseFocus();
    Step(2);
    EXPECT_EQ(static_cast<RiderInput&>(player), RiderInput());
    wheel.Move(0, -1);
    Step();
    EXPECT_EQ(player.steer, -127);
}

TEST_F(Players, HintsShowWhatAPlayerHolds)
{
    VirtualPad pad;
    GivePad(1);
    Press(SDL_SCANCODE_RETURN);
    Step();
    EXPECT_EQ(PlayerInputs[0].DeviceInHand(), DeviceKind::Keyboard);
    EXPECT_EQ(PlayerInputs[1].DeviceInHand(), DeviceKind::Pad) << "the other one pressed a key";
    Press(SDL_SCANCODE_RETURN, false);
    pad.Press(SDL_CONTROLLER_BUTTON_A);
    Step();
    EXPECT_EQ(PlayerInputs[0].DeviceInHand(), DeviceKind::Keyboard);
}

TEST_F(Players, PadsComeAndGo)
{
    {
        VirtualPad pad;
        GivePad(1);
        pad.Press(SDL_CONTROLLER_BUTTON_A);
        Step();
        EXPECT_TRUE(PlayerInputs[1].IsConnected());
        EXPECT_EQ(PlayerInputs[1].throttle, 255);
    }
    Step();
    EXPECT_FALSE(PlayerInputs[1].IsConnected());
    EXPECT_EQ(PlayerInputs[1].throttle, 0);

    VirtualPad pad;
    Step();
    pad.Press(SDL_CONTROLLER_BUTTON_X);
    Step();
    EXPECT_TRUE(PlayerInputs[1].IsConnected()) << "the same pad has the same id";
    EXPECT_EQ(PlayerInputs[1].brake, 255);

    VirtualPad second;
    Step();
    const auto devices = AttachedDevices();
    ASSERT_EQ(devices.size(), 4u);
    EXPECT_NE(devices[2].id, devices[3].id);
}

TEST_F(Players, FourFriendsRideWithAPadEach)
{
    std::array<VirtualPad, 4> pads;
    Step(untilPadsAreGiven);
    for (VirtualPad& pad : pads)
        pad.Press(SDL_CONTROLLER_BUTTON_A);
    Step();
    for (const PCJoystickInput& input : PlayerInputs)
        EXPECT_EQ(input.buttons & ButtonSelect, ButtonSelect) << &input - &player;
    Press(KeyLeft);
    Step();
    EXPECT_EQ(player.steer, -127) << "the keys stay with the first player";
}

TEST_F(Players, TheLastUsedDeviceSurvivesLossOfFocus)
{
    VirtualPad pad;
    Step(untilPadsAreGiven);
    pad.Press(SDL_CONTROLLER_BUTTON_A);
    Step();
    pad.Press(SDL_CONTROLLER_BUTTON_A, false);
    LoseFocus();
    Step();
    EXPECT_EQ(&LastUsedInput(), &PlayerInputs[1]);
}

TEST_F(Players, PlayersWhoLoseAPadRideOnWithAnother)
{
    {
        VirtualPad pad;
        Step(untilPadsAreGiven);
        EXPECT_TRUE(PlayerInputs[1].IsConnected());
    }
    ActivePads = {1};
    VirtualPad other(SDL_JOYSTICK_TYPE_GAMECONTROLLER, {}, 1);
    Step(untilPadsAreGiven);
    EXPECT_TRUE(PlayerInputs[1].IsConnected());
    EXPECT_FALSE(PlayerInputs[2].HasDevices());

    VirtualPad pad;
    Step(untilPadsAreGiven);
    EXPECT_TRUE(PlayerInputs[2].IsConnected()) << "the first one is for a friend now";
    ActivePads.clear();
}

TEST_F(Players, NewcomersTakeThePlaceOfPadsThatHaveGone)
{
    {
        std::array<VirtualPad, 3> pads;
        Step(untilPadsAreGiven);
        EXPECT_TRUE(PlayerInputs[3].IsConnected());
    }
    VirtualPad newcomer(SDL_JOYSTICK_TYPE_GAMECONTROLLER, {}, 1);
    Step(untilPadsAreGiven);
    newcomer.Press(SDL_CONTROLLER_BUTTON_A);
    Step();
    EXPECT_EQ(PlayerInputs[1].buttons & ButtonSelect, ButtonSelect);
    EXPECT_FALSE(player.buttons & ButtonSelect) << "who has the keyboard";
}

TEST_F(Players, DevicesFromTheSettingsKeepTheirPlaces)
{
    constexpr auto wheelOf = [](int owner) { return DeviceId{3, 5, 7, -owner}; };
    for (const int owner : {1, 2, 3})
    {
        Give(owner, 0, wheelOf(owner));
        ExecuteConfigLine(FormatText("PCcontrol/%d/count = 1", owner).c_str());
    }
    OpenInput();
    VirtualPad newcomer;
    Step(untilPadsAreGiven);
    for (const int owner : {1, 2, 3})
        EXPECT_TRUE(PlayerInputs[size_t(owner)].HasDevice(wheelOf(owner))) << "not plugged in yet";
}

TEST_F(Players, MotorsStopWhenNobodyRenewsThem)
{
    VirtualPad pad;
    GivePad(0);
    player.SetForceFeedback(0.5f, 1);
    EXPECT_EQ(pad.motors, std::pair(32767, 65535));
    player.SetForceFeedback(0.55f, 1);
    EXPECT_EQ(pad.motors, std::pair(32767, 65535)) << "too small a change";
    Step(7);
    EXPECT_EQ(pad.motors, std::pair(32767, 65535));
    Step();
    EXPECT_EQ(pad.motors, std::pair(0, 0));
    for (const float shake : {0.05f, 0.0f})
    {
        player.SetForceFeedback(shake, 0);
        EXPECT_EQ(pad.motors.first > 0, shake > 0) << "even the slightest begins and ends";
    }
}

TEST_F(Players, AChangedBindingReplacesTheOldOne)
{
    ControlMaps maps;
    ControlMap map(DeviceKind::Keyboard);
    map.Bind(Action::Accelerate, KeyE);
    maps.Set(ControlMapUser(0), KeyboardId, map);
    ASSERT_TRUE(SaveControlMaps(maps));
    OpenInput();

    Press(KeyUp);
    Step();
    EXPECT_EQ(player.throttle, 0);
    Press(KeyE);
    Step();
    EXPECT_EQ(player.throttle, 255);
    player.SetMappingMode(true);
    Step();
    EXPECT_EQ(player.throttle, 255) << "drag races keep it, too";
}

TEST_F(Players, MouseMovesSteerAndChoose)
{
    Give(0, 0, MouseId);
    OpenInput();
    const auto move = [&](int x, int y)
    {
        SDL_Event event{};
        event.type = SDL_MOUSEMOTION;
        event.motion.xrel = x;
        event.motion.yrel = y;
        SDL_PushEvent(&event);
        Step();
    };
    move(40, 0);
    EXPECT_EQ(player.steer, 40);
    EXPECT_EQ(player.buttons, 0u);
    move(1, 0);
    EXPECT_EQ(player.steer, 41) << "it stays where the mouse has put it";
    EXPECT_EQ(player.pressed, ButtonRight);
    move(0, -41);
    EXPECT_EQ(player.rider, 41);
    EXPECT_EQ(player.pressed, ButtonUp);
    move(-1000, 0);
    EXPECT_EQ(player.steer, -127);
    EXPECT_EQ(player.DeviceInHand(), DeviceKind::Mouse);
    EXPECT_EQ(player.FindDeviceInHand()->id, KeyboardId) << "a beginner reads how to accelerate";

    Press(KeyReturn);
    Step();
    EXPECT_EQ(player.buttons, ButtonSelect) << "somebody always has the keyboard";

    SDL_Event click{};
    click.type = SDL_MOUSEBUTTONDOWN;
    click.button.button = SDL_BUTTON_RIGHT;
    SDL_PushEvent(&click);
    Step();
    EXPECT_TRUE(player.buttons & ButtonBack);
}

TEST_F(Players, IdleStepsCountFromTheLastInput)
{
    for (const int key : {KeyUp, KeyReturn}) // a pedal, and a button of the menus
    {
        Press(key);
        Step();
        Press(key, false);
        Step(5);
        EXPECT_EQ(GetInputIdleFrames(), 6);
    }
}
