#pragma once
// Something takes a while, and the player can only wait or call it off.

#include <functional>
#include <string>

/// Stays until `isBusy` says no, but long enough to be read; then `finished` follows. With `cancel` the player may stop
/// it.
void ShowBusy(const std::string& message, std::function<bool()> isBusy, std::function<void()> finished,
              std::function<void()> cancel = {});
