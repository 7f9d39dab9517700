#include "input/ControlMaps.h"

#include "core/Format.h"
#include "core/Log.h"
#include "core/Strings.h"
#include "files/Channels.h"
#include "input/Keys.h"
#include "platform/Keys.h"

#include <algorithm>
#include <cstdio>

using namespace platform;

// What a device can do, with the control that does it until the player chooses another

static constexpr DeviceAction keyboardActions[] = {
    {Action::Accelerate, KeyUp},    {Action::Brake, KeyDown},     {Action::SteerLeft, KeyLeft},
    {Action::SteerRight, KeyRight}, {Action::LeanForwards, KeyF}, {Action::LeanBackwards, KeyG},
    {Action::ShiftUp, KeyS},        {Action::ShiftDown, KeyD},    {Action::FrontBrake, KeyX},
    {Action::BackBrake, KeyZ},      {Action::ChangeView, KeyW},   {Action::GlanceBack, KeyQ},
    {Action::SkipSong, KeyEnd},     {Action::Pause, KeyEscape},
};

static constexpr DeviceAction mouseActions[] = {
    {Action::MouseSteer, MouseX},
    {Action::MouseLean, MouseY},
};

static constexpr DeviceAction padActions[] = {
    {Action::AccelerateAxis, PadRightTrigger},
    {Action::BrakeAxis, PadLeftTrigger},
    {Action::AccelerateAndBrake, NoControl},
    {Action::Steer, PadLeftX},
    {Action::Lean, PadLeftY},
    {Action::FrontBrakeAxis, PadRightY}, // pulled back
    {Action::BackBrakeAxis, NoControl},
    {Action::Accelerate, PadA},
    {Action::Brake, PadX},
    {Action::SteerLeft, PadLeft},
    {Action::SteerRight, PadRight},
    {Action::LeanForwards, PadUp},
    {Action::LeanBackwards, PadDown},
    {Action::ShiftUp, PadRightShoulder},
    {Action::ShiftDown, PadLeftShoulder},
    {Action::FrontBrake, PadLeftStick},
    {Action::BackBrake, PadB},
    {Action::ChangeView, PadY},
    {Action::GlanceBack, PadRightStick},
    {Action::SkipSong, PadBack},
    {Action::Pause, PadStart},
};

/// An axis by its number from 0: its whole range, or up or down from where it rests.
static constexpr int Axis(int number)
{
    return JoystickAxis + 3 * number;
}
static constexpr int AxisUp(int number)
{
    return Axis(number) + 1;
}
static constexpr int AxisDown(int number)
{
    return Axis(number) + 2;
}

/// What most wheels, sticks and old pads have in common.
static constexpr DeviceAction joystickActions[] = {
    {Action::AccelerateAxis, AxisDown(1)}, // a stick pushed away, or the first pedal
    {Action::BrakeAxis, AxisUp(1)},
    {Action::AccelerateAndBrake, NoControl},
    {Action::Steer, Axis(0)},
    {Action::Lean, NoControl},
    {Action::FrontBrakeAxis, AxisDown(2)},
    {Action::BackBrakeAxis, NoControl},
    {Action::Accelerate, JoystickButton + 0},
    {Action::Brake, JoystickButton + 2},
    {Action::SteerLeft, JoystickHat + 3},
    {Action::SteerRight, JoystickHat + 1},
    {Action::LeanForwards, JoystickHat + 0},
    {Action::LeanBackwards, JoystickHat + 2},
    {Action::ShiftUp, JoystickButton + 5},
    {Action::ShiftDown, JoystickButton + 4},
    {Action::FrontBrake, NoControl},
    {Action::BackBrake, JoystickButton + 1},
    {Action::ChangeView, JoystickButton + 3},
    {Action::GlanceBack, JoystickButton + 6},
    {Action::SkipSong, JoystickButton + 8},
    {Action::Pause, JoystickButton + 9},
};

std::span<const DeviceAction> ActionsOf(DeviceKind kind)
{
    switch (kind)
    {
    case DeviceKind::Keyboard:
        return keyboardActions;
    case DeviceKind::Mouse:
        return mouseActions;
    case DeviceKind::Pad:
        return padActions;
    case DeviceKind::Joystick:
        return joystickActions;
    }
    return {};
}

// Names

