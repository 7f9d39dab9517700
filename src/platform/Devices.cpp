#include "platform/Devices.h"

#include "platform/Sdl.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <cstring>
#include <iterator>

namespace platform
{
namespace
{
struct Device
{
    DeviceInfo info;
    SDL_GameController* pad = nullptr;
    DeviceState state{};
    std::bitset<ControlCount> pressed{}; ///< since the last reading, released again or not

    void Press(int control, bool down)
    {
        if (control < 0 || control >= ControlCount)
            return;
        state.position[control] = down;
        if (down)
            pressed.set(control);
    }
};

/// The keyboard, the mouse, then the pads.
std::vector<Device> devices;

Device* FindDevice(const DeviceId& id)
{
    const auto found = std::find_if(devices.begin(), devices.end(),
                                    [&](const Device& device) { return device.info.id == id; });
    return found == devices.end() ? nullptr : &*found;
}

Device* FindPad(SDL_JoystickID instance)
{
    SDL_GameController* pad = SDL_GameControllerFromInstanceID(instance);
    const auto found = std::find_if(devices.begin(), devices.end(),
                                    [&](const Device& device) { return pad && device.pad == pad; });
    return found == devices.end() ? nullptr : &*found;
}

/// SDL's id names the model. Two of its bytes, which are 0 for USB devices, number equal pads; one that is
/// plugged in again gets the lowest free number, which was its own.
DeviceId MakePadId(SDL_GameController* pad)
{
    const SDL_JoystickGUID guid = SDL_JoystickGetGUID(SDL_GameControllerGetJoystick(pad));
    DeviceId id;
    static_assert(sizeof id == sizeof guid);
    std::memcpy(id.data(), &guid, sizeof id);
    while (FindDevice(id))
        id[1] += 1 << 16;
    return id;
}

void OpenPad(int index)
{
    if (!SDL_IsGameController(index) || FindPad(SDL_JoystickGetDeviceInstanceID(index)))
        return;
    if (SDL_GameController* pad = SDL_GameControllerOpen(index))
        devices.push_back({{MakePadId(pad), SDL_GameControllerName(pad)}, pad});
}

void ClosePad(SDL_JoystickID instance)
{
    if (Device* device = FindPad(instance))
    {
        SDL_GameControllerClose(device->pad);
        devices.erase(devices.begin() + (device - devices.data()));
    }
}

// PadControl has SDL's order, buttons first.
static_assert(int(PadRight) == SDL_CONTROLLER_BUTTON_DPAD_RIGHT);
static_assert(PadRightTrigger - PadLeftX == SDL_CONTROLLER_AXIS_TRIGGERRIGHT);

/// Worn sticks do not come to rest in their middle.
float StickPosition(int value)
{
    constexpr float deadZone = 0.12f;
    const float position = std::clamp(float(value) / 32767, -1.0f, 1.0f);
    const float moved = std::max(std::abs(position) - deadZone, 0.0f) / (1 - deadZone);
    return position < 0 ? -moved : moved;
}

void MoveAxis(Device& pad, int axis, int value)
{
    const int control = PadLeftX + axis;
    if (control < PadLeftTrigger)
    {
        pad.state.position[control] = StickPosition(value);
        if (control == PadLeftX)
            pad.state.stickX = float(value) / 32767;
        if (control == PadLeftY)
            pad.state.stickY = float(value) / 32767;
    }
    else if (control < PadControlCount)
        pad.state.position[control] = float(std::max(value, 0)) / 32767;
}

void FollowEvent(const SDL_Event& event)
{
    static constexpr int mouseControls[] = {-1, MouseLeft, MouseMiddle, MouseRight}; // by SDL's number
    Device& keyboard = devices[0];
    Device& mouse = devices[1];
    switch (event.type)
    {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        keyboard.Press(event.key.keysym.scancode, event.type == SDL_KEYDOWN);
        break;
    case SDL_MOUSEMOTION:
        mouse.state.position[MouseX] += float(event.motion.xrel);
        mouse.state.position[MouseY] += float(event.motion.yrel);
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (event.button.button < std::size(mouseControls))
            mouse.Press(mouseControls[event.button.button], event.type == SDL_MOUSEBUTTONDOWN);
        break;
    case SDL_CONTROLLERDEVICEADDED:
        OpenPad(event.cdevice.which);
        break;
    case SDL_CONTROLLERDEVICEREMOVED:
        ClosePad(event.cdevice.which);
        break;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
        if (Device* pad = FindPad(event.cbutton.which); pad && event.cbutton.button <= PadRight)
            pad->Press(event.cbutton.button, event.type == SDL_CONTROLLERBUTTONDOWN);
        break;
    case SDL_CONTROLLERAXISMOTION:
        if (Device* pad = FindPad(event.caxis.which))
            MoveAxis(*pad, event.caxis.axis, event.caxis.value);
        break;
    }
}
}

void OpenDevices()
{
    if (!devices.empty())
        return;
    devices.push_back({{KeyboardId, "Keyboard"}});
    devices.push_back({{MouseId, "Mouse"}});
    // Without controllers the game is still played on the keyboard.
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0)
        for (int i = 0; i < SDL_NumJoysticks(); ++i)
            OpenPad(i);
    DeviceEventSink = FollowEvent;
}

void CloseDevices()
{
    if (devices.empty())
        return;
    DeviceEventSink = nullptr;
    for (const Device& device : devices)
        if (device.pad)
            SDL_GameControllerClose(device.pad);
    devices.clear();
    SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
}

std::vector<DeviceInfo> AttachedDevices()
{
    std::vector<DeviceInfo> result;
    for (const Device& device : devices)
        result.push_back(device.info);
    return result;
}

bool ReadDevice(const DeviceId& id, DeviceState& state)
{
    Device* device = FindDevice(id);
    if (!device)
        return false;
    state = device->state;
    for (int control = 0; control < ControlCount; ++control)
        if (device->pressed[control])
            state.position[control] = 1;
    device->pressed.reset();
    if (id == MouseId)
        device->state.position[MouseX] = device->state.position[MouseY] = 0;
    return true;
}

void ReleaseControls()
{
    for (Device& device : devices)
    {
        device.state = {};
        device.pressed.reset();
    }
}

void Rumble(const DeviceId& id, float small, float large)
{
    constexpr int milliseconds = 1000;
    const auto strength = [](float level) { return Uint16(std::clamp(level, 0.0f, 1.0f) * 65535); };
    if (Device* device = FindDevice(id); device && device->pad)
        SDL_GameControllerRumble(device->pad, strength(large), strength(small), milliseconds);
}

void CaptureMouse(bool capture)
{
    SDL_SetRelativeMouseMode(capture ? SDL_TRUE : SDL_FALSE);
}
}
