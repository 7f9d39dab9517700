#pragma once
// What a player holds: keyboard, mouse and pads. Pads come and go while the program runs.

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace platform
{
/// Identifies a device, the same in every run; two pads of one model differ. Settings store the four words.
using DeviceId = std::array<int32_t, 4>;
constexpr DeviceId KeyboardId = {1864182625, 298833312, 1162135487, 21587};
constexpr DeviceId MouseId = {1864182624, 298833312, 1162135487, 21587};

enum class DeviceKind : uint8_t
{
    Keyboard,
    Mouse,
    Pad,
    Joystick, ///< a wheel, stick or old pad whose controls nobody has mapped: they only have numbers
};
constexpr DeviceKind KindOf(const DeviceId& id)
{
    return id == KeyboardId ? DeviceKind::Keyboard
           : id == MouseId  ? DeviceKind::Mouse
           : id[3] < 0      ? DeviceKind::Joystick
                            : DeviceKind::Pad;
}

// The controls of a device have numbers. Those of the keyboard are its keys (Keys.h).

enum MouseControl : int
{
    MouseX, ///< movement since the last reading, in pixels; right and down are positive
    MouseY,
    MouseLeft,
    MouseRight,
    MouseMiddle,
};

/// Buttons are named by their place on an Xbox pad, whatever is printed on them.
enum PadControl : int
{
    PadA,
    PadB,
    PadX,
    PadY,
    PadBack,
    PadGuide,
    PadStart,
    PadLeftStick, ///< pressed, like a button
    PadRightStick,
    PadLeftShoulder,
    PadRightShoulder,
    PadUp,
    PadDown,
    PadLeft,
    PadRight,
    PadLeftX, ///< sticks: -1 to 1, right and down are positive
    PadLeftY,
    PadRightX,
    PadRightY,
    PadLeftTrigger, ///< 0 to 1
    PadRightTrigger,
    PadControlCount
};

/// The numbers of a joystick's controls. Each direction of its hats counts as a button.
/// An axis is three controls: its whole travel, -1 to 1, and how far it is above or below its rest, 0 to 1.
/// So a pressed pedal goes from 0 to 1, wherever it rests.
enum JoystickControl : int
{
    JoystickButton = 0,
    JoystickHat = 64, ///< up, right, down and left of each
    JoystickAxis = 80,
    JoystickControlCount = JoystickAxis + 3 * 16
};

constexpr int ControlCount = 256; ///< of any device

/// The position of each control of a device; keys and buttons are 0 or 1.
struct DeviceState
{
    std::array<float, ControlCount> position{};
    float stickX = 0, stickY = 0; ///< the (left) stick as it is, without the dead zone that PadLeftX has
};

struct DeviceInfo
{
    DeviceId id;
    std::string name;
};

/// From here on the devices follow the event queue (PollEvent in Window.h).
void OpenDevices();
void CloseDevices();
/// Keyboard, mouse, and the pads and joysticks that are plugged in.
std::vector<DeviceInfo> AttachedDevices();
/// The Latin character on a key (Keys.h) of the player's keyboard; empty when it has none, or without a window.
std::string KeyLabel(int key);

/// What has happened on a device since the last reading: a button pressed and already released counts as
/// pressed once. False when the device is not there.
bool ReadDevice(const DeviceId& device, DeviceState& state);
/// Every control counts as released until it moves again.
void ReleaseControls();

/// Runs a pad's small, fast motor and its large, slow one at a strength from 0 to 1, for about a second.
void Rumble(const DeviceId& pad, float small, float large);
/// Hides the cursor and keeps the mouse in the window, so that it can move without end.
void CaptureMouse(bool capture);
}
