// The dialog that gives devices to players and actions to their controls.

#include "launcher/Controllers.h"
#include "launcher/Dialogs.h"
#include "launcher/Settings.h"
#include "launcher/Widgets.h"
#include "platform/Window.h"

#include <FL/Fl.H>
#include <FL/x.H>

#include <algorithm>
#include <csignal>
#include <cstdlib>

using namespace platform;

namespace
{
/// Waits for the control that an action is to have. Escape leaves it as it is, except on a keyboard, where it is a key
/// like any other.
class PressDialog : public Dialog
{
public:
    PressDialog(const DeviceId& device, Action action);
    ~PressDialog() override { Fl::remove_timeout(Look, this); }

    int control = NoControl;

protected:
    int handle(int event) override;

private:
    static void Look(void* self);
    void LookForMouse();
    void Take(int newControl);

    DeviceId device;
    Action action;
    DeviceState before;
    int mouseX = 0, mouseY = 0; ///< where the pointer was
};
}

constexpr double lookInterval = 1.0 / 60; // seconds

/// Pads and joysticks report changes through the platform's event queue.
static void FollowDevices()
{
    for (Event event; PollEvent(event);)
        ;
}

PressDialog::PressDialog(const DeviceId& device, Action action)
    : Dialog(420, 190, ActionText(action)), device(device), action(action)
{
    AddLabel({margin, titleHeight, 420 - 2 * margin, 40}, LauncherText(Text::PressControl));
    PushButton& cancel =
        AddButton({420 - margin - buttonWidth, 190 - margin - buttonHeight, buttonWidth, buttonHeight},
                  LauncherText(Text::Cancel), [this] { Close(false); });
    if (KindOf(device) == DeviceKind::Keyboard)
        cancel.clear_visible_focus(); // it would take Space and Enter
    FollowDevices();
    ReadDevice(device, before); // presses from before don't count
    ReadDevice(device, before);
    Fl::get_mouse(mouseX, mouseY);
    Fl::add_timeout(lookInterval, Look, this);
}

void PressDialog::Take(int newControl)
{
    control = newControl;
    if (control != NoControl)
        Close(true);
}

void PressDialog::Look(void* self)
{
    auto& dialog = *static_cast<PressDialog*>(self);
    FollowDevices();
    const DeviceKind kind = KindOf(dialog.device);
    DeviceState now;
    if ((kind == DeviceKind::Pad || kind == DeviceKind::Joystick) && ReadDevice(dialog.device, now))
        dialog.Take(FindMovedControl(kind, dialog.action, dialog.before, now));
    if (kind == DeviceKind::Mouse)
        dialog.LookForMouse();
    Fl::repeat_timeout(lookInterval, Look, self);
}

/// The mouse counts even when it moves outside the dialog.
void PressDialog::LookForMouse()
{
    constexpr int far = 60; // pixels
    int x = 0, y = 0;
    Fl::get_mouse(x, y);
    x = std::abs(x - mouseX), y = std::abs(y - mouseY);
    if (std::max(x, y) > far)
        Take(x > y ? MouseX : MouseY);
}

int PressDialog::handle(int event)
{
    if (event == FL_KEYBOARD && KindOf(device) == DeviceKind::Keyboard)
    {
        Take(KeyOfScanCode(fl_xevent->xkey.keycode - firstKeyCode));
        return 1;
    }
    return Dialog::handle(event);
}

namespace
{
class ControllersDialog : public Dialog
{
public:
    ControllersDialog(std::vector<AssignedDevice>& devices, ControlMaps& maps);

protected:
    int handle(int event) override;

private:
    void AddDevices();
    void AddActions();
    void ShowActions();
    std::span<const DeviceAction> Actions() const { return ActionsOf(KindOf(Selected().info.id)); }
    const AssignedDevice& Selected() const { return devices[selected]; }
    ControlMap Map() const;
    void Bind(Action action, int control);
    void Change(size_t row);

    std::vector<AssignedDevice>& devices;
    ControlMaps& maps;
    size_t selected = 0;
    Fl_Widget* hint = nullptr;
    std::vector<PushButton*> rows;
    PushButton* reset = nullptr;
};
}

constexpr size_t maxActions = 21; ///< of a pad
constexpr int width = 1000, devicesWidth = 300, deviceHeight = 74;
constexpr int actionsLeft = devicesWidth + 2 * Dialog::margin,
              actionsWidth = width - actionsLeft - Dialog::margin;

static std::string NameOf(const DeviceInfo& info)
{
    const DeviceKind kind = KindOf(info.id);
    return kind == DeviceKind::Keyboard ? LauncherText(Text::Keyboard)
           : kind == DeviceKind::Mouse  ? LauncherText(Text::Mouse)
                                        : info.name;
}

/// Keys are identified by position: what is a Z here may be a Y on the player's keyboard.
static std::string NameOf(DeviceKind kind, int control)
{
    constexpr unsigned lastScanCode = 127;
    const std::string name = ControlText(kind, control, AllLanguages()[size_t(LanguageColumn())]);
    if (kind != DeviceKind::Keyboard || control == NoControl || name.size() != 1)
        return name;
    for (unsigned code = 1; code <= lastScanCode; ++code)
        if (KeyOfScanCode(code) == control)
            if (const std::string printed = KeyLabel(code); !printed.empty())
                return printed;
    return name;
}

