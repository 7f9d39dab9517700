#include "input/ControlMaps.h"

#include "core/Log.h"
#include "platform/Keys.h"

#include <gtest/gtest.h>

#include <set>

using namespace platform;

static std::string logged;

static ControlMaps Read(const std::string& text)
{
    logged.clear();
    void (*const sink)(const char*) = LogSink;
    LogSink = [](const char* line) { logged += line; };
    const ControlMaps maps = ControlMaps::FromText(text);
    LogSink = sink;
    return maps;
}

TEST(ControlMaps, EveryControlHasOneNameAndOneAction)
{
    constexpr DeviceId pad = {3, 5, -7, 9}, wheel = {3, 5, -7, -9};
    for (const DeviceId& id : {KeyboardId, MouseId, pad, wheel})
    {
        std::set<int> controls;
        std::set<std::string> names;
        for (const DeviceAction& a : ActionsOf(KindOf(id)))
        {
            int found = 0;
            EXPECT_TRUE(FindControl(KindOf(id), ControlName(KindOf(id), a.control), found));
            EXPECT_EQ(found, a.control);
            EXPECT_TRUE(a.control == NoControl || controls.insert(a.control).second) << ActionName(a.action);
            EXPECT_TRUE(names.insert(ActionName(a.action)).second) << ActionName(a.action);
        }
    }
}

TEST(ControlMaps, SurviveTheirFile)
{
    constexpr DeviceId pad = {3, 5, -7, 9};
    constexpr DeviceId wheel = {3, 5, -7, -9};
    ControlMap keys(DeviceKind::Keyboard), buttons(DeviceKind::Pad), pedals(DeviceKind::Joystick);
    keys.Bind(Action::Accelerate, KeyS); // takes it from shifting up
    keys.Bind(Action::ChangeView, KeyEquals);
    buttons.Bind(Action::Pause, PadLeftTrigger);
    pedals.Bind(Action::BackBrakeAxis, JoystickAxis + 3 * 4 + 1);
    ControlMaps maps;
    maps.Set("PLAYER 1", wheel, pedals);
    maps.Set("PLAYER 1", KeyboardId, keys);
    maps.Set("PLAYER 2 DRAGSTER", pad, buttons);

    const ControlMaps read = Read(maps.ToText());
    EXPECT_EQ(logged, "");
    EXPECT_EQ(read.Get("PLAYER 1", KeyboardId), keys);
    EXPECT_EQ(read.Get("PLAYER 1", KeyboardId)[Action::ShiftUp], NoControl);
    EXPECT_EQ(read.Get("PLAYER 1 DRAGSTER", KeyboardId), keys);
    EXPECT_EQ(read.Get("PLAYER 2 DRAGSTER", pad), buttons);
    EXPECT_EQ(read.Get("PLAYER 2", pad), ControlMap(DeviceKind::Pad));
    EXPECT_EQ(read.Get("PLAYER 1", wheel), pedals);
}

TEST(ControlMaps, DamagedLinesLeaveTheUsualControls)
{
    for (const char* line : {"Accelerate = Zap", "Accelerate", "Steer = A", "= A", "[PLAYER 1",
                             "[PLAYER 1] pad 1 2", "\xff\x01\x02"})
    {
        const ControlMaps maps = Read("[PLAYER 1] keyboard\nPause = P\n" + std::string(line) + "\n");
        EXPECT_NE(logged.find("line 3 "), std::string::npos) << line;
        ControlMap expected(DeviceKind::Keyboard);
        expected.Bind(Action::Pause, KeyP);
        EXPECT_EQ(maps.Get("PLAYER 1", KeyboardId), expected) << line;
    }
}

TEST(ControlMaps, LinesOfADamagedSectionBelongToNobody)
{
    const ControlMaps maps = Read("[PLAYER 1] keyboard\nPause = P\n[PLAYER 2\nPause = Q\n");
    EXPECT_EQ(maps.Get("PLAYER 1", KeyboardId)[Action::Pause], KeyP);
}

TEST(ControlMaps, PlayersReadWhatTheirControlsAreCalled)
{
    const Language &english = AllLanguages()[0], &german = AllLanguages()[1];
    EXPECT_EQ(ControlText(DeviceKind::Keyboard, KeyBackspace, english), "Backspace");
    EXPECT_EQ(ControlText(DeviceKind::Keyboard, KeyBackspace, german), "Rücktaste");
    EXPECT_EQ(ControlText(DeviceKind::Keyboard, KeyA, german), "A");
    EXPECT_EQ(ControlText(DeviceKind::Pad, PadLeftX, german), "Linker Stick X");
    EXPECT_EQ(ControlText(DeviceKind::Joystick, JoystickAxis + 3, german), "Achse 2");
    EXPECT_EQ(ControlText(DeviceKind::Pad, NoControl, english), "-");
}
