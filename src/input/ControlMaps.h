#pragma once
// Which control does what. Every device has a map for each player and for drag races, which starts from the
// device's usual layout. The changed ones are kept in "controls.cfg", a text that a person can read:
//
//     [PLAYER 1] keyboard
//     Accelerate = A
//     Skip song = nothing
//
// The launcher edits the same file: nothing here needs a window.

#include "core/Language.h"
#include "platform/Devices.h"

#include <array>
#include <map>
#include <span>
#include <string>
#include <string_view>

enum class Action : uint8_t
{
    AccelerateAxis,
    BrakeAxis,
    AccelerateAndBrake,
    Steer,
    Lean,
    FrontBrakeAxis,
    BackBrakeAxis,
    ShiftUp,
    ShiftDown,
    FrontBrake,
    BackBrake,
    ChangeView,
    GlanceBack,
    Accelerate,
    Brake,
    SteerLeft,
    SteerRight,
    LeanForwards,
    LeanBackwards,
    SkipSong,
    Pause,
    MouseSteer,
    MouseLean,
    Count
};

constexpr int NoControl = -1;

/// An action that a kind of device can serve, and the control that usually does.
struct DeviceAction
{
    Action action;
    int control;
};
std::span<const DeviceAction> ActionsOf(platform::DeviceKind kind);

// Names as the file has them

const char* ActionName(Action action);
/// "nothing" for NoControl.
std::string ControlName(platform::DeviceKind kind, int control);
/// The name for players: in their language, and with what their keyboard shows.
std::string ControlText(platform::DeviceKind kind, int control, const Language& language);
/// False when the name belongs to no control of this kind of device.
bool FindControl(platform::DeviceKind kind, std::string_view name, int& control);

/// The control of one device that serves each action.
class ControlMap
{
public:
    explicit ControlMap(platform::DeviceKind kind);

    int operator[](Action action) const { return controls[size_t(action)]; }
    /// Gives the action another control in place of the one it had. A control serves one action only.
    void Bind(Action action, int control);
    bool operator==(const ControlMap&) const = default;

private:
    std::array<int16_t, size_t(Action::Count)> controls;
};

/// "PLAYER 1" for player 0, or "PLAYER 1 DRAGSTER".
std::string ControlMapUser(int player, bool drag = false);

class ControlMaps
{
public:
    /// The map stored for a user. Without one, drag races take the player's ordinary map, and players the
    /// device's usual layout.
    ControlMap Get(const std::string& user, const platform::DeviceId& device) const;
    void Set(const std::string& user, const platform::DeviceId& device, const ControlMap& map);

    /// Lines that make no sense are left out and logged; what they should have said stays as usual.
    static ControlMaps FromText(std::string_view text);
    std::string ToText() const;

private:
    std::map<std::pair<std::string, platform::DeviceId>, ControlMap> maps;
};

/// Reads "controls.cfg" beside the program. Without the file every device has its usual layout.
ControlMaps LoadControlMaps();
bool SaveControlMaps(const ControlMaps& maps);