static int HeightFor(size_t devices)
{
    constexpr int forActions = 600, bar = 84;
    return std::max(forActions, Dialog::titleHeight + int(devices) * deviceHeight + bar);
}

ControllersDialog::ControllersDialog(std::vector<AssignedDevice>& devices, ControlMaps& maps)
    : Dialog(width, HeightFor(devices.size()), LauncherText(Text::Controllers)), devices(devices), maps(maps)
{
    AddDevices();
    AddActions();
    reset = &AddButton({margin, HeightFor(devices.size()) - margin - buttonHeight, 200, buttonHeight},
                       LauncherText(Text::ResetDefaults),
                       [this]
                       {
                           const DeviceId& id = Selected().info.id;
                           this->maps.Set(ControlMapUser(Selected().player), id, ControlMap(KindOf(id)));
                       });
    AddOkAndCancel();
    OnRefresh([this] { ShowActions(); });
}

void ControllersDialog::AddDevices()
{
    for (size_t i = 0; i < devices.size(); ++i)
    {
        const int y = titleHeight + int(i) * deviceHeight;
        auto& box = *new TickBox({margin, y, devicesWidth, 30}, NameOf(devices[i].info), true);
        box.used = [this, i]
        {
            selected = i;
            Refresh();
        };
        OnRefresh([this, &box, i] { box.value(selected == i); });
        AddDropDown(
            {margin + 28, y + 30, devicesWidth - 28, 30},
            []
            {
                std::vector<std::string> names = {LauncherText(Text::Nobody)};
                for (int player = 0; player < PlayerCount; ++player)
                    names.push_back(PlayerName(player));
                return names;
            },
            [this, i] { return devices[i].player + 1; },
            [this, i](int item)
            {
                devices[i].player = item - 1;
                selected = i;
            });
    }
}

/// Two columns of rows, as many as the selected device needs.
void ControllersDialog::AddActions()
{
    constexpr int lines = (maxActions + 1) / 2, line = 38, half = actionsWidth / 2;
    hint = &AddLabel({actionsLeft, titleHeight, actionsWidth, 30}, "");
    for (size_t i = 0; i < maxActions; ++i)
    {
        const int x = actionsLeft + int(i) / lines * half, y = titleHeight + 34 + int(i) % lines * line;
        rows.push_back(&AddButton({x, y, half, line - 6}, "", [this, i] { Change(i); }));
    }
}

void ControllersDialog::ShowActions()
{
    const bool hasPlayer = Selected().player != Nobody;
    hint->copy_label(LauncherText(hasPlayer ? Text::HowToBind : Text::GiveFirst));
    hasPlayer ? reset->activate() : reset->deactivate();
    const ControlMap map = Map();
    const std::span<const DeviceAction> actions = Actions();
    for (size_t i = 0; i < rows.size(); ++i)
    {
        if (i >= actions.size())
        {
            rows[i]->hide();
            continue;
        }
        rows[i]->show();
        rows[i]->text = ActionText(actions[i].action);
        rows[i]->value = NameOf(KindOf(Selected().info.id), map[actions[i].action]);
        hasPlayer ? rows[i]->activate() : rows[i]->deactivate();
    }
}

ControlMap ControllersDialog::Map() const
{
    const DeviceId& id = Selected().info.id;
    return Selected().player == Nobody ? ControlMap(KindOf(id))
                                       : maps.Get(ControlMapUser(Selected().player), id);
}

void ControllersDialog::Bind(Action action, int control)
{
    ControlMap map = Map();
    map.Bind(action, control);
    maps.Set(ControlMapUser(Selected().player), Selected().info.id, map);
}

void ControllersDialog::Change(size_t row)
{
    const Action action = Actions()[row].action;
    PressDialog dialog(Selected().info.id, action);
    if (dialog.Run())
        Bind(action, dialog.control);
}

/// Delete takes the control away from the action that has the keyboard focus.
int ControllersDialog::handle(int event)
{
    const auto row = std::find(rows.begin(), rows.end(), Fl::focus());
    const bool isDelete = Fl::event_key() == FL_Delete || Fl::event_key() == FL_BackSpace;
    if (event != FL_KEYBOARD || !isDelete || row == rows.end())
        return Dialog::handle(event);
    Bind(Actions()[size_t(row - rows.begin())].action, NoControl);
    Refresh();
    return 1;
}

void ConfigureControllers(SettingsList& settings)
{
    {
        const WaitCursor wait;
        OpenDevices();
        FollowDevices();
    }
    // The device library would turn these into events, which nobody reads here. This way they end the launcher.
    for (const int signal : {SIGINT, SIGTERM})
        std::signal(signal, SIG_DFL);
    std::vector<AssignedDevice> devices = ReadAssignment(AttachedDevices(), settings);
    ControlMaps maps = LoadControlMaps();
    if (ControllersDialog(devices, maps).Run())
    {
        if (HasDangerousKeys(devices, maps))
            ShowMessage(Text::DangerousKeys);
        StoreAssignment(devices, settings);
        if (!SaveControlMaps(maps))
            ShowMessage(Text::NotSaved);
    }
    CloseDevices();
}
