#pragma once

/// The game holds both of these locks (platform::NamedLock) while it runs, the launcher only its own. So neither runs
/// twice, and they never run at the same time.
constexpr const char* gameLockName = "cqutaz4eodg";
constexpr const char* launcherLockName = "ptogan5qkmqvn";
