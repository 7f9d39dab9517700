#pragma once
// Who has which keyboard, mouse, pad or wheel, and what its controls do.

#include "input/ControlMaps.h"

#include <string>
#include <vector>

class SettingsList;

constexpr int PlayerCount = 4, Nobody = -1;

struct AssignedDevice
{
    platform::DeviceInfo info;
    int player = Nobody;
};

/// The attached devices with the players whom the settings give them to. Without such settings player 0 has the
/// keyboard. Devices that are new are noted in the settings.
std::vector<AssignedDevice> ReadAssignment(const std::vector<platform::DeviceInfo>& attached,
                                           SettingsList& settings);
/// The game takes four devices of each player at most.
void StoreAssignment(const std::vector<AssignedDevice>& devices, SettingsList& settings);

/// Whether a player's keyboard has an action on a key with which the desktop closes or leaves programs.
bool HasDangerousKeys(const std::vector<AssignedDevice>& devices, const ControlMaps& maps);

/// The text of an action, in the selected language.
const char* ActionText(Action action);

/// The control of a pad or joystick that was pressed or moved since `before`, in the form that suits the action;
/// NoControl while there is none.
int FindMovedControl(platform::DeviceKind kind, Action action, const platform::DeviceState& before,
                     const platform::DeviceState& now);
/// The key (platform::Key) with a scan code as the system's keyboards send it; NoControl for one that the game does not
/// know.
int KeyOfScanCode(unsigned code);