static constexpr const char* actionNames[] = {
    "Accelerate by axis",
    "Brake by axis",
    "Accelerate and brake",
    "Steer",
    "Lean",
    "Front brake by axis",
    "Rear brake by axis",
    "Shift up",
    "Shift down",
    "Front brake",
    "Rear brake",
    "Change view",
    "Glance backwards",
    "Accelerate",
    "Brake",
    "Steer left",
    "Steer right",
    "Lean forwards",
    "Lean backwards",
    "Skip song",
    "Pause",
    "Steer by mouse",
    "Lean by mouse",
};
static_assert(std::size(actionNames) == size_t(Action::Count));

static constexpr const char* mouseControls[] = {"X", "Y", "Left button", "Right button", "Middle button"};

static constexpr const char* padControls[] = {
    "A",
    "B",
    "X",
    "Y",
    "Back",
    "Guide",
    "Start",
    "Left stick",
    "Right stick",
    "Left shoulder",
    "Right shoulder",
    "Up",
    "Down",
    "Left",
    "Right",
    "Left stick X",
    "Left stick Y",
    "Right stick X",
    "Right stick Y",
    "Left trigger",
    "Right trigger",
};
static_assert(std::size(padControls) == PadControlCount);

constexpr const char* nothing = "nothing";

const char* ActionName(Action action)
{
    return actionNames[size_t(action)];
}

/// Numbers begin with 1, as printed on wheels: "Button 1", "Hat 1 <", "Axis 2", "Axis 2 +".
static std::string JoystickControlName(int control)
{
    constexpr const char* hat[] = {"^", ">", "v", "<"};
    constexpr const char* axis[] = {"", " +", " -"};
    if (control >= JoystickAxis)
        return FormatText("Axis %d%s", (control - JoystickAxis) / 3 + 1, axis[(control - JoystickAxis) % 3]);
    if (control >= JoystickHat)
        return FormatText("Hat %d %s", (control - JoystickHat) / 4 + 1, hat[(control - JoystickHat) % 4]);
    return FormatText("Button %d", control + 1);
}

std::string ControlName(DeviceKind kind, int control)
{
    if (control == NoControl)
        return nothing;
    if (kind == DeviceKind::Joystick)
        return JoystickControlName(control);
    if (kind != DeviceKind::Keyboard)
        return kind == DeviceKind::Mouse ? mouseControls[control] : padControls[control];
    for (const KeyInfo& key : AllKeys())
        if (key.key == control)
            return key.name;
    return nothing;
}

static bool SameName(std::string_view a, const char* b)
{
    return CompareTextNoCase(std::string(a).c_str(), b) == 0;
}

bool FindControl(DeviceKind kind, std::string_view name, int& control)
{
    control = NoControl;
    if (SameName(name, nothing))
        return true;
    if (kind == DeviceKind::Keyboard)
    {
        for (const KeyInfo& key : AllKeys())
            if (SameName(name, key.name))
                control = key.key;
    }
    else if (kind == DeviceKind::Joystick)
    {
        for (int i = 0; i < JoystickControlCount; ++i)
            if (SameName(name, JoystickControlName(i).c_str()))
                control = i;
    }
    else
    {
        const std::span<const char* const> names =
            kind == DeviceKind::Mouse ? std::span<const char* const>(mouseControls) : padControls;
        for (size_t i = 0; i < names.size(); ++i)
            if (SameName(name, names[i]))
                control = int(i);
    }
    return control != NoControl;
}

// One map

ControlMap::ControlMap(DeviceKind kind)
{
    controls.fill(NoControl);
    for (const DeviceAction& usual : ActionsOf(kind))
        controls[size_t(usual.action)] = int16_t(usual.control);
}

void ControlMap::Bind(Action action, int control)
{
    if (control != NoControl)
        std::replace(controls.begin(), controls.end(), int16_t(control), int16_t(NoControl));
    controls[size_t(action)] = int16_t(control);
}

// All maps

std::string ControlMapUser(int player, bool drag)
{
    return FormatText(drag ? "PLAYER %d DRAGSTER" : "PLAYER %d", player + 1);
}

ControlMap ControlMaps::Get(const std::string& user, const DeviceId& device) const
{
    // "PLAYER 1 DRAGSTER", then "PLAYER 1"
    for (const std::string& name : {user, user.substr(0, user.find(" DRAGSTER"))})
        if (const auto found = maps.find({name, device}); found != maps.end())
            return found->second;
    return ControlMap(KindOf(device));
}

