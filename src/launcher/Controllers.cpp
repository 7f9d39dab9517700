#include "launcher/Controllers.h"

#include "core/Format.h"
#include "input/Keys.h"
#include "launcher/Settings.h"
#include "platform/Keys.h"

#include <algorithm>
#include <cmath>

using namespace platform;

// The settings

static std::string CountKey(int player)
{
    return FormatText("PCcontrol/%d/count", player);
}

static std::string PortionKey(int player, int controller, int portion)
{
    return FormatText("PCcontrol/%d/controller%d/portion%d", player, controller, portion);
}

static std::string EncounteredKey(const DeviceId& id)
{
    return FormatText("GUID-0x%x%x%x%x-encountered", uint32_t(id[0]), uint32_t(id[1]), uint32_t(id[2]),
                      uint32_t(id[3]));
}

constexpr int maxControllers = 4;

static std::vector<DeviceId> ReadDevicesOf(int player, const SettingsList& settings)
{
    const int count = settings.GetSettingInt(CountKey(player), -1);
    if (count < 0)
        return player == 0 ? std::vector{KeyboardId} : std::vector<DeviceId>();
    std::vector<DeviceId> devices(std::min(count, maxControllers));
    for (size_t c = 0; c < devices.size(); ++c)
        for (int n = 0; n < 4; ++n)
            devices[c][n] = settings.GetSettingInt(PortionKey(player, int(c), n), 0);
    return devices;
}

std::vector<AssignedDevice> ReadAssignment(const std::vector<DeviceInfo>& attached, SettingsList& settings)
{
    std::vector<AssignedDevice> devices;
    for (const DeviceInfo& info : attached)
    {
        devices.push_back({info});
        if (const std::string key = EncounteredKey(info.id); !settings.GetSettingBool(key, false))
            settings.SetSettingBool(key, true);
    }
    for (int player = PlayerCount - 1; player >= 0; --player) // the first of several gets it, as in the game
        for (const DeviceId& id : ReadDevicesOf(player, settings))
            for (AssignedDevice& device : devices)
                if (device.info.id == id)
                    device.player = player;
    return devices;
}

void StoreAssignment(const std::vector<AssignedDevice>& devices, SettingsList& settings)
{
    for (int player = 0; player < PlayerCount; ++player)
    {
        int count = 0;
        for (const AssignedDevice& device : devices)
            if (device.player == player && count < maxControllers)
            {
                for (int n = 0; n < 4; ++n)
                    settings.SetSettingInt(PortionKey(player, count, n), device.info.id[n]);
                ++count;
            }
        settings.SetSettingInt(CountKey(player), count);
    }
}

bool HasDangerousKeys(const std::vector<AssignedDevice>& devices, const ControlMaps& maps)
{
    for (const AssignedDevice& device : devices)
    {
        if (device.info.id != KeyboardId || device.player == Nobody)
            continue;
        const ControlMap map = maps.Get(ControlMapUser(device.player), KeyboardId);
        for (const DeviceAction& a : ActionsOf(DeviceKind::Keyboard))
            for (const int key :
                 {KeyTab, KeyLeftCtrl, KeyLeftAlt, KeyF4, KeypadPoint, KeyRightCtrl, KeyRightAlt, KeyDelete})
                if (map[a.action] == key)
                    return true;
    }
    return false;
}

// Which control it was

/// Actions that go both ways from the middle.
static bool TakesWholeAxis(Action action)
{
    return action == Action::Steer || action == Action::Lean || action == Action::AccelerateAndBrake;
}

int FindMovedControl(DeviceKind kind, Action action, const DeviceState& before, const DeviceState& now)
{
    constexpr float far = 0.6f;
    for (int control = 0; control < ControlCount; ++control)
    {
        if (std::abs(now.position[control] - before.position[control]) < far)
            continue;
        const bool isJoystickAxis = kind == DeviceKind::Joystick && control >= JoystickAxis;
        const bool isWholeAxis = isJoystickAxis && (control - JoystickAxis) % 3 == 0;
        if (!isJoystickAxis || isWholeAxis == TakesWholeAxis(action))
            return control;
    }
    return NoControl;
}

int KeyOfScanCode(unsigned code)
{
    // clang-format off
    static constexpr uint8_t keys[] = {
        0, KeyEscape, Key1, Key2, Key3, Key4, Key5, Key6, Key7, Key8, Key9, Key0, KeyMinus, KeyEquals, KeyBackspace,
        KeyTab, KeyQ, KeyW, KeyE, KeyR, KeyT, KeyY, KeyU, KeyI, KeyO, KeyP, KeyLeftBracket, KeyRightBracket, KeyReturn,
        KeyLeftCtrl, KeyA, KeyS, KeyD, KeyF, KeyG, KeyH, KeyJ, KeyK, KeyL, KeySemicolon, KeyApostrophe, KeyGrave,
        KeyLeftShift, KeyBackslash, KeyZ, KeyX, KeyC, KeyV, KeyB, KeyN, KeyM, KeyComma, KeyPeriod, KeySlash,
        KeyRightShift, KeypadMultiply, KeyLeftAlt, KeySpace, KeyCapsLock,
        KeyF1, KeyF2, KeyF3, KeyF4, KeyF5, KeyF6, KeyF7, KeyF8, KeyF9, KeyF10, KeyNumLock, KeyScrollLock,
        Keypad7, Keypad8, Keypad9, KeypadMinus, Keypad4, Keypad5, Keypad6, KeypadPlus,
        Keypad1, Keypad2, Keypad3, Keypad0, KeypadPoint, 0, 0, KeyLessThan, KeyF11, KeyF12, 0, 0, 0, 0, 0, 0, 0,
        KeypadEnter, KeyRightCtrl, KeypadDivide, KeyPrintScreen, KeyRightAlt, 0,
        KeyHome, KeyUp, KeyPageUp, KeyLeft, KeyRight, KeyEnd, KeyDown, KeyPageDown, KeyInsert, KeyDelete,
        0, 0, 0, 0, 0, 0, 0, KeyPause,
    };
    // clang-format on
    const int key = code < std::size(keys) ? keys[code] : 0;
    return KeyCodeOf(key) ? key : NoControl;
}
