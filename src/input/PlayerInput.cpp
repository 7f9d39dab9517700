#include "input/PlayerInput.h"

#include "input/ControllerMapping.h"
#include "input/KeyRing.h"

#include <algorithm>

std::array<PCJoystickInput, InputCount> PlayerInputs;
std::vector<int> ActivePads;

static ControlMaps controlMaps;
static int pollCount = 0;

void PCJoystickInput::Reset(int newPlayer)
{
    Clear();
    player = newPlayer;
    drag = false;
    devices.clear();
    for (const platform::DeviceId& id : ReadControllerMapping(player))
        AddDevice(id);
}

/// Whether any player has the device.
static bool IsTaken(const platform::DeviceId& id)
{
    return std::any_of(PlayerInputs.begin(), PlayerInputs.end(),
                       [&](const PCJoystickInput& input) { return input.HasDevice(id); });
}

void PCJoystickInput::AddDevice(const platform::DeviceId& id)
{
    if (IsTaken(id))
        return;
    devices.emplace_back(id, controlMaps.Get(ControlMapUser(player, drag), id));
}

void PCJoystickInput::ForgetLostDevices()
{
    std::erase_if(devices, [](const HardwareDevice& device) { return !device.connected; });
}

bool PCJoystickInput::HasDevice(const platform::DeviceId& id) const
{
    return std::any_of(devices.begin(), devices.end(),
                       [&](const HardwareDevice& device) { return device.id == id; });
}

void PCJoystickInput::Poll()
{
    static_cast<RiderInput&>(*this) = {};
    for (HardwareDevice& device : devices)
        MergeInput(*this, device.Poll());
    UpdateEdges(false);
}

void PCJoystickInput::Release()
{
    SetForceFeedback(0, 0);
    const int idle = idleSteps;
    Clear();
    idleSteps = idle; // LastUsedInput() stays the same
    for (HardwareDevice& device : devices)
        device.Release();
}

void PCJoystickInput::CentreMouse()
{
    for (HardwareDevice& device : devices)
        device.CentreMouse();
}

bool PCJoystickInput::IsConnected() const
{
    return std::any_of(devices.begin(), devices.end(),
                       [](const HardwareDevice& device) { return device.connected; });
}

const HardwareDevice* PCJoystickInput::FindDeviceInHand() const
{
    const HardwareDevice* first = nullptr;
    for (const HardwareDevice& device : devices)
        if (device.connected && device.id != platform::MouseId)
        {
            if (platform::KindOf(device.id) == lastUsedDevice)
                return &device;
            first = first ? first : &device;
        }
    return first;
}

platform::DeviceKind PCJoystickInput::DeviceInHand() const
{
    if (lastUsedDevice == platform::DeviceKind::Mouse && HasDevice(platform::MouseId))
        return lastUsedDevice;
    const HardwareDevice* const device = FindDeviceInHand();
    return device ? platform::KindOf(device->id) : lastUsedDevice;
}

void PCJoystickInput::SetForceFeedback(float small, float large)
{
    forceFeedbackAge = 0;
    for (HardwareDevice& device : devices)
        device.SetRumble(small, large);
}

void PCJoystickInput::SetMappingMode(bool newDrag)
{
    if (drag == newDrag)
        return;
    drag = newDrag;
    for (HardwareDevice& device : devices)
        device.map = controlMaps.Get(ControlMapUser(player, drag), device.id);
}

/// Who gets the next pad: friends plug theirs in and ride.
static PCJoystickInput& FindOwnerForPad()
{
    // A player whose own pad has gone: perhaps it is the same one, which has another id on a cable.
    for (const int pad : ActivePads)
        if (!PlayerInputs[size_t(pad)].IsConnected())
            return PlayerInputs[size_t(pad)];
    for (PCJoystickInput& player : PlayerInputs)
        if (!player.HasDevices())
            return player;
    // Friends have gone home with theirs. A device that the settings give to a player may still be plugged in.
    for (int player = 0; player < InputCount; ++player)
        if (!PlayerInputs[size_t(player)].IsConnected() && ReadControllerMapping(player).empty())
            return PlayerInputs[size_t(player)];
    return PlayerInputs[0]; // who has only the keyboard until a fourth pad is plugged in
}

/// Those that the settings give to nobody.
static void AssignFreePads()
{
    for (const platform::DeviceInfo& device : platform::AttachedDevices())
        if (platform::KindOf(device.id) == platform::DeviceKind::Pad && !IsTaken(device.id))
        {
            PCJoystickInput& owner = FindOwnerForPad();
            owner.ForgetLostDevices();
            owner.AddDevice(device.id);
        }
}

void OpenInput()
{
    platform::OpenDevices();
    controlMaps = LoadControlMaps();
    PlayerInputs.fill({});
    for (int player = 0; player < InputCount; ++player)
        PlayerInputs[player].Reset(player);
    // Somebody must be able to reach the menus.
    PlayerInputs[0].AddDevice(platform::KeyboardId);
    platform::CaptureMouse(IsTaken(platform::MouseId));
    ClearAllInput();
}

void PollInput()
{
    for (PCJoystickInput& input : PlayerInputs)
    {
        input.Poll();
        ++input.idleSteps;
        if (input.forceFeedbackAge++ > 6)
            input.SetForceFeedback(0, 0);
    }
    constexpr int second = 60;
    if (pollCount++ % second == 0)
        AssignFreePads();
}

PCJoystickInput& LastUsedInput()
{
    return *std::ranges::min_element(PlayerInputs, {}, &Input::idleSteps);
}

bool IsLastUsedDeviceThere()
{
    return std::ranges::any_of(PlayerInputs, [](const PCJoystickInput& input)
                               { return input.IsConnected() && input.DeviceInHand() == lastUsedDevice; });
}

int GetInputIdleFrames()
{
    return std::min(pollCount, LastUsedInput().idleSteps);
}

void ClearAllInput()
{
    platform::ReleaseControls();
    ResetKeyBuffer();
    mouseState.buttons = 0;
    mouseState.captured = false;
    for (PCJoystickInput& input : PlayerInputs)
        input.Release();
}