void ControlMaps::Set(const std::string& user, const DeviceId& device, const ControlMap& map)
{
    maps.insert_or_assign({user, device}, map);
}

// The file

static std::string_view Trim(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front()))
        text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back()))
        text.remove_suffix(1);
    return text;
}

static std::string DeviceText(const DeviceId& id)
{
    switch (KindOf(id))
    {
    case DeviceKind::Keyboard:
        return "keyboard";
    case DeviceKind::Mouse:
        return "mouse";
    case DeviceKind::Pad:
    case DeviceKind::Joystick:
        break;
    }
    return FormatText("pad %08x %08x %08x %08x", uint32_t(id[0]), uint32_t(id[1]), uint32_t(id[2]),
                      uint32_t(id[3]));
}

static bool ReadDeviceText(std::string_view text, DeviceId& id)
{
    for (const DeviceId& fixed : {KeyboardId, MouseId})
        if (SameName(text, DeviceText(fixed).c_str()))
        {
            id = fixed;
            return true;
        }
    uint32_t words[4];
    if (std::sscanf(std::string(text).c_str(), "pad %8x %8x %8x %8x", &words[0], &words[1], &words[2],
                    &words[3]) != 4)
        return false;
    std::copy_n(words, 4, id.begin());
    return true;
}

/// "[PLAYER 1] keyboard"
static bool ReadSection(std::string_view line, std::string& user, DeviceId& id)
{
    const size_t close = line.find(']');
    if (!line.starts_with('[') || close == line.npos)
        return false;
    user = line.substr(1, close - 1);
    return ReadDeviceText(Trim(line.substr(close + 1)), id);
}

/// "Shift up = S"
static bool ReadBinding(std::string_view line, DeviceKind kind, ControlMap& map)
{
    const size_t equals = line.find('=');
    if (equals == line.npos)
        return false;
    for (const DeviceAction& a : ActionsOf(kind))
        if (int control; SameName(Trim(line.substr(0, equals)), ActionName(a.action)))
        {
            if (!FindControl(kind, Trim(line.substr(equals + 1)), control))
                return false;
            map.Bind(a.action, control);
            return true;
        }
    return false;
}

ControlMaps ControlMaps::FromText(std::string_view text)
{
    ControlMaps result;
    ControlMap* map = nullptr;
    DeviceId device{};
    int lineNumber = 0, damaged = 0, firstDamaged = 0;
    while (!text.empty())
    {
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = Trim(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        ++lineNumber;
        if (line.empty() || line.front() == '#')
            continue;
        std::string user;
        bool understood = true;
        if (line.front() != '[')
            understood = map && ReadBinding(line, KindOf(device), *map);
        else if (ReadSection(line, user, device))
            map = &result.maps.insert_or_assign({user, device}, ControlMap(KindOf(device))).first->second;
        else
            understood = false, map = nullptr;
        if (!understood && damaged++ == 0)
            firstDamaged = lineNumber;
    }
    if (damaged)
        LogPrintf("Control maps: line %d makes no sense, nor do %d others; these controls stay as usual\n",
                  firstDamaged, damaged - 1);
    return result;
}

std::string ControlMaps::ToText() const
{
    std::string text = "# Which control does what, for each player and device.\n";
    for (const auto& [owner, map] : maps)
    {
        const auto& [user, device] = owner;
        text += "\n[" + user + "] " + DeviceText(device) + "\n";
        for (const DeviceAction& a : ActionsOf(KindOf(device)))
            text +=
                std::string(ActionName(a.action)) + " = " + ControlName(KindOf(device), map[a.action]) + "\n";
    }
    return text;
}

ControlMaps LoadControlMaps()
{
    const std::vector<std::byte> bytes = ReadWholeFile("exe(noassert)|controls.cfg");
    return ControlMaps::FromText({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

bool SaveControlMaps(const ControlMaps& maps)
{
    const std::string text = maps.ToText();
    Saver saver("exe(noassert)|controls.cfg.new");
    saver.Write(text.data(), text.size());
    return saver.Close() &&
           ReplaceFile("exe(noassert)|controls.cfg.new", "exe(noassert)|controls.cfg") == ChannelError::None;
}
