#include "input/ControllerMapping.h"

#include "core/Format.h"
#include "core/TweakVariables.h"

#include <algorithm>
#include <memory>

constexpr int players = 4, controllers = 4, portions = 4;

namespace
{
struct PlayerKeys
{
    std::unique_ptr<IntTweakVariable> count;
    std::unique_ptr<IntTweakVariable> portion[controllers][portions];
};
}

/// Player 0 has the keyboard, until the settings say otherwise.
static const std::array<PlayerKeys, players> keys = []
{
    std::array<PlayerKeys, players> result;
    for (int p = 0; p < players; ++p)
    {
        const std::string folder = FormatText("PCcontrol/%d", p);
        result[p].count = std::make_unique<IntTweakVariable>(TweakKey(folder, "count"), p == 0);
        for (int c = 0; c < controllers; ++c)
            for (int n = 0; n < portions; ++n)
                result[p].portion[c][n] = std::make_unique<IntTweakVariable>(
                    TweakKey(folder, FormatText("controller%d/portion%d", c, n)),
                    p == 0 && c == 0 ? platform::KeyboardId[n] : 0);
    }
    return result;
}();

std::vector<platform::DeviceId> ReadControllerMapping(int player)
{
    std::vector<platform::DeviceId> devices(std::clamp<int>(*keys[player].count, 0, controllers));
    for (size_t c = 0; c < devices.size(); ++c)
        for (int n = 0; n < portions; ++n)
            devices[c][n] = *keys[player].portion[c][n];
    return devices;
}
