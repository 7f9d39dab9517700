#pragma once

#include "input/HardwareDevice.h"
#include "input/Input.h"

#include <array>
#include <vector>

constexpr int InputCount = 4;

/// The input of a player at this machine, gathered from all of the player's devices.
class PCJoystickInput : public Input
{
public:
    /// Starts over with the devices that the settings give to the player.
    void Reset(int player);
    /// A device that another player has stays there.
    void AddDevice(const platform::DeviceId& id);
    /// If they come back, they belong to whoever is next then.
    void ForgetLostDevices();
    bool HasDevice(const platform::DeviceId& id) const;
    bool HasDevices() const { return !devices.empty(); }
    void Poll();
    void Release();
    void CentreMouse();
    /// Whether one of the player's devices is there.
    bool IsConnected() const;
    /// The player's device of the kind that was used last, or else the first one; null when none is there. Never a
    /// mouse: that can neither accelerate nor brake.
    const HardwareDevice* FindDeviceInHand() const;
    /// What hints for this player should show.
    platform::DeviceKind DeviceInHand() const;
    /// The strength of the small and the large motor, 0 to 1. They stop when it is not renewed for 7 steps.
    void SetForceFeedback(float small, float large);
    /// Drag races have control maps of their own.
    void SetMappingMode(bool drag);

private:
    int player = 0;
    bool drag = false;
    std::vector<HardwareDevice> devices;
};

extern std::array<PCJoystickInput, InputCount> PlayerInputs;
/// The players who have joined the game, by their place in PlayerInputs.
/// Until somebody has, menus listen to everybody.
extern std::vector<int> ActivePads;

/// The player whose devices were used last.
PCJoystickInput& LastUsedInput();
/// Whether any player still has a device of the kind that was used last.
bool IsLastUsedDeviceThere();

/// Reads the control maps and makes every player's devices.
void OpenInput();
/// Once per step, before it.
void PollInput();
/// Steps since any player did anything.
int GetInputIdleFrames();
/// Nothing is held any more, on any device, nor typed: the window has lost the keyboard focus.
void ClearAllInput();
