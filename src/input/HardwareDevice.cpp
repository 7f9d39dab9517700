#include "input/HardwareDevice.h"

#include "core/TweakVariables.h"
#include "input/KeyRing.h"
#include "platform/Keys.h"

#include <algorithm>
#include <cmath>

using namespace platform;

void (*SkipSongHook)() = nullptr;
DeviceKind lastUsedDevice = DeviceKind::Keyboard;

static FloatTweakVariable frontendTriggerValue{"PCControl/frontend_trigger_value", 0.5f, 0.0f, 1.0f};

static void Add(int8_t& to, int value)
{
    to = int8_t(std::clamp(to + value, -127, 127));
}

static void Add(uint8_t& to, int value)
{
    to = uint8_t(std::clamp(to + value, 0, 255));
}

void MergeInput(RiderInput& to, const RiderInput& from)
{
    to.buttons |= from.buttons;
    Add(to.steer, from.steer);
    Add(to.rider, from.rider);
    Add(to.throttle, from.throttle);
    Add(to.brake, from.brake);
    Add(to.frontBrake, from.frontBrake);
    Add(to.backBrake, from.backBrake);
    Add(to.analogue4, from.analogue4);
    Add(to.menuX, from.menuX);
    Add(to.menuY, from.menuY);
    Add(to.stick2X, from.stick2X);
    Add(to.stick2Y, from.stick2Y);
    Add(to.leftControl, from.leftControl);
    Add(to.rightControl, from.rightControl);
}

// Riding

void HardwareDevice::AddActions(const DeviceState& state, RiderInput& input)
{
    const auto position = [&](Action action)
    { return map[action] == NoControl ? 0.0f : state.position[map[action]]; };
    const auto pedal = [&](Action action) { return int(std::clamp(position(action), 0.0f, 1.0f) * 255); };
    const auto axis = [&](Action action) { return int(std::clamp(position(action), -1.0f, 1.0f) * 127); };

    const uint32_t before = held;
    held = 0;
    for (int i = 0; i < int(Action::Count); ++i)
        held |= uint32_t(position(Action(i)) > 0.5f) << i;
    const auto isHeld = [&](Action action) { return int(held >> int(action) & 1); };
    const auto isPressed = [&](Action action) { return (held & ~before) >> int(action) & 1; };

    const int both = 2 * axis(Action::AccelerateAndBrake); // pushed away it accelerates
    Add(input.throttle,
        pedal(Action::AccelerateAxis) + 255 * isHeld(Action::Accelerate) + std::max(-both, 0));
    Add(input.brake, pedal(Action::BrakeAxis) + 255 * isHeld(Action::Brake) + std::max(both, 0));
    Add(input.frontBrake, pedal(Action::FrontBrakeAxis) + 255 * isHeld(Action::FrontBrake));
    Add(input.backBrake, pedal(Action::BackBrakeAxis) + 255 * isHeld(Action::BackBrake));

    mouseSteer = std::clamp(mouseSteer + int(position(Action::MouseSteer)), -127, 127);
    mouseLean = std::clamp(mouseLean - int(position(Action::MouseLean)), -127, 127);
    Add(input.steer,
        axis(Action::Steer) + mouseSteer + 127 * (isHeld(Action::SteerRight) - isHeld(Action::SteerLeft)));
    Add(input.rider, -axis(Action::Lean) + mouseLean +
                         127 * (isHeld(Action::LeanForwards) - isHeld(Action::LeanBackwards)));

    // Shifting and pausing happen once per press; looking lasts as long as the button is held.
    if (isPressed(Action::ShiftUp))
        input.buttons |= ButtonShiftUp;
    if (isPressed(Action::ShiftDown))
        input.buttons |= ButtonShiftDown;
    if (isPressed(Action::Pause))
        input.buttons |= ButtonPause;
    if (isHeld(Action::ChangeView))
        input.buttons |= ButtonView;
    if (isHeld(Action::GlanceBack))
        input.buttons |= ButtonGlanceBack;
    if (isPressed(Action::SkipSong) && SkipSongHook)
        SkipSongHook();
}

// Menus

/// What a control gives in menus, whatever the player's map says.
struct MenuControl
{
    int control;
    uint32_t buttons;
};

static constexpr uint32_t left = ButtonLeft | ButtonArrowLeft, right = ButtonRight | ButtonArrowRight,
                          up = ButtonUp | ButtonArrowUp, down = ButtonDown | ButtonArrowDown;

static constexpr MenuControl keyboardMenu[] = {
    {KeyLeft, left},
    {KeyRight, right},
    {KeyUp, up},
    {KeyDown, down},
    {KeySpace, ButtonSelect},
    {KeyReturn, ButtonSelect},
    {KeypadEnter, ButtonSelect},
    {KeyEscape, ButtonBack | ButtonPause},
    {KeyTab, ButtonExtra},
    {KeyEnd, ButtonEnd},
    {KeyC, ButtonCopy},
    {KeyV, ButtonPaste},
    {KeyDelete, ButtonDelete},
    {KeypadPoint, ButtonDelete},
};

static constexpr MenuControl mouseMenu[] = {
    {MouseLeft, ButtonSelect},
    {MouseRight, ButtonBack},
    {MouseMiddle, ButtonExtra},
};

