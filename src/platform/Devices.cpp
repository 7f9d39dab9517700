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
constexpr int NotIgnored = INT32_MIN;
constexpr std::array<int, 16> NoneIgnored()
{
    std::array<int, 16> axes;
    axes.fill(NotIgnored);
    return axes;
}

struct Device
{
    DeviceInfo info;
    SDL_GameController* pad = nullptr;
    SDL_Joystick* joystick = nullptr; ///< pads have one as well
    DeviceState state{};
    std::bitset<ControlCount> pressed{}; ///< since the last reading, released again or not
    std::array<int, 16> ignoredAxes =
        NoneIgnored(); ///< of a joystick: where each stood when its controls were released

    void Press(int control, bool down)
    {
        if (control < 0 || control >= ControlCount)
            return;
        state.position[control] = down;
        if (down)
            pressed.set(control);
    }
};

/// The keyboard, the mouse, then the pads and joysticks.
std::vector<Device> devices;

Device* FindDevice(const DeviceId& id)
{
    const auto found = std::find_if(devices.begin(), devices.end(),
                                    [&](const Device& device) { return device.info.id == id; });
    return found == devices.end() ? nullptr : &*found;
}

Device* FindDevice(SDL_JoystickID instance)
{
    SDL_Joystick* joystick = SDL_JoystickFromInstanceID(instance);
    const auto found =
        std::find_if(devices.begin(), devices.end(),
                     [&](const Device& device) { return joystick && device.joystick == joystick; });
    return found == devices.end() ? nullptr : &*found;
}

Device* FindPad(SDL_JoystickID instance)
{
    Device* const device = FindDevice(instance);
    return device && device->pad ? device : nullptr;
}

Device* FindJoystick(SDL_JoystickID instance)
{
    Device* const device = FindDevice(instance);
    return device && !device->pad ? device : nullptr;
}

/// SDL's id names the model. Two of its bytes, which are 0 for USB devices, number those of one model; one that is
/// plugged in again gets the lowest free number, which was its own. The highest bit, 0 in SDL's id, marks joysticks.
DeviceId MakeId(SDL_Joystick* joystick, bool isPad)
{
    const SDL_JoystickGUID guid = SDL_JoystickGetGUID(joystick);
    DeviceId id;
    static_assert(sizeof id == sizeof guid);
    std::memcpy(id.data(), &guid, sizeof id);
    if (!isPad)
        id[3] |= INT32_MIN;
    while (FindDevice(id))
        id[1] += 1 << 16;
    return id;
}

void Open(int index)
{
    if (FindDevice(SDL_JoystickGetDeviceInstanceID(index)))
        return;
    SDL_GameController* const pad = SDL_IsGameController(index) ? SDL_GameControllerOpen(index) : nullptr;
    SDL_Joystick* const joystick = pad ? SDL_GameControllerGetJoystick(pad) : SDL_JoystickOpen(index);
    if (!joystick)
        return;
    const char* const name = pad ? SDL_GameControllerName(pad) : SDL_JoystickName(joystick);
    devices.push_back({{MakeId(joystick, pad), name ? name : ""}, pad, joystick});
}

void Close(const Device& device)
{
    if (device.pad)
        SDL_GameControllerClose(device.pad);
    else if (device.joystick)
        SDL_JoystickClose(device.joystick);
}

void Remove(SDL_JoystickID instance)
{
    if (Device* device = FindDevice(instance))
    {
        Close(*device);
        devices.erase(devices.begin() + (device - devices.data()));
    }
}

// PadControl has SDL's order, buttons first.
static_assert(int(PadRight) == SDL_CONTROLLER_BUTTON_DPAD_RIGHT);
static_assert(PadRightTrigger - PadLeftX == SDL_CONTROLLER_AXIS_TRIGGERRIGHT);

/// Worn sticks do not come to rest in the middle.
float StickPosition(int value)
{
    constexpr float deadZone = 0.12f;
    const float position = std::clamp(float(value) / 32767, -1.0f, 1.0f);
    const float moved = std::max(std::abs(position) - deadZone, 0.0f) / (1 - deadZone);
    return position < 0 ? -moved : moved;
}

/// For menus, which take 32786 of a stick's 65,536 positions as its middle.
float OffsetFromMiddle(int value)
{
    constexpr int middle = 32786;
    return float(value + 32768 - middle) / middle;
}

