#pragma once

#include "platform/Devices.h"

#include <vector>

/// The devices that the settings give to a player, four at most: "PCcontrol/0/count" and the words of each
/// id, "PCcontrol/0/controller0/portion0" to "portion3". The launcher writes them.
std::vector<platform::DeviceId> ReadControllerMapping(int player);
