#pragma once
// What the graphics card can do, as the log tells it, and what that means for the settings.

#include "platform/GraphicsAdapter.h"

#include <string_view>

/// Writes everything that is known of an adapter to the log.
void WriteCapabilityReport(int number, const platform::GraphicsAdapter& adapter);
void WriteModeReport(const platform::GraphicsAdapter& adapter);

/// Narrows the ranges of the settings to what the adapter can do, for good:
/// no settings file widens them again.
void ApplyDeviceLimits(const platform::GraphicsAdapter& adapter);

/// Executes the settings that "data|cards/*.cfg" hold for this card,
/// file by file in the order of their names.
///
///     VendorId = 0x10de
///     DeviceId = 0x0300 - 0x03ff      # a range; lines of one key are alternatives
///     -
///     dx/stencil_incr = 0
void ApplyCardDatabase(const platform::GraphicsAdapter& adapter);
/// One of these files; false when it is for other cards.
bool ApplyCardFile(std::string_view path, const platform::GraphicsAdapter& adapter);