void MoveAxis(Device& pad, int axis, int value)
{
    const int control = PadLeftX + axis;
    if (control < PadLeftTrigger)
    {
        pad.state.position[control] = StickPosition(value);
        if (control == PadLeftX)
            pad.state.stickX = OffsetFromMiddle(value);
        if (control == PadLeftY)
            pad.state.stickY = OffsetFromMiddle(value);
    }
    else if (control < PadControlCount)
        pad.state.position[control] = float(std::max(value, 0)) / 32767;
}

void MoveHat(Device& joystick, int hat, int value)
{
    constexpr int directions[] = {SDL_HAT_UP, SDL_HAT_RIGHT, SDL_HAT_DOWN, SDL_HAT_LEFT};
    for (int i = 0; i < 4; ++i)
        if (const int control = JoystickHat + 4 * hat + i; control < JoystickAxis)
            joystick.Press(control, value & directions[i]);
}

/// Pedals rest at one end of their travel and report nothing until they are moved, so axes are polled.
void ReadAxes(Device& device, DeviceState& state)
{
    SDL_Joystick* const joystick = device.joystick;
    for (int axis = 0; axis < std::min(SDL_JoystickNumAxes(joystick), int(device.ignoredAxes.size())); ++axis)
    {
        Sint16 start = 0;
        if (!SDL_JoystickGetAxisInitialState(joystick, axis, &start) ||
            SDL_JoystickGetAxis(joystick, axis) == device.ignoredAxes[axis])
            continue;
        device.ignoredAxes[axis] = NotIgnored;
        const float rest = start > 24000 ? 1.0f : start < -24000 ? -1.0f : 0.0f;
        const int value = SDL_JoystickGetAxis(joystick, axis);
        const float position = rest == 0 ? StickPosition(value) : std::max(float(value) / 32767, -1.0f);
        float* const control = &state.position[JoystickAxis + 3 * axis];
        control[0] = position;
        control[1] = rest < 1 ? std::max(position - rest, 0.0f) / (1 - rest) : 0;
        control[2] = rest > -1 ? std::max(rest - position, 0.0f) / (1 + rest) : 0;
        if (rest == 0 && axis < 2)
            (axis == 0 ? state.stickX : state.stickY) = OffsetFromMiddle(value);
    }
}

void HandleDeviceEvent(const SDL_Event& event)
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
    case SDL_JOYDEVICEADDED: // for pads as well
        Open(event.jdevice.which);
        break;
    case SDL_JOYDEVICEREMOVED:
        Remove(event.jdevice.which);
        break;
    case SDL_JOYBUTTONDOWN:
    case SDL_JOYBUTTONUP:
        if (Device* joystick = FindJoystick(event.jbutton.which);
            joystick && event.jbutton.button < JoystickHat)
            joystick->Press(event.jbutton.button, event.type == SDL_JOYBUTTONDOWN);
        break;
    case SDL_JOYHATMOTION:
        if (Device* joystick = FindJoystick(event.jhat.which))
            MoveHat(*joystick, event.jhat.hat, event.jhat.value);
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
    // Without controllers the game can still be played on the keyboard.
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0)
        for (int i = 0; i < SDL_NumJoysticks(); ++i)
            Open(i);
    DeviceEventSink = HandleDeviceEvent;
}

void CloseDevices()
{
    if (devices.empty())
        return;
    DeviceEventSink = nullptr;
    for (const Device& device : devices)
        Close(device);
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

std::string KeyLabel(int key)
{
    constexpr SDL_Keycode lastLatinLetter = 0x17F; // the game's fonts have no Greek or Russian ones
    const SDL_Keycode character = SDL_GetKeyFromScancode(SDL_Scancode(key));
    return character > lastLatinLetter ? "" : SDL_GetKeyName(character);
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
    if (device->joystick && !device->pad)
        ReadAxes(*device, state);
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
        for (int axis = 0; axis < int(device.ignoredAxes.size()); ++axis)
            device.ignoredAxes[axis] =
                device.joystick ? SDL_JoystickGetAxis(device.joystick, axis) : NotIgnored;
    }
}

void Rumble(const DeviceId& id, float small, float large)
{
    constexpr int milliseconds = 1000;
    const auto strength = [](float level) { return Uint16(std::clamp(level, 0.0f, 1.0f) * 65535); };
    if (Device* device = FindDevice(id); device && device->joystick)
        SDL_JoystickRumble(device->joystick, strength(large), strength(small), milliseconds);
}

void CaptureMouse(bool capture)
{
    SDL_SetRelativeMouseMode(capture ? SDL_TRUE : SDL_FALSE);
}
}
