#pragma once

#include "input/ControlMaps.h"
#include "input/Input.h"
#include "platform/Devices.h"

/// One device of a player, read into input records by way of its control map.
class HardwareDevice
{
public:
    HardwareDevice(const platform::DeviceId& id, const ControlMap& map);

    /// The device's share of the step's input; empty while it is unplugged.
    RiderInput Poll();
    /// Forgets what was held.
    void Release();
    /// From now on a mouse steers relative to where it is now.
    void CentreMouse() { mouseSteer = mouseLean = 0; }
    /// The strength of the small and the large motor, 0 to 1.
    void SetRumble(float small, float large);

    platform::DeviceId id;
    ControlMap map;
    bool connected = false;

private:
    void AddActions(const platform::DeviceState& state, RiderInput& input);
    void AddMouseDirections(const platform::DeviceState& state, RiderInput& input);

    uint32_t held = 0;                 ///< one bit for each action
    int mouseSteer = 0, mouseLean = 0; ///< the mouse moves them, and they stay
    float travelX = 0, travelY = 0;    ///< of the mouse since the last menu direction
    std::array<float, 2> rumble{};
};

/// The kind of device that was pressed last, by any player: hints show its buttons.
extern platform::DeviceKind lastUsedDevice;

/// Adds a device's record to a player's, within the range of each field.
void MergeInput(RiderInput& to, const RiderInput& from);

/// Ends the song that is playing, if one is. Filled by src/app/.
extern void (*SkipSongHook)();