static constexpr MenuControl padMenu[] = {
    {PadLeft, left},      {PadRight, right},  {PadUp, up},         {PadDown, down},
    {PadA, ButtonSelect}, {PadB, ButtonBack}, {PadX, ButtonExtra}, {PadY, ButtonPaste},
};

static constexpr MenuControl joystickMenu[] = {
    {JoystickHat + 3, left},           {JoystickHat + 1, right},           {JoystickHat + 0, up},
    {JoystickHat + 2, down},           {JoystickButton + 0, ButtonSelect}, {JoystickButton + 1, ButtonBack},
    {JoystickButton + 2, ButtonExtra},
};

static void AddMenuButtons(std::span<const MenuControl> menu, const DeviceState& state, RiderInput& input)
{
    for (const MenuControl& m : menu)
        if (state.position[m.control] > 0.5f)
            input.buttons |= m.buttons;
}

static void AddKeyboard(DeviceState state, RiderInput& input)
{
    const auto isDown = [&](int key) { return state.position[key] > 0.5f; };
    if (TextEntryTyping)
        state.position[KeySpace] = 0;
    // Alt+Tab and AltGr+Return are meant for the desktop.
    if (isDown(KeyLeftAlt))
        state.position[KeyTab] = 0;
    if (isDown(KeyRightAlt))
        state.position[KeyReturn] = state.position[KeypadEnter] = 0;
    AddMenuButtons(keyboardMenu, state, input);

    input.stick2X = int8_t(127 * (isDown(Keypad6) - isDown(Keypad4)));
    input.stick2Y = int8_t(127 * (isDown(Keypad8) - isDown(Keypad2)));
    input.leftControl = isDown(KeyLeftCtrl) ? 255 : 0;
    input.rightControl = isDown(KeyRightCtrl) ? 255 : 0;
}

static void AddStickDirections(const DeviceState& state, RiderInput& input)
{
    const float x = state.stickX, y = state.stickY;
    input.buttons |= x > frontendTriggerValue ? right : x < -frontendTriggerValue ? left : 0;
    input.buttons |= y > frontendTriggerValue ? down : y < -frontendTriggerValue ? up : 0;
}

/// A pad's right stick turns or moves what a page shows. A stick that nobody touches is not quite in the middle.
static void AddViewStick(const DeviceState& state, RiderInput& input)
{
    constexpr float rest = 0.2f;
    const auto deflection = [&](int axis)
    {
        const float way = std::clamp(state.position[axis], -1.0f, 1.0f);
        return std::fabs(way) > rest ? int8_t(127 * way) : int8_t(0);
    };
    input.stick2X = deflection(PadRightX);
    input.stick2Y = int8_t(-deflection(PadRightY));
}

void HardwareDevice::AddMouseDirections(const DeviceState& state, RiderInput& input)
{
    constexpr float pixelsPerStep = 40;
    const auto direction = [&](float& travel, float movement, uint32_t back, uint32_t forth)
    {
        travel += movement;
        if (std::abs(travel) <= pixelsPerStep)
            return;
        input.buttons |= travel > 0 ? forth : back;
        travel = 0;
    };
    direction(travelX, state.position[MouseX], ButtonLeft, ButtonRight);
    direction(travelY, state.position[MouseY], ButtonUp, ButtonDown);
}

// The device

HardwareDevice::HardwareDevice(const DeviceId& id, const ControlMap& map) : id(id), map(map)
{
    DeviceState ignored;
    connected = ReadDevice(id, ignored);
}

void HardwareDevice::Release()
{
    held = 0;
    CentreMouse();
    travelX = travelY = 0;
}

RiderInput HardwareDevice::Poll()
{
    RiderInput input;
    DeviceState state;
    connected = ReadDevice(id, state);
    if (!connected)
    {
        Release();
        return input;
    }
    AddActions(state, input);
    switch (KindOf(id))
    {
    case DeviceKind::Keyboard:
        AddKeyboard(state, input);
        break;
    case DeviceKind::Mouse:
        AddMenuButtons(mouseMenu, state, input);
        AddMouseDirections(state, input);
        break;
    case DeviceKind::Pad:
        AddMenuButtons(padMenu, state, input);
        AddStickDirections(state, input);
        AddViewStick(state, input);
        break;
    case DeviceKind::Joystick:
        AddMenuButtons(joystickMenu, state, input);
        AddStickDirections(state, input);
        break;
    }
    if (input.buttons || std::abs(int(input.steer)) > 63 || input.throttle > 63 || input.brake > 63)
        lastUsedDevice = KindOf(id);
    return input;
}

void HardwareDevice::SetRumble(float small, float large)
{
    // Small changes are not worth the traffic to the pad; starting and stopping always are.
    const auto follow = [](float& level, float wanted)
    {
        if ((level == 0) != (wanted == 0) || std::abs(wanted - level) >= 0.1f)
            level = wanted;
    };
    const bool wasStill = rumble[0] == 0 && rumble[1] == 0;
    follow(rumble[0], small);
    follow(rumble[1], large);
    if (!wasStill || small != 0 || large != 0)
        Rumble(id, rumble[0], rumble[1]);
}
