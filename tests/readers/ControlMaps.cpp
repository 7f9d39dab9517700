#include "input/ControlMaps.h"
#include "files/Channels.h"
#include "platform/Keys.h"
#include "readers/Readers.h"

#include <cstring>

using namespace platform;

static std::vector<std::byte> MakeControlMaps()
{
    ControlMap map(DeviceKind::Keyboard);
    map.Bind(Action::Pause, KeyP);
    ControlMaps maps;
    maps.Set(ControlMapUser(0), KeyboardId, map);
    maps.Set(ControlMapUser(1, true), {3, 5, -7, 9}, ControlMap(DeviceKind::Pad));
    const std::string text = maps.ToText();
    std::vector<std::byte> bytes(text.size());
    std::memcpy(bytes.data(), text.data(), text.size());
    return bytes;
}

static bool ReadControlMaps(const std::string& path)
{
    const std::vector<std::byte> bytes = ReadWholeFile(path);
    const ControlMaps maps =
        ControlMaps::FromText({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    return maps.Get(ControlMapUser(0), KeyboardId)[Action::Pause] == KeyP;
}

static RegisterReader controlMaps{{"controls.cfg", MakeControlMaps, ReadControlMaps, false}};
